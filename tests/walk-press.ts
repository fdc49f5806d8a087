// Pressing what a page has to press, as an owner does: each kind of control once, also in what that opens.

import { settle } from "./walk-settle";
import { traffic } from "./walk-traffic";

const CONTROLS = "button, summary, [role=button], [onclick], [type=checkbox][onchange]";

export const isShown = (element: Element): boolean => element.checkVisibility({ visibilityProperty: true });

/** What lies over the page, the uppermost last. */
export const layers = (): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>("[aria-modal=true]")].filter(isShown);

/** Where the owner can go on: in the uppermost layer, or on the page. */
export const top = (): HTMLElement => layers().at(-1) ?? document.body;

/** The functions that a control's handler names. */
function callsOf(control: Element): string {
  const form = control.matches("button:not([type=button])") ? control.closest("form") : null;
  const handler =
    control.getAttribute("onclick") ?? control.getAttribute("onchange") ?? form?.getAttribute("onsubmit");
  const page = window as unknown as Record<string, unknown>;
  // All of them are called through `press`.
  const calls = handler
    ?.match(/[\w$]+/g)
    ?.filter((name) => typeof page[name] === "function" && name !== "press");
  return [...new Set(calls)].join(" ");
}

const textsIn = (element: Element): string[] =>
  [...element.childNodes].flatMap((node) => {
    if (node instanceof Text) return /\p{L}/u.test(node.data) ? [node.data] : [];
    return node instanceof Element && !node.matches("[data-no-i18n], svg") ? textsIn(node) : [];
  });

/** The panel's own word on a control. What holds several texts is a row, and the next row has others. */
function wordOn(control: Element): string {
  if (control.matches("input, [data-no-i18n] *, [data-no-i18n]")) return "";
  const texts = textsIn(control);
  const word = texts[0] ?? control.getAttribute("aria-label") ?? control.getAttribute("title") ?? "";
  return texts.length > 1 ? "" : (word.match(/\p{L}+/gu)?.join("") ?? "");
}

/** By layer, what has opened it. */
const openers = new WeakMap<Element, string>();

function placeOf(control: Element): string {
  const layer = control.closest("[aria-modal=true]");
  return callsOf(control) || (layer && openers.get(layer)) || location.hash;
}

/**
 * What tells controls apart: the functions that their handlers name, and the panel's own word on them. So the same button in
 * each row of a list is one kind. One without such a function, as a dialog's answer, is told apart by what has opened it.
 */
export function kindOf(control: Element): string {
  const look = callsOf(control) ? "" : ` ${[control.localName, ...control.classList].join(".")}`;
  return `${placeOf(control)}${look} “${wordOn(control)}”`;
}

export const controlsIn = (surface: Element): Element[] =>
  [...surface.querySelectorAll(CONTROLS)].filter(
    (control) =>
      isShown(control) &&
      !control.matches(":disabled, [role=group][aria-disabled=true], [inert] *") &&
      wordOn(control) !== "取消" &&
      // Pressing it presses the row that it is in.
      (callsOf(control) !== "" || !control.parentElement!.closest("[onclick]")),
  );

/** The way to a control: what to press, one after the other, once its page is open. */
export type Steps = readonly string[];

/** What the walk has pressed, at whatever address, and the very elements: a button may say how it went. */
const pressed = new Set<string>();
const elements = new WeakSet<Element>();
/** By what they call: what stands there with many words, as a row of filters does, does much the same for all of them. */
const words = new Map<string, number>();
const MANY_WORDS = 8;
const callOf = (kind: string) => kind.slice(0, kind.indexOf(" “"));
/** A page that keeps bringing new controls isn't pressed for ever. */
const MANY = 400;

/**
 * By layout: what opens the same on two pages is opened once, also where it holds something else on the second. These ways lead
 * to what only that one has.
 */
const OWN_WAYS: Readonly<Record<string, Readonly<Record<string, readonly Steps[]>>>> = {
  desktop: {
    "#/app/morning-brief": [
      ["appMoreToggle “更多”", "setHomeApp “设为首页”"],
      ["appMoreToggle “更多”", "editAppTokenBudget “Token上限K”"],
      ["openFriendShare “分享”", "fsPublicEnable “开启公开分享”"],
      ["openFriendShare “分享”", "fsRevoke “撤销”"],
    ],
    "#/apps": [["appsToggleTagFilter “”", "appsClearFilters “清空筛选”"]],
  },
  phone: {
    "#/app/morning-brief": [
      ["openFriendShare “分享给好友”", "fsPublicEnable “开启公开分享”"],
      ["openFriendShare “分享给好友”", "fsRevoke “撤销”"],
    ],
  },
};

const ownWays = (address: string): readonly Steps[] =>
  OWN_WAYS[document.documentElement.classList.contains("m") ? "phone" : "desktop"]![address] ?? [];

const isLeft = (kind: string): boolean => !pressed.has(kind) && (words.get(callOf(kind)) ?? 0) < MANY_WORDS;

const pathOf = (address: string) => address.split("?")[0];

/** Whether anything was clicked since the page was opened. */
let isTouched = false;

/** Presses everything on the page that is open, also in what that opens. */
export async function pressAll(press: (control: Element, steps: Steps) => Promise<void>): Promise<void> {
  if (!traffic.guarded) stay();
  traffic.guarded = true;
  const address = location.hash;
  // Whoever sees only failures has nothing to press, and would find no fault.
  if (traffic.refused > traffic.read / 2)
    throw new Error(`${traffic.refused} of ${traffic.read} reads were refused until ${address}.`);
  traffic.read = traffic.refused = 0;
  const known = new Map<string, Steps>(ownWays(address).map((steps) => [steps.at(-1)!, steps]));
  let latest: Steps = [];
  for (let i = 0; i < MANY; i++) {
    if (pathOf(location.hash) !== pathOf(address)) {
      await openAgain(address);
      latest = [];
    }
    const surface = top();
    fillIn(surface);
    const left = controlsIn(surface).filter((one) => !elements.has(one) && isLeft(kindOf(one)));
    const fresh = left.filter((one) => !known.has(kindOf(one)));
    for (const control of fresh) known.set(kindOf(control), [...latest, kindOf(control)]);
    let control = fresh.at(-1) ?? left.at(-1);
    if (!control && surface !== document.body) {
      await leave(surface);
      continue;
    }
    // Something else may have taken its place, such as another line of the same menu.
    const gone = control ? undefined : [...known.values()].find((steps) => isLeft(steps.at(-1)!));
    if (gone) control = await followAnew(address, gone);
    const steps = gone ?? (control && known.get(kindOf(control)));
    if (!steps) return;
    const kind = steps.at(-1)!;
    pressed.add(kind);
    // Where deeds are done, this may be gone with what it belonged to.
    if (!control && traffic.loses !== "answers" && ownWays(address).includes(steps))
      throw new Error(`${address} has no ${steps.join(" › ")} any more.`);
    if (!control) continue;
    elements.add(control);
    words.set(callOf(kind), (words.get(callOf(kind)) ?? 0) + 1);
    latest = steps;
    const chosen = control;
    await noteOpener(control, () => press(chosen, steps));
  }
}

async function followAnew(address: string, steps: Steps): Promise<Element | undefined> {
  const control = await follow(steps);
  if (control || !isTouched) return control;
  await openAgain(address);
  return follow(steps);
}

async function noteOpener(control: Element, work: () => Promise<void>): Promise<void> {
  const before = layers();
  const opener = placeOf(control);
  await work();
  for (const layer of layers()) if (!before.includes(layer)) openers.set(layer, opener);
}

/** Goes the way to a control once more. */
export async function follow(steps: Steps): Promise<Element | undefined> {
  const find = (kind: string) => {
    fillIn(top());
    return controlsIn(top()).findLast((one) => kindOf(one) === kind);
  };
  for (const kind of steps.slice(0, -1)) {
    const control = find(kind);
    if (!control) return undefined;
    await noteOpener(control, () => {
      click(control, middleOf(control));
      return settle();
    });
  }
  return find(steps.at(-1)!);
}

export interface Place {
  readonly x: number;
  readonly y: number;
}

export function middleOf(control: Element): Place {
  control.scrollIntoView({ block: "nearest", inline: "nearest", behavior: "instant" });
  const { left, top, width, height } = control.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** What stands at that place now and does the same as what was pressed there. */
export function sameAt({ x, y }: Place, control: Element): Element | undefined {
  const now = document.elementFromPoint(x, y)?.closest(CONTROLS);
  return now && callsOf(now) === callsOf(control) && wordOn(now) === wordOn(control) ? now : undefined;
}

const MOMENT_MS = 600;
const { now } = performance;
let ahead = 0;
performance.now = () => now.call(performance) + ahead;
const stamp = Object.getOwnPropertyDescriptor(Event.prototype, "timeStamp")!;
Object.defineProperty(Event.prototype, "timeStamp", {
  get(this: Event) {
    return stamp.get!.call(this) + ahead;
  },
});

/** Time passes, so that what holds for good takes a press as well (web/core/input/presses.ts). */
export function readAll(): void {
  ahead += MOMENT_MS;
}

const FOCUSABLE = "a[href], button, input, select, textarea, summary, [tabindex]";

/** A click as a mouse or a finger makes it; `count` is 2 for the second half of a double click. */
export function click(target: Element, { x, y }: Place, count = 1): void {
  isTouched = true;
  if (count === 1) readAll();
  const event = { bubbles: true, cancelable: true, composed: true, view: window, clientX: x, clientY: y };
  const mouse = { ...event, detail: count };
  const pointer = { ...event, pointerId: 1, isPrimary: true };
  target.dispatchEvent(new PointerEvent("pointerdown", pointer));
  if (target.dispatchEvent(new MouseEvent("mousedown", mouse))) {
    const focusable = target.closest<HTMLElement>(FOCUSABLE);
    if (focusable) focusable.focus({ preventScroll: true });
    else (document.activeElement as HTMLElement | null)?.blur();
  }
  target.dispatchEvent(new PointerEvent("pointerup", pointer));
  target.dispatchEvent(new MouseEvent("mouseup", mouse));
  target.dispatchEvent(new MouseEvent("click", mouse));
}

const NO_TEXT = [
  "search",
  "checkbox",
  "radio",
  "range",
  "color",
  "file",
  "date",
  "time",
  "datetime-local",
  "month",
];
const TEXT_FIELDS = `textarea, input${NO_TEXT.map((type) => `:not([type=${type}])`).join("")}`;

export const fieldsIn = (surface: Element): HTMLInputElement[] =>
  [...surface.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)].filter(
    (field) => isShown(field) && !field.disabled && !field.readOnly,
  );

const WORDS: Record<string, (nth: number) => string> = {
  url: (nth) => `https://example.com/${nth}`,
  email: (nth) => `a${nth}@example.com`,
  number: (nth) => `${nth % 100}`,
  tel: (nth) => `13800000${nth}`,
};

/** Fields by what they are called. Each has a word of its own, so that none passes for another that has arrived. */
const named: string[] = [];
const FIRST = 137;

/** Types a word in the place of what stands there, as a person does: the page hears of it. */
export function typeInto(field: HTMLInputElement): void {
  const name = field.id || field.name || field.placeholder;
  if (!named.includes(name)) named.push(name);
  const nth = FIRST + named.indexOf(name);
  const data = WORDS[field.type]?.(nth) ?? `慢慢来${nth}`;
  field.focus({ preventScroll: true });
  field.select();
  // The command itself tells only that it has happened.
  field.dispatchEvent(new InputEvent("beforeinput", { inputType: "insertText", data, bubbles: true }));
  document.execCommand("insertText", false, data);
}

/** Fields that hold a word of the walk's, whatever stood there before. */
const written = new WeakSet<Element>();

/** A button may do nothing as long as nothing is written. Where requests get lost, it is about what was written. */
function fillIn(surface: Element): void {
  for (const field of fieldsIn(surface)) {
    if (field.value && (traffic.loses !== "requests" || written.has(field))) continue;
    typeInto(field);
    written.add(field);
  }
}

/** The ways out of a layer that may be a slip. */
export const SLIPS: Record<string, (layer: Element) => unknown> = {
  Escape: () =>
    (document.activeElement ?? document.body).dispatchEvent(
      new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
    ),
  "✕": (layer) => {
    const cross = [...layer.querySelectorAll("[aria-label=关闭], [title=关闭]")].find(isShown);
    if (cross) click(cross, middleOf(cross));
  },
  Back: () => navigation.canGoBack && navigation.back().finished?.catch(() => {}),
  "a click beside it": (layer) => {
    const [width, height] = [innerWidth - 3, innerHeight - 3];
    const places = [
      { x: 3, y: height / 2 },
      { x: width / 2, y: 3 },
      { x: width, y: height / 2 },
      { x: width / 2, y: height },
    ];
    for (const place of places) {
      const beside = document.elementFromPoint(place.x, place.y);
      if (beside && !layer.contains(beside)) return click(beside, place);
    }
  },
};

/** Leaves a layer, whatever it asks. */
async function leave(layer: HTMLElement): Promise<void> {
  for (const slip of Object.values(SLIPS)) {
    await slip(layer);
    await settle();
    for (let i = 0; isShown(layer) && top() !== layer && i < 3; i++) {
      // The answer that lets the words go stands last.
      const answer = [...top().querySelectorAll("button")].at(-1);
      if (answer) click(answer, middleOf(answer));
      await settle();
    }
    if (!isShown(layer)) return;
  }
  layer.remove();
}

export async function leaveLayers(): Promise<void> {
  while (top() !== document.body) await leave(top());
}

/** Nothing that is pressed takes the document away: no other one, no reload, no window of its own, no choice of files. */
function stay(): void {
  navigation.addEventListener("navigate", (event) => {
    if (!event.destination.sameDocument) event.preventDefault();
  });
  window.open = () => null;
  const { click } = HTMLInputElement.prototype;
  HTMLInputElement.prototype.click = function () {
    if (this.type !== "file") click.call(this);
  };
}

export async function goTo(address: string): Promise<void> {
  isTouched = false;
  location.hash = address;
  await settle(true);
}

/** Nothing happens by itself on this page. */
export const RESTING_PLACE = "#/changelog";

export async function openAgain(address: string): Promise<void> {
  await leaveLayers();
  await goTo(RESTING_PLACE);
  await goTo(address);
}
