// English of the discover page, the market and the feedback board.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  反馈: "Feedback",
};

export const rules: Rule[] = [
  [/^致命 · ([A-E][1-3])$/, "Fatal · $1"],
  [/^严重 · ([A-E][1-3])$/, "Major · $1"],
  [/^一般 · ([A-E][1-3])$/, "Normal · $1"],
  [/^轻微 · ([A-E][1-3])$/, "Minor · $1"],
];
