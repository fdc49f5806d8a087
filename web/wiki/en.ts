// English of the wiki and the file centre.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  "知识库 Wiki": "Knowledge wiki",
  "Wiki 文档": "Wiki document",
  文件中心: "Files",
};

export const rules: Rule[] = [];
