// What the Vozud couldn't send to others: each message with its reason, to send again or to give up.

import { currentAddress } from "../core/address";
import { btn } from "../core/buttons";
import { type Exposed, expose, theElement } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { html, type Markup, nothing, type Part } from "../core/markup";
import { listRow } from "../core/pieces";
import { refreshPage } from "../core/redraw";
import type { Outbox } from "./records";

/** The sentence is the panel's, names and reasons aren't. */
const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;
const bold = (text: string): Markup => html`<b data-no-i18n>${text}</b>`;

export function renderStuckMailStrip({ dead, bad_cards }: Outbox): Markup {
  if (!dead.length && !bad_cards.length) return nothing;
  const head = dead.length
    ? `有 ${dead.length} 条消息发不出去（已停止重试，不会再打扰邮局）`
    : `发现 ${bad_cards.length} 条名片数据有问题`;
  const row = (name: Part, controls?: Part) => listRow({ name, controls });
  return html`<section class="trouble stuck-mail"><header><h2>⚠ <span>${head}</span></h2></header>${dead.map(
    ({ name, peer_name, to, reason, retriable }) =>
      row(
        html`<span>发给 </span>${peer_name || to ? bold(peer_name || to) : html`<b>未知收件人</b>`}<span> 的一条消息发不出去 —— </span>${own(reason)}`,
        html`${retriable && btn("重发", on.retryStuckMail(name, theElement))}${btn("删除", on.deleteStuckMail(name, theElement), "danger")}`,
      ),
  )}${bad_cards.map(({ where, group, name, fp, reason }) =>
    row(
      html`${own(where + (group && `「${group}」`))} ${bold(name || fp)}<span> 的名片有问题 —— </span>${own(reason)}`,
    ),
  )}</section>`;
}

/** Reads the message centre again while it is on screen. */
export function renderProposals(): void {
  if (currentAddress().startsWith("#/proposals")) refreshPage();
}

/** Whatever came of it, the list then shows what the daemon still has. */
async function tell(
  button: HTMLElement | undefined,
  name: string,
  action: "retry" | "delete",
  done: string,
): Promise<void> {
  button?.toggleAttribute("disabled", true);
  try {
    await api(`/api/a2a/outbox/dead/${encodeURIComponent(name)}/${action}`, "POST");
    toast(done, "success");
  } catch (failure) {
    toast(messageOf(failure), "error");
    button?.toggleAttribute("disabled", false);
  }
  renderProposals();
}

const retryStuckMail = (name: string, button?: HTMLElement): Promise<void> =>
  tell(button, name, "retry", "已放回待发队列");

async function deleteStuckMail(name: string, button?: HTMLElement): Promise<void> {
  if (confirm("确定放弃这条发不出去的消息？删了就找不回来了。")) await tell(button, name, "delete", "已删除");
}

const on = expose({ renderProposals, retryStuckMail, deleteStuckMail });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
