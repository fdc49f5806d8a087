// What closing the desktop window does: a settings row, and the dialog to choose it in.

import { type Exposed, expose } from "../core/by-name";
import { host } from "../core/device/host";
import { html, type Markup } from "../core/markup";
import { CLOSE_ACTIONS, openCloseBox, qzCloseActionCur, qzCloseActionSync } from "./host-calls";

/** The subtitle of the row. */
export const qzCloseSubHTML = (): Markup =>
  html`<span id="me-close-sub">${CLOSE_ACTIONS[qzCloseActionCur()]}</span>`;

/**
 * Builds one radio button for each entry of CLOSE_ACTIONS, with the present choice checked.
 * Nothing is stored until the owner confirms; cancelling just closes the box. Without the desktop
 * host it does nothing.
 */
function qzCloseActionPick(): void {
  if (!host.qzDesktop) return;
  const row = ([value, label]: string[]) =>
    html`<label data-val="${value}"><input type="radio" class="radio" name="qzcd" value="${value}" ${value === qzCloseActionCur() && "checked"}>${label}</label>`;
  const card = html`<h2>关闭窗口时</h2>${Object.entries(CLOSE_ACTIONS).map(row)}
    <div class="btns"><button type="button" class="btn ghost" data-x="c">取消</button><button type="button" class="btn" data-x="ok">确定</button></div>`;
  const { box, close } = openCloseBox("pick", card);
  box.querySelector("[data-x=c]")!.addEventListener("click", close);
  box.querySelector("[data-x=ok]")!.addEventListener("click", () => {
    // Relies on one button being checked, so qzCloseActionCur has to return a key of
    // CLOSE_ACTIONS.
    const { value } = box.querySelector<HTMLInputElement>(":checked")!;
    // Stored before qzCloseActionSync runs, as that call is not given the new value. The desktop
    // host is told afterwards, for example with "setclose:" and the chosen key.
    host.__qzCloseAction = value;
    qzCloseActionSync();
    host.qzDesktop?.(`setclose:${value}`);
    close();
  });
}

export const on = expose({ qzCloseActionPick });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
