// What the Vozud collects for a node of the wiki, and how it writes it. The owner changes the texts here, hides a node, and
// adds children where there may be any; the daemon holds the schema and applies it the next time it tidies up.

import { type Exposed, expose } from "../core/by-name";
import { html, type Markup, type Part } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { deed, hasBecome, holds, type Send } from "../core/requests/deed";
import { contentOf } from "../core/requests/fields";
import { type Fields, saveTouched, showStored } from "../core/requests/saving";
import { MATURITY, readSchema, type SchemaNode, schemaChildrenOf, schemaNode } from "../core/requests/schema";
import { forgetWords, isUnsaved } from "../core/requests/unsaved";
import { uiConfirm } from "../core/surfaces/dialogs";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { fillPane, paneOf, takePane } from "./pane";
import { LEVELS, wiki } from "./state";
import { markOpen, refreshWiki, revealNode } from "./tree";

/** Only these may have children of the owner's own. */
const PARENTS = ["trajectory", "network"];

/** Holds until something else fills the pane. */
let isShown = takePane();
/** The node whose card it is; "" for a form. */
let shownNode = "";

/**
 * Claims the pane before filling it, so a read that began for an earlier card finds its own claim
 * void and leaves this one alone. A caller that gives no node, as `formCard` does, sets
 * `shownNode` to "", and `rereadNode` then never replaces the form.
 */
function show(card: Markup, node = ""): void {
  isShown = takePane();
  shownNode = node;
  markOpen("");
  fillPane(card);
}

/** What is typed into a form is there again whenever the form is, whatever was shown in between. */
const cardHTML = (type: string, title: Part, buttons: Markup, rows: Part, form = ""): Markup =>
  html`<div class="wk-card" ${!!form && html`data-about="${form}"`}><header class="wk-doch"><h2><span class="chip plain">${type}</span>${title}</h2><div class="btns">${buttons}</div></header>${rows}</div>`;

/**
 * The focus comes after `show`, because the fields can be found in the document only once the pane
 * is filled. The first one is the name when editing and the id when adding.
 */
function formCard(type: string, title: Part, buttons: Markup, rows: Part, form: string): void {
  show(cardHTML(type, title, buttons, rows, form));
  fieldsOf()[0]?.focus();
}

const row = (label: Part, value: Part): Markup =>
  html`<div class="wk-line"><span>${label}</span><div>${value}</div></div>`;
/**
 * An empty text gets the dash too, not just a missing one.
 */
const code = (text: string | undefined) => html`<code>${text || "-"}</code>`;
const link = (id: string) =>
  html`<button type="button" class="link-btn" onclick="${on.showNodeSchema(id)}">${id}</button>`;

/** Shows what is known of a node, and then how it is by now. */
function showNodeSchema(id: string): void {
  // An id that the schema doesn't know leaves the pane as it stands.
  const node = schemaNode(id);
  if (!node) return;
  show(nodeHTML(node), id);
  // Not awaited: the card shows at once from the schema at hand, and is drawn again when the read
  // is done.
  rereadNode();
}

/** Another device may have changed who sees the node. */
export async function rereadNode(): Promise<void> {
  // Both are copied before the wait, since the next card replaces these variables. Afterwards the
  // copied `isOpen` still answers for the card that asked.
  const [id, isOpen] = [shownNode, isShown];
  if (!id || !isOpen()) return;
  // When the read fails, the node is drawn from what is held already.
  await readSchema().catch(() => {});
  const node = schemaNode(id);
  // Fills the pane directly and not through `show`, so the claim of the card stays the same and
  // whoever holds it, such as a `changed` under way, still finds it open.
  if (node && isOpen()) fillPane(nodeHTML(node));
}

/**
 * Builds the whole card from the node alone. Rows whose value is missing or empty are left out,
 * except write and scoring, which show a dash instead.
 */
function nodeHTML(node: SchemaNode): Markup {
  const {
    id,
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
  // Only an explicit false hides a node. One without the field counts as visible, so its button
  // offers to hide it and passes false to `toggleNodeVisible`.
  const visible = node.visible !== false;
  // Adding is offered on the nodes in `PARENTS` themselves, deleting only on their direct
  // children.
  const buttons = html`${btn(t("✎ 编辑"), on.enterSchemaEdit(id))}${btn(t(visible ? "🙈 设为不可见" : "👁 设为可见"), on.toggleNodeVisible(id, !visible), "plain", undefined, !visible && "data-for-good")}${
    PARENTS.includes(id) && btn(t("+ 添加子节点"), on.openAddChild(id))
  }${PARENTS.includes(parent) && btn(t("🗑 删除"), on.confirmSchemaDelete(id), "danger")}`;
  // The levels hint and solid may be blank and are then skipped; the others keep their line even
  // without a text. A node with no maturity at all loses the whole row.
  const levels =
    maturity &&
    LEVELS.filter(({ key }) => maturity[key] || !/^(hint|solid)$/.test(key)).map(
      ({ name, sign, key }) => html`<p>${sign} <b>${t(name)}</b> · ${maturity[key]}</p>`,
    );
  // Puts the separator before each child but the first: two children a and b give false, a, " · ",
  // b.
  const children = schemaChildrenOf(id).flatMap((child, i) => [i > 0 && " · ", link(child.id)]);
  return cardHTML(
    type,
    html`${name} ${code(id)}`,
    buttons,
    html`${!!desc && html`<p>${desc}</p>`}${row("write", html`storage: ${code(write?.storage)}${!!write?.path && html`, path: ${code(write.path)}`}`)}${row("scoring", html`method: ${code(scoring?.method)}`)}${
      !!multiplicity && row("multiplicity", multiplicity)
    }${!!content_hint && row(t("写什么"), content_hint)}${!!format_hint && row(t("怎么写"), format_hint)}${!!levels && row(t("成熟度判定"), levels)}${!!parent && row(t("父节点"), link(parent))}${children.length > 0 && row(t("子节点"), children)}`,
  );
}

/**
 * Forgets what was typed before showing the card, as filling the pane sets aside what stands in
 * it, and the words would be back the next time the form opens. From the form for adding, `id` is
 * the parent.
 */
function wksCancel(id: string): void {
  forgetWords(paneOf()!);
  showNodeSchema(id);
}

/**
 * One input of a form. Its name serves as the key in `Texts`, as the name of the element and,
 * through `idOf`, as its id, so the three have to agree.
 */
interface Field {
  readonly name: string;
  readonly label: string;
  /** 0 for a field of one line that stays one. */
  readonly lines?: number;
  readonly hint?: string;
}

type Texts = Readonly<Record<string, string>>;

/**
 * For example, desc becomes wks-desc. `FIELDS` and `showStored` find the inputs by this id.
 */
const idOf = (name: string): string => `wks-${name}`;

/**
 * Without `lines` the field is a textarea of one row; just 0 makes it an input. A name that
 * `texts` lacks starts empty.
 */
function fieldHTML({ name, label, lines = 1, hint = "" }: Field, texts: Texts = {}): Markup {
  const more = html`id="${idOf(name)}" name="${name}" aria-label="${t(label)}" placeholder="${t(hint)}"`;
  const value = texts[name] ?? "";
  return lines > 0
    ? html`<textarea class="inp" rows="${lines}" ${more}>${value}</textarea>`
    : html`<input class="inp" ${more} value="${value}" autocomplete="off">`;
}

/**
 * A label given here changes only what is seen beside the field; the spoken one stays
 * `field.label`.
 */
const line = (field: Field, texts?: Texts, label: Part = t(field.label)): Markup =>
  row(label, fieldHTML(field, texts));

/**
 * The placeholders for each level, by form and then by the key of the level. Each key in `LEVELS`
 * needs an entry in both.
 */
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

/**
 * The fields are named by the bare keys of the levels, side by side with desc and the rest.
 * `patchOf` gathers them into one maturity object by the same keys.
 */
const levelFields = (form: keyof typeof HINTS, texts?: Texts): Markup =>
  row(
    t("成熟度判定"),
    LEVELS.map(({ name, sign, key }) => {
      const field = { name: key, label: name, lines: key === "mature" ? 2 : 1, hint: HINTS[form][key] };
      return html`<div class="wk-level-field"><span>${sign} ${t(name)}</span>${fieldHTML(field, texts)}</div>`;
    }),
  );

/** All that the owner may change in a node. */
const textsOf = ({ name, desc = "", content_hint = "", format_hint = "", maturity }: SchemaNode): Texts => ({
  name,
  desc,
  content_hint,
  format_hint,
  ...MATURITY,
  ...maturity,
});

/**
 * Opens the form with the texts at hand, then rereads the schema and passes each stored text on to
 * its field.
 */
async function enterSchemaEdit(id: string): Promise<void> {
  const node = schemaNode(id);
  if (!node) return;
  editForm(node);
  // Taken after `editForm`, which claims the pane. Taken before, it would be the claim of the
  // previous card, and the check after the read would always fail.
  const isOpen = isShown;
  await readSchema().catch(() => {});
  // Looked up anew, as the node may have changed or gone while the schema was read.
  const now = schemaNode(id);
  if (!now || !isOpen()) return;
  for (const [name, text] of Object.entries(textsOf(now))) showStored(idOf(name), text);
}

/**
 * The same names as the keys of `textsOf`; a text that is missing here would be shown in the form
 * but not read from it for saving.
 */
const TEXTS = ["name", "desc", "content_hint", "format_hint", ...LEVELS.map(({ key }) => key)];
const FIELDS: Fields<Texts> = Object.fromEntries(TEXTS.map((name) => [name, ({ text }) => text(idOf(name))]));

/**
 * In the order of the document, and with the checkbox of the form for adding.
 */
const fieldsOf = () =>
  document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(".wk-card :is(input, textarea)");

function editForm(node: SchemaNode): void {
  const { id, type, write, scoring, multiplicity } = node;
  const texts = textsOf(node);
  const buttons = html`${btn(t("✓ 保存"), on.saveSchemaEdit(id), "main")}${btn(t("✗ 取消"), on.wksCancel(id))}`;
  const name = { name: "name", label: "节点中文名", lines: 0, hint: "节点中文名" };
  const what = {
    name: "content_hint",
    label: "写什么",
    lines: 3,
    hint: "LLM 写这个节点要采什么信息",
  };
  const how = {
    name: "format_hint",
    label: "怎么写",
    lines: 3,
    hint: "格式 / 段落结构 / 行文风格(可空,空则 LLM 自由发挥)",
  };
  // Plain text without inputs, so these values are never part of what is saved.
  const fixed = html`<p>write: storage ${code(write?.storage)}${!!write?.path && html`, path ${code(write.path)}`}</p><p>scoring: method ${code(scoring?.method)}${!!multiplicity && html`, multiplicity ${code(multiplicity)}`}</p>`;
  const desc = { name: "desc", label: "描述", lines: 2, hint: "一句话描述" };
  formCard(
    type,
    html`${fieldHTML(name, texts)}${code(id)}`,
    buttons,
    html`${[desc, what, how].map((field) => line(field, texts))}${levelFields("edit", texts)}${row(t("只读"), fixed)}`,
    `edit ${id}`,
  );
}

/** Whether the schema has it by now, when no answer came. */
const inSchema = (isDone: () => boolean) =>
  hasBecome(
    isDone(),
    () => readSchema().then(isDone),
    (is) => is,
  );

interface Outcome {
  readonly done: string;
  readonly look?: "success";
  /** The node whose card shows afterwards. */
  readonly shows: string;
}

/** Once a change is made, shows the wiki as it is now. */
async function changed(change: Promise<unknown>, { done, look, shows }: Outcome): Promise<void> {
  // The claim of the card whose button was pressed, taken before any wait.
  const isOpen = isShown;
  // A change that yields nothing truthy ends here: no toast, no refresh, and the form stays with
  // its words.
  if (!(await change)) return;
  toast(done, look);
  await refreshWiki();
  // The owner may have typed on in the meantime, or be reading something else.
  const pane = paneOf();
  if (!pane || !isOpen() || isUnsaved(pane)) return;
  forgetWords(pane);
  showNodeSchema(shows);
  revealNode(shows);
}

/** What was saved of a node holds until a read has shown otherwise. */
function saved(id: string, now: object): void {
  // Changes the held node in place. When the id is unknown, the values go into an object that is
  // thrown away.
  Object.assign(schemaNode(id) ?? {}, now);
}

/**
 * The owner types ids freely, and encoding keeps each a single part of the path: a/b becomes
 * a%2Fb.
 */
const nodePath = (id: string) => `/api/schema/node/${encodeURIComponent(id)}`;

function saveSchemaEdit(id: string): Promise<void> {
  const save = saveTouched("保存失败:{message}", FIELDS, {
    sets: nodePath(id),
    // Gives the stored texts in the same shape as the form's, or none when the node is gone.
    async read() {
      await readSchema();
      const node = schemaNode(id);
      return node ? textsOf(node) : {};
    },
    // The held node is changed only after the request has succeeded; if `send` throws, it keeps
    // its old texts.
    async save(send, texts) {
      const now = patchOf(texts);
      await send(nodePath(id), "PATCH", now);
      saved(id, now);
    },
  });
  const done = t("已保存,下次 organize 用新规则");
  return changed(save, { done, look: "success", shows: id });
}

/** As it travels. */
function patchOf({ name = "", desc = "", content_hint = "", format_hint = "", ...others }: Texts) {
  // Every level is sent, with "" for one that has no text, so clearing a field clears the level as
  // well.
  const maturity = Object.fromEntries(LEVELS.map(({ key }) => [key, others[key] ?? ""]));
  return { name, desc, content_hint, format_hint, maturity };
}

function openAddChild(parent: string): void {
  // Only marks the label. That the field is filled is checked in `saveSchemaAdd`.
  const must = (label: string) => html`${t(label)} <span class="err">*</span>`;
  const buttons = html`${btn(t("✓ 添加"), on.saveSchemaAdd(parent), "main")}${btn(t("✗ 取消"), on.wksCancel(parent))}`;
  const fields: Field[] = [
    { name: "desc", label: "描述", lines: 0, hint: "一句话描述这个节点" },
    { name: "content_hint", label: "写什么", lines: 2, hint: "LLM 写这个节点要采什么信息" },
    { name: "format_hint", label: "怎么写", lines: 2, hint: "格式 / 段落结构 / 行文风格(可空)" },
  ];
  const id = { name: "id", label: "id", lines: 0, hint: "英文小写 + 数字 + 短横,如 friend" };
  const name = { name: "name", label: "中文名", lines: 0, hint: "如 朋友" };
  const many = html`<label><input type="checkbox" id="${idOf("many")}" name="many"> ${t("可有多个(如 工作经历 / 子女)")}</label>`;
  formCard(
    "item",
    t("在 {parent} 下添加子节点", { parent }),
    buttons,
    html`${line(id, undefined, must("id"))}${line(name, undefined, must("中文名"))}${fields.map((field) => line(field))}${row(t("多实例"), many)}${levelFields("add")}`,
    `add ${parent}`,
  );
}

async function saveSchemaAdd(parent: string): Promise<void> {
  // Reads the fields by their names, without `FIELDS`, which knows neither the id nor the
  // checkbox.
  const typed: Texts = Object.fromEntries([...fieldsOf()].map((field) => [field.name, contentOf(field)]));
  // What remains in `others` goes through `patchOf`, which picks the keys it knows.
  const { id = "", name = "", many, ...others } = typed;
  const node = {
    id: id.trim(),
    ...patchOf({ ...others, name: name.trim() }),
    multiplicity: many === "true" ? "many" : "",
  };
  // The id and the name are trimmed by now, so one of mere spaces counts as missing. Nothing is
  // sent, and the form stays open.
  if (!node.id || !node.name) return toast(t("id 和中文名必填"), "error");
  const add = deed("添加失败:{message}", (send) => send("/api/schema/node", "POST", { parent, node }), {
    look: inSchema(() => schemaNode(node.id) !== undefined),
  });
  await changed(add, { done: t("已添加 {id}", { id: node.id }), look: "success", shows: node.id });
}

/**
 * The node is fetched before the question and kept, because its parent is needed for the card that
 * shows after the deletion, when the schema no longer has the node.
 */
async function confirmSchemaDelete(id: string): Promise<void> {
  const node = schemaNode(id);
  if (!node) return;
  const agreed = await uiConfirm({
    title: "删除节点",
    body: html`<p>${t("确定删除节点「{name}」(id: {id})?", { name: node.name, id })}</p><br><p>${t("如果有 wiki 文件 frontmatter.id={id},删除后这些文件会成为孤儿(scoring 自动跳过),但不会被删除。", { id })}</p>`,
    danger: true,
  });
  if (!agreed) return;
  // Here the change counts as made once the id is gone from the schema, the reverse of adding.
  const remove = deed("删除失败:{message}", (send) => send(nodePath(id), "DELETE"), {
    look: inSchema(() => schemaNode(id) === undefined),
  });
  await changed(remove, {
    done: t("已删除 {name}", { name: id }),
    look: "success",
    shows: node.parent ?? "",
  });
}

/**
 * `visible` is the state that is wanted, not the present one.
 */
function toggleNodeVisible(id: string, visible: boolean): Promise<void> {
  const path = `${nodePath(id)}/visibility`;
  const work = async (send: Send) => {
    await send(path, "POST", { visible });
    saved(id, { visible });
    // The wiki keeps the visibility by node beside the schema, and both have to change together.
    wiki.node_visible[id] = visible;
  };
  // When it looks at the schema, a missing field counts as visible, just as on the card.
  const set = deed<unknown>("操作失败: {message}", work, {
    sets: path,
    look: holds(readSchema, () => (schemaNode(id)?.visible !== false) === visible),
  });
  return changed(set, { done: t(visible ? "节点已设为可见" : "节点已设为不可见"), shows: id });
}

/**
 * The templates above use `on` only inside functions, which run after the module has loaded. A
 * call at the top level before this line would fail.
 */
export const on = expose({
  wksCancel,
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
