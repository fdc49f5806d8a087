// Whose panel this is, and on which of the owner's devices the Vozud is at home. Signing in is account/session.ts.

import { devices, owner } from "./cast";
import { get } from "./http";
import "./account/first-run";

get("/api/account/status", () => ({
  role: "active",
  identity: { name: owner.name },
  device: devices.study,
  active: { device: devices.study.id, name: devices.study.name, stale: false },
  op: null,
}));
