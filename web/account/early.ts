// The account's heartbeat. As long as the panel is open it asks how the account stands: a device that has lost the Vozud, or
// whose owner is signed out, goes back to sign-in, and whoever shows the account draws from what is known here. This is
// there from the start; the capsule that tells of a sync loads with the first one.

import { byName, type Exposed, expose } from "../core/by-name";
import { type ApiError, api } from "../core/requests/daemon";
import { isSignedOut, leaveForSignIn } from "../core/requests/signed-out";
import { fit, isRecord } from "../core/shape";
import { stored } from "../core/stored";
import { toast } from "../core/toasts/toast";
import { timeOf } from "../core/words/format";
import { joinBegun } from "./join/begun";
import { ACCOUNT_STATUS, type AccountStatus } from "./records";

export const account = {
  /** As last told; nothing before the first answer. */
  _acctStatus: undefined as AccountStatus | undefined,
};

let reads = 0;
let known = 0;

/** Reads how the account stands, for everybody. Answers may overtake each other; the latest question counts. */
export async function acctRead(): Promise<AccountStatus | undefined> {
  const turn = ++reads;
  const reply = await api("/api/account/status");
  if (turn > known) {
    known = turn;
    account._acctStatus = isRecord(reply) ? fit(ACCOUNT_STATUS, reply) : undefined;
  }
  return account._acctStatus;
}

/** Shows at once what the owner has just begun. Reads that are still out don't know of it; the next one does. */
export function acctExpect(change: Partial<AccountStatus>): void {
  if (!account._acctStatus) return;
  known = ++reads;
  account._acctStatus = { ...account._acctStatus, ...change };
}

const SWITCHES_MS = 120_000;
const MOVES_MS = 1000;
const UPLOADS_MS = 2000;

/** Whether something began so short a while ago that the daemon may still be switching over. */
export const beganJustNow = (wire: unknown): boolean =>
  Date.now() - (timeOf(wire)?.getTime() ?? 0) < SWITCHES_MS;

/** The Vozud is on its way here: the daemon goes on saying that it is elsewhere until all has come. */
const acctActivating = ({ op }: AccountStatus): boolean =>
  op?.kind === "activate" &&
  (op.state === "running" || op.state === "failed" || (op.state === "done" && beganJustNow(op.started_at)));

const acctSyncActive = ({ op, bg_sync }: AccountStatus): boolean =>
  op?.state === "running" || bg_sync?.state === "receiving" || bg_sync?.state === "applying";

const STAYS_MS = 30_000;
const LEAVES_WITHIN_MS = 1000;
let staysUntil = 0;

/** Whoever has half-typed words may stay, and is asked again once there was time to save them. */
function leave(): void {
  if (Date.now() < staysUntil) return;
  leaveForSignIn();
  // The browser's question doesn't count: nothing can be saved while it stands.
  staysUntil = Date.now() + STAYS_MS;
  setTimeout(() => toast("要重新登录才能继续，没写完的先复制到别处", "error"), LEAVES_WITHIN_MS);
}

/** The failure that the owner has closed. It stays closed until there was none for once, which the capsule has to see. */
export const dismissed = stored("qz.syncPill.dismissed", "");

/** There is something that the capsule may have to tell; from then on it hears every beat. */
let isTold = false;
const isNews = ({ op, core_incomplete, bg_sync, bg_send }: AccountStatus): boolean =>
  !!(core_incomplete || bg_sync || bg_send || (op && op.kind !== "add"));

let beatsSoon = false;

/** One beat more, besides the regular ones. */
function beatSoon(ms: number): void {
  if (beatsSoon) return;
  beatsSoon = true;
  setTimeout(() => {
    beatsSoon = false;
    acctPollStatus();
  }, ms);
}

async function acctPollStatus(): Promise<void> {
  let status: AccountStatus | undefined;
  try {
    status = await acctRead();
  } catch (failure) {
    const { status: code } = failure as ApiError;
    if (code === 401 && (await isSignedOut())) leave();
    if (code === undefined) byName.syncIndicatorOffline?.();
    return;
  }
  if (status?.role === "frozen" && !acctActivating(status)) return leave();
  byName.acctRefreshParts?.();
  isTold ||= joinBegun.get() !== "" || dismissed.get() !== "" || (!!status && isNews(status));
  if (isTold) byName.syncIndicatorTick?.(status);
  if (!status) return;
  if (acctSyncActive(status)) beatSoon(MOVES_MS);
  else if (status.vault?.uploading) beatSoon(UPLOADS_MS);
}

// Browsers keep a page as it was left, for the back button. By now it may be somebody else's.
addEventListener("pageshow", ({ persisted }) => {
  if (!persisted) return;
  document.body.remove();
  location.reload();
});

const on = expose({ acctPollStatus });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
