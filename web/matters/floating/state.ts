// What the floating window knows, and how it asks for it. The window is never the active one: browsers then run timers about
// once a second and no animation frames at all, so everything here goes by timers.

import { once } from "../../core/asking";
import { nothingHappens } from "../../core/nothing-happens";
import { api, change, isDefinite } from "../../core/requests/daemon";
import { anything, fit, optional, type Shaped } from "../../core/shape";

const ITEM = { id: "", title: "", line: "", active: true };
/** `remote` works on the Vozud's centre, not on this device. */
export type FloatItem = Shaped<typeof ITEM> & { readonly remote?: boolean };

const SCREEN = {
  id: "",
  /** "asking", "operating", "snoozed" or "done". */
  state: "",
  title: "",
  what: "",
  shown: false,
  until: "",
  since: "",
  step: "",
  steps: 0,
  note: "",
};
export type ScreenCard = Shaped<typeof SCREEN>;

const STATE = { at: "", enabled: true, running: [ITEM], screen: optional(SCREEN) };
const ASKED = { ask: "", question_id: "" };
const WAITING = {
  items: [{ id: "", title: "", ...ASKED, asks: [ASKED] }],
  open: anything(),
};
type Waiting = Shaped<typeof WAITING>["items"][number];

const demo = new URLSearchParams(location.search).get("demo") ?? "";

export const float = {
  demo,
  running: [] as readonly FloatItem[],
  screen: undefined as ScreenCard | undefined,
  /** The daemon's clock minus this one. */
  offset: 0,
  /** Matters that the owner has stopped and that still go on. */
  stopping: new Set<string>(),
  listOpen: false,
  snoozedAt: 0,
  snoozedOpen: false,
  /** Why the owner's answer to a request for the screen wasn't taken, or why a matter wasn't stopped. */
  refused: { id: "", why: "" },
  /** Nothing is drawn before the first answer. */
  on: false,
  waiting: 0,
  bubble: "",
  bubbleUntil: 0,
};

const BUBBLE_MS = 8000;
const CENTER_MS = 3000;
const SOON_MS = 250;
const CENTER_SOON_MS = 600;

interface HostWindow {
  qzDesktop?: (action: string) => unknown;
  __qzFloatNode?: unknown;
}
const host = globalThis as unknown as HostWindow;

/** Asks the host shell for something. A plain browser has none. */
export function toHost(action: string): void {
  try {
    host.qzDesktop?.(action);
  } catch {
    // The page goes on without it.
  }
}

let draw = (): void => {};
export const drawnBy = (paint: () => void): void => {
  draw = paint;
};

let visible = true;
let reported = "";

/** One at a time: the host calls as well, and an answer may take its time. */
export const poll = once(async () => {
  if (float.demo) return;
  readCenter();
  const { running, screen } = float;
  const wasBusy = running.length > 0 || !!screen;
  try {
    take(fit(STATE, await api("/api/float/state?from=float")), wasBusy);
  } catch {
    float.running = [];
    float.screen = undefined;
  }
  const state = float.screen?.state ?? "";
  if (state !== reported) {
    reported = state;
    if (state === "snoozed") Object.assign(float, { snoozedAt: Date.now(), snoozedOpen: false });
    toHost(`screen-state:${state}`);
  }
  draw();
});

const askedBy = (screen: ScreenCard | undefined): string =>
  JSON.stringify(screen && [screen.id, screen.state, screen.title, screen.what]);

function take(reply: Shaped<typeof STATE>, wasBusy: boolean): void {
  const { at, enabled, running, screen } = reply;
  if (at) float.offset = Date.parse(at) - Date.now();
  const isOther = askedBy(screen) !== askedBy(float.screen);
  if (isOther) cameAt = performance.now();
  float.on = enabled;
  float.running = enabled ? (isNode() ? center : running) : [];
  float.screen = screen?.id ? screen : undefined;
  const wanted = enabled || !!float.screen;
  const isBusy = float.running.length > 0 || !!float.screen;
  // A window that the owner has hidden comes back with something new. The time to answer a request runs by itself.
  const isNews = (isBusy && !wasBusy) || (isOther && screen?.state === "asking");
  if (wanted !== visible || isNews) toHost(wanted ? "float-show" : "float-hide");
  visible = wanted;
  for (const id of float.stopping)
    if (!float.running.some((item) => item.id === id && item.active)) float.stopping.delete(id);
}

/** On a phone that belongs to a Vozud elsewhere, the matters are those of its centre. */
const isNode = (): boolean => host.__qzFloatNode === true;
let center: readonly FloatItem[] = [];
let centerAt = 0;

const readCenter = once(async () => {
  if (!isNode() || Date.now() - centerAt < CENTER_MS) return;
  centerAt = Date.now();
  try {
    const { running } = fit(STATE, await api("/api/float/state?scope=center"));
    center = running.map((item) => ({ ...item, remote: true }));
  } catch {
    center = [];
  }
});

/** What is asked now; another question of the same matter is news as well. */
const keyOf = ({ id, question_id, asks }: Waiting): string =>
  `${id}|${asks.length > 0 ? asks.map((one) => one.question_id).join() : question_id}`;

const LONGEST = 30;
const flat = (text: string): string => text.replace(/\s+/g, " ").trim();

function clip30(text: string): string {
  const letters = [...flat(text)];
  return letters.length > LONGEST ? `${letters.slice(0, LONGEST).join("")}…` : letters.join("");
}

function askLine({ title, ask, asks }: Waiting): string {
  const several = asks.map((one) => clip30(one.ask)).filter(Boolean);
  const question = several.length > 1 ? several.join("；") : clip30(ask);
  return [flat(title), question].filter(Boolean).join("：");
}

let seen: ReadonlySet<string> | undefined;

function say(line: string): void {
  float.bubble = line;
  float.bubbleUntil = Date.now() + BUBBLE_MS;
}

const SAMPLE: Waiting = {
  id: "demo",
  title: "每周把周报发到项目群",
  ask: "周报和两个附件都好了，现在发出去吗？",
  question_id: "demo",
  asks: [],
};

export const pollAsks = once(async () => {
  if (float.demo === "asks") {
    Object.assign(float, { on: true, waiting: 3 });
    if (!seen) say(askLine(SAMPLE));
    seen = new Set();
    return draw();
  }
  if (float.demo) return;
  try {
    const { items, open } = fit(WAITING, await api("/api/matters/you"));
    // What waits when the window opens is no news.
    const fresh = seen && items.find((item) => !seen!.has(keyOf(item)));
    if (fresh) say(askLine(fresh));
    float.waiting = typeof open === "number" ? open : items.length;
    seen = new Set(items.map(keyOf));
  } catch {
    float.waiting = 0;
  }
  if (float.waiting === 0) float.bubbleUntil = 0;
  draw();
});

/** Gives back why the daemon hasn't taken it. A press that comes after this one doesn't wait for its answer. */
async function send(path: string, body: object): Promise<Error | undefined> {
  const answer = change(path, "POST", body, undefined, SOON_MS);
  setTimeout(poll, SOON_MS);
  return answer.then(
    () => undefined,
    (failure: Error) => failure,
  );
}

export const MOMENT_MS = 600;
/** When the request has come, or was pressed last. */
let cameAt = 0;

/**
 * The window comes up over other programs, just where somebody is pressing. So it gives leave only once the request has stood
 * there for a moment, as the panel does (core/input/presses.ts). What says no never waits.
 */
export const isTooEarly = (choice: string | undefined): boolean =>
  choice === "allow" && performance.now() < cameAt + MOMENT_MS;

/** The owner's answer to a request for the screen. */
export async function decide(choice: string): Promise<void> {
  const { screen } = float;
  if (!screen) return;
  const isEarly = isTooEarly(choice);
  cameAt = performance.now();
  if (isEarly) return nothingHappens("the request has only just come here");
  if (choice === "stop" || choice === "terminate") float.screen = undefined;
  float.refused = { id: "", why: "" };
  draw();
  const { id } = screen;
  const failure = await send("/api/float/screen", { id, choice });
  // What got no answer may have arrived; the card tells.
  if (!failure || !isDefinite(failure)) return;
  float.refused = { id, why: failure.message };
  draw();
}

/** The time to answer runs from here on. */
export const reportShown = (id: string): void => void send("/api/float/screen", { id, choice: "shown" });

export async function stop(id: string): Promise<void> {
  if (float.stopping.has(id)) return nothingHappens(`${id} is being stopped`);
  float.stopping.add(id);
  draw();
  const letGo = () => {
    float.stopping.delete(id);
    draw();
  };
  if (float.running.find((item) => item.id === id)?.remote) {
    toHost(`float-stop:${id}`);
    centerAt = 0;
    setTimeout(poll, CENTER_SOON_MS);
    // Nobody says whether that has got there. What still goes on by then can be stopped again.
    return void setTimeout(letGo, BUBBLE_MS);
  }
  const body = { intent: "pause", note: "在悬浮框点了停" };
  float.refused = { id: "", why: "" };
  const failure = await send(`/api/matters/${encodeURIComponent(id)}/change`, body);
  if (!failure) return;
  if (!isDefinite(failure)) return void setTimeout(letGo, BUBBLE_MS);
  // If it goes on, it can be stopped again.
  await poll();
  float.stopping.delete(id);
  const refused = { id, why: failure.message };
  float.refused = refused;
  draw();
  // Then it is called by its name again.
  setTimeout(() => {
    if (float.refused === refused) float.refused = { id: "", why: "" };
    draw();
  }, BUBBLE_MS);
}
