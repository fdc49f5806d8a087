// Pictures and drawings: at 100 % all of one is in sight, and from there it can be looked at as closely as one likes.

import { theEvent } from "../../core/by-name";
import { draw, html } from "../../core/markup";
import type { FvState } from "./state";
import { on as zoom } from "./zoom";

const FV_ZMIN = 0.25;
const FV_ZMAX = 8;
/** So close to 100 % it is meant. */
const SNAP = 0.02;
/** The room around a picture that still counts as fitting. */
const MARGIN = 24;

/** Resolves when it is there, or can't be. */
export function showPicture(
  file: FvState,
  body: HTMLElement,
  address: string,
  failed: () => void,
): Promise<void> {
  draw(
    body,
    html`<div class="fv-pic"><div class="spin">载入中…</div><img src="${address}" alt="${file.name}" ondblclick="${zoom.fileViewerZoom(0, theEvent)}" data-no-i18n></div>`,
  );
  const box = body.querySelector<HTMLElement>(".fv-pic")!;
  const picture = box.querySelector("img")!;
  picture.onerror = failed;
  // What has come of it by then already covers the words.
  picture.onload = () => picture.previousElementSibling?.remove();

  /** The width at 100 %. */
  let base = 0;
  const measure = () => {
    if (file.zoom === 1 || !base) base = picture.offsetWidth || picture.naturalWidth || 1;
    return { own: picture.naturalWidth / base, viewer: (body.clientWidth - MARGIN) / base };
  };
  file.widths = measure;
  file.zoomTo = (wanted, point) => {
    // A long screenshot that fits is a thread: it gets at least as large as it was taken.
    file.aim = Math.min(Math.max(FV_ZMAX, measure().own), Math.max(FV_ZMIN, wanted));
    const room = body.getBoundingClientRect();
    const { x, y } = point ?? { x: room.left + room.width / 2, y: room.top + room.height / 2 };
    const before = picture.getBoundingClientRect();
    const across = before.width ? (x - before.left) / before.width : 0.5;
    const down = before.height ? (y - before.top) / before.height : 0.5;

    file.zoom = Math.abs(file.aim - 1) <= SNAP ? 1 : file.aim;
    const free = file.zoom !== 1;
    picture.style.cssText = free
      ? `width:${Math.round(base * file.zoom)}px;max-width:none;max-height:none`
      : "";
    const overflows =
      picture.offsetWidth > body.clientWidth - MARGIN || picture.offsetHeight > body.clientHeight - MARGIN;
    box.classList.toggle("zoomed", free && overflows);

    // What was under the pointer stays there.
    const after = picture.getBoundingClientRect();
    body.scrollLeft += after.left + across * after.width - x;
    body.scrollTop += after.top + down * after.height - y;
  };
  return new Promise((over) => {
    for (const end of ["load", "error"]) picture.addEventListener(end, () => over());
  });
}
