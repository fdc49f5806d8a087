// When the Vozud wants to use the owner's screen it asks first, and while it does there is a stop, on every page. There from
// the start; the daemon waits only some seconds for its question to be seen.

import { type Exposed, expose } from "../core/by-name";
import { host } from "../core/device/host";
import { icon } from "../core/drawing/icons";
import { drawRows } from "../core/drawing/keyed";
import { element, html, type Markup } from "../core/markup";
import { $view } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { asRead } from "../core/requests/as-read";
import { api, isMissing, quietly } from "../core/requests/daemon";
import { deed, hasBecome, type Send } from "../core/requests/deed";
import { holdStill } from "../core/scrolling/hold-still";
import { fit, optional, type Shaped } from "../core/shape";
import { two } from "../core/words/format";

const CARD = { id: "", state: "", title: "", what: "", step: "", until: "", shown: false };
const STATE = { computer: optional(CARD), phone: optional(CARD) };

interface ScreenCard extends Shaped<typeof CARD> {
  readonly device: keyof typeof STATE;
}

const LIVE_MS = 1000;
const VISIBLE_MS = 2000;
const HIDDEN_MS = 15_000;

const _abScr = {
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
  /** The requests that this page has reported as seen. */
  reported: new Set<string>(),
  cards: [] as readonly ScreenCard[],
  failed: false,
};

function abBoot(): void {
  if (!$view()) return;
  makeBar();
  abScreenTick();
  // Whoever looks at the panel again can answer and stop at once.
  document.addEventListener("visibilitychange", () => document.hidden || abScreenTick());
}

const readCards = async (): Promise<readonly ScreenCard[]> =>
  cardsOf(fit(STATE, await api("/api/screen/state")));

async function abScreenTick(): Promise<void> {
  clearTimeout(_abScr.timer);
  try {
    _abScr.cards = await readCards();
    _abScr.failed = false;
  } catch (failure) {
    // One read that fails doesn't take the stop away.
    if (_abScr.failed || isMissing(failure)) _abScr.cards = [];
    _abScr.failed = true;
  }
  paint(_abScr.cards);
  const idle = document.hidden ? HIDDEN_MS : VISIBLE_MS;
  clearTimeout(_abScr.timer);
  _abScr.timer = setTimeout(abScreenTick, _abScr.cards.length > 0 ? LIVE_MS : idle);
}

function cardsOf({ computer, phone }: Shaped<typeof STATE>): ScreenCard[] {
  // The Android app asks for its own phone.
  const asksHere = !host.QuazelLocal || !!host.QZ_API_BASE;
  const cards = [
    ...(computer ? [{ ...computer, device: "computer" } as const] : []),
    ...(phone && asksHere ? [{ ...phone, device: "phone" } as const] : []),
  ];
  const open = cards.filter(({ id, state }) => id && ["asking", "operating"].includes(state));
  // Whatever stands here keeps its place; what comes waits below.
  const placeOf = (card: ScreenCard) => {
    const at = _abScr.cards.findIndex(({ id, device }) => id === card.id && device === card.device);
    return at < 0 ? _abScr.cards.length : at;
  };
  return open.sort((a, b) => placeOf(a) - placeOf(b));
}

/** It is there before the first question: Firefox tells no alert that comes within something else. */
function makeBar(): void {
  const bar = element(html`<div id="ab-screen"></div>`);
  document.querySelector(".wrap")!.before(bar);
  // Whoever is typing keeps the cursor, and the phone its keyboard.
  bar.addEventListener("mousedown", (event) => event.preventDefault());
}

/** The page makes room for the bar, and so does what covers the page. */
function makeRoom(bar: HTMLElement): void {
  const { style } = document.documentElement;
  const height = `${bar.offsetHeight}px`;
  if (style.getPropertyValue("--screen-bar") !== height) style.setProperty("--screen-bar", height);
}

function paint(cards: readonly ScreenCard[]): void {
  const bar = document.getElementById("ab-screen")!;
  if (cards.length === 0 && !bar.firstChild) return;
  const draw = () => {
    drawRows(
      bar,
      cards.map((card) => {
        const { device, id, state, title, what } = card;
        return { key: `${device} ${id}`, made: state + title + what, markup: () => cardHTML(card) };
      }),
    );
    makeRoom(bar);
  };
  if (bar.childElementCount === cards.length) draw();
  else holdStill(draw);
  for (const { device, until, step } of cards) {
    const card = bar.querySelector(`[data-device="${device}"]`)!;
    const [clock, doing] = [card.querySelector("time"), card.querySelector("small")];
    if (clock) clock.textContent = abCountdown(until);
    if (doing && doing.textContent !== step) doing.textContent = doing.title = step;
  }
  for (const { id, state, shown } of cards) {
    if (state !== "asking" || shown || _abScr.reported.has(id)) continue;
    _abScr.reported.add(id);
    quietly("/api/screen/decide", { id, choice: "shown" });
  }
}

/** Marks of direction in a title or a purpose could turn the words behind them around, and amounts with them. */
const plain = (text: string): string => text.replace(/\p{Bidi_Control}/gu, "");

/** Who wants to do what. */
const askedBy = ({ title, what }: ScreenCard): string => JSON.stringify([title, what]);

/** Each is an alert of its own: screen readers speak one only as it comes. */
function cardHTML(card: ScreenCard): Markup {
  const { id, device, state, title, what } = card;
  const who = plain(title) || "主聊";
  const onPhone = device === "phone";
  const sign = icon(onPhone ? "phone" : "monitor");
  // What stops the Vozud works at once, always.
  const choice = (word: string, choice: string, look?: "main" | "quiet" | "stop") => {
    const decide = on.abScreenDecide(id, choice, askedBy(card));
    return btn(word, decide, look, undefined, choice === "allow" && "data-for-good");
  };
  if (state === "operating") {
    const says = onPhone ? `${who} 正在操作手机 ·` : `${who} 正在操作 ·`;
    return html`<section class="ab-pill" role="alert" data-device="${device}">${sign}<span>${says}</span>${choice("停", "stop", "stop")}</section>`;
  }
  const asks = onPhone ? `${who}想操作你的手机：${plain(what)}` : `${who}想操作这台电脑：${plain(what)}`;
  return html`<section class="ab-ask" role="alert" data-device="${device}">${sign}<div><p>${asks}</p><small data-no-i18n></small></div>
    <time aria-hidden="true"></time><div class="btns">${choice("允许", "allow", "main")}${choice("稍后", "later")}${choice("终止", "terminate", "quiet")}</div></section>`;
}

/** What is left until then, such as 1:06. */
function abCountdown(until: string): string {
  const left = Date.parse(until) - Date.now();
  if (Number.isNaN(left)) return "";
  const seconds = Math.max(0, Math.ceil(left / 1000));
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}`;
}

async function abScreenDecide(id: string, choice: string, asked: string): Promise<void> {
  const mine = async () => (await readCards()).filter((one) => one.id === id);
  const decide = async (send: Send) => {
    if (choice === "allow") await asRead(asked, async () => (await mine()).map(askedBy)[0]);
    return send("/api/screen/decide", "POST", { id, choice });
  };
  await deed<unknown>("你的决定没送到", decide, {
    // What was permitted is under way, unless it is over already. Everything else leaves the bar.
    look: hasBecome([{ state: "" }], mine, ([card]) =>
      choice === "allow" ? card && card.state === "operating" : !card,
    ),
    stops: choice !== "allow",
    // Who calls it off while it is read again hasn't allowed it.
    sets: `screen ${id}`,
  });
  await abScreenTick();
}

const on = expose({ abBoot, abScreenDecide });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
