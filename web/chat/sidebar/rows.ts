// The rows of the rail's conversations. Folded to a strip of icons, the rail shows of each row only its mark, so the
// mark carries what matters most: whose conversation it is, and what is unread.

import { callUp } from "../../core/by-name";
import type { Row } from "../../core/drawing/keyed";
import { html, type Markup, nothing } from "../../core/markup";
import { fmtHM, fmtTimeDay, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { chatDraftPreview } from "../composer/drafts";
import { face } from "../people/avatars";
import { draftKeyOf, sessAgentName, sessParseId } from "../people/conversations";
import type { OrgSessionRow, SessionRow } from "../records";

/** The rail is narrow: it shows the hour of today's conversations and the day of older ones. */
function timeHTML(time: Date | null): Markup {
  if (!time || time.getTime() <= 0) return nothing;
  const [day, clock] = [fmtTimeDay(time), fmtHM(time)];
  return time.toDateString() === new Date().toDateString()
    ? html`<time><span class="sr">${day} </span>${clock}</time>`
    : html`<time>${day}<span class="sr"> ${clock}</span></time>`;
}

interface RowParts {
  /** Finds the row when its conversation is the one on screen. */
  readonly id: string;
  readonly click: Markup;
  readonly mark: Markup;
  readonly title: string;
  readonly tip: readonly string[];
  readonly busy: boolean;
  readonly updated_at: string;
  readonly count: number;
}

function row({ id, click, mark, title, tip, busy, updated_at, count }: RowParts): Row {
  const hint = [...tip, ...(count ? [t(`${count} 条`)] : [])].join(" · ");
  return {
    key: id,
    markup: html`<button type="button" class="sess-row" data-sess="${id}" data-no-i18n title="${hint}" onclick="${click}">${mark}<span class="cut">${title}</span>${
      busy && html`<i class="sess-busy" title="${t("正在干活")}"></i>`
    }${timeHTML(timeOf(updated_at))}</button>`,
  };
}

export function sessionRow({ id, agent, name, title, unread, ...rest }: SessionRow): Row {
  const shown = title || t("新会话");
  return row({
    ...rest,
    id,
    click: callUp("sessOpen", id),
    mark: face(agent, name, { size: "small", count: unread }),
    title: shown,
    tip: [sessAgentName(agent), shown],
  });
}

export function organizationRow({ id, name, preview, unread, ...rest }: OrgSessionRow): Row {
  return row({
    ...rest,
    id,
    click: callUp("sessOpenOrg", id),
    mark: face(`org_${id}`, name, { size: "small", count: unread }),
    title: name,
    tip: [name, preview || t("还没聊过，点开和我的 Agent 聊这个组织")],
  });
}

/** A new conversation, which the daemon doesn't list yet, is called by what waits there: the beginning of a draft, or files. */
export function draftRow(id: string, isShown: boolean): Row {
  const agent = sessParseId(id)!.partner;
  const text = isShown ? "" : chatDraftPreview(draftKeyOf(id));
  const hint = [sessAgentName(agent), t("新会话（还没开口）"), text].filter(Boolean).join(" · ");
  const title = text ? html`<span class="sr">${t("新会话")} </span>${text}` : t("新会话");
  const content = html`${face(agent, "", { size: "small" })}<span class="cut">${title}</span>`;
  return {
    key: `new ${id}`,
    markup: isShown
      ? html`<div class="sess-row new" aria-current="page" data-no-i18n title="${hint}">${content}</div>`
      : html`<button type="button" class="sess-row new" data-sess="${id}" data-no-i18n title="${hint}" onclick="${callUp("sessOpen", id)}">${content}</button>`,
  };
}
