// Which program and which models think for the owner. The settings show all of it, the composer the name of both.
//
// Tests play
//   brain   {…}   fields of the configuration, as they are from now on

import type { BrainConfig, OwnKeyBalance, RunnerChoice } from "../../web/billing/records";
import type { ModelOptions, ModelsView } from "../../web/settings/brain/records";
import { modelAccount } from "../billing";
import { vozud } from "../chat/vozud";
import { pause } from "../clock";
import { onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { known } from "../lists";

/**
 * Holds the configuration of the program that thinks and answers the settings from it. One mutable
 * record, brain, has the chosen and the active program, the masked keys and the model names; a map
 * beside it has the models set for each program. Changes are also copied to modelAccount and
 * vozud, which other features share, so a handler that changes a key or the program must update
 * both sides. Model views are worked out from all of these at each request.
 */
const host = (name: string, product: string, more: Partial<RunnerChoice> = {}): RunnerChoice => ({
  ...{
    name,
    product,
    available: true,
    bundled: false,
    reason: "",
    source: `/usr/local/bin/${name}`,
    ...more,
  },
});

const HOSTS = [
  host("zod", "ZOD", { bundled: true, source: "随安装包 · 1.8.2" }),
  host("codex", "Codex"),
  host("claude-code", "Claude Code"),
  host("workbuddy", "WorkBuddy"),
  host("hermes", "Hermes"),
  host("kimi", "Kimi Code", {
    available: false,
    reason: "找过 PATH 和 /usr/local/bin，没有 kimi",
    source: "",
  }),
];

/**
 * runner is what the owner chose, active_runner what is at work; they differ while a restart is
 * required.
 */
const brain = {
  builtin: true,
  runner: "velagent",
  product: "VelAgent",
  active_runner: "velagent",
  active_product: "VelAgent",
  restart_required: false,
  hosts: HOSTS,
  key_set: false,
  key_masked: "",
  base_url: "",
  model: "",
  workbuddy_key_set: false,
  workbuddy_key_masked: "",
  brivora_model: "",
  brivora_model_default: "even-4",
  brivora_masked: "bv-…3f9a",
  brivora_key_id: "",
};
onPlay("brain", (changed: Partial<typeof brain>) => {
  Object.assign(brain, changed);
  // Played fields can change key_set, and the account's copy has to follow.
  modelAccount.has_own_key = brain.key_set;
});

/**
 * The account's values come after the spread and so replace the empty brivora_key_id in brain.
 */
const config = (): BrainConfig => ({
  ...brain,
  brivora_key_id: modelAccount.key_id,
  intelligence_source: modelAccount.source,
});

/** Keys leave here only like this. */
const masked = (key: string): string => `…${key.slice(-4)}`;

get("/api/config/velagent", config);

post("/api/config/velagent", ({ body }) => {
  const strings = { api_key: "", workbuddy_api_key: "", model: "", brivora_model: "", base_url: "" };
  const { api_key, workbuddy_api_key, ...others } = fields(body, {}, strings);
  // Checked before anything is assigned, so a refused key leaves the other fields as they were.
  if (api_key.includes(" ")) throw refuse(400, "这个 Key 不对：中间有空格");
  const given = body as Record<string, unknown>;
  for (const name of ["model", "brivora_model", "base_url"] as const)
    if (name in given) brain[name] = others[name];
  // An empty key changes nothing. Of a given key just the masked form is stored, "…5678" for one
  // that ends in 5678.
  if (api_key) Object.assign(brain, { key_set: true, key_masked: masked(api_key) });
  if (workbuddy_api_key)
    Object.assign(brain, { workbuddy_key_set: true, workbuddy_key_masked: masked(workbuddy_api_key) });
  modelAccount.has_own_key = brain.key_set;
  return { velagent: config() };
});

get("/api/config/velagent/balance", (): OwnKeyBalance => {
  const supported = brain.base_url === "";
  const about = { host: "api.deepseek.example", text: supported ? "¥ 3.27" : "", error: "" };
  return { ...about, key_set: brain.key_set, supported, low: true, usable: true };
});

const VELAGENT = host("velagent", "VelAgent", { bundled: true });
const runnerNamed = (name: string): RunnerChoice =>
  known(
    [VELAGENT, ...HOSTS].find((one) => one.name === name),
    "没有这个 Agent",
  );

/** Has to be started with the daemon. */
const STARTS_WITH_DAEMON = "hermes";

post("/api/config/velagent/runner", ({ body }) => {
  const { name, product, available } = runnerNamed(fields(body, { runner: "" }).runner);
  if (!available) throw refuse(409, "这台电脑上没有装它");
  Object.assign(brain, { builtin: name === "velagent", runner: name, product });
  // Choosing "hermes" while "velagent" is active sets this and returns early: runner is "hermes",
  // but active_runner, modelAccount and vozud stay with "velagent". Choosing "velagent" again
  // clears it and goes through to the end.
  brain.restart_required = name === STARTS_WITH_DAEMON && brain.active_runner !== name;
  if (brain.restart_required) return { velagent: config() };
  Object.assign(brain, { active_runner: name, active_product: product });
  // Being bundled is enough: "zod" counts as "builtin" though brain.builtin is false for it, while
  // "codex" is "host".
  const active_runner_kind = brain.builtin || runnerNamed(name).bundled ? "builtin" : "host";
  Object.assign(modelAccount, { active_runner: name, active_runner_kind });
  vozud.runner = name;
  return { velagent: config() };
});

const STAGES = [
  { key: "collect", label: "读取与归类" },
  { key: "distill", label: "写成 Wiki" },
  { key: "reply", label: "替你应答" },
  { key: "review", label: "每天的复盘" },
];

/** What the owner has set, by program. */
const chosen = new Map<string, { default: string; stages: Record<string, string> }>();

const onAccount = (name: string): boolean => runnerNamed(name).bundled && modelAccount.source === "brivora";

/**
 * A stage's own model wins, then the program's default, then, on the account,
 * brivora_model_default. For "velagent" on the account with nothing set, default is "" and the
 * stages get "even-4", while the chat reports vozud.model. Off the account with nothing set, the
 * stages' effective model is empty.
 */
function modelsOf(runner: string): ModelsView {
  const { default: own, stages } = chosen.get(runner) ?? { default: "", stages: {} };
  const usual = onAccount(runner) ? brain.brivora_model : own;
  const used = usual || (onAccount(runner) ? brain.brivora_model_default : "");
  return {
    runner,
    default: usual,
    chat_effective: runner === "velagent" && !usual ? vozud.model : used,
    stages: STAGES.map(({ key, label }) => {
      const override = stages[key] ?? "";
      return { key, label, override, effective: override || used };
    }),
  };
}

get("/api/config/models", ({ query }) => ({ models: modelsOf(query.get("runner") || brain.runner) }));

post("/api/config/models", ({ body }) => {
  const given = fields(body, { runner: "", stages: {} as Record<string, string> }, { default: "" });
  const { runner } = given;
  // Called for its refusal alone, so that nothing is stored under an unknown name.
  runnerNamed(runner);
  const before = chosen.get(runner)?.default ?? "";
  // On the account the default comes from brain.brivora_model, so the one sent is passed over and
  // the earlier one kept for when the source changes. Stages are replaced as a whole: one left out
  // loses its override.
  chosen.set(runner, { default: onAccount(runner) ? before : given.default, stages: given.stages });
  return { models: modelsOf(runner) };
});

const DEEPSEEK = [{ id: "deepseek-chat", label: "DeepSeek Chat" }, { id: "deepseek-reasoner" }];
const LISTING_MS = 1500;

/** Each program is asked; one can't say, one takes its time, one wants a key first. */
get("/api/config/models/options", async ({ query }): Promise<ModelOptions> => {
  const { name, bundled } = runnerNamed(query.get("runner") ?? "");
  if (bundled)
    return brain.key_set ? { models: DEEPSEEK, error: "" } : { models: null, error: "还没有填 Key" };
  // No list and no error either, which tells this case apart from a missing key.
  if (name === "claude-code") return { models: null, error: "" };
  if (name === "workbuddy" && !brain.workbuddy_key_set)
    return { models: null, error: "WorkBuddy 要先有 API Key" };
  // Reached after the cases that answer at once, so just the programs that give a list keep the
  // page waiting.
  await pause(LISTING_MS);
  return { models: [{ id: `${name}-large` }, { id: `${name}-small` }], error: "" };
});
