// What has happened in a matter, the latest first. On the phone the changes that reached it stand between its steps.

import { type Exposed, expose, theElement } from "../core/by-name";
import { type IconName, icon } from "../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../core/drawing/keyed";
import { html, type Markup, type Part } from "../core/markup";
import { deed } from "../core/requests/deed";
import { fmtHM, timeOf } from "../core/words/format";
import { fileLink } from "../files/links";
import { fileTypeIcon } from "../files/names";
import { on as birth } from "./birth";
import { mtpDay, mtpWhen } from "./pills";
import type { InboxLine, Matter, TimelineStep } from "./records";
import { matterGet, matters, redrawMatters } from "./state";

/**
 * Turns a matter into keyed rows, newest first, in two ways: stepRows puts the steps under day
 * headings, wovenRows sets the inbox lines between them. For lines that woke nothing, wovenRows
 * only makes empty `details` elements and keeps their lines in quietLines. drawQuiet fills these
 * in, so it has to run after the rows have been drawn into the host. Loading the earlier changes
 * replaces the matter in the shared `matters` and redraws.
 */
const SIGNS: Readonly<Record<string, readonly [sign: IconName, tone: string]>> = {
  open: ["target", ""],
  session: ["talk", ""],
  ask: ["ask", "waits"],
  answer: ["chat", ""],
  wait: ["wait", ""],
  action: ["bolt", "done"],
  receipt: ["check", "done"],
  state: ["refresh", ""],
  result: ["result", "done"],
  file: ["doc", "done"],
};

/** The text, and the rest of it on demand. */
function textHTML({ text, full }: { text: string; full: string }): Markup {
  // With no longer text, or the same one, there is nothing to unfold and no button.
  if (!full || full === text) return html`<span data-no-i18n>${text}</span>`;
  return html`<span data-no-i18n>${text}</span><span data-no-i18n hidden>${full}</span> <button type="button" class="link-btn" onclick="${on.matterTextMore(theElement)}">更多</button>`;
}

function matterTextMore(button: HTMLElement): void {
  // Only direct children count: a line also has spans inside its `small`, and a step may hold
  // woken lines with spans of their own. The short text must come before the full one.
  const [short, full] = button.parentElement!.querySelectorAll<HTMLElement>(":scope > span");
  // Read before either span changes: a hidden full text means this click opens it.
  const open = full!.hidden;
  short!.hidden = open;
  full!.hidden = !open;
  button.textContent = open ? "收起" : "更多";
}

/**
 * A step without a session gives false in place of the button.
 */
const traceLink = (session: string): Part =>
  !!session &&
  html` <button type="button" class="link-btn" onclick="${birth.matterTrace(session, "matter")}">看全过程</button>`;

function bodyHTML({ kind, text, full, href }: TimelineStep): Markup {
  // Only a file step becomes a link; it shows its name and leaves `full` unused.
  if (kind !== "file") return textHTML({ text, full });
  const name = html`${fileTypeIcon(text)}<span data-no-i18n>${text}</span>`;
  return fileLink(href, text, name, "matter-file");
}

function stepHTML(step: TimelineStep, time: string, woken: Part = false): Markup {
  // A kind that SIGNS doesn't know gets a plain dot and no tone.
  const [sign, tone] = SIGNS[step.kind] ?? ["dot", ""];
  return html`<div class="matter-step ${tone}"><i>${icon(sign)}</i><div>${woken}${bodyHTML(step)}${traceLink(step.session)}</div><time>${time}</time></div>`;
}

/** Steps of the same moment exist; their place in the history tells them apart. */
const keyOf = (step: TimelineStep, i: number) => `step ${i} ${step.at}`;

/** The desktop groups by day. */
export function stepRows({ timeline }: Matter): Row[] {
  // The day of the step handled just before. Steps of Monday, Tuesday, Tuesday come out as
  // Tuesday, step 2, step 1, Monday, step 0. The index is taken before the reversal, so a step
  // added at the end leaves the older keys as they were.
  let day: string | undefined;
  return timeline
    .map((step, i) => ({ step, i }))
    .reverse()
    .flatMap(({ step, i }) => {
      const rows: Row[] = [];
      const today = mtpDay(step.at);
      if (today !== day) rows.push({ key: `day ${i}`, markup: html`<h3 class="matter-day">${today}</h3>` });
      day = today;
      const time = timeOf(step.at);
      const made = JSON.stringify(step);
      return [...rows, { key: keyOf(step, i), made, markup: () => stepHTML(step, time ? fmtHM(time) : "") }];
    });
}

/**
 * A time that can't be read counts as the earliest, so its line sorts last.
 */
const timeNumber = (at: string): number => timeOf(at)?.getTime() ?? Number.NEGATIVE_INFINITY;

/** The phone weaves in what has reached the matter: what woke the Vozud stands with its run, the rest is folded. */
export function wovenRows({ timeline, inbox, id }: Matter): Row[] {
  // Sorted as a copy, since sort would reorder the matter's own lines. quiet relies on this order.
  const lines = [...inbox.lines].sort((a, b) => timeNumber(b.at) - timeNumber(a.at));
  // Without a session a line can't be matched to a run, so it is folded with the rest even if it
  // woke something.
  const woke = (line: InboxLine) => line.woke && line.session;
  const loose = lines.filter((line) => !woke(line));
  const rows: Row[] = [];
  const quiet = (until: number, key: string) => {
    // Takes from `loose` what is no older than `until`. With lines at 12:00, 11:00 and 9:00 and a
    // step at 10:00, the index is 2: two lines go above the step and 9:00 stays for a later one.
    // If no line is older, the index is -1 and all are taken.
    const count = loose.findIndex(({ at }) => timeNumber(at) < until);
    const group = loose.splice(0, count < 0 ? loose.length : count);
    if (group.length === 0) return;
    // The same key goes into `data-key`, by which drawQuiet finds the lines again.
    quietLines.set(key, group);
    rows.push({ key, markup: html`<details class="matter-quiet" data-key="${key}"></details>` });
  };
  for (const [i, step] of [...timeline.entries()].reverse()) {
    quiet(timeNumber(step.at), `quiet ${i}`);
    const woken = lines.filter(
      (line) => woke(line) && step.kind === "session" && line.session === step.session,
    );
    // The day's wording is included because it may change while the step and its lines stay the
    // same.
    const made = JSON.stringify([step, woken, mtpDay(step.at)]);
    rows.push({
      key: keyOf(step, i),
      made,
      markup: () => stepHTML(step, mtpWhen(step.at), woken.map(wokenHTML)),
    });
  }
  // What is older than the first step, or everything when there are no steps.
  quiet(Number.NEGATIVE_INFINITY, "quiet");
  // With a total of 120 and 50 lines here, 70 are left. A total of 0 falls back to the lines at
  // hand, which leaves none.
  const more = (inbox.total || lines.length) - lines.length;
  if (more > 0)
    rows.push({
      key: "more",
      markup: html`<button type="button" class="link-btn matter-more" onclick="${on.matterInboxMore(id)}">更早的变化还有 ${more} 条</button>`,
    });
  return rows;
}

/** By the key of their row. */
const quietLines = new Map<string, readonly InboxLine[]>();

/** Line by line: one more among them leaves open what the owner has opened, and the page where they are reading. */
export function drawQuiet(host: HTMLElement): void {
  for (const group of host.querySelectorAll<HTMLElement>(".matter-quiet")) {
    // Relies on wovenRows having stored a group for each such element.
    const lines = quietLines.get(group.dataset.key!)!;
    const summary = html`<summary>收到 ${lines.length} 条新变化，这件事没动</summary>`;
    const row = (line: InboxLine) => ({
      key: line.event_id,
      made: JSON.stringify(line),
      markup: () => lineHTML(line),
    });
    drawRows(group, [{ key: "summary", markup: summary }, ...lines.map(row)], keepFocus);
  }
}

const lineHTML = (line: InboxLine): Markup =>
  html`<p><b data-no-i18n>${line.source}</b> ${textHTML(line)} <small>${mtpWhen(line.at)} · <span>${line.woke ? "叫醒" : "这件事没动"}</span></small></p>`;

const wokenHTML = (line: InboxLine): Markup =>
  html`<p class="matter-woken">叫醒这一轮的：<b data-no-i18n>${line.source}</b> ${textHTML(line)}${!!line.reason && html`<small>（<span data-no-i18n>${line.reason}</span>）</small>`}</p>`;

/** How many changes there were, beside the heading. */
export function inboxCount({ inbox }: Matter): Part {
  const total = inbox.total || inbox.lines.length;
  if (total === 0) return false;
  return html`收到 ${total} 条${inbox.woke > 0 && ` · 叫醒 ${inbox.woke}`}`;
}

async function matterInboxMore(id: string): Promise<void> {
  const all = await deed("更早的变化没读到", () => matterGet(id, "?inbox=all"));
  // Another matter may have been opened during the reading; its place must not be taken by this
  // one.
  if (!all || matters.cur?.id !== id) return;
  // The flag makes later readings of this matter ask for all changes too, so the list doesn't
  // shrink again.
  Object.assign(matters, { cur: all, allChanges: true });
  redrawMatters();
}

/**
 * Used further up only inside functions, which run after this has been set.
 */
const on = expose({ matterTextMore, matterInboxMore });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
