// What the floating window shows, and the shape that its host cuts out of the screen for it.

import { drawChanged, html, type Markup, nothing } from "../../core/markup";
import { type FloatItem, float, isTooEarly, reportShown, type ScreenCard, toHost } from "./state";

const SNOOZED_MS = 3000;
const ASK_SECONDS = 10;
const SHOWN_AFTER_MS = 60;

const eyes = html`<i class="eyes"><i></i><i></i></i>`;
/**
 * The daemon's time, for comparing with the `until` and `since` it sends. Moments noted by this
 * window itself, such as `snoozedAt`, are compared with plain `Date.now()`.
 */
const now = (): number => Date.now() + float.offset;

/**
 * The order decides: the demo goes first, then a card about the screen, and only then whether the
 * window is on. So a request shows even while the float is switched off.
 */
function content(): Markup {
  const { demo, screen, on, running, listOpen } = float;
  if (demo === "request") return askingHTML(SAMPLE);
  switch (screen?.state) {
    case "asking":
      return askingHTML(screen);
    case "operating":
      return operatingHTML();
    case "done":
      return html`<div class="note">${eyes}<p><b>已交还屏幕</b><span>${screen.note || screen.what}</span></p></div>`;
    case "snoozed":
      return snoozedHTML(screen);
  }
  if (!on) return nothing;
  const idle = html`<div class="idle" data-open="#/matters" title="澄枢：现在没有在办的事（点一下打开澄枢）">${eyes}</div>`;
  const [first] = running;
  const row = html`<div class="row">${bubbleHTML()}${first ? pillHTML(first) : idle}</div>`;
  // With a single matter left the list is not drawn, even if `listOpen` is still set.
  return listOpen && running.length > 1 ? html`${row}<div class="list">${running.map(rowHTML)}</div>` : row;
}

const bubbleHTML = (): Markup | false =>
  float.waiting > 0 &&
  !!float.bubble &&
  Date.now() < float.bubbleUntil &&
  html`<div class="bubble" data-bubble title="点一下去事项">${float.bubble}</div>`;

const addressOf = ({ id }: FloatItem): string => `#/matters/${encodeURIComponent(id)}`;

/**
 * Stopping goes before a refusal, so a second try hides why the first one failed.
 */
function doingHTML({ id, title }: FloatItem): Markup {
  if (float.stopping.has(id)) return html`<span class="soft">正在停：${title}…</span>`;
  if (float.refused.id === id) return html`<span role="alert">没停下：${float.refused.why}</span>`;
  return html`<span>在办：<b>${title}</b></span>`;
}

const stopHTML = (item: FloatItem, title: string): Markup =>
  html`<button type="button" class="stop" data-stop="${item.id}" title="${title}" ${float.stopping.has(item.id) && "disabled"}></button>`;

function pillHTML(item: FloatItem): Markup {
  const { running, listOpen } = float;
  const more =
    running.length > 1 &&
    html`<button type="button" class="more" data-more>${listOpen ? "收起" : `共 ${running.length} 件`}</button>`;
  return html`<div class="pill" data-open="${addressOf(item)}">${eyes}<p title="${item.line || item.title}">${doingHTML(item)}</p>${more}${stopHTML(item, "停下这件事（暂停，不删）")}</div>`;
}

const rowHTML = (item: FloatItem): Markup =>
  html`<div data-open="${addressOf(item)}">${eyes}<p>${doingHTML(item)}<small>${item.line}</small></p>${stopHTML(item, "停下这件事")}</div>`;

/**
 * `refused` serves matters and screen requests alike; comparing the id keeps a reason from showing
 * up on another card.
 */
const whyNot = (id: string | undefined): string =>
  id && float.refused.id === id ? `你的决定没送到：${float.refused.why}` : "";

/** The countdown begins when the daemon knows that the card is here. */
const secondsLeft = ({ shown, until }: ScreenCard): number =>
  shown && until ? Math.max(0, Math.ceil((Date.parse(until) - now()) / 1000)) : ASK_SECONDS;

/**
 * Has no id, so its buttons get no `data-choice` and pressing them decides nothing.
 */
const SAMPLE = { title: "回微信给陈屿", what: "打开微信，发一条消息（约 30 秒）" };
let demoSeconds = ASK_SECONDS;
/**
 * Counts from 10 down to 0 and then starts over.
 */
export function demoTick(): void {
  demoSeconds = demoSeconds > 0 ? demoSeconds - 1 : ASK_SECONDS;
  draw();
}

/**
 * The time and the bar are left empty for `goOn` to fill. With the seconds in this markup it would
 * differ at each tick, and the buttons would be drawn anew.
 */
function askingHTML(card: Pick<ScreenCard, "title" | "what"> & { id?: string }): Markup {
  const choice = (name: string) => !!card.id && html`data-choice="${name}"`;
  return html`<div class="ask"><header>${eyes}<b>分身想用一下屏幕</b><time></time></header>
    <span class="countdown"><i></i></span>
    <dl><dt>事项</dt><dd>${card.title}</dd><dt>要做</dt><dd>${card.what}</dd></dl><p role="alert">${whyNot(card.id)}</p>
    <div><button type="button" class="main" ${choice("allow")}>允许</button><button type="button" ${choice("later")}>稍后</button><button type="button" class="danger" ${choice("terminate")}>终止</button></div></div>`;
}

const operatingHTML = (): Markup =>
  html`<div class="operating">${eyes}<p></p><button type="button" data-choice="stop" title="立刻收手">停</button></div>`;

function progressHTML({ id, since, step, steps, title }: ScreenCard): Markup {
  // Never below zero, should the clocks disagree a little. 125 seconds read as “2 分 5 秒”.
  const seconds = since ? Math.max(0, Math.round((now() - Date.parse(since)) / 1000)) : 0;
  const elapsed = seconds < 60 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`;
  const says = step
    ? html`<b>正在：</b>${step}`
    : html`分身正在代你操作<i class="dots"><i></i><i></i><i></i></i>`;
  // An empty title and a step count of 0 drop out, together with their separators.
  const soft = [title, steps > 0 && `第 ${steps} 步`, `已 ${elapsed}`].filter(Boolean).join(" · ");
  return html`<span>${says}</span><small>${whyNot(id) || soft}</small>`;
}

/** What moves every second does so in place: a button that is drawn anew while it is pressed is never clicked. */
function goOn(): void {
  const { demo, screen } = float;
  const part = (name: string) => column().querySelector<HTMLElement>(name);
  const [doing, time, bar] = [part(".operating > p"), part("time"), part(".countdown > i")];
  // `.operating` is drawn only for a card in that state, so there is a `screen` here.
  if (doing) drawChanged(doing, progressHTML(screen!));
  // Marked but not truly disabled: a disabled button gets no click, and an early press should
  // still reach `decide` and restart the moment.
  part("[data-choice=allow]")?.setAttribute("aria-disabled", String(isTooEarly("allow")));
  if (!time || !bar) return;
  const seconds = demo === "request" ? demoSeconds : secondsLeft(screen!);
  drawChanged(time, html`${seconds} 秒后开始`);
  // Ten seconds fill the bar, so 7 left make 70%; anything longer stays at 100%.
  bar.style.width = `${Math.min(100, seconds * 10)}%`;
}

/**
 * For three seconds it says when it will ask again, then shrinks to the eyes. Pressing those sets
 * `snoozedOpen`, which brings the pill back with the title.
 */
function snoozedHTML({ title }: ScreenCard): Markup {
  const { snoozedAt, snoozedOpen } = float;
  if (!snoozedOpen && Date.now() - snoozedAt >= SNOOZED_MS)
    return html`<div class="idle" data-wake title="点一下：展开刚才稍后的那件事">${eyes}</div>`;
  return html`<div class="pill" data-choice="continue">${eyes}<p>${snoozedOpen ? html`<b>${title}</b>` : "5 分钟后再问"} · 点我继续</p></div>`;
}

const column = (): HTMLElement => document.getElementById("column")!;

/**
 * The request last reported as shown. Draws keep coming before the daemon's `shown` arrives, and
 * each would report it again.
 */
let acknowledged = "";

/**
 * `goOn` must come after the content, whose empty parts it fills, and the measuring after both.
 */
export function draw(): void {
  drawChanged(column(), content());
  goOn();
  requestAnimationFrame(fitWindow);
  const { screen } = float;
  if (screen?.state !== "asking" || screen.shown || acknowledged === screen.id) return;
  // Set before the wait, so that another draw within it starts no second timer. If the card has
  // gone by then, it is cleared and the same request can be reported later.
  acknowledged = screen.id;
  setTimeout(() => {
    if (column().querySelector(".ask")) reportShown(screen.id);
    else acknowledged = "";
  }, SHOWN_AFTER_MS);
}

const RIM = 4;
let sentShape = "";

/** Tells the host how large the window is, and where in it there is something to see. */
function fitWindow(): void {
  const ratio = devicePixelRatio || 1;
  // A row only holds things side by side. Its children count one by one, so that the gap between
  // bubble and pill isn't part of the shape.
  const blocks = [...column().children].flatMap((block) =>
    block.matches(".row") ? [...block.children] : [block],
  );
  const { right, bottom } = column().getBoundingClientRect();
  const px = (length: number) => Math.round(length * ratio);
  // `w` and `h` are in device pixels, `cw` and `ch` in CSS pixels. With a right edge of 200.5 and
  // a ratio of 2, `w` is 409 and `cw` is 205.
  const shape = JSON.stringify({
    w: px(right + RIM),
    h: px(bottom + RIM),
    cw: Math.ceil(right + RIM),
    ch: Math.ceil(bottom + RIM),
    rects: blocks.map((block) => {
      const { left, top, width, height } = block.getBoundingClientRect();
      // CSS may name a radius far larger than the block can have. On one 40 high, 999px comes to
      // 20.
      const radius = Math.min(
        Number.parseFloat(getComputedStyle(block).borderTopLeftRadius) || 0,
        height / 2,
      );
      return [left, top, width, height, radius].map(px);
    }),
  });
  // Drawing happens far more often than the outline changes, and the host hears only of changes.
  if (shape === sentShape) return;
  sentShape = shape;
  toHost(`float-shape:${shape}`);
}
