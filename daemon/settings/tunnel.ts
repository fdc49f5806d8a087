// The owner's way to the panel from outside, through a relay that needs a moment to connect.
//
// Tests play
//   tunnel   {state?, error?, identity_ready?, …}   what the relay or the network has come to

import type { TunnelStatus } from "../../web/settings/tunnel";
import { friends, owner } from "../cast";
import { after } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post } from "../http";

/**
 * Keeps the state of the tunnel in one object and plays how it connects. Posting a choice goes
 * through connect(), which sets the new state at once and, unless the tunnel is off or the handle
 * is taken, settles it after a delay. Tests write into the same object, and a blank start switches
 * it off through connect().
 */
const CONNECTS_MS = 1800;
const DOMAIN = "relay.example";

/**
 * Cuts the zeros off the end only: "a0b200" becomes "a0b2".
 */
const handleOf = ({ fingerprint }: { fingerprint: string }) => fingerprint.replace(/0+$/, "");
const taken = new Set(Object.values(friends).map(handleOf));

export const tunnel: TunnelStatus = {
  identity_ready: true,
  enabled: true,
  state: "online",
  handle: handleOf(owner),
  url: `https://${handleOf(owner)}.${DOMAIN}`,
  domain: DOMAIN,
  error: "",
};
let stopConnecting = () => {};

onPlay("tunnel", (news: Partial<TunnelStatus>) => void Object.assign(tunnel, news));
onBlank(() => connect(false, ""));

function stateOf(handle: string): "free" | "mine" | "taken" | "invalid" {
  // Hyphens may stand inside but not at either end: "a" and "a-b" pass, "-a", "a-" and an empty
  // handle don't.
  if (!/^[a-z0-9]([a-z0-9-]*[a-z0-9])?$/.test(handle)) return "invalid";
  if (handle === tunnel.handle) return "mine";
  return taken.has(handle) ? "taken" : "free";
}

function connect(enabled: boolean, handle: string): void {
  // Has to come first: a timer left from an earlier call would otherwise still set the state after
  // the tunnel was switched off or given another handle.
  stopConnecting();
  const isTaken = taken.has(handle);
  const state = !enabled ? "off" : isTaken ? "conflict" : "connecting";
  const error = isTaken ? `“${handle}”已经绑定到另一个身份` : "";
  // An empty handle gives an empty url instead of an address that starts with a dot.
  Object.assign(tunnel, { enabled, handle, state, error, url: handle && `https://${handle}.${DOMAIN}` });
  if (state !== "connecting") return;
  stopConnecting = after(CONNECTS_MS, () => {
    tunnel.state = handle ? "online" : "error";
  });
}

get("/api/tunnel", () => tunnel);
post("/api/tunnel", ({ body }) => {
  const { enabled, handle } = fields(body, { enabled: true, handle: "" });
  connect(enabled, handle);
  return tunnel;
});
post("/api/tunnel/check", ({ body }) => ({ state: stateOf(fields(body, { handle: "" }).handle) }));
