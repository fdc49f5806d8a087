// The one component that shows the steps behind an agent's turn, under a finished reply and while the turn runs.
//
//   html`…${ProcessPanel.render({ id: key, steps, live: true })}…`   // the page's markup, the same while steps arrive
//   ProcessPanel.mount(pane)                                        // after each drawing: opens what the owner opened
//   ProcessPanel.update(key, { steps })                             // or one panel by itself, in place
//
// A panel is known by its key for as long as the page lives. Its body, once opened, is one element that moves along
// when the page draws the row around it anew; so opened rows and the scroll position stay, and a new step adds one
// row, however long the list is.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, type Row } from "../../core/drawing/keyed";
import { drawChanged, element, html, type Markup, nothing, replace } from "../../core/markup";
import { restBelow } from "../../core/scrolling/follow";
import { t } from "../../core/words/labels";
import { metaHTML, type PanelMeta, tokenPair, usagePair } from "./footer";
import { maxOpen } from "./overlay";
import { adapt } from "./records";
import { dimRow, stepRows } from "./rows";
import { openTrace } from "./whole-trace";

/** What a page tells about a panel. Each call changes what it carries and leaves the rest as it was. */
export interface PanelPatch {
  readonly steps?: readonly unknown[];
  /** Raw lines of the agent, for turns without structured steps. */
  readonly rawLines?: readonly unknown[];
  /** The reply above the panel; a final answer among the steps only shows when it differs. */
  readonly bodyText?: string;
  /** The steps are still to be fetched, when the panel opens. */
  readonly pending?: boolean;
  /** They couldn't be fetched. */
  readonly unread?: boolean;
  readonly live?: boolean;
  /** Stands in a running turn that has no steps yet. */
  readonly emptyLive?: string;
  readonly meta?: PanelMeta | null;
  /** One sentence above the steps. */
  readonly privacyNote?: string;
  /** Closes (true) or opens (false) the panel; otherwise it stays as the owner left it. */
  readonly collapsed?: boolean;
  /** The call that the entry makes instead of opening the panel itself. */
  readonly onToggle?: Markup;
  /** The page's own controls beside the entry, such as a stop button. */
  readonly controls?: Markup;
  /** Only the body: the page has its own button for it. */
  readonly bare?: boolean;
}

interface Panel {
  readonly key: string;
  options: PanelPatch;
  /** Its steps have been delivered once; from then on it keeps its entry, also without any. */
  resolved: boolean;
  open: boolean;
  body: Body | null;
  /** The body shows older options. */
  stale: boolean;
  /** The owner has just opened it: it is scrolled into view now, and again when fetched steps make it taller. */
  reveal: boolean;
}

interface Body {
  /** Holds the scrolling part and the footer under it. */
  readonly whole: HTMLElement;
  readonly scroller: HTMLElement;
  readonly top: HTMLElement;
  readonly rows: HTMLElement;
  readonly foot: HTMLElement;
  /** Shows the rows over the whole screen, if the owner has asked for that. */
  large?: HTMLElement;
  /** Where the owner left it; null while everything fits in. */
  scroll: { top: number; atEnd: boolean } | null;
}

const panels = new Map<string, Panel>();

function panelOf(key: string): Panel {
  let panel = panels.get(key);
  if (!panel) {
    panel = { key, options: {}, resolved: false, open: false, body: null, stale: true, reveal: false };
    panels.set(key, panel);
  }
  return panel;
}

function merge(panel: Panel, patch: PanelPatch): void {
  panel.options = { ...panel.options, ...patch };
  if (patch.pending === false) panel.resolved = true;
  if (patch.collapsed !== undefined) panel.open = !patch.collapsed;
  panel.stale = true;
}

function hasBody({ options, resolved }: Panel): boolean {
  const { pending, live, steps, rawLines } = options;
  return resolved || !!pending || !!live || !!steps?.length || !!rawLines?.length;
}

function render({ id, ...options }: PanelPatch & { readonly id: string }): Markup {
  const panel = panelOf(id);
  merge(panel, options);
  return closedHTML(panel);
}

/**
 * A panel as it stands in a page's markup: always closed and without its steps, so that this markup doesn't change
 * with them and the row that holds it stays the same element. `mount` opens it.
 */
function closedHTML(panel: Panel): Markup {
  const { meta, controls = nothing, bare, onToggle } = panel.options;
  const lead = hasBody(panel)
    ? html`<button type="button" class="pp-entry" aria-expanded="false" onclick="${onToggle ?? on.ppToggle(panel.key)}">${entryLabel(false)}</button>`
    : metaHTML(meta);
  if (!lead.text && !controls.text) return nothing;
  return html`<div class="pp${bare && " pp-bare"}" data-unsaid id="${elementId(panel)}" data-pp-key="${panel.key}">${
    !bare && html`<div class="pp-head">${lead}${controls}</div>`
  }</div>`;
}

const entryLabel = (open: boolean) => (open ? t("▾ 收起") : t("▸ 看处理过程"));
const elementId = ({ key }: Panel) => `pp_${key.replace(/[^A-Za-z0-9]/g, "_")}`;

/** The panel on the page. Keys that differ only in Chinese characters share an id, hence the second look. */
function elementOf(panel: Panel): HTMLElement | undefined {
  const candidates = document.querySelectorAll<HTMLElement>(`#${elementId(panel)}`);
  return [...candidates].find((candidate) => candidate.dataset.ppKey === panel.key);
}

/** Opens the panels of an area that was just drawn, and brings those that are open up to date. */
function mount(area: Element | null): void {
  for (const panel of panels.values()) {
    if (!panel.open && !panel.body?.whole.isConnected) continue;
    const host = elementOf(panel);
    if (host && area?.contains(host)) show(host, panel);
  }
}

/** Changes one panel in place; one that isn't on the page only remembers. */
function update(key: string, { toggle = false, ...patch }: PanelPatch & { readonly toggle?: boolean }): void {
  const panel = panelOf(key);
  const before = closedHTML(panel).text;
  merge(panel, patch);
  if (toggle) panel.reveal = panel.open = !panel.open;
  const drawn = elementOf(panel);
  if (!drawn) return;
  const markup = closedHTML(panel);
  if (!markup.text) return drawn.remove();
  const host = markup.text === before ? drawn : replace<HTMLElement>(drawn, markup);
  show(host, panel);
  if (!panel.reveal || !hasBody(panel)) return;
  panel.reveal = !!panel.options.pending;
  requestAnimationFrame(() => host.scrollIntoView({ block: "nearest" }));
}

/** Makes a panel's element what the panel is: open or closed, with the steps there are. */
function show(host: HTMLElement, panel: Panel): void {
  const open = panel.open && hasBody(panel);
  host.classList.toggle("on", open);
  const entry = host.querySelector(".pp-entry");
  if (entry && entry.getAttribute("aria-expanded") !== String(open)) {
    entry.setAttribute("aria-expanded", String(open));
    entry.textContent = entryLabel(open);
  }
  if (!open) return panel.body?.whole.remove();
  panel.body ??= newBody(panel);
  const body = panel.body;
  const moved = body.whole.parentElement !== host;
  if (!moved && !panel.stale) return;
  if (!moved) rememberScroll(body);
  if (panel.stale) fill(body, panel);
  if (moved) host.append(body.whole);
  restoreScroll(body, panel, moved);
}

function newBody(panel: Panel): Body {
  const whole =
    element(html`<div class="pp-open"><div class="pp-body" data-pp-key="${panel.key}" data-no-i18n>
    <div class="pp-top"></div><div class="pp-rows"></div></div><div class="pp-foot"></div></div>`);
  const part = (name: string) => whole.querySelector<HTMLElement>(name)!;
  const body: Body = {
    whole,
    scroller: part(".pp-body"),
    top: part(".pp-top"),
    rows: part(".pp-rows"),
    foot: part(".pp-foot"),
    scroll: null,
  };
  body.scroller.addEventListener("scroll", () => rememberScroll(body), { passive: true });
  return body;
}

function fill(body: Body, panel: Panel): void {
  const { privacyNote = "", meta, bare } = panel.options;
  panel.stale = false;
  const enlarge = html`<button type="button" class="link-btn" title="${t("放大查看")}" aria-haspopup="dialog" onclick="${on.ppMax(panel.key)}">${icon("expand")} ${t("放大")}</button>`;
  // It shares a line with whatever there is, but not with a step.
  if (body.top.hidden !== !privacyNote) body.top.hidden = !privacyNote;
  drawChanged(body.top, privacyNote ? html`<span>${t(privacyNote)}</span>${enlarge}` : nothing);
  drawChanged(body.foot, metaHTML(bare ? null : meta, !privacyNote && enlarge));
  const rows = rowsOf(panel);
  drawRows(body.rows, rows, keepOpen);
  if (!body.large?.isConnected) return;
  const screen = body.large.parentElement!;
  const atEnd = restBelow(screen) < STICK_PX;
  drawRows(body.large, rows, keepOpen);
  if (atEnd) screen.scrollTop = screen.scrollHeight;
}

/** The steps, or why there are none. */
function rowsOf({ options }: Panel): Row[] {
  const { live = false, pending, unread, bodyText, emptyLive } = options;
  const rows = stepRows(adapt(options), live, bodyText);
  if (rows.length > 0) return rows;
  const empty = pending
    ? t("正在取处理过程…")
    : live
      ? t(emptyLive || "（刚启动，正在读资料…）")
      : t(unread ? "没取到处理过程，收起再点开会再取一次" : "这轮没有留下过程记录");
  return [{ key: "", markup: dimRow(empty) }];
}

/** A thought that has grown, a tool that has returned: opened before, open still. */
function keepOpen(old: Element, fresh: Element): void {
  if (old instanceof HTMLDetailsElement && fresh instanceof HTMLDetailsElement) fresh.open = old.open;
}

/** This near to its end a list follows what is added. */
const STICK_PX = 24;

function rememberScroll(body: Body): void {
  const { scrollTop: top, scrollHeight, clientHeight } = body.scroller;
  // Not on the screen, so there is nothing to see.
  if (clientHeight === 0) return;
  const fits = scrollHeight <= clientHeight;
  body.scroll = fits ? null : { top, atEnd: restBelow(body.scroller) < STICK_PX };
}

function restoreScroll({ scroller, scroll }: Body, { options }: Panel, moved: boolean): void {
  if (scroll ? scroll.atEnd : options.live) {
    const toEnd = () => {
      scroller.scrollTop = scroller.scrollHeight;
    };
    toEnd();
    const { scrollTop } = scroller;
    // Right after new markup the height may not be final; but its owner may have scrolled since.
    requestAnimationFrame(() => scroller.scrollTop === scrollTop && toEnd());
  } else if (moved && scroll) scroller.scrollTop = scroll.top;
}

/** Whether the owner has the panel open. */
const isOpen = (key: string): boolean => panels.get(key)?.open ?? false;

function ppToggle(key: string): void {
  update(key, { toggle: true });
}

/** Shows the steps over the whole screen, where they go on as well. */
function ppMax(key: string): void {
  const panel = panelOf(key);
  const { options, body } = panel;
  if (!body) return;
  const screen = maxOpen(html`<b>${t("处理过程")}</b> <span>${t(options.privacyNote ?? "")}</span>`, nothing);
  body.large = element<HTMLElement>(html`<div class="pp-rows"></div>`);
  drawRows(body.large, rowsOf(panel));
  for (const [i, row] of [...body.rows.children].entries()) keepOpen(row, body.large.children[i]!);
  screen.append(body.large);
}

export const on = expose({ ppToggle, ppMax });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

/** Ends the turn whose steps it stands beside. */
export const stopTurn = (act: Markup, title = "终止当前处理", word = "终止"): Markup =>
  html`<button type="button" class="link-btn" title="${title}" onclick="event.stopPropagation();${act}">${icon("stop")} ${word}</button>`;

export const ProcessPanel = { render, update, mount, isOpen, adapt, openTrace, tokenPair, usagePair };
// Pages that aren't part of the panel reach it here.
Object.assign(globalThis, { ProcessPanel });
