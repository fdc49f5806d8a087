// Keys for what is being read, wherever the focus was left: those that scroll, and the one that selects all. They are for the page,
// or for what lies over it.

import { $view, isDisplayed, topLayer } from "../page";
import { controlAt, doesWhat } from "./controls";
import { onKey } from "./key-order";

const SCROLLS = /^(Page(Up|Down)|Home|End|Arrow(Up|Down)| )$/;
/** To the beginning or the end of it all, also on a Mac. */
const leadsFar = ({ key, ctrlKey, metaKey }: KeyboardEvent): boolean =>
  ctrlKey ? /^(Home|End)$/.test(key) : metaKey && /^Arrow(Up|Down)$/.test(key);
/** An open list takes the keys itself. */
const CHOICES = ":is(select, [type=radio], [type=checkbox]):not(:is(:open))";
const MENU = "[aria-haspopup][aria-expanded=true]";
const TAKES = `input, textarea, select, iframe, audio, video, [contenteditable], [role=menu] *, ${MENU}, ${MENU} + * *`;
const LINE = 40;
const PART_OF_PAGE = 0.9;

const isArea = (one: Element): boolean => /auto|scroll/.test(getComputedStyle(one).overflowY);
const isScrolled = (one: Element): boolean => one.scrollHeight > one.clientHeight && isArea(one);

const place = (): Element => topLayer() ?? $view();

const sizeOf = ({ clientWidth, clientHeight }: Element): number => clientWidth * clientHeight;

/** The largest: what is chosen from beside it is smaller. */
function largest(fits: (one: Element) => boolean): HTMLElement | undefined {
  const whole = place();
  const areas = [whole, ...whole.querySelectorAll("*")].filter((one) => fits(one) && isDisplayed(one));
  return areas.sort((a, b) => sizeOf(b) - sizeOf(a))[0] as HTMLElement | undefined;
}

/** Around the focus, unless that is in the menu. */
function scrolledAt(focused: Element): HTMLElement | undefined {
  for (let area: Element | null = focused; area; area = area.parentElement)
    if (isScrolled(area) && !area.matches(".wrap > header")) return area as HTMLElement;
  return largest(isScrolled);
}

const deedAt = (target: EventTarget | null): string => {
  const control = controlAt(target);
  return control ? doesWhat(control) : "";
};

/** What was last touched by mouse. It may have been drawn anew. */
let touched = "";
addEventListener(
  "pointerdown",
  ({ target }) => {
    touched = deedAt(target);
  },
  { capture: true, passive: true },
);
addEventListener("keydown", ({ key }) => {
  if (key === "Tab") touched = "";
});

/** Whoever has chosen by mouse reads on by key, and chooses nothing else by that. */
function scroll(event: KeyboardEvent): void {
  const { key } = event;
  const focused = document.activeElement!;
  const isChosen = focused.matches(CHOICES) && deedAt(focused) === touched;
  if (!isChosen && focused.matches(key === " " ? `${TAKES}, button, summary` : TAKES)) return;
  const area = scrolledAt(focused);
  const isFar = leadsFar(event);
  const isInside = area?.contains(focused) ?? true;
  if (isChosen || (isFar && !isInside)) {
    event.preventDefault();
    const { clientHeight = 0, scrollHeight = 0 } = area ?? {};
    const isLine = key.startsWith("Arrow") && !isFar;
    const by = isLine ? LINE : /Page| /.test(key) ? PART_OF_PAGE * clientHeight : scrollHeight;
    area?.scrollBy(0, /Up|Home/.test(key) ? -by : by);
  }
  if (!area || isInside) return;
  if (!area.matches("[tabindex]")) area.tabIndex = -1;
  area.focus({ preventScroll: true });
}

function selectAll(event: KeyboardEvent): void {
  const focused = document.activeElement!;
  if (focused.matches("input, textarea, [contenteditable]")) return;
  event.preventDefault();
  getSelection()!.selectAllChildren(
    isArea(focused) ? focused : (largest((one) => one !== place() && isArea(one)) ?? place()),
  );
}

onKey("reading", (event) => {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (altKey) return;
  const scrolls = ctrlKey || metaKey ? leadsFar(event) : SCROLLS.test(key);
  if (scrolls && !shiftKey) scroll(event);
  if ((ctrlKey || metaKey) && !shiftKey && key.toLowerCase() === "a") selectAll(event);
});
