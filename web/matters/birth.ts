// Why a matter exists: the words that led to it, who opened it and how that was checked. One choice for all matters says
// whether it stands open.

import { ProcessPanel } from "../chat/steps/panel";
import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { html, type Markup, type Part } from "../core/markup";
import { dotted } from "../core/page-parts/pieces";
import { oneOf } from "../core/shape";
import { stored } from "../core/stored";
import { fmtDay, fmtDayHM, fmtHM, timeOf } from "../core/words/format";
import { t } from "../core/words/labels";
import type { Birth, Matter } from "./records";
import { matters, redrawMatters } from "./state";

/**
 * `birthHTML` compares with "1", so any other value counts as closed.
 */
const open = stored("qz-matter-birth-open", oneOf("0", "1"));

/**
 * False for an empty text, so that `row` can leave out the whole line. The mark keeps recorded
 * words from being translated.
 */
const own = (text: string): Part => !!text && html`<span data-no-i18n>${text}</span>`;

/** "12-07 09:05", with its year when that is another one. */
function timeText(at: string): string {
  const time = timeOf(at);
  // Without a readable time this compares undefined with the year and is false; the check of
  // `time` below then still leads to `fmtDayHM`.
  const isThisYear = time?.getFullYear() === new Date().getFullYear();
  return time && !isThisYear ? `${fmtDay(time)} ${fmtHM(time)}` : fmtDayHM(at);
}

const REASON_LENGTH = 60;

function short(text: string): string {
  // Spreading splits by code points, so an emoji made of two UTF-16 units counts as one and isn't
  // cut in half. 60 letters stay as they are; 61 become 60 and "…".
  const letters = [...text.replace(/\s+/g, " ").trim()];
  return letters.length > REASON_LENGTH ? `${letters.slice(0, REASON_LENGTH).join("")}…` : letters.join("");
}

/** Nothing for a matter of which nothing is recorded. */
export function birthHTML(m: Matter): Markup | false {
  const { birth, anchor } = m;
  // An `anchor` alone is enough: such a matter gets the section with a note that it has no record.
  if (!birth && !anchor) return false;
  const isOpen = open.get() === "1";
  // `voided` is true only with a review that has a `why`, which is what allows the `!` after
  // `review`.
  const summary = birth
    ? dotted(html`<b>${labelOf(birth, m)}</b>`, voided(birth) && own(short(birth.review!.why)))
    : dotted(html`<b>没有立项记录</b>`, "这件立得早");
  const body = isOpen ? html`<dl>${birth ? rowsOf(birth, m) : oldRows(anchor)}</dl>` : peekHTML(m);
  return html`<section class="section matter-birth"><header><h2>为什么有这件事</h2><small>${summary}</small>
    <button type="button" class="link-btn" aria-expanded="${String(isOpen)}" onclick="${on.matterBirthToggle()}">${isOpen ? "收起" : "展开"}${icon("down")}</button></header>${body}</section>`;
}

const voided = ({ review }: Birth): boolean => review?.verdict === "voided" && !!review.why;

/**
 * A review decides the label, whatever `birth_path` says. Here a voided verdict needs no `why`,
 * unlike in `voided`.
 */
const labelOf = ({ review }: Birth, { birth_path }: Matter): Part =>
  review ? (review.verdict === "voided" ? "复核后作废" : "复核补上的") : birth_path;

type Source = Birth["sources"][number];

const sourceHead = ({ who, where, at }: Source): Markup =>
  dotted(!!who && html`<b data-no-i18n>${t(who)}</b>`, own(t(where)), timeText(at));

/**
 * What the closed section shows: the record's own `why` if there is one, else the last source with
 * a text or a name, else the anchor of the review, else that of the matter.
 */
function peekHTML({ birth, anchor }: Matter): Markup | false {
  const last = birth?.sources.findLast(({ text, who }) => text || who);
  if (!birth?.why && last)
    return html`<div class="matter-peek"><small>${sourceHead(last)}</small><p class="brief" data-no-i18n>${last.text}</p></div>`;
  const text = birth?.why || birth?.review?.anchor || anchor;
  return !!text && html`<p class="matter-peek brief" data-no-i18n>${text}</p>`;
}

/**
 * An empty value takes its heading with it. An empty array is truthy, so callers have to test the
 * length themselves.
 */
const row = (name: string, value: Part): Part => !!value && html`<dt>${name}</dt><dd>${value}</dd>`;

const oldRows = (anchor: string): Part => [
  row("立项记录", "这件立得早，那时还没有立项记录"),
  row("来由", own(anchor)),
];

function rowsOf(birth: Birth, m: Matter): Part {
  const { review, by, at, session, sources, why, checks } = birth;
  const label = labelOf(birth, m);
  // With a review, the time is the review's, and its session is linked; the session of the birth
  // stands in when the review has none.
  const origin = review
    ? html`${dotted("立得早，当时没有立项记录", label, by, timeText(review.at))}${traceLink(review.session || session, "看那次复核 ›")}`
    : html`${dotted(label, by, timeText(at))}${traceLink(session, "看那次过程 ›")}`;
  // `cut` is the number of characters that weren't stored; at 0 the note is left out.
  const words = sources.map(
    (source) =>
      html`<small>${sourceHead(source)}</small><blockquote data-no-i18n>${source.text}</blockquote>${source.cut > 0 && html`<small>后面还有 ${source.cut} 字没存</small>`}${source.files.length > 0 && html`<small>附：<span data-no-i18n>${source.files.join("、")}</span></small>`}`,
  );
  // A check with neither name nor result is dropped, even if it has a `detail`.
  const checked = checks
    .filter(({ name, result }) => name || result)
    .map(
      ({ name, result, bad, detail }) =>
        html`<p><span class="chip ${bad ? "failed" : "fine"}" data-no-i18n>${result}</span> <span data-no-i18n>${name} ${detail}</span></p>`,
    );
  const searched = review?.searched.join("、");
  // The review's `why` stands here only beside a `why` of the record; without that, `story` below
  // already shows it. The markup is an object and so always truthy, which is why the row tests its
  // text.
  const verdict = html`${!!why && !!review?.why && html`<p data-no-i18n>${review.why}</p>`}${!!searched && html`<p>查过：<span data-no-i18n>${searched}</span></p>`}`;
  const story = why || review?.why;
  return [
    row("怎么来的", origin),
    row("原文", words.length > 0 && words),
    row("来龙去脉", !!story && html`<p data-no-i18n>${story}</p>`),
    row("程序核对", checked.length > 0 && checked),
    row("复核结论", verdict.text.trim() !== "" && verdict),
    row("原来的来由", !!review && own(review.anchor || m.anchor)),
  ];
}

/** Only runs of these two kinds have a record of their own. */
function traceLink(session: string, word: string): Part {
  // "chat-12" gives "chat" and "S-7" gives "matter". Anything else, an empty session included,
  // gives false and no button.
  const kind = /^chat-\d+$/.test(session) ? "chat" : /^S-\d+$/.test(session) && "matter";
  return (
    !!kind &&
    html` <button type="button" class="link-btn" onclick="${on.matterTrace(session, kind)}">${word}</button>`
  );
}

/**
 * `kind` arrives as a plain string, so it is narrowed to the two literals again; whatever isn't
 * "chat" counts as "matter".
 */
const matterTrace = (id: string, kind: string): Promise<void> =>
  ProcessPanel.openTrace({ id, kind: kind === "chat" ? "chat" : "matter", title: matters.cur?.title ?? "" });

/**
 * The choice has to be stored before the redraw, because `birthHTML` reads it from there.
 */
function matterBirthToggle(): void {
  open.set(open.get() === "1" ? "0" : "1");
  redrawMatters();
}

export const on = expose({ matterBirthToggle, matterTrace });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
