// A page of somebody else can call focus() in its frame, and what the owner is typing beside it would end there. Only they bring
// the focus into it: with the pointer, or with Tab.

const MOMENT_MS = 300;
let pressed = { key: "", at: 0 };
/** What the owner points with. Nobody here feels a finger that comes down in such a frame. */
let isFinger = matchMedia("(hover: none)").matches;

/** Whether the focus has gone into such a frame by itself. */
function isTaken(): boolean {
  const frame = document.activeElement;
  // A frame of the panel's own counts as active even when the focus has gone on to its neighbour.
  if (!(frame instanceof HTMLIFrameElement) || frame.contentDocument?.hasFocus() || !document.hasFocus())
    return false;
  if (Date.now() - pressed.at < MOMENT_MS) return pressed.key !== "Tab";
  if (isFinger) return false;
  // Only the documents of others are out of reach.
  return document.querySelector<HTMLIFrameElement>("iframe:hover")?.contentDocument !== null;
}

/** For the panel, and for what it shows of itself in a frame. */
export function keepTyping(page: Document): void {
  page.addEventListener("keydown", ({ key }) => (pressed = { key, at: Date.now() }), true);
  page.addEventListener("pointerdown", ({ pointerType }) => (isFinger = pointerType === "touch"), true);
  page.addEventListener("focusout", ({ target }) => {
    const field = target as HTMLElement;
    if (field.matches("input, textarea, [contenteditable]")) setTimeout(() => isTaken() && field.focus());
  });
}

keepTyping(document);
