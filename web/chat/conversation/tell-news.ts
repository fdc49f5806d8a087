// Whoever only hears the page is told who is at work in the open conversation, and what was said there but not by them: each
// message once, when it is whole.

import { keyOf } from "../../core/drawing/keyed";
import { speak } from "../../core/toasts/aloud";
import { historyIn } from "../composer/history";
import type { PlacedRow } from "./latest-first";

/** Whoever was away for long hears the end of it. */
const AT_MOST = 8;

/** It is being written, or its second half is still to come. */
const UNFINISHED = ".streaming, .ma-handoff-wait";

/** Of which conversation, up to which place, and which rows that may still change were told or not. */
let told = { key: "", end: 0, open: new Map<string, boolean>() };

/** `key` is that of its drafts. What is there when the owner opens it is no news. */
export function tellNews(key: string, rows: readonly PlacedRow[], list: Element, isNews: boolean): void {
  const history = historyIn(key);
  // Whoever looks elsewhere is told when they are back, and of what was there before when it has been read.
  if (document.hidden || !history) return;
  const { end, said } = history;
  const own = new Set(said.map(({ at }) => at));
  const parts = [...list.children].slice(-3);
  const elements = new Map(parts.flatMap((part) => [...part.children].map((row) => [keyOf(row), row])));
  const open = new Map<string, boolean>();
  for (const { key: row, at } of rows.slice(-AT_MOST)) {
    const element = elements.get(row);
    // What stands between the messages is none.
    if (!element?.matches(".wx-row, .mb-row")) continue;
    const isOwn = at === undefined ? element.matches(".me") : own.has(at);
    const isOver = at !== undefined && at < told.end && !told.open.has(row);
    if (isOwn || isOver) continue;
    const isWhole = !element.querySelector(UNFINISHED);
    const wasTold = told.open.get(row) ?? false;
    if (at === undefined || !isWhole) open.set(row, isWhole || wasTold);
    if (isWhole && !wasTold && isNews && key === told.key) speak(element);
  }
  // An answer comes before what its owner has said since, which still waits for its own.
  let over = end;
  while (own.has(over - 1)) over--;
  told = { key, end: over, open };
}
