// What almost every question to the daemon needs: only the latest answer counts, an action that fails says why, and a
// second click doesn't do it twice.

import { type ApiError, api, mayHaveArrived, pageLeft } from "./daemon";
import { messageOf, toast } from "./feedback";
import { t } from "./labels";
import { reread } from "./page";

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

const SOON_MS = 3000;

/** Whether the daemon is there. One that hangs mustn't keep a failure from its owner. */
async function answersSoon(): Promise<boolean> {
  const late = new Promise<boolean>((over) => setTimeout(over, SOON_MS, false));
  const answer = api("/api/health").then(
    () => true,
    () => false,
  );
  return Promise.race([answer, late]);
}

/** What the owner has asked for on another page is told with the name of that page. */
function fromItsPage(failure: unknown, words: string): string {
  const page = pageLeft(failure);
  return page ? `${page} · ${words}` : words;
}

/** The page recovers when the computer is back; what the owner has asked for in the meantime doesn't. */
const isOffline = (failure: unknown): boolean => (failure as ApiError).tunnelOffline === true;
const reasonFor = (failure: unknown): string =>
  isOffline(failure) ? t("你的电脑当前离线") : messageOf(failure);

/** Why something failed, in the place of `{message}`. */
export const whatFailed = (failed: string, failure: unknown): string =>
  fromItsPage(failure, t(failed, { message: reasonFor(failure) }));

/**
 * The same without the page. What got no answer may have been done all the same; if the daemon is there, the page then shows
 * how things stand.
 */
async function whyNot(failed: string, failure: unknown): Promise<string> {
  const isThere = mayHaveArrived(failure) && (await answersSoon());
  if (!isThere) return t(failed, { message: reasonFor(failure) });
  reread();
  return t("连接断了一下，不知道办成没有。先看看现在的样子，再决定要不要重来。");
}

/**
 * Does what the owner has asked for and returns its result. When it fails, a toast says why, in the place of
 * `{message}`, and the result is undefined.
 */
export async function attempt<T>(failed: string, work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await work();
  } catch (failure) {
    toast(fromItsPage(failure, await whyNot(failed, failure)), "error");
    return undefined;
  }
}

/** What browsers report has another name than an error of the daemon's or the panel's. */
const isSentence = (failure: unknown): failure is Error =>
  failure instanceof Error &&
  failure.name === "Error" &&
  !/^HTTP \d+$/.test(failure.message) &&
  !isOffline(failure) &&
  !mayHaveArrived(failure);

/**
 * The daemon refuses most things in a sentence of its own, which needs nothing around it where the deed was done. On another
 * page, and where there is only a number or a broken connection, `failed` names the deed.
 */
export function inWords(failed: string, failure: unknown): string {
  return saysEnough(failure) ? messageOf(failure) : whatFailed(failed, failure);
}

const saysEnough = (failure: unknown): boolean => isSentence(failure) && pageLeft(failure) === undefined;

/** `attempt` for what is refused in a sentence. */
export async function attemptInWords<T>(failed: string, work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await work();
  } catch (failure) {
    const why = saysEnough(failure) ? messageOf(failure) : await whyNot(failed, failure);
    toast(fromItsPage(failure, why), "error");
    return undefined;
  }
}

/** The same for a form, which says it in a line of its own, or in a toast when that is gone by then. True when it is done. */
export async function attemptIn(
  line: Element,
  failed: string,
  work: () => Promise<unknown>,
): Promise<boolean> {
  line.textContent = "";
  try {
    await work();
    return true;
  } catch (failure) {
    const why = isSentence(failure) && line.isConnected ? messageOf(failure) : await whyNot(failed, failure);
    line.textContent = why;
    if (!line.isConnected) toast(fromItsPage(failure, why), "error");
    return false;
  }
}

/** What buttons say by themselves. */
const ownWords = new WeakMap<HTMLButtonElement, readonly Node[]>();

function wordsOf(button: HTMLButtonElement): readonly Node[] {
  const own = ownWords.get(button) ?? [...button.childNodes];
  ownWords.set(button, own);
  return own;
}

function sayOwnWords(button: HTMLButtonElement): void {
  button.classList.remove("says-why");
  button.replaceChildren(...wordsOf(button));
}

/** On the phone a button itself says what is wrong, until its owner has typed something else. */
export function complainOn(button: HTMLButtonElement, why: string): void {
  wordsOf(button);
  button.textContent = why;
  button.classList.add("says-why");
  const form = button.closest("form, [aria-modal=true]");
  form?.addEventListener("input", () => button.disabled || sayOwnWords(button), { once: true });
}

/**
 * The same as `attempt` for a button of the phone, which says that the work is under way, and why it failed. When the button
 * is gone by then, a toast says it. True when it is done.
 */
export async function attemptOn(
  button: HTMLButtonElement,
  underWay: string,
  failed: string,
  work: () => Promise<unknown>,
): Promise<boolean> {
  const name = wordsOf(button).map(({ textContent }) => textContent);
  button.disabled = true;
  button.classList.remove("says-why");
  button.textContent = t(underWay);
  try {
    await work();
    sayOwnWords(button);
    return true;
  } catch (failure) {
    const why = await whyNot(failed, failure);
    // Elsewhere it needs the name of the deed.
    if (!button.isConnected) toast(fromItsPage(failure, `${name.join("").trim()} · ${why}`), "error");
    complainOn(button, why);
    return false;
  } finally {
    button.disabled = false;
  }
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

/** The same for each of many things by itself, told apart by the first argument. */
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

const underWayIn = new WeakSet<Element>();

/** The same for each form by itself: another one may be open by the time of the answer, and wants its own. */
export async function onceIn(form: Element, action: () => Promise<unknown>): Promise<void> {
  if (underWayIn.has(form)) return;
  underWayIn.add(form);
  try {
    await action();
  } finally {
    underWayIn.delete(form);
  }
}

/**
 * For what is saved as soon as the owner presses it. While one answer is out only the latest wish waits, so quick
 * presses end in the last one. `save` learns whether its own is still the last, and then shows how it went:
 *
 *   const show = lastWish(async (on: boolean, isLast) => { … });
 */
export function lastWish<W>(
  save: (wish: W, isLast: () => boolean) => Promise<void>,
): (wish: W) => Promise<void> {
  let underWay: { readonly wish: string; readonly end: Promise<void> } | undefined;
  let waiting: (() => Promise<void>) | undefined;
  const begin = (wish: W): Promise<void> => {
    const end = save(wish, () => waiting === undefined).finally(() => {
      const next = waiting;
      underWay = waiting = undefined;
      return next?.();
    });
    underWay = { wish: JSON.stringify(wish), end };
    return end;
  };
  return (wish) => {
    if (!underWay) return begin(wish);
    waiting = JSON.stringify(wish) === underWay.wish ? undefined : () => begin(wish);
    return underWay.end;
  };
}
