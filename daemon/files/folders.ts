// The folders of the data directory, as the paths of its files make them.

import type { FileEntry } from "../../web/files/centre";
import { refuse } from "../answers";
import { ago } from "../clock";
import { contentOf, paths } from "./data";

/** Keys and passwords. The daemon lists that there is such a folder, and nothing in it. */
const LOCKED = "secrets";

/** Folders come first, then files, each by name. */
export function listed(folder: string): Omit<FileEntry, "rel">[] {
  if (folder === LOCKED) throw refuse(403, "这个文件夹放着密钥，只有分身自己能看");
  const inside = folder === "" ? "" : `${folder}/`;
  const entries = new Map<string, Omit<FileEntry, "rel">>();
  for (const [age, path] of [...paths(), `${LOCKED}/`].entries()) {
    if (!path.startsWith(inside)) continue;
    const [name = "", ...rest] = path.slice(inside.length).split("/");
    const is_dir = rest.length > 0;
    if (name === "" || entries.has(name)) continue;
    entries.set(name, { name, is_dir, size: is_dir ? 0 : sizeOf(path), mtime: changed(age) });
  }
  if (entries.size === 0 && !paths().includes(inside)) throw refuse(404, "没有这个文件夹");
  return [...entries.values()].sort(
    (a, b) => Number(b.is_dir) - Number(a.is_dir) || a.name.localeCompare(b.name, "zh", { numeric: true }),
  );
}

function sizeOf(path: string): number {
  const content = contentOf(path) ?? "";
  return typeof content === "string" ? Buffer.byteLength(content) : content.length;
}

/** As the panel shows it, by this machine's clock: "2026-12-22 09:40". */
const changed = (age: number): string =>
  new Date(ago({ days: age, minutes: age * 7 })).toLocaleString("sv").slice(0, 16);
