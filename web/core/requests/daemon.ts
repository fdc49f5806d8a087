// The one client for the daemon's JSON interface. What the daemon refuses reaches the caller as an `ApiError`, and a broken
// connection as the browser names it. What a proxy says in the daemon's place is no answer to a change. While the relay reports
// that the owner's computer is offline nothing is sent at all, and a probe that asks ever more rarely finds out when it is back.

import { atMost, once } from "../asking";
import { byName, PATIENCE_MS } from "../by-name";
import { need } from "../idle";
import { lineIsBack, whenLineIsBack } from "../line";
import { nothingHappens } from "../nothing-happens";
import { isRecord } from "../shape";
import { t } from "../words/labels";
import { queueUp } from "./reads";

export class ApiError extends Error {
  /** The HTTP status; missing when the daemon gave no answer, so the request may or may not have arrived. */
  status?: number;
  /** The whole error body; empty when it wasn't JSON. */
  data?: Record<string, unknown>;
  /** Nothing was sent: the owner's computer is offline. */
  tunnelOffline?: boolean;
}

/** The daemon doesn't have it, or not any more. Any other failure says nothing about that. */
export const isMissing = (failure: unknown): boolean => (failure as ApiError).status === 404;

/** Stands in for what is missing: `api(path).catch(whenMissing({}))`. */
export function whenMissing<T>(inItsPlace: T): (failure: unknown) => T {
  return (failure) => {
    if (isMissing(failure)) return inItsPlace;
    throw failure;
  };
}

const noAnswer = (): ApiError => new ApiError(t("澄枢没有回答"));
const TUNNEL_OFFLINE_HEADER = "X-Quazel-Tunnel";
export const TUNNEL_OFFLINE_TEXT = "你的电脑当前离线，连上后自动恢复";
const TUNNEL_PROBE_FIRST = 1000;
const TUNNEL_PROBE_MAX = 60000;
/** A probe on a connection that has died unnoticed would be the last one. */
const PROBE_MS = 10_000;

let _tunnelOffline = false;

/** A question that has left before the panel's script had come (web/ahead.ts). */
export interface Ahead {
  readonly answer: Promise<Response | null>;
  readonly stop: () => void;
}
/** Each answer serves once, while it is new. */
const ahead = (globalThis as { askedAhead?: Map<string, Ahead> }).askedAhead;
const NEW_MS = 10_000;

async function askedAhead(path: string, stopped: AbortSignal): Promise<Response | null> {
  const asked = performance.now() < NEW_MS ? ahead?.get(path) : undefined;
  ahead?.delete(path);
  if (!asked) return null;
  stopped.addEventListener("abort", asked.stop);
  return asked.answer;
}

/** An answer with all that it says: it may hang in its middle. */
async function whole(answer: Response): Promise<Response> {
  const says = answer.json();
  await says.catch(() => {});
  return Object.assign(answer, { json: () => says });
}

/** When anybody was last answered. */
let heardAt = 0;
/** Somebody has asked in vain since then. */
let isLineDead = false;

/** Who waits for the next answer, whoever gets it. */
const hearers = new Set<(answer: { ok: true }) => void>();

function heard(): void {
  heardAt = performance.now();
  if (_tunnelOffline) return;
  for (const hear of hearers) hear({ ok: true });
  hearers.clear();
  if (!isLineDead) return;
  isLineDead = false;
  lineIsBack();
}

/** So long nobody has to wait on a line that lives. */
const SILENT_MS = 2000;

/** A read has got no answer, nor has anybody else since it left: a line may be dead without the browser noticing anything. */
function wonder(leftAt: number): void {
  if (heardAt > leftAt) return;
  isLineDead ||= performance.now() > leftAt + SILENT_MS;
  isBack();
}

/** Every read ends, also one that gets no answer. */
async function read(path: string, request: RequestInit, how: typeof need): Promise<Response> {
  const leftAt = performance.now();
  const stop = new AbortController();
  const { signal } = stop;
  const over = new Promise<never>((_, fail) => {
    signal.onabort = () => fail(signal.reason);
  });
  const giveUp = () => stop.abort(noAnswer());
  const timer = setTimeout(giveUp, PATIENCE_MS);
  const { turn, end } = queueUp(path, how, giveUp);
  const answer = async () => {
    await turn;
    return whole((await askedAhead(path, signal)) ?? (await fetch(path, { ...request, signal })));
  };
  try {
    return await Promise.race([answer(), over]);
  } catch (failure) {
    wonder(leftAt);
    throw failure;
  } finally {
    end();
    clearTimeout(timer);
  }
}

/** What was to change something and got no answer: whether it did is anybody's guess. */
const unanswered = new WeakSet<Error>();

/** Whether what was to change something certainly didn't. Otherwise nobody knows: it may have arrived all the same. */
export const isDefinite = (failure: unknown): boolean =>
  !(failure instanceof Error && unanswered.has(failure));

/**
 * A relay that can't pass a request on says so at once, and so does a browser without a network. Later on, the computer may have
 * heard it before it was gone.
 */
const AT_ONCE_MS = 500;

function lost(): ApiError {
  const failure = noAnswer();
  unanswered.add(failure);
  return failure;
}

/** Nothing was sent: the owner's computer is offline. */
export const isOffline = (failure: unknown): boolean => (failure as ApiError).tunnelOffline === true;

/** Long enough for what the Vozud has to think about. Something large also takes its time on the way. */
const CHANGE_MS = 180_000;
const LETTERS_PER_MS = 50;

/** What leaves a page that closes has to outlive it. */
let keepalive = false;
for (const way of ["pagehide", "pageshow"])
  globalThis.addEventListener?.(way, () => {
    keepalive = way === "pagehide";
  });

async function write(path: string, request: RequestInit): Promise<Response> {
  request.signal?.throwIfAborted();
  const hadLine = navigator.onLine;
  const leftAt = performance.now();
  const stop = new AbortController();
  const patience = CHANGE_MS + String(request.body ?? "").length / LETTERS_PER_MS;
  const timer = setTimeout(() => stop.abort(noAnswer()), patience);
  request.signal?.addEventListener("abort", () => stop.abort(noAnswer()));
  try {
    return await whole(await fetch(path, { ...request, keepalive, signal: stop.signal }));
  } catch (failure) {
    // Not every browser hands on why it was stopped.
    const why = stop.signal.aborted ? stop.signal.reason : failure;
    const hasLeft = hadLine || performance.now() > leftAt + AT_ONCE_MS;
    if (hasLeft) unanswered.add(why);
    throw why;
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Reads from the daemon. `path` is a same-origin address with its query encoded. A 2xx answer that isn't JSON fails with the
 * parse failure, which has no status.
 */
export const api = <T = unknown>(path: string): Promise<T> => ask(path);

/** Requests that change something and have no answer yet. */
const underWay = new Map<string, { readonly answer: Promise<unknown>; readonly until: number }>();

/**
 * Changes something, once: while the answer is out, the very same request gets that answer too, but for one that hangs. What
 * the owner has asked for is a deed (deed.ts), which hands this to the page.
 */
export function change<T = unknown>(
  path: string,
  method: "POST" | "PUT" | "PATCH" | "DELETE",
  body?: unknown,
  headers?: Record<string, string>,
  hangsAfterMs = PATIENCE_MS,
): Promise<T> {
  const text = JSON.stringify(body) as string | undefined;
  const request = `${method} ${path} ${text}`;
  const begun = underWay.get(request);
  if (begun && Date.now() < begun.until) {
    nothingHappens(`${method} ${path} is still under way, and counts for this one as well`);
    return begun.answer as Promise<T>;
  }
  const answer = ask<T>(path, { method, body: text, headers });
  const mine = { answer, until: Date.now() + hangsAfterMs };
  underWay.set(request, mine);
  const end = () => {
    if (underWay.get(request) === mine) underWay.delete(request);
  };
  answer.then(end, end);
  return answer;
}

/** Asks what takes more words than an address holds. Nothing changes by it. */
export const query = <T = unknown>(path: string, body: unknown): Promise<T> => change(path, "POST", body);

/** Changes something that nobody is told about, whether it works or not. */
export const quietly = <T = unknown>(path: string, body?: unknown): Promise<T | undefined> =>
  change<T>(path, "POST", body).catch(() => undefined);

/** Says something to somebody: the same words twice are two messages. `taken` takes them back while they wait to leave. */
export const say = <T = unknown>(path: string, body: unknown, taken?: AbortSignal): Promise<T> =>
  ask(path, { method: "POST", body: JSON.stringify(body), signal: taken });

async function ask<T>(path: string, how: RequestInit = {}): Promise<T> {
  if (_tunnelOffline) throw tunnelOfflineError();
  const changes = how.method !== undefined;
  // With its cache in use the browser would let a question wait for the answer to the same one before it.
  const request: RequestInit = { ...how, cache: "no-store" };
  if (how.body !== undefined) request.headers = { ...how.headers, "Content-Type": "application/json" };
  const leftAt = performance.now();
  const answer = await (changes ? write(path, request) : read(path, request, need));
  if (isTunnelOfflineResponse(answer)) {
    const isLate = performance.now() > leftAt + AT_ONCE_MS;
    enterTunnelOffline();
    throw isLate && changes ? lost() : tunnelOfflineError();
  }
  const parsed = await answer.json().catch((failure: unknown) => {
    // It may have broken off in its middle, or a proxy has given up waiting for it.
    if (changes && (answer.ok || answer.status >= 500)) throw lost();
    if (answer.ok) throw failure;
    return {};
  });
  if (answer.ok) {
    heard();
    return parsed as T;
  }
  const data = isRecord(parsed) ? parsed : {};
  const text = typeof data.error === "string" && data.error !== "" ? data.error : `HTTP ${answer.status}`;
  throw Object.assign(new ApiError(text), { status: answer.status, data });
}

function tunnelOfflineError(): ApiError {
  return Object.assign(new ApiError(TUNNEL_OFFLINE_TEXT), { tunnelOffline: true, status: 503 });
}

function isTunnelOfflineResponse(answer: Response): boolean {
  return answer.status === 503 && answer.headers.get(TUNNEL_OFFLINE_HEADER) === "offline";
}

function enterTunnelOffline(): void {
  if (_tunnelOffline) return;
  _tunnelOffline = isLineDead = true;
  byName.showTunnelOfflineBanner?.(true);
  untilBack(TUNNEL_PROBE_FIRST);
}

function leaveTunnelOffline(): void {
  if (!_tunnelOffline) return;
  _tunnelOffline = false;
  byName.showTunnelOfflineBanner?.(false);
}

/** Resolves as soon as the daemon answers. It is asked ever more rarely, and at once when anybody else gets an answer. */
export async function untilBack(firstMs = 0): Promise<void> {
  let askedAt = Number.POSITIVE_INFINITY;
  for (let ms = firstMs; ; ms = Math.min(Math.max(ms * 2, TUNNEL_PROBE_FIRST), TUNNEL_PROBE_MAX)) {
    let leave = () => {};
    await new Promise<void>((over) => {
      setTimeout(over, ms);
      if (ms > firstMs) leave = whenLineIsBack(over);
    });
    leave();
    // Others are answered, whatever is wrong with this address.
    if (heardAt > askedAt && !_tunnelOffline) return;
    askedAt = performance.now();
    // Straight to the relay: `api` may be closed, and a cached answer would prove nothing.
    const signal = AbortSignal.timeout(PROBE_MS);
    const probe = fetch("/api/health", { cache: "no-store", signal }).catch(() => null);
    const answer = await Promise.race([probe, new Promise<{ ok: true }>((hear) => hearers.add(hear))]);
    if (answer?.ok) {
      leaveTunnelOffline();
      return heard();
    }
    isLineDead = true;
  }
}

/** However many wait for it, it is asked about once. */
export const isBack = once(() => untilBack());

/** Where a dead line takes longer to bring what has left, nobody waits for it. */
const COMES_MS = 15_000;

/**
 * Waits until something that was sent is over, or has hung for so long on a line that lives; returns whether it hangs. A dead line
 * brings what has left once it lives, but in any order, and asks ever more rarely: within as long again.
 */
export async function hangs(sent: Promise<unknown>, ms: number): Promise<boolean> {
  const leftAt = performance.now();
  const over = sent.then(
    () => true,
    () => true,
  );
  if (await atMost(ms / 3, over)) return false;
  await Promise.race([over, isBack()]);
  const outMs = performance.now() - leftAt;
  return !(await atMost(Math.max(Math.min(outMs, COMES_MS), ms - outMs), over));
}
