// The capsule at the head of every page, the one place that speaks of data moving between the owner's devices: one sentence,
// another try when it has failed, and a popover with the details. It draws from what the heartbeat has learnt.

import { byName, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { isMobileMode } from "../../core/layout";
import { addSheet } from "../../core/look/sheets";
import { drawChanged, element, html } from "../../core/markup";
import { every, type Stop } from "../../core/page";
import { btn, iconBtn } from "../../core/page-parts/buttons";
import { deed, hasEnded } from "../../core/requests/deed";
import { holdStill } from "../../core/scrolling/hold-still";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { account, acctExpect, acctRead, dismissed } from "../early";
import { partsHTML } from "../progress";
import sheet from "./capsule.css" with { type: "text" };
import { detailsOf, elapsedText } from "./details";
import { feedSpeed } from "./speed";
import { peerOf, type SyncPillState, syncIndicatorState } from "./state";

/**
 * Written by followTransfer in beats.ts while a transfer runs. The value stays after the transfer
 * has ended, so the background sync that follows can count its time from the takeover; until then
 * it is empty and the sync's own start is used.
 */
export const capsule = {
  /** When the takeover began that this page has seen. */
  tookOverAt: "",
};

/**
 * True from the press until the request has settled. It lives outside the markup because each
 * redraw builds the button anew, and a second press must find it disabled.
 */
let isRetrying = false;

type Failure = Extract<SyncPillState, { kind: "failed" }>;

/**
 * Names a failure so that it can be recognised when the next heartbeat tells of it again: via "bg"
 * with err "timeout" gives "bg|timeout". Errors that differ only after their first 300 characters
 * count as the same. Hiding and dismissing must both use this form.
 */
const signatureOf = ({ via, err }: Failure): string => `${via}|${err.slice(0, 300)}`;

function shown(): SyncPillState | undefined {
  const state = syncIndicatorState(account._acctStatus);
  if (state?.kind === "failed") return signatureOf(state) === dismissed.get() ? undefined : state;
  // The account is known and tells of no failure, so the dismissal is forgotten, and the same
  // failure shows again if it returns. Without a status nothing is known, and the dismissal stays.
  if (account._acctStatus && dismissed.get()) dismissed.clear();
  return state;
}

/** Where the capsule stands: over the desktop's pages, in a row of its own below the phone's top bar. */
function hostOf(): Element | null {
  const row = document.getElementById("sync-row");
  const frame = isMobileMode() ? document.querySelector(".m-app") : null;
  // On the desktop the frame is null, which no row in the document has as its parent. A row left
  // over from the phone's layout therefore goes on to be removed, along with the capsule in it.
  if (row && row.parentElement === frame) return row;
  row?.remove();
  if (!isMobileMode()) return document.body;
  if (!frame) return null;
  const fresh = element(html`<div id="sync-row" class="sync-row"></div>`);
  const top = frame.querySelector(":scope > .m-top");
  if (top) top.after(fresh);
  else frame.prepend(fresh);
  return fresh;
}

/**
 * Keeps the element as long as its host is the same, so that drawRows can work on the rows already
 * there. After a change of layout the old one goes first, which keeps the id unique.
 */
function pillIn(host: Element): HTMLElement {
  const old = document.getElementById("sync-pill");
  if (old?.parentElement === host) return old;
  old?.remove();
  const pill = element(html`<section id="sync-pill" aria-label="数据同步"></section>`);
  // Before the page, which makes room for it.
  host.prepend(pill);
  return pill;
}

function rowsOf({ kind, text, pct, ...state }: SyncPillState): Row[] {
  // Compared with undefined, not tested for truth, so that a transfer at 0 still shows "0%"; 41.6
  // becomes "42%".
  const percent = pct !== undefined && `${Math.round(pct)}%`;
  const isFailure = kind === "failed";
  const rows: Row[] = [
    { key: "sign", markup: isFailure ? icon("warn") : html`<i class="turning"></i>` },
    { key: "text", markup: html`<span>${partsHTML([text, percent])}</span>` },
  ];
  if (isFailure) {
    // Taking kind out of the state has cut its tie to via for the type checker, so this cast holds
    // only inside the isFailure branch.
    const again = (state as Failure).via === "core" ? "重新拉取最新数据" : "重试";
    const word = isRetrying ? "请求中…" : again;
    const markup = btn(word, on.syncIndicatorRetry(), "quiet", undefined, isRetrying && "disabled");
    rows.push({ key: "retry", markup });
  }
  const more = html`aria-expanded="${String(details !== undefined)}"`;
  const word = details ? "收起" : "查看详情";
  rows.push({ key: "details", markup: btn(word, on.syncIndicatorToggle(), "quiet", undefined, more) });
  if (isFailure) {
    const markup = html`<button type="button" class="icon-btn" aria-label="关闭" title="关闭（同样的问题不再提示）" onclick="${on.syncIndicatorDismiss()}">${icon("x")}</button>`;
    rows.push({ key: "close", markup });
  }
  return rows;
}

/** Draws the capsule from what is known; it asks nobody. */
export function syncIndicatorRender(): void {
  const state = shown();
  // Only a capsule that comes or goes is drawn inside holdStill; a change within a standing
  // capsule is drawn directly.
  const isNews = !!state !== !!document.getElementById("sync-pill");
  if (isNews) holdStill(() => draw(state));
  else draw(state);
}

function draw(state?: SyncPillState): void {
  const host = state ? hostOf() : null;
  // No state, or no place to stand, takes the capsule, its row and the popover away together,
  // since the popover is placed by the capsule.
  if (!state || !host) {
    document.getElementById("sync-pill")?.remove();
    document.getElementById("sync-row")?.remove();
    return closeDetails();
  }
  addSheet("sync-capsule", sheet);
  const pill = pillIn(host);
  pill.className = `sync-pill ${state.kind} ${isMobileMode() ? "m" : ""}`;
  drawRows(pill, rowsOf(state), keepFocus);
  // Last, because drawDetails measures the capsule, which must already be in the document with its
  // new content.
  if (details) drawDetails(details, state);
}

const POLL_MS = 2000;
const GAP = 6;
const EDGE = 8;

interface OpenDetails {
  readonly element: HTMLElement;
  readonly layer: Layer;
  readonly stop: Stop;
  since?: string;
}
/**
 * Undefined means closed; there is no other flag. Timers and clicks check it before they touch the
 * popover.
 */
let details: OpenDetails | undefined;

/**
 * Builds an empty shell. Title, text and position come from the render that syncIndicatorToggle
 * does right afterwards, so whoever opens it must render too.
 */
function openDetails(): void {
  const popover = element(
    html`<section id="sync-detail" aria-label="同步详情"><header><h2></h2>${iconBtn("x", "收起", on.syncIndicatorToggle())}</header><div></div><p id="sync-timer"></p></section>`,
  );
  document.body.append(popover);
  const clock = every(1000, tellTime);
  const poll = every(POLL_MS, readMoving);
  details = {
    element: popover,
    layer: openLayer({ element: popover, modal: false, close: syncIndicatorToggle }),
    stop() {
      clock();
      poll();
    },
  };
}

/**
 * Does nothing when the popover is closed, so draw may call it on each render without a state.
 * Stopping both timers here keeps them from running on for a popover that is gone.
 */
function closeDetails(): void {
  details?.stop();
  details?.element.remove();
  details?.layer.close();
  details = undefined;
}

function drawDetails(open: OpenDetails, state: SyncPillState): void {
  const { element: popover } = open;
  const peer = account._acctStatus ? peerOf(account._acctStatus) : "";
  const { title, body, since } = detailsOf(state, peer, capsule.tookOverAt);
  popover.className = `sync-detail ${state.kind} ${isMobileMode() ? "m" : ""}`;
  drawChanged(popover.querySelector("h2")!, html`${title}`);
  drawChanged(popover.querySelector(":scope > div")!, html`${body}`);
  // Set before tellTime, which reads it through details; otherwise the clock would show the old
  // start until the next second.
  open.since = since;
  tellTime();
  const pill = document.getElementById("sync-pill")!.getBoundingClientRect();
  popover.style.top = `${Math.round(pill.bottom + GAP)}px`;
  // With a window 1200 wide and the capsule ending at 1100, the popover stands 100px from the
  // right; ending at 1196 would give 4, so EDGE makes it 8. On the phone the inline value is
  // emptied and the stylesheet decides.
  popover.style.right = isMobileMode() ? "" : `${Math.max(EDGE, Math.round(innerWidth - pill.right))}px`;
}

function tellTime(): void {
  const line = details?.element.querySelector("#sync-timer");
  const text = elapsedText(details?.since);
  if (line && line.textContent !== text) line.textContent = text;
}

/** Whoever looks at a transfer sees it move. */
async function readMoving(): Promise<void> {
  const kind = syncIndicatorState(account._acctStatus)?.kind;
  // Only a running takeover, background sync or sending is worth reading again every two seconds;
  // a failure or a restart is left to the heartbeat.
  if (kind === undefined || kind === "failed" || kind === "restart") return;
  const status = await acctRead().catch(() => undefined);
  if (!status) return;
  feedSpeed(status);
  const state = shown();
  // Looked at again after the wait, as the popover may have been closed or the transfer may have
  // ended meanwhile.
  if (state && details) drawDetails(details, state);
}

/**
 * Flips first and renders second: the render fills a new popover and changes the word on the
 * button. If there is nothing to tell any more, it closes the popover again.
 */
function syncIndicatorToggle(): void {
  if (details) closeDetails();
  else openDetails();
  syncIndicatorRender();
}

document.addEventListener("click", ({ target }) => {
  // A press on the capsule can redraw it before the click arrives here. The pressed element is
  // then out of the document, closest would not find the capsule, and the popover would close as
  // if the click had been outside.
  if (!details || !(target instanceof Element) || !target.isConnected) return;
  if (!target.closest("#sync-detail, #sync-pill")) syncIndicatorToggle();
});
addEventListener("resize", () => {
  if (document.getElementById("sync-pill")) syncIndicatorRender();
});

function syncIndicatorDismiss(): void {
  const state = syncIndicatorState(account._acctStatus);
  if (state?.kind !== "failed") return;
  // Stored before the render, since shown compares against it. The capsule then stays away until
  // the failure reads differently or has been gone in between.
  dismissed.set(signatureOf(state));
  closeDetails();
  syncIndicatorRender();
}

async function syncIndicatorRetry(): Promise<void> {
  const state = syncIndicatorState(account._acctStatus);
  if (state?.kind !== "failed") return;
  // Kept from before the request, because the status may have changed by the time the answer
  // comes.
  const { via } = state;
  const [path, body] =
    via === "activate" ? ["/api/account/activate", { via: "retry" }] : ["/api/account/sync/retry", {}];
  isRetrying = true;
  syncIndicatorRender();
  const done = await deed("重试失败：{message}", (send) => send(path, "POST", body), {
    look: hasEnded(async () => syncIndicatorState(await acctRead())?.kind === "failed"),
  });
  // Must come before the last render, or the button would stay disabled after a retry that failed.
  isRetrying = false;
  if (done) {
    const { bg_sync } = account._acctStatus ?? {};
    const kind = via === "core" ? "resync" : "activate";
    const op = { kind, state: "running", detail: "", started_at: new Date().toISOString() };
    // Describes the retry as already running, ahead of the daemon's own report. A background retry
    // turns its record from "failed" to "receiving" without the error; the other two get a running
    // operation, which syncIndicatorState puts before core_incomplete.
    acctExpect(via === "bg" ? { bg_sync: bg_sync && { ...bg_sync, state: "receiving", error: "" } } : { op });
    // Called by name because beats.ts imports this module, and an import back would close a
    // circle.
    byName.syncIndicatorTick?.(account._acctStatus);
    byName.acctPollStatus?.();
  }
  syncIndicatorRender();
}

/**
 * The markup above uses these handlers through this constant, so nothing may draw a button before
 * the module has run to here.
 */
const on = expose({
  syncIndicatorRender,
  syncIndicatorToggle,
  syncIndicatorDismiss,
  syncIndicatorRetry,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
