// The account's models to choose from, with their prices.

import { html, type Markup, type Part } from "../core/markup";
import { type Choice, options } from "../core/page-parts/pages";
import { againLink, models } from "./client";
import { account } from "./early";
import type { Amount, BrivoraModel } from "./records";

export const bvDefaultModel = (config = account.config): string =>
  models._bvModelsDefault || config?.brivora_model_default.trim() || "";

export const bvModelValue = (config = account.config): string => config?.brivora_model.trim() ?? "";

/** The account no longer offers a model; nobody can tell before the list is there. */
export const bvModelRetired = (value: string): boolean =>
  value !== "" && !!models._bvModels && !models._bvModels.some(({ id }) => id === value);

const price = (value: Amount): string =>
  value === undefined || value === null || value === ""
    ? "—"
    : typeof value === "number"
      ? String(Number(value.toFixed(4)))
      : value;

/** "输入 ¥0.5 / 输出 ¥2 每百万" */
function bvPricingText(pricing: BrivoraModel["pricing"]): string {
  const input = price(pricing?.prompt ?? pricing?.input);
  const output = price(pricing?.completion ?? pricing?.output);
  return input === "—" && output === "—" ? "" : `输入 ¥${input} / 输出 ¥${output} 每百万`;
}

const labelOf = ({ id, name, pricing }: BrivoraModel): string =>
  [name || id, bvPricingText(pricing)].filter(Boolean).join(" · ");

export const accountModels = (): readonly Choice[] | undefined =>
  models._bvModels?.map((model) => ({ id: model.id, label: labelOf(model) }));

/**
 * What a list of models begins with: what an empty value means, and what is chosen although the list doesn't have it. A model
 * that `isGone` neither looks like a choice nor disappears unsaid; only the account's list is known to be complete.
 */
export function firstOptions(usual: string, value: string, all: readonly Choice[], isGone: boolean): Markup {
  const own = isGone ? `${value}（已下架，请改选）` : value;
  const isListed = !value || all.some(({ id }) => id === value);
  return html`${options([{ id: "", label: usual }], value)}${!isListed && html`<option value="${value}" selected ${isGone && "data-gone"}>${own}</option>`}`;
}

/** The control for the account's model; `id` is that of the field. */
export function accountModelSelect(id: string, value: string): Markup {
  const all = accountModels();
  if (!all && !models._bvModelsErr)
    return html`<select class="inp" id="${id}" aria-label="模型" disabled><option value="">正在获取 Brivora 模型列表…</option></select>`;
  const usual = bvDefaultModel();
  const first = firstOptions(usual ? `默认（${usual}）` : "默认", value, all ?? [], bvModelRetired(value));
  return html`<select class="inp" id="${id}" aria-label="模型">${first}${options(all ?? [], value)}</select>`;
}

/** Shows for as long as the model stays chosen in the control before it. */
export const retiredHint = (value: string): Part =>
  bvModelRetired(value) &&
  html`<small class="err bv-gone">所选模型 ${value} 已下架，请改选其他模型或「默认」</small>`;

export function modelsTrouble(): Part {
  const error = models._bvModelsErr;
  return (
    !!error &&
    html`<p class="err"><span>获取 Brivora 模型列表失败：</span><span data-no-i18n>${error}</span> ${againLink()}</p>`
  );
}
