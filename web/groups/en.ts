// English of groups and organizations.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {};

export const rules: Rule[] = [];
