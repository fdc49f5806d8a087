// What lies over the page: viewers, overlays, sheets, dialogs, popovers. They stand in one stack, so Escape, the
// browser's back button and the keyboard always belong to the top one, and whatever is below stays as it is.
//
//   function openViewer() {
//     document.body.append(mask);
//     layer = openLayer({ element: mask, close: closeViewer });
//   }
//   function closeViewer() {
//     mask.remove();
//     layer.close();
//   }

import { beginAnother, byName } from "../by-name";
import { onKey } from "../input/key-order";
import { nothingHappens } from "../nothing-happens";
import { isDisplayed } from "../page";
import "../input/double-click";
import { forgetLayer, forgetWords, isUnsaved, writeOn } from "../requests/unsaved";
import { followInHistory, keepInHistory } from "./history";

interface LayerOptions {
  /** The surface, already in the document. It gets the focus, unless it isn't modal. */
  readonly element: HTMLElement;
  /** Asked for by Escape and the back button. It ends with `layer.close()`, or leaves that out to stay open. */
  readonly close: (asked: "escape" | "back") => void;
  /** False for one that Escape leaves open. */
  readonly escape?: boolean;
  /** False for popovers and menus, which leave the rest of the page in reach. */
  readonly modal?: boolean;
  /** Whether the back button closes it, as it does whatever covers the page: such a layer has a history entry. */
  readonly history?: boolean;
  /** Another page may open below it: it stays, and so do its words. */
  readonly stays?: boolean;
  /** Names that entry in its state. */
  readonly mark?: string;
  /** Gets the other keys while this layer is the top one, wherever the focus is. */
  readonly keys?: (event: KeyboardEvent) => void;
}

export interface Layer {
  /** The surface is gone: gives the focus back and drops the history entry. Harmless when repeated. */
  close(): void;
}

interface OpenLayer extends LayerOptions {
  readonly modal: boolean;
  readonly history: boolean;
  openedFrom: Element | null;
  /** A list beside a text field never does, and has no focus to give back. */
  hadFocus: boolean;
}

const layers: OpenLayer[] = [];
keepInHistory(layers);

export function openLayer(options: LayerOptions): Layer {
  const { element, modal = true, history = modal } = options;
  const layer: OpenLayer = {
    ...options,
    close: (asked) =>
      slipOut(element, () => {
        // What is typed ahead, for something that is being made in it, isn't for the page below.
        const focused = document.activeElement as HTMLElement | null;
        if (modal && !element.contains(focused)) focused?.blur();
        options.close(asked);
      }),
    modal,
    history,
    openedFrom: document.activeElement,
    hadFocus: modal,
  };
  const entered = () => {
    layer.hadFocus = true;
  };
  element.addEventListener("focusin", entered, { once: true });
  layers.push(layer);
  if (modal) {
    element.setAttribute("role", "dialog");
    element.setAttribute("aria-modal", "true");
    element.tabIndex = -1;
    element.focus({ preventScroll: true });
  }
  if (history) followInHistory();
  return { close: () => leave(layer) };
}

function leave(layer: OpenLayer): void {
  const place = layers.indexOf(layer);
  if (place < 0) return;
  layers.splice(place, 1);
  forgetLayer(layer.element);
  if (askedAbout === layer.element) {
    // It was saved after all, and the question on top of it is idle.
    askedAbout = undefined;
    layers.at(-1)?.close("escape");
  }
  // What was opened from a menu outlives it, and then gives the focus back to where the menu came from.
  for (const other of layers)
    if (layer.element.contains(other.openedFrom)) other.openedFrom = layer.openedFrom;
  const focused = document.activeElement;
  if (layer.hadFocus && (!focused || focused === document.body || layer.element.contains(focused))) {
    (layer.openedFrom as HTMLElement | null)?.focus({ preventScroll: true });
    // The Enter that has closed it would press what has the focus now.
    const { event } = window;
    if (event instanceof KeyboardEvent && event.key === "Enter") event.preventDefault();
  }
  // Not at once: what closes a layer often opens the next one or another page, and then no step back is due.
  if (layer.history) setTimeout(followInHistory);
}

/** The surface whose words the owner is being asked about. */
let askedAbout: Element | undefined;

/**
 * Every way out of a surface but saving and "取消" comes through here, since any of them may be a slip: words that would be
 * lost are asked about first.
 */
export function slipOut(surface: Element, close: () => void): void {
  // What has opened it may be pressed again, also while that still waits for an answer.
  beginAnother();
  // The pages that stand alone have nothing to ask with.
  if (!isUnsaved(surface) || !byName.losesWords) return close();
  if (askedAbout) return nothingHappens("its owner is being asked about words that would be lost");
  askedAbout = surface;
  byName.losesWords().then((agreed) => {
    const isOpen = askedAbout === surface;
    askedAbout = undefined;
    if (!isOpen) return;
    if (!agreed) return writeOn(surface);
    forgetWords(surface);
    close();
  });
}

// A cross closes by whatever it calls, so it is pressed again once the words may go (buttons.ts).
addEventListener(
  "click",
  (event) => {
    const cross = (event.target as Element).closest<HTMLElement>("[data-leave]");
    const surface = cross?.closest("[aria-modal=true]");
    if (!cross || !surface || !isUnsaved(surface)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    slipOut(surface, () => cross.click());
  },
  true,
);

onKey("what lies over the page", (event) => {
  const top = layers.at(-1);
  // Input methods use Enter and Escape for themselves; some report that only by the code 229.
  if (!top || event.isComposing || event.keyCode === 229) return;
  if (event.key === "Escape") {
    event.preventDefault();
    if (top.escape !== false) top.close("escape");
  } else if (event.key === "Tab" && top.modal) {
    keepFocusInside(top.element, event);
  } else {
    top.keys?.(event);
  }
});

const FOCUSABLE =
  "a[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], [contenteditable], [tabindex]";

function keepFocusInside(surface: HTMLElement, event: KeyboardEvent): void {
  const stops = [...surface.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(":disabled") && isDisplayed(stop),
  );
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  const focused = document.activeElement;
  const leaves = focused === from || !surface.contains(focused) || (event.shiftKey && focused === surface);
  if (to && !leaves) return;
  event.preventDefault();
  to?.focus();
}

/**
 * A form is saved and its surface closes, unless that is gone already or the owner has gone on writing in it meanwhile. Says
 * whether it did.
 */
export function closeSaved(form: Element, close: () => void): boolean {
  const closes = form.isConnected && !isUnsaved(form);
  if (closes) close();
  return closes;
}

/** Closes the surface on a mask by a click beside it; a selection that was dragged out of the box is none. */
export function closeByMask(mask: HTMLElement, close: () => void): void {
  let pressed: EventTarget | null = mask;
  mask.addEventListener("pointerdown", (event) => {
    pressed = event.target;
  });
  mask.addEventListener("click", (event) => {
    if (event.target === mask && pressed === mask)
      slipOut(mask.querySelector("[aria-modal=true]") ?? mask, close);
  });
}
