// How the model account stands: connected, on its way, or out of reach. Connecting takes a moment.
//
// Tests play
//   account   {state?, reason?, source?, …}   how it stands from now on

import type { BrivoraStatus } from "../../web/billing/records";
import { after, now } from "../clock";
import { onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { newId } from "../lists";

/**
 * Holds the account as one object in memory, which the routes and the test play change in place,
 * so every importer sees the change. Status is put together anew for each answer, with the source
 * that really serves worked out from the others. Registering an unreachable account takes it
 * through "connecting" to "ready" on a timer, and the models can be listed only once it is ready.
 */
const CONNECTING_MS = 3000;
const RETRY_MS = 30_000;

/** Who thinks now is told by the brain's settings. */
export const modelAccount = {
  state: "ready",
  source: "brivora",
  has_own_key: false,
  reason: "",
  last_error: "",
  next_retry_at: "",
  key_id: "k-7d21c93f9a",
  workspace_id: "ws-5b0e41c2",
  active_runner_kind: "builtin",
  active_runner: "velagent",
  upstream: "gw.brivora.example",
  base_url: "https://gw.brivora.example/v1",
};

// Only the fields given are changed; the rest stand as they were.
onPlay("account", (changed: Partial<typeof modelAccount>) => void Object.assign(modelAccount, changed));

/**
 * The chosen source counts only if it can be used: with "own_key" chosen and no key stored this is
 * "none", even while the account is ready.
 */
const effective = (): string => {
  const { source, state, has_own_key } = modelAccount;
  if (source === "own_key") return has_own_key ? "own_key" : "none";
  return state === "ready" ? "brivora" : "none";
};

const status = (): BrivoraStatus => ({ ...modelAccount, effective_source: effective() });

get("/api/brivora/status", status);

post("/api/brivora/source", ({ body }) => {
  const { source } = fields(body, { source: "" });
  if (source !== "brivora" && source !== "own_key") throw refuse(400, "没有这个来源");
  modelAccount.source = source;
  return status();
});

post("/api/brivora/register", () => {
  if (modelAccount.state === "disabled") throw refuse(409, "账户已停用，请联系客服");
  // Calls in other states just return the status, so asking again while connecting starts no
  // second timer.
  if (modelAccount.state === "unavailable") {
    const next_retry_at = new Date(now() + RETRY_MS).toISOString();
    Object.assign(modelAccount, { state: "connecting", reason: "", last_error: "", next_retry_at });
    // The connection is there after 3 seconds, well before the retry time announced for 30, which
    // is therefore cleared.
    after(CONNECTING_MS, () => Object.assign(modelAccount, { state: "ready", next_retry_at: "" }));
  }
  return status();
});

post("/api/brivora/rotate", () => {
  modelAccount.key_id = newId("k-new");
  return status();
});

/**
 * The last entry names its prices differently and gives them as strings, so a reader has to cope
 * with both shapes.
 */
const MODELS = [
  { id: "even-4", name: "均衡 4", pricing: { prompt: 0.5, completion: 2 } },
  { id: "quick-4", name: "快速 4", pricing: { prompt: 0.12, completion: 0.48 } },
  { id: "deep-4", name: "深思 4", pricing: { prompt: 4, completion: 16 } },
  { id: "long-3", name: "长文 3", pricing: { input: "1.20", output: "4.80" } },
];

get("/api/brivora/models", () => {
  if (modelAccount.state !== "ready") throw refuse(502, "账户还没有连上");
  return { models: MODELS, default: "even-4" };
});
