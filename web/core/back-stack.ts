// The way back inside the panel. The browser's own history also holds the steps back, and in a tab that was
// opened by a link it holds nothing of the panel at all. So each tab keeps the addresses that led to the current
// one, and the back buttons of both layouts follow those; without an earlier address they lead to the page's
// parent.

import { currentAddress, setShownAddress } from "./address";
import { latest } from "./asking";
import { byName, type Exposed, expose } from "./by-name";
import { perTab, stored } from "./stored";

const M_NAV_MAX = 60;
const storedStack = stored("qz.mnav", [""], perTab);

/** Addresses with their queries, oldest first; the last is the current one. */
let _mNav: string[] = [];
/** The next change of the address is our own step back, and the stack is already cut to its target. */
let _mNavBacking = false;
/** The next change of the address takes the place of the current one. */
let _mNavReplaceNext = false;

/** The stack once the address has become `to`. */
export function mNavNext(stack: readonly string[], to: string, backing: boolean, replace: boolean): string[] {
  const next = replace ? stack.slice(0, -1) : [...stack];
  if (next.at(-1) === to) return next;
  if (backing) return [...next, to];
  // The browser's back button, a gesture or a link to the page before: each is one step back.
  if (next.at(-2) === to) return next.slice(0, -1);
  return [...next, to].slice(-M_NAV_MAX);
}

/** Where back leads from `current`, and the stack that is left then. */
export function mNavBackTarget(
  stack: readonly string[],
  current: string,
  fallback?: string,
): { to: string; stack: string[] } {
  const at = stack.lastIndexOf(current);
  const before = stack[at - 1];
  if (before !== undefined && before !== current) return { to: before, stack: stack.slice(0, at) };
  return { to: fallback || "#/", stack: [] };
}

/** By the first segment of a page: the address that led into that part of the panel, since the panel was loaded. */
const entrances = new Map<string, string>();
const partOf = (address: string) => address.slice(2).split(/[/?]/)[0]!;

/** Where the owner was before this part of the panel; nothing when it was opened directly. */
export const enteredFrom = (part: string): string | undefined => entrances.get(part);

function recordAddress({ oldURL }: HashChangeEvent): void {
  const before = new URL(oldURL).hash || "#/";
  const part = partOf(currentAddress());
  if (!_mNavReplaceNext && partOf(before) !== part) entrances.set(part, before);
  _mNav = mNavNext(_mNav, currentAddress(), _mNavBacking, _mNavReplaceNext);
  _mNavBacking = _mNavReplaceNext = false;
  storedStack.set(_mNav);
}

const names = latest();

/** The page stays and only its address changes: a step back still leads away from it. */
export function renamePage(address: string): void {
  const { href } = location;
  const isLatest = names();
  // What lies over the page steps back as it closes (surfaces/history.ts), and only the entry below has the page's name.
  if (history.state?.layers && history.state.at === href) {
    const rename = () => isLatest() && location.href === href && renamePage(address);
    addEventListener("popstate", rename, { once: true });
    return;
  }
  try {
    history.replaceState(null, "", address);
  } catch {
    // Browsers refuse when there were too many of late.
    location.hash = address;
    return;
  }
  setShownAddress();
  _mNav = mNavNext(_mNav, currentAddress(), false, true);
  storedStack.set(_mNav);
}

/** Takes up the tab's stack and records every address from now on. */
export function startBackStack(): void {
  _mNav = mNavNext(storedStack.get(), currentAddress(), false, false);
  storedStack.set(_mNav);
  addEventListener("hashchange", recordAddress);
}

/** Whether the address that has just been opened is the one before; only until it is recorded. */
export const isStepBack = (): boolean => _mNavBacking || _mNav.at(-2) === currentAddress();

/** Whether a step back leads to a page that the tab has seen, and not to a parent. */
export const knowsPageBefore = (): boolean => mNavBackTarget(_mNav, currentAddress()).stack.length > 0;

/** Opens an address; on the phone, the address that is open already is drawn again. */
export function mGo(address: string): void {
  const before = location.href;
  location.hash = address;
  if (location.href !== before) return;
  _mNavBacking = false;
  byName.mobileRender?.();
}

/** Another page takes the place of the current one, and no step back leads there again. */
export function replaceAddress(address: string): void {
  _mNavReplaceNext = true;
  location.replace(address);
}

/** One step back, or to `parent` when the tab knows no earlier address. */
export function mBack(parent?: string): void {
  const { to, stack } = mNavBackTarget(_mNav, currentAddress(), parent);
  _mNav = stack;
  _mNavBacking = stack.length > 0;
  storedStack.set(_mNav);
  mGo(to);
}

/** Out of a part of the panel, whatever the tab has seen there: from `address` on, back leads to parents again. */
export function mLeave(address: string): void {
  _mNav = [];
  mGo(address);
}

export const on = expose({ mGo, mBack, mLeave, qzBack: mBack });
declare module "./by-name" {
  interface Named extends Exposed<typeof on> {}
}
