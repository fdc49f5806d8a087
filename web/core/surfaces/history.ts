// The browser's history, in line with what lies over the page (layers.ts). Each layer that covers the page has an entry on top of
// the page's own, so the back button closes it. One that closes otherwise leaves its entry by a step back, which the browser takes
// a moment for. What comes in that moment has to wait for its end:
//
//   at rest ──a layer has closed──→ stepping back ──over──→ at rest
//                                     ├─replacePage────────→ … and then another page takes the place of this one
//                                     └─its owner goes on──→ … and then that page opens once more, whatever else was to come

import { replaceAddress } from "../back-stack";

/** What the history has to know of a layer. */
interface Covering {
  readonly history: boolean;
  readonly stays?: boolean;
  readonly mark?: string;
  readonly close: (asked: "back") => void;
}

interface StepBack {
  /** The page under the layers, where it leads. */
  readonly to: string;
  next: "nothing" | "replace" | "open";
  /** Of the page that is next. */
  address: string;
}

/** Nothing while the history is at rest. */
let step: StepBack | undefined;
/** Then it counts as over. Older browsers don't tell of one that only led to an earlier page of a frame, and the next follows. */
const STEP_MS = 1000;

/** What is open, the lowest first. */
let layers: readonly Covering[] = [];
/** The address under them. */
let pageBelow = location.href;

/** Follows these layers from now on. The page may have been reloaded while one was open. */
export function keepInHistory(open: readonly Covering[]): void {
  layers = open;
  followInHistory();
}

const withEntry = () => layers.filter((layer) => layer.history);

/**
 * How many more layers are open than the history has entries for. Safari leaves an entry its state when a page takes its
 * place, so that counts only at its own address.
 */
function missingEntries(): number {
  const { layers: entries = 0, at } = history.state ?? {};
  return withEntry().length - (at === location.href ? entries : 0);
}

/** A layer has opened or closed. */
export function followInHistory(): void {
  const missing = missingEntries();
  if (step || missing === 0) return;
  if (missing < 0) {
    const mine: StepBack = { to: location.href, next: "nothing", address: "" };
    step = mine;
    setTimeout(() => step === mine && endStep(), STEP_MS);
    stepBack(-missing);
    return;
  }
  pageBelow = location.href;
  const open = withEntry();
  try {
    for (let count = open.length - missing; count < open.length; count++) {
      const { mark } = open[count]!;
      history.pushState({ layers: count + 1, at: location.href, ...(mark && { [mark]: 1 }) }, "");
    }
  } catch {
    // Browsers refuse when there were too many of late; the layer then does without.
  }
}

/** What newer browsers have of the history: the entries of the page itself. */
interface OwnEntries {
  readonly currentEntry: { readonly index: number };
  entries(): readonly { readonly key: string }[];
  traverseTo(key: string): Readonly<Record<"committed" | "finished", Promise<unknown>>>;
}

function stepBack(entries: number): void {
  const { navigation } = globalThis as { navigation?: OwnEntries };
  const target = navigation?.entries()[navigation.currentEntry.index - entries];
  // `go` also counts the pages that frames have gone through, such as the conversation beside an organization.
  if (!navigation || !target) return history.go(-entries);
  const { committed, finished } = navigation.traverseTo(target.key);
  // They fail when the panel's owner has gone elsewhere meanwhile.
  Promise.all([committed, finished]).catch(() => {});
}

function endStep(): void {
  const { next, address } = step!;
  // The step isn't over before that: what lies over that page already would be closed.
  if (next === "open" && location.href !== address) location.href = address;
  step = undefined;
  if (next === "replace") replacePage(address);
  followInHistory();
}

/** What the page shows is gone for good: another page takes its place, and no step back leads there again. */
export function replacePage(address: string): void {
  // The entries of what has just closed go first.
  followInHistory();
  if (!step) replaceAddress(address);
  else if (step.next !== "open") Object.assign(step, { next: "replace", address });
}

addEventListener("popstate", () => {
  const { href } = location;
  if (href === step?.to) return endStep();
  if (href !== pageBelow) {
    // Another page was opened: its entry lies on top of theirs.
    for (const layer of withEntry().reverse()) if (!layer.stays) layer.close("back");
    pageBelow = href;
    if (step) Object.assign(step, { next: "open", address: href });
  } else if (!step && missingEntries() > 0) {
    // What closes may be a dialog on the layer whose entry is now used up.
    layers.at(-1)!.close("back");
  }
  // The owner may also have come back to an entry whose layers are gone.
  followInHistory();
});
