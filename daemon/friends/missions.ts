// What the Vozuds have taken on for each other. Nobody changes a mission from the panel: friends' Vozuds get on with
// theirs while the owner looks.
//
//   missions.enter {id, status}   a mission enters a state, which the conversation with the friend says as well

import type { Mission, MissionLists, MissionRelatedMessage } from "../../web/friends/records";
import { many, missions, owner, withDetails } from "../cast";
import { after, ago, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { get } from "../http";
import { known } from "../lists";
import { messageId } from "./messages";
import { missionStep, network } from "./people";
import { settle } from "./points";
import { TERMS } from "./terms";

let all = withDetails(missions, TERMS).map(({ from, to, steps, ...terms }): Mission => {
  const history = steps.map(([status, when]) => ({ status, ts: ago(when) }));
  const { status } = history.at(-1)!;
  return { ...terms, from: from.fingerprint, to: to.fingerprint, status, ts: history[0]!.ts, history };
});

if (many()) {
  const samples = all;
  for (let n = all.length; n < 500; n++) {
    const sample = samples[n % samples.length]!;
    all = [...all, { ...sample, id: `t${n + 1}`, title: `${sample.title}（第 ${n + 1} 次）` }];
  }
}

const isSent = ({ from }: Mission): boolean => from === owner.fingerprint;
const friendIn = (mission: Mission) => {
  const fingerprint = isSent(mission) ? mission.to : mission.from;
  return network.people.find((person) => person.fingerprint === fingerprint);
};

get(
  "/api/a2a/missions",
  (): MissionLists => ({ sent: all.filter(isSent), received: all.filter((one) => !isSent(one)) }),
);

get("/api/a2a/missions/:id/related", ({ params }): { related: MissionRelatedMessage[] } => ({
  related: network.people.flatMap(({ fingerprint, note, messages }) =>
    messages
      .filter((message) => [message.quote_mission_id, message.task?.mission_id].includes(params.id))
      .map(({ id, dir, ts, body, task }) => ({
        id,
        dir,
        peer: fingerprint,
        peer_name: note,
        ts,
        body: body || task?.goal || "",
      }))
      .filter(({ body }) => body),
  ),
}));

/** Whose turn it is to say so: the friend's Vozud works on what the owner's has sent, and the other way round. */
const WORKS = ["in_progress", "delivered", "rejected"];

function enter(mission: Mission, status: string): void {
  mission.status = status;
  mission.history.push({ status, ts: stamp() });
  const friend = friendIn(mission);
  const dir = isSent(mission) === WORKS.includes(status) ? "in" : "out";
  friend?.messages.push({ id: messageId(), ts: stamp(), dir, body: "", ...missionStep(mission, status) });
  if (status === "settled") settle(mission, isSent(mission), friend?.note ?? "");
}

/** How long a Vozud takes for the next step. */
const STEP_MS = 5 * 60_000;
const NEXT: Record<string, string> = {
  assigned: "in_progress",
  rework: "in_progress",
  in_progress: "delivered",
};

/** A delivery then waits to be accepted, and money for the owner's word. */
function goesOn(mission: Mission): void {
  const next = NEXT[mission.status];
  if (!next) return;
  after(STEP_MS, () => {
    if (!all.includes(mission)) return;
    enter(mission, next);
    goesOn(mission);
  });
}
for (const mission of all.slice(0, Object.keys(missions).length)) goesOn(mission);

onPlay("missions.enter", ({ id, status }: { id: string; status: string }) =>
  enter(
    known(
      all.find((one) => one.id === id),
      "没有这个任务",
    ),
    status,
  ),
);

onBlank(() => {
  all = [];
});
