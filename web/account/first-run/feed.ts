// The last screen: what the Vozud saw first, how far it has come, and what it makes of its owner, who says whether that is
// right.

import { PANEL_PAGE } from "../../core/address";
import { expose } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import type { Stop } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { progress } from "../../core/page-parts/pieces";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { typedName } from "./naming";
import { followRecognition, isOver, recognition, secondsSoFar } from "./recognition";
import type { Recognised } from "./records";
import { tellStep } from "./requests";
import { $, onScreen } from "./screens";
import { allCards, isAnythingConnected } from "./sources";
import { origin } from "./tiles";

type Item = Recognised["items"][number];
type Verdict = "right" | "wrong";
/**
 * Kept by item id for as long as the page lives. A verdict is entered before the daemon has heard
 * of it and taken out again if telling fails, so the buttons can show it at once.
 */
const verdicts = new Map<string, Verdict>();

const write = (id: string, text: string): boolean => drawChanged($(id), html`${text}`);

const heading = (title: string): Row => ({ key: `# ${title}`, markup: html`<h2>${title}</h2>` });

/** Entries come one after the other, the later ones together. */
const entry = (key: string, delay: number, content: Part): Row => ({
  key,
  markup: html`<article class="entry" style="animation-delay:${delay.toFixed(2)}s">${content}</article>`,
});

function seenRows(): Row[] {
  const rows = recognition.impressions.map(({ card: id, text }, i) => {
    const card = allCards().find((one) => one.id === id);
    const own = html`<p data-no-i18n>${text}</p>`;
    // The place is part of the key, so two impressions from one card don't share a row. The delay
    // grows by 0.15 s a row and stops at the seventh: the third starts at 0.30 s, the seventh and
    // all later ones at 0.90 s.
    return entry(`seen ${i} ${id}`, 0.15 * Math.min(i, 6), html`${origin(card, id)}${own}`);
  });
  const nothingYet = entry("seen", 0, html`<p>连上了，但还没读到能说的东西</p>`);
  return [heading("我先看到的"), ...(rows.length > 0 ? rows : [nothingYet])];
}

/** How full the bar is after so many seconds: nobody knows how long it takes, so it never quite gets there. */
const percentAfter = (seconds: number): number => Math.min(95, 8 + 1.4 * seconds);

function progressRows(): Row[] {
  const { state, error, elapsed_sec, engine_off } = recognition.status;
  const block = (title: string, clock: string, percent?: number): Row => ({
    key: "progress",
    markup: html`<section class="recognising"><p><b>${title}</b><span id="recognising-clock">${clock}</span></p>${percent !== undefined && progress(percent)}</section>`,
  });
  // One reading serves both the clock and the bar. After 10 seconds the bar stands at 8 + 14 = 22
  // percent, and from about 62 seconds on it stays at 95.
  const seconds = secondsSoFar();
  const blocks: Partial<Record<typeof state, Row>> = {
    // Made once: its clock goes on by itself.
    running: { ...block("正在仔细认你", `${seconds} 秒`, percentAfter(seconds)), made: state },
    done: block("认完了", `用了 ${elapsed_sec} 秒`, 100),
    failed: block("这轮没认成", error || "出了点问题", 100),
  };
  // Idle has no block of its own. It gets one without a bar when engine_off is set, and otherwise
  // only the heading is shown.
  const now = blocks[state] ?? (engine_off ? block("进去之后我在后台慢慢认", "") : undefined);
  return now ? [heading("再仔细认一认"), now] : [heading("再仔细认一认")];
}

/**
 * Changes the clock and the bar in place, without drawing the rows again. It does nothing when
 * there is no clock on the page, but where there is one, its section must also have a bar.
 */
function tick(): void {
  const clock = document.getElementById("recognising-clock");
  if (!clock) return;
  const seconds = secondsSoFar();
  clock.textContent = `${seconds} 秒`;
  clock
    .closest("section")!
    .querySelector<HTMLElement>(".progress > i")!.style.width = `${percentAfter(seconds)}%`;
}

const NOTHING_NEW = "这一轮没认出什么新东西。进去之后你多跟我聊几句，我会越来越像你。";

function wordRows(): Row[] {
  const { state, say } = recognition.status;
  // What the daemon has to say comes first, in any state. The stock sentence stands in only after
  // a finished round, so a failed one without words leaves this section out.
  const word = say ? html`<p data-no-i18n>${say}</p>` : state === "done" && html`<p>${NOTHING_NEW}</p>`;
  return word ? [{ key: "word", markup: html`<section class="word"><h2>我想说</h2>${word}</section>` }] : [];
}

function recognisedRows(): Row[] {
  if (recognition.recognised.length === 0) return [];
  const rows = recognition.recognised.map((item, i) =>
    entry(`recognised ${item.id}`, 0.2 * Math.min(i, 8), itemHTML(item)),
  );
  return [heading("认出的事 · 说得对不对"), ...rows];
}

function itemHTML({ id, card, collector, source, quote, summary, title }: Item): Markup {
  const cards = allCards();
  // The card's id is tried before the collector, since it is the closer match. The check that a
  // collector is set keeps an item without one from being matched to the first card that has none
  // either.
  const from =
    cards.find((one) => one.id === card) ?? cards.find((one) => one.collector && one.collector === collector);
  const choice = (verdict: Verdict, word: string) =>
    pressable(
      on.judge(id, verdict, title),
      "btn ghost small",
      word,
      html`aria-pressed="${String(verdicts.get(id) === verdict)}"`,
    );
  return html`${origin(from, source, "user")}<p data-no-i18n>${quote || summary || title}</p><div class="btns">${choice("right", "对")}${choice("wrong", "不太对")}</div>`;
}

const NOTHING_GIVEN = html`<p class="nothing-given"><span>刚才一项都没连上，我现在对你一无所知。</span><br><span>回去给我一些，或者先进去也行，之后在「连接器」里随时能加。</span></p>`;

const TITLES = { idle: "我先看到的", running: "我先看到的", done: "我先认出了这些", failed: "先看到这些" };
const LINES = {
  idle: "",
  running: "我在后台认，聊着也不会停",
  done: "之后我会接着读，越来越像你",
  failed: "",
};

function drawFeed(): void {
  const { status, impressions, recognised, percent } = recognition;
  // Cards with app_state add nothing, whatever their count: 12 and 5 from two others make 17.
  // Their status on the earlier screen shows no count either.
  const read = allCards().reduce((sum, { app_state, count }) => sum + (app_state ? 0 : count), 0);
  write("n-read", String(read));
  write("n-recognised", String(recognised.length));
  write("n-percent", `${percent}%`);
  // Impressions alone are enough for the normal feed, even if nothing is connected at the moment.
  const hasNothing = !isAnythingConnected() && impressions.length === 0;
  $("s3-more").hidden = !hasNothing;
  if (hasNothing) {
    write("s3-title", "你还没给我什么");
    write("s3-go", "先去跟它聊");
    write("s3-fine", "");
    return void drawRows($("feed"), [{ key: "nothing", markup: NOTHING_GIVEN }]);
  }
  write("s3-title", TITLES[status.state]);
  write("s3-go", status.state === "running" ? "先去跟它聊，我接着认" : "去跟它聊");
  write("s3-fine", LINES[status.state]);
  // The words and the recognized items wait until the round is over, so the owner isn't asked to
  // judge a list that may still change.
  const rows = [...seenRows(), ...progressRows(), ...(isOver() ? [...wordRows(), ...recognisedRows()] : [])];
  drawRows($("feed"), rows, keepFocus);
  // The running block is made once and not renewed by a redraw, so its clock and bar are brought
  // up to date here.
  if (status.state === "running") tick();
}

let telling: Promise<void> = Promise.resolve();

/** Told one after the other, so that the last verdict counts. */
function judge(id: string, verdict: Verdict, title: string): Promise<void> {
  verdicts.set(id, verdict);
  drawFeed();
  // Joins the end of the queue, so two quick taps reach the daemon in the order they were made.
  // Failures are caught inside the step; a rejected promise here would keep every later verdict
  // from being sent.
  telling = telling.then(async () => {
    try {
      await tellStep("recognize", { verdict, note: title });
    } catch (failure) {
      // Only the verdict that failed is taken back. If the owner pressed 对 and then 不太对, a late
      // failure of the first must not wipe out the second.
      if (verdicts.get(id) === verdict) verdicts.delete(id);
      drawFeed();
      toast(t("没记下：{message}", { message: messageOf(failure) }), "error");
    }
  });
  return telling;
}

/** Into the conversation, which is what all this is for. */
async function enter(): Promise<void> {
  $<HTMLButtonElement>("s3-go").disabled = true;
  // A failure is ignored so that the owner gets into the conversation anyway. The button was
  // disabled first, which keeps a second press from telling the daemon twice.
  await tellStep("first_run_done", { name: typedName() }).catch(() => {});
  location.replace(`${PANEL_PAGE}#/chat/__vozud__`);
}

const on = expose({ judge, enter });

export function startFeed(): void {
  // Does nothing until the screen is first entered, so leaving can call it at any time. The leave
  // handler looks the variable up when it runs and so ends the latest following, not this
  // placeholder.
  let stop: Stop = () => {};
  onScreen("s3", {
    enter() {
      stop = followRecognition(drawFeed, tick);
    },
    leave: () => stop(),
  });
}
