// What pages stand in, in both layouts: the head with its tabs, the part that scrolls, sections, two columns, and the
// ways to find something. `show` (show.ts) then draws what the daemon answers:
//
//   const view = tabBar("连接", tab, [{ id: "data", label: "采集", count: 8 }, …], (id) => `#/collectors?tab=${id}`);
//   const body = openPage({ title: "连接", soft: "分身通过这些连接看见你的世界。", tabs: view });
//   show(body, readSources, (sources) => section("已连接", rowList(sources.map(sourceRow)), { soft: sources.length }));

import { on as nav } from "../back-stack";
import { type IconName, icon } from "../drawing/icons";
import { isMobileMode } from "../layout";
import { draw, element, html, type Markup, type Part } from "../markup";
import { $view } from "../page";
import { type Act, btn, pressable } from "./buttons";
import { type FrameOptions, mShell } from "./phone-frame";

interface PageOptions {
  readonly title: string;
  /** The title is the owner's text or somebody else's, and is never translated. */
  readonly own?: boolean;
  /** Before the title, on the desktop. */
  readonly icon?: IconName;
  /** Right beside the title: a count, a state. */
  readonly beside?: Part;
  /** One sentence. */
  readonly soft?: Part;
  /** Buttons at the right, on the desktop. */
  readonly actions?: Part;
  /** A `tabBar`, and what stands at the right of it. */
  readonly tabs?: Markup;
  readonly remark?: Part;
  /** Below another page: the address of that one, for when the tab knows no earlier page. The head is a bar then. */
  readonly back?: string;
  /** Lines above and below the title and the actions, on the desktop: a link up, how things stand. */
  readonly above?: Part;
  readonly below?: Part;
  /** For tables and boards. */
  readonly wide?: boolean;
  /** What the phone's frame has of its own: its `tab`, its `action`. */
  readonly phone?: FrameOptions;
}

/** Draws an empty page in place of the one on screen, in either layout, and returns its body. */
export function openPage(options: PageOptions): HTMLElement {
  if (!isMobileMode()) {
    draw($view(), html`<div class="page">${pageFrame(options)}</div>`);
    return document.getElementById("page-body")!;
  }
  const { title, back, phone, own, beside, soft, tabs } = options;
  const screen = mShell({ titleHTML: html`<span ${own && "data-no-i18n"}>${title}</span>`, back, ...phone });
  const line = soft || beside;
  if (line || tabs)
    screen.before(element(html`<div class="page-lead">${!!line && html`<p>${line}</p>`}${tabs}</div>`));
  screen.classList.add("page-body");
  return screen;
}

/** The desktop's head with the part below it that scrolls, for a page or for the reading side of two columns. */
export function pageFrame(options: PageOptions, body?: Part): Markup {
  const { title, own, beside, soft, actions, tabs, remark, back, wide } = options;
  const name = html`${options.icon && icon(options.icon)}<h1 ${own && "data-no-i18n"}>${title}</h1>`;
  const line = (content: Part) => !!content && html`<div class="page-line">${content}</div>`;
  const below = html`${line(options.below)}${!!tabs && html`<div class="page-tabs">${tabs}<small>${remark}</small></div>`}`;
  const buttons = !!actions && html`<div class="btns">${actions}</div>`;
  const head =
    back === undefined
      ? html`<header class="page-head">${line(options.above)}<div class="page-name">${name}<small>${beside}</small>${!!soft && html`<p>${soft}</p>`}</div>${buttons}${below}</header>`
      : html`<header class="page-head page-bar ${!!tabs && "tabbed"}">${btn("返回", nav.qzBack(back), "quiet", "back", "data-again")}${name}<small>${beside}</small><p>${soft}</p>${buttons}${below}</header>`;
  return html`<div class="page-frame ${wide && "wide"}">${head}<div class="page-scroll" tabindex="0"><div class="page-body" id="page-body">${body}</div></div></div>`;
}

/** A list beside what is chosen in it, on the desktop: `tree` for short names, `rows` for rows with two lines. */
export function openColumns(kind: "tree" | "rows"): { list: HTMLElement; reading: HTMLElement } {
  draw(
    $view(),
    html`<div class="page columns ${kind}"><div id="columns-list" tabindex="0"></div><div id="columns-reading" tabindex="0"></div></div>`,
  );
  return {
    list: document.getElementById("columns-list")!,
    reading: document.getElementById("columns-reading")!,
  };
}

interface SectionOptions {
  /** A remark or a count. */
  readonly soft?: Part;
  /** One link or control at the right. */
  readonly control?: Part;
  /** For what is needed now and then: pressing the title unfolds it, or folds it again where this is false. */
  readonly folded?: boolean;
}

export function section(title: Part, body: Part, { soft, control, folded }: SectionOptions = {}): Markup {
  const head = html`<h2>${title}</h2><small>${soft}</small>${control}`;
  if (folded === undefined) return html`<section class="section"><header>${head}</header>${body}</section>`;
  return html`<details class="section" ${!folded && "open"}><summary>${icon("chev", "turns")}${head}</summary>${body}</details>`;
}

/** One of several to choose from, wherever one chooses. */
export interface Choice {
  readonly id: string;
  readonly label: string;
  readonly count?: number | string;
  /** Names the place of the count, for one that comes later. */
  readonly countId?: string;
  /** Shows above it: what choosing it means. */
  readonly hint?: string;
  readonly icon?: IconName;
  /** Its colour in a chart, as a small square. */
  readonly colour?: string;
  /** It gives leave for all that comes (presses.ts). */
  readonly forGood?: boolean;
}

/** What choosing one does. */
type Choose = (id: string) => Act;

function choices(look: string, name: string, chosen: string, all: readonly Choice[], choose: Choose): Markup {
  const one = ({ id, label, count, countId, hint, icon: sign, colour, forGood }: Choice) =>
    pressable(
      choose(id),
      id === chosen ? "on" : "",
      html`${!!colour && html`<i class="square" style="background:${colour}"></i>`}${sign && icon(sign)}<span>${label}</span>${(count !== undefined || !!countId) && html`<small ${!!countId && html`id="${countId}"`}>${count}</small>`}`,
      html`${id === chosen && html`aria-current="true"`} ${forGood && "data-for-good"} ${(!!sign || !!hint) && html`title="${hint || label}"`}`,
    );
  return html`<div class="${look}" role="group" aria-label="${name}">${all.map(one)}</div>`;
}

/** Views of one page: words on a line, on the phone the segment bar. */
export const tabBar = (name: string, chosen: string, all: readonly Choice[], choose: Choose): Markup =>
  choices("tab-bar", name, chosen, all, choose);

/** Two to four ways to see the same, in a sunk trough. */
export const viewSwitch = (name: string, chosen: string, all: readonly Choice[], choose: Choose): Markup =>
  choices("view-switch", name, chosen, all, choose);

/** Filters. */
export const choiceChips = (name: string, chosen: string, all: readonly Choice[], choose: Choose): Markup =>
  choices("choice-chips", name, chosen, all, choose);

/** A `searchField`, then `wordChoice`s, buttons and the view switch. */
export function toolbar(search: Markup, ...controls: Part[]): Markup {
  return html`<div class="toolbar">${search}<div>${controls}</div></div>`;
}

/** `input` is called while the owner types: `on.findApps(theValue)`. Or `followTyping` (typing.ts) listens. */
export function searchField(id: string, placeholder: string, value: string, input?: Markup): Markup {
  // A placeholder that brings its own sign needs no second one.
  const sign = !placeholder.startsWith("🔍") && icon("search");
  return html`<label class="search-field">${sign}<input type="search" id="${id}" placeholder="${placeholder}" aria-label="${placeholder}" value="${value}" ${input && html`oninput="${input}"`} autocomplete="off"></label>`;
}

/** A plain word with an arrow that opens a list; on the phone only its icon. `change` gets the id as `theValue`. */
export function wordChoice(
  name: string,
  sign: IconName,
  chosen: string,
  all: readonly Choice[],
  change: Markup,
  id?: string,
): Markup {
  return html`<label class="word-choice" title="${name}">${icon(sign)}<select ${!!id && html`id="${id}"`} aria-label="${name}" onchange="${change}">${options(all, chosen)}</select></label>`;
}

/** The inside of a `select`. */
export function options(all: readonly Choice[], chosen: string): Markup {
  return html`${all.map(({ id, label }) => html`<option value="${id}" ${id === chosen && "selected"}>${label}</option>`)}`;
}
