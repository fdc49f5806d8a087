// Binding the Vozud to a contact in the owner's WeChat: they scan a code, confirm on the phone, and sometimes type a
// number that the phone shows. The daemon does the rest; this follows how far the login has come.

import { latest } from "../../core/asking";
import { type Exposed, expose, theElement, theEvent } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { addSheet } from "../../core/look/sheets";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { listRow, rowList, statusDot } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { deed, hasEnded, holds, type Send } from "../../core/requests/deed";
import { fit, type Shaped } from "../../core/shape";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { closeDrawer, openDrawer } from "../../core/surfaces/drawer";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { messageOf } from "../../core/toasts/toast";
import { DAY_MS, fmtAgo, fmtDay, fmtHM, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import sheet from "./bot.css" with { type: "text" };
import { isConnected, readWeixin, type Side, type WeixinStatus, wxLoadRow, wxWho } from "./row";

addSheet("connections-bot", sheet);

/**
 * `status` is "wait", "scaned", "need_verifycode", "confirmed", "expired" or "failed"; `content` is what the code says,
 * and `retry` that the number typed last was wrong.
 */
const LOGIN = {
  status: "wait",
  content: "",
  error: "",
  retry: false,
};
type WeixinLogin = Shaped<typeof LOGIN>;
const NEW_LOGIN = fit(LOGIN, {});

const LOGIN_ADDRESS = "/api/weixin/login";

let _wxSide: Side = "pc";
/** Only the answer to the latest question counts, also after the dialog was closed and opened again. */
const ask = latest();
const box = () => document.getElementById("wx-box");

async function wxOpen(side: Side): Promise<void> {
  _wxSide = side === "m" ? "m" : "pc";
  _wxKey = "";
  wxShow();
  const isLatest = ask();
  const status = await readWeixin().catch((failure: unknown) => messageOf(failure));
  if (!isLatest() || !box()) return;
  // A new login would cut off a contact that is perhaps still bound.
  if (typeof status === "string")
    return draw(box()!, html`<p class="err">${status}</p>${btn("重试", on.wxOpen(_wxSide))}`);
  if (isConnected(status)) return draw(box()!, wxBoundHTML(status));
  draw(box()!, wxLoginHTML(NEW_LOGIN));
  await wxStart();
}

function wxShow(): void {
  const title = html`${icon("wechat")} 微信`;
  const content = html`<div id="wx-box"><p class="spin">载入中…</p></div>`;
  if (_wxSide === "m") mSheet(html`<h2>${title}</h2>${content}`);
  else openDrawer(title, "", content, undefined, "settings");
}

function wxClose(): void {
  wxStop();
  if (_wxSide === "m") mCloseSheet();
  else closeDrawer();
}

const NONE = "—";

const dateTime = (date: Date): string => `${fmtDay(date)} ${fmtHM(date)}`;

/** How long ago something was. */
export function wxAgo(wire: string, now?: number): string {
  const date = timeOf(wire);
  return date ? fmtAgo(date, { untilMs: DAY_MS, older: dateTime }, now) : NONE;
}

function wxBoundHTML({ account, last_msg_at }: WeixinStatus): Markup {
  const since = timeOf(account.bound_at);
  const rows = [
    listRow({ name: "账号", value: wxWho() }),
    listRow({ name: "绑定", value: since ? dateTime(since) : NONE }),
    listRow({ name: "最近一条", value: wxAgo(last_msg_at) }),
  ];
  return html`${rowList(rows)}<p>${statusDot("fine", "在微信里找到「澄枢」这个联系人，跟它说句话就通了")}</p>${btn("解绑", on.wxUnbind(theElement), "danger")}`;
}

const VEILS: Readonly<Record<string, Markup | undefined>> = {
  scaned: html`<b>已扫到</b><span>在手机上点确认</span>`,
  need_verifycode: html`<b>已扫到</b><span>在手机上点确认</span>`,
  expired: html`<b>二维码过期了</b>`,
};

function wxLoginHTML(login: WeixinLogin): Markup {
  const { status, content } = login;
  const veil = VEILS[status];
  const drawing =
    content && html`<img src="/api/qr.svg?text=${encodeURIComponent(content)}" alt="微信登录二维码">`;
  const code = html`<div class="wx-code">${drawing}${veil && html`<div class="wx-veil">${veil}</div>`}</div>`;
  return html`${(status !== "failed" || content) && code}<div class="wx-says" role="status">${stateHTML(login)}</div>`;
}

const again = (word: string, look?: "main") => btn(word, on.wxRefresh(), look);

function stateHTML({ status, error, retry }: WeixinLogin): Markup {
  const waits = (word: string) => statusDot("going", word);
  switch (status) {
    case "wait":
      return html`${waits("用微信扫一下")}${again("换一张")}`;
    case "scaned":
      return waits("等手机确认");
    case "need_verifycode":
      return html`${retry ? html`<p class="err">数字不对，再填一次</p>` : waits("手机上显示了一串数字就填这里")}
        <div class="wx-number"><input id="wx-number" class="inp" inputmode="numeric" autocomplete="one-time-code" maxlength="8" placeholder="····" aria-label="手机上显示的数字" onkeydown="${on.wxNumberKey(theEvent)}">${btn("确定", on.wxVerify(theElement), "main")}</div>`;
    case "expired":
      return again("换一张", "main");
    case "failed":
      return html`<p class="err">${error || "没绑上"}</p>${again("重试", "main")}`;
    default:
      return nothing;
  }
}

const readLogin = (): Promise<unknown> => api(LOGIN_ADDRESS);

/** For when the answer got lost: there is a code to scan, or the phone has it already. */
const hasBegun = holds(
  async () => fit(LOGIN, await readLogin()),
  ({ status, content }) => content !== "" && GOES_ON.includes(status),
);

async function wxStart(): Promise<void> {
  await follow(async () => {
    let error = "";
    const at = (why: string) => {
      error = why;
      return true;
    };
    const begun = await deed<unknown>("没绑上", (send) => send(LOGIN_ADDRESS, "POST"), {
      at,
      look: hasBegun,
    });
    return begun ?? { status: "failed", error };
  });
}

/** After the last answer, not on a beat. */
const WX_POLL_MS = 1500;
const GOES_ON: readonly string[] = ["wait", "scaned", "need_verifycode"];

let _wxTimer: ReturnType<typeof setTimeout> | undefined;
/** What is drawn. Polls that bring the same leave a number alone that is half typed. */
let _wxKey = "";

function wxStop(): void {
  ask();
  clearTimeout(_wxTimer);
}

/** Asks how far the login is, shows it, and asks again as long as it goes on. */
async function follow(read: () => Promise<unknown>): Promise<void> {
  wxStop();
  const isLatest = ask();
  const reply = await read().catch(() => null);
  if (!isLatest() || !box()) return;
  const login = fit(LOGIN, reply);
  if (reply && wxApply(login)) return;
  // A question that got no answer changes nothing.
  if (!reply || GOES_ON.includes(login.status))
    _wxTimer = setTimeout(() => box() && follow(readLogin), WX_POLL_MS);
}

/** Whether that was the end of it. */
function wxApply(login: WeixinLogin): boolean {
  if (login.status === "confirmed") {
    wxClose();
    wxLoadRow(_wxSide);
    return true;
  }
  const { status, content, retry, error } = login;
  const key = JSON.stringify([status, content, retry, error]);
  if (key === _wxKey) return false;
  _wxKey = key;
  draw(box()!, wxLoginHTML(login));
  if (status === "need_verifycode") numberField()!.focus();
  return false;
}

function wxRefresh(): Promise<void> {
  _wxKey = "";
  return wxStart();
}

const numberField = () => document.getElementById("wx-number") as HTMLInputElement | null;

function wxNumberKey({ key, target }: KeyboardEvent): void {
  const button = (target as Element).nextElementSibling as HTMLButtonElement;
  if (key === "Enter" && !button.disabled) wxVerify(button);
}

async function wxVerify(button: HTMLButtonElement): Promise<void> {
  const code = numberField()!.value.trim();
  if (!code) return numberField()!.focus();
  button.disabled = true;
  // That was about the number before.
  for (const wrong of box()!.querySelectorAll(".err")) wrong.remove();
  const verify = async (send: Send) => {
    await send(`${LOGIN_ADDRESS}/verify`, "POST", { code });
    return true;
  };
  const sent = await deed("数字没送到", verify, {
    at: button,
  });
  // The next answer is drawn in any case: a second wrong number looks like the first.
  if (sent) _wxKey = "";
  else button.disabled = false;
}

async function wxUnbind(button: HTMLButtonElement): Promise<void> {
  const body = html`<p>以后在微信里不能再跟分身说话。要用时重新扫码绑上。</p>`;
  if (!(await uiConfirm({ title: t("解绑微信"), body, okText: t("解绑"), danger: true }))) return;
  const done = await deed("微信没解绑", (send) => send("/api/weixin/unbind", "POST"), {
    at: button,
    look: hasEnded(async () => (await readWeixin()).bound),
  });
  if (!done) return;
  if (button.isConnected) wxClose();
  wxLoadRow(_wxSide);
}

export const on = expose({ wxOpen, wxRefresh, wxVerify, wxNumberKey, wxUnbind });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
