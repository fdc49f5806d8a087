// Messages to friends that couldn't be sent. The daemon never had them, so the panel keeps them and shows them at the
// end of the conversation until a retry succeeds or the owner deletes them. Their text survives a reload, their
// attachments don't. When the connection breaks, a message may have arrived all the same: the history tells.

import { type Exposed, expose } from "../../core/by-name";
import { messageOf, toast } from "../../core/feedback";
import { fmtTime } from "../../core/format";
import { icon } from "../../core/icons";
import type { Row } from "../../core/keyed";
import { t } from "../../core/labels";
import { mdActivity } from "../../core/markdown";
import { html, type Markup } from "../../core/markup";
import { chatSendErrorIsDefinite } from "../../core/sent";
import { dict, optional, type Shaped } from "../../core/shape";
import { stored } from "../../core/stored";
import { chatDraftKey } from "../composer/drafts";
import { chatPeerPost, randomText } from "../composer/posting";
import { chatQuoteHTML } from "../composer/quotes";
import { chatFailBusy, chatFailHTML, chatFailKind, chatFailToast, reasonOf } from "../composer/send-failures";
import type { TrayItem } from "../composer/tray";
import { redrawConversation, refreshConversation } from "../conversation/view";
import { partnerName } from "../people/session-ids";
import type { RecallableMessage } from "./recall";
import { bubbleRow, metaLine } from "./row";
import { isLeft } from "./sentences";

const KEPT_PER_FRIEND = 20;

const FAILED_SEND = {
  id: "",
  ts: "",
  /** What hasn't been sent of the text; "" when only attachments are left. */
  body: "",
  /** The attachments that haven't been sent. */
  names: [""],
  kind: "",
  /** What the daemon said, for a failure of no known kind. */
  msg: "",
  /** The newest message when it set out, for one that may have arrived behind it. */
  after: optional(""),
};
type FailedSendRecord = Shaped<typeof FAILED_SEND>;

/** The attachments of each record. */
const held = new Map<string, readonly TrayItem[]>();
/** The records that are being sent again. */
const retrying = new Set<string>();
/** By friend. */
const chatPeerFailAll = stored("qz.chat.peerFailed", dict([FAILED_SEND]));

const chatPeerFailList = (fingerprint: string): FailedSendRecord[] =>
  chatPeerFailAll.get()[fingerprint] ?? [];

function chatPeerFailSave(fingerprint: string, records: FailedSendRecord[]): void {
  const { [fingerprint]: _, ...others } = chatPeerFailAll.get();
  chatPeerFailAll.set(records.length > 0 ? { ...others, [fingerprint]: records } : others);
}

/** Looks into a conversation until `isThere` finds a message in it, or it can be said that it isn't there. */
type Look = (isThere: (messages: readonly HistoryMessage[]) => boolean) => Promise<boolean>;

/**
 * Keeps a message that failed, as far as it hasn't been sent, and shows it in its conversation. An owner who is elsewhere is
 * told, unless it has arrived all the same.
 */
export async function chatPeerFailNote(
  fingerprint: string,
  body: string,
  items: readonly TrayItem[],
  failure: unknown,
  after: string | undefined,
  look: Look,
): Promise<void> {
  const record: FailedSendRecord = {
    id: `pf${Date.now().toString(36)}${randomText(4)}`,
    ts: new Date().toISOString(),
    body,
    names: items.map(({ name }) => name || t("附件")),
    ...reasonFor(failure, after),
  };
  held.set(record.id, items);
  const records = [...chatPeerFailList(fingerprint), record];
  while (records.length > KEPT_PER_FRIEND) held.delete(records.shift()!.id);
  chatPeerFailSave(fingerprint, records);
  redrawConversation(true);
  const seen = rowOf(record.id) !== null;
  await refreshConversation();
  const isSettled = () => !chatPeerFailList(fingerprint).some(({ id }) => id === record.id);
  const isThere = (messages: readonly HistoryMessage[]) => {
    chatPeerFailSettle(fingerprint, messages);
    return isSettled();
  };
  if (seen || (await look(isThere)) || isSettled() || rowOf(record.id)) return;
  tellKept(fingerprint, failure);
}

/** For an owner who doesn't see the message. On another page it isn't clear either whom it was for. */
function tellKept(fingerprint: string, failure: unknown): void {
  const name = partnerName(fingerprint);
  const message = reasonOf(chatFailKind(failure)) || messageOf(failure);
  const words = isLeft(chatDraftKey("peer", fingerprint))
    ? "给「{name}」的消息发送失败：{message}，这句留在会话里了，好了点「重试」"
    : "发送失败：{message}，这句留在会话里了，好了点「重试」";
  toast(t(words, { name, message }), "error");
}

function reasonFor(failure: unknown, after?: string): Pick<FailedSendRecord, "kind" | "msg" | "after"> {
  const kind = chatFailKind(failure);
  return {
    kind,
    msg: kind === "other" ? messageOf(failure) : "",
    after: chatSendErrorIsDefinite(failure) ? undefined : after,
  };
}

const rowOf = (id: string) => document.getElementById(`pf-${id}`);

/** The newest message of each friend's conversation, as far as nothing has been sent since it was read. */
const newest = new Map<string, string>();

/** Sends a message. `after` helps to tell later whether it has arrived, should the connection break. */
export async function chatPeerSend(fingerprint: string, body: string, items: readonly TrayItem[]) {
  const after = newest.get(fingerprint);
  newest.delete(fingerprint);
  return { ...(await chatPeerPost(fingerprint, body, items)), after };
}

/** Takes note of a read: a message that it holds didn't fail. */
export function chatPeerFailSettle(fingerprint: string, messages: readonly HistoryMessage[]): void {
  newest.set(fingerprint, messages.at(-1)?.id ?? "");
  for (const record of chatPeerFailList(fingerprint)) {
    if (retrying.has(record.id) || !hasArrived(record, messages)) continue;
    if (record.names.length > 1) keepRest(fingerprint, record.id, 1);
    else drop(fingerprint, record.id);
  }
}

type HistoryMessage = RecallableMessage & { readonly artifact_name?: string };

function hasArrived({ after, body, names }: FailedSendRecord, messages: readonly HistoryMessage[]): boolean {
  const from = after === "" ? 0 : messages.findIndex(({ id }) => id === after) + 1;
  if (after === undefined || (after !== "" && from === 0)) return false;
  return messages
    .slice(from)
    .some(
      (m) => m.dir === "out" && !m.auto && m.body === body && (m.artifact_name ?? "") === (names[0] ?? ""),
    );
}

/** Without its attachments, which a reload loses, a message can't be sent again. */
const isWhole = ({ id, names }: FailedSendRecord) => names.length === 0 || held.has(id);

/** The friend's failed messages as rows for the end of the conversation, oldest first. */
export function chatPeerFailRows(fingerprint: string, phone: boolean): Row[] {
  return chatPeerFailList(fingerprint).map((record) => ({
    key: record.id,
    markup: rowHTML(fingerprint, record, phone),
  }));
}

function rowHTML(fingerprint: string, record: FailedSendRecord, phone: boolean): Markup {
  const { id, ts, body, names, kind, msg } = record;
  const busy = retrying.has(id);
  const del = html`<button type="button" class="chat-fail-del" ${busy && "disabled"} onclick="${on.chatPeerFailDel(fingerprint, id)}">删除</button>`;
  const why = isWhole(record)
    ? chatFailHTML(kind, on.chatPeerFailRetry(fingerprint, id), msg, { busy, more: del })
    : chatFailHTML("other", null, t("附件刷新后没留住，删掉重新选"), { more: del });
  const files = names.map((name) => html`<div class="catt-line">${icon("clip")}${name}</div>`);
  return bubbleRow({
    id: `pf-${id}`,
    mine: true,
    phone,
    meta: metaLine(fmtTime(ts), phone),
    bubble: html`<div class="${phone ? "mb-bub" : "wx-bubble"}">${chatQuoteHTML(body, mdActivity)}${files}</div>`,
    below: why,
  });
}

async function chatPeerFailRetry(fingerprint: string, id: string): Promise<void> {
  const record = chatPeerFailList(fingerprint).find((one) => one.id === id);
  // A redraw may have brought a fresh button meanwhile.
  if (!record || retrying.has(id)) return;
  setRetrying(id, true);
  const { sent, error, after } = await chatPeerSend(fingerprint, record.body, held.get(id) ?? []);
  setRetrying(id, false);
  if (error) {
    keepRest(fingerprint, id, sent, reasonFor(error, after));
    if (rowOf(id)) chatFailToast(error);
    else tellKept(fingerprint, error);
  } else drop(fingerprint, id);
  // One drawing shows that it is gone here and there in the history.
  await refreshConversation();
  redrawConversation();
}

function setRetrying(id: string, on: boolean): void {
  if (on) retrying.add(id);
  else retrying.delete(id);
  chatFailBusy(rowOf(id)?.querySelector<HTMLButtonElement>(".chat-fail-retry"), on);
  // It may arrive at any moment.
  rowOf(id)?.querySelector(".chat-fail-del")?.toggleAttribute("disabled", on);
}

/** What went out is no longer part of the message. */
function keepRest(fingerprint: string, id: string, sent: number, why = {}): void {
  const records = chatPeerFailList(fingerprint).map((record) => {
    if (record.id !== id) return record;
    held.set(id, (held.get(id) ?? []).slice(sent));
    const { body, names } = record;
    return { ...record, body: sent > 0 ? "" : body, names: names.slice(sent), after: undefined, ...why };
  });
  chatPeerFailSave(fingerprint, records);
}

function drop(fingerprint: string, id: string): void {
  held.delete(id);
  chatPeerFailSave(
    fingerprint,
    chatPeerFailList(fingerprint).filter((record) => record.id !== id),
  );
}

function chatPeerFailDel(fingerprint: string, id: string): void {
  drop(fingerprint, id);
  redrawConversation();
}

export const on = expose({ chatPeerFailRetry, chatPeerFailDel });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
