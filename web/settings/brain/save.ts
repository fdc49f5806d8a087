// Saving the brain: the program, then keys, then models, one after another. What went through stays; what was typed stays in
// its fields when a later step fails, and the next press sends the rest.

import { bvModelsLoad, bvOwnBalInvalidate, shown } from "../../billing/client";
import { account, bvLoadStatus, bvSourceOf } from "../../billing/early";
import { BRAIN_CONFIG } from "../../billing/records";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { draw, html, type Markup } from "../../core/markup";
import { fit } from "../../core/shape";
import { brain, config, selected } from "./choice";
import { changedAddress, isTypingKeys, keysSaved } from "./fields";
import { loadOptions, onAccount, page, syncModels } from "./models";
import { MODELS_VIEW } from "./records";

type Field = HTMLInputElement | HTMLSelectElement | null;
const fieldOf = (id: string) => document.getElementById(id) as Field;
const textIn = (id: string): string => fieldOf(id)?.value.trim() ?? "";

/** Beside the button; false when the owner doesn't see it there, but has scrolled on or left the page. */
function say(word: Markup): boolean {
  brain.said = word;
  const place = document.getElementById("va-msg");
  if (!place) return false;
  draw(place, word);
  const { left, top } = place.getBoundingClientRect();
  return place.contains(document.elementFromPoint(left + 1, top + 1));
}

async function post(path: string, body: object): Promise<void> {
  const reply = (await api(path, "POST", body)) as { velagent?: unknown };
  if (reply?.velagent) account.config = fit(BRAIN_CONFIG, reply.velagent);
}
async function keep(body: Readonly<Record<string, string>>): Promise<void> {
  await post("/api/config/velagent", body);
  keysSaved(body);
}
const switchTo = (runner: string): Promise<void> => post("/api/config/velagent/runner", { runner });

/** The lists of the built-in programs and the key's money belong to the key and to where it leads. */
function keyChanged(): void {
  shown.bvModelOptsInvalidate();
  bvOwnBalInvalidate();
}

async function saveVel(): Promise<string | undefined> {
  const body: Record<string, string> = {};
  const model = fieldOf("va-model");
  // One that is still on its way is no choice.
  if (model && !model.disabled) body[bvSourceOf() === "brivora" ? "brivora_model" : "model"] = model.value;
  const key = textIn("va-key");
  if (fieldOf("va-key") && !key && !config().key_set) return "请先填入 DeepSeek API Key";
  if (key) body.api_key = key;
  const address = changedAddress();
  if (address !== undefined) body.base_url = address;
  say(html`保存中…`);
  if (!config().builtin) await switchTo("velagent");
  await keep(body);
  if (key || address !== undefined) keyChanged();
  brain.keyEditing = false;
  return undefined;
}

async function saveRunner(host: string): Promise<string | undefined> {
  const view = brain.models;
  if (view?.runner !== host) return "模型还没载入，稍等再存";
  const stages = Object.fromEntries(view.stages.map(({ key }) => [key, textIn(`va-mdl-${key}`)]));
  const usual = textIn("va-mdl-default");
  const key = textIn("va-key");
  const address = changedAddress();
  const workBuddyKey = host === "workbuddy" ? textIn("va-wb-key") : "";
  say(html`保存中…`);
  try {
    if (key || address !== undefined) {
      await keep({ ...(key && { api_key: key }), ...(address !== undefined && { base_url: address }) });
      keyChanged();
    }
    if (workBuddyKey) {
      await keep({ workbuddy_api_key: workBuddyKey });
      // It lists its models only once the key is there.
      await loadOptions(host, true);
    }
    if (config().runner !== host) await switchTo(host);
    const account = onAccount(host);
    if (account) await keep({ brivora_model: usual });
    const isChanged = view.stages.some(({ key, override }) => stages[key] !== override);
    if (!account || isChanged) {
      const body = account ? { runner: host, stages } : { runner: host, default: usual, stages };
      const reply = (await api("/api/config/models", "POST", body)) as { models?: unknown };
      brain.models = reply?.models ? fit(MODELS_VIEW, reply.models) : view;
    }
  } catch (failure) {
    // The fields still stand for these models, and the next press needs them.
    brain.models = view;
    throw failure;
  }
  return undefined;
}

async function save(): Promise<void> {
  if (!document.getElementById("velagent-body")) return;
  const { mode, host } = selected();
  const chosen = brain.sel;
  let refused: string | undefined;
  try {
    refused = await (mode === "vel" ? saveVel() : saveRunner(host));
  } catch (failure) {
    const why = messageOf(failure);
    const isSeen = say(
      html`<span class="err"><span>保存失败：</span><span data-no-i18n>${why}</span></span>`,
    );
    if (!isSeen) toast(t("分身的大脑没存上：{message}", { message: why }), "error");
    return;
  }
  if (refused) return void say(html`<span class="err">${refused}</span>`);
  // What was chosen or typed meanwhile isn't saved, and stays.
  const isAll = brain.sel === chosen && !isTypingKeys();
  if (brain.sel === chosen) brain.sel = undefined;
  page.repaint();
  // Who pays may have been changed in another window.
  bvLoadStatus().then(() => {
    page.repaint();
    bvModelsLoad();
  });
  await syncModels();
  if (!isAll) return void say(html`<span>已保存；之后改的还没有</span>`);
  say(html`<span class="brain-saved">已保存，即时生效</span>`);
}

let saving: Promise<void> = Promise.resolve();

/** One save after the other: what was typed or chosen during one belongs to the next. */
function vaSave(): Promise<void> {
  saving = saving.then(save, save);
  return saving;
}

export const on = expose({ vaSave });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
