// What lies over the page: viewers, overlays, sheets, dialogs, popovers. They stand in one stack, so Escape, the
// browser's back button and the keyboard always belong to the top one, and whatever is below stays as it is.
//
//   function openViewer() {
//     document.body.append(mask);
//     layer = openLayer({ element: mask, close: closeViewer, history: true });
//   }
//   function closeViewer() {
//     mask.remove();
//     layer.close();
//   }

export interface LayerOptions {
  /** The surface, already in the document. It gets the focus, unless it isn't modal. */
  readonly element: HTMLElement;
  /** Asked for by Escape and the back button. It ends with `layer.close()`, or leaves that out to stay open. */
  readonly close: () => void;
  /** Full-screen layers close with the back button: they put one entry into the browser's history. */
  readonly history?: boolean;
  /** Names that entry in its state. */
  readonly mark?: string;
  /** False for popovers and menus, which leave the rest of the page in reach. */
  readonly modal?: boolean;
  /** Gets the other keys while this layer is the top one, wherever the focus is. */
  readonly keys?: (event: KeyboardEvent) => void;
}

export interface Layer {
  /** The surface is gone: gives the focus back and drops the history entry. Harmless when repeated. */
  close(): void;
}

interface OpenLayer extends LayerOptions {
  readonly openedFrom: Element | null;
}

const layers: OpenLayer[] = [];

export function openLayer(options: LayerOptions): Layer {
  const layer: OpenLayer = { ...options, openedFrom: document.activeElement };
  layers.push(layer);
  if (options.modal !== false) {
    options.element.setAttribute("role", "dialog");
    options.element.setAttribute("aria-modal", "true");
    options.element.tabIndex = -1;
    options.element.focus({ preventScroll: true });
  }
  if (options.history) {
    pageBelow = location.href;
    followInHistory();
  }
  return { close: () => leave(layer) };
}

function leave(layer: OpenLayer): void {
  const place = layers.indexOf(layer);
  if (place < 0) return;
  layers.splice(place, 1);
  const focused = document.activeElement;
  if (!focused || focused === document.body || layer.element.contains(focused)) {
    (layer.openedFrom as HTMLElement | null)?.focus({ preventScroll: true });
  }
  // Not at once: what closes a layer often opens the next one or another page, and then no step back is due.
  if (layer.history) setTimeout(followInHistory);
}

/** The address under the layers that have a history entry. */
let pageBelow = "";
/** A step back of our own is under way. */
let stepping = false;

const withEntry = () => layers.filter((layer) => layer.history);

/** How many more layers are open than the history has entries for. */
function missingEntries(): number {
  return withEntry().length - (Number(history.state?.layers) || 0);
}

/** Brings the browser's history in line with the layers that are open. */
function followInHistory(): void {
  const missing = missingEntries();
  if (stepping || missing === 0) return;
  if (missing < 0) {
    stepping = true;
    history.go(missing);
    return;
  }
  const open = withEntry();
  const mark = open.at(-1)!.mark;
  try {
    history.pushState({ layers: open.length, ...(mark && { [mark]: 1 }) }, "");
  } catch {
    // Browsers refuse when there were too many of late; the layer then does without.
  }
}

addEventListener("popstate", () => {
  const own = stepping;
  stepping = false;
  if (location.href !== pageBelow) {
    // Another page was opened: its entry lies on top of theirs, so no step back is due.
    for (const layer of withEntry().reverse()) layer.close();
  } else if (own) {
    followInHistory();
  } else if (missingEntries() > 0) {
    layers.at(-1)!.close();
    // What closed may have been a dialog on the layer whose entry is now used up.
    followInHistory();
  }
});

document.addEventListener("keydown", (event) => {
  const top = layers.at(-1);
  // Input methods use Enter and Escape for themselves; some report that only by the code 229.
  if (!top || event.defaultPrevented || event.isComposing || event.keyCode === 229) return;
  if (event.key === "Escape") {
    event.preventDefault();
    top.close();
  } else if (event.key === "Tab" && top.modal !== false) {
    keepFocusInside(top.element, event);
  } else {
    top.keys?.(event);
  }
});

const FOCUSABLE =
  "a[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], [contenteditable], [tabindex]";

function keepFocusInside(surface: HTMLElement, event: KeyboardEvent): void {
  const stops = [...surface.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(":disabled") && stop.getClientRects().length > 0,
  );
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  const focused = document.activeElement;
  const leaves = focused === from || !surface.contains(focused) || (event.shiftKey && focused === surface);
  if (to && !leaves) return;
  event.preventDefault();
  to?.focus();
}

/** Closes a surface by a click on its mask; a selection that was dragged out of the box is none. */
export function closeByMask(mask: HTMLElement, close: () => void): void {
  let pressed: EventTarget | null = mask;
  mask.addEventListener("pointerdown", (event) => {
    pressed = event.target;
  });
  mask.addEventListener("click", (event) => {
    if (event.target === mask && pressed === mask) close();
  });
}
