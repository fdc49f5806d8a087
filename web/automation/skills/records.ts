// What the daemon tells of skills: those on the owner's machine, in the library that every agent shares and in each agent's
// own, and those that catalogues offer.

import type { Shaped } from "../../core/shape";

const SKILL = {
  /** Its name within its library. */
  name: "",
  title: "",
  summary: "",
  description: "",
  category: "",
  lib: "",
  lib_name: "",
  dir: "",
  /** It came with the product, and stays. */
  builtin: false,
  version: "",
  update: false,
  latest: "",
  source: "",
  /** Agents that can use a shared one, and those that can't. */
  hosts: [""],
  missing: [""],
  /** An agent's own that the shared library has too. */
  in_shared: false,
};
export type Skill = Shaped<typeof SKILL>;

export const SKILLS = {
  skills: [SKILL],
  libraries: [{ id: "", name: "", count: 0 }],
  hosts: [{ id: "", name: "" }],
};
export type SkillsData = Shaped<typeof SKILLS>;

const SKILL_SOURCE = {
  id: "",
  name: "",
  kind: "",
  url: "",
  enabled: false,
  builtin: false,
  note: "",
};
export type SkillSource = Shaped<typeof SKILL_SOURCE>;

export const SKILL_SOURCES = { sources: [SKILL_SOURCE] };

const CATALOG_ITEM = {
  source: "",
  id: "",
  name: "",
  title: "",
  summary: "",
  icon: "",
  publisher: "",
  version: "",
  downloads: 0,
  homepage: "",
  verified: false,
  needs_key: false,
  installed: false,
  update: false,
};
export type SkillCatalogItem = Shaped<typeof CATALOG_ITEM>;

/** `next` leads to the following page. */
export const CATALOG = { items: [CATALOG_ITEM], next: "" };
