// A stand-in daemon of a test's own, and the ways to make it answer differently. It has a thread to itself, which starts
// sooner than a process.

import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { Overrule, Recorded } from "../daemon/controls";

export type { Overrule };

const BUILD = process.env.QZ_OUT ?? process.cwd();

export class Daemon {
  /** Whether the test made requests fail, which the browser then reports by itself. */
  troubled = false;

  private ended: number | undefined;

  private constructor(
    /** The panel's address, without a slash at its end. */
    readonly url: string,
    private readonly program: Worker,
  ) {
    program.on("exit", (code) => {
      this.ended = code;
    });
  }

  /** Starts one; it is ready when this returns. */
  static async start(options: readonly string[] = []): Promise<Daemon> {
    const argv = ["--port", "0", "--controls", ...options];
    const program = new Worker(`${BUILD}/build/daemon.mjs`, { argv, execArgv: [], stdout: true });
    let said = "";
    for await (const text of program.stdout.iterator({ destroyOnReturn: false })) {
      said += text;
      const address = /http:\/\/[\w.:]+/.exec(said)?.[0];
      if (!address) continue;
      program.stdout.resume();
      return new Daemon(address, program);
    }
    throw new Error(`The daemon ended before it listened: ${said}`);
  }

  async stop(): Promise<void> {
    if (this.ended !== undefined) throw new Error(`The daemon ended by itself, with ${this.ended}.`);
    const end = once(this.program, "exit");
    this.program.postMessage("end");
    await end;
  }

  /** Answers requests differently from now on; the latest word on a path counts. */
  async overrule(answer: Overrule): Promise<void> {
    this.troubled = true;
    await this.control({ overrule: answer });
  }

  /** Lets the answers go that are held, once what they should find is there. */
  async release(): Promise<void> {
    await this.control({ release: true });
  }

  /** Lets the daemon answer by itself again. */
  async clear(): Promise<void> {
    await this.control({ clear: true });
  }

  /** Puts the relay in front of the daemon, which says that the owner's computer is offline. */
  async offline(offline: boolean): Promise<void> {
    this.troubled = true;
    await this.control({ offline });
  }

  /** Plays something that happens on the daemon's side, such as a friend who writes. */
  async play(name: string, details: object = {}): Promise<unknown> {
    return this.control({ play: { name, ...details } });
  }

  /** Lets so many milliseconds pass at once on the daemon's clock. */
  async wait(ms: number): Promise<void> {
    await this.control({ clock: ms });
  }

  /** What has reached the daemon, oldest first; `path` as in an overrule. */
  async requests(path = "*"): Promise<Recorded[]> {
    const all: Recorded[] = await (await fetch(`${this.url}/__control/requests`)).json();
    return all.filter((request) =>
      path.endsWith("*") ? request.path.startsWith(path.slice(0, -1)) : request.path === path,
    );
  }

  private async control(order: object): Promise<unknown> {
    const answer = await fetch(`${this.url}/__control`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(order),
    });
    if (!answer.ok) throw new Error(`The daemon refused ${JSON.stringify(order)}: ${await answer.text()}`);
    return answer.json();
  }
}
