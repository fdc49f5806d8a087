// The wiki as a tree on the desktop: the dimensions of the owner, below them their documents, each with how far it has
// come.

import { callUp, type Exposed, expose, theEvent } from "../core/by-name";
import { drawLong } from "../core/drawing/long-list";
import { drawChanged, html, type Markup, nothing } from "../core/markup";
import { deed } from "../core/requests/deed";
import {
  type SchemaNode,
  schemaChildrenOf,
  schemaDimensionsUnder,
  schemaNode,
} from "../core/requests/schema";
import { leadsTo } from "../core/scrolling/left-off";
import { messageOf } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { distillHTML } from "./distillation";
import { on as links } from "./markdown";
import { wpLoad, wpPinBtn, wpRefresh } from "./pins";
import { readScores, readWiki } from "./read";
import type { WikiFile } from "./records";
import { baseName, fileAt, filesByNode, levelOf, wiki, wikiAddress, wpStem } from "./state";

export const columnOf = () => document.querySelector<HTMLElement>(".wk-tree");

/** The documents below each node, as they are drawn. */
let files = new Map<string, WikiFile[]>();

/** Draws the tree. Nodes that stood open still do. */
function drawTree(): void {
  const column = columnOf();
  if (!column) return;
  const open = [...column.querySelectorAll(".wk-below:not([hidden])")].map(({ id }) => id);
  files = filesByNode();
  const half = (group: string, title: string) => {
    const dimensions = schemaDimensionsUnder(group);
    return html`<h2 class="wk-half">${t(`${title} · ${dimensions.length} 维`)}</h2>${dimensions.map((node) => subtree(node, 0))}`;
  };
  const markup = html`<div id="wkp-box"></div>${half("internal", "内 在")}${half("external", "外 在")}`;
  if (drawChanged(column, markup)) for (const id of open) toggleDim(id.slice("files-".length), true);
  for (const host of column.querySelectorAll<HTMLElement>("[data-node]")) fill(host);
  wpRefresh();
  showScores();
  drawn();
}

let drawn = (): void => {};
/** For what stands beside the tree and is made of it, too. */
export const onTree = (run: () => void): void => {
  drawn = run;
};

/** Writes the scores into the tree, and what they come to above it. */
function showScores(): void {
  const head = document.getElementById("wkd-distill");
  const { scores } = wiki;
  if (!head || !scores) return;
  drawChanged(head, distillHTML(scores));
  for (const cell of columnOf()!.querySelectorAll<HTMLElement>("[data-score]")) {
    const id = cell.dataset.score!;
    const score = Object.hasOwn(scores.dimensions, id) ? scores.dimensions[id] : undefined;
    const text = score ? `${score}%` : "";
    if (cell.textContent !== text) cell.textContent = text;
    // A node that was just deleted stands there until the tree is read as well.
    const { type = "" } = schemaNode(id) ?? {};
    const isWhole = /^(group|dimension)$/.test(type) && schemaChildrenOf(id).length > 0;
    cell.closest(".wk-row")!.classList.toggle("low", isWhole && score !== undefined && score < 40);
  }
}

async function wikiScores(): Promise<void> {
  try {
    await readScores();
  } catch (failure) {
    const head = document.getElementById("wkd-distill");
    if (head && !wiki.scores)
      drawChanged(
        head,
        html`<p><span>蒸馏度</span> <span class="err" title="${messageOf(failure)}">载入失败</span> <button type="button" class="link-btn" onclick="${on.wikiScores()}">重试</button></p>`,
      );
  }
  showScores();
}

function fill(host: HTMLElement, wanted?: WikiFile): void {
  const { node = "", depth } = host.dataset;
  drawLong(host, files.get(node) ?? [], (file) => fileRow(file, Number(depth)), wanted);
}

/** Reads and draws the tree; fails when it can't be read. What is being read or written beside it stays. */
export async function openTree(): Promise<void> {
  wikiScores();
  wpLoad();
  await readWiki();
  drawTree();
}

/** Brings a tree that is there in line with the daemon. */
export async function refreshWiki(): Promise<void> {
  // What was saved shows also when it can't be read again.
  if (files.size > 0) drawTree();
  await deed("载入失败: {message}", openTree);
}

/** The first document that the tree lists, also inside closed nodes. */
export const firstFile = (): string | undefined =>
  [...document.querySelectorAll<HTMLElement>(".wk-tree .file")].find((row) => !row.closest("#wkp-box"))
    ?.dataset.path;

const lock = (title: string) => html`<span class="wk-lock" title="${t(title)}">🔒</span>`;
const levelHTML = (name: string) => {
  const { name: title, sign, key } = levelOf(name);
  return html`<span class="wk-level lv-${key}" title="${t(title)}">${sign}</span>`;
};
const indent = (depth: number) => html`style="--depth:${depth}"`;

const nodeMarks = ({ id }: SchemaNode): Markup =>
  html`${wiki.node_visible[id] === false && lock("节点已设为不可见")}<button type="button" class="wk-info" title="${t("看节点 schema")}" onclick="${callUp("showNodeSchema", id)}">ⓘ</button>`;

function subtree(node: SchemaNode, depth: number): Markup {
  const { id, name, multiplicity, scoring } = node;
  const children = schemaChildrenOf(id);
  const own = files.get(id) ?? [];
  if (children.length === 0 && multiplicity !== "many") {
    if (own.length === 1 && scoring?.method === "none") return fileRow(own[0]!, depth);
    if (own.length === 0)
      return html`<div class="wk-row none" id="row-n-${id}" ${indent(depth)}>${levelHTML("空")}<span class="wk-name cut">· ${name}</span>${nodeMarks(node)}</div>`;
  }
  const none = html`<div class="wk-row none" ${indent(depth + 1)}>${t("(空)")}</div>`;
  // A node that is given children keeps the documents that it had.
  const documents = own.length > 0 && html`<div data-node="${id}" data-depth="${depth + 1}"></div>`;
  const below = html`${children.map((child) => subtree(child, depth + 1))}${documents || (children.length === 0 && none)}`;
  const did = `n-${id}`;
  return html`<div class="wk-row node" id="row-${did}" ${indent(depth)}><button type="button" class="wk-name" aria-expanded="false" onclick="${on.toggleDim(did)}"><i id="arr-${did}">▸</i><span class="cut">${name}</span>${children.length === 0 && html`<small>${own.length}</small>`}</button>${nodeMarks(
    node,
  )}<span class="wk-end">${wpPinBtn("node", id, name)}<b data-score="${id}"></b></span></div><div class="wk-below" id="files-${did}" hidden>${below}</div>`;
}

function fileRow({ path, maturity, visible, revisions }: WikiFile, depth: number): Markup {
  const name = baseName(path);
  return html`<div class="wk-row file ${path === wiki.opened && "on"}" ${indent(depth)} data-path="${path}" data-name="${name}"><a class="wk-name" href="${wikiAddress(path)}" onclick="return ${links.wikiFollow(path, theEvent)}">${levelHTML(maturity)}<span class="cut" title="${name}">${name}</span>${
    !visible && lock("已设为不可见")
  }${revisions > 0 ? html`<small title="${t(`${revisions} 次更新`)}">${revisions}</small>` : nothing}</a>${wpPinBtn("file", path, wpStem(path))}</div>`;
}

/** Opens or closes a node; `did` is "n-" with its id. */
function toggleDim(did: string, forceOpen = false): void {
  const below = document.getElementById(`files-${did}`);
  if (!below) return;
  const open = forceOpen || below.hidden;
  below.hidden = !open;
  const arrow = document.getElementById(`arr-${did}`)!;
  arrow.textContent = open ? "▾" : "▸";
  arrow.parentElement!.setAttribute("aria-expanded", String(open));
}

/** Marks the document that is open, wherever it is listed, and brings it into view. */
export function markOpen(path: string): void {
  wiki.opened = path;
  const column = columnOf();
  const file = fileAt(path);
  if (file) {
    const host = [...(column?.querySelectorAll<HTMLElement>("[data-node]") ?? [])].find(
      ({ dataset }) => dataset.node === file.id,
    );
    if (host) fill(host, file);
  }
  const rows = [...document.querySelectorAll<HTMLElement>(".wk-tree .file")];
  for (const row of rows) row.classList.toggle("on", row.dataset.path === path);
  const row = rows.findLast(({ dataset }) => dataset.path === path);
  if (row) reveal(row);
}

/** Brings a node into view. */
export function revealNode(id: string): void {
  const row = document.getElementById(`row-n-${id}`);
  if (row) reveal(row);
}

/** Opens whatever a row is in, and scrolls it to the middle. */
function reveal(row: Element): void {
  for (let box = row.parentElement; box; box = box.parentElement)
    if (box.matches(".wk-below")) toggleDim(box.id.slice("files-".length), true);
  leadsTo(row);
  const column = row.closest(".wk-tree")!;
  const middle = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return top + height / 2;
  };
  // Under the mouse it stays: the second click of a double click would hit another row.
  if (!row.matches(":hover")) column.scrollTop += middle(row) - middle(column);
}

export const on = expose({ toggleDim, wikiScores });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
