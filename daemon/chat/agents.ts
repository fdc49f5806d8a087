// Named agents: helpers that the owner made beside the Vozud. Each keeps its conversations in segments, of which one
// is current.

import type { AGENTS, Usage } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { after } from "../clock";
import { fields, get, numberIn, post, refuse } from "../http";
import { attachment, isPicture, keep, keepPicture, type Sent } from "./attachments";
import { stamp, windowOf } from "./history";
import { stepsOf } from "./steps";
import { vozud } from "./vozud";

/**
 * `key` is the id under which the attachment was kept, and the files route below looks it up by
 * that. `w` and `h` are there only for pictures whose size could be read.
 */
interface AgentFile {
  key: string;
  name: string;
  image: boolean;
  w?: number;
  h?: number;
  size: number;
}

export interface AgentMessage {
  /**
   * Its milliseconds also serve as the message's address: the `message` and `ts` queries below are
   * compared with `Date.parse` of it.
   */
  ts: string;
  /** "owner", "group" for what the agent said there, else its report. */
  role: "owner" | "group" | "agent";
  body: string;
  files?: AgentFile[];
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
  unread: number;
}

export interface Agent {
  readonly name: string;
  persona: string;
  workdir: string;
  /** Calls off what it is working on. */
  underWay: Set<() => void>;
  /** The current one is last. */
  segments: Segment[];
}

export const agents: Agent[] = [];

/**
 * Counts older segments too, so an answer that came in before the owner switched still shows in
 * the total.
 */
export const agentsUnread = (): number => agents.reduce((sum, agent) => sum + unreadOf(agent), 0);

const unreadOf = ({ segments }: Agent): number => segments.reduce((sum, { unread }) => sum + unread, 0);

/**
 * The `!` holds only while an agent has at least one segment. `forgetSegment` keeps it so; whoever
 * adds an agent must give it its first.
 */
export const currentOf = ({ segments }: Agent): Segment => segments.at(-1)!;

/**
 * Pushing to the end is what makes the new segment current. The counter is shared by all agents,
 * so no two segments get the same id.
 */
export function newSegment(agent: Agent): Segment {
  const segment = { id: `s${++segments}`, messages: [], unread: 0 };
  agent.segments.push(segment);
  return segment;
}
let segments = 0;

/**
 * Moves the segment to the end and keeps the order of the others: s1 out of s1, s2, s3 gives s2,
 * s3, s1.
 */
export function makeCurrent(agent: Agent, segment: Segment): void {
  agent.segments = [...agent.segments.filter((other) => other !== segment), segment];
}

/**
 * Forgetting the current segment makes the one before it current; forgetting the last one left
 * puts an empty one in its place. An unknown id changes nothing.
 */
export function forgetSegment(agent: Agent, id: string): void {
  agent.segments = agent.segments.filter((segment) => segment.id !== id);
  if (agent.segments.length === 0) newSegment(agent);
}

export function agentOf(name: string): Agent {
  const agent = agents.find((one) => one.name === name);
  if (!agent) throw refuse(404, "没有这个 Agent");
  return agent;
}

get(
  "/api/a2a/agents",
  (): Shaped<typeof AGENTS> => ({
    agents: agents.map((agent) => {
      const { name, persona, workdir, underWay, segments } = agent;
      // Looks through all segments, since after `makeCurrent` the newest message may be in one
      // that isn't current. `flatMap` makes a new array, so sorting leaves the segments' own order
      // alone.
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

/**
 * Shown live while the agent is busy and then stored as the `work` of its answer, so the trace
 * afterwards has the same three steps.
 */
const WORKING = ["🧠 先把附件过一遍。", "🔧 读文件 › 合同终稿.pdf", "↩ 返回：12 页"];

get("/api/a2a/agents/:name/messages", ({ params, query }) => {
  const agent = agentOf(params.name);
  const { id: conv_id, messages } = currentOf(agent);
  // Stays -1 without a `message` query, and also for a message of another segment, as only the
  // current one is searched.
  const wanted = messages.findIndex(({ ts }) => String(Date.parse(ts)) === query.get("message"));
  const window = windowOf(messages, numberIn(query, "limit", 15), wanted);
  return {
    ...window,
    messages: window.messages.map(({ work, ...message }) => ({ ...message, trace_steps: work?.length })),
    busy: agent.underWay.size > 0,
    live_trace: agent.underWay.size > 0 ? stepsOf(WORKING, stamp()) : [],
    conv_id,
  };
});

post("/api/a2a/agents/:name/read", ({ params }) => {
  for (const segment of agentOf(params.name).segments) segment.unread = 0;
});

const WORKING_MS = 5000;

// Returns at once; the answer comes by timer. It goes into the segment that was current when the
// owner wrote, even if another has become current since.
post("/api/a2a/agents/:name/chat", ({ params, body }) => {
  const agent = agentOf(params.name);
  const sent = fields(body, { body: "" }, { images: [] as Sent[], files: [] as Sent[] });
  const files = [...sent.images, ...sent.files].map(fileOf);
  const segment = currentOf(agent);
  segment.messages.push({ ts: stamp(), role: "owner", body: sent.body, ...(files.length > 0 && { files }) });
  // Has to be read before this job joins `underWay`, or it would be true every time.
  const queued = agent.underWay.size > 0;
  // The callback uses `callOff` itself, so it must not run before `after` has returned.
  const callOff = after(WORKING_MS * vozud.pace, () => {
    agent.underWay.delete(callOff);
    segment.messages.push({
      ts: stamp(),
      role: "agent",
      body: "办好了，结果放在我的目录里。",
      work: WORKING,
      elapsed_ms: WORKING_MS,
    });
    segment.unread++;
  });
  agent.underWay.add(callOff);
  return { queued };
});

/**
 * The name decides whether it is a picture, not the bytes.
 */
function fileOf(sent: Sent): AgentFile {
  const image = isPicture(sent.name);
  const { id: key, ...file } = image ? keepPicture(sent) : keep(sent);
  return { key, image, ...file };
}

post("/api/a2a/agents/:name/stop", ({ params }) => {
  const { underWay } = agentOf(params.name);
  const stopped = underWay.size > 0;
  // A job that is called off never reaches its own `delete`, hence the `clear` after the loop. The
  // owner's message stays, without an answer.
  for (const callOff of underWay) callOff();
  underWay.clear();
  return { stopped };
});

// Searches every segment, unlike the messages route. A time that matches nothing gives an empty
// list instead of a refusal.
get("/api/a2a/agents/:name/trace", ({ params, query }) => {
  const at = Number(query.get("ts"));
  const messages = agentOf(params.name).segments.flatMap((segment) => segment.messages);
  const message = messages.find(({ ts }) => Date.parse(ts) === at);
  return { steps: message ? stepsOf(message.work ?? [], message.ts) : [] };
});

get("/api/a2a/agents/:name/files/:key", ({ params }) => attachment(params.key));
