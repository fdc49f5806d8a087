// The one way to do something at the daemon. One press is one request: nothing is sent again by itself, since its owner may
// have decided otherwise on another device. The outcome reaches them wherever they are, typed words count as saved only when
// they are, and an answer that was lost is looked up instead of guessed. A page says what it alone knows: the request, and what
// the deed is called when it isn't done.
//
//   const done = await deed("群没退出", (send) => send(`${pathOf(gid)}/leave`, "POST"), { at: theButton });
//   if (done) toast("已退出");

import { atMost, lastWord } from "../asking";
import { beginAnother, PATIENCE_MS } from "../by-name";
import { busy, complainOn } from "../input/button-words";
import { isPhonePage } from "../layout";
import { isInSight, reread, topLayer, viewGuard } from "../page";
import { refreshPage } from "../redraw";
import { messageOf, toast, toasts } from "../toasts/toast";
import { LANG, t } from "../words/labels";
import { ApiError, change, isBack, isDefinite, isMissing, isOffline } from "./daemon";
import { titleOf, wordsLeave, wordsWait } from "./unsaved";

type Place = Element | ((why: string) => boolean) | null | undefined;

/** What stands in for the answer; why it has failed; false when it wasn't done; undefined when nobody knows. */
export type Found<T> = T | Error | false | undefined;

export type Send = typeof change;

/** Finds out whether something was done although no answer came. */
export class Look<T> {
  constructor(
    readonly find: () => Promise<Found<T>>,
    /** What has to be read before, so that it can be told apart. */
    readonly before?: Promise<unknown>,
  ) {}
}

/**
 * Whether something has become so: what was so before is no proof. `before` is what the page knew when it sent, or else reads
 * first, or what the press itself tells; without it nobody knows.
 */
export function hasBecome<S, T>(
  before: S | undefined | Promise<S | undefined>,
  read: () => Promise<NoInfer<S> | undefined>,
  isSo: (now: NoInfer<S>, before: NoInfer<S>) => Found<T>,
): Look<T> {
  const known = Promise.resolve(before).catch(() => undefined);
  return new Look(
    async () => {
      const was = await known;
      if (was === undefined || isDone(isSo(was, was))) return undefined;
      const now = await read();
      return now === undefined ? undefined : isSo(now, was);
    },
    before instanceof Promise ? known : undefined,
  );
}

/** For what is to end, or to be taken away, when the owner has it before them. `isThere` may not know. */
export const hasEnded = (isThere: () => Promise<boolean | undefined>): Look<boolean> =>
  hasBecome<boolean, boolean>(true, isThere, (is) => !is);

/** For what is to be there afterwards, or to hold. */
export const hasBegun = (isThere: () => Promise<boolean | undefined>): Look<boolean> =>
  hasBecome<boolean, boolean>(false, isThere, (is) => is);

/** For what is set: it was done if it holds, whatever held before. Stands in with what was read. */
export const holds = <S extends object | undefined>(
  read: () => Promise<S>,
  isSo: (now: S) => boolean,
): Look<S> =>
  new Look(async () => {
    const now = await read();
    return isSo(now) && now;
  });

/** For what the daemon doesn't know any more once it was taken away. */
export const isGone = (read: () => Promise<unknown>): Look<boolean> =>
  hasEnded(() =>
    read().then(
      () => true,
      (failure) => (isMissing(failure) ? false : undefined),
    ),
  );

const isDone = <T>(found: Found<T>): found is T =>
  found !== false && found !== undefined && !(found instanceof Error);

export interface DeedOptions<T> {
  /**
   * Where it was done: a button, which on the phone says itself why not, and meanwhile what stands in its `data-busy`; the
   * line of a form for what is wrong; or what says why not in the page's own place, and whether that is seen.
   */
  readonly at?: Place;
  /**
   * Names the very thing that is set, such as one friend's name. The next word on it waits for the one before, so the last one
   * holds. One that was overtaken returns nothing and says nothing.
   */
  readonly sets?: string;
  /**
   * Tells whether it was done although no answer came. Without it nobody knows, and the page is read again.
   */
  readonly look?: Look<T>;
  /** It stops something, so it waits for no word before it, and another press doesn't wait for its answer. */
  readonly stops?: boolean;
}

/** What a deed gives back: what `work` did, or true where that gives nothing. */
// biome-ignore lint/suspicious/noConfusingVoidType: it is what such work gives
type Done<T> = [T] extends [void] ? true : T;

/**
 * Does what the owner has asked for and returns the daemon's answer. Undefined when it wasn't done; they know why by then.
 *
 * `failed` names the deed: "群没建成". The daemon's own sentence needs nothing around it where the deed was done; `{message}`
 * in `failed` puts the reason there in any case: "保存失败：{message}".
 */
export async function deed<T>(
  failed: string,
  work: (send: Send) => Promise<T>,
  options?: DeedOptions<T>,
): Promise<Done<T> | undefined> {
  return (await attempt(failed, work, options)).done;
}

/** Nothing was sent: while it was read how things stand, the owner has decided otherwise. */
class Overtaken extends Error {}

/** The last failure that was told, and the request that had failed. */
let told: { readonly request: string; readonly line: Element | null } | undefined;

/** A deed that also tells whether anything of it may have arrived. */
export async function attempt<T>(
  failed: string,
  work: (send: Send) => Promise<T>,
  { at, sets, look, stops }: DeedOptions<T> = {},
): Promise<{ done?: Done<T>; arrived: boolean }> {
  const asker = whoAsks();
  const word = sets === undefined ? undefined : lastWord(sets);
  const isOvertaken = () => word?.isLast === false;
  /** What has left, and whether it has arrived, as far as anybody knows. */
  const sent: { readonly settle: (arrived: boolean) => void; arrived?: boolean }[] = [];
  let request = "";
  // The very same request would join the one that is still out (daemon.ts). What is set never does, since something else may have
  // been set in between, and what stops something only for a moment.
  const hangs = stops ? STOP_MS : sets === undefined ? undefined : 0;
  const send: Send = async (path, method, body, headers, hangsAfterMs = hangs) => {
    if (isOvertaken()) throw new Overtaken();
    request = `${method} ${path} ${JSON.stringify(body)}`;
    // Whoever tries again has read it, and it may not be so in a moment.
    if (told?.request === request) told.line?.remove();
    const one: (typeof sent)[number] = { settle: wordsLeave(path, body, sets !== undefined) };
    sent.push(one);
    try {
      const answer = await change<never>(path, method, body, headers, hangsAfterMs);
      one.arrived = true;
      return answer;
    } catch (failure) {
      if (isDefinite(failure)) one.arrived = false;
      throw failure;
    }
  };
  /** Ends all that was sent; `unanswered` is what has become of requests without an answer. */
  const end = (unanswered: "arrived" | "lost" | "unknown", done?: Done<T>) => {
    for (const one of sent) {
      if (unanswered !== "unknown") one.arrived ??= unanswered === "arrived";
      one.settle(one.arrived === true);
    }
    return { done: isOvertaken() ? undefined : done, arrived: sent.some((one) => one.arrived !== false) };
  };
  if (stops) setTimeout(beginAnother, STOP_MS);
  const over = begin(at, sets !== undefined);
  try {
    const isAhead = word && !stops && (await wordsWait(word.turn));
    if (look?.before) await wordsWait(atMost(SOON_MS, look.before));
    if (isOvertaken()) return end("unknown");
    const answer = ((await work(send)) ?? true) as Done<T>;
    if (isAhead) word.over.then(() => (isOvertaken() ? undefined : sayWhoWon(failed, look, asker)));
    return end("arrived", answer);
  } catch (failure) {
    const last = sent.at(-1);
    // The page has found a refusal in the answer. A read behind it that fails takes nothing back.
    if (last?.arrived && isOwn(failure)) last.arrived = false;
    const find = async () => !isOvertaken() && (look ? look.find() : undefined);
    const found = isDefinite(failure) ? false : await lookUp(look && find);
    // Nobody needs words any more in whose place there are others.
    if (isDone(found) || isOvertaken()) return end("arrived", isDone(found) ? (found as Done<T>) : undefined);
    // What the page does about it comes first, and then how things stand.
    if (found === undefined) setTimeout(() => showHowItStands(at, asker));
    else told = { request, line: tell(at, failed, found || failure, asker) };
    // It may have been deleted elsewhere, and the page can say so. A reason that stands in the page itself stays there.
    const isInPage = at && !(at instanceof HTMLButtonElement);
    if (isMissing(failure) && !isInPage && asker.isHere()) reread();
    return end(found === undefined ? "unknown" : "lost");
  } finally {
    over();
    word?.end();
  }
}

/** An earlier word on the same thing was so slow that it may have arrived after this one. */
async function sayWhoWon(failed: string, look: Look<unknown> | undefined, asker: Asker): Promise<void> {
  const earlier = new Error(t("先前那一次到得更晚，现在以它为准"));
  const found = await lookUp(look && (async () => (await look.find()) || earlier));
  if (found === undefined) return showHowItStands(undefined, asker);
  if (found !== earlier) return;
  tell(undefined, failed, earlier, asker);
  if (asker.isHere()) refreshPage();
}

/** Where something was asked for: what lay over the page, the title of either, and whether the page is still there. */
interface Asker {
  readonly title: string;
  readonly isHere: () => boolean;
  readonly layer: Element | undefined;
}

/** What the page is called; a conversation beside others is none. */
function titleOfPage(): string {
  const heading = document.querySelector("#view h1:not([data-conversation] *)");
  return (heading?.querySelector("[data-no-i18n]") ?? heading)?.textContent ?? "";
}
function whoAsks(): Asker {
  const layer = topLayer();
  return { title: (layer && titleOf(layer)) || titleOfPage(), isHere: viewGuard(), layer };
}

/** A second press this soon is a double click. */
const STOP_MS = 1000;
const SOON_MS = 3000;
const LONG_MS = 20_000;
const LOOKS = 3;
/** Whatever has looked for so long isn't asked once more. */
const ENOUGH_MS = 10_000;
const AGAIN_MS = 2000;

const after = (ms: number): Promise<void> => new Promise((over) => setTimeout(over, ms));

/**
 * For a `look` at work whose answer comes at its end: asks until `read` gives something, or until that has taken too long. A
 * read that fails is asked again.
 */
export async function whenOver<T>(
  read: () => Promise<T | undefined>,
  patienceMs = PATIENCE_MS,
): Promise<T | undefined> {
  for (const until = Date.now() + patienceMs; Date.now() < until; await after(AGAIN_MS)) {
    const outcome = await read().catch(() => undefined);
    if (outcome !== undefined) return outcome;
  }
  return undefined;
}

/** The connection may still be down, and the daemon still busy with what it was asked for. */
async function lookUp<T>(look?: () => Promise<Found<T>>): Promise<Found<T>> {
  if (!look) return undefined;
  await atMost(LONG_MS, isBack());
  let found: Found<T>;
  const until = Date.now() + ENOUGH_MS;
  for (let times = 0; times < LOOKS && Date.now() < until; times++) {
    if (times > 0) await after(AGAIN_MS);
    found = await look().catch(() => undefined);
    if (found !== false && found !== undefined) break;
  }
  return found;
}

/** What a page finds wrong in an answer; all others come from the daemon or the connection. */
const isOwn = (failure: unknown): boolean =>
  ![ApiError, TypeError, SyntaxError, Overtaken].some((kind) => failure instanceof kind);

/** Nobody says whether it was done. The page does, once it has been read again. */
async function showHowItStands(at: Place, asker: Asker): Promise<void> {
  const refreshed = isBack().then(() => (asker.isHere() ? refreshPage() : undefined));
  await atMost(SOON_MS, refreshed);
  const why = t("连接断了一下，不知道办成没有。先看看现在的样子，再决定要不要重来。");
  if (saysAt(at, why)) return;
  const { layer, title } = asker;
  // What was asked for in a drawer that is closed is told with its title, too.
  const isClosed = layer?.isConnected === false && title !== "";
  toast(isClosed ? `${title} · ${why}` : fromItsPage(why, asker), "error");
}

/** The page recovers when the computer is back; what the owner has asked for in the meantime doesn't. */
const reasonFor = (failure: unknown): string =>
  isOffline(failure) ? t("你的电脑当前离线") : messageOf(failure);

/** Whether the daemon has said why, rather than a number. */
const isSentence = (failure: unknown): boolean =>
  failure instanceof Error &&
  failure.name === "Error" &&
  isDefinite(failure) &&
  !/^HTTP \d+$/.test(failure.message) &&
  !isOffline(failure);

/** `failed` has a place for the reason. */
const HAS_PLACE = /\{message\}/;

/** The daemon speaks Chinese: alone, that may tell the owner of an English panel nothing. */
const isForeign = (words: string): boolean => LANG === "en" && /[\u3400-\u9fff]/.test(words);

/** Why it wasn't done. The daemon's own sentence is enough where one sees what was being done. */
function reasonIn(failed: string, failure: unknown, isSeen: boolean): string {
  const isEnough = isSeen && isSentence(failure) && !HAS_PLACE.test(failed);
  if (isEnough && !isForeign(messageOf(failure))) return messageOf(failure);
  return t(HAS_PLACE.test(failed) ? failed : `${failed}：{message}`, { message: reasonFor(failure) });
}

/** What the owner has asked for on another page is told with its title. */
const fromItsPage = (words: string, { title, isHere }: Asker): string =>
  isHere() || !title ? words : `${title} · ${words}`;

/** Says something where the deed was done; false when nobody would see it there. */
function saysAt(at: Place, why: string): boolean {
  if (typeof at === "function") return at(why);
  const isButton = at instanceof HTMLButtonElement;
  if (!at?.isConnected || (isButton && !(isPhonePage() && isInSight(at)))) return false;
  if (isButton) complainOn(at, why);
  else at.textContent = why;
  return true;
}

/** Gives the line that says it, unless the page does. */
function tell(at: Place, failed: string, failure: unknown, asker: Asker): Element | null {
  // A button has to say itself that it has failed.
  const onButton = at instanceof HTMLButtonElement && !HAS_PLACE.test(failed);
  const there = onButton ? reasonIn("失败", failure, false) : reasonIn(failed, failure, true);
  if (saysAt(at, there)) return null;
  // A form that is gone no longer says what was being done.
  const isSeen = asker.isHere() && asker.layer?.isConnected !== false && (!at || isShown(at));
  toast(fromItsPage(reasonIn(failed, failure, isSeen), asker), "error");
  return toasts().lastElementChild;
}
const isShown = (at: Place): boolean => at instanceof Element && at.isConnected;

/** The deed is under way, until the returned function is called. Beside the line of a form, its button says so. */
function begin(at: Place, isSet: boolean): () => void {
  if (!(at instanceof Element)) return () => {};
  if (at instanceof HTMLButtonElement) return busy(at, isSet);
  at.textContent = "";
  const button = at.closest("form, [aria-modal=true]")?.querySelector<HTMLButtonElement>("button[data-busy]");
  return button ? busy(button, isSet) : () => {};
}
