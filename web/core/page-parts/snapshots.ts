// Pictures of phone pages. A page that asks for one shows at once what it showed last time, and its fresh data
// replaces that as soon as it is there. Pages ask with `picture` (show.ts), or by using `mSpin` as their loading state.
// The browser keeps them, so whatever only the page itself should show asks for none.

import { currentAddress } from "../address";
import { draw, trusted } from "../markup";
import { dict, type Shaped } from "../shape";
import { stored } from "../stored";
import { LOADING } from "../toasts/toast";
import { LANG } from "../words/labels";

const M_SNAP_MAX = 12;
/** Lengths of markup, in characters: of one page, and of all pages together. */
const M_SNAP_BYTES = 400_000;
const M_SNAP_TOTAL = 2_500_000;

const CONTROLS = "input, textarea, select, button:is(.btn:not(.stop), .icon-btn)";

/** By address, query included. */
const SNAPSHOTS = dict({ html: "", at: 0, lang: "" });
type Snapshots = Shaped<typeof SNAPSHOTS>;
const snapshotStore = stored("qz.mSnap.v1", SNAPSHOTS);

let _mSnaps: Snapshots | undefined;
/** The address of the page on screen, when that page wants a picture. */
let _mSnapRoute = "";

/** Read once: it is large. */
const mSnapStore = (): Snapshots => (_mSnaps ??= snapshotStore.get());

/**
 * The loading state of a phone page: its last picture, or else "载入中…". The page calls it right after it has
 * built its frame, and is remembered from then on. Says whether there was a picture.
 */
export function mSpin(screen: HTMLElement | null | undefined): boolean {
  if (!screen) return false;
  keepPicture(screen);
  const last = mSnapStore()[_mSnapRoute];
  const picture = last?.lang === LANG ? last.html : "";
  // What this very page had drawn, every value in it escaped then.
  draw(screen, picture ? trusted(picture) : LOADING);
  if (picture && screen.firstElementChild) pictures.add(screen.firstElementChild);
  // The picture takes no words and does nothing: the page that replaces it does. Its rows may be opened, and what stops
  // something never waits.
  for (const control of screen.querySelectorAll<HTMLElement>(CONTROLS)) {
    control.toggleAttribute("disabled", true);
    control.dataset.passing = "";
  }
  return picture !== "";
}

/** What each picture begins with. */
const pictures = new WeakSet<Element>();
/** Nothing has taken the place of the picture there yet. */
export const showsPicture = (screen: Element): boolean =>
  screen.firstElementChild !== null && pictures.has(screen.firstElementChild);

/** Has the page in this screen remembered when it is left; for one that needs no loading state. */
export function keepPicture(screen: HTMLElement): void {
  _mSnapRoute = currentAddress();
  screen.dataset.snap = "1";
}

/** Remembers how the page on screen looks, if it wants that and has anything to show. */
export function mSnapSave(): void {
  const screen = document.getElementById("m-screen");
  if (!_mSnapRoute || screen?.dataset.snap !== "1") return;
  const first = screen.firstElementChild;
  if (!first || (first.classList.contains("spin") && !first.nextElementSibling)) return;
  // A page within the page is no picture: it would load again, by an address that was meant for once.
  if (screen.querySelector("[data-failed], iframe")) return;
  const markup = screen.innerHTML;
  if (markup.length > M_SNAP_BYTES) return;
  const snapshots = mSnapStore();
  snapshots[_mSnapRoute] = { html: markup, at: Date.now(), lang: LANG };
  dropOldest(snapshots, _mSnapRoute);
  snapshotStore.set(snapshots);
}

function dropOldest(snapshots: Snapshots, newest: string): void {
  const age = (address: string) => (address === newest ? Number.POSITIVE_INFINITY : snapshots[address]!.at);
  const addresses = Object.keys(snapshots).sort((a, b) => age(b) - age(a));
  let total = 0;
  for (const [position, address] of addresses.entries()) {
    total += snapshots[address]!.html.length;
    if (position >= M_SNAP_MAX || total > M_SNAP_TOTAL) delete snapshots[address];
  }
}

/** Saves the page that is being left; the next one hasn't asked for a picture yet. */
export function leaveSnapshot(): void {
  mSnapSave();
  _mSnapRoute = "";
}
