// Messages to friends that couldn't be sent. The daemon never had them, so the panel keeps them and shows them at the
// end of the conversation until a retry succeeds or the owner deletes them. Their text survives a reload, their
// attachments don't. When the connection breaks, a message may have arrived all the same: the history tells.

import { type Exposed, expose } from "../../core/by-name";
import { api, chatSendErrorIsDefinite } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { fmtTime } from "../../core/format";
import { icon } from "../../core/icons";
import type { Row } from "../../core/keyed";
import { t } from "../../core/labels";
import { mdActivity } from "../../core/markdown";
import { html, type Markup } from "../../core/markup";
import { dict, fit, optional, type Shaped } from "../../core/shape";
import { stored } from "../../core/stored";
import { chatDraftKey } from "../composer/drafts";
import { forgetSent, type OnItsWay, setsOut } from "../composer/on-its-way";
import { chatPeerPost, randomText } from "../composer/posting";
import { chatQuoteHTML } from "../composer/quotes";
import { chatFailBusy, chatFailHTML, chatFailKind, chatFailToast, reasonOf } from "../composer/send-failures";
import type { TrayItem } from "../composer/tray";
import { redrawConversation, refreshConversation } from "../conversation/view";
import { partnerName } from "../people/session-ids";
import { bubbleRow, metaLine } from "./row";
import { hasArrived, isLeft } from "./sentences";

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
  /** From which place in the history on it may stand all the same. */
  from: optional(0),
};
type FailedSendRecord = Shaped<typeof FAILED_SEND>;

/** The attachments of each record. */
const held = new Map<string, readonly TrayItem[]>();
/** The records that are being sent again. */
const retrying = new Map<string, OnItsWay>();
/** By friend. */
const chatPeerFailAll = stored("qz.chat.peerFailed", dict([FAILED_SEND]));

const chatPeerFailList = (fingerprint: string): FailedSendRecord[] =>
  chatPeerFailAll.get()[fingerprint] ?? [];

function chatPeerFailSave(fingerprint: string, records: FailedSendRecord[]): void {
  const { [fingerprint]: _, ...others } = chatPeerFailAll.get();
  chatPeerFailAll.set(records.length > 0 ? { ...others, [fingerprint]: records } : others);
}

/** Keeps a message that failed, as far as it hasn't been sent, and shows it in its conversation. */
export async function chatPeerFailNote(
  fingerprint: string,
  body: string,
  items: readonly TrayItem[],
  failure: unknown,
  from?: number,
): Promise<void> {
  const record: FailedSendRecord = {
    id: `pf${Date.now().toString(36)}${randomText(4)}`,
    ts: new Date().toISOString(),
    body,
    names: namesOf(items),
    ...reasonFor(failure, from),
  };
  held.set(record.id, items);
  const records = [...chatPeerFailList(fingerprint), record];
  while (records.length > KEPT_PER_FRIEND) held.delete(records.shift()!.id);
  chatPeerFailSave(fingerprint, records);
  redrawConversation(true);
  if (!rowOf(record.id)) tellKept(fingerprint, failure);
  await refreshConversation();
}

const namesOf = (items: readonly TrayItem[]) => items.map(({ name }) => name || t("附件"));

/** For an owner who doesn't see the message. On another page it isn't clear either whom it was for. */
function tellKept(fingerprint: string, failure: unknown): void {
  const name = partnerName(fingerprint);
  const message = reasonOf(chatFailKind(failure)) || messageOf(failure);
  const words = isLeft(chatDraftKey("peer", fingerprint))
    ? "给「{name}」的消息发送失败：{message}，这句留在会话里了，好了点「重试」"
    : "发送失败：{message}，这句留在会话里了，好了点「重试」";
  toast(t(words, { name, message }), "error");
}

function reasonFor(failure: unknown, from?: number): Pick<FailedSendRecord, "kind" | "msg" | "from"> {
  const kind = chatFailKind(failure);
  return {
    kind,
    msg: kind === "other" ? messageOf(failure) : "",
    from: chatSendErrorIsDefinite(failure) ? undefined : from,
  };
}

const rowOf = (id: string) => document.getElementById(`pf-${id}`);

const LATEST = {
  messages: [{ id: "", ts: "", dir: "", auto: optional(false), body: "", artifact_name: optional("") }],
  offset: 0,
};
type Latest = Shaped<typeof LATEST>;

export async function latestWith(fingerprint: string): Promise<Latest> {
  return fit(LATEST, await api(`/api/a2a/conversations/${encodeURIComponent(fingerprint)}?limit=15`));
}

/** Sends a message, and says how much of it is there. What got no answer is looked for. */
export async function chatPeerSend(
  fingerprint: string,
  body: string,
  items: readonly TrayItem[],
  way: OnItsWay,
): Promise<{ sent: number; error: unknown }> {
  const { sent, error } = await chatPeerPost(fingerprint, body, items);
  const rest = { body: sent > 0 ? "" : body, names: namesOf(items.slice(sent)) };
  const look = async () =>
    way.takenAt !== undefined || holds(await latestWith(fingerprint), { ...rest, from: way.from });
  const through = sent + Number(!!error && (await hasArrived(error, look)));
  return { sent: through, error: through < Math.max(1, items.length) ? error : null };
}

/** Takes note of a read: a message that it holds didn't fail. */
export function chatPeerFailSettle(fingerprint: string, history: Pick<Latest, "offset"> & Heard): void {
  for (const record of chatPeerFailList(fingerprint)) {
    const from = retrying.get(record.id)?.from ?? record.from;
    if (!holds(history, { ...record, from })) continue;
    if (record.names.length <= 1) drop(fingerprint, record.id);
    else if (!retrying.has(record.id)) keepRest(fingerprint, record.id, 1);
  }
}

interface Heard {
  readonly messages: readonly Pick<Latest["messages"][number], "dir" | "auto" | "body" | "artifact_name">[];
}

/** Whether a conversation holds what is sent first of a message. */
function holds(
  { messages, offset }: Pick<Latest, "offset"> & Heard,
  { from = Number.POSITIVE_INFINITY, body, names }: Pick<FailedSendRecord, "from" | "body" | "names">,
): boolean {
  return messages.some(
    (m, i) =>
      offset + i >= from &&
      m.dir === "out" &&
      !m.auto &&
      m.body === body &&
      (m.artifact_name ?? "") === (names[0] ?? ""),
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
    bubble: html`<div class="${phone ? "mb-bub" : "wx-bubble"}" data-no-i18n>${chatQuoteHTML(body, mdActivity)}${files}</div>`,
    below: why,
  });
}

async function chatPeerFailRetry(fingerprint: string, id: string): Promise<void> {
  const find = () => chatPeerFailList(fingerprint).find((one) => one.id === id);
  const record = find();
  // A redraw may have brought a fresh button meanwhile.
  if (!record || retrying.has(id)) return;
  const key = chatDraftKey("peer", fingerprint);
  const way = setsOut(key, record.body, record.body);
  retrying.set(id, way);
  showRetrying(id);
  const { sent, error } = await chatPeerSend(fingerprint, record.body, held.get(id) ?? [], way);
  forgetSent(key, way);
  retrying.delete(id);
  showRetrying(id);
  // The history may have shown it before any answer came.
  if (error && find()) {
    keepRest(fingerprint, id, sent, reasonFor(error, way.from));
    if (rowOf(id)) chatFailToast(error);
    else tellKept(fingerprint, error);
  } else drop(fingerprint, id);
  // One drawing shows that it is gone here and there in the history.
  await refreshConversation();
  redrawConversation();
}

function showRetrying(id: string): void {
  const isBusy = retrying.has(id);
  chatFailBusy(rowOf(id)?.querySelector<HTMLButtonElement>(".chat-fail-retry"), isBusy);
  // It may arrive at any moment.
  rowOf(id)?.querySelector(".chat-fail-del")?.toggleAttribute("disabled", isBusy);
}

/** What went out is no longer part of the message. */
function keepRest(fingerprint: string, id: string, sent: number, why = {}): void {
  const records = chatPeerFailList(fingerprint).map((record) => {
    if (record.id !== id) return record;
    held.set(id, (held.get(id) ?? []).slice(sent));
    const { body, names } = record;
    return { ...record, body: sent > 0 ? "" : body, names: names.slice(sent), from: undefined, ...why };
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
