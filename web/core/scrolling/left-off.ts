// Coming back to a page leads to where the owner was: what they had typed is there, and its lists stand where they stood
// when one of their items was opened, or wherever they stood when the owner takes a step back, or when the phone has dropped the
// page.

import { setShownAddress, shownAddress } from "../address";
import { isStepBack } from "../back-stack";
import { leavePage } from "../requests/unsaved";
import { dict, type Shaped } from "../shape";
import { perTab, stored } from "../stored";
import { chatNearBottom } from "./follow";

/** Then a page has drawn whatever it draws by itself. */
const SETTLED_MS = 10_000;
const FRAMES = 3;

const PLACE = {
  /** Finds the list again in a page that is drawn anew. */
  list: "",
  top: 0,
  /** Where the list itself began (`beginOf`). */
  below: 0,
  opened: false,
  /** What was opened, or else stood in the middle, and how far down. Out of sight, heights are only estimates. */
  item: "",
  down: 0,
};
type Place = Shaped<typeof PLACE>;

/** By address. Phones drop a page while its owner is elsewhere. */
const asleep = stored("qz.left-off", dict([PLACE]), perTab);
// A panel within the panel shares the storage of its tab.
const isTab = parent === window;
const left = new Map<string, Place[]>(isTab ? Object.entries(asleep.get()) : []);

/** Since the page began. */
const scrolled = new Set<Element>();
let clicked: Node | null = null;
let hasClicked = false;

addEventListener("scroll", ({ target }) => target instanceof Element && scrolled.add(target), true);
addEventListener(
  "click",
  ({ target }) => {
    clicked = target as Node;
    hasClicked = true;
  },
  true,
);

const selectorOf = ({ id, classList }: Element): string =>
  id ? `#${CSS.escape(id)}` : [...classList].map((name) => `.${CSS.escape(name)}`).join("");

const isConversation = (element: Element): boolean => element.matches("[data-follows]");

/** A conversation begins with its newest message, wherever one was in it, unless an older one has led away. */
const hasPlace = (element: Element): boolean =>
  element.scrollTop > 0 &&
  selectorOf(element) !== "" &&
  (!isConversation(element) || (element.contains(clicked) && !chatNearBottom(element)));

function itemOf(list: Element): Pick<Place, "item" | "down"> {
  const { left, top, width, height } = list.getBoundingClientRect();
  const inList = (node: Node | null) => (list.contains(node) ? node : null);
  const from = inList(clicked) ?? inList(document.elementFromPoint(left + width / 2, top + height / 2));
  // Several messages may offer the same.
  const names = isConversation(list) ? ["id"] : ["href", "onclick"];
  const item = (from instanceof Element ? from : from?.parentElement)?.closest(
    names.map((name) => `[${name}]`).join(),
  );
  const name = names.find((one) => item?.hasAttribute(one));
  if (!item || !name || !list.contains(item)) return { item: "", down: 0 };
  return {
    item: `[${name}="${CSS.escape(item.getAttribute(name)!)}"]`,
    down: item.getBoundingClientRect().top - top,
  };
}

/** In the window, since a banner above it may be gone later. What is in a conversation moves along with that. */
const beginOf = (list: Element): number =>
  list.parentElement?.closest("[data-follows]") ? 0 : list.getBoundingClientRect().top;

function placesNow(): Place[] {
  const view = document.getElementById("view");
  const lists = [...scrolled].filter((element) => view?.contains(element) && hasPlace(element));
  return lists.map((list) => ({
    list: selectorOf(list),
    top: list.scrollTop,
    below: beginOf(list),
    opened: !isConversation(list) && list.contains(clicked),
    ...itemOf(list),
  }));
}

function remember(address: string): void {
  // Where the owner was still being led is where they were, however far the page has come.
  if (address && ledTo !== address) left.set(address, placesNow());
}

document.addEventListener("visibilitychange", () => {
  if (!document.hidden || !isTab) return;
  clicked = null;
  remember(shownAddress());
  asleep.set(Object.fromEntries(left));
});

/** Another page begins, or the same one anew; the old one is still drawn. */
export function leaveOff(): void {
  const from = shownAddress();
  leavePage();
  setShownAddress();
  if (shownAddress() === from) return;
  remember(from);
  scrolled.clear();
  const goesOn = !from || isStepBack();
  isBack = goesOn && !hasClicked;
  hasClicked = false;
  leadTo((left.get(shownAddress()) ?? []).filter(({ opened }) => opened || goesOn));
}

let stopLeading = () => {};
let ledTo: string | undefined;
let led: readonly Place[] = [];
/** By the browser's own button, or after a reload: then all stands as it was left. */
let isBack = false;

/** The page leads to this by itself: the lists that hold it don't go back to where they stood. */
export function leadsTo(item: Element): void {
  if (!isBack) led = led.filter(({ list }) => !item.closest(list));
}

/** The page comes bit by bit, and is short at first. */
function leadTo(places: readonly Place[]): void {
  stopLeading();
  const view = document.getElementById("view");
  if (places.length === 0 || !view) return;
  ledTo = shownAddress();
  led = places;
  let timer: ReturnType<typeof setTimeout>;
  let frame = 0;
  const lead = (framesLeft: number) => {
    let hasMoved = false;
    for (const { list, top, below, item, down } of led) {
      const scroller = view.querySelector(list);
      if (!scroller) continue;
      const there = item ? scroller.querySelector(item) : null;
      const before = scroller.scrollTop;
      const downNow = there && there.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      const place = downNow === null ? top : before + downNow - down;
      scroller.scrollTop = place + (item ? beginOf(scroller) - below : 0);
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
