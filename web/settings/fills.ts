// What the rows of the owner's page say about themselves. Each is read whenever its row is drawn and written into its
// place when it arrives. Until then the place keeps what was known; what was never read is "—".

import { distillRing } from "../core/frame/rail";
import { draw, html, type Markup } from "../core/markup";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { LANG } from "../core/words/labels";
import { isBuiltIn, readConfig } from "./brain/choice";
import { MODELS_VIEW } from "./brain/records";

/** The places, in both layouts. */
const SLOTS = {
  distill: ["me-distill-sub", "m-distill-sub"],
  tasks: ["me-task-sub", "m-task-row-status"],
  cron: ["me-cron-sub", "m-cron-row-status"],
  wallet: ["me-wallet-sub", "m-wallet-row-status"],
  version: ["me-ver", "mme-ver"],
  /** The phone's row has none. */
  brain: ["me-brain-sub", ""],
} as const;
type Slot = keyof typeof SLOTS;

const known: Partial<Record<Slot, string>> = {};
let score: number | undefined;

/** A phone page shows at first what it showed last time, and that holds until something newer is known. */
const shown = (id: string): string | undefined => document.getElementById(id)?.textContent?.trim();

export function slot(name: Slot, phone: boolean, unknown = "—"): Markup {
  const id = SLOTS[name][phone ? 1 : 0];
  return html`<span id="${id}">${known[name] ?? shown(id) ?? unknown}</span>`;
}

export function fill(name: Slot, text: string): void {
  if (text === known[name]) return;
  known[name] = text;
  for (const id of SLOTS[name]) {
    const place = document.getElementById(id);
    if (place) place.textContent = text;
  }
}

const NO_SCORE = html`<svg class="distill-ring" viewBox="0 0 50 50" width="50" height="50" role="img" aria-label="蒸馏度">
  <circle class="track" cx="25" cy="25" r="21" fill="none" stroke-width="4"/>
  <text x="50%" y="50%" dy=".36em" text-anchor="middle">—</text></svg>`;

/** How well the Vozud knows its owner, at the head of the page. */
export function headRing(phone: boolean): Markup {
  const id = phone ? "m-me-ring" : "me-head-ring";
  const total = score ?? Number(shown(id) || Number.NaN);
  const ring = Number.isNaN(total) ? NO_SCORE : distillRing(total, 50);
  return html`<a href="#/wiki" title="蒸馏度" id="${id}">${ring}</a>`;
}

export async function loadDistill(): Promise<void> {
  const reply = await api("/api/scores").catch(() => null);
  if (!reply) return;
  const { total, internal, external } = fit({ total: 0, internal: 0, external: 0 }, reply);
  fill("distill", `${total}% · 内在 ${internal}% · 外在 ${external}%`);
  if (total === score) return;
  score = total;
  const ring = document.querySelector("#me-head-ring, #m-me-ring");
  if (ring) draw(ring, distillRing(total, 50));
}

const MISSION = { status: "" };
/** Older daemons have one list, and write it "in-progress". */
const MISSIONS = { sent: [MISSION], received: [MISSION], missions: [MISSION], items: [MISSION] };
const ACTIVE = /^(in[-_]progress|accepted|open)$/;

export async function loadTasks(): Promise<void> {
  const reply = await api("/api/a2a/missions").catch(() => null);
  if (!reply) return;
  const { sent, received, missions, items } = fit(MISSIONS, reply);
  const all = [...sent, ...received, ...missions, ...items];
  const active = all.filter(({ status }) => ACTIVE.test(status)).length;
  fill("tasks", active > 0 ? `${active} 个进行中` : "暂无任务");
}

const CRON = { summary: { total: 0, running: 0, today_output: 0 } };

/** The phone also says how often something came of it today. */
export async function loadCron(phone: boolean): Promise<void> {
  const reply = await api("/api/cron/tasks").catch(() => null);
  if (!reply) return;
  const { total, running, today_output } = fit(CRON, reply).summary;
  const today = phone ? ` · 今天 ${today_output} 次有产出` : "";
  fill("cron", total > 0 ? `${total} 个 · ${running} 个在跑${today}` : "让分身到点做一件事");
}

export async function loadWallet(): Promise<void> {
  const reply = await api("/api/a2a/dozuvada").catch(() => null);
  if (reply)
    fill("wallet", `${fit({ balance: 0 }, reply).balance.toLocaleString()} ${LANG === "en" ? "zu" : "CL"}`);
}

/** What thinks for the Vozud, and with which model. */
export async function loadBrainLine(): Promise<void> {
  try {
    const config = await readConfig();
    const { builtin, runner, product, hosts } = config;
    if (builtin) {
      const paid = config.intelligence_source === "brivora";
      const model = (paid && (config.brivora_model || config.brivora_model_default)) || config.model;
      return fill("brain", ["内置 · VelAgent", model].filter(Boolean).join(" · "));
    }
    const { models } = fit(
      { models: MODELS_VIEW },
      await api(`/api/config/models?runner=${encodeURIComponent(runner)}`),
    );
    const kind = hosts.some((host) => host.name === runner && isBuiltIn(host)) ? "内置" : "外部宿主";
    fill("brain", `${kind} · ${product || runner} · ${models.default || "宿主默认模型"}`);
  } catch {
    // The row says nothing about itself.
  }
}
