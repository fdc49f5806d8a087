// When the same is asked or done several times: only the latest answer counts, a second call joins the first, and of what is
// set the last word holds.

import { PATIENCE_MS } from "./by-name";
import { nothingHappens } from "./nothing-happens";

/**
 * Of several requests for the same place only the latest may draw, whatever order the answers come in:
 *
 *   const ask = latest();
 *   const isLatest = ask();
 *   const reply = await api("/api/…");
 *   if (isLatest()) draw(…);
 */
export function latest(): () => () => boolean {
  let turn = 0;
  return () => {
    const mine = ++turn;
    return () => mine === turn;
  };
}

/** Scripts may get no answer, as anything else may. Nobody waits for them for ever, though they may still come. */
export function inTime<T>(loading: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout>;
  const tooLate = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new DOMException("", "TimeoutError")), PATIENCE_MS);
  });
  return Promise.race([loading, tooLate]).finally(() => clearTimeout(timer));
}

/** Waits for something, but no longer than that. Nobody hears then what comes of it. */
export function atMost<T>(ms: number, work: Promise<T>): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout>;
  const enough = new Promise<undefined>((over) => {
    timer = setTimeout(() => over(undefined), ms);
  });
  return Promise.race([work, enough]).finally(() => clearTimeout(timer));
}

/** While the action is under way, another call joins it instead of beginning a second one. */
export function once<P extends unknown[], R>(action: (...args: P) => Promise<R>): (...args: P) => Promise<R> {
  let underWay: Promise<R> | undefined;
  return (...args) => {
    underWay ??= action(...args).finally(() => {
      underWay = undefined;
    });
    return underWay;
  };
}

/** As `once`, for each of many things by itself, told apart by the first argument. */
export function onceEach<K, P extends unknown[], R>(
  action: (key: K, ...args: P) => Promise<R>,
): (key: K, ...args: P) => Promise<R> {
  const underWay = new Map<K, Promise<R>>();
  return (key, ...args) => {
    const begun = underWay.get(key) ?? action(key, ...args).finally(() => underWay.delete(key));
    underWay.set(key, begun);
    return begun;
  };
}

interface Word {
  isLast: boolean;
  /** It is through, and so are all before it. */
  readonly over: Promise<unknown>;
}
/** By what is set, what was said last of it. */
const words = new Map<string, Word>();

/** An earlier word may take so long to arrive before the next one leaves. */
const EARLIER_MS = 5000;

/** Of the same thing the last word holds. The deed (deed.ts) that sets it lets earlier ones go first, and calls `end`. */
export function lastWord(thing: string) {
  const earlier = words.get(thing);
  if (earlier) {
    earlier.isLast = false;
    nothingHappens(`${thing} is set once more, and only the last word on it holds`);
  }
  /** Resolves when it may leave: to whether an earlier one is still out, and may arrive after it. */
  const turn = new Promise<boolean>((over) => {
    if (!earlier) return over(false);
    earlier.over.then(() => over(false));
    setTimeout(over, EARLIER_MS, true);
    // Afterwards nothing leaves this page any more.
    addEventListener("pagehide", () => over(true), { once: true });
  });
  let end = (): void => {};
  const own = new Promise<void>((over) => {
    end = over;
  });
  const mine = { isLast: true, over: Promise.all([earlier?.over, own]), turn, end };
  words.set(thing, mine);
  mine.over.then(() => words.get(thing) === mine && words.delete(thing));
  return mine;
}

/**
 * For a page that shows what the owner wants before it is so: `save` learns whether its own wish is still the last, and only
 * then shows how it went.
 *
 *   const show = lastWish(async (on: boolean, isLast) => { … });
 */
export function lastWish<W>(
  save: (wish: W, isLast: () => boolean) => Promise<void>,
): (wish: W) => Promise<void> {
  const ask = latest();
  return (wish) => save(wish, ask());
}
