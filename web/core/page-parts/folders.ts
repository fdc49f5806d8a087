// Most folders of the panel load when they are needed: with their first page, or when somebody calls one of their
// functions by name. What is there from the start stays small, however many pages there are.
//
//   const matters = folder(() => import("./matters/pages"), "matterChatAsksHydrate");
//   route("matters/:id", { …, desktop: matters((pages, { id }) => pages.viewMatters(id)) });
//
// The names are functions of the folder that others call: until it is there, a stand-in loads it and then calls them.

import type { Route } from "../address";
import { inTime } from "../asking";
import { knowsPageBefore } from "../back-stack";
import { type Exposed, expose, type Named } from "../by-name";
import { whenIdle } from "../idle";
import { isPhonePage } from "../layout";
import { draw, element, html } from "../markup";
import { $view, viewGuard } from "../page";
import { api } from "../requests/daemon";
import { LOADING, messageOf, toasts } from "../toasts/toast";
import { mShell } from "./phone-frame";

/** Only a function that returns nothing, or a promise, and that takes no event can be called before it is there. */
type CanWait<F> = F extends (...args: infer P) => infer R
  ? // biome-ignore lint/suspicious/noConfusingVoidType: the results of functions are told apart here
    [R] extends [void | Promise<unknown>]
    ? [Extract<P[number], Event>] extends [never]
      ? F
      : never
    : never
  : never;
type NamesThatCanWait = {
  [K in keyof Named]: CanWait<Named[K]> extends never ? never : K;
}[keyof Named];

type Draw<S> = (segments: S, route: Route) => unknown;

const SAYS_SO_AFTER_MS = 100;
/** Long after the first screen: then a panel left open finds its pages even when a new version has replaced them. */
const IDLE_MS = 10_000;

const loads: (() => Promise<unknown>)[] = [];

/** How many of them load right after the first screen. */
let first = 0;
/** Most buttons lead to the folders that were named until now. */
export function theseLoadFirst(): void {
  first = loads.length;
}

/** Names a folder that loads later. The result makes pages of it for `routes.ts`. */
export function folder<M>(load: () => Promise<M>, ...names: NamesThatCanWait[]) {
  let pages: M | undefined;
  let loading: Promise<M> | undefined;
  let hasFailed = false;
  let missing = "";
  let tries = 0;
  const get = (): Promise<M> => {
    // A browser may remember that it couldn't get a script, and only asks again under another address.
    loading ??= (missing ? (import(`${missing}?${++tries}`) as Promise<M>) : load()).then(
      (loaded) => {
        if (hasFailed) notice?.remove();
        pages = loaded;
        return loaded;
      },
      (failure) => {
        // The next one asks again.
        loading = undefined;
        hasFailed = true;
        missing = /https?:[^\s?]+/.exec(String(failure))?.[0] ?? missing;
        throw failure;
      },
    );
    return loading;
  };
  loads.push(get);
  for (const name of names) standIn(name, get);

  return <S>(page: (pages: M, segments: S) => unknown): Draw<S> =>
    async (segments, route) => {
      if (pages) return page(pages, segments);
      const alive = viewGuard();
      // Only the page itself knows where it leads back to when the tab knows no earlier one.
      const back = () => (knowsPageBefore() ? "#/" : undefined);
      const timer = setTimeout(() => alive() && draw(frame(route, back()), LOADING), SAYS_SO_AFTER_MS);
      try {
        // The page says by itself that its data is on the way.
        const loaded = await inTime(get()).finally(() => clearTimeout(timer));
        if (alive()) await page(loaded, segments);
      } catch (failure) {
        if (pages) throw failure;
        if (alive()) sayWhyNot(frame(route, "#/"), failure);
      }
    };
}

const table = globalThis as unknown as Record<string, (...args: unknown[]) => unknown>;

/** Stands there for as long as something is missing. */
let notice: Element | undefined;

/**
 * Loads the folder, and then calls its function. Where the folder can't be had, the call is over, and each press is told so. What
 * a page calls by itself, as for a card in a conversation, it has to call again with its next read, until the card is there.
 */
function standIn(name: string, load: () => Promise<unknown>): void {
  table[name] = async (...args) => {
    const itself = table[name];
    const alive = viewGuard();
    const isPressed = window.event instanceof UIEvent;
    try {
      await inTime(load());
    } catch (failure) {
      if (isPressed || !notice?.isConnected) sayMissing(failure);
      return;
    }
    // What the owner has asked for belongs to the page that they were on. The folder has put its own function in this place.
    if (alive() && table[name] !== itself) return table[name]!(...args);
  };
}

/** Of a script that several folders share, a browser may remember under any address that it couldn't get it. */
function sayMissing(failure: unknown): void {
  notice?.remove();
  notice = element(
    html`<div class="toast toast-error" role="alert"><span>没能打开：${messageOf(failure)}</span><button type="button" class="link-btn" onclick="${on.loadPageAgain()}">再试一次</button></div>`,
  );
  toasts().append(notice);
}

/** Where the page says that it is loading, or why it can't. */
const frame = ({ title }: Route, back?: string): HTMLElement =>
  isPhonePage() ? mShell({ title, back }) : $view();

function sayWhyNot(host: HTMLElement, failure: unknown): void {
  draw(
    host,
    html`<div class="empty"><p>这一页没能载入</p><p class="err">${messageOf(failure)}</p><button type="button" class="btn ghost" onclick="${on.loadPageAgain()}">再试一次</button></div>`,
  );
}

/** The whole page: what is missing may belong to a version that has been replaced. In a tunnel nothing would be left of it. */
const loadPageAgain = (): Promise<void> => api("/api/health").then(() => location.reload(), sayMissing);

/** Loads the folders that aren't there yet, one after the other, whenever the page is idle. */
export async function loadFolders(upTo = loads.length): Promise<void> {
  for (const load of loads.slice(0, upTo)) {
    await new Promise<void>((done) => {
      if ("requestIdleCallback" in globalThis) requestIdleCallback(() => done());
      else done();
    });
    // One that can't be loaded now is asked for again when it is needed.
    await inTime(load()).catch(() => {});
  }
}

/** Does so once the panel has been left alone for a while; the first ones load right after the first screen. */
export function loadFoldersWhenIdle(): void {
  const { connection } = navigator as { connection?: { saveData?: boolean } };
  // Whoever saves data may have gone again before they need more than conversations.
  whenIdle(() => void loadFolders(connection?.saveData ? 1 : first));
  setTimeout(loadFolders, IDLE_MS);
}

const on = expose({ loadPageAgain });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
