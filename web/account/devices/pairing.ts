// Bringing the Vozud to a new device: this one shows six digits, the new one takes them, and the data moves over. The code
// belongs to the daemon, so a page that is loaded again finds it.

import { byName, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { timeOf } from "../../core/words/format";
import { account, acctExpect, acctRead } from "../early";
import { SyncProgress } from "../progress";
import type { AccountOp } from "../records";
import { closeUntouchedName, page, pairing, readAgain, redraw, runningOp } from "./state";

/** A code has been asked for and isn't there yet. */
let isAsking = false;
/** The last wish for a code came to nothing, of which the daemon knows nothing. */
let refused: AccountOp | undefined;

function shownOp(): AccountOp | undefined {
  const op = pairing();
  if (isAsking) return undefined;
  return op?.state === "running" ? op : (refused ?? op);
}

function expiresText(wire: string | undefined): string {
  const expires = timeOf(wire);
  const minutes = expires ? Math.max(0, Math.round((expires.getTime() - Date.now()) / 60_000)) : 10;
  if (minutes === 0) return "即将过期";
  return minutes >= 10 ? "10 分钟内有效" : `还剩约 ${minutes} 分钟`;
}

const waits = (text: Markup | string): Markup => html`<p><i class="turning"></i><span>${text}</span></p>`;

function stateText({ progress, detail = "" }: AccountOp): Markup {
  if (progress) return SyncProgress.stageText(progress, { side: "send" });
  if (!detail || detail.includes("等待")) return html`等待新设备输入这个码…`;
  return html`<span data-no-i18n>${detail}</span>`;
}

function codeHTML(code = ""): Markup {
  const digits = code.replace(/\D/g, "") || "······";
  return html`<p class="acct-code"><span>${digits.slice(0, 3)}</span><span>${digits.slice(3)}</span></p>`;
}

/** The area with the code, in pieces: what moves every second leaves the button alone. */
export function pairingRows(): Row[] {
  const op = shownOp();
  const buttons = (...all: Markup[]): Row => ({
    key: "buttons",
    markup: html`<div class="btns">${all}</div>`,
  });
  const close = btn("关闭", on.acctAddClose());
  switch (op?.state) {
    case undefined:
      return [{ key: "state", markup: waits("正在出配对码…") }];
    case "running":
      return [
        { key: "code", markup: codeHTML(op.code) },
        { key: "valid", markup: html`<small>${expiresText(op.expires_at)}</small>` },
        { key: "state", markup: waits(stateText(op)) },
        ...(op.progress
          ? [{ key: "progress", markup: SyncProgress.html(op.progress, { side: "send", headline: false }) }]
          : []),
        buttons(btn("取消", on.acctAddCancel())),
      ];
    case "done":
      return [
        {
          key: "state",
          markup: html`<p class="ok">${icon("check")}<span>${op.detail || "新设备已加入"}</span></p>`,
        },
        buttons(close),
      ];
    case "failed":
      return [
        {
          key: "state",
          markup: html`<p class="err">${icon("warn")}<span>${op.error || "出码失败"}</span></p>`,
        },
        buttons(btn("重新出码", on.acctAddStart()), close),
      ];
    default:
      return [];
  }
}

async function acctAddStart(): Promise<void> {
  if (runningOp() && !pairing()) return;
  page._acctAddOpen = true;
  closeUntouchedName();
  isAsking = true;
  redraw();
  // The code is what the owner wants to see, and the list above may be long.
  document.getElementById("acct-manage")?.scrollIntoView({ block: "start" });
  refused = undefined;
  const code = await deed(
    "没能出配对码",
    async (send) => fit(CODE, await send("/api/account/devices/add", "POST")),
    {
      at(error) {
        refused = { kind: "add", state: "failed", error };
        redraw();
        return document.getElementById("acct-add") !== null;
      },
      look: hasBecome(
        account._acctStatus,
        acctRead,
        (status) => pairing(status)?.state === "running" && fit(CODE, pairing(status)),
      ),
    },
  );
  isAsking = false;
  if (code)
    acctExpect({ op: { kind: "add", state: "running", started_at: new Date().toISOString(), ...code } });
  redraw();
  // From here on the heartbeat follows it, every second.
  if (code) byName.acctPollStatus?.();
}

const CODE = { code: "", expires_at: "" };

function acctAddToggle(): Promise<void> | undefined {
  if (pairing()?.state !== "running") return acctAddStart();
  page._acctAddOpen = !page._acctAddOpen;
  redraw();
  return undefined;
}

function acctAddClose(): void {
  refused = undefined;
  page._acctAddOpen = false;
  redraw();
}

async function acctAddCancel(): Promise<void> {
  const done = await deed(
    "取消失败：{message}",
    (send) => send("/api/account/devices/add/cancel", "POST", {}),
    { look: hasEnded(async () => pairing(await acctRead())?.state === "running") },
  );
  if (!done) return;
  page._acctAddOpen = false;
  acctExpect({ op: undefined });
  redraw();
  await readAgain();
}

/** The area stays open as long as there is a code, or news of the last one. */
export function followCode(): void {
  const op = shownOp();
  if (op?.state === "running") page._acctAddOpen = true;
  else if (!op && !isAsking) page._acctAddOpen = false;
}

const on = expose({ acctAddStart, acctAddToggle, acctAddClose, acctAddCancel });
export const pairingActs = on;
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
