// What the Vozud couldn't send to others: each message with its reason, to send again or to give up. It is read beside the
// notices, which don't wait for it.

import { latest } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { drawChanged, html, type Markup, nothing, type Part } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { listRow } from "../core/page-parts/pieces";
import { api } from "../core/requests/daemon";
import { deed, hasEnded } from "../core/requests/deed";
import { fit } from "../core/shape";
import { messageOf, toast } from "../core/toasts/toast";
import { OUTBOX, type Outbox } from "./records";

/** The sentence is the panel's, names and reasons aren't. */
const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;
const bold = (text: string): Markup => html`<b data-no-i18n>${text}</b>`;

/**
 * Dead letters take the heading whenever there are some; bad cards are counted there only when
 * they stand alone. With 2 dead letters and 3 bad cards it speaks of 2, yet five rows follow.
 */
function renderStuckMailStrip({ dead, bad_cards }: Outbox): Markup {
  if (!dead.length && !bad_cards.length) return nothing;
  const head = dead.length
    ? `有 ${dead.length} 条消息发不出去（已停止重试，不会再打扰邮局）`
    : `发现 ${bad_cards.length} 条名片数据有问题`;
  const row = (name: Part, controls?: Part) => listRow({ name, controls });
  // A recipient goes by `peer_name`, then by `to`, and with both empty by a fixed phrase that,
  // unlike a name, may be translated. Sending again is offered only for letters marked
  // `retriable`, deleting for every one.
  return html`<section class="trouble stuck-mail" data-for-good><header><h2>⚠ <span>${head}</span></h2></header>${dead.map(
    ({ name, peer_name, to, reason, retriable }) =>
      row(
        html`<span>发给 </span>${peer_name || to ? bold(peer_name || to) : html`<b>未知收件人</b>`}<span> 的一条消息发不出去 —— </span>${own(reason)}`,
        html`${retriable && btn("重发", on.retryStuckMail(name))}${btn("删除", on.deleteStuckMail(name, peer_name || to), "danger")}`,
      ),
  )}${bad_cards.map(({ where, group, name, fp, reason }) =>
    row(
      html`${own(where + (group && `「${group}」`))} ${bold(name || fp)}<span> 的名片有问题 —— </span>${own(reason)}`,
    ),
  )}</section>`;
}

const unreadHTML = (why: string): Markup =>
  html`<p class="stuck-mail-unread"><span>没能读到有没有发不出去的消息：</span>${own(why)} ${btn("重试", on.readStuckMail(), "quiet")}</p>`;

/**
 * Stays undefined until a read has succeeded, which tells "not known yet" from "nothing stuck".
 */
let outbox: Outbox | undefined;
/** Why there is none. */
let unread = "";
const ask = latest();

/**
 * Draws from what was last read and asks the daemon nothing. A known outbox wins over a failure,
 * so the failure shows only if no read has ever succeeded. Without its place on the page it does
 * nothing.
 */
export function drawStuckMail(): void {
  const place = document.getElementById("stuck-mail");
  if (place)
    drawChanged(place, outbox ? renderStuckMailStrip(outbox) : unread ? unreadHTML(unread) : nothing);
}

const readOutbox = async (): Promise<Outbox> => fit(OUTBOX, await api("/api/a2a/outbox"));

/** What is known stays after a read that failed. */
export async function readStuckMail(): Promise<void> {
  const isLatest = ask();
  // On success `outbox` is the fresh answer; on failure it is the module's own, carried over
  // beside the reason.
  const read = await readOutbox().then(
    (outbox) => ({ outbox, unread: "" }),
    (failure) => ({ outbox, unread: messageOf(failure) }),
  );
  // An answer overtaken by a later read is dropped, so it can't put back a letter that has gone
  // since.
  if (!isLatest()) return;
  ({ outbox, unread } = read);
  drawStuckMail();
}

/** Whatever came of it, the list then shows what the daemon still has. */
async function tell(name: string, action: "retry" | "delete", says: string, failed: string): Promise<void> {
  // `look` tells from the outbox itself whether the letter has left the dead ones, going by
  // `name`, the same key that the path carries.
  const done = await deed(
    failed,
    (send) => send(`/api/a2a/outbox/dead/${encodeURIComponent(name)}/${action}`, "POST"),
    { look: hasEnded(async () => (await readOutbox()).dead.some((letter) => letter.name === name)) },
  );
  if (done) toast(says, "success");
  await readStuckMail();
}

const retryStuckMail = (name: string): Promise<void> => tell(name, "retry", "已放回待发队列", "消息没重发");

/**
 * `name` picks the letter; `to` only words the question and may be empty.
 */
async function deleteStuckMail(name: string, to: string): Promise<void> {
  const whose = to ? `发给 ${to}` : "未知收件人";
  if (confirm([whose, "确定放弃这条发不出去的消息？删了就找不回来了。"].join("\n")))
    await tell(name, "delete", "已删除", "消息没删除");
}

/**
 * The functions above use `on` before this line, which works because they run only after the
 * module has loaded.
 */
const on = expose({ readStuckMail, retryStuckMail, deleteStuckMail });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
