// The owner's data directory, and the files of matters in it. Attachments belong to their conversations (chat/).

import type { FileEntry } from "../web/files/centre";
import { type Answer, bytes, refuse } from "./answers";
import { contentOf } from "./files/data";
import { listed } from "./files/folders";
import { get } from "./http";

const WORKSPACE = "agent-workspace";

/** A path under the root that the address names, as the data directory has it. */
const pathUnder = (root: string | null, path: string): string =>
  root === "workspace" ? [WORKSPACE, path].filter(Boolean).join("/") : path;

get("/api/files", ({ query }): { entries: FileEntry[] } => {
  const dir = query.get("dir") ?? "";
  const entries = listed(pathUnder(query.get("root"), dir));
  return { entries: entries.map((entry) => ({ ...entry, rel: dir ? `${dir}/${entry.name}` : entry.name })) };
});

function file(path: string): Answer {
  const found = contentOf(path);
  if (found === undefined) throw refuse(404, "没有这个文件");
  return bytes(found, { name: path.slice(path.lastIndexOf("/") + 1) });
}

get("/api/files/dl", ({ query }) => file(pathUnder(query.get("root"), query.get("path") ?? "")));

get("/api/matters/:id/files/*path", ({ params: { id, path } }) => file(`autonomy/matters/${id}/${path}`));
