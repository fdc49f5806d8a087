// What both layouts of the wiki share for as long as the panel is open.

import type { Scores } from "../chat/records";
import { api } from "../core/requests/daemon";
import { fit, type Shaped } from "../core/shape";
import { WIKI_TREE, type WikiFile } from "./records";

export const wiki = {
  /** The documents as last read. */
  _wikiTree: {} as Shaped<typeof WIKI_TREE>["tree"],
  node_visible: {} as Record<string, boolean>,
  /** The documents and the schema have been read once. */
  isKnown: false,
  /** How well the Vozud knows its owner, as last read. */
  scores: null as Scores | null,
  /** The tab on show: what has changed, or the tree. */
  _wuTab: "feed" as "feed" | "tree",
  /** The document in the desktop's reading pane; "" while that shows something else. */
  opened: "",
};

/** Reads anew which documents there are. */
export async function readTree(): Promise<void> {
  const reply = await api("/api/wiki/tree");
  // An older daemon answers with the documents alone.
  const wrapped = typeof reply === "object" && reply !== null && "tree" in reply ? reply : { tree: reply };
  const { tree, node_visible } = fit(WIKI_TREE, wrapped);
  wiki._wikiTree = tree;
  wiki.node_visible = node_visible;
}

export const allFiles = (): WikiFile[] => Object.values(wiki._wikiTree).flat();
export const fileAt = (path: string): WikiFile | undefined =>
  allFiles().findLast((file) => file.path === path);

/** The documents of each node of the schema. */
export function filesByNode(): Map<string, WikiFile[]> {
  const byNode = new Map<string, WikiFile[]>();
  for (const file of allFiles()) {
    const files = byNode.get(file.id);
    if (files) files.push(file);
    else if (file.id) byNode.set(file.id, [file]);
  }
  return byNode;
}

export const baseName = (path: string): string => path.slice(path.lastIndexOf("/") + 1);
export const folderOf = (path: string): string => path.slice(0, path.lastIndexOf("/") + 1);
/** A document's name without its ending. */
export const wpStem = (path: string): string => baseName(path).replace(/\.md$/, "");

export const wikiAddress = (path: string): string => `#/wiki/${encodeURIComponent(path)}`;

interface Level {
  readonly name: string;
  readonly sign: string;
  readonly key: "empty" | "hint" | "basic" | "solid" | "mature";
}

/** How far a document has come, the weakest first. */
export const LEVELS: readonly Level[] = [
  { name: "空", sign: "○", key: "empty" },
  { name: "苗头", sign: "◔", key: "hint" },
  { name: "初步", sign: "◐", key: "basic" },
  { name: "扎实", sign: "◕", key: "solid" },
  { name: "成熟", sign: "●", key: "mature" },
];
export const levelOf = (name: string): Level => LEVELS.find((level) => level.name === name) ?? LEVELS[0]!;
