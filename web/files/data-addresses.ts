// Places in the owner's data directory: the pages that show its folders, the daemon's addresses of its files, and how
// both are written. Whoever leads to a folder or names a file there uses these.

import { byName, type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import type { Markup } from "../core/markup";
import { fileTypeIcon } from "./names";

/** Old addresses start from the agent's workspace, which is a folder of the data directory; new ones never do. */
export type DataRoot = "data" | "workspace";

const WORKSPACE = "agent-workspace";

/** The page of a folder. */
export function filesHash(rel = ""): string {
  const segments = rel.split("/").map((segment) => encodeURIComponent(segment).replaceAll("'", "%27"));
  return rel === "" ? "#/data" : `#/data/${segments.join("/")}`;
}

export const filesListURL = (dir = "", root: DataRoot = "data"): string =>
  `/api/files?root=${root}&dir=${encodeURIComponent(dir)}`;

const filesDlURL = (rel: string, root: DataRoot = "data"): string =>
  `/api/files/dl?root=${root}&path=${encodeURIComponent(rel)}`;

/** A path as the data directory sees it. */
export function filesDataRel(rel = "", root: DataRoot = "data"): string {
  if (root !== "workspace") return rel;
  return rel === "" ? WORKSPACE : `${WORKSPACE}/${rel}`;
}

/** Folders that the owner looks for: where each lies, what it is called, and its page if that isn't the folder's own. */
export const FILES_QUICK: readonly (readonly [rel: string, label: string, address?: string])[] = [
  ["wiki", "知识库"],
  ["autonomy/matters", "事项", "#/data-matters"],
  [WORKSPACE, "AI 工作区"],
];

export const fileIconDesk = (name: string, isDir = false): Markup =>
  isDir ? icon("folder") : fileTypeIcon(name);

const KIB = 1024;
const MIB = KIB * KIB;

/** "512 B", "1.5 KB", "20.0 MB". */
export function fmtSizeDesk(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  return bytes < MIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / MIB).toFixed(1)} MB`;
}

/** Opens a file of the data directory in the viewer. */
const previewFileDesk = (rel: string, name: string, root?: DataRoot): void =>
  byName.openFile?.(filesDlURL(rel, root), name);

export const on = expose({ previewFileDesk });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
