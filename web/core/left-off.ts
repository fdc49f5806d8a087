// Coming back to a page leads to where the owner was: what they had typed is there, and its lists stand where they stood
// when one of their items was opened, or wherever they stood when the owner takes a step back.

import { setShownAddress, shownAddress } from "./address";
import { isStepBack } from "./back-stack";
import { leavePage } from "./unsaved";

/** Then a page has drawn whatever it draws by itself. */
const SETTLED_MS = 10_000;
const FRAMES = 3;

interface Place {
  /** Finds the list again in a page that is drawn anew. */
  readonly list: string;
  readonly top: number;
  readonly opened: boolean;
  /** What was opened, or else stood in the middle, and how far down. Out of sight, heights are only estimates. */
  readonly item: string;
  readonly down: number;
}
const left = new Map<string, readonly Place[]>();

/** Since the page began. */
const scrolled = new Set<Element>();
let clicked: Node | null = null;

addEventListener("scroll", ({ target }) => target instanceof Element && scrolled.add(target), true);
addEventListener(
  "click",
  ({ target }) => {
    clicked = target as Node;
  },
  true,
);

const selectorOf = ({ id, classList }: Element): string =>
  id ? `#${CSS.escape(id)}` : [...classList].map((name) => `.${CSS.escape(name)}`).join("");

/** A conversation begins with its newest message, wherever one was in it. */
const isList = (element: Element): boolean =>
  element.scrollTop > 0 && selectorOf(element) !== "" && !element.matches("[data-follows]");

function itemOf(list: Element): Pick<Place, "item" | "down"> {
  const { left, top, width, height } = list.getBoundingClientRect();
  const inList = (node: Node | null) => (list.contains(node) ? node : null);
  const from = inList(clicked) ?? inList(document.elementFromPoint(left + width / 2, top + height / 2));
  const item = (from instanceof Element ? from : from?.parentElement)?.closest("a[href], [onclick]");
  if (!item || !list.contains(item)) return { item: "", down: 0 };
  const name = item.hasAttribute("href") ? "href" : "onclick";
  return {
    item: `[${name}="${CSS.escape(item.getAttribute(name)!)}"]`,
    down: item.getBoundingClientRect().top - top,
  };
}

/** Another page begins, or the same one anew; the old one is still drawn. */
export function leaveOff(): void {
  const from = shownAddress();
  leavePage();
  setShownAddress();
  if (shownAddress() === from) return;
  const view = document.getElementById("view");
  const lists = [...scrolled].filter((element) => view?.contains(element) && isList(element));
  const places = () =>
    lists.map((list) => ({
      list: selectorOf(list),
      top: list.scrollTop,
      opened: list.contains(clicked),
      ...itemOf(list),
    }));
  // Where the owner was still being led is where they were, however far the page has come.
  if (ledTo !== from) left.set(from, places());
  scrolled.clear();
  const back = isStepBack();
  leadTo((left.get(shownAddress()) ?? []).filter(({ opened }) => opened || back));
}

let stopLeading = () => {};
let ledTo: string | undefined;

/** The page comes bit by bit, and is short at first. */
function leadTo(places: readonly Place[]): void {
  stopLeading();
  const view = document.getElementById("view");
  if (places.length === 0 || !view) return;
  ledTo = shownAddress();
  let timer: ReturnType<typeof setTimeout>;
  let frame = 0;
  const lead = (framesLeft: number) => {
    let hasMoved = false;
    for (const { list, top, item, down } of places) {
      const scroller = view.querySelector(list);
      if (!scroller) continue;
      const there = item ? scroller.querySelector(item) : null;
      const before = scroller.scrollTop;
      scroller.scrollTop = there
        ? before + there.getBoundingClientRect().top - scroller.getBoundingClientRect().top - down
        : top;
      hasMoved ||= Math.abs(scroller.scrollTop - before) >= 1;
    }
    if (hasMoved) goOn();
    // What comes into sight gets its true height, and the list has its own only after the next frames.
    const left = hasMoved ? FRAMES : framesLeft - 1;
    cancelAnimationFrame(frame);
    if (left > 0) frame = requestAnimationFrame(() => lead(left));
  };
  const goOn = () => {
    clearTimeout(timer);
    timer = setTimeout(() => stopLeading(), SETTLED_MS);
  };
  goOn();
  const watcher = new MutationObserver(() => lead(FRAMES));
  watcher.observe(view, { childList: true, subtree: true });
  const hands = ["wheel", "pointerdown", "keydown"] as const;
  const takeOver = ({ target }: Event) => {
    // Whoever asks again for a list that couldn't be read still wants to be led.
    if (!(target as Element).closest(".again")) stopLeading();
  };
  stopLeading = () => {
    watcher.disconnect();
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    for (const hand of hands) removeEventListener(hand, takeOver, true);
    ledTo = undefined;
    stopLeading = () => {};
  };
  for (const hand of hands) addEventListener(hand, takeOver, true);
}
