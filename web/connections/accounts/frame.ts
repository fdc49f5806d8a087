// The dialog over the connections: a card in the middle of the desktop, a sheet at the lower edge of the phone. There is
// one at a time, and what comes next takes its place in it. It outlives the page that it was opened from.

import { type Exposed, expose } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";
import { drawChanged, element, html, type Markup, type Part } from "../../core/markup";
import { cross } from "../../core/page-parts/buttons";
import { closeByMask, type Layer, openLayer } from "../../core/surfaces/layers";
import { cxLoad } from "./state";
import "./look";

interface DialogParts {
  readonly face?: Part;
  readonly title: Part;
  readonly body: Markup;
  /** Buttons; the last one is what the dialog is for. */
  readonly foot: Markup;
  readonly wide?: boolean;
}

export interface Dialog {
  /** Draws nothing once the dialog was closed or has been replaced. */
  readonly draw: (parts: DialogParts) => void;
  readonly isOpen: () => boolean;
  readonly close: () => void;
}

interface DialogOptions {
  /** It was closed, or another one has taken its place. */
  readonly ended?: () => void;
  /** Enter was pressed in one of its fields. */
  readonly enter?: () => void;
}

let current: DialogOptions | undefined;
let mask: HTMLElement | undefined;
let layer: Layer | undefined;

export function openDialog(options: DialogOptions = {}): Dialog {
  current?.ended?.();
  current = options;
  if (!mask) showFrame();
  const isOpen = () => current === options;
  return {
    isOpen,
    draw: (parts) => isOpen() && drawParts(parts),
    close: () => isOpen() && cxClose(),
  };
}

/** To tell later whether another one was opened meanwhile, or this one closed. */
export const openNow = (): unknown => current;

function showFrame(): void {
  mask = element(
    html`<div id="cx-mask" class="cx-mask ${isMobileMode() && "m"}"><div class="cx-dlg" aria-labelledby="cx-dlg-title"><div class="cx-dlg-h"></div><div class="cx-dlg-b"></div><div class="cx-dlg-f"></div></div></div>`,
  );
  document.body.append(mask);
  layer = openLayer({
    element: box(),
    close: cxClose,
    // What it waits for goes on, wherever the owner is.
    stays: true,
    keys: (event) => {
      if (event.key === "Enter" && event.target instanceof HTMLInputElement) current?.enter?.();
    },
  });
  closeByMask(mask, cxClose);
}

const box = () => mask!.firstElementChild as HTMLElement;

function drawParts({ face, title, body, foot, wide = false }: DialogParts): void {
  const [head, middle, end] = box().children as unknown as [Element, Element, Element];
  const focused = document.activeElement;
  box().classList.toggle("wide", wide);
  drawChanged(head, html`${face}<h2 id="cx-dlg-title">${title}</h2>${cross(on.cxClose())}`);
  drawChanged(middle, body);
  drawChanged(end, foot);
  if (!focused?.isConnected) box().focus({ preventScroll: true });
}

export function cxClose(): void {
  const closed = current;
  current = undefined;
  mask?.remove();
  mask = undefined;
  layer?.close();
  closed?.ended?.();
  cxLoad();
}

export const on = expose({ cxClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
