// The page on which the owner chooses who thinks for the Vozud, with whose key and with which models. Choosing only shows
// what it takes; nothing changes before it is saved.

import { bvModelsLoad, bvRefreshAll, shown } from "../../billing/client";
import { account, bvSourceOf } from "../../billing/early";
import { bvModelValue, modelsTrouble, retiredHint } from "../../billing/model-choice";
import type { RunnerChoice } from "../../billing/records";
import { bvSourceBlockHTML } from "../../billing/source-block";
import { USAGE } from "../../billing/usage/records";
import { bvUsageLinesHTML } from "../../billing/usage-lines";
import { type Exposed, expose, theValue } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isMobileMode } from "../../core/layout";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { formLine, type Option, openingChoice } from "../../core/page-parts/forms";
import { openPage, section } from "../../core/page-parts/pages";
import { onSeenAgain } from "../../core/page-parts/seen-again";
import { show } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { type Field, isChanged, keepTyped } from "../../core/requests/fields";
import { forgetWords } from "../../core/requests/unsaved";
import { holdStill } from "../../core/scrolling/hold-still";
import { fit } from "../../core/shape";
import { t } from "../../core/words/labels";
import {
  type BrainSelection,
  brain,
  config,
  externalRunner,
  hostByName,
  NOTHING_CHOSEN,
  readConfig,
  readyHosts,
  selected,
  userHosts,
} from "./choice";
import { carryKeys, ownKeyFields, workBuddyField } from "./fields";
import { onAccount, page, runnerModelsHTML, syncModels, trouble, velModelHTML } from "./models";
import { on as saving } from "./save";

const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;
const productOf = ({ product, name }: RunnerChoice): string => product || name;

/**
 * say in save.ts puts its word both into brain.said and straight into va-msg. Drawing brain.said
 * here keeps that word beside the button when a repaint builds the form anew.
 */
const saveHTML = (word: string): Markup =>
  html`<div class="brain-save">${btn(word, saving.vaSave(), "main")}<span id="va-msg" role="status">${brain.said}</span></div>`;

function velForm(): Markup {
  const paid = onAccount("velagent");
  const list = paid ? "清单与价格来自 Brivora" : "清单来自 DeepSeek 官方";
  const model = html`${velModelHTML()}${paid && retiredHint(bvModelValue())}`;
  const hint = html`<span>${list}</span> · <span>换模型后聊天自动开新会话</span>`;
  const source = bvSourceBlockHTML(ownKeyFields(), {
    phone: isMobileMode(),
    ownModel: config().model.trim(),
  });
  return html`${source}${formLine("模型", model, { hint })}${paid ? modelsTrouble() : trouble("velagent")}${saveHTML(config().builtin ? "保存配置" : "保存并切换")}`;
}

/**
 * An empty text gives false instead of an empty paragraph, so callers can pass a source or reason
 * unchecked.
 */
const line = (text: string): Part => !!text && html`<p class="bv-soft" data-no-i18n>${text}</p>`;

function readyForm({ name, source }: RunnerChoice): Markup {
  // brain.models may still belong to the program chosen before, or be undefined while syncModels
  // reads. Its default counts only when the runner matches.
  const ownModel = brain.models?.runner === name ? brain.models.default : "";
  return html`${line(source)}${bvSourceBlockHTML(ownKeyFields(), { phone: isMobileMode(), ownModel })}${runnerModelsHTML(name, saveHTML)}`;
}

function hostForm(chosen: string): Markup {
  const hosts = userHosts();
  // Takes just these three properties so that the made-up entry for a lost host can be drawn like
  // a listed one.
  const one = ({ name, product, available }: Pick<RunnerChoice, "name" | "product" | "available">) =>
    html`<option value="${name}" ${!available && "disabled"} ${name === chosen && "selected"} data-no-i18n>${product || name}${!available && t("（未安装）")}</option>`;
  const none = html`<option value="" selected disabled>${hosts.length ? "请选择…" : "没有可用宿主"}</option>`;
  // The daemon may not list it any more. Without an option of its own the first one would look chosen.
  const isLost = !hosts.some(({ name }) => name === chosen);
  // The config holds a product name only for the stored runner; for another name the empty product
  // makes the option fall back to the name itself. Being unavailable, it shows as selected but
  // can't be picked again.
  const lost = {
    name: chosen,
    product: chosen === config().runner ? config().product : "",
    available: false,
  };
  // The placeholder comes first when nothing is chosen or no host is listed at all. A lost host
  // gets its own option only while others are listed.
  const select = html`<select class="inp" id="va-host-sel" aria-label="选择宿主" onchange="${on.vaPickHost(theValue)}">${!chosen || !hosts.length ? none : isLost && one(lost)}${hosts.map(one)}</select>`;
  const missing = hosts.filter(({ available, reason }) => !available && reason);
  const models = chosen
    ? html`${chosen === "workbuddy" && workBuddyField()}${runnerModelsHTML(chosen, saveHTML)}`
    : html`<p class="bv-soft">先选择宿主，再配置它的模型。</p>`;
  return html`${formLine("选择宿主", select)}${line(hostByName(chosen)?.source ?? "")}${missing.map(({ reason }) => line(reason))}${models}`;
}

/**
 * Only the chosen card gets a form. Building one can start loading its program's model list, and
 * the forms share ids such as va-key, by which fields.ts and save.ts find the inputs.
 */
function choicesHTML(): Markup {
  const { mode, host } = selected();
  const ready = readyHosts();
  const external = userHosts();
  const recommended = (yes: boolean) => yes && html`<span class="chip fine">推荐</span>`;
  const builtIn = html`<b>内置</b> <span>不用另装任何东西</span>`;
  const current = externalRunner();
  // The heading and the recommendation go to the first ready program. With none ready, both move
  // to VelAgent, so the built-in group has its heading either way.
  const options: Option[] = [
    ...ready.map((one, i) => ({
      id: `ready:${one.name}`,
      label: productOf(one),
      soft: one.name === "zod" ? "DeepSeek 官方 Agent" : "随澄枢装好",
      pills: recommended(i === 0),
      form: mode === "ready" && host === one.name && readyForm(one),
      group: i === 0 && builtIn,
    })),
    {
      id: "vel",
      label: "VelAgent",
      soft: "澄枢自带的轻量 Agent",
      pills: recommended(ready.length === 0),
      form: mode === "vel" && velForm(),
      group: ready.length === 0 && builtIn,
    },
    {
      id: "host",
      label: current ? config().product || current : "选择一个",
      soft: external.length ? own(external.map(productOf).join(" / ")) : "未检测到",
      form: mode === "host" && hostForm(host),
      group: html`<b>外部宿主</b> <span>你电脑上自己装的 AI 助手</span>`,
    },
  ];
  // The chosen id has to equal an option's id: host "zod" in mode "ready" gives "ready:zod", while
  // "vel" and "host" stand for themselves. vaPick takes the same ids apart.
  return openingChoice("brain", "运行模式", mode === "ready" ? `ready:${host}` : mode, options, (id) =>
    on.vaPick(id),
  );
}

function restartHTML(): Part {
  const { restart_required, product, runner, active_product, active_runner } = config();
  return (
    restart_required &&
    html`<p class="bv-box warns"><span><span>已选择「</span>${own(product || runner)}<span>」，</span><b>重启澄枢后生效</b><span>；当前仍在用</span> ${own(active_product || active_runner)}<span>。</span></span></p>`
  );
}

/** What is typed and not saved yet stays, unless its form makes way for another one. */
function repaint(keep = true): void {
  const host = document.getElementById("velagent-body");
  // Replies can arrive after the owner has left the page or before the config is read; there is
  // nothing to draw then.
  if (!host || !account.config) return;
  // The drawing has to happen inside carryKeys, which collects typed keys before it and puts them
  // back into the new fields after it.
  carryKeys(() => {
    // The fields of all programs have the same names.
    const { mode, host: program } = selected();
    const markup = html`<div data-about="brain ${mode} ${program}">${section("运行模式", choicesHTML())}${restartHTML()}</div>`;
    // When keep is false, what was typed in the old form isn't carried into the new one; keys and
    // addresses still are, through carryKeys.
    drawRows(host, [{ key: "brain", markup }], (old, fresh) => {
      if (keep) keepTyped(old, fresh);
      keepFocus(old, fresh);
    });
  });
}
// models.ts, fields.ts and save.ts repaint through this object, since this page imports them. They
// call it without an argument, so typed words are kept.
page.repaint = repaint;

export async function viewBrain(): Promise<void> {
  const body = openPage({
    title: "分身的大脑",
    soft: !isMobileMode() && "选一个 Agent 来思考，再给它配模型。",
    back: "#/me/settings",
    phone: { back: "#/me" },
  });
  shown.bvRepaint = () => holdStill(() => repaint());
  shown.bvSourcePressed = () => {
    brain.said = nothing;
    repaint();
  };
  const frame = html`<div id="velagent-body"></div><section class="section"><header><h2>用量与成本</h2></header><div id="va-usage"></div></section>`;
  // What was typed comes back by itself, into the form that it was typed in.
  onPageEnd(() => {
    const fields = [...document.querySelectorAll<Field>("#velagent-body :is(input, select)")];
    // Without fields there is nothing to judge by, and the choice stays. A single changed field
    // also keeps it, so that the form it belongs to opens again.
    if (fields.length > 0 && !fields.some(isChanged)) Object.assign(brain, NOTHING_CHOSEN);
  });
  // Another device may have changed who thinks, and who pays.
  onSeenAgain(async () => {
    // A failed read leaves the config as it was.
    account.config = await readConfig().catch(() => account.config);
    if (!account.config) return;
    syncModels(true);
    bvRefreshAll();
  });
  let known = false;
  await show(body, readConfig, () => frame, {
    fill: (config) => {
      // Has to come first: repaint draws nothing while account.config is empty.
      account.config = config;
      // However often fill runs, the usage is asked for once a visit.
      if (!known) showUsage();
      known = true;
      repaint();
      // Another device may have chosen others since the last visit.
      syncModels(true);
      bvRefreshAll();
      bvModelsLoad();
    },
  });
}

/**
 * Usage is read apart from the brain's config and not awaited, so its failure shows only in its
 * own section.
 */
function showUsage(): void {
  const read = async () => fit(USAGE, await api("/api/usage?range=all"));
  const failed = (_: unknown, again: Markup) => html`<p>用量暂不可用 ${again}</p>`;
  show(document.getElementById("va-usage")!, read, bvUsageLinesHTML, { failed });
}

/** Another card: nothing is sent. */
function choose(selection: BrainSelection): void {
  // Each pick brings a new selection object. vaSave compares it by identity, so a card picked
  // during a save counts as a later choice and isn't cleared.
  Object.assign(brain, { sel: selection, said: nothing });
  // Keys are carried over by themselves.
  forgetWords(document.getElementById("velagent-body")!);
  // Drawing first opens the card at once; syncModels then reads the models unless those of this
  // program are already known.
  repaint(false);
  syncModels();
}

function vaPick(id: string): void {
  // "ready:zod" gives mode "ready" and host "zod"; "vel" has no second part, and its host becomes
  // "".
  const [mode, host = ""] = id.split(":");
  if (mode === "ready") choose({ mode, host });
  else choose(mode === "host" ? { mode, host: externalRunner() } : { mode: "vel", host: "" });
  if (bvSourceOf() === "brivora") bvModelsLoad();
}

function vaPickHost(host: string): void {
  // The empty value belongs to the placeholder, which is no choice.
  if (host) choose({ mode: "host", host });
}

const on = expose({ vaPick, vaPickHost });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
