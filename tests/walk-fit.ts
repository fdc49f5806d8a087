// Whether a page fits its window, the eye and the finger. These looks run inside the page, at once, so that a place
// that they scroll to is back before the page notices.

import { CONTROLS, hits, scrolledTo } from "./walk-hits";
import type { Fault } from "./walk-page";

/** A sentence may break anywhere; what is no longer than this is a label. */
const LABEL_CHARS = 24;
/** What a finger needs is 40 px; one may be lost to rounding. */
const FINGER_PX = 39;

const onPhone = () => document.documentElement.classList.contains("m");
const pageFrame = () => document.querySelector("#m-screen") ?? document.querySelector("#view");

/** What a tap on the control sets off: a button that does nothing by itself leaves it to the row that it is in. */
function actorOf(control: Element): Element {
  const acts =
    !control.matches("button") || control.hasAttribute("onclick") || (control as HTMLElement).onclick;
  return acts ? control : (control.closest("[onclick]") ?? control);
}

function shown(): Element[] {
  return [...document.body.querySelectorAll("*")].filter(
    (element) =>
      !element.closest("svg *, [inert], .sr, script, style") &&
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true }),
  );
}

/** What reaches beyond the sides of the window, and what scrolls down but turns out to scroll sideways as well. */
export function whatSticksOut(): Fault[] {
  const width = document.documentElement.clientWidth;
  const frame = pageFrame();

  /** Boxes inside a page may cut off or scroll what they hold; the page itself and what is around it may not. */
  const heldByBox = (element: Element): boolean => {
    for (let box = element.parentElement; box && !box.contains(frame); box = box.parentElement) {
      if (getComputedStyle(box).overflowX !== "visible") return true;
    }
    return false;
  };
  const sticksOut = (element: Element): boolean => {
    const { left, right, width: own } = element.getBoundingClientRect();
    const held = getComputedStyle(element).overflowX !== "visible" && !element.contains(frame);
    const end = held ? right : Math.max(right, left + element.scrollWidth);
    return own > 0 && (end > width + 1 || left < -1) && !heldByBox(element);
  };
  const scrollsBothWays = (element: Element): boolean =>
    /auto|scroll/.test(getComputedStyle(element).overflowX) &&
    element.scrollWidth > element.clientWidth + 1 &&
    element.scrollHeight > element.clientHeight + 1 &&
    element.localName !== "pre";

  const out = shown().filter(sticksOut);
  return [
    ...out
      .filter((element) => !out.some((other) => other !== element && element.contains(other)))
      .map((element): Fault => [element, "sticks out"]),
    ...shown()
      .filter(scrollsBothWays)
      .map((element): Fault => [element, "scrolls sideways"]),
  ];
}

/** How a box treats what is larger than itself. The body's rule holds for the window when the root has none. */
function overflowOf(box: Element, axis: "overflowX" | "overflowY"): string {
  const rules = box === document.documentElement ? [box, document.body] : [box];
  return rules.map((one) => getComputedStyle(one)[axis]).find((value) => value !== "visible") ?? "visible";
}

/** What is wider than the window, even out of sight, lets the whole page be pushed aside. */
export function whatIsWider(): Fault[] {
  const root = document.documentElement;
  const spare = root.scrollWidth - root.clientWidth;
  if (spare <= 1 || /hidden|clip/.test(overflowOf(root, "overflowX"))) return [];
  return [[root, `is ${spare} px wider than its window`]];
}

/** Whatever scrolls away with the page though it has to stay: the bars around it, or its own head. */
export function whatScrollsAsAWhole(): Fault[] {
  const root = document.documentElement;
  const frame = pageFrame()!;
  const faults: Fault[] = [];
  for (let box = frame.parentElement; box; box = box.parentElement) {
    const rule = overflowOf(box, "overflowY");
    const scrolls = box === root ? !/hidden|clip/.test(rule) : /auto|scroll/.test(rule);
    const spare = box.scrollHeight - box.clientHeight;
    if (box !== document.body && scrolls && spare > 0) {
      faults.push([box, `scrolls with everything around the page, by ${spare} px`]);
    }
  }
  const head = frame.querySelector("h1");
  const before = frame.scrollTop;
  frame.scrollTo({ top: frame.scrollHeight, behavior: "instant" });
  if (head && !onPhone() && head.getBoundingClientRect().bottom < frame.getBoundingClientRect().top) {
    faults.push([head, "scrolls away with the page"]);
  }
  frame.scrollTo({ top: before, behavior: "instant" });
  return faults;
}

interface Line {
  readonly node: Text;
  readonly text: string;
  readonly rects: readonly DOMRect[];
}

/** Every text on the page, and where its lines are. */
function texts(): Line[] {
  return shown().flatMap((element) =>
    [...element.childNodes].flatMap((node) => {
      const text = node instanceof Text ? node.data.replace(/\s+/g, " ").trim() : "";
      if (text === "" || element.matches("textarea, option")) return [];
      const range = document.createRange();
      range.selectNodeContents(node);
      const rects = [...range.getClientRects()].filter(({ width }) => width > 0);
      return rects.length ? [{ node: node as Text, text, rects }] : [];
    }),
  );
}

/** Whether a box shows only a part of a text and won't scroll to the rest. What shows none of it is folded. */
function isCut({ node, rects }: Line): boolean {
  let position = "static";
  for (let box = node.parentElement; box && box !== document.body; box = box.parentElement) {
    const style = getComputedStyle(box);
    // A box that is positioned leaves those around it that aren't.
    const holds = position !== "fixed" && (position !== "absolute" || style.position !== "static");
    if (!holds) continue;
    position = style.position;
    if (style.display === "inline" || (style.overflowX === "visible" && style.overflowY === "visible"))
      continue;
    const { left, top } = box.getBoundingClientRect();
    const [x, y] = [left + box.clientLeft, top + box.clientTop];
    const hidden = (rect: DOMRect) => {
      const beside = Math.max(x - rect.left, rect.right - x - box!.clientWidth);
      const below = Math.max(y - rect.top, rect.bottom - y - box!.clientHeight);
      return {
        partly:
          (/hidden|clip/.test(style.overflowX) && beside > 2) ||
          (/hidden|clip/.test(style.overflowY) && below > rect.height * 0.4),
        fully: beside >= rect.width || below >= rect.height,
      };
    };
    const all = rects.map(hidden);
    if (all.every(({ fully }) => fully)) return false;
    if (all.some(({ partly }) => partly)) return true;
    if (/auto|scroll/.test(style.overflowX + style.overflowY)) return false;
  }
  return false;
}

/**
 * Texts that are cut short and can't be read anywhere. Enough is a title with the whole text, the same text in another
 * place, or a row that opens what it shortens.
 */
export function cutTexts(): Fault[] {
  const all = texts();
  const cut = all.filter(isCut);
  const whole = new Set(all.filter((line) => !cut.includes(line)).map(({ text }) => text));
  const unreadable = cut
    .filter(({ node, text }) => {
      const element = node.parentElement!;
      const titled = element.closest("[title]")?.getAttribute("title")?.replace(/\s+/g, " ") ?? "";
      const control =
        element.closest(CONTROLS) ?? element.closest(".list-row")?.querySelector("[aria-expanded=false]");
      const opens = control && actorOf(control).textContent!.replace(/\s+/g, " ").trim() !== text;
      return !titled.includes(text) && !whole.has(text) && !opens;
    })
    .map(({ node }): Fault => [node.parentElement!, "is cut short, and its text stands nowhere else"]);
  const hints = shown().filter(
    (field) => field.matches("input, textarea") && isHintCut(field as HTMLInputElement),
  );
  return [...unreadable, ...hints.map((field): Fault => [field, "has no room for its placeholder"])];
}

function isHintCut(field: HTMLInputElement): boolean {
  if (field.value || !field.placeholder || field.title) return false;
  if (field.localName === "textarea") return field.scrollHeight > field.clientHeight + 2;
  const { font, paddingLeft, paddingRight } = getComputedStyle(field);
  const pen = document.createElement("canvas").getContext("2d")!;
  pen.font = font;
  const room = field.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  return pen.measureText(field.placeholder).width > room + 2;
}

/** Short labels that break over several lines: buttons with what stands in them, and texts on a ground of their own. */
export function brokenLabels(): Fault[] {
  const all = texts().filter(({ node }) => !node.parentElement!.closest("[data-no-i18n]"));
  return shown()
    .filter((element) => (element.textContent?.trim().length ?? 0) <= LABEL_CHARS && isLabel(element))
    .filter((label) => {
      const inside = all.filter(({ node }) => label.contains(node) && standsInLine(node, label));
      return linesOf(inside.flatMap(({ rects }) => rects)) > 1;
    })
    .map((label) => [label, "breaks over several lines"]);
}

function isLabel(element: Element): boolean {
  const { backgroundColor, borderTopWidth, borderRadius, display } = getComputedStyle(element);
  if (element.matches("button, summary, [role=button], [role=tab], a[href]")) return display !== "inline";
  return borderRadius !== "0px" && (borderTopWidth !== "0px" || backgroundColor !== "rgba(0, 0, 0, 0)");
}

/** Whether a text is meant to stand beside what else is in the label, neither below it nor on its corner. */
function standsInLine(node: Node, label: Element): boolean {
  for (let part = node.parentElement!; part !== label; part = part.parentElement!) {
    const around = getComputedStyle(part.parentElement!);
    const { display, position } = getComputedStyle(part);
    const beside = /flex/.test(around.display) ? around.flexDirection === "row" : /^inline/.test(display);
    if (!beside || position === "absolute") return false;
  }
  return true;
}

function linesOf(rects: readonly DOMRect[]): number {
  let lines = 0;
  let end = Number.NEGATIVE_INFINITY;
  for (const { top, bottom } of rects.toSorted((a, b) => a.top - b.top)) {
    if (top > end - 4) lines++;
    end = Math.max(end, bottom);
  }
  return lines;
}

/** Controls that a finger misses, measured by what it really hits: small marks may have an unseen rim. */
export function smallTargets(): Fault[] {
  if (!onPhone()) return [];
  const faults: Fault[] = [];
  // Below a sheet or a dialog nothing is to be hit.
  const onTop = [...document.querySelectorAll("[aria-modal=true]")].at(-1) ?? document.body;
  for (const control of shown().filter((element) => element.matches(CONTROLS) && onTop.contains(element))) {
    if (control.matches(":disabled, [type=hidden]") || isLinkInText(control)) continue;
    const [width, height] = reachOf(actorOf(control));
    if (width < FINGER_PX || height < FINGER_PX) {
      faults.push([control, `is ${width} × ${height} px for a finger`]);
    }
  }
  return faults;
}

/** Phones zoom in when a field with small text gets the focus, and don't zoom out again. */
export function smallFields(): Fault[] {
  const isTyped = ":not([type=checkbox], [type=radio], [type=range], [type=file], [type=color])";
  const fields = `input${isTyped}, select, textarea, [contenteditable]`;
  if (!onPhone()) return [];
  return shown()
    .filter((field) => field.matches(fields) && Number.parseFloat(getComputedStyle(field).fontSize) < 16)
    .map((field) => [field, `has text of ${getComputedStyle(field).fontSize}, so phones zoom in`]);
}

function isLinkInText(control: Element): boolean {
  const { display } = getComputedStyle(control);
  const around = control.parentElement!.textContent!.trim();
  return display === "inline" && around !== control.textContent!.trim();
}

/** How wide and high the place is in which a finger hits the control, once it is scrolled into sight. */
function reachOf(control: Element): [width: number, height: number] {
  const here = reachInSight(control);
  return Math.min(...here) >= FINGER_PX ? here : scrolledTo(control, () => reachInSight(control));
}

function reachInSight(control: Element): [width: number, height: number] {
  const { left, top, width, height } = control.getBoundingClientRect();
  const hitsBeside = (dx: number, dy: number) => hits(control, left + width / 2 + dx, top + height / 2 + dy);
  if (!hitsBeside(0, 0)) return [0, 0];
  const half = FINGER_PX / 2;
  // Most controls are large enough, and these few questions are quick.
  if (hitsBeside(-half, 0) && hitsBeside(half, 0) && hitsBeside(0, -half) && hitsBeside(0, half))
    return [FINGER_PX, FINGER_PX];
  const reach = (dx: number, dy: number) => {
    let px = 0;
    while (px < FINGER_PX && hitsBeside(dx * (px + 1), dy * (px + 1))) px++;
    return px;
  };
  return [reach(-1, 0) + reach(1, 0) + 1, reach(0, -1) + reach(0, 1) + 1];
}
