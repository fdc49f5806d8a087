// Who is at work in a group: whoever is called by "@" and their name takes up the message, several of them at a time.
//
//   groups.write   {gid, from, body, …}   a member writes; … are fields of the message
//   groups.remove  {gid}                  the owner is taken out of the group
//   groups.invite  {gid}                  and let in again

import { owner } from "../cast";
import { stepsOf } from "../chat/steps";
import { stamp } from "../clock";
import { onPlay } from "../controls";
import { messageId } from "../friends/messages";
import { workBehind } from "../friends/people";
import { Job } from "../jobs";
import { type Group, type GroupMessage, groupOf } from "./table";

interface Turn {
  /** The agent's name; empty for the Vozud. */
  readonly voice: string;
  readonly lines: readonly string[];
  readonly job: Job;
}

const turns = new WeakMap<Group, Map<string, Turn>>();
/** Others at work, as their fingerprint, with "/" and a name for an agent. */
const typing = new WeakMap<Group, Set<string>>();

const STEP_MS = 2500;

interface Task {
  readonly lines: readonly string[];
  readonly says?: string;
}

const TASKS: Record<string, Task> = {
  译者: {
    lines: [
      "🧠 他们要的是英文，语气随意一点。",
      "🔧 Wiki › 查「常用译法」",
      "↩ 返回：古道 = the old trail",
      "💬 Agent：先译路线，再译注意事项。",
      "🔧 写文件 › route-en.md",
      "↩ 返回：写好了，二十行",
    ],
    says: "译好了：*Sunday, the old trail. Three hours there and back. Bring two litres of water.*",
  },
  // Doesn't get through.
  校对: {
    lines: ["🧠 先看最后一条公告。", "🔧 读文件 › 公告.md", "↩ 返回：✗ 模型没有回应，试了三次"],
  },
};

const VOZUD: Task = {
  lines: ["🧠 先看主人在这个群里答应过什么。", "🔧 日历 › 周日", "↩ 返回：上午没有安排"],
  says: "周日上午有空，我记下了。",
};

const workIn = (group: Group): Map<string, Turn> => {
  const running = turns.get(group) ?? new Map<string, Turn>();
  turns.set(group, running);
  return running;
};

function begin(group: Group, voice: string): void {
  const { lines, says } = (voice ? TASKS[voice] : VOZUD) ?? VOZUD;
  const running = workIn(group);
  if (running.has(voice)) return;
  const job = new Job(lines.length * STEP_MS, () => {
    running.delete(voice);
    say(group, voice, lines, { body: says ?? "我没能看完，再叫我一次。" });
  });
  running.set(voice, { voice, lines, job });
}

function say(group: Group, voice: string, lines: readonly string[], more: Partial<GroupMessage>): void {
  const id = messageId();
  workBehind.set(id, lines);
  group.messages.push({
    id,
    ts: stamp(),
    dir: "out",
    from: owner.fingerprint,
    by: "vozud",
    ...(voice && { agent: voice }),
    auto: true,
    body: "",
    ...more,
  });
}

/** Takes up what has been said to somebody. */
export function hear(group: Group, message: GroupMessage): void {
  group.messages.push(message);
  const called = (name: string) => message.body.includes(`@${name}`);
  const { vozud_on, agents } = group.local;
  for (const name of agents) if (called(name)) begin(group, name);
  if (vozud_on && message.dir === "in" && called(owner.name)) begin(group, "");
  for (const { fingerprint, name } of group.members) {
    if (fingerprint === owner.fingerprint) continue;
    if (called(name)) answer(group, fingerprint, "");
    for (const agent of group.voices[fingerprint] ?? []) if (called(agent)) answer(group, fingerprint, agent);
  }
}

const THEIR_MS = 8000;

/** Somebody else's Vozud or agent; how they work nobody here sees. */
function answer(group: Group, from: string, agent: string): void {
  const working = typing.get(group) ?? new Set<string>();
  typing.set(group, working);
  const key = agent ? `${from}/${agent}` : from;
  if (working.has(key)) return;
  working.add(key);
  new Job(THEIR_MS, () => {
    working.delete(key);
    const body = "收到，这就看。";
    const said = { id: messageId(), ts: stamp(), dir: "in", from, by: "vozud", auto: true, body } as const;
    group.messages.push(agent ? { ...said, agent } : said);
  });
}

export const typingIn = (group: Group): string[] => [...(typing.get(group) ?? [])];

export const liveTraces = (group: Group) =>
  [...workIn(group).values()].map(({ voice, lines, job }) => ({
    voice,
    steps: stepsOf(job.soFar(lines), stamp()),
    since: new Date(job.since).toISOString(),
  }));

/** Ends the turn of one agent; whether it was at work. */
export function stopTurn(group: Group, voice: string): boolean {
  const running = workIn(group);
  const turn = running.get(voice);
  if (!turn?.job.stop()) return false;
  running.delete(voice);
  say(group, voice, turn.job.soFar(turn.lines), { status: "stopped" });
  return true;
}

type In<More = object> = More & { name: string; gid: string };

onPlay("groups.write", ({ gid, ...said }: In<Partial<GroupMessage> & { from: string }>) => {
  const group = groupOf(gid);
  const message: GroupMessage = { id: messageId(), ts: stamp(), dir: "in", body: "", ...said };
  hear(group, message);
  group.unread++;
  return message.id;
});

onPlay("groups.remove", ({ gid }: In) => {
  groupOf(gid).left_reason = "removed";
});

onPlay("groups.invite", ({ gid }: In) => {
  groupOf(gid).left_reason = "";
});
