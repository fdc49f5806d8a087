// What stands between a scene's card and its start: what it uses, what the owner allows by starting it, what was found
// beforehand, how it will be done and how it went before. Its main button says what to do next.

import { mGo } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isMobileMode } from "../../core/layout";
import { html, type Markup, type Part } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { tile } from "../../core/page-parts/app-icon";
import { btn, cross, pressable } from "../../core/page-parts/buttons";
import { quietly } from "../../core/requests/daemon";
import { deed } from "../../core/requests/deed";
import { openBox } from "../../core/surfaces/dialogs";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { messageOf, toast } from "../../core/toasts/toast";
import { fmtDayHM } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { scnDismiss, scnFetch, scnRefetchNow } from "./catalogue";
import { SCENE_KINDS } from "./kinds";
import { scenes, scnConnected, scnConnText, scnFind, scnMissing, scnPbStat, scnRunning } from "./pool";
import type { SceneCheck } from "./records";
import { goToChat, isCurrentOpen, readCheck, scnRunStart, startTemplate } from "./start";
import type { SceneCard } from "./templates";

/**
 * One object is made for each opening and changed in place. Work that waits for the daemon keeps
 * its own reference and compares it with `_scnOpen`, so a late answer can't draw into a dialog
 * opened since.
 */
interface SceneDialogState {
  /** As it was when the dialog opened. */
  readonly s: SceneCard;
  /** Positions of the optional uses that are ticked. */
  readonly sel: Set<number>;
  /**
   * Opened from the empty conversation and not from the scenes page. `scnStart` uses it to decide
   * whether the owner must be taken to the chat.
   */
  readonly fromEmpty: boolean;
  readonly host: HTMLElement;
  readonly close: () => void;
  /**
   * Read for picks alone. It stays unset for a common scene, and for a pick until the answer is
   * there.
   */
  check?: SceneCheck;
  /** Why it isn't known whether it can start. */
  failure?: string;
  showRuns: boolean;
  /**
   * Make an app of it. While this is on, `nextOf` doesn't wait for the check or stop at a fix, and
   * the permissions come from the uses instead of the check.
   */
  mkApp: boolean;
  /** It is being started as it was when the owner pressed, whatever they tick now. */
  starting: boolean;
}

/**
 * At most one dialog is open; undefined means none.
 */
let _scnOpen: SceneDialogState | undefined;

/**
 * A status that isn't listed here is shown as it came.
 */
const SCN_RUN_LABEL: Readonly<Record<string, string>> = {
  ok: "办成",
  fail: "卡住",
  stopped: t("stopped"),
  running: "在办",
  asking: "等你确认",
};

/**
 * The third item of a use marks it as optional. Positions, not kinds, identify uses throughout
 * this file, so the order of `uses` must not change while a dialog is open.
 */
const isOptional = ({ uses }: SceneCard, i: number): boolean => !!uses[i]![2];

/** At first, the optional sources that are connected. */
const ticked = (s: SceneCard): Set<number> =>
  new Set(s.uses.flatMap(([kind], i) => (isOptional(s, i) && scnConnected(kind) ? [i] : [])));

function scnOpen(id: string): void {
  const s = scnFind(id);
  // Tested before `scnClose`, so an unknown id leaves an open dialog alone.
  if (!s) return;
  scnClose();
  const fromEmpty = !!document.getElementById("scn-empty") && !document.getElementById("scn-body");
  const frame = html`<div class="scn-dlg"></div>`;
  // The box calls `forget` when it is dismissed. The sheet is given no such callback, so
  // `_scnOpen` may outlast it; that is why `scnClose` and `scnStart` also ask whether the host is
  // still in the page.
  const { box, close } = isMobileMode()
    ? { box: mSheet(frame), close: mCloseSheet }
    : openBox(s.t, frame, { look: "scn-box", dismissed: forget });
  const host = box.querySelector<HTMLElement>(".scn-dlg")!;
  const state = { s, sel: ticked(s), fromEmpty, host, close, showRuns: false, mkApp: false, starting: false };
  // Must be set before drawing, since `scnRenderDlg` draws whatever is held here.
  _scnOpen = state;
  scnRenderDlg();
  quietly("/api/scenes/open", { id, cat: s.cat });
  // Not awaited: the dialog shows at once with what is known, and `learn` fills in the rest and
  // handles its own failures.
  learn(state);
}

const forget = (): void => {
  _scnOpen = undefined;
};

function scnClose(): void {
  // The state is forgotten before the surface closes, so anything that runs during or after
  // closing finds no open dialog.
  const state = _scnOpen;
  forget();
  if (state?.host.isConnected) state.close();
}

/** How it stands now: a source may have been connected or disconnected since the cards were drawn. */
async function learn(state: SceneDialogState): Promise<void> {
  const { s, sel } = state;
  // Draws only while this same dialog is open.
  const drawAgain = () => _scnOpen === state && scnRenderDlg();
  const learnSources = async () => {
    // Only changes in connection alter the ticks. A source that was connected before and still is
    // keeps what the owner chose, even if they unticked it. One that was connected meanwhile gets
    // ticked, and one that was lost gets unticked.
    const known = ticked(s);
    // With a pool in memory a failed read passes silently and the old one serves. Without one,
    // `scnFetch` throws, and the failure reaches the dialog.
    await (scenes._scn ? scnRefetchNow() : scnFetch());
    const now = ticked(s);
    for (const i of known) if (!now.has(i)) sel.delete(i);
    for (const i of now) if (!known.has(i)) sel.add(i);
    drawAgain();
  };
  const learnCheck = async () => {
    if (s.pick) state.check = await readCheck(s.id);
    drawAgain();
  };
  try {
    // Both run at once, and each redraws when it is done, so a slow check doesn't hold up the
    // sources. The first failure is the one shown.
    await Promise.all([learnSources(), learnCheck()]);
  } catch (failure) {
    state.failure = messageOf(failure);
    drawAgain();
  }
}

async function scnLearnAgain(): Promise<void> {
  const state = _scnOpen!;
  // Cleared and drawn first, so the button goes from "重试" to "正在检查" while the answer is awaited.
  state.failure = undefined;
  scnRenderDlg();
  await learn(state);
}

function scnRenderDlg(): void {
  if (_scnOpen) drawRows(_scnOpen.host, [{ key: "dialog", markup: dialogHTML(_scnOpen) }], keepFocus);
}

/** What the main button is; the permissions are for starting only. */
interface Next {
  readonly word: Part;
  /** Without one it is disabled. */
  readonly act?: Markup;
  /**
   * Set for "马上开始" alone. It brings up the sentence of consent and the `data-for-good` mark on the
   * button.
   */
  readonly starts?: true;
  readonly plain?: true;
  /** What is wrong. */
  readonly why?: string;
}

/**
 * The first case that applies decides, so the order is the rule. A busy, finished or running scene
 * comes first, because there the sources no longer matter. Then come an unknown pool, a missing
 * source, a fix and an outstanding check; starting is what remains.
 */
function nextOf({ s, sel, check, failure, mkApp, starting }: SceneDialogState): Next {
  // With a failure it offers a retry; without one it has no action, so the button is disabled.
  const checking: Next = failure
    ? { word: "重试", act: on.scnLearnAgain(), why: failure }
    : { word: "正在检查" };
  const missing = scnMissing(s, sel);
  // A check that has arrived outranks the card's own `fix`. If all its items are fine, this is
  // empty and the card's older text no longer blocks the start.
  const fix = check ? (check.preflight.find(({ ok }) => !ok)?.fix ?? "") : (s.fix ?? "");
  if (check?.busy) return { word: "正在主聊里办", act: on.scnGoChat() };
  if (s.made) return { word: "打开应用", act: on.scnOpenApp(s.made) };
  if (scnRunning(s)) return { word: "已在跑", plain: true };
  if (!scenes._scn) return checking;
  if (missing) return { word: scnConnText(missing, true), act: on.scnConnect(missing) };
  // No action is given, so the button is disabled and its words say what has to be put right.
  if (fix && !mkApp) return { word: html`<span data-no-i18n>${fix}</span>` };
  if (s.pb && !check && !mkApp) return checking;
  // A scene with `needOne` wants at least one optional source ticked. If that fails, or a start is
  // under way, the button keeps its word but is disabled.
  const enough = !starting && (!s.needOne || sel.size > 0);
  return { word: "马上开始", starts: true, act: enough ? on.scnStart(s.id) : undefined };
}

/** What the owner agrees to by starting. */
function scnAuthItems({
  s,
  sel,
  check,
  mkApp,
}: SceneDialogState): readonly { label: string; note: string; own?: true }[] {
  // Nothing would be started in these cases, so there is nothing to allow.
  if (check?.busy || s.made || scnRunning(s)) return [];
  // Permissions that came with the check replace the general ones. They are marked `own`, which
  // keeps their text from being translated.
  if (s.pb && !mkApp && check?.auth) return check.auth.map((item) => ({ ...item, own: true }));
  // Required uses count in any case, optional ones while ticked. With a required use at 0,
  // optional ones at 1 and 2, and 2 ticked, the kinds at 0 and 2 remain; a kind that occurs twice
  // is taken once.
  const used = s.uses.filter((_, i) => !isOptional(s, i) || sel.has(i)).map(([kind]) => kind);
  const labels = [...new Set(used)].flatMap((kind) => SCENE_KINDS[kind]?.allows ?? []);
  return labels.map((label) => ({ label, note: "" }));
}

const part = (title: string, body: Part): Markup => html`<section><h3>${title}</h3>${body}</section>`;

function usesHTML({ s, sel, mkApp }: SceneDialogState, own: Part): Markup {
  const running = scnRunning(s);
  const tick = (ticked: boolean) =>
    html`<i class="scn-tick ${ticked && "on"}">${ticked && icon("check")}</i>`;
  const row = ([kind, text]: SceneCard["uses"][number], i: number) => {
    const { name, tone, icon: sign } = SCENE_KINDS[kind]!;
    const connected = scnConnected(kind);
    const optional = isOptional(s, i);
    // Offered once a pool has been read; before that it isn't known whether the source is
    // connected.
    const link = !!scenes._scn && !connected && btn(scnConnText(kind), on.scnConnect(kind), "quiet");
    const inside = html`${tile(tone, icon(sign))}<span><b>${name}</b><small ${own}>${text}</small></span>${optional && !running && connected && tick(sel.has(i))}`;
    // A row can be pressed only if its use is optional and connected and the scene isn't running.
    // Other rows get neither an action nor `aria-pressed`.
    const act = optional && !running && connected ? on.scnToggle(i) : undefined;
    return html`<li>${pressable(act, "scn-use", inside, act && html`aria-pressed="${String(sel.has(i))}"`)}${link}</li>`;
  };
  // Offered while the scene names an app that hasn't been made yet and isn't running.
  const app =
    !!s.app &&
    !s.made &&
    !running &&
    html`<li>${pressable(on.scnMkAppToggle(), "scn-use", html`${tile("grey", icon("apps"))}<span><b>做成应用</b><small data-no-i18n>${s.app}</small></span>${tick(mkApp)}`, html`aria-pressed="${String(mkApp)}"`)}</li>`;
  return part("会用到", html`<ul>${s.uses.map(row)}${app}</ul>`);
}

function methodHTML(s: SceneCard): Part {
  if (!s.pick || s.made) return false;
  // A missing record counts as no runs and gives the words for a first time. The other sentence
  // must keep its wording in step with its pattern in en.ts, or its English is lost.
  const { n = 0, ok = 0 } = scnPbStat(s) ?? {};
  return html`<p class="scn-method">${n > 0 ? `照以前办成的做法办 · ${n} 次成了 ${ok} 次` : "第一次办，要发出去或花钱的地方先问你"}</p>`;
}

function runsHTML({ check, showRuns }: SceneDialogState): Part {
  // The reason comes first; the title stands in for it only when the run succeeded.
  const row = ({ started, status, reason, title }: SceneCheck["runs"][number]) =>
    html`<li><time>${fmtDayHM(started)}</time><b class="${status}">${SCN_RUN_LABEL[status] ?? status}</b><span data-no-i18n>${reason || (status === "ok" && title)}</span></li>`;
  return (
    showRuns &&
    !!check?.runs.length &&
    part("运行记录", html`<ul class="scn-runs">${check.runs.map(row)}</ul>`)
  );
}

function dialogHTML(state: SceneDialogState): Markup {
  const { s, check, showRuns } = state;
  const own = !!s.pick && html`data-no-i18n`;
  const next = nextOf(state);
  const allowed = scnAuthItems(state).map(
    ({ label, note, own }) =>
      html`<li>${icon("shield")}<span ${own && "data-no-i18n"}>${label}${!!note && html`<small>${note}</small>`}</span></li>`,
  );
  // An item that passed shows its label, one that failed shows what to do about it.
  const found = check?.preflight.map(
    ({ ok, label, fix }) =>
      html`<li class="${!ok && "err"}">${icon(ok ? "check" : "x")}<span data-no-i18n>${ok ? label : fix}</span></li>`,
  );
  // It is placed inside the section of permissions, so it appears only where there are some to
  // agree to.
  const consent = !!next.starts && html`<p class="scn-consent">点「马上开始」即表示同意以上授权</p>`;
  // What has come or gone by itself. What they have ticked, its owner knows.
  const news = JSON.stringify([check?.auth, [...ticked(s)]]);
  const marks = html`${!next.act && "disabled"} ${next.starts && html`data-for-good="${news}"`}`;
  return html`<div><header><h2 ${own}>${s.t}</h2>${!isMobileMode() && cross(on.scnClose())}</header>
    <div class="scn-dlg-body">${!!s.why && html`<p ${own}>${s.why}</p>`}${usesHTML(state, own)}
    ${allowed.length > 0 && part("需要你授权", html`<ul class="scn-list">${allowed}</ul>${consent}`)}
    ${!!found?.length && part("开始前检查", html`<ul class="scn-list">${found}</ul>`)}
    ${part("怎么办", html`<p ${own}>${s.how}</p>${methodHTML(s)}`)}${runsHTML(state)}${!!next.why && html`<p class="err" role="alert">载入失败: <span>${next.why}</span></p>`}</div>
    <footer>${s.pick && !s.pinned && btn("不感兴趣", on.scnNotForMe(s.id), "quiet")}${
      !!check?.runs.length &&
      btn(showRuns ? "收起记录" : `运行记录 ${check.runs.length}`, on.scnRunsToggle(), "quiet")
    }<i></i>${btn("取消", on.scnClose())}${btn(next.word, next.act ?? html``, next.plain ? "plain" : "main", undefined, marks)}</footer></div>`;
}

/** Changes what the open dialog knows and draws it again. */
function change(alter: (state: SceneDialogState) => void): void {
  // Does nothing once the dialog has closed. `alter` changes the state in place, and its result is
  // ignored.
  if (!_scnOpen) return;
  alter(_scnOpen);
  scnRenderDlg();
}

/**
 * `delete` returns true if the position was there, so `add` runs only when it wasn't: from {1, 3},
 * pressing 1 gives {3}, and pressing it again puts it back.
 */
const scnToggle = (i: number): void => change(({ sel }) => void (sel.delete(i) || sel.add(i)));
const scnMkAppToggle = (): void => change((state) => void (state.mkApp = !state.mkApp));
const scnRunsToggle = (): void => change((state) => void (state.showRuns = !state.showRuns));

function scnNotForMe(id: string): Promise<void> {
  scnClose();
  return scnDismiss(id);
}

function scnConnect(kind: string): void {
  scnClose();
  const { source } = SCENE_KINDS[kind]!;
  // The phone layout has its own address: without a source it is "#/mcollectors/connectors",
  // elsewhere "#/collectors/connectors".
  mGo(`#/${isMobileMode() ? "m" : ""}collectors/connectors${source ? `?source=${source}` : ""}`);
}

function scnGoChat(): void {
  scnClose();
  goToChat();
}

function scnOpenApp(name: string): void {
  scnClose();
  // The name is encoded, since a slash or question mark in it would otherwise change the route.
  mGo(`#/appui/${encodeURIComponent(name)}`);
}

/** What was chosen stays until the daemon has begun. */
async function scnStart(id: string): Promise<void> {
  const state = _scnOpen;
  // Ignores a press that belongs to another card, and a second press while the first is still
  // under way.
  if (state?.s.id !== id || state.starting) return;
  const { s, sel, fromEmpty, mkApp, check } = state;
  // A common scene is handed over with the ticked positions, and the dialog closes at once instead
  // of waiting for a result.
  if (!s.pick) {
    scnClose();
    return startTemplate(s, sel, fromEmpty);
  }
  // The daemon is told what to leave out. With optional uses at 1 and 2, and 1 ticked, this is
  // [2]. It is worked out before the wait, so later ticks don't change it.
  const off = s.uses.flatMap((_, i) => (isOptional(s, i) && !sel.has(i) ? [i] : []));
  // Set and drawn before the request, so the button is already disabled while it runs.
  state.starting = true;
  scnRenderDlg();
  if (!(await scnRunStart(s, off, mkApp, check))) {
    // Released before `learn` draws again, or the start button would stay disabled.
    state.starting = false;
    // It may have been started or put away elsewhere. If not, the dialog shows again what stands in its way.
    await scnRefetchNow();
    // The card has left the pool, so there is nothing to try again; the dialog closes if it is
    // still this one.
    if (!scnFind(id) && _scnOpen === state) return scnClose();
    return learn(state);
  }
  // If the owner started from the empty conversation and it is still the open one, they are
  // already where the progress shows. From the scenes page the question isn't asked.
  const isShown = fromEmpty && (await isCurrentOpen());
  // Whoever has closed it meanwhile does something else by now.
  if (_scnOpen !== state || !state.host.isConnected) return toast("已经在办了，进度在聊天里");
  scnClose();
  if (!isShown) goToChat();
}

/** From the quote of a started scene; one that ran once may have left the pool. */
async function scnGoCard(id: string): Promise<void> {
  // Taken before the wait, so no dialog opens over another page the owner has gone to meanwhile.
  const alive = viewGuard();
  // With a pool in memory nothing is read. Otherwise `deed` is given the words for a failure, and
  // an unsuccessful read ends here.
  if (!scenes._scn && !(await deed("场景没读到", scnFetch))) return;
  if (!alive()) return;
  if (scnFind(id)) scnOpen(id);
  else mGo("#/scenes");
}

/**
 * `scnOpen` must stay in this list under this name, since the cards of catalogue.ts call it by
 * that string.
 */
const on = expose({
  scnOpen,
  scnClose,
  scnToggle,
  scnMkAppToggle,
  scnRunsToggle,
  scnNotForMe,
  scnConnect,
  scnGoChat,
  scnOpenApp,
  scnStart,
  scnLearnAgain,
  scnGoCard,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
