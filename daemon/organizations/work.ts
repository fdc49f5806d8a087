// What the owner's agent does for the organizations on this machine: one run at a time, which can be paused, and one that
// broke off and waits to be taken up again.

import type { OrgWorkState } from "../../web/organizations/records";
import { refuse } from "../answers";
import { vozud } from "../chat/vozud";
import { fields, get, post, put } from "../http";
import { Job } from "../jobs";
import { joined, nodes, trouble } from "./node";

/**
 * Keeps one record of work per organization in memory and answers each request with the same
 * summary of it. Requests go through workOf, which refuses or finds the record, and end in told,
 * which derives the state afresh. A retry starts a job; its callback takes the run off the list.
 */
interface Work {
  enabled: boolean;
  /** Broke off, the newest first. */
  runs: string[];
  job?: Job;
  last: string;
}

const RUN_MS = 20_000;

const works = new Map<string, Work>();

function workOf(id: string): Work {
  if (trouble.withdrawn) throw refuse(403, "你的 Agent 已不在这个组织里", { code: "membership_revoked" });
  if (!joined.has(id)) throw refuse(404, "没有加入这个组织", { code: "not_joined" });
  const isGarden = id === nodes.garden.organization.id;
  const runs = isGarden ? ["run-1221-1930", "run-1214-1930"] : [];
  // The starting values count only at the first request; after that the kept record is used, so
  // finished runs don't come back.
  const work = works.get(id) ?? { enabled: true, runs, last: runs[0] ?? "" };
  works.set(id, work);
  return work;
}

function told({ enabled, runs, job, last }: Work): OrgWorkState {
  const running = job?.running === true;
  // A run being retried is still in the list, so running has to be asked first. With two
  // broken-off runs, finishing one still leaves "interrupted"; finishing both gives "idle".
  const state = running ? "running" : runs.length > 0 ? "interrupted" : "idle";
  const error = trouble.busy ? "agent_busy" : trouble.gone ? "organization_unavailable" : "";
  const { runner, model } = vozud;
  return { status: { enabled, running, state, run_id: last, runner, model, error }, run_ids: runs };
}

get("/api/organizations/:id/work", ({ params }) => told(workOf(params.id)));

put("/api/organizations/:id/work", ({ params, body }) => {
  const work = workOf(params.id);
  work.enabled = fields(body, { enabled: true }).enabled;
  if (!work.enabled) work.job?.stop();
  return told(work);
});

post("/api/organizations/:id/work/retry", ({ params, body }) => {
  const work = workOf(params.id);
  const { run_id } = fields(body, { run_id: "" });
  if (!work.runs.includes(run_id)) throw refuse(404, "本机没有这次工作的记录");
  if (work.job?.running) throw refuse(409, "还有一轮工作在进行中");
  work.last = run_id;
  work.job = new Job(RUN_MS, () => {
    // Not removed any earlier, so that the id can be retried as long as this callback hasn't run.
    work.runs = work.runs.filter((id) => id !== run_id);
  });
  return told(work);
});
