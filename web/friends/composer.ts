// The foot of a conversation with a friend: who answers them, the owner's Vozud or the owner, and what the owner writes in.
// While the Vozud answers, or before the friend has accepted, nothing can be written, and the composer says why.

import type { ComposerForm } from "../chat/composer/composer";
import { desktopComposer } from "../chat/composer/desktop";
import { chatDraftHeard, chatDraftKey, chatDraftPartner } from "../chat/composer/drafts";
import { keptWordsBuilt, keptWordsHTML } from "../chat/composer/kept-words";
import { phoneComposer } from "../chat/composer/phone";
import { type Composer, redrawConversation, refreshConversation } from "../chat/conversation/view";
import { aside, isLeft } from "../chat/message/sentences";
import { A2A_DIRECT_LOCK_MSG, on as contacts } from "../chat/people/contact-actions";
import { FRIEND_WAIT_MSG, on as status } from "../chat/people/peer-status";
import { lastWish } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { deed, type Send } from "../core/deed";
import { theTick } from "../core/forms";
import { type IconName, icon } from "../core/icons";
import { html, type Markup, nothing } from "../core/markup";
import { fit } from "../core/shape";
import { ownWordsIn } from "./messages";
import { FRIEND_CONVERSATION, type FriendConversation } from "./records";
import { dmRevertHint, dmRevertSelectHTML } from "./reminders/hand-back";
import { sendToFriend } from "./send";

const DESKTOP_INPUT = "a2a-direct-input";
const PHONE_INPUT = "m-direct-input";

const nameOf = ({ friend }: FriendConversation, fingerprint: string) => friend.note || fingerprint;

export function friendComposer(d: FriendConversation, fingerprint: string, phone: boolean): Composer {
  const draftKey = chatDraftKey("peer", fingerprint);
  const input = phone ? PHONE_INPUT : DESKTOP_INPUT;
  const name = nameOf(d, fingerprint);
  const shut = shutComposer(d);
  return {
    draftKey,
    input,
    form: `${fingerprint} ${name} ${shut ? shut.says : ""}`,
    ...(shut
      ? { markup: () => shutHTML(shut, input, fingerprint, phone), built: keptWordsBuilt }
      : openForm(fingerprint, draftKey, name, phone)),
  };
}

interface Shut {
  readonly says: string;
  readonly sign: IconName;
  /** Says so when the owner tries to write all the same. */
  readonly hint: Markup;
}

function shutComposer({ pending_confirm, vozud_on }: FriendConversation): Shut | false {
  if (pending_confirm) return { says: FRIEND_WAIT_MSG, sign: "wait", hint: status.friendWaitHint() };
  return vozud_on && { says: A2A_DIRECT_LOCK_MSG, sign: "bot", hint: contacts.a2aDirectLockedHint() };
}

/** The line is the composer's own text: a field that can't be used would cut it. */
function shutHTML({ says, sign, hint }: Shut, input: string, fingerprint: string, phone: boolean): Markup {
  const draftKey = chatDraftKey("peer", fingerprint);
  const waits = says === FRIEND_WAIT_MSG && html`data-friend-wait="1"`;
  const bar = html`<div class="composer shut" data-foot ${waits} onclick="${hint}">${icon(sign)}<span>${says}</span>
    <textarea class="sr" id="${input}" data-draft-key="${draftKey}" placeholder="${says}" aria-label="${says}" disabled></textarea>
    <button type="button" class="btn" disabled>发送</button>${keptWordsHTML(draftKey)}</div>`;
  return html`<div class="${phone ? "mc" : "ma-inputbar"}">${bar}</div>`;
}

function openForm(fingerprint: string, draftKey: string, name: string, phone: boolean): ComposerForm {
  const label = `发给 ${name}…`;
  if (phone) {
    const send = on.mDirectSendMsg(fingerprint);
    return phoneComposer({
      name: "m-direct",
      tray: phoneTray(fingerprint),
      draftKey,
      placeholder: label,
      send,
    });
  }
  return desktopComposer({
    name: "a2a-direct",
    tray: desktopTray(fingerprint),
    draftKey,
    label,
    send: () => a2aDirectSendMsg(fingerprint),
    sendCall: on.a2aDirectSendMsg(fingerprint),
  });
}

const desktopTray = (fingerprint: string) => `p:${fingerprint}`;
const phoneTray = (fingerprint: string) => `mp:${fingerprint}`;

const inputOf = (id: string) => document.getElementById(id) as HTMLTextAreaElement | null;

const a2aDirectSendMsg = (fingerprint: string): Promise<void> =>
  sendToFriend(fingerprint, inputOf(DESKTOP_INPUT), desktopTray(fingerprint));

const mDirectSendMsg = (fingerprint: string): Promise<void> =>
  sendToFriend(fingerprint, inputOf(PHONE_INPUT), phoneTray(fingerprint));

/** Says something in a conversation that its owner has left before it was open. False when they can't write there. */
async function a2aSayUnseen(draftKey: string, words: string): Promise<boolean> {
  const fingerprint = chatDraftPartner(draftKey);
  const reply = await api(`/api/a2a/conversations/${encodeURIComponent(fingerprint)}?limit=15`);
  const d = fit(FRIEND_CONVERSATION, reply);
  if (shutComposer(d) || !isLeft(draftKey)) return false;
  chatDraftHeard(draftKey, ownWordsIn(d));
  sendToFriend(fingerprint, aside(draftKey, words), "");
  return true;
}

/** Who answers, and from when on the Vozud does so again. */
export function vozudBar(d: FriendConversation, fingerprint: string, phone: boolean): Markup {
  const { pending_confirm, vozud_on, vozud_revert } = d;
  if (pending_confirm) return nothing;
  const says = vozud_on
    ? phone
      ? "来消息自动替你回"
      : html`${nameOf(d, fingerprint)} 来消息时，我的分身自动替你回`
    : dmRevertHint(vozud_revert, phone);
  const tip = !phone && html`title="${vozud_on ? "分身正在替你接话" : "分身已不插手"}"`;
  return html`<div class="vozud-bar" data-foot><label ${tip}><input type="checkbox" role="switch" class="sw" ${vozud_on && "checked"} onchange="${on.a2aSetVozudOn(fingerprint, theTick)}">${icon("bot")}分身参与</label><span>${says}</span>${
    !vozud_on && dmRevertSelectHTML(fingerprint, vozud_revert)
  }</div>`;
}

/** What it means that the owner writes in person. */
export function ownWordsNote(d: FriendConversation, fingerprint: string): Markup {
  if (shutComposer(d)) return nothing;
  return html`<p class="own-words">${icon("lock")}分身不插手 —— ${nameOf(d, fingerprint)} 来的消息只提醒你，由你自己回 · 以你本人身份发送、端到端加密</p>`;
}

const SWITCH = ".vozud-bar .sw";

/** Switches that are being saved. */
const wishes = new Map<string, boolean>();
const savers = new Map<string, (on: boolean) => Promise<void>>();

function a2aSetVozudOn(fingerprint: string, vozud_on: boolean): Promise<void> {
  wishes.set(fingerprint, vozud_on);
  const save =
    savers.get(fingerprint) ?? lastWish((wish: boolean, isLast) => saveVozudOn(fingerprint, wish, isLast));
  savers.set(fingerprint, save);
  return save(vozud_on);
}

async function saveVozudOn(fingerprint: string, vozud_on: boolean, isLast: () => boolean): Promise<void> {
  const work = (send: Send) => send("/api/a2a/friends/local", "POST", { fingerprint, vozud_on });
  await deed("保存失败：{message}", work, { sets: `${SWITCH} ${fingerprint}` });
  if (!isLast()) return;
  const keptFocus = document.activeElement?.matches(SWITCH);
  await refreshConversation();
  wishes.delete(fingerprint);
  redrawConversation();
  // The switch was drawn anew, and whoever has pressed it by keyboard may want to press it again.
  if (keptFocus && document.activeElement === document.body)
    document.querySelector<HTMLElement>(SWITCH)?.focus();
}

/** A read may be older than what the owner has just pressed, and one that failed may have changed nothing. */
export function syncSwitch({ vozud_on }: FriendConversation, fingerprint: string): void {
  const field = document.querySelector<HTMLInputElement>(SWITCH);
  if (field) field.checked = wishes.get(fingerprint) ?? vozud_on;
}

const on = expose({ a2aSayUnseen, a2aDirectSendMsg, mDirectSendMsg, a2aSetVozudOn });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
