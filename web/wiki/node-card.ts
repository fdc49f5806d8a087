// What the Vozud collects for a node of the wiki, and how it writes it. The owner changes the texts here, hides a node, and
// adds children where there may be any; the daemon holds the schema and applies it the next time it tidies up.

import { btn } from "../core/buttons";
import { type Exposed, expose } from "../core/by-name";
import { ApiError, api } from "../core/daemon";
import { uiConfirm } from "../core/dialogs";
import { messageOf, toast } from "../core/feedback";
import { t } from "../core/labels";
import { draw, html, type Markup, type Part } from "../core/markup";
import {
  forgetSchema,
  loadSchema,
  MATURITY,
  type SchemaNode,
  schemaChildrenOf,
  schemaNode,
} from "../core/schema";
import { browser, LEVELS } from "./state";

/** Only these may have children of the owner's own. */
const PARENTS = ["trajectory", "network"];

const paneOf = () => document.getElementById("wk-doc");

function card(type: string, title: Part, buttons: Markup, rows: Part): void {
  const pane = paneOf();
  if (!pane) return;
  for (const row of document.querySelectorAll(".wk-tree .file.on")) row.classList.remove("on");
  draw(
    pane,
    html`<header class="wk-doch"><div><span class="chip plain">${type}</span>${title}</div><div class="btns">${buttons}</div></header><div class="wk-card">${rows}</div>`,
  );
  pane.scrollTop = 0;
}

const row = (label: string, value: Part): Markup =>
  html`<div class="wk-line"><span>${label}</span><div>${value}</div></div>`;
const code = (text: string | undefined) => html`<code>${text || "-"}</code>`;
const link = (id: string) =>
  html`<button type="button" class="link-btn" onclick="${on.showNodeSchema(id)}">${id}</button>`;

function showNodeSchema(id: string): void {
  const node = schemaNode(id);
  if (!node) return;
  const {
    name,
    type,
    desc,
    parent = "",
    maturity,
    write,
    scoring,
    multiplicity,
    content_hint,
    format_hint,
  } = node;
  const visible = node.visible !== false;
  const buttons = html`${btn(t("✎ 编辑"), on.enterSchemaEdit(id))}${btn(t(visible ? "🙈 设为不可见" : "👁 设为可见"), on.toggleNodeVisible(id, !visible))}${
    PARENTS.includes(id) && btn(t("+ 添加子节点"), on.openAddChild(id))
  }${PARENTS.includes(parent) && btn(t("🗑 删除"), on.confirmSchemaDelete(id), "danger")}`;
  const levels =
    maturity &&
    LEVELS.filter(({ key }) => maturity[key] || !/^(hint|solid)$/.test(key)).map(
      ({ name, sign, key }) => html`<p>${sign} <b>${t(name)}</b> · ${maturity[key]}</p>`,
    );
  const children = schemaChildrenOf(id).flatMap((child, i) => [i > 0 && " · ", link(child.id)]);
  card(
    type,
    html`<h1 data-no-i18n>${name}</h1><code>${id}</code>`,
    buttons,
    html`${!!desc && html`<p>${desc}</p>`}${row("write", html`storage: ${code(write?.storage)}${!!write?.path && html`, path: ${code(write.path)}`}`)}${row("scoring", html`method: ${code(scoring?.method)}`)}${
      !!multiplicity && row("multiplicity", multiplicity)
    }${!!content_hint && row(t("写什么"), content_hint)}${!!format_hint && row(t("怎么写"), format_hint)}${!!levels && row(t("成熟度判定"), levels)}${!!parent && row(t("父节点"), link(parent))}${children.length > 0 && row(t("子节点"), children)}`,
  );
}

interface Field {
  readonly id: string;
  readonly label: string;
  readonly lines?: number;
  readonly hint?: string;
  readonly value?: string;
}

function fieldHTML({ id, label, lines = 1, hint = "", value = "" }: Field): Markup {
  const more = html`id="wks-${id}" aria-label="${t(label)}" placeholder="${t(hint)}"`;
  return lines > 0
    ? html`<textarea class="inp" rows="${lines}" ${more}>${value}</textarea>`
    : html`<input class="inp" ${more} value="${value}" autocomplete="off">`;
}

const line = (field: Field, label: Part = t(field.label)): Markup =>
  html`<div class="wk-line"><span>${label}</span><div>${fieldHTML(field)}</div></div>`;

const HINTS = {
  edit: { empty: "", hint: "什么算苗头(可空)", basic: "", solid: "什么算扎实(可空)", mature: "" },
  add: {
    empty: "什么算空",
    hint: "什么算苗头(可空)",
    basic: "什么算初步",
    solid: "什么算扎实(可空)",
    mature: "什么算成熟",
  },
};

const levelFields = (form: keyof typeof HINTS, maturity: Partial<typeof MATURITY> = {}): Markup =>
  row(
    t("成熟度判定"),
    LEVELS.map(
      ({ name, sign, key }) =>
        html`<div class="wk-level-field"><span>${sign} ${t(name)}</span>${fieldHTML({
          id: key,
          label: name,
          lines: key === "mature" ? 2 : 1,
          hint: HINTS[form][key],
          value: maturity[key],
        })}</div>`,
    ),
  );

function enterSchemaEdit(id: string): void {
  const node = schemaNode(id);
  if (!node) return;
  // Another device may have written since: the form begins with what holds now.
  forgetSchema();
  loadSchema().then(() => editForm(schemaNode(id) ?? node));
}

function editForm(node: SchemaNode): void {
  const { id, type, name, desc, content_hint, format_hint, maturity, write, scoring, multiplicity } = node;
  const title = html`${fieldHTML({ id: "name", label: "节点中文名", lines: 0, hint: "节点中文名", value: name })}<code>${id}</code>`;
  const buttons = html`${btn(t("✓ 保存"), on.saveSchemaEdit(id), "main")}${btn(t("✗ 取消"), on.showNodeSchema(id))}`;
  const hint = "格式 / 段落结构 / 行文风格(可空,空则 LLM 自由发挥)";
  card(
    type,
    title,
    buttons,
    html`${line({ id: "desc", label: "描述", lines: 2, hint: "一句话描述", value: desc })}${line({ id: "content_hint", label: "写什么", lines: 3, hint: "LLM 写这个节点要采什么信息", value: content_hint })}${line(
      { id: "format_hint", label: "怎么写", lines: 3, hint, value: format_hint },
    )}${levelFields("edit", maturity)}${row(
      t("只读"),
      html`<p>write: storage ${code(write?.storage)}${!!write?.path && html`, path ${code(write.path)}`}</p><p>scoring: method ${code(scoring?.method)}${!!multiplicity && html`, multiplicity ${code(multiplicity)}`}</p>`,
    )}`,
  );
}

const typed = (id: string): string =>
  (document.getElementById(`wks-${id}`) as HTMLInputElement | HTMLTextAreaElement | null)?.value ?? "";

const typedLevels = () => Object.fromEntries(Object.keys(MATURITY).map((key) => [key, typed(key)]));

/** The schema's own requests go out also while the panel believes the computer offline. */
async function send(path: string, method: string, body?: object): Promise<void> {
  const answer = await fetch(path, {
    method,
    ...(body && { headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) }),
  });
  if (answer.ok) return;
  const said = await answer.json().catch(() => null);
  throw new ApiError(said?.error || answer.statusText);
}

/** Makes a change, then shows the wiki as it is now with a node's card in the reading pane. */
async function change(
  work: () => Promise<unknown>,
  failed: string,
  done: string,
  show: string,
): Promise<void> {
  try {
    await work();
  } catch (failure) {
    toast(t(failed, { message: messageOf(failure) }), "error");
    return;
  }
  forgetSchema();
  await loadSchema();
  toast(done, "success");
  await browser.redraw();
  showNodeSchema(show);
}

const nodePath = (id: string) => `/api/schema/node/${encodeURIComponent(id)}`;

function saveSchemaEdit(id: string): Promise<void> {
  const patch = {
    name: typed("name"),
    desc: typed("desc"),
    content_hint: typed("content_hint"),
    format_hint: typed("format_hint"),
    maturity: typedLevels(),
  };
  const save = () => send(nodePath(id), "PATCH", patch);
  return change(save, "保存失败:{message}", t("已保存,下次 organize 用新规则"), id);
}

function openAddChild(parent: string): void {
  const must = (label: string) => html`${t(label)} <span class="err">*</span>`;
  const buttons = html`${btn(t("✓ 添加"), on.saveSchemaAdd(parent), "main")}${btn(t("✗ 取消"), on.showNodeSchema(parent))}`;
  card(
    "item",
    html`<h1>${t("在 {parent} 下添加子节点", { parent })}</h1>`,
    buttons,
    html`${line({ id: "id", label: "id", lines: 0, hint: "英文小写 + 数字 + 短横,如 friend" }, must("id"))}${line({ id: "name", label: "中文名", lines: 0, hint: "如 朋友" }, must("中文名"))}${line(
      { id: "desc", label: "描述", lines: 0, hint: "一句话描述这个节点" },
    )}${line({ id: "content_hint", label: "写什么", lines: 2, hint: "LLM 写这个节点要采什么信息" })}${line({ id: "format_hint", label: "怎么写", lines: 2, hint: "格式 / 段落结构 / 行文风格(可空)" })}${row(
      t("多实例"),
      html`<label><input type="checkbox" id="wks-many"> ${t("可有多个(如 工作经历 / 子女)")}</label>`,
    )}${levelFields("add")}`,
  );
}

async function saveSchemaAdd(parent: string): Promise<void> {
  const id = typed("id").trim();
  const name = typed("name").trim();
  if (!id || !name) return toast(t("id 和中文名必填"), "error");
  const many = (document.getElementById("wks-many") as HTMLInputElement).checked;
  const node = {
    id,
    name,
    desc: typed("desc"),
    content_hint: typed("content_hint"),
    format_hint: typed("format_hint"),
    multiplicity: many ? "many" : "",
    maturity: typedLevels(),
  };
  const add = () => send("/api/schema/node", "POST", { parent, node });
  await change(add, "添加失败:{message}", t("已添加 {id}", { id }), id);
}

async function confirmSchemaDelete(id: string): Promise<void> {
  const node = schemaNode(id);
  if (!node) return;
  const agreed = await uiConfirm({
    title: "删除节点",
    body: html`<p>${t("确定删除节点「{name}」(id: {id})?", { name: node.name, id })}</p><br><p>${t("如果有 wiki 文件 frontmatter.id={id},删除后这些文件会成为孤儿(scoring 自动跳过),但不会被删除。", { id })}</p>`,
    danger: true,
  });
  if (!agreed) return;
  const remove = () => send(nodePath(id), "DELETE");
  await change(remove, "删除失败:{message}", t("已删除 {name}", { name: id }), node.parent ?? "");
}

function toggleNodeVisible(id: string, visible: boolean): Promise<void> {
  const set = () => api(`${nodePath(id)}/visibility`, "POST", { visible });
  return change(set, "操作失败: {message}", t(visible ? "节点已设为可见" : "节点已设为不可见"), id);
}

export const on = expose({
  showNodeSchema,
  enterSchemaEdit,
  saveSchemaEdit,
  openAddChild,
  saveSchemaAdd,
  confirmSchemaDelete,
  toggleNodeVisible,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
