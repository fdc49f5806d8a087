// Work that takes a while and can be looked at meanwhile: a collection, an import, the run of an app. It goes by the
// daemon's clock, so a test lets an hour of it pass at once.
//
//   const run = new Job(40_000, () => runs.push({ status: "ok", … }));
//   get("/api/apps/:name", () => ({ running: run.running, percent: 100 * run.progress, log: run.soFar(LOG) }));
//   onStop(() => Number(run.stop()));

import { after, now } from "./clock";

export class Job {
  /** Unix milliseconds. */
  readonly since = now();
  running = true;
  private readonly callOff: () => void;

  /** Begins at once and calls `end` when it is done, unless it was stopped. */
  constructor(
    private readonly ms: number,
    end: () => void,
  ) {
    this.callOff = after(ms, () => {
      this.running = false;
      end();
    });
  }

  /** From 0 to 1. */
  get progress(): number {
    return Math.min(1, (now() - this.since) / this.ms);
  }

  /** As much of a list as there was time for: its steps, the lines of its log, the rows it has read. */
  soFar<One>(list: readonly One[]): One[] {
    return list.slice(0, Math.ceil(this.progress * list.length));
  }

  /** Calls it off; whether it was still running. */
  stop(): boolean {
    const { running } = this;
    this.callOff();
    this.running = false;
    return running;
  }
}
