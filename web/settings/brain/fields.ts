// The keys and the address that the owner gives a program. A stored key is only ever shown masked.

import { type Exposed, expose } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";
import { html, type Markup, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { formLine, SECRET } from "../../core/page-parts/forms";
import { statusDot } from "../../core/page-parts/pieces";
import { askBeforeReload } from "../../core/requests/unsaved";
import { RELAY_EXAMPLE, WORKBUDDY_KEYS } from "../../core/site";
import { brain, config } from "./choice";
import { page } from "./models";

/** By the name that the daemon has for it, the field in which the owner types it. */
const KEY_FIELDS: Readonly<Record<string, string>> = {
  api_key: "va-key",
  base_url: "va-base",
  workbuddy_api_key: "va-wb-key",
};
const keyField = (id: string) => document.getElementById(id) as HTMLInputElement | null;
const typedFields = (): HTMLInputElement[] =>
  Object.values(KEY_FIELDS)
    .flatMap((id) => keyField(id) ?? [])
    .filter(({ value, defaultValue }) => value.trim() !== defaultValue);
export const isTypingKeys = (): boolean => typedFields().length > 0;

/** By field, what was typed there and isn't saved, while the field isn't on screen. */
const typed = new Map<string, string>();
askBeforeReload(() => typed.size > 0);

/** Keys and addresses belong to several cards: what was typed is there again wherever the next drawing has its field. */
export function carryKeys(draw: () => void): void {
  for (const { id, value } of typedFields()) typed.set(id, value);
  draw();
  for (const [id, words] of typed) {
    const field = keyField(id);
    if (!field) continue;
    typed.delete(id);
    if (field.value === words) continue;
    // It counts like a word that was typed.
    field.dispatchEvent(new InputEvent("beforeinput", { bubbles: true }));
    field.value = words;
  }
}

/** The daemon has them now. What was typed since isn't among them, and stays. */
export function keysSaved(sent: Readonly<Record<string, string>>): void {
  if (sent.api_key) brain.keyEditing = false;
  if (sent.workbuddy_api_key) brain.wbKeyEditing = false;
  for (const [name, value] of Object.entries(sent)) {
    const id = KEY_FIELDS[name] ?? "";
    if (typed.get(id)?.trim() === value) typed.delete(id);
    const field = keyField(id);
    if (field?.value.trim() === value) field.value = field.defaultValue;
  }
  page.repaint();
}

const state = (set: boolean): Markup => (set ? statusDot("fine", "已配置") : statusDot("over", "未配置"));

interface KeyRow {
  readonly id: string;
  readonly label: string;
  readonly set: boolean;
  readonly masked: string;
  readonly editing: boolean;
  readonly hint: Part;
  readonly placeholder: string;
  readonly edit: Markup;
  readonly cancel: Markup;
}

function keyRow({ id, label, set, masked, editing, hint, placeholder, edit, cancel }: KeyRow): Markup {
  const stored = html`<input class="inp" value="${masked}" aria-label="${label}" readonly>${btn("更换", edit)}`;
  const fresh = html`<input class="inp" ${SECRET} id="${id}" placeholder="${placeholder}" aria-label="${label}">${set && btn("取消", cancel, "quiet")}`;
  const showsStored = set && !editing;
  return formLine(
    html`<span>${label}</span> <span class="brain-state">${state(set)}</span>`,
    showsStored ? stored : fresh,
    {
      hint: showsStored ? undefined : hint,
    },
  );
}

export function ownKeyFields(): Markup {
  const { key_set, key_masked, base_url } = config();
  const key = keyRow({
    id: "va-key",
    label: "DeepSeek API Key",
    set: key_set,
    masked: key_masked,
    editing: brain.keyEditing || typed.has("va-key"),
    hint: "ZOD 与 VelAgent 共用；只存本机，不回显。",
    placeholder: "sk-…",
    edit: on.vaKeyEdit(true),
    cancel: on.vaKeyEdit(false),
  });
  const list = !isMobileMode() && html`<span>，模型清单跟着变</span>`;
  const hint = html`<span>用别家的 OpenAI 兼容中转就填它的地址，比如</span> <span data-no-i18n>${RELAY_EXAMPLE}</span><span>；上面的 Key 换成它家的</span>${list}<span>。只存本机。</span>`;
  const address = {
    id: "va-base",
    kind: "code",
    value: base_url,
    placeholder: "留空 = DeepSeek 官方",
  } as const;
  return html`${key}${formLine(html`<span>接口地址</span> <small>可选</small>`, address, { hint })}`;
}

export function workBuddyField(): Markup {
  const { workbuddy_key_set, workbuddy_key_masked } = config();
  const place = WORKBUDDY_KEYS.replace(/^https:\/\//, "");
  const row = keyRow({
    id: "va-wb-key",
    label: "WorkBuddy API Key",
    set: workbuddy_key_set,
    masked: workbuddy_key_masked,
    editing: brain.wbKeyEditing || typed.has("va-wb-key"),
    hint: "WorkBuddy 5.7 起必须用 API Key；上面的地址点开登录后生成。只存本机，不回显。",
    placeholder: "粘贴 API Key",
    edit: on.vaWbKeyEdit(true),
    cancel: on.vaWbKeyEdit(false),
  });
  return html`<p class="brain-way"><a href="${WORKBUDDY_KEYS}" target="_blank" rel="noopener">打开 ${place} 生成 API Key</a></p>${row}`;
}

/** The address as typed, when it isn't the stored one any more; "" leads back to the vendor's own. */
export function changedAddress(): string | undefined {
  const typed = keyField("va-base")?.value.trim();
  return typed === config().base_url ? undefined : typed;
}

function edit(id: string, begin: () => void): void {
  const field = keyField(id);
  // What was typed there is given up.
  if (field) field.value = "";
  begin();
  page.repaint();
  keyField(id)?.focus();
}

const vaKeyEdit = (keyEditing: boolean): void => edit("va-key", () => Object.assign(brain, { keyEditing }));
const vaWbKeyEdit = (wbKeyEditing: boolean): void =>
  edit("va-wb-key", () => Object.assign(brain, { wbKeyEditing }));

const on = expose({ vaKeyEdit, vaWbKeyEdit });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
