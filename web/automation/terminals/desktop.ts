// The terminal sessions beside the conversations: their list in the column, the open one in the main pane.

import { chat } from "../../chat/state";
import { btn, press } from "../../core/buttons";
import { type Exposed, expose } from "../../core/by-name";
import { uiConfirm } from "../../core/dialogs";
import { messageOf } from "../../core/feedback";
import { fmtTime } from "../../core/format";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { listRow, rowList, statusDot } from "../../core/pieces";
import { agentRunnerLabel } from "../../core/runners";
import type { AgentDir, AgentSession } from "./records";
import { beginSession, endSession, projectOf, readDirs, readSessions, terminalPage } from "./sessions";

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

async function listHTML(): Promise<Markup> {
  const { mine, others, runner, builtin } = await readSessions();
  if (builtin) return BUILT_IN;
  const live = mine.filter((session) => session.live);
  const ended = mine.filter((session) => !session.live);
  const part = (title: Part, rows: Part) => html`<h3>${title}</h3>${rows}`;
  const rows = (sessions: readonly AgentSession[], ends: boolean) =>
    rowList(sessions.map((session) => rowHTML(session, ends)));
  const background = html`<span>分身 · 后台会话（${others.length}）</span> ${_agentOthersExp ? "▾" : "▸"}`;
  return html`<header class="term-head"><h2>${agentRunnerLabel(runner)} 会话</h2>${btn("+ 新建", on.agentNew())}</header>
    ${live.length > 0 && part("运行中", rows(live, true))}
    ${part("我的会话（点开续聊）", ended.length > 0 ? rows(ended, false) : html`<p class="term-hint">还没有会话，点「+ 新建」开始。</p>`)}
    ${others.length > 0 && part(press(on.agentToggleOthers(), "link-btn", background, html`aria-expanded="${String(_agentOthersExp)}"`), _agentOthersExp && rows(others, false))}`;
}

async function agentRenderList(): Promise<void> {
  const column = document.getElementById("wx-list");
  if (!column) return;
  const alive = viewGuard();
  const list = await listHTML().catch(
    (failure) => html`<p class="term-hint err">载入失败: ${messageOf(failure)}</p>`,
  );
  if (alive()) draw(column, html`<div class="term-list">${list}</div>`);
}

function agentToggleOthers(): void {
  _agentOthersExp = !_agentOthersExp;
  agentRenderList();
}

/** Shows a session in the main pane; the page in its frame is the same as in a tab of its own. */
function agentOpenInMain(id = chat._agentOpenId): void {
  if (!id) return;
  chat._agentOpenId = id;
  const main = pane();
  if (!main) return;
  const address = terminalPage(id);
  draw(
    main,
    html`<header class="term-bar"><h2>终端会话</h2><a href="${address}" target="_blank" rel="noopener">在新标签打开 ↗</a></header><iframe class="term-frame" src="${address}" title="终端会话" allow="clipboard-read; clipboard-write"></iframe>`,
  );
  agentRenderList();
}

async function agentOpen(id: string, live: boolean): Promise<void> {
  const alive = viewGuard();
  const open = live ? id : await beginSession({ resume: id });
  if (open && alive()) agentOpenInMain(open);
}

async function agentNew(): Promise<void> {
  const alive = viewGuard();
  const dirs = await readDirs();
  const main = pane();
  if (!alive()) return;
  if (dirs.length < 2 || !main) return agentNewIn(main ? (dirs[0]?.path ?? "") : "");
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

async function agentNewIn(cwd: string): Promise<void> {
  const alive = viewGuard();
  const id = await beginSession(cwd ? { cwd } : {});
  if (id && alive()) agentOpenInMain(id);
}

async function agentEnd(id: string): Promise<void> {
  const sure = await uiConfirm({
    title: "结束 Agent Session",
    body: html`结束这个运行中的会话？记录已自动保存，可日后点击历史会话续聊。`,
    okText: "结束会话",
    cancelText: "继续运行",
    danger: true,
  });
  if (!sure || !(await endSession(id))) return;
  if (id === chat._agentOpenId) {
    chat._agentOpenId = "";
    const main = pane();
    if (main) draw(main, html`<div class="empty"><p>会话已结束。选择左侧会话或新建一个。</p></div>`);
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
