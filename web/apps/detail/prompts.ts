// What the Vozud is told to do at one stage of a workflow, in a drawer where the owner can change it.

import { type Exposed, expose } from "../../core/by-name";
import { draw, html, nothing } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { showOnce } from "../../core/page-parts/show";
import { type Fields, isTouched, saveTouched, showStored } from "../../core/requests/saving";
import { openDrawer } from "../../core/surfaces/drawer";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { refreshApp } from "../open-app";
import { titleKnownOf } from "../state";
import { promptName } from "./flows";
import type { AppDetail, Step } from "./records";
import { app, pathOf, readDetail } from "./state";

const stepOf = ({ flows }: AppDetail, flow: string, stage: string): Step | undefined =>
  flows
    .find(({ name }) => name === flow)
    ?.actions.find((action) => action.type === "agent" && action.stage === stage);

/** Reads it anew: somebody may have written on it since the page was drawn. */
async function showPrompt(flow: string, stage: string): Promise<void> {
  const detail = app._appDetail;
  if (!detail) return;
  const { name } = detail.config;
  if (!stepOf(detail, flow, stage)) return toast("未找到该阶段");
  const of = detail.flows.length > 1 && html` · flow <span data-no-i18n>${flow}</span>`;
  const save = btn(
    "💾 保存",
    on.saveAppPrompt(name, flow, stage),
    "main",
    undefined,
    html`id="prompt-save-btn" data-busy="保存中…" disabled`,
  );
  const tools = html`<span>${t("✎ 可编辑 · 保存只改这一个 prompt，写回 {name}.yaml", { name })}</span>${save}`;
  const body = openDrawer(
    html`📝 <span>${promptName(stage)}</span>${of}`,
    html`<span data-no-i18n>${name}</span>`,
    nothing,
    tools,
    true,
  );
  const read = async () => stepOf(await readDetail(name), flow, stage);
  await showOnce(body, read, (step) => {
    if (!step) return draw(body, html`<p class="soft">未找到该阶段</p>`);
    draw(
      body,
      html`<div class="prompt-form"><textarea id="prompt-editor" data-about="${`${name} ${flow} ${stage}`}" class="inp" spellcheck="false" aria-label="${promptName(stage)}">${step.prompt}</textarea>
    <p id="prompt-hint" role="status"></p></div>`,
    );
    saveButton().disabled = false;
    // It speaks of what was saved, and no longer of what stands there.
    editorOf().oninput = () => hintOf().replaceChildren();
  });
}

const editorOf = () => document.getElementById("prompt-editor") as HTMLTextAreaElement;
const hintOf = () => document.getElementById("prompt-hint")!;
const saveButton = () => document.getElementById("prompt-save-btn") as HTMLButtonElement;

const FIELDS: Fields<Pick<Step, "prompt">> = { prompt: ({ text }) => text("prompt-editor") };

async function saveAppPrompt(name: string, flow: string, stage: string): Promise<void> {
  // By the time of the answer another prompt may be open.
  const [editor, hint] = [editorOf(), hintOf()];
  let saved = "";
  const done = await saveTouched(
    `「${titleKnownOf(name)}」的${t(promptName(stage))} 保存失败: {message}`,
    FIELDS,
    {
      at: hint,
      sets: `${pathOf(name)}/prompts ${flow} ${stage}`,
      read: async () => ({ ...stepOf(await readDetail(name), flow, stage) }),
      save(send, { prompt }) {
        // The stage is gone, and so is what stood in it.
        if (prompt === undefined) throw new Error(t("未找到该阶段"));
        saved = prompt;
        return send(`${pathOf(name)}/prompts`, "POST", { flow, stage, prompt });
      },
    },
  );
  if (!done) return;
  if (editor.isConnected) showStored(editor.id, saved);
  if (!isTouched(FIELDS)) hint.textContent = "✓ 已保存 · 下次运行生效";
  toast("✓ prompt 已保存");
  refreshApp(name);
}

export const on = expose({ showPrompt, saveAppPrompt });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
