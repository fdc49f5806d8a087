// Waiting until an account is authorised, which happens elsewhere: on a page of the provider, in two steps of it, or in
// an app that scans a code.

import { isWebAddress } from "../../core/address";
import { type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { icon } from "../../core/drawing/icons";
import { isMobileMode } from "../../core/layout";
import { html, type Markup, type Part } from "../../core/markup";
import { every } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { t } from "../../core/words/labels";
import { type Dialog, on as frame, openDialog } from "./frame";
import type { ConnectorCatalogEntry } from "./records";
import { cxRead, cxRender, cxTake } from "./state";

interface Awaited {
  /** The very connection: a further account of the same kind has an id of its own. */
  readonly id: string;
  readonly title: string;
  readonly face: Markup;
  readonly entry: Pick<ConnectorCatalogEntry, "qrcode" | "cli_device">;
  /** The page to authorise it on. */
  url: string;
  /** What the provider's app scans, and the code that it may ask for. */
  readonly qr: string;
  readonly code: string;
  step: string;
  note?: string;
  /** Begins anew after it has failed. */
  readonly again: Markup;
  readonly connected: (name: string) => void;
}

const EVERY_MS = 2000;
const PATIENCE_MS = 15 * 60_000;

/** Opens an address beside the panel. Only the Android app knows addresses of other apps. */
export function openBeside(url: string, appUrl = ""): void {
  if (host.QuazelLocal?.openUrl) host.QuazelLocal.openUrl(appUrl || url);
  else if (isWebAddress(url)) open(url, "_blank", "noopener");
}

export function cxWaitAuth(awaited: Awaited): void {
  const stop = every(EVERY_MS, look);
  const dialog = openDialog({ ended: stop });
  const until = Date.now() + PATIENCE_MS;
  drawWaiting(dialog, awaited);

  async function look(): Promise<void> {
    const data = await cxRead().catch(() => null);
    if (!dialog.isOpen()) return;
    if (data) cxTake(data);
    const connection = data?.connections.find(({ id }) => id === awaited.id);
    const { status, name, error = "", authorize_url, authorize_app_url, auth_step } = connection ?? {};
    if (status === "connected") {
      dialog.close();
      return awaited.connected(name!);
    }
    if ((data && (!connection || status === "error")) || Date.now() > until) {
      stop();
      drawFailed(dialog, awaited, error);
    } else if (status === "connecting") {
      awaited.step = "connecting";
      drawWaiting(dialog, awaited);
    } else if (status === "pending" && !awaited.qr && authorize_url && authorize_url !== awaited.url) {
      Object.assign(awaited, { url: authorize_url, step: auth_step, note: connection!.scope_note });
      // In a browser the owner opens it: a window that opens by itself would be blocked.
      if (host.QuazelLocal?.openUrl) openBeside(authorize_url, authorize_app_url);
      drawWaiting(dialog, awaited);
    }
    cxRender();
  }
}

const cancel = () => btn("取消", frame.cxClose());

const STEPS: Readonly<Record<string, string>> = {
  register: "第 1 步 · 在浏览器里创建应用",
  authorize: "第 2 步 · 确认授权",
  connecting: "已授权 · 正在连接",
};

function drawWaiting(dialog: Dialog, awaited: Awaited): void {
  const { title, face, url, qr, step, note } = awaited;
  if (qr && step !== "connecting") return drawScan(dialog, awaited);
  const connecting = step === "connecting";
  const below = !connecting && html`<p>${note || "已在浏览器打开"}</p>`;
  const link = !connecting && linkHTML(url, step === "authorize" ? "打开授权页" : "重新打开授权页");
  dialog.draw({
    title,
    face,
    body: html`<div class="cx-wait" role="status"><i class="cx-spin large"></i><b>${STEPS[step] ?? "等待授权"}</b>${below}</div>`,
    foot: html`${link}${cancel()}`,
  });
}

function drawScan(dialog: Dialog, { title, face, entry, url, qr, code }: Awaited): void {
  const { scan_label, code_label, open_label } = entry.qrcode ?? entry.cli_device ?? {};
  const opens = (isMobileMode() || entry.cli_device) && (host.QuazelLocal?.openUrl ? url : isWebAddress(url));
  dialog.draw({
    title,
    face,
    body: html`<div class="cx-wait"><img class="cx-qr" src="/api/qr.svg?text=${encodeURIComponent(qr)}" alt="授权二维码"><p>${scan_label || "扫码授权"}</p>${!!code && html`<p data-no-i18n>${t(code_label || "验证码")}：<b>${code}</b></p>`}</div>`,
    foot: html`${!!opens && btn(open_label || "打开", on.cxOpenQR(url), "main", "globe")}${cancel()}`,
  });
}

function drawFailed(dialog: Dialog, { title, face, again }: Awaited, error: string): void {
  dialog.draw({
    title,
    face,
    body: html`<div class="cx-wait failed" role="alert">${icon("warn")}<b>授权未完成</b>${!!error && html`<p data-no-i18n>${error}</p>`}</div>`,
    foot: html`${cancel()}${btn("重试", again, "main")}`,
  });
}

/** A page of the provider, opened in a tab of its own. */
export const linkHTML = (url: string, word: Part): Markup | false =>
  isWebAddress(url) && btn(word, url, "plain", "globe", html`target="_blank" rel="noopener"`);

const cxOpenQR = (url: string): void => openBeside(url);

const on = expose({ cxOpenQR });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
