// The chip in a composer that says which program and model will answer. All composers show the same one: named agents
// have none of their own. It leads to where both are chosen.

import { once } from "../../core/asking";
import { byName } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawChanged, html, type Markup } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { panel } from "../../core/state";
import { t } from "../../core/words/labels";
import { runnerLabel } from "../../core/words/runners";
import { brandMark, brandOf } from "../people/runners";
import { BRAIN, type BrainConfig, MODELS } from "../records";

const KEPT_MS = 60_000;

let _composerHost: { text: string; icon: Markup } | null = null;
let _composerHostAt = 0;

// Its owner comes back from where both are chosen.
addEventListener("hashchange", ({ oldURL }) => {
  if (oldURL.includes("#/brain")) _composerHostAt = 0;
});

const inner = (): Markup =>
  html`${_composerHost?.icon ?? icon("brain")}<span class="cut" data-no-i18n>${_composerHost?.text ?? "—"}</span>`;

export const composerHostHTML = (id: string): Markup =>
  html`<a class="host-chip" id="${id}" href="#/brain" title="当前宿主与模型 · 点击去「分身的大脑」配置">${inner()}</a>`;

/** Brings a chip up to date. Everybody who asks meanwhile shares one read, and its answer holds for a minute. */
export async function composerHostFill(id: string): Promise<void> {
  if (!_composerHost || Date.now() - _composerHostAt >= KEPT_MS) await readHost();
  const chip = document.getElementById(id);
  if (chip) drawChanged(chip, inner());
}

const readHost = once(async () => {
  const reply = await api("/api/config/velagent").catch(() => null);
  if (!reply) {
    _composerHost = null;
    return;
  }
  const config = fit(BRAIN, reply);
  const runner = config.active_runner || config.runner || panel._agentRunner;
  const brand = brandOf(runner);
  const product =
    config.hosts.find(({ name }) => name === runner)?.product ||
    config.active_product ||
    (runner ? runnerLabel(runner) : "—");
  // Models are named after their maker, "maker/model"; the chip has room for the model.
  const model = (await modelOf(runner, config)).replace(/^[^/]*\//, "");
  _composerHost = paidByAccount(runner, config)
    ? {
        text: `${t("澄枢账户")} · ${model || product}`,
        icon: html`<img src="/icon.svg" alt="${t("澄枢账户")}" width="16" height="16">`,
      }
    : {
        text: `${product} · ${model || t("宿主默认模型")}`,
        icon: brand ? brandMark(brand) : icon("brain"),
      };
  _composerHostAt = Date.now();
});

async function modelOf(runner: string, config: BrainConfig): Promise<string> {
  const reply = await api(`/api/config/models?runner=${encodeURIComponent(runner)}`).catch(() => null);
  const { chat_effective, default: usual } = fit(MODELS, reply).models;
  const own = config.builtin && (config.model || config.brivora_model || config.brivora_model_default);
  return chat_effective || usual || own || "";
}

/** The built-in runners and the bundled ones think at the expense of the owner's account unless the owner gave them a key. */
const paidByAccount = (runner: string, config: BrainConfig): boolean =>
  (config.hosts.some(({ name, bundled }) => bundled && name === runner) ||
    !!byName.bvRunnerUsesSource?.(runner)) &&
  // Another device may have changed it since the account was read.
  (config.intelligence_source || byName.bvSourceOf?.()) === "brivora";
