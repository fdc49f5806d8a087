// One matter in full: what is decided at its head, why it exists, how one tells that it is done, what is being done now, its
// history with the open questions on top, and its files.

import { callUp, type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../core/drawing/keyed";
import { html, type Markup, type Part } from "../core/markup";
import { iconBtn } from "../core/page-parts/buttons";
import { tabBar } from "../core/page-parts/pages";
import { fmtSize } from "../core/words/format";
import { t } from "../core/words/labels";
import { fileLink } from "../files/links";
import { fileDownload, fileNameHTML, fileTypeIcon } from "../files/names";
import { acceptanceOf } from "./acceptance";
import { on as act, actionRows, candidateButtons, confirmButtons } from "./actions";
import { askRow, doneRow, missedRow } from "./ask-card";
import { _ab, decidedIn, matterOfAsk } from "./asks";
import { birthHTML } from "./birth";
import { failedHTML } from "./failed";
import { drawQuiet, inboxCount, stepRows, wovenRows } from "./history";
import { liveRow, showLive } from "./live";
import { mtpAgo, mtpPill, mtpPillHTML } from "./pills";
import type { Matter, MatterFiles } from "./records";
import { addressOf, isCandidate, isUndecided, matters, redrawMatters } from "./state";

const skeleton = (phone: boolean, id: string): Markup =>
  phone
    ? html`<article class="matter" data-matter="${id}"><header></header><div class="matter-card"></div><div class="matter-now"></div><div class="matter-pane"></div></article>`
    : html`<article class="matter" data-matter="${id}"><header></header><div class="matter-columns"><div class="matter-main"></div><aside><section class="section scripts" id="mtw-sec" hidden></section><div class="matter-files"></div></aside></div></article>`;

/** Draws the open matter into `host`. What looks as before stays, with whatever the owner is doing in it. */
export function drawDetail(host: HTMLElement, phone: boolean): void {
  const m = matters.cur;
  drawRows(host, m ? [{ key: m.id, made: "", markup: () => skeleton(phone, m.id) }] : []);
  if (!m) return;
  goOnNearby(host);
  const part = (name: string) => host.querySelector(`.matter > ${name}`)!;
  drawRows(part("header"), headRows(m, phone), keepFocus);
  if (phone) {
    drawRows(part(".matter-card"), [...reasonRows(m), ...goalRows(m, true)], keepFocus);
    drawRows(part(".matter-now"), liveRow());
    drawRows(part(".matter-pane"), phonePane(m), keepFocus);
    drawQuiet(host);
  } else {
    const rows = [...reasonRows(m), ...goalRows(m, false), ...liveRow(), ...desktopHistory(m)];
    drawRows(host.querySelector(".matter-main")!, rows, keepFocus);
    drawRows(host.querySelector(".matter-files")!, [{ key: "files", markup: sideFiles() }]);
  }
  showLive(host);
}

/** Where the owner goes on, should what has the focus be gone. */
let near = "";

/** What is pressed by keyboard may be gone afterwards, as an answered question is. */
function goOnNearby(host: HTMLElement): void {
  const focused = document.activeElement;
  if (host.contains(focused)) near = focused?.closest(".matter-main") ? ".matter-heading" : "h1";
  else if (focused !== document.body) near = "";
  if (!near) return;
  // After the rows that keep the focus. A browser takes it from what is inert only with the next frame.
  setTimeout(() => {
    if (document.activeElement === document.body || document.activeElement?.closest("[inert]"))
      host.querySelector<HTMLElement>(near)?.focus({ preventScroll: true });
  });
}

export const menuButton = (): Markup =>
  iconBtn("more", "更多", act.matterMenu(theElement), html`aria-haspopup="true"`);

function headRows(m: Matter, phone: boolean): Row[] {
  const { id, title, system, updated_at, parent_id, parent_title } = m;
  const pill = mtpPill(m);
  const top = html`<div class="matter-top">${mtpPillHTML(pill)}<time>${mtpAgo(updated_at)}</time>${!phone && menuButton()}</div>`;
  const from =
    !!parent_id &&
    html`<p class="matter-soft">来自：<a data-no-i18n href="${addressOf(parent_id)}" onclick="${act.matterFocusParent(parent_id)}">${parent_title || parent_id}</a></p>`;
  const name = html`<h1 tabindex="-1"><span data-no-i18n>${title}</span>${system && html` <small>系统</small>`}</h1>`;
  return [
    { key: "name", markup: html`<div>${top}${name}${from}</div>` },
    {
      key: `decide ${id}`,
      markup: html`<div class="matter-decide">${decisionHTML(m, pill.sub, phone)}</div>`,
    },
    ...actionRows(id, "head"),
  ];
}

/** What the whole matter waits for, or how it stands. */
function decisionHTML(m: Matter, sub: string, phone: boolean): Part {
  const { can_confirm, can_reject, group, question_id } = m;
  const says = !!sub && html`<p data-no-i18n>${sub}</p>`;
  if (isUndecided(m)) return [says, candidateButtons(m)];
  if (can_confirm || (can_reject && phone))
    return [can_confirm && says, confirmButtons(m, false, can_confirm)];
  return group !== "you" && !question_id && says;
}

function reasonRows(m: Matter): Row[] {
  const reason = birthHTML(m);
  return reason ? [{ key: "birth", markup: reason }] : [];
}

function goalRows(m: Matter, phone: boolean): Row[] {
  const { id, goal, can_change } = m;
  const editor = actionRows(id, "conditions");
  const { head, body, any } = acceptanceOf(m, editor.length > 0);
  const says = !!goal && html`<p class="matter-goal" data-no-i18n>${goal}</p>`;
  const section = (key: string, name: string, beside: Part, content: Part): Row => ({
    key,
    markup: html`<section class="section"><header><h2>${name}</h2>${beside}</header>${content}</section>`,
  });
  if (!phone)
    return goal || any || can_change ? [section("goal", "目标", head, html`${says}${body}`), ...editor] : [];
  return [
    ...(goal ? [section("goal", "目标", false, says)] : []),
    ...(any || can_change ? [section("acceptance", "验收", head, body), ...editor] : []),
  ];
}

/**
 * The open questions, and those whose answer is news or may become a rule. Until their cards have come, and without one, the
 * question stands in words; the page asks for them again by itself.
 */
function askRows(m: Matter): Row[] {
  const { value: asks = [] } = matters.asks;
  const missed = [..._ab.missed.values()].filter((ask) => matterOfAsk(ask) === m.id);
  const open = asks
    .flatMap(({ id }) => _ab.open.get(id) ?? [])
    .sort((a, b) => Date.parse(b.at) - Date.parse(a.at));
  const cards = [
    ...decidedIn(m.id).map((outcome) => ({ id: outcome.a.id, row: doneRow(outcome) })),
    ...missed.map((ask) => ({ id: ask.id, row: missedRow(ask) })),
    ...open.map((ask) => ({ id: ask.id, row: askRow(ask) })),
  ];
  // Nothing moves away under a finger: what comes stands below, until the matter is opened again.
  const { askPlaces } = matters;
  const placeOf = ({ id }: { readonly id: string }) =>
    askPlaces.includes(id) ? askPlaces.indexOf(id) : askPlaces.length;
  cards.sort((a, b) => placeOf(a) - placeOf(b));
  matters.askPlaces = cards.map(({ id }) => id);
  return cards.length > 0 ? cards.map(({ row }) => row) : plainAsk(m);
}

function plainAsk(m: Matter): Row[] {
  const { can_confirm, question_id, group, ask, line, kids = [] } = m;
  if (can_confirm || isCandidate(m) || (!question_id && group !== "you") || _ab.done.has(question_id))
    return [];
  const text = ask || mtpPill(m).sub || line;
  if (!text) return [];
  const part = question_id ? undefined : kids.find((kid) => kid.group === "you");
  const says = part ? html`<a href="${addressOf(part.id)}">${text}</a>` : text;
  const markup = html`<div class="matter-step waits"><i>${icon("ask")}</i><div data-no-i18n>${says}</div><time>等你</time></div>`;
  return [{ key: "asks", markup }];
}

function desktopHistory(m: Matter): Row[] {
  const now = askRows(m);
  const steps = stepRows(m);
  if (now.length + steps.length === 0) return [];
  return [
    { key: "history", markup: html`<h2 class="matter-heading" tabindex="-1">经过</h2>` },
    ...(now.length > 0 ? [{ key: "now", markup: html`<h3 class="matter-day">现在</h3>` }, ...now] : []),
    ...steps,
  ];
}

function mtpTab(chosen: string): void {
  matters.tab = chosen;
  redrawMatters();
}

function phonePane(m: Matter): Row[] {
  const { tab } = matters;
  const count = matters.files.value?.groups.reduce((sum, { files }) => sum + files.length, 0);
  const tabs = [
    { id: "history", label: "经过" },
    { id: "files", label: t("files"), count: count || undefined },
  ];
  const bar = { key: "tabs", markup: tabBar("事项", tab, tabs, on.mtpTab) };
  if (tab === "files") return [bar, { key: "files", markup: filesOr(NO_FILES, true) }];
  const rows = [...askRows(m), ...wovenRows(m)];
  const received = inboxCount(m);
  return [
    bar,
    ...(received ? [{ key: "received", markup: html`<p class="matter-soft">${received}</p>` }] : []),
    ...(rows.length > 0 ? rows : [{ key: "none", markup: html`<div class="empty">还没有经过</div>` }]),
  ];
}

export const NO_FILES = html`<div class="empty">没有文件</div>`;

const sideFiles = (): Markup =>
  html`<section class="section"><header><h2>${t("files")}</h2></header>${filesOr(html`<p class="matter-soft">无</p>`)}</section>`;

/** The files of the open matter, or what there is to say in their place. */
function filesOr(none: Markup, large = false): Markup {
  const { value, failure } = matters.files;
  if (value) return filesHTML(value, large) ?? none;
  if (failure === undefined) return html`<p class="matter-soft">载入中…</p>`;
  return failedHTML(failure, callUp("matterReload"));
}

/** The files in their groups; null when there is none. */
export function filesHTML(files: MatterFiles, large = false): Markup | null {
  const groups = files.groups.filter((group) => group.files.length > 0);
  if (groups.length === 0) return null;
  return html`<div class="matter-file-groups ${large && "large"}">${groups.map(
    ({ label, files }) =>
      html`<h3>${label}</h3>${files.map(
        ({ name, url, size }) =>
          html`<div class="matter-file">${fileTypeIcon(name)}${fileLink(url, name, fileNameHTML(name))}<small>${fmtSize(size)}</small>${iconBtn("download", "下载", on.matterFileDl(url, name))}</div>`,
      )}`,
  )}</div>`;
}

const on = expose({ mtpTab, matterFileDl: fileDownload });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
