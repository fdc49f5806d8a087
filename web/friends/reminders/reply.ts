// Answers a friend who waits, without leaving the owner's own conversation: what they wrote, and a draft by the Vozud that
// the owner can change before it goes out as their own word.

import { chatRestoreDraft } from "../../chat/composer/drafts";
import { type Exposed, expose } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";
import { addSheet } from "../../core/look/sheets";
import { html, type Markup } from "../../core/markup";
import { btn, cross } from "../../core/page-parts/buttons";
import { query } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { openBox } from "../../core/surfaces/dialogs";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { messageOf, toast } from "../../core/toasts/toast";
import { fmtDayHM } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { sendFrom, showGoing } from "../send";
import { _dmCards, type DmRemind, dmRemindMarkReplied, dmRemindRead, isAnswered } from "./card";
import sheet from "./reply.css" with { type: "text" };

// Opens a dialog for one friend of a drawn reminder, fills it with a draft, and sends what the
// owner makes of it. dmRemindReply finds the friend in the cards that card.ts has kept, then
// either shows a reply under way, restores the owner's own text, or asks for a draft. The parts
// find each other by fixed ids, so only one such dialog may be open at a time. Requests can
// outlast the dialog, so after each wait the code checks which one is open before it touches it.
addSheet("friends", sheet, "reminders-sheet");

/**
 * Closes the dialog that was opened last; does nothing until there has been one.
 */
let close = (): void => {};

/**
 * Undefined when the reminder hasn't been drawn on this page or doesn't name this friend.
 */
const itemOf = (id: string, peer: string) => _dmCards.get(id)?.items.find((item) => item.peer === peer);

const field = () => document.getElementById("dmr-text") as HTMLTextAreaElement | null;
const button = (name: string) => document.getElementById(`dmr-${name}`) as HTMLButtonElement;

/** What the owner has written is kept under it, as in any conversation: a slip may close the dialog. */
const keyOf = (id: string, peer: string) => `remind:${id}:${peer}`;

function dmRemindReply(id: string, peer: string): void {
  const item = itemOf(id, peer);
  if (!item) return;
  // The earlier dialog goes first, or its ids would be in the document twice and the lookups could
  // find the old field.
  close();
  const title = t("回复 {name}", { name: item.name || t("好友") });
  const content = dialogHTML(id, item, title);
  if (isMobileMode()) {
    mSheet(html`<h2 data-no-i18n>${title}</h2>${content}`);
    close = mCloseSheet;
  } else {
    close = openBox(
      title,
      html`<div class="ui-modal-head"><span data-no-i18n>${title}</span>${cross(on.dmRemindClose())}</div><div class="ui-modal-body">${content}</div>`,
    ).close;
  }
  const text = field()!;
  text.focus();
  // The card may be as old as the page, and nobody needs a second answer.
  dmRemindRead(id);
  // With a reply still under way, neither a kept text nor a draft is put in.
  if (showGoing(text)) return showState();
  // Restoring comes before the check of the value, so a text the owner has left here earlier is
  // kept and no draft is asked for.
  chatRestoreDraft(text.id, null);
  if (text.value) showState();
  else dmRemindLoadDraft(id, peer, false);
}

/** A reply that is on its way can only be read. */
function showState(isDrafting = false): void {
  const text = field();
  if (!text) return;
  // The field's readOnly is the one sign of a reply under way, here and in the other functions.
  // Sending is blocked by that alone, whereas drafting blocks only another draft: the owner can
  // write and send meanwhile.
  const isGoing = text.readOnly;
  const [redraft, send] = [button("redraft"), button("send")];
  send.disabled = isGoing;
  redraft.disabled = isGoing || isDrafting;
  text.placeholder = t(isDrafting ? "分身正在起草…" : "写下你要回的话");
  redraft.textContent = t(isDrafting ? "分身正在起草…" : "重新起草");
  send.textContent = t(isGoing ? "发送中…" : "发送");
}

/**
 * data-rid and data-peer are the same marks as on the card, so the patching in card.ts reaches the
 * dialog too and sets "answered" on the line that says so. The draft key also tells dmRemindSend
 * whose dialog this is.
 */
function dialogHTML(id: string, { peer, name, msgs }: DmRemind["items"][number], title: string): Markup {
  return html`<div class="dmr-reply" data-rid="${id}"><h3>${t("{name} 的原话", { name: name || t("好友") })}</h3>
    <ul data-no-i18n>${msgs.map(({ at, body }) => html`<li><time>${fmtDayHM(at)}</time><p>${body}</p></li>`)}</ul>
    <h3>分身起草的回复 <small>可以直接改，发出去就是你本人说的</small></h3>
    <textarea class="inp" id="dmr-text" rows="5" data-draft-key="${keyOf(id, peer)}" data-no-i18n aria-label="${title}"></textarea>
    <p class="err ${isAnswered(id, peer) && "answered"}" data-peer="${peer}" role="alert">你已经在别处回过 TA 了</p><p class="err" id="dmr-err" role="alert"></p>
    <div class="btns"><button type="button" class="link-btn" id="dmr-redraft" onclick="${on.dmRemindRedraft(id, peer)}">重新起草</button>
      ${btn("取消", on.dmRemindClose(), "quiet")}${btn("发送", on.dmRemindSend(id, peer), "main", undefined, html`id="dmr-send" data-for-good`)}</div></div>`;
}

/**
 * `fresh` is false for the first draft at opening and true when the owner asks for another; it is
 * passed on to the daemon.
 */
async function dmRemindLoadDraft(id: string, peer: string, fresh: boolean): Promise<void> {
  const text = field();
  if (!text) return;
  // Kept for comparison after the wait, to see whether the owner has typed meanwhile.
  const before = text.value;
  const says = document.getElementById("dmr-err")!;
  says.textContent = "";
  showState(true);
  let draft = "";
  try {
    const path = `/api/a2a/dm-remind/${encodeURIComponent(id)}/draft`;
    draft = fit({ draft: "" }, await query(path, { peer, fresh })).draft;
  } catch (failure) {
    // The draft stays empty after a failure, so the field isn't touched and the owner can write
    // on.
    says.textContent = t("分身没起草成（{message}），你可以自己写。", { message: messageOf(failure) });
  }
  // Closed meanwhile, or open for somebody else.
  if (field() !== text) return;
  // The owner's own words are better than any draft.
  if (draft && !text.readOnly && text.value === before) {
    // If the field was empty at the request and holds "好" when the draft arrives, the draft is
    // dropped. An unchanged text is replaced, also one the owner wrote before asking for a new
    // draft.
    text.value = draft;
    button("send").dataset.forGood = draft;
  }
  // Ends the drafting state after a failure or a dropped draft as well; without it the button
  // would stay disabled.
  showState();
}

const dmRemindRedraft = (id: string, peer: string): Promise<void> => dmRemindLoadDraft(id, peer, true);

async function dmRemindSend(id: string, peer: string): Promise<void> {
  const text = field();
  if (!text || text.readOnly) return;
  if (!text.value.trim()) {
    toast("回复是空的", "error");
    return text.focus();
  }
  const sending = sendFrom(text);
  // Runs between the start of the sending and the wait for it, so that the buttons follow the
  // field's readOnly while the reply is under way.
  showState();
  const isSent = (await sending) !== null;
  // During the wait the owner may have closed the dialog or opened one for another friend. The key
  // differs then, and that dialog is neither closed nor redrawn.
  if (field()?.dataset.draftKey === keyOf(id, peer)) {
    if (isSent) close();
    else showState();
  }
  if (!isSent) return;
  // Also reached when the dialog is long closed: the card must show the answer either way.
  dmRemindMarkReplied(id, peer);
  toast(t("已发给 {name}", { name: itemOf(id, peer)?.name || t("对方") }));
}

/**
 * Reads `close` at the moment of the call. Exposing the variable's value itself would fix the
 * function that does nothing, as `on` is built once at loading.
 */
const dmRemindClose = (): void => close();

const on = expose({ dmRemindReply, dmRemindRedraft, dmRemindSend, dmRemindClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
