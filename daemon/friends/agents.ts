// Named agents: helpers that the owner made beside the Vozud. Each keeps its conversations in segments, of which one
// is current.

import type { AGENTS, Usage } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { agents as cast, groups, withDetails } from "../cast";
import { attachment, isPicture, keep, keepPicture, type Sent } from "../chat/attachments";
import { stepsOf } from "../chat/steps";
import { vozud } from "../chat/vozud";
import { ago, stamp } from "../clock";
import { onBlank } from "../controls";
import { groups as joined } from "../groups/table";
import { fields, get, numberIn, post, refuse, remove } from "../http";
import { Job } from "../jobs";
import { known, windowOf } from "../lists";
import type { Said } from "./messages";

interface AgentFile {
  key: string;
  name: string;
  image: boolean;
  w?: number;
  h?: number;
  size: number;
}

/**
 * A turn that fails or is stopped can still be told apart by outcome, while work stays in the
 * daemon until the trace route asks for it.
 */
export interface AgentMessage {
  /**
   * Doubles as the message's handle: the messages and trace routes find a message by this time in
   * milliseconds, so it must stay parseable by Date.parse.
   */
  ts: string;
  /** "owner", "group" for what the agent said there, else its report. */
  role: "owner" | "group" | "agent";
  body: string;
  files?: AgentFile[];
  woke?: { kind: "group"; group: string; from: string; body: string };
  /** How a turn for a group ended. */
  outcome?: "sent" | "skipped" | "failed" | "stopped";
  /** What the agent worked through; only their number travels with the message. */
  work?: readonly string[];
  elapsed_ms?: number;
  usage?: Usage;
  runner?: string;
  model?: string;
}

export interface Segment {
  readonly id: string;
  messages: AgentMessage[];
  /**
   * Counts reports that came in since the read route last set it to zero.
   */
  unread: number;
}

export interface Agent {
  readonly name: string;
  persona: string;
  workdir: string;
  /** What it is working on. */
  underWay: Set<Job>;
  /** The current one is last. */
  segments: Segment[];
}

let segments = 0;
/**
 * One counter serves all agents, so an id such as s4 belongs to one segment across the whole
 * daemon.
 */
const segmentId = (): string => `s${++segments}`;

type Speaker = AgentMessage["role"];

interface Details extends Partial<Agent> {
  said: readonly Said<AgentMessage, Speaker>[];
  unread?: number;
}

/**
 * The bookkeeper's sample job gets seven of these. Its callback is empty and never takes the job
 * out of underWay, so that agent counts as busy until it is stopped or removed.
 */
const DAY_MS = 24 * 3600 * 1000;

const ASKED = {
  kind: "group",
  group: groups.bookClub.name,
  from: "林晚",
  body: "@译者 「合理期限」一般是几天？",
} as const;

/**
 * The Record type makes the compiler ask for an entry for each agent of the cast, even an empty
 * one. Lines run from oldest to newest, as new messages are appended at the end.
 */
const DETAILS: Record<keyof typeof cast, Details> = {
  translator: {
    workdir: "~/译稿",
    unread: 1,
    said: [
      [
        { minutes: 72 },
        "owner",
        "把这份合同翻成英文",
        { files: [{ key: "file-contract", name: "合同终稿.pdf", image: false, size: 412_000 }] },
      ],
      [
        { minutes: 33 },
        "agent",
        "合同已经译完，放在附件里。第 7 条「合理期限」我译成了 *within 15 days*，你确认一下。",
        {
          files: [{ key: "file-translated", name: "Contract (EN).pdf", image: false, size: 398_000 }],
          work: [
            "🔧 读文件 › 合同终稿.pdf",
            "↩ 返回：12 页，31 条",
            "🧠 第 7 条没写天数，附件二里有：十五天。",
            "✓ 完成，用时 38 分钟",
          ],
          elapsed_ms: 2_280_000,
          runner: "velagent",
          model: "brivora/均衡",
        },
      ],
      [
        { minutes: 21 },
        "group",
        "「合理期限」在合同里通常写成天数；这份附件二写的是十五天。",
        { woke: ASKED, outcome: "sent", work: ["🧠 他们问的是第 7 条。"], elapsed_ms: 9400 },
      ],
    ],
  },
  bookkeeper: {
    underWay: new Set([new Job(7 * DAY_MS, () => {})]),
    said: [[{ minutes: 41 }, "owner", "把十二月的账先理一遍"]],
  },
  proofreader: { said: [] },
};

/**
 * The defaults come before the spread, so a workdir or underWay given in DETAILS wins. The Set is
 * made inside the callback, so no two agents share one.
 */
export const agents: Agent[] = withDetails(cast, DETAILS).map(({ said, unread = 0, ...agent }) => {
  const messages = said.map(([when, role, body, more]) => ({ ts: ago(when), role, body, ...more }));
  return { workdir: "", underWay: new Set(), segments: [{ id: segmentId(), messages, unread }], ...agent };
});

onBlank(() => {
  // Emptied in place, because importers hold this very array and a const can't be replaced.
  agents.length = 0;
});

export const agentsUnread = (): number => agents.reduce((sum, agent) => sum + unreadOf(agent), 0);

/**
 * Sums over all segments, not just the current one, since a report can land in a segment that is
 * no longer last.
 */
const unreadOf = ({ segments }: Agent): number => segments.reduce((sum, { unread }) => sum + unread, 0);

/**
 * The assertion holds because an agent is never left without a segment: creation adds one and
 * forgetSegment refills an empty list.
 */
export const currentOf = ({ segments }: Agent): Segment => segments.at(-1)!;

/**
 * Appending is what makes the new segment current. The earlier ones keep their messages and unread
 * counts.
 */
export function newSegment(agent: Agent): Segment {
  const segment = { id: segmentId(), messages: [], unread: 0 };
  agent.segments.push(segment);
  return segment;
}

export function makeCurrent(agent: Agent, segment: Segment): void {
  // Compares by identity, so the segment passed in must be the object from the list and not a
  // copy, or it would appear twice.
  agent.segments = [...agent.segments.filter((other) => other !== segment), segment];
}

export function forgetSegment(agent: Agent, id: string): void {
  // Forgetting the last of s1, s2 and s3 makes s2 current. An unknown id changes nothing.
  agent.segments = agent.segments.filter((segment) => segment.id !== id);
  if (agent.segments.length === 0) newSegment(agent);
}

export function agentOf(name: string): Agent {
  return known(
    agents.find((one) => one.name === name),
    "没有这个 Agent",
  );
}

get(
  "/api/a2a/agents",
  (): Shaped<typeof AGENTS> => ({
    agents: agents.map((agent) => {
      const { name, persona, workdir, underWay, segments } = agent;
      // Segments are ordered by currency, not by time, as makeCurrent moves an old one to the end,
      // hence the sort over all messages. flatMap gives a new array, so sorting in place leaves
      // the segments alone.
      const last = segments
        .flatMap(({ messages }) => messages)
        .sort((a, b) => a.ts.localeCompare(b.ts))
        .at(-1);
      return {
        name,
        persona,
        workdir,
        busy: underWay.size > 0,
        unread: unreadOf(agent),
        last_ts: last ? Date.parse(last.ts) : 0,
        last_role: last?.role ?? "",
        last_body: last?.body ?? "",
      };
    }),
  }),
);

const CREATION = { name: "", persona: "", workdir: "" };

post("/api/a2a/agents", ({ body }) => {
  const { name, persona, workdir } = fields(body, CREATION);
  if (/[@\s]/.test(name)) throw refuse(400, "名字里不能有空格和 @");
  // The name is the agent's key in the routes and in the groups, so it has to be unique.
  if (agents.some((agent) => agent.name === name)) throw refuse(409, "已经有一个叫这个名字的 Agent");
  const agent: Agent = { name, persona, workdir, underWay: new Set(), segments: [] };
  // Must come before anyone asks for the current segment, which currentOf takes unchecked.
  newSegment(agent);
  agents.push(agent);
});

post("/api/a2a/agents/:name", ({ params, body }) => {
  const { persona, workdir } = fields(body, { persona: "", workdir: "" });
  // Changes the same object that running jobs hold. The name can't be changed here, as groups
  // refer to the agent by it.
  Object.assign(agentOf(params.name), { persona, workdir });
});

remove("/api/a2a/agents/:name", ({ params }) => {
  const agent = agentOf(params.name);
  for (const job of agent.underWay) job.stop();
  agents.splice(agents.indexOf(agent), 1);
  // Groups keep agents by name only, so without this a later agent of the same name would find
  // itself in the old one's groups.
  for (const { local } of joined) local.agents = local.agents.filter((name) => name !== agent.name);
});

/**
 * Serves both as the live trace while an agent is busy and as the work stored with its report, so
 * the steps stay the same once it is done.
 */
const WORKING = ["🧠 先把附件过一遍。", "🔧 读文件 › 合同终稿.pdf", "↩ 返回：12 页"];

get("/api/a2a/agents/:name/messages", ({ params, query }) => {
  const agent = agentOf(params.name);
  const { id: conv_id, messages } = currentOf(agent);
  // The query carries the time in milliseconds as text: a ts of 2025-01-01T00:00:00Z matches
  // 1735689600000. Without the parameter nothing matches and wanted is -1.
  const wanted = messages.findIndex(({ ts }) => String(Date.parse(ts)) === query.get("message"));
  const window = windowOf(messages, numberIn(query, "limit", 15), wanted);
  // Each message loses its work and gets the number of steps instead, which is undefined where
  // there was no work. The steps themselves come from the trace route.
  return {
    ...window,
    messages: window.messages.map(({ work, ...message }) => ({ ...message, trace_steps: work?.length })),
    busy: agent.underWay.size > 0,
    live_trace: agent.underWay.size > 0 ? stepsOf(WORKING, stamp()) : [],
    conv_id,
  };
});

post("/api/a2a/agents/:name/read", ({ params }) => {
  // Has to clear older segments too, or agentsUnread would go on counting them.
  for (const segment of agentOf(params.name).segments) segment.unread = 0;
});

const WORKING_MS = 5000;

post("/api/a2a/agents/:name/chat", ({ params, body }) => {
  const agent = agentOf(params.name);
  const sent = fields(body, { body: "" }, { images: [] as Sent[], files: [] as Sent[] });
  const files = [...sent.images, ...sent.files].map(fileOf);
  // Held for the job below, so the report lands where the question was asked even if another
  // segment becomes current meanwhile.
  const segment = currentOf(agent);
  segment.messages.push({ ts: stamp(), role: "owner", body: sent.body, ...(files.length > 0 && { files }) });
  // Read before the new job is added, which would otherwise make it true every time.
  const queued = agent.underWay.size > 0;
  const job = new Job(WORKING_MS * vozud.pace, () => {
    // The agent is busy as long as the set has a job, so each job takes itself out when it ends.
    agent.underWay.delete(job);
    segment.messages.push({
      ts: stamp(),
      role: "agent",
      body: "办好了，结果放在我的目录里。",
      work: WORKING,
      elapsed_ms: WORKING_MS,
    });
    segment.unread++;
  });
  agent.underWay.add(job);
  return { queued };
});

function fileOf(sent: Sent): AgentFile {
  const image = isPicture(sent.name);
  // The stored id becomes the key that the files route looks for. The rest of what was kept, such
  // as the name and size, is passed on as it is.
  const { id: key, ...file } = image ? keepPicture(sent) : keep(sent);
  return { key, image, ...file };
}

post("/api/a2a/agents/:name/stop", ({ params }) => {
  const { underWay } = agentOf(params.name);
  const stopped = underWay.size > 0;
  for (const job of underWay) job.stop();
  // A job leaves the set by its own callback, so stopped ones are taken out here.
  underWay.clear();
  return { stopped };
});

get("/api/a2a/agents/:name/trace", ({ params, query }) => {
  // A missing ts becomes 0 and an unreadable one NaN. NaN equals no time at all, so it ends in an
  // empty list of steps.
  const at = Number(query.get("ts"));
  // Looks in all segments, as the caller names a time but no segment.
  const messages = agentOf(params.name).segments.flatMap((segment) => segment.messages);
  const message = messages.find(({ ts }) => Date.parse(ts) === at);
  return { steps: message ? stepsOf(message.work ?? [], message.ts) : [] };
});

get("/api/a2a/agents/:name/files/:key", ({ params }) => {
  // The messages are searched only for the name the file was sent under, which is undefined if
  // none of them carries this key.
  const files = agentOf(params.name).segments.flatMap(({ messages }) =>
    messages.flatMap(({ files }) => files ?? []),
  );
  return attachment(params.key, files.find(({ key }) => key === params.key)?.name);
});
