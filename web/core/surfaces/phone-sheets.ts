// What the phone lays over its pages: a sheet at the lower edge, one at a time, and a question that waits for an answer. Both
// carry the phone's look (the class `m`) along: a desktop page opens them too, in a window that has become narrow.

import { type Exposed, expose } from "../by-name";
import { drawChanged, element, html, Markup } from "../markup";
import { every } from "../page";
import { cross } from "../page-parts/buttons";
import { api } from "../requests/daemon";
import { outlive } from "../requests/unsaved";
import { fit } from "../shape";
import { messageOf } from "../toasts/toast";
import { fmtClock } from "../words/format";
import { closeByMask, type Layer, openLayer } from "./layers";

export interface ConfirmOptions {
  /** The answer destroys something. */
  readonly danger?: boolean;
  readonly okText?: string;
  readonly cancelText?: string;
}

/** Asks the owner. The message may be markup, for questions that carry controls. */
export function mConfirm(
  title: string,
  message: string | Markup,
  { danger, okText = "确定", cancelText = "取消" }: ConfirmOptions = {},
): Promise<boolean> {
  const body =
    message instanceof Markup ? html`<div class="m-confirm-body">${message}</div>` : html`<p>${message}</p>`;
  const mask = element(html`<div class="m m-cmask"><div class="m-confirm" aria-labelledby="m-confirm-title">
    <h2 id="m-confirm-title">${title}</h2>${body}
    <div class="btns"><button type="button" class="btn ghost no">${cancelText}</button>
    <button type="button" class="btn yes ${danger && "danger"}" data-for-good>${okText}</button></div></div></div>`);
  return new Promise((resolve) => {
    const answer = (yes: boolean) => {
      mask.remove();
      layer.close();
      resolve(yes);
    };
    const refuse = () => answer(false);
    mask.querySelector(".no")!.addEventListener("click", refuse);
    mask.querySelector(".yes")!.addEventListener("click", () => answer(true));
    closeByMask(mask, refuse);
    document.body.append(mask);
    const layer = openLayer({ element: mask.querySelector<HTMLElement>(".m-confirm")!, close: refuse });
  });
}

let _sheetLayer: Layer | undefined;

/** Opens a sheet in place of the one that is open, and returns it. */
export function mSheet(content: Markup): HTMLElement {
  // This one may come by itself, or late.
  const before = document.querySelector("#m-sheet-mask > .m-sheet");
  if (before) outlive(before);
  mCloseSheet();
  const mask = element(html`<div id="m-sheet-mask" class="m m-sheet-mask"><div class="m-sheet">
    ${cross(on.mCloseSheet(), "m-sheet-x")}${content}</div></div>`);
  const sheet = mask.querySelector<HTMLElement>(".m-sheet")!;
  const title = sheet.querySelector("h2, h3");
  if (title) {
    title.id ||= "m-sheet-title";
    sheet.setAttribute("aria-labelledby", title.id);
  }
  closeByMask(mask, mCloseSheet);
  document.body.append(mask);
  _sheetLayer = openLayer({ element: sheet, close: mCloseSheet });
  return sheet;
}

export function mCloseSheet(): void {
  document.getElementById("m-sheet-mask")?.remove();
  _sheetLayer?.close();
}

const PERF_EVERY_MS = 1500;

/** Shows what the apps page spent its loading time on, for as long as the sheet is open. */
export function mHomePerf(): void {
  const sheet = mSheet(html`<h2>🩺 首页加载诊断</h2>
    <small>每次刷新首页各步骤耗时（home 频道 · 每 1.5s 刷新）</small><div id="m-perf-log" tabindex="0">载入中…</div>`);
  const log = sheet.querySelector("#m-perf-log")!;
  const fill = async () => {
    if (drawChanged(log, await homeLog())) log.scrollTop = log.scrollHeight;
  };
  fill();
  const stop = every(PERF_EVERY_MS, () => (log.isConnected ? fill() : stop()));
}

async function homeLog(): Promise<Markup> {
  try {
    const lines = fit([{ time: "", msg: "" }], await api("/api/logs?channel=home"));
    if (lines.length === 0) return html`（暂无日志，下拉刷新一次首页再看）`;
    return html`<span data-no-i18n>${lines.map(({ time, msg }) => `${fmtClock(time)}  ${msg}`).join("\n")}</span>`;
  } catch (failure) {
    return html`${messageOf(failure)}`;
  }
}

export const on = expose({ mCloseSheet, mHomePerf });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
