// Answers a friend who waits, without leaving the owner's own conversation: what they wrote, and a draft by the Vozud that
// the owner can change before it goes out as their own word.

import { btn } from "../../core/buttons";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { openBox } from "../../core/dialogs";
import { messageOf, toast } from "../../core/feedback";
import { fmtHM, timeOf } from "../../core/format";
import { t } from "../../core/labels";
import { isMobileMode } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { mCloseSheet, mSheet } from "../../core/phone-sheets";
import { fit } from "../../core/shape";
import { addSheet } from "../../core/sheets";
import { _dmCards, type DmRemind, dmRemindMarkReplied } from "./card";
import sheet from "./reply.css" with { type: "text" };

addSheet("friends", sheet, "reminders-sheet");

let close = (): void => {};

const itemOf = (id: string, peer: string) => _dmCards.get(id)?.items.find((item) => item.peer === peer);

const field = () => document.getElementById("dmr-text") as HTMLTextAreaElement | null;
const button = (name: string) => document.getElementById(`dmr-${name}`) as HTMLButtonElement | null;

/** What the owner has written themselves and not sent, by reminder and friend: a slip closes the dialog. */
const unsent = new Map<string, string>();
const keyOf = (id: string, peer: string) => `${id} ${peer}`;

export function dmRemindReply(id: string, peer: string): void {
  const item = itemOf(id, peer);
  if (!item) return;
  close();
  const title = t("回复 {name}", { name: item.name || t("好友") });
  const content = dialogHTML(id, item, title);
  if (isMobileMode()) {
    mSheet(html`<h2 data-no-i18n>${title}</h2>${content}`);
    close = mCloseSheet;
  } else {
    close = openBox(
      title,
      html`<div class="ui-modal-head"><span data-no-i18n>${title}</span><button type="button" class="icon-btn" aria-label="关闭" onclick="${on.dmRemindClose()}">✕</button></div><div class="ui-modal-body">${content}</div>`,
    ).close;
  }
  const text = field()!;
  text.addEventListener("input", () => unsent.set(keyOf(id, peer), text.value));
  const own = unsent.get(keyOf(id, peer));
  if (own?.trim()) write(text, own);
  else dmRemindLoadDraft(id, peer, false);
}

function write(text: HTMLTextAreaElement, words: string): void {
  text.disabled = button("redraft")!.disabled = false;
  text.placeholder = t("写下你要回的话");
  text.value = words;
  text.focus();
}

function dialogHTML(id: string, { peer, name, msgs }: DmRemind["items"][number], title: string): Markup {
  return html`<div class="dmr-reply"><h3>${t("{name} 的原话", { name: name || t("好友") })}</h3>
    <ul data-no-i18n>${msgs.map(({ at, body }) => html`<li><time>${clockOf(at)}</time><p>${body}</p></li>`)}</ul>
    <h3>分身起草的回复 <small>可以直接改，发出去就是你本人说的</small></h3>
    <textarea class="inp" id="dmr-text" rows="5" disabled data-no-i18n aria-label="${title}"></textarea>
    <p class="err" id="dmr-err" role="alert"></p>
    <div class="btns"><button type="button" class="link-btn" id="dmr-redraft" disabled onclick="${on.dmRemindRedraft(id, peer)}">重新起草</button>
      ${btn("取消", on.dmRemindClose(), "quiet")}${btn("发送", on.dmRemindSend(id, peer), "main", undefined, html`id="dmr-send"`)}</div></div>`;
}

/** Day and hour, such as "12-23 09:05". */
function clockOf(wire: string): string {
  const time = timeOf(wire);
  if (!time) return "";
  const two = (n: number) => String(n).padStart(2, "0");
  return `${two(time.getMonth() + 1)}-${two(time.getDate())} ${fmtHM(time)}`;
}

async function dmRemindLoadDraft(id: string, peer: string, fresh: boolean): Promise<void> {
  const text = field();
  if (!text) return;
  const before = text.value;
  text.value = "";
  text.placeholder = t("分身正在起草…");
  text.disabled = button("redraft")!.disabled = true;
  document.getElementById("dmr-err")!.textContent = "";
  let draft = "";
  let failure = "";
  try {
    const path = `/api/a2a/dm-remind/${encodeURIComponent(id)}/draft`;
    draft = fit({ draft: "" }, await api(path, "POST", { peer, fresh })).draft;
  } catch (error) {
    failure = messageOf(error);
  }
  // Closed meanwhile, or open for somebody else.
  if (field() !== text) return;
  if (draft) unsent.delete(keyOf(id, peer));
  // Without a new draft the owner has at least what they had.
  write(text, draft || before);
  if (failure)
    document.getElementById("dmr-err")!.textContent = t("分身没起草成（{message}），你可以自己写。", {
      message: failure,
    });
}

const dmRemindRedraft = (id: string, peer: string): Promise<void> => dmRemindLoadDraft(id, peer, true);

async function dmRemindSend(id: string, peer: string): Promise<void> {
  const text = field();
  const send = button("send");
  const body = text?.value.trim();
  if (!text || !send) return;
  if (!body) {
    toast("回复是空的", "error");
    return text.focus();
  }
  send.disabled = true;
  try {
    await api(`/api/a2a/conversations/${encodeURIComponent(peer)}/send`, "POST", { body });
  } catch (failure) {
    send.disabled = false;
    toast(t("没发出去：{message}", { message: messageOf(failure) }), "error");
    return;
  }
  unsent.delete(keyOf(id, peer));
  if (field() === text) close();
  dmRemindMarkReplied(id, peer);
  toast(t("已发给 {name}", { name: itemOf(id, peer)?.name || t("对方") }));
}

const dmRemindClose = (): void => close();

const on = expose({ dmRemindReply, dmRemindRedraft, dmRemindSend, dmRemindClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
