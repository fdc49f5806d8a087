// What a change has changed, in one of three views: the old text beside the new, both in one column, or the new text with
// notes. Where a line has a new version, the words that differ are marked.

import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { html, type Markup, type Part } from "../core/markup";
import { oneOf } from "../core/shape";
import { stored } from "../core/stored";
import type { DiffLine, WikiUpdate } from "./records";
import { wudWordDiff } from "./word-diff";

/**
 * The keys are also the stored values, the class of the drawn lines and the keys of LOOKS. A new
 * view has to be named in oneOf below as well.
 */
const VIEWS = { sbs: ["A", "对照"], uni: ["B", "统一"], res: ["C", "只看结果"] } as const;
type View = keyof typeof VIEWS;

const chosen = stored("quazel-wiki-diff-view", oneOf("sbs", "uni", "res"));
/** What was left out and has been opened, for the life of the page. */
const opened = new Set<string>();

/** Draws the change again after one of its buttons. */
export const section = { redraw: () => {} };

type Block =
  | { readonly kind: "change"; readonly at: number; readonly del: string[]; readonly add: string[] }
  | { readonly kind: "left out"; readonly at: number; readonly lines: readonly string[] }
  | { readonly kind: "same"; readonly at: number; readonly text: string };

/**
 * Gathers neighbouring "a" and "d" lines into one change; a line of another kind ends it. Two
 * deleted lines, an added one, an unchanged one and an added one become a change at 0 with two
 * against one, an unchanged line at 3 and a change at 4.
 */
function blocksOf(lines: readonly DiffLine[]): Block[] {
  const blocks: Block[] = [];
  for (const [at, { t, s, h = [] }] of lines.entries()) {
    const last = blocks.at(-1);
    if (t === "a" || t === "d") {
      const block = last?.kind === "change" ? last : { kind: "change" as const, at, del: [], add: [] };
      if (block !== last) blocks.push(block);
      (t === "a" ? block.add : block.del).push(s);
    } else if (t === "x") blocks.push({ kind: "left out", at, lines: h });
    else blocks.push({ kind: "same", at, text: s });
  }
  return blocks;
}

/**
 * The blank in each mark keeps "## " from being taken for "# ", so their order doesn't matter. A
 * line with four hashes or an indented item matches none and stays a paragraph with its text
 * whole.
 */
const MARKS: readonly (readonly [string, string])[] = [
  ["# ", "h1"],
  ["## ", "h2"],
  ["### ", "h2"],
  ["- ", "li"],
  ["* ", "li"],
];

/** The light markdown of one line. */
function lineOf(text: string): { cls: string; body: string } {
  const mark = MARKS.find(([begin]) => text.startsWith(begin));
  return mark ? { cls: mark[1], body: text.slice(mark[0].length) } : { cls: "p", body: text };
}

const lineHTML = (cls: string, body: Part): Markup => html`<span class="wud-${cls}">${body}</span>`;
function plain(text: string): Markup {
  const { cls, body } = lineOf(text);
  return lineHTML(cls, body);
}

/** A line and its new version, with what is gone from the one and new in the other marked. */
function pair(before: string, after: string): { left: Markup; right: Markup; note: string } {
  const a = lineOf(before);
  const b = lineOf(after);
  // Words are compared between lines of one kind. If a heading became a list item, or the
  // comparison gives nothing, both lines are drawn whole and the note is the entire old text.
  const words = a.cls === b.cls ? wudWordDiff(a.body, b.body) : null;
  if (!words) return { left: lineHTML(a.cls, a.body), right: lineHTML(b.cls, b.body), note: a.body };
  const left = words.map((word) => ("same" in word ? word.same : word.del && html`<del>${word.del}</del>`));
  const right = words.map((word) => ("same" in word ? word.same : word.add && html`<ins>${word.add}</ins>`));
  // The note tells what is gone, for the view that doesn't show the old line: with "b" replaced,
  // "e" added and "f" deleted it reads "b … f". If words were only added, it is empty.
  const gone = words.flatMap((word) => ("same" in word || !word.del ? [] : [word.del]));
  return { left: lineHTML(a.cls, left), right: lineHTML(b.cls, right), note: gone.join(" … ") };
}

/** The part of a change's column: how it shows unchanged lines, changed ones, and whatever spans it. */
interface Look {
  /**
   * An unchanged line gives two elements in each view: two cells, an empty sign and a cell, or a
   * cell and an empty note. Changed lines come in twos as well, which keeps the columns in step.
   */
  same(text: string): Markup;
  change(block: Extract<Block, { kind: "change" }>, key: string): Markup;
}

const cell = (cls: string, content?: Part) => html`<div class="${cls}" data-no-i18n>${content}</div>`;
const upTo = (count: number) => Array.from({ length: count }, (_, i) => i);

const LOOKS: Readonly<Record<View, Look>> = {
  sbs: {
    same: (text) => html`${cell("same", plain(text))}${cell("same", plain(text))}`,
    // Old and new lines are paired by position, over the longer side. With three deleted and one
    // added, the first row is compared by words and the other two have an empty cell beside them.
    // The tests are for undefined because an empty string is a line too.
    change: ({ del, add }) =>
      html`${upTo(Math.max(del.length, add.length)).map((i) => {
        const [before, after] = [del[i], add[i]];
        if (before !== undefined && after !== undefined) {
          const { left, right } = pair(before, after);
          return html`${cell("del", left)}${cell("add", right)}`;
        }
        return html`${before === undefined ? cell("none") : cell("del", plain(before))}${after === undefined ? cell("none") : cell("add", plain(after))}`;
      })}`,
  },
  uni: {
    same: (text) => html`<i></i>${cell("same", plain(text))}`,
    change({ del, add }) {
      // Pairs reach as far as the shorter side: two deleted and three added lines give two, and
      // the third added line is drawn plain.
      const pairs = upTo(Math.min(del.length, add.length)).map((i) => pair(del[i]!, add[i]!));
      return html`${del.map((text, i) => html`<i class="del">−</i>${cell("del", pairs[i]?.left ?? plain(text))}`)}${add.map(
        (text, i) => html`<i class="add">+</i>${cell("add", pairs[i]?.right ?? plain(text))}`,
      )}`;
    },
  },
  res: {
    same: (text) => html`${cell("same", plain(text))}<small></small>`,
    change({ del, add }, key) {
      // Deleted lines beyond the number of added ones have no new line to be noted beside. With
      // three deleted and one added, two are left, and they wait behind a button until the key is
      // in opened.
      const rest = del.slice(add.length);
      const gone =
        rest.length > 0 &&
        (opened.has(key)
          ? rest.map((text) => html`${cell("gone", plain(text))}<small></small>`)
          : html`<button type="button" class="wud-fold" onclick="${on.wudOpen(key)}">删掉 ${rest.length} 行</button>`);
      return html`${add.map((text, i) => {
        const before = del[i];
        if (before === undefined) return html`${cell("add", plain(text))}<small>新加</small>`;
        const { right, note } = pair(before, text);
        const was = note
          ? html`<small title="原来：${lineOf(before).body}"><span>原来</span> <del data-no-i18n>${note}</del></small>`
          : html`<small>补了一段</small>`;
        return html`${cell("add", right)}${was}`;
      })}${gone}`;
    },
  },
};

function leftOut(lines: readonly string[], key: string, look: Look): Markup {
  // Without lines there is nothing to open, so this is a mere mark and no button.
  if (lines.length === 0) return html`<span class="wud-fold">…</span>`;
  if (opened.has(key)) return html`${lines.map(look.same)}`;
  return html`<button type="button" class="wud-fold" onclick="${on.wudOpen(key)}">… 上下 ${lines.length} 行 ${icon("down")}</button>`;
}

const countOf = (lines: readonly DiffLine[], kind: string) => lines.filter(({ t }) => t === kind).length;

function countsHTML(lines: readonly DiffLine[]): Markup {
  const [added, deleted] = [countOf(lines, "a"), countOf(lines, "d")];
  return html`${added > 0 && html`<b class="add">+${added}</b>`} ${deleted > 0 && html`<b class="del">−${deleted}</b>`}`;
}

/** The whole section; nothing for a change without lines. */
export function wudChangeHTML({ id, diff, entry_id, path }: WikiUpdate): Markup | false {
  // The counting below relies on this too: without lines, all("a") and all("d") would both hold.
  if (diff.length === 0) return false;
  // Without an entry_id the path and the counts stand here; when an entry is compared, the header
  // has its counts instead.
  const file =
    !entry_id &&
    html`<p class="wud-file">${icon("doc")}<span data-no-i18n>${path}</span>${countsHTML(diff)}</p>`;
  const all = (kind: string) => countOf(diff, kind) === diff.length;
  if (all("a") || all("d")) {
    const title = all("d") ? "删掉的内容" : entry_id ? "新内容" : "新建的文件";
    const lines = diff.map(({ s }) => html`<div>${plain(s)}</div>`);
    return html`<section class="section"><header><h2>${title}</h2></header>${file}<div class="wud-whole ${all("a") ? "add" : "gone"}" data-no-i18n>${lines}</div></section>`;
  }
  const view = chosen.get();
  const look = LOOKS[view];
  const switcher = Object.entries(VIEWS).map(
    ([key, [letter, name]]) =>
      html`<button type="button" role="tab" aria-selected="${String(key === view)}" class="${key === view && "on"}" onclick="${on.wudSetView(key)}"><b>${letter}</b> <span>${name}</span></button>`,
  );
  // The keys begin with the id because changes share one set. Left-out lines go by their index in
  // the diff, changes by their block number after a "g", so that 7:4 and 7:g4 stay apart.
  const body = blocksOf(diff).map((block, i) => {
    if (block.kind === "same") return look.same(block.text);
    if (block.kind === "left out") return leftOut(block.lines, `${id}:${block.at}`, look);
    return look.change(block, `${id}:g${i}`);
  });
  const heads = view === "sbs" && html`<b>原来</b><b>现在</b>`;
  return html`<section class="section"><header><h2>改了什么</h2><small>${!!entry_id && countsHTML(diff)}</small><div class="view-switch" role="tablist">${switcher}</div></header>
    ${file}<div class="wud-lines ${view}">${heads}${body}</div></section>`;
}

/**
 * The choice is stored first, since drawing reads it again.
 */
function wudSetView(view: string): void {
  chosen.set(view as View);
  section.redraw();
}

/**
 * Keys are added and never removed, so what was opened stays open when the view is switched.
 */
function wudOpen(key: string): void {
  opened.add(key);
  section.redraw();
}

export const on = expose({ wudSetView, wudOpen });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
