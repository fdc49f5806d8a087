// The terminal sessions beside the conversations: their list in the column, the open one in the main pane.

import { chat } from "../../chat/state";
import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { listRow, rowList, statusDot } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { toastWithWay } from "../../core/toasts/way-there";
import { fmtTime } from "../../core/words/format";
import { runnerLabel } from "../../core/words/runners";
import type { AgentDir, AgentSession } from "./records";
import {
  beginSession,
  endSession,
  projectOf,
  readDirs,
  readSessions,
  type Sessions,
  terminalPage,
} from "./sessions";

let _agentOthersExp = false;

const pane = (): HTMLElement | null => document.getElementById("wx-main");

function rowHTML({ id, title, live, updated_at, ...session }: AgentSession, ends: boolean): Markup {
  const time = !!updated_at && html` · <time>${fmtTime(updated_at)}</time>`;
  return html`<div class="term-row ${id === chat._agentOpenId && "on"}">${listRow({
    name: title || "会话",
    own: !!title,
    soft: html`${live ? statusDot("going", "运行中") : html`<span>已结束 · 点击续聊</span>`} · <span data-no-i18n>${projectOf({ id, title, live, updated_at, ...session })}</span>${time}`,
    controls: ends && live && btn("结束", on.agentEnd(id), "quiet"),
    act: on.agentOpen(id, live),
    opens: !(ends && live),
  })}</div>`;
}

const BUILT_IN = html`<div class="term-hint"><p>当前用的是内置 <b data-no-i18n>VelAgent</b><span>，直接在</span><a href="#/chat">「聊天」</a><span>和你的分身对话即可，无需创建 Agent 会话。</span></p><p>（换成宿主 Agent —— Claude / Hermes / Codex —— 才会在这里起独立的终端会话。）</p></div>`;

function partsOf({ mine, others, runner, builtin }: Sessions): Row[] {
  if (builtin) return [{ key: "built-in", markup: BUILT_IN }];
  const live = mine.filter((session) => session.live);
  const ended = mine.filter((session) => !session.live);
  const part = (key: string, title: Part, rows: Part): Row => ({
    key,
    markup: html`<section><h3>${title}</h3>${rows}</section>`,
  });
  const rows = (sessions: readonly AgentSession[], ends: boolean) =>
    rowList(sessions.map((session) => rowHTML(session, ends)));
  const none = html`<p class="term-hint">还没有会话，点「+ 新建」开始。</p>`;
  const past = part("ended", "我的会话（点开续聊）", ended.length > 0 ? rows(ended, false) : none);
  const background = html`<span>分身 · 后台会话（${others.length}）</span> ${_agentOthersExp ? "▾" : "▸"}`;
  const fold = pressable(
    on.agentToggleOthers(),
    "link-btn",
    background,
    html`aria-expanded="${String(_agentOthersExp)}"`,
  );
  const head = html`<header class="term-head"><h2>${runnerLabel(runner)} 会话</h2>${btn("+ 新建", on.agentNew())}</header>`;
  return [
    { key: "head", markup: head },
    ...(live.length > 0 ? [part("live", "运行中", rows(live, true))] : []),
    ...(ended.length > 0 || live.length === 0 ? [past] : []),
    ...(others.length > 0 ? [part("others", fold, _agentOthersExp && rows(others, false))] : []),
  ];
}

/** As it was read last. */
let sessions: Sessions | undefined;
const asksForList = latest();

async function agentRenderList(): Promise<void> {
  const column = document.getElementById("wx-list");
  // A session may end when its owner is in a conversation again, whose list stands in the same place.
  if (!column || chat._a2aView !== "agent") return;
  const alive = viewGuard();
  const isLatest = asksForList();
  if (!column.querySelector(".term-list")) {
    draw(column, html`<div class="term-list"></div>`);
    // The session in the main pane has a line of its own.
    onReread(agentRenderList);
  }
  drawList();
  let answer: Sessions;
  try {
    answer = await readSessions();
  } catch (failure) {
    // What is known stays.
    if (!alive() || !isLatest() || sessions) return;
    return showFailure(column.firstElementChild!, failure, agentRenderList);
  }
  if (!alive() || !isLatest()) return;
  sessions = answer;
  const live = [...answer.mine, ...answer.others].filter((session) => session.live);
  // One that has ended isn't opened again; what it said last stays on the screen.
  if (!live.some(({ id }) => id === chat._agentOpenId)) chat._agentOpenId = "";
  drawList();
}

const LOADING: Row = { key: "loading", markup: html`<div class="spin">载入中…</div>` };

function drawList(): void {
  const list = document.querySelector("#wx-list > .term-list");
  if (list) drawRows(list, sessions ? partsOf(sessions) : [LOADING], keepFocus);
}

function agentToggleOthers(): void {
  _agentOthersExp = !_agentOthersExp;
  drawList();
}

/** The pane shows what it was asked for last, whatever comes later. */
const asksForPane = latest();

/** Shows a session in the main pane; the page in its frame is the same as in a tab of its own. */
async function agentOpenInMain(id = chat._agentOpenId): Promise<void> {
  if (!id) return;
  chat._agentOpenId = id;
  asksForPane();
  const main = pane();
  if (!main) return;
  const address = terminalPage(id);
  draw(
    main,
    html`<div class="term-pane"><header class="term-bar"><h2>终端会话</h2><a href="${address}" target="_blank" rel="noopener">在新标签打开 ↗</a></header><iframe class="term-frame" src="${address}" title="终端会话" allow="clipboard-read; clipboard-write"></iframe></div>`,
  );
  await agentRenderList();
}

async function begin(how: { cwd?: string } | { resume: string }): Promise<void> {
  const alive = viewGuard();
  const isWanted = asksForPane();
  const id = await beginSession(how);
  if (!id) return;
  if (!alive()) {
    chat._agentOpenId = id;
    toastWithWay("会话已经在运行", "#/agent");
  } else await (isWanted() ? agentOpenInMain(id) : agentRenderList());
}

async function agentOpen(id: string, live: boolean): Promise<void> {
  if (live) agentOpenInMain(id);
  else await begin({ resume: id });
}

async function agentNew(): Promise<void> {
  const alive = viewGuard();
  const isWanted = asksForPane();
  const dirs = await readDirs();
  const main = pane();
  if (!main || !alive() || !isWanted()) return;
  if (dirs.length < 2) return agentNewIn(dirs[0]?.path ?? "");
  const row = ({ path, name, default: usual, count }: AgentDir) =>
    listRow({
      name,
      own: true,
      icon: "folder",
      pills: usual && html`<span class="chip">默认</span>`,
      soft: html`<span data-no-i18n>${path}</span>${count > 0 && html` · <span>${count} 个会话</span>`}`,
      act: on.agentNewIn(path),
      opens: true,
    });
  draw(
    main,
    html`<div class="term-dirs"><h2>选择工作目录</h2><p>新会话在哪个目录里跑 · 只能从用过的目录选</p>${rowList(dirs.map(row))}</div>`,
  );
}

const agentNewIn = (cwd: string): Promise<void> => begin(cwd ? { cwd } : {});

async function agentEnd(id: string): Promise<void> {
  const alive = viewGuard();
  const sure = await uiConfirm({
    title: "结束 Agent Session",
    body: html`结束这个运行中的会话？记录已自动保存，可日后点击历史会话续聊。`,
    okText: "结束会话",
    cancelText: "继续运行",
    danger: true,
  });
  if (!sure) return;
  if ((await endSession(id)) && id === chat._agentOpenId) {
    chat._agentOpenId = "";
    const main = pane();
    if (main && alive())
      draw(main, html`<div class="empty"><p>会话已结束。选择左侧会话或新建一个。</p></div>`);
  }
  await agentRenderList();
}

const on = expose({
  agentRenderList,
  agentToggleOthers,
  agentOpen,
  agentOpenInMain,
  agentNew,
  agentNewIn,
  agentEnd,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
