// The one client for the daemon's JSON interface. Every failure reaches the caller as an `ApiError`; while the
// relay reports that the owner's computer is offline nothing is sent at all, and a probe that asks ever more
// rarely finds out when it is back.

import { PATIENCE_MS } from "./by-name";
import { isIdleWork } from "./idle";
import { onPageEnd, viewGuard } from "./page";
import { refreshPage } from "./redraw";

export class ApiError extends Error {
  /** The HTTP status; missing when no answer came, so the request may or may not have arrived. */
  status?: number;
  /** The whole error body; empty when it wasn't JSON. */
  data?: Record<string, unknown>;
  /** Nothing was sent: the owner's computer is offline. */
  tunnelOffline?: boolean;
}

const NO_ANSWER_TEXT = "澄枢没有回答";
const TUNNEL_OFFLINE_HEADER = "X-Quazel-Tunnel";
const TUNNEL_OFFLINE_TEXT = "你的电脑当前离线，连上后自动恢复";
const TUNNEL_PROBE_FIRST = 1000;
const TUNNEL_PROBE_MAX = 60000;

let _tunnelOffline = false;
let _tunnelProbeDelay = TUNNEL_PROBE_FIRST;
let _tunnelProbeTimer: ReturnType<typeof setTimeout> | undefined;

type Settle = (arrived: boolean) => void;
let watch: (path: string, body: unknown) => Settle = () => () => {};

/** Tells of every request that is to change something, and then whether it has arrived. */
export function watchRequests(watcher: typeof watch): void {
  watch = watcher;
}

/** Requests that change something and have no answer yet. One that gets none is given up after a while. */
const underWay = new Map<string, { readonly answer: Promise<unknown>; readonly until: number }>();

/**
 * What changes something leaves once: while the answer is out, the very same request gets that answer too. For whoever has
 * to send it past `api`.
 */
export function leavesOnce<T>(
  method: string,
  path: string,
  body: unknown,
  send: (text?: string) => Promise<T>,
): Promise<T> {
  const text = JSON.stringify(body) as string | undefined;
  const deed = `${method} ${path} ${text}`;
  const begun = underWay.get(deed);
  if (begun && Date.now() < begun.until) return begun.answer as Promise<T>;
  const settle = watch(path, body);
  const mine = { answer: send(text), until: Date.now() + PATIENCE_MS };
  underWay.set(deed, mine);
  const end = (arrived: boolean) => {
    if (underWay.get(deed) === mine) underWay.delete(deed);
    settle(arrived);
  };
  mine.answer.then(
    () => end(true),
    () => end(false),
  );
  return mine.answer;
}

/** What is read just now, in the order in which it was asked for. */
const reads = new Set<Read>();
interface Read {
  /** Its page has been gone for a while. */
  left: boolean;
  readonly giveUp: () => void;
}
const LONG_MS = 3000;
/** A browser has six connections to the daemon, and some are needed for scripts, pictures and what the owner does. */
const READS_AT_ONCE = 3;

/** What pages have left behind gives way, or an address that doesn't answer would hold up the whole panel. */
function makeRoom(): void {
  for (const read of reads) if (read.left && reads.size > READS_AT_ONCE) read.giveUp();
}

/** The page itself (web/index.html) has asked what the first screen needs. Each answer serves once, while it is new. */
const ahead = (globalThis as { askedAhead?: Map<string, Promise<Response | null>> }).askedAhead;
const NEW_MS = 10_000;

function askedAhead(path: string): Promise<Response | null> | undefined {
  const answer = performance.now() < NEW_MS ? ahead?.get(path) : undefined;
  ahead?.delete(path);
  return answer;
}

/** Every read ends, also one that gets no answer. */
async function read(path: string, request: RequestInit): Promise<Response> {
  const stop = new AbortController();
  const over = new Promise<never>((_, fail) => {
    stop.signal.onabort = () => fail(stop.signal.reason);
  });
  const giveUp = () => {
    reads.delete(mine);
    stop.abort(new ApiError(NO_ANSWER_TEXT));
  };
  const mine: Read = { left: false, giveUp };
  reads.add(mine);
  const timer = setTimeout(giveUp, PATIENCE_MS);
  let leaving: ReturnType<typeof setTimeout> | undefined;
  const stay = onPageEnd(() => {
    leaving = setTimeout(() => {
      mine.left = true;
      makeRoom();
    }, LONG_MS);
  });
  makeRoom();
  try {
    const answer = async () => (await askedAhead(path)) ?? fetch(path, { ...request, signal: stop.signal });
    return await Promise.race([answer(), over]);
  } finally {
    reads.delete(mine);
    stay();
    clearTimeout(leaving);
    clearTimeout(timer);
  }
}

/** Reads that nobody waits for leave two at a time: whatever the owner does then finds a free connection. */
const lanes: [Promise<unknown>, Promise<unknown>] = [Promise.resolve(), Promise.resolve()];
let lane: 0 | 1 = 0;

function inTurn(read: () => Promise<Response>): Promise<Response> {
  lane = lane === 0 ? 1 : 0;
  const before = lanes[lane];
  const answer = before.then(read);
  const isOver = async () => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const isLong = new Promise((over) => {
      timer = setTimeout(over, LONG_MS);
    });
    await Promise.race([answer.catch(() => {}), isLong]);
    clearTimeout(timer);
  };
  lanes[lane] = before.then(isOver);
  return answer;
}

/** What was to change something and got no answer: whether it did is anybody's guess. */
const unanswered = new WeakSet<Error>();
export const mayHaveArrived = (failure: unknown): boolean =>
  failure instanceof Error && unanswered.has(failure);

/** Long enough for what the Vozud has to think about. Something large also takes its time on the way. */
const CHANGE_MS = 180_000;
const LETTERS_PER_MS = 50;

async function change(path: string, request: RequestInit): Promise<Response> {
  const stop = new AbortController();
  const patience = CHANGE_MS + String(request.body ?? "").length / LETTERS_PER_MS;
  const timer = setTimeout(() => stop.abort(new ApiError(NO_ANSWER_TEXT)), patience);
  try {
    return await fetch(path, { ...request, signal: stop.signal });
  } catch (failure) {
    unanswered.add(failure as Error);
    throw failure;
  } finally {
    clearTimeout(timer);
  }
}

/** By failure, the page that had asked. */
const askers = new WeakMap<object, { readonly title: string; readonly isHere: () => boolean }>();

/** The title of the page that had asked, if its owner has gone on since. */
export function pageLeft(failure: unknown): string | undefined {
  const asker = askers.get(failure as Error);
  return asker?.isHere() === false ? asker.title : undefined;
}

/**
 * Asks the daemon. `path` is a same-origin address with its query encoded; a `body` (`null` included) travels as
 * JSON. A 2xx answer that isn't JSON fails with the parse failure, which has no status.
 */
export function api<T = unknown>(
  path: string,
  method = "GET",
  body?: unknown,
  headers?: Record<string, string>,
): Promise<T> {
  if (method === "GET") return ask(path, method, undefined, headers);
  return leavesOnce(method, path, body, (text) => ask<T>(path, method, text, headers));
}

/** Says something to somebody: the same words twice are two messages. */
export const say = <T = unknown>(path: string, body: unknown): Promise<T> =>
  ask(path, "POST", JSON.stringify(body), undefined);

/** What the page is called; a conversation beside others is none. */
function titleOfPage(): string {
  const heading = document.querySelector("#view h1:not(.sess-ttl)");
  return (heading?.querySelector("[data-no-i18n]") ?? heading)?.textContent ?? "";
}

async function ask<T>(...request: Parameters<typeof answerTo>): Promise<T> {
  const asker = { title: titleOfPage(), isHere: viewGuard() };
  try {
    return (await answerTo(...request)) as T;
  } catch (failure) {
    askers.set(failure as Error, asker);
    throw failure;
  }
}

async function answerTo(
  path: string,
  method: string,
  body: string | undefined,
  headers: Record<string, string> | undefined,
): Promise<unknown> {
  if (_tunnelOffline) throw tunnelOfflineError();
  // With its cache in use the browser would let a question wait for the answer to the same one before it.
  const request: RequestInit = { method, headers: { ...headers }, cache: "no-store" };
  if (body !== undefined) {
    request.body = body;
    request.headers = { ...withoutContentType(headers), "Content-Type": "application/json" };
  }
  const send = () => (method === "GET" ? read(path, request) : change(path, request));
  const answer = await (isIdleWork && method === "GET" ? inTurn(send) : send());
  if (isTunnelOfflineResponse(answer)) {
    enterTunnelOffline();
    throw tunnelOfflineError();
  }
  const parsed = await answer.json().catch((failure: unknown) => {
    if (answer.ok) throw failure;
    return {};
  });
  if (answer.ok) return parsed;
  const data = isRecord(parsed) ? parsed : {};
  const text = typeof data.error === "string" && data.error !== "" ? data.error : `HTTP ${answer.status}`;
  throw Object.assign(new ApiError(text), { status: answer.status, data });
}

function withoutContentType(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => name.toLowerCase() !== "content-type"),
  );
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function tunnelOfflineError(): ApiError {
  return Object.assign(new ApiError(TUNNEL_OFFLINE_TEXT), { tunnelOffline: true, status: 503 });
}

function isTunnelOfflineResponse(answer: Response): boolean {
  return answer.status === 503 && answer.headers.get(TUNNEL_OFFLINE_HEADER) === "offline";
}

function enterTunnelOffline(): void {
  if (_tunnelOffline) return;
  _tunnelOffline = true;
  _tunnelProbeDelay = TUNNEL_PROBE_FIRST;
  showTunnelOfflineBanner(true);
  scheduleTunnelProbe();
}

function exitTunnelOffline(): void {
  if (!_tunnelOffline) return;
  _tunnelOffline = false;
  clearTimeout(_tunnelProbeTimer);
  showTunnelOfflineBanner(false);
  refreshPage();
}

function scheduleTunnelProbe(): void {
  clearTimeout(_tunnelProbeTimer);
  _tunnelProbeTimer = setTimeout(async () => {
    // Straight to the relay: `api` is closed, and a cached answer would prove nothing.
    const answer = await fetch("/api/health", { cache: "no-store" }).catch(() => null);
    if (answer?.ok) return exitTunnelOffline();
    _tunnelProbeDelay = Math.min(_tunnelProbeDelay * 2, TUNNEL_PROBE_MAX);
    scheduleTunnelProbe();
  }, _tunnelProbeDelay);
}

function showTunnelOfflineBanner(on: boolean): void {
  const shown = document.getElementById("tunnel-offline-banner");
  if (!on) shown?.remove();
  if (!on || shown) return;
  const banner = document.createElement("div");
  banner.id = banner.className = "tunnel-offline-banner";
  banner.setAttribute("role", "status");
  banner.textContent = TUNNEL_OFFLINE_TEXT;
  // Above everything, which makes room: what a title bar holds is still needed.
  document.body.prepend(banner);
}
