// What the daemon answers about the wiki: its documents, what has changed in them, and what the owner keeps at the top.

import { anything, dict, optional, type Shaped } from "../core/shape";

const WIKI_FILE = {
  /** From the wiki's root. */
  path: "",
  /** The node of the schema that it belongs to. */
  id: "",
  maturity: "",
  revisions: 0,
  visible: true,
  modified: "",
  size: 0,
};
export type WikiFile = Shaped<typeof WIKI_FILE>;

/** Documents by group, in the order in which links are looked up. */
export const WIKI_TREE = { tree: dict([WIKI_FILE]), node_visible: dict(true) };

export const WIKI_DOC = { content: "", visible: true, hidden_by: "" };

export const SEARCH_HITS = { hits: [{ path: "", maturity: "", name_match: false, snippet: "" }] };
export type WikiSearchHit = Shaped<typeof SEARCH_HITS>["hits"][number];

/** One line of a change: "a" added, "d" deleted, "c" unchanged, "x" for unchanged lines left out, which `h` may hold. */
const DIFF_LINE = { t: "", s: "", h: optional([""]) };
export type DiffLine = Shaped<typeof DIFF_LINE>;

const WIKI_UPDATE = {
  id: "",
  time: "",
  /** "owner", or the Vozud. */
  author: "",
  /** The app that wrote it for the Vozud. */
  app: "",
  title: "",
  summary: "",
  /** "new", "mod", "del" or "mrg". */
  action: "",
  source: "",
  status: "",
  unread: false,
  /** Missing when a whole file has changed; its first letter tells the kind. */
  entry_id: "",
  path: "",
  /** The owner's own words that it rests on. */
  quote: "",
  diff: [DIFF_LINE],
  exists: false,
  rejectable: false,
  revertable: false,
  /** Goes back to the daemon as it came. */
  patch: anything(),
};
export type WikiUpdate = Shaped<typeof WIKI_UPDATE>;
export const UPDATES = { items: [WIKI_UPDATE], unread: 0, next: "" };

export const PINS = { pins: [{ kind: "", id: "", path: "", name: "" }] };
export type WikiPin = Shaped<typeof PINS>["pins"][number];
