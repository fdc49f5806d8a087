// Messages to friends that couldn't be sent. The daemon never had them, so the panel keeps them and shows them at the
// end of the conversation until a retry succeeds or the owner deletes them. Their text survives a reload, their
// attachments don't.

import { byName, type Exposed, expose } from "../core/by-name";
import { messageOf, toast } from "../core/feedback";
import { fmtTime } from "../core/format";
import { icon } from "../core/icons";
import type { Row } from "../core/keyed";
import { t } from "../core/labels";
import { isMobileMode } from "../core/layout";
import { mdActivity } from "../core/markdown";
import { html, type Markup } from "../core/markup";
import { chatQuoteHTML } from "../core/quotes";
import { dict, type Shaped } from "../core/shape";
import { stored } from "../core/stored";
import { chatPeerPost, randomText } from "./posting";
import { chatFailBusy, chatFailHTML, chatFailKind, chatFailToast, reasonOf } from "./send-failures";
import { chat } from "./state";
import type { TrayItem } from "./tray";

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

/** Keeps a message that failed, as far as it hasn't been sent, and shows it in its conversation. */
export async function chatPeerFailNote(
  fingerprint: string,
  body: string,
  items: readonly TrayItem[],
  failure: unknown,
): Promise<void> {
  const record: FailedSendRecord = {
    id: `pf${Date.now().toString(36)}${randomText(4)}`,
    ts: new Date().toISOString(),
    body,
    names: items.map(({ name }) => name || t("附件")),
    ...reasonFor(failure),
  };
  held.set(record.id, items);
  const records = [...chatPeerFailList(fingerprint), record];
  while (records.length > KEPT_PER_FRIEND) held.delete(records.shift()!.id);
  chatPeerFailSave(fingerprint, records);
  await redraw(fingerprint);
  if (rowOf(record.id)) return;
  const reason = reasonOf(record.kind) || messageOf(failure);
  toast(t("发送失败：{message}，这句留在会话里了，好了点「重试」", { message: reason }), "error");
}

function reasonFor(failure: unknown): Pick<FailedSendRecord, "kind" | "msg"> {
  const kind = chatFailKind(failure);
  return { kind, msg: kind === "other" ? messageOf(failure) : "" };
}

const rowOf = (id: string) => document.getElementById(`pf-${id}`);

async function redraw(fingerprint: string): Promise<void> {
  chat._mConvSig = chat._a2aConvSig = "";
  const draw = isMobileMode() ? byName.mRenderConv : byName.a2aRenderConv;
  await draw?.(fingerprint, true);
}

/** Without its attachments, which a reload loses, a message can't be sent again. */
const isWhole = ({ id, names }: FailedSendRecord) => names.length === 0 || held.has(id);

/** Changes whenever the rows do. */
export const chatPeerFailSig = (fingerprint: string): string =>
  chatPeerFailList(fingerprint)
    .map((record) => record.id + record.kind + (isWhole(record) ? "" : "x"))
    .join();

/** The friend's failed messages as rows for the end of the conversation, oldest first. */
export function chatPeerFailRows(fingerprint: string, phone: boolean, face: Markup): Row[] {
  return chatPeerFailList(fingerprint).map((record) => ({
    key: record.id,
    markup: rowHTML(fingerprint, record, phone, face),
  }));
}

function rowHTML(fingerprint: string, record: FailedSendRecord, phone: boolean, face: Markup): Markup {
  const { id, ts, body, names, kind, msg } = record;
  const [row, meta, bubble] = phone ? ["mb-row", "mb-meta", "mb-bub"] : ["wx-row", "wx-meta", "wx-bubble"];
  const del = html`<button type="button" onclick="${on.chatPeerFailDel(fingerprint, id)}">删除</button>`;
  const why = isWhole(record)
    ? chatFailHTML(kind, on.chatPeerFailRetry(fingerprint, id), msg, { busy: retrying.has(id), more: del })
    : chatFailHTML("other", null, t("附件刷新后没留住，删掉重新选"), { more: del });
  const files = names.map((name) => html`<div class="catt-line">${icon("clip")}${name}</div>`);
  return html`<div class="${row} me" id="pf-${id}">${face}<div class="msg-col"><div class="${meta}">${fmtTime(ts)}</div><div class="${bubble}">${chatQuoteHTML(body, mdActivity)}${files}</div>${why}</div></div>`;
}

async function chatPeerFailRetry(fingerprint: string, id: string): Promise<void> {
  const record = chatPeerFailList(fingerprint).find((one) => one.id === id);
  // A redraw may have brought a fresh button meanwhile.
  if (retrying.has(id)) return;
  if (record) {
    setRetrying(id, true);
    const items = held.get(id) ?? [];
    const { sent, error } = await chatPeerPost(fingerprint, record.body, items);
    setRetrying(id, false);
    if (error) {
      keepRest(fingerprint, id, sent, error);
      chatFailToast(error);
    } else drop(fingerprint, id);
  }
  await redraw(fingerprint);
}

function setRetrying(id: string, on: boolean): void {
  if (on) retrying.add(id);
  else retrying.delete(id);
  chatFailBusy(rowOf(id)?.querySelector<HTMLButtonElement>(".chat-fail-retry"), on);
}

/** After a retry that broke off, what went out is no longer part of the message. */
function keepRest(fingerprint: string, id: string, sent: number, failure: unknown): void {
  const records = chatPeerFailList(fingerprint).map((record) => {
    if (record.id !== id) return record;
    held.set(id, (held.get(id) ?? []).slice(sent));
    const { body, names } = record;
    return { ...record, body: sent > 0 ? "" : body, names: names.slice(sent), ...reasonFor(failure) };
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

function chatPeerFailDel(fingerprint: string, id: string): Promise<void> {
  drop(fingerprint, id);
  return redraw(fingerprint);
}

export const on = expose({ chatPeerFailRetry, chatPeerFailDel });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
