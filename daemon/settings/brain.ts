// Which runner and model think for the owner. The settings show all of it, the composer the name of both.

import { modelAccount } from "../billing";
import { vozud } from "../chat/vozud";
import { fields, get, post } from "../http";

const HOSTS = [
  { name: "velagent", product: "VelAgent", available: true, bundled: true, reason: "", source: "随安装包" },
  {
    name: "codex",
    product: "Codex",
    available: true,
    bundled: false,
    reason: "",
    source: "/usr/local/bin/codex",
  },
  {
    name: "kimi",
    product: "Kimi Code",
    available: false,
    bundled: false,
    reason: "找过 PATH 和 /usr/local/bin，没有 kimi",
    source: "",
  },
];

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
  brivora_model_default: vozud.model,
  brivora_masked: "bv-…3f9a",
  brivora_key_id: "k-1",
};

const config = () => ({ ...brain, intelligence_source: modelAccount.source });

get("/api/config/velagent", config);

post("/api/config/velagent", ({ body }) => {
  const { api_key, ...others } = fields(
    body,
    {},
    { api_key: "", model: "", brivora_model: "", base_url: "" },
  );
  const given = body as Record<string, unknown>;
  for (const name of ["model", "brivora_model", "base_url"] as const)
    if (name in given) brain[name] = others[name];
  if (api_key) {
    brain.key_set = modelAccount.has_own_key = true;
    brain.key_masked = `…${api_key.slice(-4)}`;
  }
  return { velagent: config() };
});

get("/api/config/models", () => ({
  models: { chat_effective: brain.brivora_model || vozud.model, default: vozud.model },
}));
