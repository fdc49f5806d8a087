// How a friend stands towards the owner: whether they can be reached, who answers there, and whether they still
// have the owner as a friend. Lists, heads of conversations and members of groups show it with the same marks.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { FRIENDS } from "../records";

/** Hasn't accepted yet, is offline, answers in person, or lets their Vozud answer. */
export type PeerStatus = "wait" | "off" | "human" | "vozud";

const LABELS: Readonly<Record<PeerStatus, string>> = {
  wait: "等对方同意",
  off: "离线",
  human: "在线 · 本人在回",
  vozud: "在线 · 分身接管",
};

export function peerStatusOf(online: boolean, human: boolean, pending: boolean): PeerStatus {
  if (pending) return "wait";
  if (!online) return "off";
  return human ? "human" : "vozud";
}

export const peerStatusLabel = (status: PeerStatus): string => LABELS[status];

/** The disc at the corner of an avatar: who answers there now. */
export function peerStatusBadge(status: PeerStatus, extra = ""): Markup {
  if (status === "off" || status === "wait") return nothing;
  return html`<span class="ps-badge ps-${status} ${extra}" role="img" title="${LABELS[status]}">${icon(status === "human" ? "user" : "bot")}</span>`;
}

/** Greys the avatar inside a wrapper; begins with a blank, to stand behind another class. */
export const peerStatusAvaClass = (status: PeerStatus): string => (status === "off" ? " ps-offline" : "");

export function peerStatusLine(status: PeerStatus): Markup {
  return html`<span class="ps-line ps-line-${status}"><i></i>${LABELS[status]}</span>`;
}

const readdButton = (fingerprint: string): Markup =>
  html`<button type="button" class="btn ghost small" onclick="${on.notMutualReadd(fingerprint, theElement)}">重新加好友</button>`;

/** Stands across the top of a conversation whose other side no longer receives anything. */
export function notMutualStripHTML(fingerprint: string, name: string): Markup {
  return html`<div class="nm-strip">${icon("warn")}<span>${name || "对方"}那边已不是你的好友，消息收不到</span>${readdButton(fingerprint)}</div>`;
}

/** Stands under a message that never arrived. */
export const notMutualUndelivHTML = (): Markup =>
  html`<div class="nm-undeliv">${icon("warn")}对方未收到</div>`;

/** Stands before the last message in a list. */
export const notMutualListTag = (): Markup =>
  html`<span class="nm-tag">对方已不是好友</span><span> · </span>`;

interface MaybeNotMutual {
  readonly fp: string;
  /** "group" when they never joined the group; anything else that is set when they are no friend any more. */
  readonly not_mutual?: unknown;
}

export function notMutualMemberHTML({ fp, not_mutual }: MaybeNotMutual): Markup {
  if (!not_mutual) return nothing;
  const why = not_mutual === "group" ? "没进群" : "已不是好友";
  return html`<span class="nm-tag nm-pill">${why}</span>${readdButton(fp)}`;
}

/** Asks for the friendship again. Once it is granted the marks go with the next read. */
async function notMutualReadd(fingerprint: string, button: HTMLButtonElement): Promise<void> {
  const address = `/api/a2a/friends/${encodeURIComponent(fingerprint)}/readd`;
  const isAsked = async () => {
    const { friends } = fit(FRIENDS, await api("/api/a2a/friends"));
    return friends.some((friend) => friend.fingerprint === fingerprint && friend.pending_confirm);
  };
  const asked = await deed("发送失败：{message}", (send) => send(address, "POST", {}), {
    look: hasBecome(isAsked(), isAsked, (is) => is),
  });
  if (!asked) return;
  button.disabled = true;
  button.textContent = "已发送申请";
  toast("已重新发送好友申请，对方通过后自动恢复");
}

/** Says why nothing can be sent to a friend who hasn't accepted yet. */
export const FRIEND_WAIT_MSG = "对方同意后才能发消息";

export const friendWaitPillHTML = (): Markup =>
  html`<div class="friend-wait"><span>已发送好友申请，等对方同意</span></div>`;

function friendWaitHint(): void {
  toast(FRIEND_WAIT_MSG);
}

export const on = expose({ notMutualReadd, friendWaitHint });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
