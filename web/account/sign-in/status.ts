// What the page knows from asking the daemon how things stand, every few seconds: whether one can sign in, as whom, and
// what has to happen first.

import { every, type Stop } from "../../core/page";
import { fmtHM, fmtMonthDay } from "../../core/words/format";
import { CALLED_OFF_TEXT, callOffLeftJoin } from "../join/left";
import { leave } from "./enter";
import { offerFinger } from "./finger";
import { $, LIMIT_MS, page, readStanding, say, setButtons, showLine, signOut } from "./page";
import type { AuthStatus } from "./records";

const EVERY_MS = 5000;
const BLOCKED_EVERY_MS = 1500;

let isPolling = false;
/** A session that is there from the start came with this page. Later ones belong to other tabs, and are theirs to end. */
let mayEndSession = true;

export async function poll(): Promise<void> {
  if (isPolling || page.busy || page.leaving) return;
  isPolling = true;
  try {
    await look();
  } finally {
    isPolling = false;
  }
}

export function startPolling(): void {
  poll();
  every(EVERY_MS, poll);
}

async function look(): Promise<void> {
  callOffLeftJoin().then(
    (outcome) => outcome === "called off" && !page.busy && say(CALLED_OFF_TEXT, false),
    () => {},
  );
  const standing = await readStanding(LIMIT_MS);
  if (page.busy || page.leaving) return;
  if (!standing) return showForm();
  const { status, isWhole } = standing;
  page.frozen = Boolean(status.frozen);
  if (status.authed && !page.frozen && !page.undone) return leave();
  // The Vozud only comes here when the owner signs in for it.
  if (status.authed && mayEndSession) await signOut();
  if (isWhole) mayEndSession = false;
  if (page.busy || page.leaving) return;
  showForm();
  showBlock(status.sync);
  showRefusal(status);
  showRestore(status.cloud_restore);
  offerFinger(status, isWhole);
  if (isWhole) showName(status.vozud_name);
  showFooter(status);
}

/** Until it is known how things stand, the form only keeps its place. */
const showForm = () => document.body.classList.remove("boot");

let quickPoll: Stop | undefined;

export function showBlock(sync: AuthStatus["sync"]): void {
  page.blocked = sync?.active === true;
  if (sync?.active) {
    const percent = sync.percent !== undefined && Math.min(100, Math.max(0, Math.round(sync.percent)));
    const text = sync.message || "正在同步数据，完成后才能登录";
    showLine(percent === false ? text : `${text} · ${percent}%`, sync.kind);
    quickPoll ??= every(BLOCKED_EVERY_MS, poll);
  } else {
    showLine("");
    quickPoll?.();
    quickPoll = undefined;
  }
  setButtons();
}

function showRefusal({ remote_login_blocked, removed, default_password }: AuthStatus): void {
  const isNews = remote_login_blocked !== page.remoteBlocked || removed !== page.removed;
  page.remoteBlocked = remote_login_blocked;
  page.removed = removed;
  $("hint").hidden =
    !window.QZ_DEFAULT_PASSWORD || !default_password || (remote_login_blocked || removed) !== "";
  if (isNews) say("");
  setButtons();
}

/** "（备份更新于 3月7日 09:05）" */
function backupTime(text: string): string {
  const at = new Date(text);
  if (Number.isNaN(at.getTime())) return "";
  return `（备份更新于 ${fmtMonthDay(at)} ${fmtHM(at)}）`;
}

function showRestore(restore: AuthStatus["cloud_restore"]): void {
  const { state = "", name = "", backup_at = "" } = restore ?? {};
  if (page.wantsRestore && state !== "ok") {
    page.wantsRestore = false;
    say("");
  }
  $("restoreBox").hidden = state === "" || state === "online";
  $("restore").hidden = state !== "ok";
  $("restore-title").textContent = `主设备「${name || "中心"}」已下线，已退出登录`;
  const says: Record<string, string> = {
    recent: "正在确认它是否真的下线…",
    nobackup: "没有云端备份，请等它上线后再登录",
    ok: `可以等它上线后再登录，或从云端恢复到这台设备${backupTime(backup_at)}`,
  };
  $("restore-text").textContent = says[state] ?? "";
}

export function wantRestore(): void {
  if (page.busy) return;
  page.wantsRestore = true;
  say("先解锁，解锁后从云端恢复", false);
  $("password").focus();
}

/** Once: later answers never touch what the owner types. */
function showName(name: string): void {
  const field = $<HTMLInputElement>("name");
  if (!field.hidden) return;
  field.hidden = false;
  if (name) {
    field.value = name;
    field.readOnly = true;
    field.tabIndex = -1;
  }
  const password = $<HTMLInputElement>("password");
  if (name || password.value) password.focus();
  else field.focus();
}

function showFooter({ version, center_here }: AuthStatus): void {
  $("version").textContent = version && `v${version}`;
  const dot = $("place");
  dot.hidden = center_here === undefined;
  dot.classList.toggle("away", center_here === false);
  dot.title = center_here ? "分身在这台设备上" : "分身在另外一台设备上";
}
