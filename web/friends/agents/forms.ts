// The forms in which the owner makes a named agent, changes what it works by, and deletes it: a drawer on the desktop, a
// sheet on the phone. The name stays what it was; what is changed holds from the agent's next turn.

import { chatDraftMove, chatDraftPut } from "../../chat/composer/drafts";
import { isOpen, leaveConversation } from "../../chat/conversation/view";
import { myAgentsRefresh, readAgents } from "../../chat/list/agent-fold";
import { a2aRenderList } from "../../chat/list/column";
import { a2aOpenConv, conversationEnded } from "../../chat/pages/desktop";
import { agentKey, chatDraftKey } from "../../chat/people/conversations";
import type { NamedAgent } from "../../chat/records";
import { sessNew } from "../../chat/sidebar/session-window";
import { endTypeAhead, giveUpTypeAhead, nameTypeAhead, typeAhead } from "../../chat/sidebar/type-ahead";
import { chat } from "../../chat/state";
import { mGo } from "../../core/back-stack";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { complainOn } from "../../core/input/button-words";
import { html, type Markup, nothing } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { formLine } from "../../core/page-parts/forms";
import { show } from "../../core/page-parts/show";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { type Fields, saveTouched, standingIn } from "../../core/requests/saving";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { closeDrawer, openDrawer } from "../../core/surfaces/drawer";
import { closeSaved } from "../../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";

/**
 * The name is the owner's free text, so it is encoded to stay one segment of the path: a/b becomes
 * a%2Fb. Saving and deleting go here, while creating posts to the bare collection with the name in
 * the body.
 */
const pathOf = (name: string) => `/api/a2a/agents/${encodeURIComponent(name)}`;

/**
 * What can still be changed later. The name is missing on purpose: it identifies the agent in the
 * path and is sent only when creating.
 */
interface Form {
  readonly persona: string;
  readonly workdir: string;
}

/** What the two layouts say differently. */
interface Words {
  readonly create: string;
  readonly settings: string;
  readonly persona: string;
  /** How many lines of it show. */
  readonly lines: number;
  readonly workdir: string;
  /**
   * A sample path shown while the field is empty; the phone leaves it blank.
   */
  readonly directory: string;
  /**
   * Stands as the hint under the working folder, the last field, though it speaks of groups.
   */
  readonly groups: string;
  readonly deletes: string;
}

const DESKTOP: Words = {
  create:
    "一个独立干活的智能体：有自己的名字、指令和工作目录，在自己的会话里听你吩咐、干活、汇报。群里 @它的名字 也能唤它（它不是新的网络身份——对外仍走你唯一的 A2A 身份）",
  settings: "改指令/目录/审批/指挥权（名字不可改）；删除会连它的会话存档一起删",
  persona:
    "例：你是我的行业调研员。每次给你一个主题，就去搜集资料、交叉核实，整理成 markdown 报告放进你的工作目录，并把要点汇报给我。拿不准的先问我。",
  lines: 6,
  workdir: "工作目录（可选；留空 = 每个 Agent 自己的缺省目录）",
  directory: "例如 D:/work/research",
  groups:
    "谁能在群里 @ 唤醒它——在各个群的「群设置 → 本群座席」里按群设置（指挥权属于每个群，不是它自身定义的一部分）",
  deletes: "它的会话存档一并删除；各群的上岗名单会自动失效。",
};

const PHONE: Words = {
  create:
    "一个独立干活的智能体：自己的名字、指令和工作目录，在会话里听你吩咐、干活、汇报（不是新的网络身份，对外仍走你唯一的 A2A 身份）",
  settings: "改指令/目录/审批/指挥权（名字不可改）；删除会连会话存档一起删",
  persona:
    "例：你是我的行业调研员。每次给你一个主题，就去搜集资料、整理成报告放进工作目录，并把要点汇报给我。",
  lines: 5,
  workdir: "工作目录（可选；留空 = 缺省目录）",
  directory: "",
  groups: "谁能在群里 @ 唤醒它——在各个群的「群设置 → 本群座席」里按群设置",
  deletes: "会话存档一并删除。",
};

/**
 * Serves both creating and settings: without an agent both values start empty. The ids made from
 * the prefix are the ones fieldsOf reads, so the endings -persona and -workdir must change in both
 * places together.
 */
function fieldsHTML(prefix: string, words: Words, agent?: NamedAgent): Markup {
  const { persona = "", workdir = "" } = agent ?? {};
  return html`${formLine("行事指令（persona——它照这个干活；改了下一轮生效）", {
    id: `${prefix}-persona`,
    kind: "area",
    rows: words.lines,
    value: persona,
    placeholder: words.persona,
  })}${formLine(words.workdir, { id: `${prefix}-workdir`, kind: "code", value: workdir, placeholder: words.directory }, { hint: words.groups })}`;
}

const nameLine = (prefix: string): Markup =>
  formLine("名字（即 @点名词，创建后不可改）", { id: `${prefix}-name`, placeholder: "例如：小工 / 调研员" });

/**
 * A field that isn't on the page reads as empty, so callers then take the path for a missing name
 * instead of failing.
 */
const typedIn = (id: string): string =>
  (document.getElementById(id) as HTMLInputElement | HTMLTextAreaElement | null)?.value ?? "";

/** The persona counts as it was typed. */
const fieldsOf = (prefix: string): Fields<Form> => ({
  persona: ({ text }) => text(`${prefix}-persona`),
  // Blanks around a path are dropped, so a field of blanks alone counts as empty, which its label
  // explains as the default folder.
  workdir: ({ text }) => text(`${prefix}-workdir`).trim(),
});

/**
 * Picks the agent out of the full list by its exact name. One deleted meanwhile, perhaps on
 * another device, ends in an error with words for the owner rather than in an empty form.
 */
async function readAgent(name: string): Promise<NamedAgent> {
  const agent = (await readAgents()).find((one) => one.name === name);
  if (!agent) throw new Error(t("没有这个 Agent"));
  return agent;
}

const identity = (name: string): Markup =>
  html`<p class="ag-name">${icon("bot")}<b data-no-i18n>${name}</b><span class="chip plain">Agent</span></p>`;

const confirmDelete = (name: string, words: Words): Promise<boolean> =>
  uiConfirm({
    title: "删除 Agent",
    body: html`<p>${t("确定删除「{name}」？", { name })}</p><p>${words.deletes}</p>`,
    okText: "删除",
    danger: true,
  });

/**
 * Begins the ids of the desktop's fields and of its hint line; the phone's begin with SHEET, so
 * the two layouts never share an id.
 */
const FORM = "myag-f";

function formDrawer(title: string, sub: string, body: Markup): HTMLElement {
  const drawer = openDrawer(html`${icon("bot")} <span>${title}</span>`, sub, body, undefined, true);
  drawer.classList.add("form-mode");
  return drawer;
}

/**
 * The hint has to stay a direct child of the form, because the submit functions reach the form as
 * the hint's parent. Returning false on submit keeps Enter from reloading the page.
 */
const formHTML = (body: Markup, about = ""): Markup =>
  html`<form class="ag-form" ${!!about && html`data-about="${about}"`} onsubmit="return false">${body}<p class="err" id="${FORM}-hint" role="alert"></p></form>`;

/**
 * The assertion holds only while a desktop form is drawn, so this is called from that form's own
 * buttons, before anything is awaited.
 */
const hintLine = () => document.getElementById(`${FORM}-hint`)!;

const isMade = (name: string) => t("Agent「{name}」已创建——点开会话吩咐它干活", { name });

const isThere = async (name: string): Promise<boolean> =>
  (await readAgents()).some((agent) => agent.name === name);

/**
 * The first isThere is called at once, before deed itself runs, and so starts from the list as it
 * stood; the second is passed as a function, to be asked later whether the agent has appeared.
 */
const create = (name: string, form: Form, at: Element) =>
  deed(`没创建 Agent「${name}」`, (send) => send("/api/a2a/agents", "POST", { name, ...form }), {
    at,
    look: hasBecome(
      isThere(name),
      () => isThere(name),
      (is) => is,
    ),
  });

const save = (name: string, prefix: string, at: Element) =>
  saveTouched(`Agent「${name}」的设置没存上`, fieldsOf(prefix), {
    at,
    sets: pathOf(name),
    read: () => readAgent(name),
    save: (send, { persona, workdir }) => send(pathOf(name), "POST", { persona, workdir }),
  });

/**
 * Both layouts delete through this, and the caller tidies up only on true. On failure the
 * conversation that was left is taken up again.
 */
async function remove(name: string, at?: Element): Promise<boolean> {
  // Read meanwhile, its conversation would say that the agent is gone.
  const back = leaveConversation();
  const done = await deed(`没删除 Agent「${name}」`, (send) => send(pathOf(name), "DELETE"), {
    at,
    look: hasEnded(() => isThere(name)),
  });
  if (!done) back();
  return !!done;
}

/** Holds the first order for an agent that wasn't made, for as long as its form is open. */
const UNMADE = "ag";

function myAgentCreateDrawer(): void {
  // Clears what an earlier form may have left under this key, so that it can't turn into the first
  // order for a different agent.
  chatDraftPut(UNMADE, "");
  formDrawer(
    "创建 Agent",
    "独立干活的智能体",
    formHTML(
      html`<p>${DESKTOP.create}</p>${nameLine(FORM)}${fieldsHTML(FORM, DESKTOP)}${btn("创建", on.myAgentCreateSubmit(), "main", undefined, html`data-busy="创建中…"`)}`,
    ),
  );
  document.getElementById(`${FORM}-name`)!.focus();
}

async function myAgentCreateSubmit(): Promise<void> {
  const name = typedIn(`${FORM}-name`).trim();
  // Taken before the first await: a form opened later has a hint with the same id, and looking it
  // up then would close the wrong one.
  const hint = hintLine();
  if (!name) {
    hint.textContent = t("名字不能为空");
    return;
  }
  // Whoever has made an agent begins to tell it what to do at once.
  const ahead = chatDraftKey(agentKey(name));
  // The new agent has no conversation yet, so the key names the agent alone. If creating fails,
  // the words move back to UNMADE, where the open form expects them.
  chatDraftMove(UNMADE, ahead);
  typeAhead(ahead);
  if (!(await create(name, standingIn(fieldsOf(FORM)), hint))) {
    giveUpTypeAhead(ahead, document.getElementById(`${FORM}-name`));
    return chatDraftMove(ahead, UNMADE);
  }
  nameTypeAhead(ahead, ahead);
  // By now another form may be open in its place, or the owner be elsewhere.
  const closed = closeSaved(hint.parentElement!, closeDrawer);
  toast(isMade(name), "success");
  // In session mode the new agent gets a fresh session and the function ends here; otherwise its
  // conversation opens and the list is read and drawn again.
  if (closed && chat._sessMode) {
    await sessNew(agentKey(name));
    return;
  }
  if (closed) a2aOpenConv(agentKey(name));
  else endTypeAhead(ahead);
  await myAgentsRefresh();
  a2aRenderList();
}

/**
 * The drawer opens empty at once and is filled when the agent has been read, so the fields start
 * from the daemon's values.
 */
function myAgentSettingsDrawer(name: string): Promise<void> {
  const form = (agent: NamedAgent) =>
    html`${identity(name)}<p>${DESKTOP.settings}</p>${fieldsHTML(FORM, DESKTOP, agent)}
      <div class="btns">${btn("保存", on.myAgentSaveSubmit(name), "main", "save", html`data-busy="保存中…"`)}${btn("删除这个 Agent", on.myAgentDelete(name), "danger", "x")}</div>`;
  const drawer = formDrawer(t("Agent 设置 · {name}", { name }), name, nothing);
  return show(
    drawer,
    () => readAgent(name),
    (agent) => formHTML(form(agent), name),
  );
}

async function myAgentSaveSubmit(name: string): Promise<void> {
  const hint = hintLine();
  if (await save(name, FORM, hint)) await saved(hint.parentElement!, closeDrawer);
}

async function saved(form: Element, close: () => void): Promise<void> {
  closeSaved(form, close);
  toast("已保存（下一轮生效）", "success");
  await myAgentsRefresh();
}

/**
 * The hint line and the view guard are both taken before the questions and the request, since the
 * owner may have moved on by the time those end. The drawer is closed only if this same form is
 * still on the page.
 */
async function myAgentDelete(name: string): Promise<void> {
  const form = hintLine();
  const isHere = viewGuard();
  if (!(await confirmDelete(name, DESKTOP))) return;
  if (!(await remove(name))) return;
  if (form.isConnected) closeDrawer();
  conversationEnded(agentKey(name), isHere());
  await myAgentsRefresh();
  a2aRenderList();
}

const SHEET = "m-ag-f";

function mMyAgentCreateSheet(): void {
  mSheet(html`<h2>${icon("bot")} 创建 Agent</h2><form class="ag-form" onsubmit="return false"><small>${PHONE.create}</small>
    ${nameLine(SHEET)}${fieldsHTML(SHEET, PHONE)}${btn("创建", on.mMyAgentCreateSubmit(), "main", undefined, submits("创建中…"))}</form>`);
}

/** Progress and failure show on the button itself. */
const submits = (busy: string): Markup => html`id="m-ag-submit" data-busy="${busy}"`;
/**
 * Both phone forms give their button this id. Like the hint, it is looked up before awaiting and
 * then kept.
 */
const submitButton = () => document.getElementById("m-ag-submit") as HTMLButtonElement;

async function mMyAgentCreateSubmit(): Promise<void> {
  const name = typedIn(`${SHEET}-name`).trim();
  const button = submitButton();
  if (!name) return complainOn(button, t("名字不能为空"));
  if (!(await create(name, standingIn(fieldsOf(SHEET)), button))) return;
  // The phone goes to the new agent's conversation only if its own sheet was closed here;
  // otherwise a toast brings the news and the owner stays put.
  if (closeSaved(button.closest("form")!, mCloseSheet)) mGo(`#/chat/ag_${encodeURIComponent(name)}`);
  else toast(isMade(name), "success");
}

function mMyAgentSheet(name: string): Promise<void> {
  const sheet = mSheet(
    html`<h2>Agent 设置</h2><form class="ag-form" data-about="${name}" onsubmit="return false"></form>`,
  );
  const form = (agent: NamedAgent) =>
    html`${identity(name)}<small>${PHONE.settings}</small>${fieldsHTML(SHEET, PHONE, agent)}
      <div class="btns">${btn("保存", on.mMyAgentSaveSubmit(name), "main", undefined, submits("保存中…"))}${btn("删除这个 Agent", on.mMyAgentDelete(name, theElement), "danger", undefined, html`data-busy="删除中…"`)}</div>`;
  return show(sheet.querySelector("form")!, () => readAgent(name), form);
}

async function mMyAgentSaveSubmit(name: string): Promise<void> {
  const button = submitButton();
  if (await save(name, SHEET, button)) await saved(button.closest("form")!, mCloseSheet);
}

/**
 * The pressed button comes in as an argument, because it has no id; it shows the progress, and its
 * still being on the page tells whether the sheet is this one.
 */
async function mMyAgentDelete(name: string, button: HTMLElement): Promise<void> {
  if (!(await confirmDelete(name, PHONE))) return;
  if (!(await remove(name, button))) return;
  if (button.isConnected) mCloseSheet();
  conversationEnded(agentKey(name), isOpen(agentKey(name), true));
}

/**
 * The markup above calls these through on, which works although on is declared last, because the
 * functions run only after the module has loaded.
 */
const on = expose({
  myAgentCreateDrawer,
  myAgentCreateSubmit,
  myAgentSettingsDrawer,
  myAgentSaveSubmit,
  myAgentDelete,
  mMyAgentCreateSheet,
  mMyAgentCreateSubmit,
  mMyAgentSheet,
  mMyAgentSaveSubmit,
  mMyAgentDelete,
});
/**
 * Adds these names to the shared interface, so that other modules can name them without importing
 * this one, as the conversation's header does for the settings.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
