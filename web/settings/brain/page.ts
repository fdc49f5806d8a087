// The page on which the owner chooses who thinks for the Vozud, with whose key and with which models. Choosing only shows
// what it takes; nothing changes before it is saved.

import { bvModelsLoad, bvRefreshAll, shown } from "../../billing/client";
import { account, bvSourceOf } from "../../billing/early";
import { bvModelValue, modelsTrouble, retiredHint } from "../../billing/model-choice";
import { BRAIN_CONFIG, type RunnerChoice } from "../../billing/records";
import { bvSourceBlockHTML } from "../../billing/source-block";
import { USAGE } from "../../billing/usage/records";
import { bvUsageLinesHTML } from "../../billing/usage-lines";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theValue } from "../../core/by-name";
import { api } from "../../core/daemon";
import { formLine, type Option, openingChoice } from "../../core/forms";
import { drawRows, keepFocus, keepTyped } from "../../core/keyed";
import { isMobileMode } from "../../core/layout";
import { draw, html, type Markup, nothing, type Part } from "../../core/markup";
import { openPage, section } from "../../core/pages";
import { fit } from "../../core/shape";
import { show } from "../../core/show";
import { brain, config, externalRunner, hostByName, readyHosts, selected, userHosts } from "./choice";
import { ownKeyFields, workBuddyField } from "./fields";
import { onAccount, page, runnerModelsHTML, syncModels, trouble, velModelHTML } from "./models";
import { on as saving } from "./save";

const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;
const productOf = ({ product, name }: RunnerChoice): string => product || name;

const saveHTML = (word: string, off = false): Markup =>
  html`<div class="brain-save">${btn(word, saving.vaSave(), "main", undefined, off && html`disabled`)}<span id="va-msg" role="status">${brain.said}</span></div>`;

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

const line = (text: string): Part => !!text && html`<p class="bv-soft" data-no-i18n>${text}</p>`;

function readyForm({ name, source }: RunnerChoice): Markup {
  const ownModel = brain.models?.runner === name ? brain.models.default : "";
  return html`${line(source)}${bvSourceBlockHTML(ownKeyFields(), { phone: isMobileMode(), ownModel })}${runnerModelsHTML(name, saveHTML)}`;
}

function hostForm(chosen: string): Markup {
  const hosts = userHosts();
  const one = (host: RunnerChoice) =>
    html`<option value="${host.name}" ${!host.available && "disabled"} ${host.name === chosen && "selected"} data-no-i18n>${productOf(host)}${!host.available && "（未安装）"}</option>`;
  const none = html`<option value="" selected disabled>${hosts.length ? "请选择…" : "没有可用宿主"}</option>`;
  const select = html`<select class="inp" id="va-host-sel" aria-label="选择宿主" onchange="${on.vaPickHost(theValue)}">${(!chosen || !hosts.length) && none}${hosts.map(one)}</select>`;
  const missing = hosts.filter(({ available, reason }) => !available && reason);
  const models = chosen
    ? html`${chosen === "workbuddy" && workBuddyField()}${runnerModelsHTML(chosen, saveHTML)}`
    : html`<p class="bv-soft">先选择宿主，再配置它的模型。</p>`;
  return html`${formLine("选择宿主", select)}${line(hostByName(chosen)?.source ?? "")}${missing.map(({ reason }) => line(reason))}${models}`;
}

function choicesHTML(): Markup {
  const { mode, host } = selected();
  const ready = readyHosts();
  const external = userHosts();
  const recommended = (yes: boolean) => yes && html`<span class="chip fine">推荐</span>`;
  const builtIn = html`<b>内置</b> <span>不用另装任何东西</span>`;
  const current = externalRunner();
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
  return openingChoice("brain", mode === "ready" ? `ready:${host}` : mode, options, (id) => on.vaPick(id));
}

function restartHTML(): Part {
  const { restart_required, product, runner, active_product, active_runner } = config();
  return (
    restart_required &&
    html`<p class="bv-box warns"><span><span>已选择「</span>${own(product || runner)}<span>」，</span><b>重启澄枢后生效</b><span>；当前仍在用</span> ${own(active_product || active_runner)}<span>。</span></span></p>`
  );
}

/** What is typed and not saved yet stays, unless it has just been saved. */
function repaint(keep = true): void {
  const host = document.getElementById("velagent-body");
  if (!host || !account.config) return;
  const markup = html`<div>${section("运行模式", choicesHTML())}${restartHTML()}</div>`;
  drawRows(host, [{ key: "brain", markup }], (old, fresh) => {
    if (keep) keepTyped(old, fresh);
    keepFocus(old, fresh);
  });
}
page.repaint = repaint;

export async function viewBrain(): Promise<void> {
  const body = openPage({
    title: "分身的大脑",
    soft: !isMobileMode() && "选一个 Agent 来思考，再给它配模型。",
    back: "#/me/settings",
    phone: { back: "#/me" },
  });
  shown.bvRepaint = repaint;
  const read = async () => fit(BRAIN_CONFIG, await api("/api/config/velagent"));
  const frame = html`<div id="velagent-body"></div><section class="section"><header><h2>用量与成本</h2></header><div id="va-usage"><p>载入中…</p></div></section>`;
  let known = false;
  await show(body, read, () => frame, {
    fill: (config) => {
      account.config = config;
      if (!known) Object.assign(brain, { sel: undefined, keyEditing: false, said: nothing });
      known = true;
      repaint();
      syncModels();
      readUsage();
      bvRefreshAll();
      bvModelsLoad();
    },
  });
}

async function readUsage(): Promise<void> {
  const place = document.getElementById("va-usage");
  if (!place) return;
  const lines = await api("/api/usage?range=all").then(
    (reply) => bvUsageLinesHTML(fit(USAGE, reply)),
    () => html`<p>用量暂不可用</p>`,
  );
  draw(place, lines);
}

/** Another card: nothing is sent, and what was typed for the last one is dropped. */
function vaPick(id: string): void {
  brain.said = nothing;
  const [mode, host = ""] = id.split(":");
  if (mode === "ready") brain.sel = { mode, host };
  else if (mode === "host") brain.sel = { mode, host: externalRunner() };
  else brain.sel = { mode: "vel", host: "" };
  repaint(false);
  syncModels();
  if (bvSourceOf() === "brivora") bvModelsLoad();
}

function vaPickHost(host: string): void {
  if (!host) return;
  brain.said = nothing;
  brain.sel = { mode: "host", host };
  repaint(false);
  syncModels();
}

const on = expose({ vaPick, vaPickHost });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
