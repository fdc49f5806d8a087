// The owner has proved who they are. If the Vozud lives on another device it now comes here, or the owner goes there if it
// is to stay; then the panel opens. How a move goes on, the panel itself shows.

import { PANEL_PAGE } from "../../core/address";
import { host } from "../../core/device/host";
import { fit } from "../../core/shape";
import { ask, isTimeout, Refused } from "../request";
import {
  $,
  fail,
  LIMIT_MS,
  page,
  readStanding,
  say,
  setButtons,
  showLine,
  signOut,
  UNREACHABLE,
} from "./page";
import { ACTIVATED } from "./records";

const UNLOCK_MS = 720;
const PANEL_OPENS_MS = 4000;
const CENTRE_OPENS_MS = 8000;
const CENTRE_IS_READ_MS = 600;
const NO_CENTRE_MS = 1200;

/** The page is only left when another one comes: until then it must work again at some time. */
function stayUsable(ms: number): void {
  setTimeout(() => {
    page.leaving = false;
    document.body.classList.remove("unlocked");
    setButtons();
  }, ms);
}

/** To the panel, at the address that the owner had asked for. */
export function leave(): void {
  page.leaving = true;
  // Elsewhere the daemon has shown this page in place of the one that was asked for.
  if (location.pathname === "/login.html") location.replace(PANEL_PAGE + location.hash);
  else location.reload();
  stayUsable(PANEL_OPENS_MS);
}

function unlock(): void {
  page.leaving = true;
  say("");
  document.body.classList.add("unlocked");
  setTimeout(leave, UNLOCK_MS);
}

/** What follows a sign-in, however it was done. */
export async function enter(): Promise<void> {
  page.busy = true;
  page.undone = false;
  setButtons();
  try {
    const { wantsRestore } = page;
    page.wantsRestore = false;
    if (wantsRestore && !confirm(RESTORE_QUESTION)) {
      await signOut();
      return say("");
    }
    const { status, isWhole } = (await readStanding(2 * LIMIT_MS)) ?? {};
    // The panel would open as if it had been done.
    if (wantsRestore && !isWhole) return await giveUp(UNREACHABLE);
    const isPinnedAway = status?.pinned !== undefined && !status.pinned.here;
    // The other device may be back by now, with what it hasn't uploaded.
    const isGone = status?.cloud_restore?.state === "ok";
    if (wantsRestore && isPinnedAway && isGone) return await restoreFromCloud();
    if (status) page.frozen = Boolean(status.frozen) || isPinnedAway;
    if (page.frozen) await takeOver();
    else unlock();
  } finally {
    page.busy = false;
    setButtons();
  }
}

async function giveUp(why: string): Promise<void> {
  page.undone = true;
  await signOut();
  fail(why);
}

/** Asks for a move of the Vozud. Without an answer in time it may well have begun, so that is no failure. */
async function begin(path: string, body: object, ms: number): Promise<{ reply: unknown } | null> {
  try {
    return { reply: await ask(path, { method: "POST", body, ms }) };
  } catch (failure) {
    if (isTimeout(failure)) return { reply: null };
    await giveUp(failure instanceof Refused ? failure.message : UNREACHABLE);
    return null;
  }
}

async function takeOver(): Promise<void> {
  say("正在联系上一台设备…", false);
  const begun = await begin("/api/account/activate", { via: "login" }, 3 * LIMIT_MS);
  if (!begun) return;
  const { mode, center, center_session } = fit(ACTIVATED, begun.reply);
  if (mode === "connect_center") connectToCentre(center.url, center.name, center_session);
  else unlock();
}

/** Takes the owner to the device that the Vozud stays on. */
function connectToCentre(address: string, name: string, session: string): void {
  // An address of another kind could be a script.
  const url = /^https?:\/\//i.test(address) ? address : "";
  page.leaving = true;
  try {
    if (url && host.QuazelLocal?.connectCenter) return void host.QuazelLocal.connectCenter(url, session);
  } catch {
    // Then as in a browser.
  }
  say("");
  showLine(`分身固定在「${name || "中心"}」上 · 正在连接`);
  if (url) {
    setTimeout(() => location.replace(`${url.replace(/\/+$/, "")}/`), CENTRE_IS_READ_MS);
    stayUsable(CENTRE_OPENS_MS);
  } else {
    setTimeout(() => {
      showLine("");
      unlock();
    }, NO_CENTRE_MS);
  }
}

const RESTORE_QUESTION = `从云端恢复后：分身会改到这台设备上运行，不再固定在原来的设备；原来的设备回来后要重新登录。
云端备份之后、还没传上云的改动会丢失。

确定恢复？`;

async function restoreFromCloud(): Promise<void> {
  say("正在从云端恢复…", false);
  const button = $<HTMLButtonElement>("restore");
  button.disabled = true;
  if (await begin("/api/account/cloud-restore", {}, 4 * LIMIT_MS)) unlock();
  else button.disabled = false;
}
