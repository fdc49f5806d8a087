// What the daemon passes on to an organization's node for the organization's own page: its members' context, commands,
// files and faces.

import type { OrgSnapshot } from "../../web/organizations/records";
import { bytes, refuse } from "../answers";
import { onBlank } from "../controls";
import { png } from "../files/pictures-and-sound";
import { fields, get, post } from "../http";
import { known, newId } from "../lists";
import { reach, type Task } from "./node";

/**
 * Serves an organization's snapshot, documents, commands and member pictures out of memory.
 * Handlers call reach with the id from the address before they touch anything else, and take
 * members, tasks and the viewer from what it returns. Documents sit in one array that uploads
 * append to and that the snapshot, text and download endpoints read, whichever organization was
 * named. Bytes stay on this side until a text or download is asked for; listings carry the size
 * instead.
 */
interface Resource {
  id: string;
  version: string;
  name: string;
  path: string;
  data: Uint8Array;
}

/**
 * Text becomes UTF-8 bytes here, so a listed size counts bytes: a Chinese character adds three,
 * not one.
 */
const written = (id: string, name: string, path: string, text: string): Resource => ({
  id,
  version: "1",
  name,
  path,
  data: Buffer.from(text),
});

const resources: Resource[] = [
  written(
    "charter",
    "共读章程.md",
    "章程",
    "# 共读章程\n\n每月一本，月底那个周六见面。\n\n- 没读完也来\n- 不剧透还没聊到的章节\n- 轮到谁主持，谁订场地",
  ),
  written(
    "january",
    "一月候选书单.md",
    "书单",
    "# 一月候选\n\n1. 《平原上的摩西》\n2. 《看不见的城市》\n3. 《夜航西飞》",
  ),
];
// Emptied in place, because the handlers below hold on to this same array.
onBlank(() => {
  resources.length = 0;
});

const listed = ({ data, ...resource }: Resource) => ({ ...resource, size: data.length });

/** A member's picture, by its version. */
const faces: Record<string, readonly [number, number, number]> = {
  "acheng-agent": [94, 168, 167],
  "lin-agent": [154, 139, 181],
  "chen-agent": [196, 160, 90],
  "qiao-agent": [193, 89, 55],
  "he-agent": [123, 187, 168],
};
/**
 * Depends on the id alone, so it stays the same between requests. The id is padded with spaces or
 * cut to 16 characters: "lin-agent" has 9, so its hex ends in seven times 20. Ids that agree in
 * their first 16 characters share a version.
 */
const faceVersion = (id: string) => Buffer.from(id.padEnd(16).slice(0, 16)).toString("hex");

get("/api/organizations/:id/snapshot", ({ params }): OrgSnapshot => {
  const node = reach(params.id);
  const members = node.members.map((member) => ({ ...member, avatar: faceVersion(member.id) }));
  // The later spreads win over fields of the same name in the node, and the node itself isn't
  // changed.
  return { ...node, members, ...{ resources: resources.map(listed) } };
});

/** Commands come again when an answer was lost, and are then done once. */
const done = new Map<string, unknown>();

post("/api/organizations/:id/commands", ({ params, body }) => {
  const { tasks, viewer } = reach(params.id);
  const { request_id, kind, payload } = fields(body, { request_id: "", kind: "", payload: {} });
  // Kept only once carryOut has returned, so a refused command leaves no trace and runs afresh
  // when it is sent again. The id alone decides: the same id with another payload gets the first
  // answer.
  if (!done.has(request_id)) done.set(request_id, carryOut(kind, payload, tasks, viewer.id));
  return done.get(request_id);
});

function carryOut(kind: string, payload: object, tasks: Task[], who: string): unknown {
  if (kind === "task.add") {
    const task = { id: newId("t"), title: fields(payload, { title: "" }).title, who, done: false };
    tasks.push(task);
    return { task };
  }
  if (kind === "task.done") {
    // Sending done as false opens a finished task again.
    const { id, done } = fields(payload, { id: "", done: true });
    const task = known(
      tasks.find((one) => one.id === id),
      "没有这件事",
    );
    return { task: Object.assign(task, { done }) };
  }
  throw refuse(400, `组织不认识“${kind}”这个命令`, { code: "unknown_command" });
}

post("/api/organizations/:id/resources/uploads", ({ params, query, body }) => {
  reach(params.id);
  // An empty body arrives as undefined and is kept as a file of size 0.
  const data = body instanceof Uint8Array ? body : new Uint8Array();
  const [name, path] = [query.get("name") ?? "", query.get("relative_path") ?? ""];
  const resource = { id: newId("r"), version: "1", name, path, data };
  resources.push(resource);
  return { resource: listed(resource) };
});

/**
 * Id and version must both match. Everything in the list has version "1", so an address with
 * another version finds nothing.
 */
function resource(params: { id: string; resource: string; version: string }): Resource {
  reach(params.id);
  return known(
    resources.find(({ id, version }) => id === params.resource && version === params.version),
    "组织里没有这份资料",
  );
}

get("/api/organizations/:id/resources/:resource/versions/:version/text", ({ params }) => {
  const { name, data } = resource(params);
  // A plain Uint8Array would print its numbers, "104,105" where Buffer gives "hi".
  return { name, text: Buffer.from(data).toString() };
});

get("/api/organizations/:id/resources/:resource/versions/:version/download", ({ params }) => {
  const { name, data } = resource(params);
  return bytes(data, { name, attached: true });
});

get("/api/organizations/:id/members/:member/avatar/:version", ({ params }) => {
  reach(params.id);
  const colour = known(faces[params.member], "组织里没有这位成员");
  // A head of radius 11 above an ellipse for the shoulders, which the lower edge cuts off. The
  // point (32, 40) is 15 from the head's centre and 22 from the shoulders', so it keeps the
  // member's colour and parts the two.
  const isPerson = (x: number, y: number) =>
    Math.hypot(x - 32, y - 25) < 11 || Math.hypot((x - 32) / 1.2, y - 62) < 20;
  return bytes(
    png(64, 64, (x, y) => (isPerson(x, y) ? [255, 255, 255] : colour)),
    { type: "image/png" },
  );
});
