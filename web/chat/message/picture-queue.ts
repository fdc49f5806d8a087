// New photos would take all six connections that a browser has to the daemon, and what their owner writes would wait for them.
// So a few load at a time, those in view first. Until its turn a picture is `lazy` and lies beside its cell (attachments.css),
// where no browser asks for it.

import { inTime } from "../../core/asking";
import { panelScrolls } from "../../core/scrolling/follow";

const AT_ONCE = 3;
const WAITING = ".cimg-cell > [loading=lazy]";
/** The daemon doesn't know its measures, so its room grows once it is there: until then it has the height from attachments.css. */
const GROWS = ".one img:not([width])";

let loading = 0;
/** The cells in view, and those that soon may be. */
const near = new Set<Element>();

function fromMiddle(picture: Element): number {
  const { top, bottom } = picture.getBoundingClientRect();
  return Math.abs(top + bottom - innerHeight);
}

function loadNext(): void {
  const waiting = [...near].flatMap((cell) => [...cell.querySelectorAll<HTMLImageElement>(WAITING)]);
  for (const picture of waiting.sort((a, b) => fromMiddle(a) - fromMiddle(b)))
    if (loading < AT_ONCE) load(picture);
}

async function load(picture: HTMLImageElement): Promise<void> {
  picture.loading = "eager";
  if (picture.complete) return;
  loading++;
  if (picture.matches(GROWS)) picture.style.height = "90px";
  const over = new Promise((end) => {
    picture.onload = picture.onerror = end;
  });
  await inTime(over).catch(() => {});
  grow(picture);
  loading--;
  loadNext();
}

/** Whoever reads below it reads on where they are. */
function grow(picture: HTMLElement): void {
  const area = picture.closest("[data-follows]");
  const { top, bottom } = picture.getBoundingClientRect();
  const below = area && top + bottom < innerHeight ? area.scrollHeight - area.scrollTop : undefined;
  picture.style.height = "";
  if (area && below !== undefined) panelScrolls(area, area.scrollHeight - below);
}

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
    for (const picture of node.querySelectorAll<HTMLImageElement>(WAITING)) {
      // What the browser still has shows at once, also where it is drawn again.
      if (picture.complete) picture.loading = "eager";
      else nearness.observe(picture.parentElement!);
    }
  }
}).observe(document, { childList: true, subtree: true });
