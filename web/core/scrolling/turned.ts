// A tablet that is turned, or a window that gets another width, breaks all lines anew. What its owner was reading stays at the top
// of what they had scrolled.

import { chatNearBottom, panelScrolls } from "./follow";

const RESTS_MS = 100;
const STEP_PX = 16;

let width = innerWidth;
let reading: { readonly area: Element; readonly item: Element } | undefined;
let resting: ReturnType<typeof setTimeout> | undefined;

function itemAtTop(area: Element): Element | undefined {
  const { left, top } = area.getBoundingClientRect();
  for (let down = 1; down < area.clientHeight; down += STEP_PX) {
    const item = document.elementFromPoint(left + area.clientWidth / 2, top + down);
    // Between two paragraphs there is only what holds them all.
    if (item && area.contains(item) && item.clientHeight < area.clientHeight) return item;
  }
  return undefined;
}

function rest(area: Element): void {
  // Whoever follows a conversation is led to its end.
  const item = chatNearBottom(area) ? undefined : itemAtTop(area);
  reading = item && { area, item };
}

addEventListener(
  "scroll",
  ({ target }) => {
    // Turning scrolls, too.
    if (!(target instanceof Element) || width !== innerWidth) return;
    clearTimeout(resting);
    resting = setTimeout(rest, RESTS_MS, target);
  },
  { capture: true, passive: true },
);

addEventListener("resize", () => {
  if (width === innerWidth) return;
  // By then the rail has folded, or unfolded.
  requestAnimationFrame(() => {
    width = innerWidth;
    if (!reading?.item.isConnected) return;
    const { area, item } = reading;
    const down = item.getBoundingClientRect().top - area.getBoundingClientRect().top;
    panelScrolls(area, area.scrollTop + down);
  });
});
