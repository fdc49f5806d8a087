// An owner in a hurry: clicks twice, and once more before the answer is there; goes on to the next page before it comes.

import {
  click,
  follow,
  goTo,
  layers,
  leaveLayers,
  middleOf,
  openAgain,
  pressAll,
  RESTING_PLACE,
  type Steps,
  sameAt,
} from "./walk-press";
import { settle } from "./walk-settle";
import { slip } from "./walk-slip";
import { release, traffic } from "./walk-traffic";

/** Requests that leave twice, and answers that disturb the next page. */
export async function hurry(): Promise<string[]> {
  const address = location.hash;
  const faults: string[] = [];
  const reaching: Steps[] = [];
  placesOnNextPage ??= await lookAtNextPage(address);
  await pressAll(async (control, steps) => {
    const { deeds, reaches } = await pressThrice(control);
    const twice = new Set(deeds.filter((deed, i) => deeds.indexOf(deed) !== i));
    for (const deed of twice) faults.push(`${steps.join(" › ")} sends ${deed.slice(0, 100)} twice`);
    // The one that arrives last would win, whichever the owner wanted.
    if (twice.size === 0 && deeds.length > 1 && control.matches("[type=checkbox]"))
      faults.push(`${steps.join(" › ")} sends a second wish before the first is answered`);
    if (reaches) reaching.push(steps);
    faults.push(...(await slip(address, steps)));
  });
  faults.push(...(await leaveBehind(address, reaching)));
  return faults;
}

const frame = () => new Promise(requestAnimationFrame);

/** A double click, and a click after it. Tells what left before an answer came, and whether the answers reach further. */
async function pressThrice(control: Element): Promise<{ deeds: string[]; reaches: boolean }> {
  const place = middleOf(control);
  const goOn = standStill();
  traffic.holds = "everything";
  click(control, place);
  await frame();
  // What asks the daemon for nothing can't ask twice.
  if (traffic.waiting.length > 0) {
    click(document.elementFromPoint(place.x, place.y) ?? control, place, 2);
    // Until then the page may have been drawn anew.
    await frame();
    const again = sameAt(place, control);
    if (again) click(again, place);
    await frame();
  }
  const reaches = watchReach();
  // What is read first may be followed by what changes something.
  traffic.holds = "changes";
  release(({ deed }) => deed === "");
  await settle();
  traffic.holds = "nothing";
  const deeds = traffic.waiting.map(({ deed }) => deed);
  if (deeds.length > 0) {
    release();
    await settle();
  }
  goOn();
  return { deeds, reaches: reaches() };
}

let placesOnNextPage: ReadonlySet<string> | undefined;

async function lookAtNextPage(address: string): Promise<ReadonlySet<string>> {
  await goTo(RESTING_PLACE);
  const ids = [...document.querySelectorAll("#view, #view [id]")].map(({ id }) => id);
  await goTo(address);
  return new Set(ids);
}

/** From now on: whether a layer opens, another page, or something is drawn where the next page has something as well. */
function watchReach(): () => boolean {
  const here = location.hash;
  const before = layers();
  let draws = false;
  const watcher = new MutationObserver((changes) => {
    draws ||= changes.some(({ target }) => target instanceof Element && placesOnNextPage!.has(target.id));
  });
  watcher.observe(document.getElementById("view")!, { childList: true, subtree: true });
  return () => {
    watcher.disconnect();
    return draws || location.hash !== here || layers().some((layer) => !before.includes(layer));
  };
}

/** Ids that are made up by chance or from the time don't make another request of the same one. */
function standStill(): () => void {
  const { random } = Math;
  const now = Date.now();
  const uuid = crypto.randomUUID();
  const RealDate = Date;
  Math.random = () => 0.5;
  crypto.randomUUID = () => uuid;
  window.Date = new Proxy(RealDate, {
    construct: (real, args, made) => Reflect.construct(real, args.length > 0 ? args : [now], made),
    get: (real, name) => (name === "now" ? () => now : Reflect.get(real, name)),
  });
  return () => {
    Math.random = random;
    window.Date = RealDate;
    Reflect.deleteProperty(crypto, "randomUUID");
  };
}

/** Presses again what reaches further, goes on to the next page, and lets the answers come there. */
async function leaveBehind(address: string, reaching: readonly Steps[]): Promise<string[]> {
  const faults: string[] = [];
  // What opens a layer can't open it any more once its own press waits for an answer.
  let left = reaching.toReversed();
  while (left.length > 0) {
    await openAgain(address);
    const missing: Steps[] = [];
    for (const steps of left) {
      await leaveLayers();
      if (location.hash !== address) await goTo(address);
      const control = await follow(steps);
      if (!control) {
        missing.push(steps);
        continue;
      }
      traffic.holds = "everything";
      traffic.from = steps.join(" › ");
      click(control, middleOf(control));
      await settle();
      traffic.holds = "nothing";
      // It has led there by itself, and the answers are the next page's own.
      if (location.hash === RESTING_PLACE) release((one) => one.from === traffic.from);
    }
    await leaveLayers();
    await goTo(RESTING_PLACE);
    faults.push(...(await lateAnswers()));
    if (missing.length === left.length) break;
    left = missing;
  }
  return faults;
}

async function lateAnswers(): Promise<string[]> {
  const faults: string[] = [];
  for (const from of new Set(traffic.waiting.map((one) => one.from))) {
    const view = document.getElementById("view")!;
    let drawn = false;
    const watcher = new MutationObserver(() => {
      drawn = true;
    });
    watcher.observe(view, { childList: true, characterData: true, subtree: true });
    release((one) => one.from === from);
    await settle();
    watcher.disconnect();
    const late = `${from}: its late answer`;
    if (layers().length > 0) faults.push(`${late} opens a layer over the next page`);
    else if (location.hash !== RESTING_PLACE) faults.push(`${late} leads away from the next page`);
    else if (drawn) faults.push(`${late} draws into the next page`);
    await leaveLayers();
    if (location.hash !== RESTING_PLACE) await goTo(RESTING_PLACE);
  }
  return faults;
}
