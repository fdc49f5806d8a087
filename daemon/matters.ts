// What the Vozud carries on by itself, and what it asks the owner about it.

import "./matters/agency";
import "./matters/debug";
import "./matters/float";
import type { Matter } from "../web/matters/records";
import { questions } from "./cast";
import { pause } from "./clock";
import { fields, get, post, refuse } from "./http";
import { isClosed } from "./matters/asks";
import { runOf, stopRun } from "./matters/runs";
import { groupOf, happened, type Item, itemAt, items, kidsOf, opened, rowOf } from "./matters/store";
import { contains, searchable } from "./search";

const deleted: string[] = [];

get("/api/matters/questions", () => {
  const parents = items.flatMap(({ id, parent }) => {
    const of = items.find((item) => item.id === parent);
    return of ? [[id, { id: of.id, title: of.title }]] : [];
  });
  return {
    questions: Object.values(questions).map(({ id }) => ({
      id,
      status: isClosed(id) ? "answered" : "open",
      role: id === questions.checkup.id ? "undo" : "",
    })),
    deleted_matters: deleted,
    kid_parents: Object.fromEntries(parents),
  };
});

/** Two matters that look as if they belonged together. */
const PROPOSAL = { id: "g1", title: "妈妈的事", titles: ["给妈妈约体检", "给妈妈换手机套餐"] };
let proposes = true;
const alike = () => items.filter(({ title, parent }) => PROPOSAL.titles.includes(title) && !parent);

get("/api/matters/list", () => {
  const rows = items.filter(({ parent }) => !parent).map(rowOf);
  const of = (group: string) => rows.filter((row) => row.group === group);
  const together = alike();
  const { id, title, titles } = PROPOSAL;
  const groups =
    proposes && together.length > 1
      ? [{ id, title, items: titles, ids: together.map((item) => item.id), origin: "chat" }]
      : [];
  return { you: of("you"), doing: of("doing"), done: of("done"), groups };
});

post("/api/matter-groups/:id", ({ body }) => {
  const { ok } = fields(body, { ok: true });
  proposes = false;
  return ok ? { parent: opened(PROPOSAL.title, alike()).id } : {};
});

get("/api/matters/files", () => ({
  matters: items
    .filter(({ files }) => files.length > 0)
    .map(({ id, title, files, updated_at }) => ({
      id,
      title,
      updated_at,
      count: files.reduce((sum, group) => sum + group.files.length, 0),
    })),
}));

get("/api/matters/:id/files", ({ params }) => {
  const { title, files } = itemAt(params.id);
  return { title, groups: files };
});

const LATEST = 50;

get("/api/matters/:id", ({ params, query }): Matter => {
  const item = itemAt(params.id);
  const { goal, acceptance, proofs, timeline, inbox, birth, birth_path, anchor, parent = "", status } = item;
  const group = groupOf(item);
  const lines = query.get("inbox") === "all" ? inbox : inbox.slice(0, LATEST);
  const ask = Object.values(questions).find((one) => one.matter === item.id && !isClosed(one.id));
  const confirms = status === "wait_confirm";
  return {
    ...rowOf(item),
    parent_id: parent,
    parent_title: items.find(({ id }) => id === parent)?.title ?? "",
    can_confirm: confirms,
    can_reject: confirms || status === "done",
    can_change: group !== "done" && status !== "candidate",
    paused: status === "paused",
    question_id: group === "you" && !confirms ? (ask?.id ?? "") : "",
    ask: ask?.say ?? "",
    goal,
    acceptance,
    acceptance_proof: proofs,
    timeline,
    inbox: { lines, total: inbox.length, woke: inbox.filter(({ woke }) => woke).length },
    birth,
    birth_path,
    anchor,
    live_session: runOf(item.id),
  };
});

type Change = (item: Item, given: { note: string; to: string; acceptance: string[] }) => void;

const becomes =
  (status: string, line: string): Change =>
  (item, { note }) => {
    Object.assign(item, { status, line });
    happened(item, "state", note ? `${line}：${note}` : line);
  };

const CHANGES: Readonly<Record<string, Change>> = {
  promote: becomes("queued", "排着队，前面还有一件"),
  drop: (item) => void items.splice(items.indexOf(item), 1),
  move(item, { to }) {
    item.parent = to || item.parent;
    item.unplaced = false;
  },
  update(item, { note }) {
    item.goal = note;
    happened(item, "answer", `改要求：${note}`);
  },
  reject: becomes("running", "正在办：照你说的重做"),
  acceptance(item, given) {
    item.acceptance = given.acceptance;
    item.proofs = item.proofs.filter(({ text }) => given.acceptance.includes(text));
    happened(item, "state", "改了验收条件");
  },
  confirm: becomes("done", "已办完"),
  done: becomes("done", "已办完"),
  pause: becomes("paused", "已暂停"),
  resume: becomes("running", "正在办：接着办"),
  cancel: becomes("cancelled", "不办了"),
};

/** The run that works on it has to stop first. */
const STOPS = ["pause", "cancel", "done"];
const STOPS_MS = 1200;

post("/api/matters/:id/change", async ({ params, body }) => {
  const item = itemAt(params.id);
  const given = fields(body, { intent: "" }, { note: "", to: "", acceptance: [] as string[] });
  const change = CHANGES[given.intent];
  if (!change) throw refuse(400, "不认识这个动作");
  if (STOPS.includes(given.intent) && runOf(item.id)) {
    stopRun(item.id);
    await pause(STOPS_MS);
  }
  change(item, given);
});

post("/api/matters/:id/delete", ({ params }) => {
  const item = itemAt(params.id);
  for (const gone of [item, ...kidsOf(item.id)]) {
    stopRun(gone.id);
    items.splice(items.indexOf(gone), 1);
    deleted.push(gone.id);
  }
});

searchable("matter", (text) =>
  items
    .filter(({ title, line }) => contains(text, title + line))
    .map(({ id, title, line, updated_at }) => ({ id, title, hit: { snippet: line }, updated_at })),
);
