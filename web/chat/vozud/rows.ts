// One message of the owner's conversation as a row, in every form the conversation holds. The desktop and the
// phone draw the same rows with other classes; what really differs stands where it differs.

import { byName } from "../../core/by-name";
import { mdActivity } from "../../core/drawing/markdown";
import { html, type Markup, nothing } from "../../core/markup";
import { collapseB64, fmtClock, fmtDay, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { answerHTML, chatQuoteHTML } from "../composer/quotes";
import type { PlacedRow } from "../conversation/latest-first";
import { chatTimeSep } from "../conversation/time-marks";
import { chatFilesOfMsg, chatImgOfMsg, chatOutAttHTML, chatOwnerBubbleInner } from "../message/attachments";
import { bubbleRow, metaLine, ownerBubble } from "../message/row";
import { chatHandoffWaitHTML, chatOwnerTraceOn } from "../message/streaming";
import { msgTraceHTML } from "../message/turns";
import { rtMissingRowHTML } from "../people/runners";
import type { MainChatState, OwnerMsg } from "../records";
import type { PanelMeta } from "../steps/footer";
import { ownerTurnBrief } from "../steps/wiring";
import { accountState, bvErrorCardHTML } from "./account-cards";
import { messageAnchor } from "./read";

/** What a row needs to know beside its message. */
interface RowContext {
  readonly phone: boolean;
  readonly offset: number;
  /** The message whose handed-off work is still running, or −1. */
  readonly liveHandoff: number;
  readonly footer: PanelMeta | undefined;
  /** The call that stops the running turn, and whether a stop is under way. */
  readonly stop: Markup;
  readonly stopping: boolean;
}

/** The rows of a message, and what they depend on besides it. */
interface Made {
  readonly at: number;
  readonly before: string;
  readonly around: string;
  readonly rows: readonly PlacedRow[];
}

/** Most messages of a long conversation are those of the read before. */
const made = new WeakMap<OwnerMsg, Made>();

/** The rows of the last drawing: a read that brings nothing new has its very messages. */
let last = { messages: [] as readonly OwnerMsg[], state: "", rows: [] as readonly PlacedRow[] };

/** The whole window as keyed rows, with a time bar wherever time has passed. */
export function messageRows(d: MainChatState, context: RowContext): PlacedRow[] {
  const rows: PlacedRow[] = [];
  const queued = new Set(d.queued_ts);
  // Time bars say "昨天".
  const always = `${context.phone} ${fmtDay(new Date())}`;
  const state = [always, context.offset, context.liveHandoff, accountState(), ...queued].join();
  if (context.liveHandoff < 0 && last.messages === d.messages && last.state === state) return [...last.rows];
  // What has been said since may have answered a question.
  if (last.messages !== d.messages) byName.matterCardsHydrate?.();
  // What comes before the window decides whether a time bar stands at its top.
  let before = context.offset > 0 ? (d.messages[0]?.ts ?? "") : "";
  for (const [i, m] of d.messages.entries()) {
    const at = i + context.offset;
    const live = i === context.liveHandoff;
    const waits = queued.size > 0 && queued.has(timeOf(m.ts)?.getTime() ?? Number.NaN);
    // Quick replies stand until something was answered, and the account cards follow the account. Nothing else may draw a row
    // again: the owner may be typing a key into it.
    const quick = m.quick && byName.chatQuickHTML?.(d.messages, i).text;
    const around =
      live || waits || quick || m.error_kind
        ? [always, live, waits, quick, m.error_kind && accountState()].join()
        : always;
    let known = made.get(m);
    if (live || known?.at !== at || known.before !== before || known.around !== around) {
      known = { at, before, around, rows: rowsOf(d, i, context, { at, before, around, waits }) };
      made.set(m, known);
    }
    rows.push(...known.rows);
    before = m.ts;
  }
  last = { messages: d.messages, state, rows };
  return [...rows];
}

function rowsOf(
  d: MainChatState,
  i: number,
  context: RowContext,
  { at, before, around, waits }: Omit<Made, "rows"> & { readonly waits: boolean },
): PlacedRow[] {
  const m = d.messages[i]!;
  const id = messageAnchor(at);
  const separator = chatTimeSep(before, m.ts);
  const markup = () => messageRow(d, i, id, waits, context);
  const row =
    i === context.liveHandoff
      ? { key: id, at, markup: markup() }
      : { key: id, at, made: JSON.stringify(m) + around, markup };
  return separator.text ? [{ key: `time ${id}`, at, markup: separator }, row] : [row];
}

function messageRow(d: MainChatState, i: number, id: string, waits: boolean, context: RowContext): Markup {
  const m = d.messages[i]!;
  const { phone } = context;
  if (m.kind === "system" && m.error_kind === "runtime_missing") return rtMissingRowHTML(m, id);
  if (m.kind === "scene-run" && byName.scnRunBubbleHTML) {
    const bubble = html`<div class="ma-bubble" data-no-i18n>${byName.scnRunBubbleHTML(m)}</div>`;
    return bubbleRow({ id, ts: m.ts, mine: false, phone, bubble });
  }
  if (m.kind === "system") return systemRow(m, id, phone);
  if (m.dir === "in") {
    return bubbleRow({
      id,
      ts: m.ts,
      mine: true,
      phone,
      meta: waits && metaLine("排队中", phone),
      bubble: ownBubble(m, phone),
    });
  }
  return bubbleRow({
    id,
    ts: m.ts,
    mine: false,
    phone,
    meta: !!m.proactive && metaLine("主动", phone),
    bubble: vozudBubble(d, i, context),
    below: chatOwnerTraceOn(m)
      ? msgTraceHTML(null, "", ownerTurnBrief(m), m.session_id ?? "", m.dur_ms)
      : nothing,
  });
}

/** A line of the system: what happened, not who said it. */
function systemRow(m: OwnerMsg, id: string, phone: boolean): Markup {
  const mission = !!m.mission_id && !!m.title;
  return html`<div class="sys-row ${phone ? "mb-row" : "wx-row"} sysrow" id="${id}" data-message-ts="${m.ts}"><b data-no-i18n>${collapseB64(m.body)}</b>${
    mission &&
    html` <a href="#/tasks/detail/${encodeURIComponent(m.mission_id!)}" data-no-i18n>${m.title} ›</a>`
  }${!!timeOf(m.ts) && html` <time>${fmtClock(m.ts)}</time>`}</div>`;
}

function ownBubble(m: OwnerMsg, phone: boolean): Markup {
  if (m.kind === "scene" && byName.scnOwnerHTML)
    return byName.scnOwnerHTML(m, phone ? "mb-bub" : "wx-bubble");
  const text = collapseB64(m.body).trim();
  return ownerBubble(chatOwnerBubbleInner(chatImgOfMsg(m), chatFilesOfMsg(m), chatQuoteHTML(text)), phone);
}

/** In a longer answer these words are what it is about. */
const asksForBrain = (said: string): boolean => said.length <= 80 && /还没连上|大脑|api ?key/i.test(said);

function vozudBubble(d: MainChatState, i: number, context: RowContext): Markup {
  const m = d.messages[i]!;
  const card =
    (m.kind === "dm-remind" && byName.dmRemindOf?.(m)) ||
    (m.kind === "matter-card" && byName.matterCardOf?.(m)) ||
    (m.error_kind && bvErrorCardHTML(m));
  if (card && card.text !== "") return card;
  const attachments = chatOutAttHTML(m);
  const live = i === context.liveHandoff;
  // Folded, it would hide the latest steps.
  return html`<div class="ma-bubble" ${live && html`data-fold="0"`} data-no-i18n data-name="${t("分身")}">${attachments.top}${answerHTML(collapseB64(m.body), mdActivity)}${attachments.bottom}${byName.chatQuickHTML?.(
    d.messages,
    i,
  )}${!context.phone && asksForBrain(m.body) && brainLink()}${
    live && chatHandoffWaitHTML(context.stop, context.stopping, d.processing_lines, context.footer)
  }</div>`;
}

export const brainLink = () =>
  html`<p data-unsaid><a href="#/settings">${t("去设置 · 给分身配大脑 →")}</a></p>`;
