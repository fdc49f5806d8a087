// The blocks of the share dialog: each reads by itself, and after a change shows what the daemon has by now.

import { latest } from "../../core/asking";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { html, type Markup } from "../../core/markup";
import { onSeenAgain } from "../../core/page-parts/seen-again";
import { showFailure } from "../../core/page-parts/show";

const asks = new WeakMap<Element, ReturnType<typeof latest>>();
const filled = new WeakMap<Element, Promise<unknown>>();
const LATE_MS = 2000;
/** These are read again when their owner looks at them again. */
const known = new WeakSet<Element>();

/** What comes later above a block would push its rows away, just as one of them is pressed. */
async function afterThoseAbove(block: Element): Promise<void> {
  const blocks = [...(block.closest(".fs-blocks")?.querySelectorAll(".fs-block") ?? [])];
  const above = blocks.slice(0, blocks.indexOf(block)).map((one) => filled.get(one));
  await Promise.race([Promise.all(above), new Promise((over) => setTimeout(over, LATE_MS))]);
}

/**
 * Shows an answer in its block. What comes after the dialog was closed isn't seen, also when another one is open. `fill`
 * adds what is too long to be drawn at once.
 */
export function fillBlock<T>(...how: Parameters<typeof fillIn<T>>): Promise<void> {
  const filling = fillIn(...how);
  filled.set(how[0], filling);
  return filling;
}

async function fillIn<T>(
  block: Element,
  read: () => Promise<T>,
  markup: (answer: T) => Markup,
  fill?: (answer: T) => void,
  isSeenAgain = false,
): Promise<void> {
  const ask = asks.get(block) ?? latest();
  asks.set(block, ask);
  const isLatest = ask();
  try {
    const answer = await read();
    await afterThoseAbove(block);
    if (!isLatest()) return;
    if (!known.has(block)) onSeenAgain(() => block.isConnected && fillBlock(block, read, markup, fill, true));
    known.add(block);
    drawRows(block, [{ key: "all", markup: html`<div>${markup(answer)}</div>` }], keepFocus);
    fill?.(answer);
  } catch (failure) {
    if (isLatest() && !isSeenAgain) showFailure(block, failure, () => fillBlock(block, read, markup, fill));
  }
}

export const blockHTML = (id: string, app: string): Markup =>
  html`<div id="${id}" class="fs-block" data-app="${app}"><div class="spin">载入中…</div></div>`;

/** By the time of an answer the dialog may be closed, open for another app, or open once more for this one. */
export const blockOf = (id: string, app: string): Element | null =>
  document.querySelector(`#${id}[data-app="${CSS.escape(app)}"]`);
