// The card in the owner's own conversation about friends who wait for a word of theirs. It is there with the conversation;
// the dialog that answers them (reply.ts) comes when it is asked for. Who has been answered is marked on the card itself.

import type { OwnerMsg } from "../../chat/records";
import { callUp, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { whenBack } from "../../core/input/presence";
import { html, type Markup, nothing } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { statusPill } from "../../core/page-parts/pieces";
import { api, isMissing } from "../../core/requests/daemon";
import { fit, type Shaped } from "../../core/shape";
import { t } from "../../core/words/labels";

/** As a message of the owner's Vozud carries them. */
const DM_REMIND = {
  id: "",
  items: [{ peer: "", name: "", line: "", msgs: [{ at: "", body: "" }] }],
};
export type DmRemind = Shaped<typeof DM_REMIND>;
const DM_REMIND_STATE = { items: [{ peer: "", replied: false }] };

/** The reminders that were drawn, and which of their friends have their answer. */
export const _dmCards = new Map<string, DmRemind>();
const _dmState = new Map<string, { at: number; replied: ReadonlySet<string> }>();

/** The card; nothing for any other message. */
function dmRemindOf(m: OwnerMsg): Markup {
  const reminder = fit(DM_REMIND, m.kind === "dm-remind" ? m.dm_remind : null);
  const { id, items } = reminder;
  if (items.length === 0) return nothing;
  _dmCards.set(id, reminder);
  dmRemindSchedule();
  const many = items.length > 1;
  const head = html`<p class="dmr-head">${icon("bell")}<b>有 ${items.length} 位好友的消息还没回复，我合在一起提醒您</b></p>`;
  // Folded, a card would hide somebody's buttons.
  return html`<div class="ma-bubble dmr ${many && "many"}" data-rid="${id}" data-fold="0" data-i18n>${many && head}${items.map((item) => dmRemindItemHTML(id, item, many))}</div>`;
}

function dmRemindItemHTML(
  id: string,
  { peer, name, line }: DmRemind["items"][number],
  many: boolean,
): Markup {
  const who = name || t("好友");
  const rest = line.startsWith(who) ? line.slice(who.length) : ` ${line}`;
  return html`<div class="dmr-one ${isAnswered(id, peer) && "answered"}" data-peer="${peer}">${many && html`<i aria-hidden="true" data-no-i18n>${[...who][0]}</i>`}
    <p data-no-i18n><b>${who}</b>${rest}</p>
    <div class="btns">${statusPill("fine", "已回复", "check")}${btn("一键回复", callUp("dmRemindReply", id, peer), "main")}${btn("去处理", `#/chat/${encodeURIComponent(peer)}`, "quiet")}</div></div>`;
}

export const isAnswered = (id: string, peer: string): boolean => _dmState.get(id)?.replied.has(peer) ?? false;

const KEPT_MS = 5000;
let _dmHydrating = false;

/** Reads who has been answered once the markup that is being built is on the page. */
function dmRemindSchedule(): void {
  if (_dmHydrating) return;
  _dmHydrating = true;
  setTimeout(async () => {
    _dmHydrating = false;
    for (const id of new Set(shown().map(({ dataset }) => dataset.rid!))) await dmRemindRead(id);
  });
}

// The owner may have answered on another device meanwhile.
whenBack(dmRemindSchedule);

/** Reads who has been answered, and shows it. */
export async function dmRemindRead(id: string): Promise<void> {
  await read(id);
  dmRemindPatch(id);
}

/** The cards, and the dialog that answers one of their friends. */
const shown = () => [...document.querySelectorAll<HTMLElement>("[data-rid]")];

async function read(id: string): Promise<void> {
  const known = _dmState.get(id);
  if (known && Date.now() - known.at < KEPT_MS) return;
  let replied = known?.replied ?? new Set<string>();
  try {
    const { items } = fit(DM_REMIND_STATE, await api(`/api/a2a/dm-remind/${encodeURIComponent(id)}`));
    replied = new Set(items.filter((item) => item.replied).map(({ peer }) => peer));
  } catch (failure) {
    // Whoever has their answer must not look as if they waited because a read has failed.
    if (isMissing(failure)) replied = new Set();
  }
  _dmState.set(id, { at: Date.now(), replied });
}

function dmRemindPatch(id: string): void {
  for (const part of shown().filter(({ dataset }) => dataset.rid === id))
    for (const one of part.querySelectorAll<HTMLElement>("[data-peer]"))
      one.classList.toggle("answered", isAnswered(id, one.dataset.peer!));
}

/** The owner has just answered. */
export function dmRemindMarkReplied(id: string, peer: string): void {
  const { at = Date.now(), replied = [] } = _dmState.get(id) ?? {};
  _dmState.set(id, { at, replied: new Set([...replied, peer]) });
  dmRemindPatch(id);
}

const on = expose({ dmRemindOf });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {
    /** Opens the dialog that answers one of them. */
    dmRemindReply(id: string, peer: string): void;
  }
}
