// The skills on the owner's machine, a section for each library: first the one that every agent shares.

import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { followTyping } from "../../core/input/typing";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { choiceChips, searchField } from "../../core/page-parts/pages";
import { foldRow, nameList, statusPill } from "../../core/page-parts/pieces";
import { errorLine, skBtn, skFind, skLogo } from "./parts";
import type { Skill } from "./records";
import { _sk, pages, SHARED, type SkillDeed, skAct, skHostName, skSrcName } from "./state";

/** Rows of a library that isn't shared, until the owner wants all. */
const SHOWN = 12;

/**
 * Library and folder together: a skill may have the same name in several libraries. Busy marks,
 * error lines and rows all go by this key.
 */
const keyOf = ({ lib, dir }: Skill): string => `${lib}:${dir}`;
const titleOf = ({ title, name }: Skill): string => title || name;

function skPills(skill: Skill): Part {
  const { lib, builtin, update, latest, missing, in_shared, category } = skill;
  // The pills make way while something is being done to the skill.
  if (_sk.busy.has(keyOf(skill))) return false;
  // The pill for agents that can't use a skill is for the shared library alone, and not for
  // built-in skills. The one for a copy in the shared library is for the others.
  return html`${builtin && statusPill("over", "澄枢自带")}${update && statusPill("soon", html`<span>有新版</span> ${latest}`, "up")}${
    lib === SHARED &&
    !builtin &&
    missing.length > 0 &&
    statusPill("soon", `${missing.length} 家 Agent 用不了`)
  }${lib !== SHARED && in_shared && statusPill("over", "澄枢库里也有")}${!!category && statusPill("over", html`<span data-no-i18n>${category}</span>`)}`;
}

/**
 * One button at most. For a shared skill an update comes before linking, so one that needs both
 * offers linking only after the update. In another library the sole offer is adopting, unless the
 * shared library has the skill already.
 */
function skMainBtn(skill: Skill): Part {
  const { lib, name, dir, update, builtin, missing, in_shared } = skill;
  const key = keyOf(skill);
  if (lib !== SHARED) return !in_shared && skBtn(key, "加到澄枢", on.skAdopt(lib, dir));
  if (update) return skBtn(key, "更新", on.skUpdate(name), "gold", "up");
  if (!builtin && missing.length > 0) return skBtn(key, "接到全部", on.skLink(name));
  // A deed without a button of its own here, such as uninstalling, still gets one without words
  // while it runs.
  return _sk.busy.has(key) && skBtn(key, "", html``);
}

function detailHTML(skill: Skill): Markup {
  const {
    lib,
    lib_name,
    name,
    dir,
    version,
    latest,
    update,
    source,
    hosts,
    missing,
    summary,
    description,
    builtin,
  } = skill;
  const names = (ids: readonly string[]) => html`<span>${nameList(ids.map(skHostName))}</span>`;
  const fact = (word: string, value: Part) => html`<div><dt>${word}</dt><dd>${value}</dd></div>`;
  // For a shared skill this names the agents that have it and, as an error, those that don't. For
  // any other skill it names the one library's owner.
  const users =
    lib === SHARED
      ? fact(
          "能用的 Agent",
          html`<span>澄枢分身</span>${hosts.length > 0 && html`、${names(hosts)}`}${missing.length > 0 && html`<span class="err">；<span>没接到：</span>${names(missing)}</span>`}`,
        )
      : fact("能用的 Agent", html`<span>只有</span> <span data-no-i18n>${lib_name}</span> <span>能用</span>`);
  // With an update the version reads like "1.2 → 1.3". The description is left out when it equals
  // the summary, which the row shows already, and only shared skills that aren't built in can be
  // uninstalled.
  return html`<dl class="sk-facts">${!!version && fact("版本", html`${version}${update && ` → ${latest}`}`)}${!!source && fact("来源", html`<span data-no-i18n>${skSrcName(source)}</span>`)}${users}${fact("位置", html`<code data-no-i18n>${dir}</code>`)}</dl>
    ${!!description && description !== summary && html`<div class="sk-about" data-no-i18n>${description}</div>`}${lib === SHARED && !builtin && btn("卸载", on.skUninstall(name), "danger")}`;
}

function rowOf(skill: Skill): Row {
  const key = keyOf(skill);
  // The outer `div` keeps the row and its error line together as one element, which fillInstalled
  // relies on when it counts children.
  const markup = html`<div>${foldRow(
    {
      name: titleOf(skill),
      own: true,
      face: skLogo(skill.name, titleOf(skill)),
      pills: skPills(skill),
      soft: html`<span data-no-i18n>${skill.summary}</span>`,
      controls: skMainBtn(skill),
    },
    detailHTML(skill),
  )}${errorLine(key)}</div>`;
  return { key, markup };
}

/** A row that changes stays as open as it was. */
function stayOpen(old: Element, fresh: Element): void {
  keepFocus(old, fresh);
  // Stops unless the old row has a lower part that is open. A fresh row is drawn closed, so there
  // is nothing to do for a closed one.
  if (old.querySelector<HTMLElement>(".fold-row-below")?.hidden !== false) return;
  // The lower part and `aria-expanded` have to change together, or the row would look open and be
  // announced as closed.
  fresh.querySelector<HTMLElement>(".fold-row-below")!.hidden = false;
  fresh.querySelector("[aria-expanded]")!.setAttribute("aria-expanded", "true");
}

/**
 * Needs `_sk.data` to be loaded. It leaves "sk-libs" empty, so fillInstalled has to run once this
 * is in the page. Libraries without skills get no chip.
 */
export function installedHTML(): Markup {
  const { data, lib, q } = _sk;
  const libraries = data!.libraries.filter(({ count }) => count > 0);
  const chips = [
    { id: "all", label: "全部", count: data!.skills.length },
    ...libraries.map(({ id, name, count }) => ({ id, label: name, count })),
  ];
  const field = searchField("sk-q", "搜索", q);
  return html`${skFind(
    field,
    choiceChips("技能库", lib, chips, (id) => on.skLib(id)),
  )}<div id="sk-libs"></div>`;
}

export function wireSearch(): void {
  if (document.getElementById("sk-q")) followTyping("sk-q", skQ);
}

/** Fills the sections; the search field above is left alone. */
export function fillInstalled(): void {
  const host = document.getElementById("sk-libs")!;
  const { data, lib, q, expandLib } = _sk;
  // Both sides are put in lower case, so "WeChat" finds "wechat". One of the four fields is enough
  // for a match.
  const wanted = q.toLowerCase();
  const matches = ({ name, title, summary, category }: Skill) =>
    [name, title, summary, category].join(" ").toLowerCase().includes(wanted);
  // A section stands when its library is chosen and at least one of its skills matches, in the
  // order in which the libraries came.
  const shown = data!.libraries
    .filter(({ id, count }) => count > 0 && (lib === "all" || lib === id))
    .map((library) => ({
      ...library,
      skills: data!.skills.filter((skill) => skill.lib === library.id && matches(skill)),
    }))
    .filter(({ skills }) => skills.length > 0);
  const sections: Row[] = shown.map(({ id, name }) => {
    const title = id === SHARED ? html`澄枢技能库` : html`<span data-no-i18n>${name}</span>`;
    const shared = id === SHARED ? statusPill("fine", "各家 Agent 共用", "link") : html`自己的`;
    return {
      key: id,
      markup: html`<section class="section"><header><h2>${title}</h2><small>${shared}</small></header><div class="row-list" data-lib="${id}"></div><div class="sk-more"></div></section>`,
    };
  });
  const none = html`<div class="empty"><p>${q ? "没有匹配的技能" : "还没有技能"}</p></div>`;
  // The sections must be in place first: the loop below looks up their empty lists and fills them.
  drawRows(host, sections.length ? sections : [{ key: "", markup: none }]);
  for (const { id, skills } of shown) {
    // The id comes from the data and may contain characters that would break the selector
    // unescaped.
    const rows = host.querySelector(`[data-lib="${CSS.escape(id)}"]`)!;
    // A search shows all matches, so that none is hidden behind the button; the shared library is
    // never cut.
    const all = id === SHARED || expandLib.has(id) || q !== "";
    drawRows(rows, skills.slice(0, all ? undefined : SHOWN).map(rowOf), stayOpen);
    // Counted from the rows really drawn: of 30 skills with 12 shown, 18 are left.
    const rest = skills.length - rows.childElementCount;
    // Drawn even when nothing is left, which clears the button after the library has been
    // expanded.
    draw(rows.nextElementSibling!, html`${rest > 0 && btn(`还有 ${rest} 个`, on.skExpandLib(id), "quiet")}`);
  }
}

function skLib(id: string): void {
  _sk.lib = id;
  // The whole view is drawn again, since the chosen chip changes too.
  pages.skRender();
}

function skQ(text: string): void {
  _sk.q = text;
  // Only the sections are filled again, so the field being typed in keeps its text and cursor.
  fillInstalled();
}

function skExpandLib(id: string): void {
  // Ids are only added here, so a library stays expanded through later fillings.
  _sk.expandLib.add(id);
  fillInstalled();
}

/**
 * Shared skills are looked up by name, those to be adopted by folder. The result is taken to
 * exist, as the buttons come from the same data.
 */
const find = (lib: string, by: "name" | "dir", id: string): Skill =>
  _sk.data!.skills.find((skill) => skill.lib === lib && skill[by] === id)!;

/** `isDone` sees it as it is then, or that it is gone. */
async function act(
  what: SkillDeed["what"],
  skill: Skill,
  body: object,
  isDone: (now?: Skill) => boolean,
): Promise<void> {
  const key = keyOf(skill);
  // Looks for the same key in the list it is given; a skill that is gone reaches `isDone` as
  // undefined.
  const isNow = (skills: readonly Skill[]) => isDone(skills.find((one) => keyOf(one) === key));
  if (!(await skAct({ key, name: titleOf(skill), what, body, isDone: isNow }))) return;
  // The catalogue's items say what is installed or outdated, which may have just changed, so its
  // list is dropped and not corrected item by item as in skInstall.
  _sk.cat = undefined;
  await pages.skLoad();
}

/**
 * A skill that is gone isn't an updated one: undefined === false doesn't hold. The two below are
 * strict in the same way.
 */
const skUpdate = (name: string) =>
  act("update", find(SHARED, "name", name), { name }, (now) => now?.update === false);
const skLink = (name: string) =>
  act("link", find(SHARED, "name", name), { name }, (now) => now?.missing.length === 0);
const skAdopt = (lib: string, dir: string) =>
  act("adopt", find(lib, "dir", dir), { lib, dir }, (now) => now?.in_shared === true);

async function skUninstall(name: string): Promise<void> {
  if (!confirm(`卸载「${name}」？旧目录会挪进备份，之后可以再装。`)) return;
  // The other way round from the deeds above: this one is done when the skill is no longer found.
  await act("uninstall", find(SHARED, "name", name), { name }, (now) => !now);
}

/**
 * skQ isn't among them, since wireSearch hands it over directly and no markup calls it.
 */
const on = expose({ skLib, skExpandLib, skUpdate, skLink, skAdopt, skUninstall });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
