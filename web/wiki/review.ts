// The wiki's changes on the desktop: the list with its filters at the left, the selected change at the right. The arrow
// keys go through the list.

import { btn } from "../core/buttons";
import { type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/icons";
import { t } from "../core/labels";
import { isMobileMode } from "../core/layout";
import { draw, drawChanged, html, type Markup, nothing } from "../core/markup";
import { type Choice, options } from "../core/pages";
import { statusPill } from "../core/pieces";
import { dimName } from "../core/schema";
import { section, wudChangeHTML } from "./changes";
import type { WikiUpdate } from "./records";
import {
  actionPill,
  actionsOf,
  byDay,
  desktop,
  fillUp,
  kindOf,
  loadingLine,
  REJECT,
  readAll,
  revertQuestion,
  STATUS,
  WU,
  wuDayLabel,
  wuFind,
  wuHM,
  wuLoad,
  wuMarkRead,
  wuMount,
  wuReject,
  wuRender,
  wuRevert,
} from "./updates";

const WHOLE = "整段文件";

type Who = "vozud" | "owner" | "app";
const whoOf = ({ author, app }: WikiUpdate): Who => (author === "owner" ? "owner" : app ? "app" : "vozud");
const whoLabel = (item: WikiUpdate): string => {
  const who = whoOf(item);
  if (who !== "app") return t(who === "owner" ? "你" : "分身");
  return item.app === "应用整理" ? t(item.app) : t("应用「{app}」", { app: item.app });
};
const kindLabel = (item: WikiUpdate) => kindOf(item) ?? WHOLE;
function dimOf({ path }: WikiUpdate): string {
  const second = path.split("/")[1];
  return second ? dimName(second).replace(/\.md$/, "") : "其他";
}
const struck = ({ status }: WikiUpdate) => status === "主人推翻过" || status === "已被替代";

const FILTERS = {
  who: {
    name: "谁改的",
    of: whoOf,
    choices: (): Choice[] => [
      { id: "vozud", label: "分身" },
      { id: "owner", label: "你" },
      { id: "app", label: "应用整理" },
    ],
  },
  kind: {
    name: "类型",
    of: kindLabel,
    choices: (): Choice[] => ["偏好", "事实", "承诺", WHOLE].map((label) => ({ id: label, label })),
  },
  dim: {
    name: "维度",
    of: dimOf,
    choices: (): Choice[] => [...new Set(WU.items.map(dimOf))].map((label) => ({ id: label, label })),
  },
};
type Filter = keyof typeof FILTERS;

/** The selected change and the filters outlive the page. */
const review = { sel: "", flt: { who: "", kind: "", dim: "" }, det: null as WikiUpdate | null };

const visible = () =>
  WU.items.filter((item) =>
    (Object.keys(FILTERS) as Filter[]).every(
      (key) => !review.flt[key] || FILTERS[key].of(item) === review.flt[key],
    ),
  );

const listOf = () => document.getElementById("wud-lst");
const detailOf = () => document.getElementById("wud-det");

export function wudMount(list: HTMLElement, detail: HTMLElement): void {
  review.det = null;
  draw(detail, nothing);
  wuMount(list, list, "desktop");
}

function render(): void {
  const list = listOf();
  if (!list) return;
  const items = visible();
  if (WU.loaded && !items.some(({ id }) => id === review.sel)) review.sel = items[0]?.id ?? "";
  const item = wuFind(review.sel);
  if (item && list.checkVisibility()) wuMarkRead(item);
  drawChanged(list, listHTML(items));
  if (item !== review.det && !(item?.id === review.det?.id && isAsking())) paintDetail(false);
}

/** A half-written reason stays, whatever comes meanwhile. */
const isAsking = () => document.getElementById("wud-inl")?.childElementCount;

function listHTML(items: readonly WikiUpdate[]): Markup {
  const filters = (Object.keys(FILTERS) as Filter[]).map((key) => {
    const { name, choices } = FILTERS[key];
    const all = [{ id: "", label: name }, ...choices()];
    const set = all.some(({ id }) => id && id === review.flt[key]);
    return html`<label class="word-choice ${set && "set"}"><select aria-label="${name}" onchange="${on.wudFilter(key, theElement)}">${options(all, review.flt[key])}</select></label>`;
  });
  const none =
    WU.loaded &&
    items.length === 0 &&
    !WU.next &&
    html`<p class="empty">${WU.items.length > 0 ? "没有" : "还没有改动"}</p>`;
  return html`<div class="wud-filters">${filters}${readAll()}</div>${none}${byDay(items).map(
    (day) =>
      html`<h2>${day.label} <small>${day.items.length}</small></h2><div>${day.items.map(rowHTML)}</div>`,
  )}${loadingLine()}`;
}

const whoBadge = (item: WikiUpdate) => {
  const who = whoOf(item);
  const sign = who === "owner" ? "user" : who === "app" ? "apps" : "vozud";
  return html`<span class="wu-who ${who}" title="${whoLabel(item)}">${icon(sign)}</span>`;
};

function rowHTML(item: WikiUpdate): Markup {
  const { id, action, entry_id, title, time, unread } = item;
  return html`<button type="button" class="wud-row ${id === review.sel && "on"} ${unread && "unread"}" data-id="${id}" ${id === review.sel && html`aria-current="true"`} onclick="${on.wudPick(id)}">${whoBadge(item)}
    <span class="wu-text"><span class="wu-title ${struck(item) && "struck"}" data-no-i18n>${title}</span><span class="wu-marks">${actionPill(action)}<span>${entry_id ? kindLabel(item) : "文件"}</span></span></span><time>${wuHM(time)}</time></button>`;
}

function wudPick(id: string): void {
  review.sel = id;
  render();
}

function wudFilter(key: Filter, select: HTMLSelectElement): void {
  review.flt[key] = select.value;
  wuRender();
  fillUp();
}

function paintDetail(keep: boolean): void {
  const detail = detailOf();
  if (!detail) return;
  const item = wuFind(review.sel);
  const { scrollTop } = detail;
  review.det = item ?? null;
  draw(detail, item ? detailHTML(item) : nothing);
  detail.scrollTop = keep ? scrollTop : 0;
}

function detailHTML(item: WikiUpdate): Markup {
  const { action, status, time, title, summary, source, quote, path, entry_id } = item;
  const change = wudChangeHTML(item);
  const actions = actionsOf(item, (kind) => on.wudAsk(kind));
  const where =
    (entry_id || !change) &&
    html`<p class="wud-file">${icon("doc")}<span data-no-i18n>${path}${entry_id && ` · ${entry_id}`}</span></p>`;
  return html`<article><header class="wud-top">${actionPill(action)}<span class="chip plain">${kindLabel(item)}</span>${Object.hasOwn(STATUS, status) && statusPill(STATUS[status]!, status)}<time><span>${wuDayLabel(time)}</span> ${wuHM(time)}</time></header>
    <h1 class="${struck(item) && "struck"}" data-no-i18n>${title}</h1>${summary && html`<p data-no-i18n>${summary}</p>`}
    <p class="wud-source">${whoBadge(item)}<b data-no-i18n>${whoLabel(item)}</b>${source && html`<span data-no-i18n>· ${source}</span>`}</p>
    ${quote && html`<blockquote data-no-i18n>${quote}</blockquote>`}${where}${change}</article>
    ${actions.text !== "" && html`<footer><div class="btns">${actions}</div><div id="wud-inl"></div></footer>`}`;
}

section.redraw = () => paintDetail(true);

function wudAsk(kind: "reject" | "revert"): void {
  const place = document.getElementById("wud-inl");
  const item = wuFind(review.sel);
  if (!place || !item) return;
  const cancel = btn("取消", on.wudCancel());
  draw(
    place,
    kind === "reject"
      ? html`<p>${REJECT}</p><input class="inp" placeholder="原因（可不填）" aria-label="原因（可不填）"><div class="btns">${cancel}${btn("标成推翻", on.wudDo(kind, theElement), "danger")}</div>`
      : html`<p data-no-i18n>${revertQuestion(item.title)}</p><div class="btns">${cancel}${btn("撤回", on.wudDo(kind, theElement), "danger")}</div>`,
  );
  (place.querySelector("input") ?? place.querySelector("button"))?.focus();
}

function wudCancel(): void {
  const place = document.getElementById("wud-inl");
  if (place) draw(place, nothing);
}

async function wudDo(kind: "reject" | "revert", button: HTMLButtonElement): Promise<void> {
  const item = wuFind(review.sel);
  if (!item) return;
  button.disabled = true;
  const why = document.querySelector<HTMLInputElement>("#wud-inl input")?.value.trim() ?? "";
  const done = kind === "reject" ? await wuReject(item, why, wudCancel) : await wuRevert(item, wudCancel);
  if (!done) button.disabled = false;
}

document.addEventListener("keydown", (event) => {
  const step = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
  if (!step || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || event.defaultPrevented)
    return;
  const list = listOf();
  if (WU.mode !== "desktop" || !list?.checkVisibility() || isMobileMode()) return;
  if (document.querySelector("[aria-modal=true]")) return;
  if (document.activeElement?.matches("input, textarea, select, [contenteditable]")) return;
  const rows = [...list.querySelectorAll<HTMLElement>(".wud-row")];
  const at = rows.findIndex(({ dataset }) => dataset.id === review.sel);
  const to = at < 0 ? 0 : at + step;
  const id = rows[to]?.dataset.id;
  if (!id) return;
  event.preventDefault();
  wudPick(id);
  const row = [...list.querySelectorAll<HTMLElement>(".wud-row")][to]!;
  row.scrollIntoView({ block: "nearest" });
  if (to >= rows.length - 2) wuLoad(false);
});

Object.assign(desktop, { render, pick: wudPick });

export const on = expose({ wudPick, wudFilter, wudAsk, wudCancel, wudDo });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
