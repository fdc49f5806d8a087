// What the programs that carry the panel ask of it before the settings have loaded: what to do when the desktop window
// is closed, and which version the phone's app has.

import { type Exposed, expose } from "../core/by-name";
import { type AndroidApp, host } from "../core/device/host";
import { icon } from "../core/drawing/icons";
import { addSheet } from "../core/look/sheets";
import { html, type Markup } from "../core/markup";
import { fit, oneOf } from "../core/shape";
import { openBox } from "../core/surfaces/dialogs";
import sheet from "./close-window.css" with { type: "text" };

export const CLOSE_ACTIONS = { ask: "每次询问", minimize: "最小化到托盘", quit: "退出澄枢" };

/** What the shell does when the window is closed; it keeps that itself and tells the page. */
export const qzCloseActionCur = () => fit(oneOf("ask", "minimize", "quit"), host.__qzCloseAction);

/** Writes it into its settings row. */
export function qzCloseActionSync(): void {
  const row = document.getElementById("me-close-sub");
  if (row) row.textContent = CLOSE_ACTIONS[qzCloseActionCur()];
}

/** Asks, when the owner closes the window, whether to quit. The shell waits for one of the answers. */
function qzCloseAsk(): void {
  if (!host.qzDesktop || document.querySelector("[data-kind=ask]")) return;
  const { minimize, quit } = CLOSE_ACTIONS;
  const card = html`<img src="${host.__qzLogo || "/logo.png"}" alt="澄枢" width="56" height="56"><h2>关闭澄枢窗口</h2>
    <button type="button" class="btn" data-act="minimize">${icon("minus")}${minimize}</button>
    <button type="button" class="btn ghost" data-act="quit">${quit}</button>
    <label><input type="checkbox" id="qzcd-remember">记住我的选择，不再提示</label>`;
  const { box, close } = openCloseBox("ask", card, () => host.qzDesktop?.("close:cancel"));
  for (const button of box.querySelectorAll<HTMLElement>("[data-act]"))
    button.addEventListener("click", () => {
      const remember = box.querySelector<HTMLInputElement>("#qzcd-remember")!.checked;
      close();
      host.qzDesktop?.(`close:${button.dataset.act}${remember ? ":remember" : ""}`);
    });
}

/** Asks what to do when the window is closed: now, or to pick an answer for good. */
export function openCloseBox(kind: "ask" | "pick", card: Markup, dismissed?: () => void) {
  addSheet("qzcd", sheet, "qzcd-style");
  const name = kind === "ask" ? "关闭澄枢窗口" : "关闭窗口时";
  return openBox(name, card, { look: "qzcd-card", marks: html`data-kind="${kind}"`, dismissed });
}

/** The app, when it runs the panel on the phone while another device answers: version and updates are its own then. */
export function updLocalApp(): AndroidApp | null {
  const app = host.QuazelLocal;
  return host.QZ_API_BASE && app?.appVersion ? app : null;
}

export function updLocalAppVersion(): string {
  try {
    return updLocalApp()?.appVersion?.() || "";
  } catch {
    return "";
  }
}

const on = expose({ qzCloseAsk, qzCloseActionSync, updLocalAppVersion });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
