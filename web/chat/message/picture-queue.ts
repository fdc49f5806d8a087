// New photos would take all six connections that a browser has to the daemon, and what their owner writes would wait for them.
// So a few load at a time, those in view first, and none while a file that its owner has opened needs the line. Until its turn a
// picture is `lazy` and lies beside its cell (attachments.css), where no browser asks for it.

import { inTime } from "../../core/asking";
import { putOff } from "../../core/drawing/put-off";
import { whenLineIsTaken } from "../../core/line";
import { panelScrolls } from "../../core/scrolling/follow";
import { holdFile } from "../../files/own-files";

const AT_ONCE = 3;
/** What nobody sees yet leaves the line to what they do. */
const UNSEEN_AT_ONCE = 1;
const PICTURES = ".cimg-cell > img";
/** The daemon doesn't know its measures, so its room grows once it is there: until then it has the height from attachments.css. */
const GROWS = ".one img:not([width])";

/** What is being loaded, and how that ends. */
const loading = new Map<HTMLImageElement, () => void>();
/** The cells in view, and those that soon may be. */
const near = new Set<Element>();
let isTaken = false;

function fromMiddle(picture: Element): number {
  const { top, bottom } = picture.getBoundingClientRect();
  return Math.abs(top + bottom - innerHeight);
}

function loadNext(): void {
  if (isTaken) return;
  const waiting = [...near].flatMap((cell) => [
    ...cell.querySelectorAll<HTMLImageElement>(":scope > [loading=lazy]"),
  ]);
  for (const picture of waiting.sort((a, b) => fromMiddle(a) - fromMiddle(b))) {
    const isSeen = fromMiddle(picture) < innerHeight;
    if (loading.size < (isSeen ? AT_ONCE : UNSEEN_AT_ONCE)) load(picture);
  }
}

async function load(picture: HTMLImageElement): Promise<void> {
  picture.loading = "eager";
  // One that was put off on its way still has the height from below.
  if (picture.complete) return grow(picture);
  if (picture.matches(GROWS)) picture.style.height = "90px";
  const over = new Promise<void>((end) => {
    loading.set(picture, end);
    picture.onload = picture.onerror = () => end();
  });
  await inTime(over).catch(() => {});
  loading.delete(picture);
  if (picture.naturalWidth) keep(picture.src);
  grow(picture);
  loadNext();
}

const KEPT = 30;
/** Browsers soon forget a picture that no page shows, and its conversation would come back without it. */
const kept: HTMLImageElement[] = [];

function keep(address: string): void {
  const picture = new Image();
  picture.src = address;
  kept.push(picture);
  if (kept.length > KEPT) kept.shift();
}

/** Whoever reads below it reads on where they are. */
function grow(picture: HTMLElement): void {
  const area = picture.closest("[data-follows]");
  const { top, bottom } = picture.getBoundingClientRect();
  const below = area && top + bottom < innerHeight ? area.scrollHeight - area.scrollTop : undefined;
  picture.style.height = "";
  if (area && below !== undefined) panelScrolls(area, area.scrollHeight - below);
}

// Half loaded, they would share the line with what their owner waits for.
whenLineIsTaken((taken) => {
  isTaken = taken;
  if (!taken) return loadNext();
  for (const [picture, end] of loading) {
    putOff(picture);
    end();
  }
});

const nearness = new IntersectionObserver(
  (changes) => {
    for (const { target, isIntersecting } of changes) near[isIntersecting ? "add" : "delete"](target);
    loadNext();
  },
  // Browsers that don't know the second one load what is in view.
  { rootMargin: "200%", scrollMargin: "200%" },
);

new MutationObserver((changes) => {
  for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
    if (!(node instanceof Element)) continue;
    // It stands in the place of one that was put off.
    if (node.matches(PICTURES)) loadNext();
    for (const picture of node.querySelectorAll<HTMLImageElement>(PICTURES)) {
      holdFile(picture);
      // What the browser still has shows at once, also where it is drawn again.
      if (picture.loading === "lazy" && picture.complete) picture.loading = "eager";
      else if (picture.loading === "lazy") nearness.observe(picture.parentElement!);
    }
  }
}).observe(document, { childList: true, subtree: true });
