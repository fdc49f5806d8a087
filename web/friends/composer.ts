// The foot of a conversation with a friend: who answers them, the owner's Vozud or the owner, and what the owner writes in.
// While the Vozud answers, or before the friend has accepted, nothing can be written, and the composer says why.

import type { ComposerForm } from "../chat/composer/composer";
import { desktopComposer } from "../chat/composer/desktop";
import { inOrder } from "../chat/composer/in-order";
import { keptWordsBuilt, keptWordsHTML } from "../chat/composer/kept-words";
import { phoneComposer } from "../chat/composer/phone";
import {
  type Composer,
  redrawConversation,
  refreshConversation,
  savedInConversation,
} from "../chat/conversation/view";
import { chatSend, on as outbox } from "../chat/message/outbox";
import { A2A_DIRECT_LOCK_MSG, on as contacts } from "../chat/people/contact-actions";
import { chatDraftKey } from "../chat/people/conversations";
import { FRIEND_WAIT_MSG, on as status } from "../chat/people/peer-status";
import { type Exposed, expose, PATIENCE_MS } from "../core/by-name";
import { type IconName, icon } from "../core/drawing/icons";
import { html, type Markup, nothing } from "../core/markup";
import { theTick } from "../core/page-parts/forms";
import { deed, holds, type Send } from "../core/requests/deed";
import { dmRevertHint, dmRevertSelectHTML } from "./hand-back";
import { type FriendConversation, readConversation } from "./records";

const DESKTOP_INPUT = "a2a-direct-input";
const PHONE_INPUT = "m-direct-input";

const nameOf = ({ friend }: FriendConversation, fingerprint: string) => friend.note || fingerprint;

export function friendComposer(read: FriendConversation, fingerprint: string, phone: boolean): Composer {
  const d = wished(read, fingerprint);
  const draftKey = chatDraftKey(fingerprint);
  const input = phone ? PHONE_INPUT : DESKTOP_INPUT;
  const name = nameOf(d, fingerprint);
  const shut = shutComposer(d);
  const form = shut
    ? { markup: () => shutHTML(shut, input, fingerprint, phone), built: keptWordsBuilt }
    : openForm(fingerprint, draftKey, name, phone);
  return {
    draftKey,
    input,
    form: `${fingerprint} ${name} ${shut ? shut.says : ""}`,
    markup: form.markup,
    built() {
      document.getElementById(input)!.dataset.peer = fingerprint;
      form.built();
    },
  };
}

interface Shut {
  readonly says: string;
  readonly sign: IconName;
  /** Says so when the owner tries to write all the same. */
  readonly hint: Markup;
}

export function shutComposer({ pending_confirm, vozud_on }: FriendConversation): Shut | false {
  if (pending_confirm) return { says: FRIEND_WAIT_MSG, sign: "wait", hint: status.friendWaitHint() };
  return vozud_on && { says: A2A_DIRECT_LOCK_MSG, sign: "bot", hint: contacts.a2aDirectLockedHint() };
}

/** The line is the composer's own text: a field that can't be used would cut it. */
function shutHTML({ says, sign, hint }: Shut, input: string, fingerprint: string, phone: boolean): Markup {
  const draftKey = chatDraftKey(fingerprint);
  const waits = says === FRIEND_WAIT_MSG && html`data-friend-wait="1"`;
  const bar = html`<div class="composer shut" data-foot ${waits} onclick="${hint}">${icon(sign)}<span>${says}</span>
    <textarea class="sr" id="${input}" data-draft-key="${draftKey}" placeholder="${says}" aria-label="${says}" disabled></textarea>
    <button type="button" class="btn" disabled>发送</button>${keptWordsHTML(draftKey)}</div>`;
  return html`<div class="${phone ? "mc" : "ma-inputbar"}">${bar}</div>`;
}

function openForm(fingerprint: string, draftKey: string, name: string, phone: boolean): ComposerForm {
  const label = `发给 ${name}…`;
  if (phone) {
    return phoneComposer({
      name: "m-direct",
      tray: `mp:${fingerprint}`,
      draftKey,
      placeholder: label,
      send: outbox.chatSend(),
    });
  }
  return desktopComposer({
    name: "a2a-direct",
    id: "a2a-composer",
    tray: `p:${fingerprint}`,
    draftKey,
    label,
    send: chatSend,
    sendCall: outbox.chatSend(),
  });
}

/** Who answers, and from when on the Vozud does so again. */
export function vozudBar(d: FriendConversation, fingerprint: string, phone: boolean): Markup {
  const { pending_confirm, vozud_on, vozud_revert } = wished(d, fingerprint);
  if (pending_confirm) return nothing;
  const says = vozud_on
    ? phone
      ? "来消息自动替你回"
      : html`${nameOf(d, fingerprint)} 来消息时，我的分身自动替你回`
    : dmRevertHint(vozud_revert, phone);
  const tip = !phone && html`title="${vozud_on ? "分身正在替你接话" : "分身已不插手"}"`;
  return html`<div class="vozud-bar ${!vozud_on && "by-hand"}" data-foot><label ${tip}><input type="checkbox" role="switch" class="sw" ${vozud_on ? "checked" : "data-for-good"} onchange="${on.a2aSetVozudOn(fingerprint, theTick)}">${icon("bot")}分身参与</label><span>${says}</span>${
    !vozud_on && dmRevertSelectHTML(fingerprint, vozud_revert)
  }</div>`;
}

/** What it means that the owner writes in person. */
export function ownWordsNote(d: FriendConversation, fingerprint: string): Markup {
  if (shutComposer(wished(d, fingerprint))) return nothing;
  return html`<p class="own-words">${icon("lock")}分身不插手 —— ${nameOf(d, fingerprint)} 来的消息只提醒你，由你自己回 · 以你本人身份发送、端到端加密</p>`;
}

const SWITCH = ".vozud-bar .sw";

/** What the owner has pressed last. Reads may be older, and a save that fails changes nothing. */
const wishes = new Map<string, { readonly vozud_on: boolean }>();

const wished = (d: FriendConversation, fingerprint: string): FriendConversation => ({
  ...d,
  ...wishes.get(fingerprint),
});

async function a2aSetVozudOn(fingerprint: string, vozud_on: boolean): Promise<void> {
  const wish = { vozud_on };
  wishes.set(fingerprint, wish);
  redrawSwitch();
  const work = (send: Send) => send("/api/a2a/friends/local", "POST", { fingerprint, vozud_on });
  const saved = deed<unknown>("保存失败：{message}", work, {
    sets: `${SWITCH} ${fingerprint}`,
    look: holds(
      () => readConversation(fingerprint, "limit=1"),
      (now) => now.vozud_on === vozud_on,
    ),
  });
  // The owner writes at once, and what they send waits until the daemon knows.
  const done = await inOrder(chatDraftKey(fingerprint), () => saved, PATIENCE_MS);
  if (done !== undefined) savedInConversation<FriendConversation>(fingerprint, wish);
  if (wishes.get(fingerprint) === wish) await refreshConversation();
  if (wishes.get(fingerprint) !== wish) return;
  wishes.delete(fingerprint);
  redrawSwitch();
}

/** It is drawn anew, and whoever has pressed it by keyboard may want to press it again. */
function redrawSwitch(): void {
  const before = document.querySelector<HTMLElement>(SWITCH);
  const isFocused = before === document.activeElement;
  redrawConversation();
  if (isFocused) document.querySelector<HTMLElement>(SWITCH)?.focus();
}

const on = expose({ a2aSetVozudOn });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
