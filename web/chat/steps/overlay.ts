// The full screen in which steps can be read at leisure: those of one panel, or the whole record of a session.

import { icon } from "../../core/drawing/icons";
import { element, html, type Markup } from "../../core/markup";
import { closeByMask, type Layer, openLayer } from "../../core/surfaces/layers";
import { t } from "../../core/words/labels";

let closeOpen = () => {};

/** Opens the overlay, in place of the one that may be open, and returns its body. */
export function maxOpen(head: Markup, content: Markup): HTMLElement {
  closeOpen();
  const mask =
    element(html`<div id="pp-max" class="pp-max-mask show" aria-labelledby="pp-max-head"><div class="pp-max-box">
    <header><div id="pp-max-head" data-no-i18n>${head}</div><button type="button" class="icon-btn pp-max-close" title="${t("关闭")}" aria-label="${t("关闭")}">${icon(
      "x",
    )}<span>${t("返回")}</span></button></header>
    <div class="pp-max-body" data-no-i18n tabindex="0" role="group" aria-labelledby="pp-max-head">${content}</div></div></div>`);
  let layer: Layer;
  const close = () => {
    mask.remove();
    layer.close();
  };
  closeOpen = close;
  closeByMask(mask, close);
  mask.querySelector("button")!.addEventListener("click", close);
  document.body.append(mask);
  layer = openLayer({ element: mask, close, history: true, mark: "ppMax" });
  return mask.querySelector<HTMLElement>(".pp-max-body")!;
}
