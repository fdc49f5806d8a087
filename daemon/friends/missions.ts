// What the Vozuds have taken on for each other, and the points that it earns.

import { missions, owner } from "../cast";
import { get } from "../http";

const STATUS: Record<keyof typeof missions, string> = Object.fromEntries(
  Object.keys(missions).map((name, i) => [name, ["in_progress", "accepted", "completed"][i % 3]!]),
) as Record<keyof typeof missions, string>;

get("/api/a2a/missions", () => {
  const all = (Object.keys(missions) as (keyof typeof missions)[]).map((name) => {
    const { id, title, from, to } = missions[name];
    return { id, title, status: STATUS[name], from: from.fingerprint, to: to.fingerprint };
  });
  return {
    sent: all.filter(({ from }) => from === owner.fingerprint),
    received: all.filter(({ from }) => from !== owner.fingerprint),
  };
});

get("/api/a2a/dozuvada", () => ({ balance: 1280 }));
