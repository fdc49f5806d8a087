// The row on the owner's page that says whether the Vozud has a contact in the owner's WeChat.

import { latest } from "../../core/asking";
import { draw, html, type Markup } from "../../core/markup";
import { statusPill } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { fit, type Shaped } from "../../core/shape";
import { fmtShortDay, timeOf } from "../../core/words/format";

/** The layout that asks: the desktop's or the phone's. */
export type Side = "pc" | "m";

/** `expired` wants a new scan; every other state of a bound contact counts as connected. */
const WEIXIN = { bound: false, state: "", account: { bound_at: "" }, last_msg_at: "" };
export type WeixinStatus = Shaped<typeof WEIXIN>;

/** As the daemon last said it, and the name that the Vozud has by now. */
export const weixin: { status?: WeixinStatus; owner: string } = { owner: "" };

export const readWeixin = async (): Promise<WeixinStatus> => {
  weixin.status = fit(WEIXIN, await api("/api/weixin"));
  return weixin.status;
};

export const isConnected = (status: WeixinStatus | undefined): status is WeixinStatus =>
  !!status?.bound && status.state !== "expired";

/** Whose WeChat it is. */
export const wxWho = (): Markup =>
  weixin.owner ? html`<span data-no-i18n>${weixin.owner}</span>的微信` : html`你的微信`;

function wxRowSub(): Markup {
  const { status } = weixin;
  if (!status) return html`<span>在微信里直接跟分身说话</span>`;
  if (!status.bound) return html`<span>在微信里直接跟分身说话 · 没绑</span>`;
  if (!isConnected(status)) return html`${statusPill("soon", "要重新扫码")} <span>登录过期了</span>`;
  const since = timeOf(status.account.bound_at);
  return html`${statusPill("fine", "已连上")} <span>${wxWho()}</span>${since && html`<span> · ${fmtShortDay(since)} 绑定</span>`}`;
}

const idOf = (side: Side) => `wx-sub-${side}`;

export const wxRowSubSpan = (side: Side): Markup => html`<span id="${idOf(side)}">${wxRowSub()}</span>`;

const ask = latest();

/** Without an answer the row keeps what it said. */
export async function wxLoadRow(side: Side): Promise<void> {
  const isLatest = ask();
  const owner = weixin.owner ? { name: weixin.owner } : api("/api/a2a/status").catch(() => null);
  const status = await readWeixin().catch(() => null);
  if (!status) return;
  weixin.owner = fit({ name: "" }, await owner).name;
  const place = document.getElementById(idOf(side));
  if (place && isLatest()) draw(place, wxRowSub());
}
