// The wiki as a tree on the desktop: the dimensions of the owner, below them their documents, each with how far it has
// come.

import { type Exposed, expose, theEvent } from "../core/by-name";
import { t } from "../core/labels";
import { html, type Markup, nothing } from "../core/markup";
import { type SchemaNode, schemaChildrenOf, schemaDimensionsUnder, schemaNode } from "../core/schema";
import { on as links } from "./markdown";
import { on as card } from "./node-card";
import { wpDeskHTML, wpPinBtn } from "./pins";
import type { WikiFile } from "./records";
import { baseName, filesByNode, levelOf, wiki, wikiAddress, wpStem } from "./state";

type Scores = Readonly<Record<string, number>>;

/** The whole column. */
export function treeHTML(scores: Scores): Markup {
  const files = filesByNode();
  const half = (group: string, title: string) => {
    const dimensions = schemaDimensionsUnder(group);
    return html`<h2 class="wk-half">${t(title)} <span>${t(`${dimensions.length} 维`)}</span></h2>${dimensions.map((node) => subtree(node, 0, files, scores))}`;
  };
  return html`<div id="wkp-box">${wpDeskHTML()}</div>${half("internal", "内在")}${half("external", "外在")}`;
}

/** The first document that the tree shows, also inside closed nodes. */
export function firstFile(): WikiFile | undefined {
  const files = filesByNode();
  const within = (node: SchemaNode): WikiFile | undefined => {
    const children = schemaChildrenOf(node.id);
    if (children.length === 0) return files.get(node.id)?.[0];
    for (const child of children) {
      const found = within(child);
      if (found) return found;
    }
    return undefined;
  };
  for (const node of ["internal", "external"].flatMap(schemaDimensionsUnder)) {
    const found = within(node);
    if (found) return found;
  }
  return undefined;
}

const LOCK = (title: string) => html`<span class="wk-lock" title="${t(title)}">🔒</span>`;
const levelHTML = (name: string) => {
  const { name: title, sign, key } = levelOf(name);
  return html`<span class="wk-level lv-${key}" title="${t(title)}">${sign}</span>`;
};
const indent = (depth: number) => html`style="--depth:${depth}"`;

function nodeEnd({ id }: SchemaNode): Markup {
  return html`${wiki.node_visible[id] === false && LOCK("节点已设为不可见")}<button type="button" class="wk-info" title="${t("看节点 schema")}" onclick="${card.showNodeSchema(id)}">ⓘ</button>`;
}

function subtree(node: SchemaNode, depth: number, files: Map<string, WikiFile[]>, scores: Scores): Markup {
  const { id, name, type, multiplicity, scoring } = node;
  const children = schemaChildrenOf(id);
  const own = files.get(id) ?? [];
  const many = multiplicity === "many";
  if (children.length === 0 && !many && own.length === 1 && scoring?.method === "none") {
    return fileRow(own[0]!, depth);
  }
  if (children.length === 0 && !many && own.length === 0) {
    return html`<div class="wk-row none" ${indent(depth)}>${levelHTML("空")}<span class="wk-name">· <span data-no-i18n>${name}</span></span>${nodeEnd(node)}</div>`;
  }
  const score = Object.hasOwn(scores, id) ? scores[id]! : undefined;
  const low = children.length > 0 && /^(group|dimension)$/.test(type) && score !== undefined && score < 40;
  const below =
    children.length > 0
      ? children.map((child) => subtree(child, depth + 1, files, scores))
      : own.length > 0
        ? own.map((file) => fileRow(file, depth + 1))
        : html`<div class="wk-row none" ${indent(depth + 1)}>${t("(空)")}</div>`;
  const did = `n-${id}`;
  return html`<div class="wk-row node ${low && "low"}" ${indent(depth)}><button type="button" class="wk-name" aria-expanded="false" id="arr-files-${did}" onclick="${on.toggleDim(did)}"><i>▸</i><span data-no-i18n>${name}</span>${children.length === 0 && html` <small>${own.length}</small>`}</button>${nodeEnd(
    node,
  )}${wpPinBtn("node", id, name)}${!!score && html`<b class="wk-score">${score}%</b>`}</div><div id="files-${did}" hidden>${below}</div>`;
}

function fileRow({ path, maturity, visible, revisions }: WikiFile, depth: number): Markup {
  const name = baseName(path);
  return html`<div class="wk-row file" ${indent(depth)} data-path="${path}" data-name="${name}">${levelHTML(maturity)}<a class="wk-name cut" href="${wikiAddress(path)}" title="${name}" onclick="return ${links.wikiFollow(path, theEvent)}">${name}</a>${
    !visible && LOCK("已设为不可见")
  }${revisions > 0 ? html`<small title="${t(`${revisions} 次更新`)}">${revisions}</small>` : nothing}${wpPinBtn("file", path, wpStem(path))}</div>`;
}

/** Opens or closes a node; `did` is "n-" with its id. */
export function toggleDim(did: string, force = false): void {
  const below = document.getElementById(`files-${did}`);
  if (!below) return;
  const open = force || below.hidden;
  below.hidden = !open;
  const row = document.getElementById(`arr-files-${did}`)!;
  row.setAttribute("aria-expanded", String(open));
  row.querySelector("i")!.textContent = open ? "▾" : "▸";
}

/** Opens every node above another one. */
export function openAbove(id: string): void {
  for (let node = schemaNode(id); node; node = schemaNode(node.parent ?? "")) toggleDim(`n-${node.id}`, true);
}

/** Marks the open document and brings its row into view. */
export function markOpen(path: string): void {
  const rows = [...document.querySelectorAll<HTMLElement>(".wk-tree .file")];
  for (const row of rows) row.classList.toggle("on", row.dataset.path === path);
  const row = rows.findLast((one) => one.dataset.path === path);
  if (!row) return;
  for (let box = row.parentElement; box && !box.matches(".wk-tree"); box = box.parentElement)
    if (box.id.startsWith("files-")) toggleDim(box.id.slice("files-".length), true);
  const tree = row.closest(".wk-tree")!;
  const { top, height } = row.getBoundingClientRect();
  const area = tree.getBoundingClientRect();
  if (top < area.top || top + height > area.bottom)
    tree.scrollTop += top + height / 2 - (area.top + area.height / 2);
}

export const on = expose({ toggleDim });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
