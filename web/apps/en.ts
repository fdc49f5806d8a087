// English of the apps and what friends share of theirs.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  应用详情: "App details",
  应用留言: "App comments",
  好友共享应用: "App shared by a friend",
};

export const rules: Rule[] = [];
