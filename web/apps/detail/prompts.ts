// What the Vozud is told to do at one stage of a workflow, in a drawer where the owner can change it.

import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { openDrawer } from "../../core/drawer";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { html } from "../../core/markup";
import { refreshApp } from "../open-app";
import { promptName } from "./flows";
import { app, pathOf } from "./state";

/** What was changed and not saved yet, by app, workflow and stage: a drawer is closed by a click beside it. */
const unsaved = new Map<string, string>();
const keyOf = (...prompt: string[]) => JSON.stringify(prompt);

function showPrompt(flowName: string, stage: string): void {
  const detail = app._appDetail;
  if (!detail) return;
  const flow = detail.flows.find(({ name }) => name === flowName);
  const step = flow?.actions.find((action) => action.type === "agent" && action.stage === stage);
  if (!step) return toast("未找到该阶段");
  const { name } = detail.config;
  const of = detail.flows.length > 1 && html` · flow <span data-no-i18n>${flowName}</span>`;
  const kept = unsaved.get(keyOf(name, flowName, stage));
  const drop = html`<button type="button" class="link-btn" onclick="${on.dropPrompt(name, flowName, stage)}">放弃改动</button>`;
  const body = html`<textarea id="prompt-editor" class="inp" spellcheck="false" aria-label="${promptName(stage)}" oninput="${on.promptTyped(name, flowName, stage, theElement)}">${kept ?? step.prompt}</textarea>
    <p id="prompt-hint" role="status">${kept !== undefined && html`<span>上次的改动还没有保存</span> ${drop}`}</p>`;
  const save = btn(
    "💾 保存",
    on.saveAppPrompt(name, flowName, stage),
    "main",
    undefined,
    html`id="prompt-save-btn"`,
  );
  const tools = html`<span>${t("✎ 可编辑 · 保存只改这一个 prompt，写回 {name}.yaml", { name })}</span>${save}`;
  openDrawer(
    html`📝 <span>${promptName(stage)}</span>${of}`,
    html`<span data-no-i18n>${name}</span>`,
    body,
    tools,
    true,
  );
}

function promptTyped(name: string, flow: string, stage: string, { value }: HTMLTextAreaElement): void {
  unsaved.set(keyOf(name, flow, stage), value);
}

/** Shows what the app has been told all along. */
function dropPrompt(name: string, flow: string, stage: string): void {
  unsaved.delete(keyOf(name, flow, stage));
  showPrompt(flow, stage);
}

async function saveAppPrompt(name: string, flow: string, stage: string): Promise<void> {
  // By the time of the answer another prompt may be open.
  const editor = document.getElementById("prompt-editor") as HTMLTextAreaElement | null;
  const button = document.getElementById("prompt-save-btn") as HTMLButtonElement | null;
  const hint = document.getElementById("prompt-hint");
  if (!editor || !button || !hint) return;
  const prompt = editor.value;
  button.disabled = true;
  button.textContent = "保存中…";
  try {
    await api(`${pathOf(name)}/prompts`, "POST", { flow, stage, prompt });
    if (editor.value === prompt) unsaved.delete(keyOf(name, flow, stage));
    hint.textContent = "✓ 已保存 · 下次运行生效";
    toast("✓ prompt 已保存");
    refreshApp(name);
  } catch (failure) {
    const message = messageOf(failure);
    hint.textContent = t("✗ 保存失败: {message}", { message });
    toast(t("保存失败: {message}", { message }));
  }
  button.disabled = false;
  button.textContent = "💾 保存";
}

export const on = expose({ showPrompt, promptTyped, dropPrompt, saveAppPrompt });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
