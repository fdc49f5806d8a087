// What tests can do to the daemon while it runs, only when it was started with `--controls`.
//
//   POST /__control          {"overrule": {"path": "/api/inbox", "status": 500, "times": 1}}   and the other orders below
//   GET  /__control/requests  what has reached the daemon, oldest first
//
// Each feature says at its head what it plays. "blank" works for all of them: nothing is there yet.

import type { OutgoingHttpHeaders } from "node:http";
import { setTimeout as wait } from "node:timers/promises";
import { Answer, answerOf, refuse, reply } from "./answers";
import { advance } from "./clock";

export interface Overrule {
  /** Any method when missing. */
  method?: string;
  /** The path, with its query if that matters; the beginning of one when it ends in "*". */
  path: string;
  status?: number;
  /** Answers JSON. */
  body?: unknown;
  /** Answers this text as it is. */
  text?: string;
  /** Without a status, a body or a text the daemon's own answer gets these. */
  headers?: OutgoingHttpHeaders;
  /** Milliseconds until the answer. */
  delay?: number;
  /** Answers when the test says so. */
  held?: boolean;
  /** Breaks the connection instead of answering. */
  cut?: boolean;
  /** Never answers. */
  hang?: boolean;
  /** The request takes effect first; without it an overruled request never gets to its endpoint. */
  after?: boolean;
  /** How many requests it holds for; all of them when missing. */
  times?: number;
}

interface Order {
  overrule?: Overrule;
  /** Ends everything that was overruled, and the time offline. */
  clear?: boolean;
  /** Lets everything go that is held. */
  release?: boolean;
  /** Answers the way the relay does while the owner's computer is offline. */
  offline?: boolean;
  /** Plays a scripted event of a feature. */
  play?: { name: string } & Record<string, unknown>;
  /** Lets so many milliseconds pass at once. */
  clock?: number;
}

export interface Recorded {
  method: string;
  path: string;
  query: string;
  body: unknown;
}

export const controls = { on: false, offline: false };
let overrules: Overrule[] = [];
const held: (() => void)[] = [];
let holding: () => void = () => {};
const requests: Recorded[] = [];

// biome-ignore lint/suspicious/noExplicitAny: a test sends what its event needs
type Play = (args: any) => unknown;
const plays = new Map<string, Play>();

/** Registers an event that tests can play: `onPlay("chat.reply", ({ text }) => …)`. What it returns, they get. */
export function onPlay(name: string, play: Play): void {
  plays.set(name, play);
}

const forgets = new Set<() => void>();

/** Says how a feature forgets all that it has, so that its pages can be seen by an owner who has just begun. */
export function onBlank(forget: () => void): void {
  forgets.add(forget);
}

/** Lets every feature forget. */
export function blank(): void {
  for (const forget of forgets) forget();
}
onPlay("blank", blank);

export function record(method: string, address: string, body: unknown): void {
  if (!controls.on) return;
  const [path = "", query = ""] = address.split("?");
  requests.push({ method, path, query, body: body instanceof Uint8Array ? `${body.length} bytes` : body });
}

/** What a test has just sent off may arrive after its order to let it go. */
const nextHeld = (): Promise<void> =>
  Promise.race([new Promise<void>((over) => (holding = over)), wait(2000)]);

/** Answers the control address itself. */
export async function control(path: string, body: unknown): Promise<unknown> {
  if (path === "/__control/requests") return requests;
  const order = (body ?? {}) as Order;
  if (order.clear) overrules = [];
  if (order.release && held.length === 0) await nextHeld();
  if (order.clear || order.release) for (const goOn of held.splice(0)) goOn();
  if (order.clear || order.offline !== undefined) controls.offline = order.offline ?? false;
  if (order.overrule) overrules.unshift(order.overrule);
  if (order.clock) await advance(order.clock);
  if (!order.play) return {};
  const { name, ...details } = order.play;
  const play = plays.get(name);
  if (!play) throw refuse(404, `No feature plays "${name}"; there are: ${[...plays.keys()].join(", ")}`);
  return play(details);
}

/** Lets a request through to `work`, unless a test has overruled it. */
export async function overruled(
  method: string,
  address: string,
  work: () => Promise<unknown>,
): Promise<unknown> {
  const rule = overrules.find((candidate) => holdsFor(candidate, method, address));
  if (!rule) return work();
  if (rule.times !== undefined && --rule.times <= 0) overrules = overrules.filter((other) => other !== rule);

  const done = rule.after ? { reply: await work() } : undefined;
  if (rule.delay) await wait(rule.delay);
  if (rule.held) {
    await new Promise<void>((goOn) => {
      held.push(goOn);
      holding();
    });
  }
  if (rule.hang) return new Answer(() => {});
  if (rule.cut) return broken;
  const { status = 200, body, text, headers = {} } = rule;
  if (text !== undefined) {
    return new Answer((_request, response) => response.writeHead(status, headers).end(text));
  }
  if (body !== undefined || rule.status !== undefined) return reply(status, body, headers);
  const own = answerOf(done ? done.reply : await work());
  return new Answer((request, response) => {
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value!);
    own.write(request, response);
  });
}

function holdsFor({ method, path }: Overrule, asked: string, address: string): boolean {
  if (method && method !== asked) return false;
  if (path.endsWith("*")) return address.startsWith(path.slice(0, -1));
  return path === (path.includes("?") ? address : address.split("?")[0]);
}

/**
 * To the panel this is a connection that broke. An answer that contradicts itself does it, because browsers silently
 * repeat a request when the connection just closes, and it would take effect twice.
 */
const broken = new Answer((_request, response) => {
  response.socket?.end("HTTP/1.1 200 OK\r\nContent-Length: 1\r\nContent-Length: 2\r\n\r\n");
});
