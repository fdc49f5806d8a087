// Diffs as markup: of many files, as they come, and of one file, as the whole file with its changes marked.

import { html, type Markup } from "../markup";

/** An empty line still has its height. */
const lineHTML = (kind: string, text: string) => html`<div class="diff-l ${kind}">${text || "\u00a0"}</div>`;

/** What has changed in many files. */
export function diffHTML(diff: string): Markup {
  const text = diff.trim();
  if (!text) return html`<p class="none">无内容变更。</p>`;
  return html`<div class="diff" data-no-i18n>${text.split("\n").map((line) => lineHTML(kindOf(line), line))}</div>`;
}

const KINDS: readonly (readonly [RegExp, string])[] = [
  [/^(diff |index |\+\+\+|---)/, "meta"],
  [/^@@/, "hunk"],
  [/^\+/, "add"],
  [/^-/, "del"],
];
const kindOf = (line: string): string => KINDS.find(([begin]) => begin.test(line))?.[1] ?? "";

const HEAD =
  /^(diff --git|index|new file mode|deleted file mode|old mode|new mode|similarity index|rename from|rename to|---|\+\+\+) /;
const SIGNS: Readonly<Record<string, string>> = { "+": "add", "-": "del", " ": "ctx" };

/** One file, from a diff that carries the whole of it. */
export function fileDiffHTML(diff: string): Markup {
  // Below the head, a line "--- x" is the removed line "-- x".
  let below = false;
  const lines: { kind: string; text: string }[] = [];
  for (const line of diff.split("\n")) {
    const hunk = line.startsWith("@@ ");
    below ||= hunk;
    if (hunk || (!below && HEAD.test(line))) continue;
    const kind = SIGNS[line[0] ?? ""];
    lines.push(kind ? { kind, text: line.slice(1) } : { kind: "ctx", text: line });
  }
  const says = ({ kind, text }: { kind: string; text: string }) => kind !== "ctx" || text !== "";
  const shown = lines.slice(lines.findIndex(says), lines.findLastIndex(says) + 1);
  if (shown.length === 0) return html`<p class="none">（空）</p>`;
  return html`<div class="diff" data-no-i18n>${shown.map(({ kind, text }) => lineHTML(kind, text))}</div>`;
}
