// What the Vozud has seen and recognised so far. It goes on by itself; the last screen only follows it.

import { every, type Stop } from "../../core/page";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { Refused } from "../request";
import { IMPRESSIONS, RECOGNISED, RECOGNIZE_STATUS } from "./records";
import { read, tell } from "./requests";
import { isAnythingConnected, reloadSources } from "./sources";

export const recognition = {
  status: fit(RECOGNIZE_STATUS, null),
  /** When it began, by this page's clock. */
  since: 0,
  impressions: fit(IMPRESSIONS, null).items,
  recognised: fit(RECOGNISED, null).items,
  /** How well the Vozud knows its owner by now. */
  percent: 0,
};

export const isOver = (): boolean => ["done", "failed"].includes(recognition.status.state);

export const secondsSoFar = (): number => Math.max(0, Math.floor((Date.now() - recognition.since) / 1000));

/** Reads something; without a sensible answer, what was there stays. */
const keep = (path: string, take: (reply: unknown) => void): Promise<void> => read(path).then(take, () => {});

const hasItems = (reply: unknown): boolean => Array.isArray((reply as { items?: unknown } | null)?.items);

const loadImpressions = () =>
  keep("/api/onboarding/first-impression", (reply) => {
    if (hasItems(reply)) recognition.impressions = fit(IMPRESSIONS, reply).items;
  });

const loadRecognised = () =>
  keep("/api/onboarding/recognized", (reply) => {
    if (hasItems(reply)) recognition.recognised = fit(RECOGNISED, reply).items;
  });

const loadPercent = () =>
  keep("/api/scores", (reply) => {
    const { total } = fit({ total: 0 }, reply);
    recognition.percent = Math.min(100, Math.max(0, Math.round(total)));
  });

/** Whether it has come to another state. */
function take(reply: unknown): boolean {
  if (reply === null) return false;
  const before = recognition.status.state;
  const status = fit(RECOGNIZE_STATUS, reply);
  if (status.state === "running") recognition.since = Date.now() - status.elapsed_sec * 1000;
  recognition.status = status;
  return status.state !== before;
}

const START_MS = 15_000;
const POLL_MS = 3000;
const SECOND = 1000;

const readStatus = (): Promise<unknown> => read("/api/onboarding/recognize-status").catch(() => null);

/** Asks anew with every visit: the owner may have connected more meanwhile. Without an answer it may have begun. */
const begin = (): Promise<unknown> =>
  tell("/api/onboarding/recognize-now", {}, START_MS).catch(async (failure) => {
    const failed = { state: "failed", error: messageOf(failure) };
    if (failure instanceof Refused) return failed;
    const now = await readStatus();
    const { state, engine_off } = fit(RECOGNIZE_STATUS, now);
    return now !== null && state === "idle" && !engine_off ? failed : now;
  });

/** Follows the recognition until the returned function is called: `draw` shows all of it, `tick` only its clock. */
export function followRecognition(draw: () => void, tick: () => void): Stop {
  let isLeft = false;
  const stops: Stop[] = [];
  const show = () => isLeft || draw();

  async function look(): Promise<void> {
    await reloadSources();
    const hasMoved = take(await readStatus());
    if (isOver()) {
      await Promise.all([loadRecognised(), loadPercent()]);
      stopPoll();
    } else if (hasMoved) await loadPercent();
    if (recognition.impressions.length === 0) await loadImpressions();
    show();
  }
  let stopPoll: Stop = () => {};

  async function start(): Promise<void> {
    await Promise.all([reloadSources(), loadImpressions(), loadPercent()]);
    show();
    if (isLeft) return;
    take(await (isAnythingConnected() ? begin() : readStatus()));
    show();
    if (isLeft) return;
    stops.push(every(SECOND, () => recognition.status.state === "running" && tick()));
    if (isOver()) {
      await Promise.all([loadRecognised(), loadPercent()]);
      return void show();
    }
    stopPoll = every(POLL_MS, look);
    stops.push(stopPoll);
  }

  start();
  return () => {
    isLeft = true;
    for (const stop of stops) stop();
  };
}
