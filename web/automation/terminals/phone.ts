// The terminal sessions on the phone; each opens in a page of its own, which takes the whole window.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { reread, viewGuard } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { openPage, section } from "../../core/page-parts/pages";
import { listRow, rowList, statusDot } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { mCloseSheet, mConfirm, mSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { toastWithWay } from "../../core/toasts/way-there";
import { fmtTime } from "../../core/words/format";
import { runnerLabel } from "../../core/words/runners";
import type { AgentDir, AgentSession } from "./records";
import {
  beginSession,
  endSession,
  lastSessions,
  projectOf,
  readDirs,
  readSessions,
  type Sessions,
  terminalPage,
} from "./sessions";

let _mAgentExp = false;

const KINDS: Readonly<Record<string, string>> = { agent: "分身", other: "电脑" };

function rowHTML(session: AgentSession, ends = false): Markup {
  const { id, title, live, kind, project, updated_at } = session;
  const place = ends ? projectOf(session) : project;
  const tag = KINDS[kind];
  return listRow({
    name: title || "会话",
    own: !!title,
    icon: "chat",
    pills: !!tag && html`<span class="chip">${tag}</span>`,
    soft: html`${live && html`${statusDot("going", "运行中")} · `}${!!place && html`<span data-no-i18n>${place}</span>`}${!ends && html`${!!place && " · "}${fmtTime(updated_at)}`}`,
    controls: ends && btn("结束", on.mAgentEnd(id), "quiet"),
    act: on.mAgentOpen(id, live),
    opens: !ends,
  });
}

function listHTML({ mine, others, runner }: Sessions): Markup {
  const live = mine.filter((session) => session.live);
  const ended = mine.filter((session) => !session.live);
  const begin = listRow({
    name: "新建 Agent 会话",
    icon: "plus",
    soft: html`<span>选个目录，起一个新的</span> <span data-no-i18n>${runnerLabel(runner)}</span>`,
    act: on.mAgentNew(),
    opens: true,
  });
  const rows = (sessions: readonly AgentSession[], none: string, ends = false): Part =>
    sessions.length
      ? rowList(sessions.map((session) => rowHTML(session, ends)))
      : html`<p class="term-hint">${none}</p>`;
  const fold = pressable(
    on.mAgentToggleOthers(),
    "link-btn term-fold",
    _mAgentExp ? "收起 ▾" : "展开 ▸",
    html`aria-expanded="${String(_mAgentExp)}"`,
  );
  return html`${rowList(begin)}${live.length > 0 && section("运行中", rows(live, "", true))}${(ended.length > 0 || live.length === 0) && section("我的会话（点开续聊）", rows(ended, "还没有会话"))}${section(
    `分身 · 后台会话（${others.length}）`,
    _mAgentExp && rows(others, "无"),
    { control: fold },
  )}`;
}

export const mAgents = (): Promise<void> =>
  show(openPage({ title: "分身会话", back: "#/me" }), readSessions, listHTML);

function mAgentToggleOthers(): void {
  _mAgentExp = !_mAgentExp;
  // Until they are read a picture of the page may show.
  if (lastSessions) drawChanged(document.getElementById("m-screen")!, listHTML(lastSessions));
}

/** The session that was asked for last opens, whatever comes later. */
const asksForPage = latest();

async function mAgentOpen(id: string, live: boolean): Promise<void> {
  if (!live) return begin({ resume: id });
  asksForPage();
  location.assign(terminalPage(id));
}

async function begin(how: { cwd?: string } | { resume: string }): Promise<void> {
  const alive = viewGuard();
  const isWanted = asksForPage();
  toast("正在打开会话…");
  const id = await beginSession(how);
  if (!id) return;
  if (!alive()) toastWithWay("会话已经在运行", terminalPage(id));
  else if (isWanted()) location.assign(terminalPage(id));
  else await reread();
}

async function mAgentNew(): Promise<void> {
  const alive = viewGuard();
  const isWanted = asksForPage();
  const dirs = await readDirs();
  if (!alive() || !isWanted()) return;
  if (dirs.length < 2) return mAgentNewIn(dirs[0]?.path ?? "");
  const row = ({ path, name, default: usual, count }: AgentDir) =>
    listRow({
      name,
      own: true,
      icon: usual ? "apps" : "folder",
      pills: usual && html`<span class="chip">默认</span>`,
      soft: html`<span data-no-i18n>${path}</span>${count > 0 && html` · <span>${count} 个会话</span>`}`,
      act: on.mAgentNewIn(path),
      opens: true,
    });
  mSheet(
    html`<h2>选择工作目录</h2><small>新会话在哪个目录里跑。只能从用过的目录里选。</small>${rowList(dirs.map(row))}`,
  );
}

function mAgentNewIn(cwd: string): Promise<void> {
  mCloseSheet();
  return begin(cwd ? { cwd } : {});
}

async function mAgentEnd(id: string): Promise<void> {
  const question = "结束这个运行中的会话？记录已自动保存，可日后续聊。";
  const sure = await mConfirm("结束会话", question, { danger: true });
  if (!sure) return;
  await endSession(id);
  await reread();
}

const on = expose({ mAgentToggleOthers, mAgentOpen, mAgentNew, mAgentNewIn, mAgentEnd });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
