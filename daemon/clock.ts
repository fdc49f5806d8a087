// The daemon's own clock. Sample data is dated from it, and what takes a while (an import, a run, an answer that is
// being written) waits by it; so a test can let an hour pass at once.

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

let ahead = 0;

interface Plan {
  at: number;
  run: () => void;
  timer?: NodeJS.Timeout;
}
const plans = new Set<Plan>();

/** Unix milliseconds. */
export const now = (): number => Date.now() + ahead;

/** A time of the past, as it travels: `ago({ days: 1, hours: 2 })`. */
export function ago({ days = 0, hours = 0, minutes = 0, seconds = 0 }): string {
  return new Date(now() - days * DAY - hours * HOUR - minutes * MINUTE - seconds * 1000).toISOString();
}

/** A day as people write it, so many days from now: "12 月 28 日". */
export function dayIn(days: number): string {
  const date = new Date(now() + days * DAY);
  return `${date.getMonth() + 1} 月 ${date.getDate()} 日`;
}

let latest = 0;

/** The time now as it travels, never the same twice: messages are told apart by it. */
export function stamp(): string {
  latest = Math.max(now(), latest + 1);
  return new Date(latest).toISOString();
}

/** Runs something later; the returned function calls it off. */
export function after(ms: number, run: () => void): () => void {
  const plan: Plan = { at: now() + ms, run };
  plans.add(plan);
  start(plan);
  return () => {
    clearTimeout(plan.timer);
    plans.delete(plan);
  };
}

/** For endpoints that answer only when the work is done. */
export const pause = (ms: number): Promise<void> => new Promise((done) => after(ms, done));

function start(plan: Plan): void {
  clearTimeout(plan.timer);
  plan.timer = setTimeout(() => carryOut(plan), plan.at - now());
}

function carryOut(plan: Plan): void {
  clearTimeout(plan.timer);
  if (!plans.delete(plan)) return;
  try {
    plan.run();
  } catch (failure) {
    // One feature's mistake mustn't end the others.
    console.error("Planned work failed:", failure);
  }
}

/** Lets time pass: everything that falls due happens now, in its order. */
export async function advance(ms: number): Promise<void> {
  const until = now() + ms;
  for (;;) {
    const [next] = [...plans].sort((a, b) => a.at - b.at);
    if (!next || next.at > until) break;
    ahead += Math.max(0, next.at - now());
    carryOut(next);
    // Whoever waited may plan the next step only now.
    await new Promise(setImmediate);
  }
  ahead += Math.max(0, until - now());
  for (const plan of plans) start(plan);
}
