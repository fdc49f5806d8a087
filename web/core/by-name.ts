// Functions that are reached by their name: from handlers written into markup, from the host shells, and from
// folders that may not import the folder of the function (calls go up by name, imports only go down).
//
//   export const on = expose({ sessOpen });                 // at the foot of the file that owns sessOpen
//   declare module "./by-name" {
//     interface Named extends Exposed<typeof on> {}
//   }
//
//   html`<button onclick="${on.sessOpen(row.id)}">`         // in markup: the compiler checks the call
//   byName.sessOpen?.(id)                                   // elsewhere: perhaps not loaded on this page

import { jsArg, Markup, quoted } from "./markup";
import { nothingHappens } from "./nothing-happens";

/** A piece of script that stands as an argument inside a handler, such as `event`. */
export class Script<T> {
  declare readonly gives: T;
  constructor(readonly code: string) {}
}

/** The event that a handler handles. */
export const theEvent = new Script<never>("event");
/** The element that carries the handler. */
export const theElement = new Script<never>("this");
/** What the field that carries the handler holds. */
export const theValue = new Script<string>("this.value");

// biome-ignore lint/suspicious/noExplicitAny: any function may be exposed; its own type is kept
type AnyFunction = (...args: any[]) => unknown;
export type Arguments<P extends readonly unknown[]> = { [I in keyof P]: P[I] | Script<P[I]> };

/** Writes a call of the function into a handler attribute. */
export type CallWriter<F extends AnyFunction> = ((...args: Arguments<Parameters<F>>) => Markup) & {
  readonly fn: F;
};

/** The functions behind a table of call writers, for the declaration of `Named`. */
export type Exposed<T> = { [K in keyof T]: T[K] extends { readonly fn: infer F } ? F : never };

/** Every function that is reachable by name. Each file that exposes functions adds its own. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declarations in other files
export interface Named {}

/** Calls up: the function may belong to a folder that this page didn't load, hence `byName.name?.()`. */
export const byName = globalThis as unknown as Partial<Named>;

function argument(value: unknown): string {
  if (value instanceof Script) return value.code;
  return typeof value === "string" ? jsArg(value) : quoted(JSON.stringify(value) ?? "undefined");
}

const callOf = (name: string, args: readonly unknown[]): Markup =>
  new Markup(`press(${[name, ...args].map(argument).join(",")})`);

/** Writes a call into markup of a function that a higher folder owns; without that folder it does nothing. */
export const callUp = <K extends keyof Named>(name: K, ...args: Arguments<Parameters<Named[K]>>): Markup =>
  callOf(name, args);

/** Puts functions on the window and returns, for each, a function that writes a call of it into markup. */
export function expose<T extends Record<string, AnyFunction>>(
  functions: T & { readonly [K in keyof T & keyof typeof globalThis]: never },
): { readonly [K in keyof T]: CallWriter<T[K]> } {
  Object.assign(globalThis, functions);
  const writers = Object.entries(functions).map(([name, fn]) => {
    const write = (...args: unknown[]) => callOf(name, args);
    return [name, Object.assign(write, { fn })];
  });
  return Object.fromEntries(writers);
}

const PRESSES = new Set(["click", "submit"]);

/** How long the same press waits for an answer that doesn't come. */
export const PATIENCE_MS = 60_000;

interface Press {
  readonly args: readonly unknown[];
  readonly typed: number;
  readonly at: number;
}
/** By function, its last press that isn't through yet. */
const waiting = new Map<string, Press>();
let typed = 0;

/** What is pressed next is another deed, even if it is the same function: what it is about has changed. */
export function beginAnother(): void {
  typed++;
}
for (const change of ["input", "change"]) globalThis.addEventListener?.(change, beginAnother, true);

/** Shows on a control that its press takes a while, until the returned function is called. */
type Show = (control: Element) => () => void;
let showPress: Show = (control) => {
  control.setAttribute("aria-busy", "true");
  return () => control.removeAttribute("aria-busy");
};
/** The panel knows more of it (under-way.ts) than the pages that stand alone. */
export const showPresses = (show: Show): void => {
  showPress = show;
};

/**
 * What handlers in markup call. One press is one deed: until its promise is settled the control says that it is under way
 * (`aria-busy`), and the same press does nothing more, also where it is drawn anew. It is another one as soon as the owner
 * has typed or chosen something, or has pressed the same function for something else.
 */
function press(name: string, ...args: unknown[]): unknown {
  const call = (globalThis as unknown as Record<string, AnyFunction | undefined>)[name];
  const { event } = window;
  if (!call) return nothingHappens(`${name} hasn't loaded`, event?.currentTarget as Element | undefined);
  const control = event?.currentTarget as Element;
  if (event?.type === "change") return showUntilOver(control, call(...args));
  if (!event || !PRESSES.has(event.type)) return call(...args);
  const last = waiting.get(name);
  const waits = last?.typed === typed && Date.now() < last.at + PATIENCE_MS;
  if (waits && last.args.every((arg, i) => isSame(arg, args[i]))) {
    // A link or a form that nobody handles would lead away from the page.
    event.preventDefault();
    nothingHappens("the same press is still under way", control);
    return;
  }
  const mine = { args, typed, at: Date.now() };
  const answer = call(...args);
  if (!(answer instanceof Promise)) {
    // What is done at once has opened or chosen something.
    beginAnother();
    return answer;
  }
  waiting.set(name, mine);
  return showUntilOver(control, answer, () => {
    if (waiting.get(name) === mine) waiting.delete(name);
  });
}

/** A fault in the answer is heard of: nobody else waits for it. */
function showUntilOver(control: Element, answer: unknown, end = (): void => {}): unknown {
  if (!(answer instanceof Promise)) return answer;
  const isOver = showPress(control);
  answer.finally(() => {
    isOver();
    end();
  });
  return answer;
}

function isSame(a: unknown, b: unknown): boolean {
  if (a instanceof Event) return b instanceof Event && a.target === b.target;
  return a === b || (!(a instanceof Element) && JSON.stringify(a) === JSON.stringify(b));
}

Object.assign(globalThis, { press });
