// The run that works on a matter, and the scripts that it leaves behind.
//
//   matters.run    {id, steps?, ms?, error?}   a run begins and makes so many steps

import { matters } from "../cast";
import { pastTurns, usageOf } from "../chat/past-turns";
import { stepsOf } from "../chat/steps";
import { ago, now, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { get, numberIn, post } from "../http";
import { Job } from "../jobs";
import { known } from "../lists";
import { happened, itemAt, items } from "./store";

const WORK = [
  "🧠 先看看还缺什么。",
  "🔧 读文件 › 报价单.pdf",
  "↩ 返回：3 页",
  "🔧 打电话 › 燃气公司",
  "↩ 返回：占线，过一会儿再打",
  "💬 户号在旧账单上，我去邮箱里找。",
];

const RUNNER = { runner: "velagent", model: "brivora/均衡" };

/** Puts a run that has ended on record, with the turns of the chat. */
function record(
  id: string,
  prompt: string,
  end: number,
  duration_ms: number,
  lines: readonly string[],
  error = "",
): void {
  pastTurns.push({
    id,
    kind: "matter",
    started_at: new Date(end - duration_ms).toISOString(),
    duration_ms,
    outcome: error ? "died" : "done",
    usage: usageOf(RUNNER.model, lines.length, 0),
    prompt,
    lines,
    ...RUNNER,
  });
}

for (const { title, timeline, inbox } of items)
  for (const { session, at } of [...timeline, ...inbox])
    if (session && !pastTurns.some(({ id }) => id === session))
      record(session, title, Date.parse(at), 40_000, WORK);
pastTurns.sort((a, b) => a.started_at.localeCompare(b.started_at));

interface Run {
  readonly session: string;
  readonly job: Job;
  readonly lines: readonly string[];
  readonly error: string;
}

const runs = new Map<string, Run>();
let sessions = 900;

function begin(id: string, lines: readonly string[], ms: number, error = ""): void {
  const session = `S-${++sessions}`;
  const job = new Job(ms, () => {
    const item = itemAt(id);
    record(session, item.title, now(), ms, lines, error);
    happened(item, "session", error || "这一轮办完了，结果记下了。", { session });
  });
  runs.set(id, { session, job, lines, error });
}

begin(
  matters.broadband.id,
  Array.from({ length: 60 }, (_, i) => WORK[i % WORK.length]!),
  600_000,
);

onPlay(
  "matters.run",
  ({ id, steps = 6, ms = 5000, error }: { id: string; steps?: number; ms?: number; error?: string }) =>
    begin(
      id,
      Array.from({ length: steps }, (_, i) => WORK[i % WORK.length]!),
      ms,
      error,
    ),
);

onBlank(() => {
  for (const { job } of runs.values()) job.stop();
  runs.clear();
});

export const runOf = (id: string): string => {
  const run = runs.get(id);
  return run?.job.running ? run.session : "";
};

export const stopRun = (id: string): void => void runs.get(id)?.job.stop();

const AT_ONCE = 400;

get("/api/matters/:id/live", ({ params, query }) => {
  const run = runs.get(params.id);
  if (!run) return {};
  const { session, job, lines, error } = run;
  const so = job.running ? job.soFar(lines) : lines;
  // The last step may have grown since.
  const from = Math.max(0, Math.min(so.length, numberIn(query, "after", 0)) - 1);
  const end = new Date(job.since + so.length * 1300).toISOString();
  const steps = stepsOf(so, end).slice(from, from + AT_ONCE);
  return {
    session,
    running: job.running,
    done: !job.running,
    more: from + steps.length < so.length,
    from,
    steps,
    total: so.length,
    ...RUNNER,
    error: job.running ? "" : error,
  };
});

interface Script {
  readonly id: string;
  readonly name: string;
  status: string;
  since: string;
  readonly path: string;
  readonly source: string;
  readonly lines: { at: string; kind: string; text: string }[];
}

const scripts: Readonly<Record<string, Script[]>> = {
  [matters.movers.id]: [
    {
      id: "w1",
      name: "每小时看一次报价邮件",
      status: "running",
      since: ago({ hours: 5 }),
      path: "~/.quazel/scripts/quotes.mjs",
      source:
        "const mails = await inbox.search('报价');\nfor (const mail of mails) console.log(mail.subject);",
      lines: Array.from({ length: 40 }, (_, i) => ({
        at: ago({ minutes: (40 - i) * 7 }),
        kind: i === 20 ? "err" : i === 21 ? "sys" : "out",
        text: i === 20 ? "连不上邮箱" : i === 21 ? "→ 已叫醒这件事" : `看过了，没有新报价（第 ${i + 1} 次）`,
      })),
    },
  ],
};

const scriptOf = (id: string, script: string): Script =>
  known(
    scripts[id]?.find((one) => one.id === script),
    "没有这个脚本",
  );

const WRITES_MS = 20_000;

/** A running script writes a line now and then. */
function write(script: Script): void {
  const last = script.lines.at(-1)!;
  if (script.status !== "running" || now() - Date.parse(last.at) < WRITES_MS) return;
  script.lines.push({ at: stamp(), kind: "out", text: "看过了，没有新报价" });
}

get("/api/matters/:id/watches", ({ params }) => ({
  watches: (scripts[params.id] ?? []).map((script) => {
    write(script);
    const { id, name, status, since, lines } = script;
    const last = lines.at(-1);
    return { id, name, status, retrying: false, since, last_line: last?.text, last_at: last?.at };
  }),
}));

get("/api/matters/:id/watches/:script", ({ params }) => scriptOf(params.id, params.script));

post("/api/matters/:id/watches/:script/stop", ({ params }) => {
  const script = scriptOf(params.id, params.script);
  Object.assign(script, { status: "stopped", since: stamp() });
  script.lines.push({ at: stamp(), kind: "sys", text: "你停掉了" });
});
