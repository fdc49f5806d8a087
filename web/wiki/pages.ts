// The wiki: what the Vozud knows of its owner, loaded with the first of its pages.

import { addSheet } from "../core/sheets";
import { viewWiki } from "./browser";
import { openWikiFile } from "./reader";
import sheet from "./wiki.css" with { type: "text" };

export { viewWiki } from "./browser";
export { mWiki, mWikiDoc } from "./phone";

addSheet("wiki", sheet);

/** The page of a document; beside the tree that is there already, only the document changes. */
export const viewWikiDoc = (path: string): Promise<void> =>
  document.getElementById("wk-doc") ? openWikiFile(path) : viewWiki(path);
