// The foot of a conversation with a friend: who answers them, the owner's Vozud or the owner, and what the owner writes in.
// While the Vozud answers, or before the friend has accepted, nothing can be written, and the composer says why.

import { chatDraftKey } from "../chat/composer/drafts";
import { chatEmojiBtnHTML } from "../chat/composer/emoji";
import { keptWordsBuilt, keptWordsHTML } from "../chat/composer/kept-words";
import { phoneComposerBuilt, phoneComposerHTML } from "../chat/composer/phone";
import { chatFileBtnHTML, chatImgBtnHTML, chatImgRenderTray, chatImgWire } from "../chat/composer/tray";
import { type Composer, redrawConversation, refreshConversation } from "../chat/conversation/view";
import { A2A_DIRECT_LOCK_MSG, on as contacts } from "../chat/people/contact-actions";
import { FRIEND_WAIT_MSG, on as status } from "../chat/people/peer-status";
import { attempt, lastWish } from "../core/asking";
import { type Exposed, expose, theEvent } from "../core/by-name";
import { api } from "../core/daemon";
import { theTick } from "../core/forms";
import { type IconName, icon } from "../core/icons";
import { isMobileMode } from "../core/layout";
import { html, type Markup, nothing } from "../core/markup";
import { chatAutoGrow, chatEnterSends } from "../core/typing";
import type { FriendConversation } from "./records";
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
  const open = phone
    ? phoneComposer(fingerprint, draftKey, name)
    : desktopComposer(fingerprint, draftKey, name);
  return {
    draftKey,
    input,
    form: `${fingerprint} ${name} ${shut ? shut.says : ""}`,
    ...(shut ? { markup: () => shutHTML(shut, input, fingerprint, phone), built: keptWordsBuilt } : open),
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
  const bar = html`<div class="grp-composer shut" ${waits} onclick="${hint}">${icon(sign)}<span>${says}</span>
    <textarea class="sr" id="${input}" data-peer="${fingerprint}" data-draft-key="${draftKey}" placeholder="${says}" aria-label="${says}" disabled></textarea>
    <button type="button" class="btn" disabled>发送</button>${keptWordsHTML(draftKey)}</div>`;
  return html`<div class="${phone ? "mc" : "ma-inputbar"}">${bar}</div>`;
}

type Open = Pick<Composer, "markup" | "built">;

function desktopComposer(fingerprint: string, draftKey: string, name: string): Open {
  const tray = `p:${fingerprint}`;
  return {
    markup: () => html`<div class="ma-inputbar"><div class="grp-composer" id="a2a-composer">
      <div class="cimg-tray hidden" id="cimg-tray-${tray}"></div>
      <textarea id="${DESKTOP_INPUT}" rows="1" data-peer="${fingerprint}" data-draft-key="${draftKey}" placeholder="发给 ${name}…" aria-label="发给 ${name}…"
        onkeydown="${on.a2aDirectKey(fingerprint, theEvent)}"></textarea>
      <div class="composer-bar">${chatImgBtnHTML(tray)}${chatFileBtnHTML(tray)}${chatEmojiBtnHTML(DESKTOP_INPUT)}
        <button type="button" class="btn send" onclick="${on.a2aDirectSendMsg(fingerprint)}">发送</button></div>
    </div></div>`,
    built() {
      const input = document.getElementById(DESKTOP_INPUT) as HTMLTextAreaElement;
      input.addEventListener("input", () => chatAutoGrow(input));
      chatImgWire(tray, DESKTOP_INPUT, "a2a-composer");
      chatImgRenderTray(tray);
    },
  };
}

function phoneComposer(fingerprint: string, draftKey: string, name: string): Open {
  const composer = { name: "m-direct", tray: `mp:${fingerprint}`, draftKey, placeholder: `发给 ${name}…` };
  return {
    markup: () => phoneComposerHTML({ ...composer, send: on.mDirectSendMsg(fingerprint) }),
    built: () => phoneComposerBuilt(composer),
  };
}

const a2aDirectSendMsg = (fingerprint: string): Promise<void> =>
  sendToFriend(fingerprint, DESKTOP_INPUT, `p:${fingerprint}`);

const mDirectSendMsg = (fingerprint: string): Promise<void> =>
  sendToFriend(fingerprint, PHONE_INPUT, `mp:${fingerprint}`);

function a2aDirectKey(fingerprint: string, event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  a2aDirectSendMsg(fingerprint);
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
  return html`<div class="vozud-bar"><label ${tip}><input type="checkbox" role="switch" class="sw" ${vozud_on && "checked"} onchange="${on.a2aSetVozudOn(fingerprint, theTick)}">${icon("bot")}分身参与</label><span>${says}</span>${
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
  await attempt("保存失败：{message}", () =>
    api("/api/a2a/friends/local", "POST", { fingerprint, vozud_on }),
  );
  if (!isLast()) return;
  const keptFocus = document.activeElement?.matches(SWITCH);
  await refreshConversation();
  wishes.delete(fingerprint);
  redrawConversation();
  // Whoever takes over wants to write. On the phone that would bring up the keyboard.
  const next = vozud_on || isMobileMode() ? SWITCH : `#${DESKTOP_INPUT}`;
  if (keptFocus) document.querySelector<HTMLElement>(next)?.focus();
}

/** A read may be older than what the owner has just pressed, and one that failed may have changed nothing. */
export function syncSwitch({ vozud_on }: FriendConversation, fingerprint: string): void {
  const field = document.querySelector<HTMLInputElement>(SWITCH);
  if (field) field.checked = wishes.get(fingerprint) ?? vozud_on;
}

const on = expose({ a2aDirectSendMsg, mDirectSendMsg, a2aDirectKey, a2aSetVozudOn });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
