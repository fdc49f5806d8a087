// How a connection stands, and the buttons that this calls for.

import type { IconName } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { btn, type Look } from "../../core/page-parts/buttons";
import { on as dialog } from "./dialog";
import { pill, spinner } from "./look";
import type { ConnectorConn } from "./records";
import { connectors } from "./state";

export { cxLogo } from "./logo";

/** `none` isn't connected at all. */
type CxStatus = "busy" | "ok" | "exp" | "err" | "none";

const STATUS: Readonly<Record<ConnectorConn["status"], CxStatus>> = {
  connected: "ok",
  needs_auth: "exp",
  pending: "exp",
  connecting: "exp",
  error: "err",
  "": "none",
};

export const cxStatus = ({ id, status }: ConnectorConn): CxStatus =>
  connectors._cx?.busy.has(id) ? "busy" : STATUS[status];

export function cxPill(connection: ConnectorConn): Markup {
  switch (cxStatus(connection)) {
    case "busy":
      return pill("run", "连接中");
    case "ok":
      return readingPill(connection);
    case "exp":
      return pill(
        "exp",
        { pending: "待授权", connecting: "连接中" }[connection.status as string] ?? "授权过期",
      );
    case "err":
      return pill("err", "连接出错");
    case "none":
      return nothing;
  }
}

/** A new connection is read for the first time; until then nothing of it is there. */
function readingPill({ read_state, read_count, read_need }: ConnectorConn): Markup {
  if (read_state === "ready") return pill("ok", `已读到 ${read_count} 条`);
  if (read_state === "reading") return pill("run", "正在读");
  if (read_state === "need") return pill("exp", read_need || "上次没读成", { title: read_need });
  return pill("ok", "已连接");
}

/** What most probably comes next. */
export function cxMainBtn(connection: ConnectorConn): Markup {
  const { id } = connection;
  const one = (word: string, act: Markup, look: Look, sign?: IconName) => btn(word, act, look, sign);
  switch (cxStatus(connection)) {
    case "busy":
      return busyBtn;
    case "ok":
      return one("断开", dialog.cxAskDisc(id), "quiet");
    case "exp":
      return one("重新授权", dialog.cxAdd(id, true), "gold");
    case "err":
      return one("重试", dialog.cxRetry(id), "plain", "refresh");
    case "none":
      return one("添加", dialog.cxAdd(id), "plain", "plus");
  }
}

export const busyBtn = btn(spinner, html``, "plain", undefined, html`disabled aria-label="连接中"`);

/** Lets the owner sign in anew, in whatever way this account does. */
export function cxCredBtn(connection: ConnectorConn): Markup {
  const { id, auth } = connection;
  if (cxStatus(connection) === "exp") return nothing;
  const again = (word: string) => btn(word, dialog.cxAdd(id, true));
  if (auth === "token") return again("更新凭据");
  return ["oauth", "device", "qrcode", "cli-device"].includes(auth) ? again("重新授权") : nothing;
}

/** It stands among the details unless it is the main button. */
export const cxDiscBtn = (connection: ConnectorConn): Markup =>
  cxStatus(connection) === "ok" ? nothing : btn("断开", dialog.cxAskDisc(connection.id), "danger");
