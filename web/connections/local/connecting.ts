// How this device's own sources are connected: the Android app asks for permissions, says where the phone is, and lets
// the Vozud operate it. The daemon then reads, and the tab follows until the first data is there.

import { type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { answerOf, locationState } from "../../core/device/host-answers";
import { every, pageEvery, type Stop } from "../../core/page";
import { deed, hasBecome } from "../../core/requests/deed";
import { dict, fit } from "../../core/shape";
import { messageOf, toast } from "../../core/toasts/toast";
import { MINUTE_MS } from "../../core/words/format";
import { t } from "../../core/words/labels";
import type { SourceCard } from "../accounts/records";
import { connectors, cxLoad, cxPhone, cxRead, cxRender, cxTake } from "../accounts/state";

const app = () => host.QuazelLocal;

/** `run`: a dialog of the system, or the connection, is under way. `wait`: granted, and the daemon begins to read. */
type Mark = "run" | "deny" | "wait";
const marks = new Map<string, Mark>();
export const markOf = (card: SourceCard): Mark | undefined => marks.get(card.id);

function mark(id: string, now?: Mark): void {
  if (now) marks.set(id, now);
  else marks.delete(id);
  cxRender();
}

const cxFilesCard = ({ id, collector }: SourceCard): boolean =>
  id === "android-files" || id === "pc-files" || collector === "filesystem";

/** Whether a card of this device counts as connected. */
export function cxPhGot(card: SourceCard): boolean {
  const { state, action, app_state } = card;
  if (action) return state !== "unconnected";
  if (app_state) return locationState().granted;
  if (state === "need") return markOf(card) === "wait" || (markOf(card) !== "deny" && cxFilesCard(card));
  return state !== "unconnected" || markOf(card) === "wait";
}

/** Whether a card of another device does. */
export const cxRemoteGot = ({ state }: SourceCard): boolean => state !== "unconnected";

/** Whether Android's permissions decide about it. */
const needsPermission = ({ app_state, action }: SourceCard): boolean => !app_state && action !== "adb";

function cxPhConnect(id: string): void {
  const card = cxPhone().find((one) => one.id === id);
  if (!card || !app()?.requestPermissions) return;
  mark(id, "run");
  try {
    if (card.app_state) app()!.setLocationAllowed!(true);
    else app()!.requestPermissions!(JSON.stringify(card.permissions));
  } catch {
    if (card.app_state) mark(id, "deny");
    else cxPhPerm({});
  }
}

/** Android has one answer for whatever was asked, so it holds for every card that waits for one. */
async function cxPhPerm(result: unknown): Promise<void> {
  if (!connectors._cx) return;
  const granted = fit(dict(false), result);
  const asked = cxPhone().filter((card) => markOf(card) === "run" && needsPermission(card));
  const arming = asked.map((card) => {
    const { id, permissions } = card;
    const all = permissions.length > 0 && permissions.every((name) => granted[name]);
    marks.set(id, all ? "wait" : "deny");
    return all && cxFilesCard(card) && cxPhArmFiles(card);
  });
  cxRender();
  await Promise.all(arming);
  try {
    app()?.ingestNow?.();
  } catch {
    // The app sends by itself in a while.
  }
  cxPhStartPoll();
}

async function cxPhArmFiles({ collector, roots }: SourceCard): Promise<void> {
  const folders = { collector: collector || "android-files", extra_roots: roots };
  await deed("要读的文件夹没登记上", (send) => send("/api/onboarding/source-folders", "POST", folders));
}

/** The owner may have granted in the system's settings what they refused in its dialog. */
function lookAgain(): void {
  if (document.hidden || !connectors._cx || !app()?.permissionState) return;
  const refused = cxPhone().filter(
    (card) =>
      needsPermission(card) &&
      card.permissions.length > 0 &&
      !cxPhGot(card) &&
      ["run", "deny"].includes(markOf(card) ?? ""),
  );
  if (refused.length === 0) return;
  const names = [...new Set(refused.flatMap(({ permissions }) => permissions))];
  const granted = answerOf(dict(false), () => app()!.permissionState!(JSON.stringify(names)));
  const now = refused.filter(({ permissions }) => permissions.every((name) => granted?.[name]));
  for (const { id } of now) marks.set(id, "run");
  if (now.length > 0) cxPhPerm(granted);
}
document.addEventListener("visibilitychange", lookAgain);

addEventListener("qz-location-state", () => {
  for (const { id, app_state } of cxPhone()) if (app_state && marks.get(id) === "run") marks.delete(id);
  cxRender();
});

const FIRST_DATA_EVERY_MS = 2000;
let stopPoll: Stop | undefined;

/** Follows the cards until their first data is there, at most for so long; on whichever page the owner is meanwhile. */
function cxPhStartPoll(ms = 1.5 * MINUTE_MS): void {
  if (stopPoll) return;
  const until = Date.now() + ms;
  const stop = every(FIRST_DATA_EVERY_MS, async () => {
    await cxLoad();
    const cards = cxPhone().filter(({ app_state }) => !app_state);
    const moved = cards.filter(({ state, action }) =>
      action === "adb" ? state === "ready" : state !== "unconnected",
    );
    let changed = false;
    for (const { id } of moved) if (marks.get(id) === "wait") changed = marks.delete(id);
    if (changed) cxRender();
    const pending = cards.some((card) => card.state === "reading" || markOf(card) === "wait");
    if (pending && Date.now() < until) return;
    stop();
    stopPoll = undefined;
  });
  stopPoll = stop;
}

const A11Y = { enabled: false, sdk: 0 };
/** From here on Android first wants to be told that the app may have restricted settings. */
const RESTRICTS_SINCE = 33;
let _cxA11yRestrictedTried = false;

/** The Vozud operates the phone through the system's accessibility service, else through its debugging interface. */
async function cxAdbConnect(id: string): Promise<void> {
  if (!app()?.openA11ySettings || !app()?.a11yState) return cxAdbPair(id);
  const { enabled, sdk } = answerOf(A11Y, () => app()!.a11yState!()) ?? A11Y;
  // Whoever has been there once needs the service's own page next.
  _cxA11yRestrictedTried = !enabled && sdk >= RESTRICTS_SINCE && !_cxA11yRestrictedTried;
  try {
    app()!.openA11ySettings!(_cxA11yRestrictedTried);
  } catch (failure) {
    return toast(t("打不开系统设置：{message}", { message: messageOf(failure) }), "error");
  }
  mark(id, "wait");
  cxPhStartPoll(2 * MINUTE_MS);
}

addEventListener("qz-a11y-state", () => {
  if (!document.hidden) cxLoad();
});

async function cxAdbPair(id: string): Promise<void> {
  try {
    app()!.startAdbPairing!();
  } catch {
    return cxAdbGo(id);
  }
  mark(id, "wait");
  cxPhStartPoll(5 * MINUTE_MS);
}

async function cxAdbGo(id: string): Promise<void> {
  mark(id, "run");
  const begun = await deed("手机没连上", (send) => send("/api/phone/connect", "POST", { addr: "" }), {
    look: hasBecome(
      cxPhone(),
      async () => {
        cxTake(await cxRead());
        return cxPhone();
      },
      (cards) => cards.some((card) => card.id === id && card.state !== "unconnected"),
    ),
  });
  if (!begun) return mark(id);
  mark(id, "wait");
  await cxLoad();
  cxPhStartPoll(5 * MINUTE_MS);
}

const WATCH_EVERY_MS = 8000;
/** How those cards stand that change without the owner: the one for operating the phone, and one with an import. */
const whatMoves = (): string =>
  JSON.stringify(
    cxPhone()
      .filter(({ action, import_job }) => action === "adb" || import_job?.state === "running")
      .map(({ id, state, need, target, import_job }) => [id, state, need, target, import_job]),
  );

let stopWatch: Stop = () => {};

/** Looks after them while the tab shows: a phone's debugging interface comes and goes with its network. */
export function cxAdbWatchStart(): void {
  stopWatch();
  stopWatch = pageEvery(WATCH_EVERY_MS, async () => {
    const tab = connectors._cx;
    if (!tab?.root.isConnected) return stopWatch();
    const before = whatMoves();
    const types = tab.root.contains(document.activeElement) && document.activeElement!.matches("input");
    if (before === "[]" || document.hidden || types || document.querySelector('[aria-modal="true"]')) return;
    const data = await cxRead().catch(() => null);
    if (!data || connectors._cx !== tab) return;
    cxTake(data);
    if (whatMoves() !== before) cxRender();
  });
}

const OPEN_BY_HAND = "打不开系统设置，请手动到 隐私与安全性 → 完全磁盘访问 里打开 Quazel";

/** On the computer that the panel runs on, which is where the owner sits. */
async function cxOpenSettings(pane: string): Promise<void> {
  const opened = await deed(OPEN_BY_HAND, (send) => send("/api/system/open-settings", "POST", { pane }));
  if (opened) toast("已打开系统设置：把 Quazel 打开后回来点「重试」");
}

export const on = expose({ cxPhConnect, cxAdbConnect, cxAdbPair, cxOpenSettings, __qzPermResult: cxPhPerm });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
