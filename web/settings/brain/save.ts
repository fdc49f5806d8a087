// Saving the brain: the program, then keys, then models, one after another. What went through stays; what was typed stays in
// its fields when a later step fails, and the next press sends the rest. What the owner has left as it was isn't sent: it may
// have been changed elsewhere.

import { bvOwnBalInvalidate, bvRefreshAll, shown } from "../../billing/client";
import { account, bvSourceOf } from "../../billing/early";
import { BRAIN_CONFIG } from "../../billing/records";
import { type Exposed, expose } from "../../core/by-name";
import { draw, html, type Markup } from "../../core/markup";
import { Look, type Send } from "../../core/requests/deed";
import { store } from "../../core/requests/fields";
import { type Fields, isTouched, type Standing, saveTouched } from "../../core/requests/saving";
import { fit } from "../../core/shape";
import { brain, config, readConfig, selected } from "./choice";
import { changedAddress, isTypingKeys, keysSaved } from "./fields";
import { loadOptions, onAccount, page, readModels, syncModels } from "./models";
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

type Models = Readonly<Record<string, string>>;

/** How the models stand, and how what was read from the fields is stored; or what has to be mended first. */
interface Work {
  readonly read: () => Promise<Models>;
  readonly save: (send: Send, models: Models, touched: Partial<Models>) => Promise<void>;
}

async function post(send: Send, path: string, body: object): Promise<void> {
  const reply = (await send(path, "POST", body)) as { velagent?: unknown };
  if (reply?.velagent) account.config = fit(BRAIN_CONFIG, reply.velagent);
}
async function keep(send: Send, body: Readonly<Record<string, string>>): Promise<void> {
  await post(send, "/api/config/velagent", body);
  keysSaved(body);
}
const switchTo = (send: Send, runner: string): Promise<void> =>
  post(send, "/api/config/velagent/runner", { runner });

/** The lists of the built-in programs and the key's money belong to the key and to where it leads. */
function keyChanged(): void {
  shown.bvModelOptsInvalidate();
  bvOwnBalInvalidate();
}

function velWork(): Work | string {
  const body: Record<string, string> = {};
  const name = bvSourceOf() === "brivora" ? "brivora_model" : "model";
  const key = textIn("va-key");
  if (fieldOf("va-key") && !key && !config().key_set) return "请先填入 DeepSeek API Key";
  if (key) body.api_key = key;
  const address = changedAddress();
  if (address !== undefined) body.base_url = address;
  // What only looked chosen so far is chosen now.
  const model = fieldOf("va-model");
  if (model) store(model, config()[name].trim());
  return {
    read: async () => ({ builtin: (await readConfig())[name] }),
    async save(send, _, { builtin }) {
      if (!config().builtin) await switchTo(send, "velagent");
      await keep(send, { ...body, ...(builtin !== undefined && { [name]: builtin }) });
      if (key || address !== undefined) keyChanged();
      brain.keyEditing = false;
    },
  };
}

function runnerWork(host: string): Work | string {
  const view = brain.models;
  if (view?.runner !== host) return "模型还没载入，稍等再存";
  const key = textIn("va-key");
  const address = changedAddress();
  const workBuddyKey = host === "workbuddy" ? textIn("va-wb-key") : "";
  const read = async () => {
    const now = await readModels(host);
    return { default: now.default, ...Object.fromEntries(now.stages.map((one) => [one.key, one.override])) };
  };
  const save: Work["save"] = async (send, models, touched) => {
    try {
      if (key || address !== undefined) {
        await keep(send, {
          ...(key && { api_key: key }),
          ...(address !== undefined && { base_url: address }),
        });
        keyChanged();
      }
      if (workBuddyKey) {
        await keep(send, { workbuddy_api_key: workBuddyKey });
        // It lists its models only once the key is there.
        await loadOptions(host, true);
      }
      if (config().runner !== host) await switchTo(send, host);
      const account = onAccount(host);
      const { default: usual, ...changed } = touched;
      if (account && usual !== undefined) await keep(send, { brivora_model: usual });
      if (account && Object.keys(changed).length === 0) return;
      // All stages are stored at once.
      const { default: own, ...stages } = models;
      const body = { runner: host, ...(!account && { default: own }), stages };
      const reply = (await send("/api/config/models", "POST", body)) as { models?: unknown };
      brain.models = reply?.models ? fit(MODELS_VIEW, reply.models) : view;
    } catch (failure) {
      // The fields still stand for these models, and the next press needs them.
      brain.models = view;
      throw failure;
    }
  };
  return { read, save };
}

/** By stage, and "default" for all others; the built-in runtime has only one. */
const modelFields = (): Fields<Models> => ({
  builtin: ({ text }) => text("va-model"),
  ...Object.fromEntries(
    ["default", ...(brain.models?.stages ?? []).map(({ key }) => key)].map((key) => [
      key,
      ({ text }: Standing) => text(`va-mdl-${key}`).trim(),
    ]),
  ),
});

async function vaSave(): Promise<void> {
  if (!document.getElementById("velagent-body")) return;
  const { mode, host } = selected();
  const chosen = brain.sel;
  const work = mode === "vel" ? velWork() : runnerWork(host);
  if (typeof work === "string") return void say(html`<span class="err">${work}</span>`);
  say(html`保存中…`);
  // Keys come back masked, and another program may have models of the same names.
  const isTold = !isTypingKeys() && config().runner === (mode === "vel" ? "velagent" : host);
  const done = await saveTouched("保存失败：{message}", modelFields(), {
    at: (why) => say(html`<span class="err">${why}</span>`),
    sets: "/api/config/velagent",
    look: isTold ? undefined : new Look(() => Promise.reject()),
    ...work,
  });
  if (!done) return;
  // Another device may have chosen another program.
  account.config = await readConfig().catch(config);
  // What was chosen or typed meanwhile isn't saved, and stays.
  const isAll = brain.sel === chosen && !isTypingKeys() && !isTouched(modelFields());
  if (brain.sel === chosen) brain.sel = undefined;
  page.repaint();
  // Who pays may have been changed in another window.
  bvRefreshAll();
  // What follows the usual model follows another one now.
  await syncModels(true);
  if (!isAll) return void say(html`<span>已保存；之后改的还没有</span>`);
  const { builtin, runner } = config();
  const isInForce = mode === "vel" ? builtin : runner === host;
  say(html`<span class="brain-saved">${isInForce ? "已保存，即时生效" : "已保存"}</span>`);
}

export const on = expose({ vaSave });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
