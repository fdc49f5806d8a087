// Draws a long conversation as fast as a short one: its latest messages at once, the others a few at a time while
// nothing else is to be done, without moving what the owner is looking at. The messages stand in parts, and a part out
// of sight costs the browser nothing.

import { byName } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { html } from "../../core/markup";
import { onPageEnd, pageAfter, type Stop } from "../../core/page";
import { keepTyped } from "../../core/requests/fields";
import { panelScrolls } from "../../core/scrolling/follow";
import { hasArrivedAs } from "../../files/own-files";
import { avaMoveImgs } from "../people/avatars";

const AT_ONCE = 24;
const PART = 40;
/** How many rows a frame can take depends on the device. More than a part holds would touch three parts. */
const STEPS = { least: 16, most: PART };
const FRAME_MS = 16;
/** How long a jump to a message may take; adding rows would end it on the way. */
const JUMP_MS = 1000;
/** How high a message is thought to be until it is drawn. */
const GUESSED_PX = 96;

export interface PlacedRow extends Row {
  /** The place of its message in the whole conversation. What has none stands at the end. */
  readonly at?: number;
}

interface Part extends Row {
  readonly rows: Row[];
}

const EMPTY_PART = html`<div class="conv-part"></div>`;

function partsOf(rows: readonly PlacedRow[], from: number): Part[] {
  const parts: Part[] = [];
  let place = Number.NaN;
  for (let i = from; i < rows.length; i++) {
    const row = rows[i]!;
    const here = row.at === undefined ? -1 : Math.floor(row.at / PART);
    if (here !== place) parts.push({ key: String(here), made: "", markup: EMPTY_PART, rows: [] });
    place = here;
    parts.at(-1)!.rows.push(row);
  }
  return parts;
}

const rowsIn = new WeakMap<Element, readonly Row[]>();
/** Parts that are still empty, far from a message that the owner has jumped to. */
const waiting = new WeakMap<Element, readonly Row[]>();

/** Says whether it wrote anything. Most parts of a long conversation hold the very rows of the time before. */
function drawPart(part: HTMLElement, rows: readonly Row[]): boolean {
  const before = rowsIn.get(part);
  if (before?.length === rows.length && rows.every((row, i) => row === before[i])) return false;
  rowsIn.set(part, rows);
  if (waiting.delete(part)) part.style.height = "";
  const wrote = drawRows(part, rows, carryOver);
  // Its height is to be found again.
  if (wrote) part.classList.remove("measured");
  return wrote;
}

/** Some messages are cards that the owner fills in. */
function carryOver(old: Element, fresh: Element): void {
  avaMoveImgs(old, fresh);
  keepTyped(old, fresh);
  keepFocus(old, fresh);
}

/** The owner's own pictures in the last parts of a list. */
const ownPictures = (list: Element, parts: number) =>
  [...list.children]
    .slice(-parts)
    .flatMap((part) => [...part.querySelectorAll<HTMLImageElement>(".me .cimg-cell > img")]);

/**
 * Once a message has arrived it has another row, whose pictures the daemon has. Those that were sent from this page stay, the last
 * first: others of the same name may have come before them.
 */
function watchSent(list: Element): () => void {
  // What is on its way stands in a part of its own, behind what has arrived.
  const before = ownPictures(list, 3);
  const sent = before.filter(({ src }) => src.startsWith("blob:"));
  return () => {
    const gone = sent.filter(({ isConnected }) => !isConnected);
    if (gone.length === 0) return;
    const fresh = ownPictures(list, 2).filter((picture) => !before.includes(picture));
    for (const picture of gone.reverse()) {
      const at = fresh.findLastIndex(({ alt }) => alt === picture.alt);
      const [same] = at < 0 ? [] : fresh.splice(at, 1);
      if (!same) continue;
      hasArrivedAs(same.getAttribute("src")!, picture);
      same.replaceWith(picture);
    }
  };
}

/** Leaves room for the messages of a part and draws them when the owner comes near. */
function drawWhenNear(area: HTMLElement, part: HTMLElement, rows: readonly Row[]): void {
  const known = waiting.has(part);
  waiting.set(part, rows);
  if (known) return;
  part.style.height = `${rows.length * GUESSED_PX}px`;
  const nearness = new IntersectionObserver(
    (changes) => {
      if (!changes.some((change) => change.isIntersecting)) return;
      nearness.disconnect();
      const latest = waiting.get(part);
      if (!latest) return;
      const below = area.scrollHeight - area.scrollTop;
      const isAbove = part.getBoundingClientRect().bottom < area.getBoundingClientRect().top;
      drawPart(part, latest);
      byName.mFoldScan?.();
      measure(area.firstElementChild!, false);
      if (isAbove) panelScrolls(area, area.scrollHeight - below);
    },
    { root: area, rootMargin: "200% 0px" },
  );
  nearness.observe(part);
}

/** What each list shows, and the place of its first message. */
const drawn = new WeakMap<Element, { readonly conversation: string; readonly first: number }>();
let stopDrawing: Stop = () => {};
let drawing = false;
let jumpEnds = 0;
let step = STEPS.least;

/** Whether loaded messages are still to be drawn. */
export const isDrawing = (): boolean => drawing;

/**
 * Brings the list in a scrolling area up to date and says whether anything in it was new. `wanted` is the key of a row
 * that must be there right away.
 */
export function drawLatestFirst(
  area: HTMLElement,
  conversation: string,
  rows: readonly PlacedRow[],
  wanted: string,
): boolean {
  const list = area.firstElementChild!;
  const before = drawn.get(list);
  const known =
    before?.conversation === conversation ? rows.findIndex(({ at = 0 }) => at >= before.first) : -1;
  const reach = wanted ? rows.findIndex(({ key }) => key === wanted) : -1;
  if (reach >= 0) jumpEnds = Date.now() + JUMP_MS;
  const [first, target] = [known, reach].map((i) => (i < 0 ? rows.length : i));
  const from = Math.max(0, Math.min(first!, target!) - AT_ONCE);
  const parts = partsOf(rows, from);
  const showSent = before?.conversation === conversation ? watchSent(list) : () => {};
  let wrote = drawRows(list, parts);
  const elements = [...(list.children as Iterable<HTMLElement>)];
  const jumpedTo = reach < 0 ? -1 : parts.findIndex((part) => part.rows.includes(rows[reach]!));
  for (const [i, part] of parts.entries()) {
    const element = elements[i]!;
    const near = jumpedTo < 0 ? !waiting.has(element) : Math.abs(i - jumpedTo) < 2;
    if (near || rowsIn.has(element) || i >= parts.length - 2) wrote = drawPart(element, part.rows) || wrote;
    else drawWhenNear(area, element, part.rows);
  }
  showSent();
  if (wrote || from > 0 || reach >= 0) goOn(area, conversation, rows, from, true);
  return wrote;
}

/**
 * Draws the messages before those that are there, a few with each frame. What was drawn just now is shown first: its frame
 * waits for none, and the browser takes note of its height.
 */
function goOn(
  area: HTMLElement,
  conversation: string,
  rows: readonly PlacedRow[],
  from: number,
  justDrawn = false,
): void {
  const list = area.firstElementChild!;
  drawn.set(list, { conversation, first: rows[from]?.at ?? 0 });
  drawing = from > 0;
  stopDrawing();
  const wait = jumpEnds - Date.now();
  if (wait > 0) {
    stopDrawing = pageAfter(wait, () => goOn(area, conversation, rows, from));
    return;
  }
  const draw = () => {
    const started = performance.now();
    const below = area.scrollHeight - area.scrollTop;
    measure(list, from === 0);
    if (from === 0) return;
    const next = Math.max(0, from - step);
    const parts = partsOf(rows, next);
    drawRows(list, parts);
    // The step may have filled one part and begun another.
    for (const [i, { rows }] of parts.slice(0, 2).entries()) drawPart(list.children[i] as HTMLElement, rows);
    byName.mFoldScan?.();
    panelScrolls(area, area.scrollHeight - below);
    const quick = performance.now() - started < FRAME_MS;
    step = quick ? Math.min(step * 2, STEPS.most) : Math.max(step / 2, STEPS.least);
    goOn(area, conversation, rows, next);
  };
  let frame = requestAnimationFrame(() => {
    if (justDrawn) frame = requestAnimationFrame(draw);
    else draw();
  });
  stopDrawing = onPageEnd(() => cancelAnimationFrame(frame));
}

/** Says how far down a drawing has moved what the owner is looking at. */
export function watchEye(area: HTMLElement): () => number {
  const parts = area.firstElementChild!.children;
  // Where nothing stands yet, measuring would only hold up the first messages.
  if (parts.length === 0) return () => 0;
  const { top } = area.getBoundingClientRect();
  const inSight = (elements: Iterable<Element> = []) =>
    [...elements].filter((element) => element.getBoundingClientRect().bottom > top);
  const rows = inSight(inSight(parts)[0]?.children);
  const places = rows.map((row) => [row, row.getBoundingClientRect().top] as const);
  return () => {
    // Long messages that have come above fold first.
    byName.mFoldScan?.();
    const [row, before] = places.find(([row]) => row.isConnected) ?? [];
    return row ? row.getBoundingClientRect().top - before! : 0;
  };
}

/** Tells the browser how high the parts are, so that it needn't lay them out when they are out of sight. */
function measure(list: Element, complete: boolean): void {
  const parts = [...(list.children as Iterable<HTMLElement>)].slice(complete ? 0 : 1);
  const fresh = parts.filter((part) => !part.classList.contains("measured"));
  for (const [part, height] of fresh.map((part) => [part, part.offsetHeight] as const)) {
    part.style.containIntrinsicHeight = `auto ${height}px`;
    part.classList.add("measured");
  }
}
