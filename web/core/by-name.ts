// Functions that are reached by their name: from handlers written into markup, from the host shells, and from
// folders that may not import the folder of the function (calls go up by name, imports only go down).
//
//   export const on = expose({ sessOpen });                 // at the foot of the file that owns sessOpen
//   declare module "../core/by-name" {
//     interface Named extends Exposed<typeof on> {}
//   }
//
//   html`<button onclick="${on.sessOpen(row.id)}">`         // in markup: the compiler checks the call
//   byName.sessOpen?.(id)                                   // elsewhere: perhaps not loaded on this page

import { jsArg, Markup, quoted } from "./markup";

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

/** Writes a call into markup of a function that a higher folder owns; without that folder it does nothing. */
export function callUp<K extends keyof Named>(name: K, ...args: Arguments<Parameters<Named[K]>>): Markup {
  return new Markup(`window.${name}?.(${args.map(argument).join(",")})`);
}

/** Puts functions on the window and returns, for each, a function that writes a call of it into markup. */
export function expose<T extends Record<string, AnyFunction>>(
  functions: T,
): { readonly [K in keyof T]: CallWriter<T[K]> } {
  Object.assign(globalThis, functions);
  const writers = Object.entries(functions).map(([name, fn]) => {
    const write = (...args: unknown[]) => new Markup(`${name}(${args.map(argument).join(",")})`);
    return [name, Object.assign(write, { fn })];
  });
  return Object.fromEntries(writers);
}
