// The models to choose from, for the program that is chosen: the account's list with its prices, or what the program itself
// can list. Where it can't, an id is typed. A list that is still on its way is never saved as a choice.

import { models as accountList, shown as accountShown } from "../../billing/client";
import { bvRunnerUsesSource, bvSourceOf } from "../../billing/early";
import {
  accountModelSelect,
  accountModels,
  bvDefaultModel,
  bvModelRetired,
  bvModelValue,
  firstOptions,
  modelsTrouble,
  retiredHint,
} from "../../billing/model-choice";
import { latest } from "../../core/asking";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { element, html, type Markup, type Part } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { formLine } from "../../core/page-parts/forms";
import { type Choice, options } from "../../core/page-parts/pages";
import { api } from "../../core/requests/daemon";
import { wordsSaved } from "../../core/requests/unsaved";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { brain, config, selected } from "./choice";
import { MODEL_OPTIONS, MODELS_VIEW, type ModelOptions, type ModelsView } from "./records";

const CUSTOM = "__custom__";

/** Built-in programs have another list for each source. */
const optionsKey = (host: string): string => `${host}@${bvRunnerUsesSource(host) ? bvSourceOf() : "host"}`;

/** Its models are the account's. */
export const onAccount = (host: string): boolean => bvRunnerUsesSource(host) && bvSourceOf() === "brivora";

/** Draws the page again with what has arrived; the page sets it. */
export const page = { repaint: () => {} };

const underWay = new Map<string, Promise<void>>();

/** Reads a program's list once, or anew; it can take seconds. */
export function loadOptions(host: string, force = false): Promise<void> {
  const key = optionsKey(host);
  const running = underWay.get(key);
  if (running && !force) return running;
  if (brain.options.has(key) && !force) return Promise.resolve();
  const path = `/api/config/models/options?runner=${encodeURIComponent(host)}${force ? "&refresh=1" : ""}`;
  const reading = api(path)
    .then(
      (reply) => fit(MODEL_OPTIONS, reply),
      (failure): ModelOptions => ({ models: null, error: messageOf(failure) }),
    )
    .then((list) => {
      underWay.delete(key);
      brain.options.set(key, list);
      page.repaint();
    });
  underWay.set(key, reading);
  return reading;
}

/** The lists of built-in programs depend on the source, the key and where it leads. */
accountShown.bvModelOptsInvalidate = () => {
  for (const key of brain.options.keys()) if (!key.endsWith("@host")) brain.options.delete(key);
  syncModels(true);
};

export const readModels = async (host: string): Promise<ModelsView> =>
  fit({ models: MODELS_VIEW }, await api(`/api/config/models?runner=${encodeURIComponent(host)}`)).models;

const ask = latest();

/** Makes the models follow the choice on screen; `anew` when what is known of them may be out of date. */
export async function syncModels(anew = false): Promise<void> {
  const isLatest = ask();
  const { mode, host } = selected();
  const isKnown = mode !== "vel" && host !== "" && brain.models?.runner === host;
  // What is known stays on screen meanwhile: somebody may be filling it in.
  if (!isKnown) Object.assign(brain, { models: undefined, unread: "" });
  if (mode === "vel" || !host || (isKnown && !anew)) return;
  let view: ModelsView | undefined;
  let whyNot = "";
  try {
    view = await readModels(host);
  } catch (failure) {
    whyNot = messageOf(failure);
  }
  if (!isLatest()) return;
  // What is known stays when it can't be read anew.
  if (view || !isKnown) brain.models = view;
  brain.unread = whyNot;
  page.repaint();
}

/** What a program can list itself, once it is asked for: undefined while it does, null when it can't. */
function listOf(host: string): readonly Choice[] | null | undefined {
  const list = brain.options.get(optionsKey(host));
  if (!list) {
    loadOptions(host);
    return undefined;
  }
  return list.models?.length ? list.models.map(({ id, label }) => ({ id, label: label || id })) : null;
}

const waiting = (id: string): Markup =>
  html`<select class="inp" id="${id}" aria-label="模型" disabled><option value="">正在获取可用模型列表…</option></select>`;

const typed = (id: string, value: string, hint: string): Markup =>
  html`<input class="inp brain-id" id="${id}" value="${value}" placeholder="${hint}" aria-label="模型" autocomplete="off" autocapitalize="none" spellcheck="false">`;

export function trouble(host: string): Part {
  const error = brain.options.get(optionsKey(host))?.error;
  return (
    !!error &&
    html`<p class="err"><span>获取模型列表失败：</span><span data-no-i18n>${error}</span> ${pressable(on.vaOptionsAgain(host), "link-btn", "重试")}</p>`
  );
}

/** The built-in runtime has no default to follow: its first model looks chosen until one is stored, and saving stores it. */
export function velModelHTML(): Markup {
  if (onAccount("velagent")) return accountModelSelect("va-model", bvModelValue());
  const list = listOf("velagent");
  const value = config().model.trim();
  if (list === undefined) return waiting("va-model");
  if (!list) return typed("va-model", value, "无法获取清单，手填模型 ID（如 deepseek-chat）");
  const own = value && !list.some(({ id }) => id === value) ? [{ id: value, label: value }] : [];
  const isStored = value !== "";
  return html`<select class="inp" id="va-model" aria-label="模型">${!isStored && html`<option value="" hidden></option>`}${options([...own, ...list], value || list[0]!.id)}</select>${!isStored && html`<small class="unsaved">还没保存</small>`}`;
}

/** `follows` is what an empty value means. */
function control(id: string, host: string, value: string, follows: string): Markup {
  const account = onAccount(host);
  const list = account ? (accountModels() ?? (accountList._bvModelsErr ? null : undefined)) : listOf(host);
  if (list === undefined) return waiting(id);
  if (!list) return typed(id, value, `留空 = ${follows}；或手填模型 ID`);
  const all = [...list, ...(account ? [] : [{ id: CUSTOM, label: "自定义模型 ID…" }])];
  return html`<select class="inp" id="${id}" aria-label="模型" oninput="${on.vaModelCustom(theElement)}">${firstOptions(follows, value, list, account && bvModelRetired(value))}${options(all, value)}</select>`;
}

const unreadHTML = (): Markup =>
  html`<p class="err"><span>模型配置没读到：</span><span data-no-i18n>${brain.unread}</span> ${pressable(on.vaModelsAgain(), "link-btn", "重试")}</p>`;

/** The models of a program with stages, and its save button. */
export function runnerModelsHTML(host: string, save: (word: string, off: boolean) => Markup): Markup {
  const view = brain.models;
  if (view?.runner !== host)
    return brain.unread ? unreadHTML() : html`<p class="bv-soft">正在载入模型配置…</p>`;
  const account = onAccount(host);
  const value = account ? bvModelValue() : view.default;
  const usual = account ? value || bvDefaultModel() : value;
  const loading = account ? !accountModels() && !accountList._bvModelsErr : listOf(host) === undefined;
  const field = account
    ? accountModelSelect("va-mdl-default", value)
    : control("va-mdl-default", host, value, "宿主默认 / Auto");
  const hint = html`${account && html`<span>清单与价格来自 Brivora</span> · `}<span>换模型后聊天自动开新会话</span>`;
  const stage = ({ key, label, override, effective }: (typeof view.stages)[number]) => {
    const follows = usual ? `跟随默认（${usual}）` : "跟随默认（宿主默认/Auto）";
    const now = html`<span>生效：</span><b ${!!effective && "data-no-i18n"}>${effective || "宿主默认/Auto"}</b>`;
    return formLine(
      html`<span data-no-i18n>${label}</span>`,
      html`${control(`va-mdl-${key}`, host, override, follows)}${account && retiredHint(override)}`,
      { hint: now },
    );
  };
  const { builtin, runner } = config();
  const word = !builtin && runner === host ? "保存配置" : "保存并切换";
  return html`${formLine("模型", html`${field}${account && retiredHint(value)}`, { hint })}${account ? modelsTrouble() : trouble(host)}
    <details class="brain-stages" ${brain.stagesOpen && "open"} ontoggle="${on.vaStages(theElement)}"><summary>分阶段高级配置</summary>${view.stages.map(stage)}</details>${save(word, loading)}`;
}

/** Turns a list into a field for an id that isn't in it. */
function vaModelCustom(select: HTMLElement): void {
  if ((select as HTMLSelectElement).value !== CUSTOM) return;
  const field = element(typed(select.id, "", "手填模型 ID，如 deepseek-v4-flash"));
  // Nothing is chosen until an id is typed.
  wordsSaved(select);
  select.replaceWith(field);
  field.focus();
}

function vaStages(details: HTMLElement): void {
  brain.stagesOpen = (details as HTMLDetailsElement).open;
}

function vaOptionsAgain(host: string): void {
  brain.options.delete(optionsKey(host));
  page.repaint();
  loadOptions(host, true);
}

const vaModelsAgain = (): Promise<void> => syncModels(true);

const on = expose({ vaModelCustom, vaStages, vaOptionsAgain, vaModelsAgain });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
