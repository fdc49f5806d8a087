// The blocks of the share dialog: each reads by itself, and after a change shows what the daemon has by now.

import { latest } from "../../core/asking";
import { drawRows, keepFocus } from "../../core/keyed";
import { html, type Markup } from "../../core/markup";
import { showFailure } from "../../core/show";

const asks = new WeakMap<Element, ReturnType<typeof latest>>();

/**
 * Shows an answer in its block. What comes after the dialog was closed isn't seen, also when another one is open. `fill`
 * adds what is too long to be drawn at once.
 */
export async function fillBlock<T>(
  block: Element,
  read: () => Promise<T>,
  markup: (answer: T) => Markup,
  fill?: (answer: T) => void,
): Promise<void> {
  const ask = asks.get(block) ?? latest();
  asks.set(block, ask);
  const isLatest = ask();
  try {
    const answer = await read();
    if (!isLatest()) return;
    drawRows(block, [{ key: "all", markup: html`<div>${markup(answer)}</div>` }], keepFocus);
    fill?.(answer);
  } catch (failure) {
    if (isLatest()) showFailure(block, failure, () => fillBlock(block, read, markup, fill));
  }
}

export const blockHTML = (id: string): Markup =>
  html`<div id="${id}" class="fs-block"><div class="spin">载入中…</div></div>`;

/** Reads a block again after its change, whatever came of that. */
export async function changeBlock(
  id: string,
  work: () => Promise<unknown>,
  reload: () => Promise<void>,
): Promise<void> {
  const block = document.getElementById(id);
  await work();
  // By now the dialog of another app may be open.
  if (block?.isConnected) await reload();
}
