// The owner's data directory, and the files of matters in it. Attachments belong to their conversations (chat/).

import { type Answer, bytes, refuse } from "./answers";
import { contentOf } from "./files/data";
import { get } from "./http";

const WORKSPACE = "agent-workspace";

function file(path: string): Answer {
  const found = contentOf(path);
  if (found === undefined) throw refuse(404, "没有这个文件");
  return bytes(found, { name: path.slice(path.lastIndexOf("/") + 1) });
}

get("/api/files/dl", ({ query }) => {
  const path = query.get("path") ?? "";
  return file(query.get("root") === "workspace" ? `${WORKSPACE}/${path}` : path);
});

get("/api/matters/:id/files/*path", ({ params: { id, path } }) => file(`autonomy/matters/${id}/${path}`));
