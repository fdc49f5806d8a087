// The pictures of a report, large, one after the other in a circle.

import { type Exposed, expose } from "../../core/by-name";
import { draw, element, html, type Markup } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { type Layer, openLayer } from "../../core/surfaces/layers";

let layer: Layer | undefined;
let sources: readonly string[] = [];
let index = 0;

/** Opens the picture that the button holds, among those beside it. */
function fbPreviewFrom(button: Element): void {
  const pictures = [...button.parentElement!.querySelectorAll("img")];
  sources = pictures.map(({ src }) => src);
  index = pictures.indexOf(button.querySelector("img")!);
  const box = element(html`<div id="fb-lightbox" aria-label="截图附件预览"></div>`);
  box.addEventListener("click", ({ target }) => {
    // Whatever lies beside the picture and its buttons is ground.
    if (!(target as Element).closest("button")) fbClosePreview();
  });
  document.body.append(box);
  layer = openLayer({ element: box, close: fbClosePreview, keys: pressKey });
  fbPreviewStep(0);
}

function fbClosePreview(): void {
  document.getElementById("fb-lightbox")?.remove();
  layer?.close();
}

function pressKey({ key }: KeyboardEvent): void {
  if (key === "ArrowLeft") fbPreviewStep(-1);
  if (key === "ArrowRight") fbPreviewStep(1);
}

/** Past the last one comes the first. Each begins as large as the window lets it. */
function fbPreviewStep(by: number): void {
  index = (index + by + sources.length) % sources.length;
  const box = document.getElementById("fb-lightbox")!;
  draw(box, pictureHTML(sources[index]!));
  box.focus();
}

const button = (sign: string, name: string, act: Markup, look: string): Markup =>
  pressable(act, look, sign, html`aria-label="${name}"`);

function pictureHTML(source: string): Markup {
  const steps =
    sources.length > 1 &&
    html`${button("‹", "上一张", on.fbPreviewStep(-1), "fb-before")}${button("›", "下一张", on.fbPreviewStep(1), "fb-next")}`;
  const picture = html`<img src="${source}" alt="截图附件原图">`;
  return html`${button("×", "关闭预览", on.fbClosePreview(), "fb-close")}${steps}
    <div class="fb-stage">${pressable(on.fbPreviewZoom(), "", picture, html`title="点击查看原始尺寸"`)}</div>
    <p><span>${index + 1} / ${sources.length}</span><span>点击图片查看原始尺寸 · Esc 关闭</span></p>`;
}

/** Between the whole picture and its natural size. */
function fbPreviewZoom(): void {
  document.querySelector("#fb-lightbox .fb-stage")!.classList.toggle("natural");
}

export const on = expose({ fbPreviewFrom, fbClosePreview, fbPreviewStep, fbPreviewZoom });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
