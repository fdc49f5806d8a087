// Lists of any length: what can be seen is there at once, the rest comes when the page has time for it, and what is out
// of sight isn't laid out. So a folder of thousands opens like one of ten, and the browser's own search finds every row.
//
//   drawLong(host, entries, entryRow);

import { whenIdle } from "../idle";
import { html, type Markup } from "../markup";
import { drawRows, keepFocus, type Row } from "./keyed";

/** More than any window shows. */
const ROWS_IN_BLOCK = 50;

const latest = new WeakMap<Element, unknown>();

/**
 * Makes the rows of these items all that `host` holds. Items that are as they were last time keep their elements.
 * `wanted` is one that has to be there at once, wherever it stands.
 */
export function drawLong<T>(host: Element, items: readonly T[], row: (item: T) => Markup, wanted?: T): void {
  const blocks = Array.from({ length: Math.ceil(items.length / ROWS_IN_BLOCK) }, (_, i) => {
    const part = items.slice(i * ROWS_IN_BLOCK, (i + 1) * ROWS_IN_BLOCK);
    const markup = () => html`<div class="row-block">${part.map(row)}</div>`;
    return { key: String(i), made: JSON.stringify(part), markup };
  });
  drawManyRows(host, blocks, 1 + Math.max(0, Math.floor(items.indexOf(wanted as T) / ROWS_IN_BLOCK)));
}

/** For keyed rows, of which single ones come and go: `atOnce` are drawn now, then as many again at a time. */
export function drawManyRows(
  host: Element,
  rows: readonly Row[],
  atOnce = ROWS_IN_BLOCK,
  adopt: (old: Element, fresh: Element) => void = keepFocus,
): void {
  latest.set(host, rows);
  const draw = (atLeast: number) => {
    // What is there already stays, or the page would lose its place.
    const count = Math.max(atLeast, host.childElementCount);
    drawRows(host, rows.slice(0, count), adopt);
    if (count >= rows.length) return;
    whenIdle(() => host.isConnected && latest.get(host) === rows && draw(count + atOnce));
  };
  draw(atOnce);
}
