// The owner's devices: their list, the code that brings a new one in, and how the account stands. A new computer takes the code
// after a while; where the Vozud is, and how it moves, is place.ts.
//
// Tests play
//   code.used   the new device has taken the code now

import type { AccountDevice, AccountStatus, BgSend } from "../../web/account/records";
import { devices as cast, many, owner, withDetails } from "../cast";
import { after, ago, now, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post, refuse, remove } from "../http";
import { Job } from "../jobs";
import { vaultNow } from "./backup";
import { backgroundNow, begin, finish, here, isMoving, opNow, place } from "./place";
import { progressOf } from "./transfer";

/**
 * Role and this_device are left out because they hang on place.centre and here, which change at
 * run time; the device list works them out for each request.
 */
type Known = Omit<AccountDevice, "role" | "this_device">;

/**
 * Keyed by the cast, so a device added there without details here fails the type check.
 */
const DETAILS: Record<keyof typeof cast, Omit<Known, "id" | "name">> = {
  study: { platform: "darwin", exec_online: true, last_seen: ago({}), last_sync_at: "", last_sync_files: 0 },
  phone: {
    platform: "android",
    exec_online: true,
    last_seen: ago({ minutes: 1 }),
    last_sync_at: ago({ hours: 2 }),
    last_sync_files: 318,
  },
  tablet: {
    platform: "android",
    exec_online: false,
    last_seen: ago({ days: 12 }),
    last_sync_at: ago({ days: 12 }),
    last_sync_files: 41,
  },
};
let devices: Known[] = withDetails(cast, DETAILS);
if (many())
  for (let n = 0; n < 40; n++)
    devices.push({ ...DETAILS.tablet, id: `old${n}`, name: `借给别人用过的第 ${n + 1} 台旧笔记本电脑` });

/**
 * The centre comes first, then whatever is reachable; this device counts as a node even if its
 * exec_online is false. With the Vozud on the phone, the phone is "active", the study "node" and
 * the tablet "offline".
 */
const roleOf = ({ id, exec_online }: Known): string => {
  if (id === place.centre.id) return "active";
  return exec_online || id === here.id ? "node" : "offline";
};

// Renaming writes to here.name, so this device's name is taken from there and not from the list.
get("/api/account/devices", (): { devices: AccountDevice[] } => ({
  devices: devices.map((device) => ({
    ...device,
    ...(device.id === here.id && { name: here.name }),
    role: roleOf(device),
    this_device: device.id === here.id,
  })),
}));

remove("/api/account/devices/:id", ({ params }) => {
  // A code that waits for its device is a running operation too, so it also blocks removal.
  if (isMoving()) throw refuse(409, "有操作在进行，等它结束再移除");
  if (!devices.some(({ id }) => id === params.id)) throw refuse(404, "没有这台设备");
  if ([here.id, place.centre.id].includes(params.id)) throw refuse(400, "正在使用分身的设备不能移除");
  devices = devices.filter(({ id }) => id !== params.id);
});

post("/api/account/device", ({ body }) => {
  const name = fields(body, { name: "" }).name.trim();
  // Measured after trimming, so a name of spaces alone is refused as empty.
  if (!name || name.length > 32) throw refuse(400, "名字要 1–32 个字符");
  here.name = name;
});

post("/api/account/pin-center", ({ body }) => {
  const { on } = fields(body, { on: false });
  if (place.centre !== here) throw refuse(409, "分身不在这台设备上，去中心那台设备上改");
  place.pinned = on ? { ...here, since: stamp() } : undefined;
});

/**
 * Sets both expires_at and the length of the waiting job, so the operation fails just when the
 * code runs out.
 */
const CODE_HOLDS_MS = 10 * 60_000;
const IS_USED_AFTER_MS = 20_000;
const SENDS_MS = 30_000;
const NEW_COMPUTER = "新买的笔记本";

/** Calls off what the new device is about to do. */
let stopWaiting = () => {};
let sending: Job | undefined;

post("/api/account/devices/add", () => {
  const code = String(Math.floor(100_000 + Math.random() * 900_000));
  const expires_at = new Date(now() + CODE_HOLDS_MS).toISOString();
  // A second wish for a code takes the place of the first.
  if (opNow()?.kind === "add") finish({ state: "failed" });
  // Throws 409 while a takeover or resync runs; an earlier code was ended above, or it would block
  // this one too. With waits set, opNow reports no progress.
  begin("add", CODE_HOLDS_MS, {
    end: () => ({ state: "failed", error: "配对码过期了，重新出一个" }),
    waits: true,
    more: { code, expires_at, detail: "等待新设备输入配对码…" },
  });
  // Without this, a code asked for 15 seconds after another would count as used after 5 seconds,
  // by the older timer.
  stopWaiting();
  stopWaiting = after(IS_USED_AFTER_MS, useCode);
  return { ok: true, code, expires_at };
});

/**
 * Reached by the timer or by a test's play. The code is read before begin replaces the operation,
 * and finish must come first because begin refuses while one runs. The second "add" doesn't wait,
 * so its progress shows.
 */
function useCode(): void {
  const { code, expires_at } = opNow() ?? {};
  stopWaiting();
  finish({ state: "done" });
  begin("add", SENDS_MS, { end: welcome, more: { code, expires_at } });
}

/**
 * Runs when the pairing job ends; the detail it returns is merged into the finished operation.
 */
function welcome(): { detail: string } {
  const device = { ...DETAILS.study, platform: "windows", last_sync_at: stamp(), last_sync_files: 3120 };
  devices.push({ ...device, id: `new${devices.length}`, name: NEW_COMPUTER });
  // The data of the apps follows in the background.
  sending = new Job(SENDS_MS, () => {
    sending = undefined;
  });
  return { detail: `「${NEW_COMPUTER}」已加入` };
}
onPlay("code.used", useCode);

post("/api/account/devices/add/cancel", () => {
  stopWaiting();
  // The check on kind keeps a cancel from ending a takeover.
  if (opNow()?.kind === "add") finish({ state: "failed", error: "已取消" });
});

const sendNow = (): BgSend | undefined =>
  sending && {
    state: "sending",
    peer_name: NEW_COMPUTER,
    progress: progressOf(sending),
    started_at: new Date(sending.since).toISOString(),
    transport: "lan",
  };

/**
 * Away from the centre, a pin decides: with one this device is a "node", without one it is
 * "frozen" and the status names the active device.
 */
function roleHere(): string {
  if (place.centre === here) return "active";
  return place.pinned ? "node" : "frozen";
}

// Answers without a session while the owner has no name; identity and vault are then left out.
get("/api/account/status", (): AccountStatus => {
  const { centre, pinned, lastSync, incomplete } = place;
  return {
    role: roleHere(),
    identity: owner.name ? { name: owner.name } : undefined,
    device: here,
    active: { name: centre.name, device: centre.id, stale: false },
    frozen: roleHere() === "frozen" ? { active_name: centre.name } : undefined,
    op: opNow(),
    bg_sync: backgroundNow(),
    bg_send: sendNow(),
    last_sync: lastSync,
    core_incomplete: incomplete,
    vault: owner.name ? vaultNow() : undefined,
    pinned_center: pinned !== undefined,
    pinned_device: pinned && { ...pinned, this_device: pinned.id === here.id },
    via_center: false,
  };
});

// A timer left running would begin an "add" on the blank device.
onBlank(() => {
  stopWaiting();
  sending?.stop();
  sending = undefined;
  devices = devices.filter(({ id }) => id === here.id);
});
