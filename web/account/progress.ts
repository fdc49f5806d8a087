// Says how data moves from one of the owner's devices to another: the transfer that runs, what goes on in the background
// afterwards, and what the last one has brought. The panel and the page for joining show it with the same words, so this
// stands by itself: it asks nothing, keeps nothing, and brings its own look.

import { addSheet } from "../core/look/sheets";
import { esc as coreEsc, html, type Markup, nothing, type Part } from "../core/markup";
import sheet from "./progress.css" with { type: "text" };
import type { LastSync, SyncCategory, SyncProgressRec } from "./records";
import {
  ago,
  amounts,
  appendedText,
  bgLine,
  bgPct,
  cameNothing,
  etaText,
  fmtBytes,
  fmtSpeed,
  nameOf,
  num,
  pendingText,
  shareOf,
  splitUp,
  summaryLine,
  took,
  totalOf,
  within,
} from "./sync-texts";

export type { SyncProgressRec } from "./records";

interface Direction {
  /** "send" for the words of the sending side. */
  readonly side?: "send";
  /** The name of the other device. */
  readonly from?: string;
}
interface BlockOptions extends Direction {
  /** False for hosts that say the stage elsewhere. */
  readonly headline?: boolean;
  /** Follows the amounts: speed, time left. */
  readonly tailSegs?: readonly Part[];
}

const ensureCSS = (): void => addSheet("sync-progress", sheet, "sync-progress-style");

/** A line of several parts, each in an element of its own: the panel in English knows the parts, not the whole. */
export function partsHTML(parts: readonly Part[]): Markup {
  return html`${parts.filter(Boolean).map((part, i) => html`${i > 0 && " · "}<span>${part}</span>`)}`;
}

/** Puts each part of a line that is written already into an element of its own. */
export const lineHTML = (line: string): Markup => partsHTML(line.split(" · "));

/** While there is nothing to measure yet. */
const PREPARES = ["handshake", "manifest", "need"];
/** When all has come and is being written to disk. */
const SETTLES = ["assembling", "importing"];

const STAGES = new Map<string, readonly [receives: string, sends: string]>([
  ["handshake", ["正在等上一台设备交出数据…", "正在建立加密通道…"]],
  ["manifest", ["正在核对数据清单…", "正在发送数据清单…"]],
  ["need", ["正在比对本机已有的数据…", "等待对方比对已有数据…"]],
  ["assembling", ["正在落盘…", "对方正在落盘…"]],
  ["importing", ["正在落盘…", "对方正在落盘…"]],
]);

const stageOf = ({ stage }: SyncProgressRec): string => stage || "receiving";

function stageText(record: SyncProgressRec = {}, { side, from }: Direction = {}): Markup {
  const sends = side === "send";
  const known = STAGES.get(stageOf(record));
  if (known) return html`${known[sends ? 1 : 0]}`;
  const moves = num(record.total_bytes) + num(record.files_total) > 0;
  const isThere = num(record.reused_files) + num(record.pack_files) > 0;
  if (stageOf(record) === "receiving" && !moves && isThere)
    return html`${sends ? "对方本机已是最新，无需传输" : "本机已是最新，无需传输"}`;
  if (!from) return html`${sends ? "正在发送数据…" : "正在同步数据…"}`;
  return html`${sends ? "正在向" : "正在从"} <b data-no-i18n>${from}</b> 同步数据…`;
}

/** Without a percentage it says that something goes on; `thin` for the upper edge of a page. */
function bar(percent?: number | null, { thin }: { thin?: boolean } = {}): Markup {
  ensureCSS();
  const look = thin && "thin";
  if (typeof percent !== "number" || !Number.isFinite(percent))
    return html`<div class="sp-bar indet ${look}" role="progressbar" aria-label="同步进度"><i></i></div>`;
  const width = within(percent);
  return html`<div class="sp-bar ${look}" role="progressbar" aria-label="同步进度" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${Math.round(width)}"><i style="width:${width.toFixed(1)}%"></i></div>`;
}

/** The file that is moving: of a long path the end stays in sight. */
export const fileHTML = (path: string): Markup =>
  html`<div class="sp-file"><span class="lbl">正在传</span><span class="path" data-no-i18n><bdi>${path}</bdi></span></div>`;

function movingHTML({ file, cat, item }: SyncProgressRec, sends: boolean): Markup {
  if (file) return fileHTML(file);
  if (!cat && !item) return nothing;
  const entry = !!item && html`${!!cat && " · "}<span class="sp-item" data-no-i18n>${item}</span>`;
  return html`<div class="sp-now">${sends ? "正在发送：" : "正在接收："}${!!cat && html`<b>${cat}</b>`}${entry}</div>`;
}

function progressHTML(record: SyncProgressRec = {}, options: BlockOptions = {}): Markup {
  ensureCSS();
  const { headline = true, tailSegs = [], side } = options;
  const { received_bytes, total_bytes, files_total } = record;
  const stage = stageOf(record);
  const prepares = PREPARES.includes(stage);
  const settles = SETTLES.includes(stage);
  const hasNothingToMove = stage === "receiving" && num(files_total) === 0 && num(total_bytes) === 0;
  const percent = settles || hasNothingToMove ? 100 : (shareOf(received_bytes, total_bytes) ?? 0);
  const numbers = [amounts(settles ? total_bytes : received_bytes, total_bytes), ...tailSegs].filter(Boolean);
  return html`<div class="sp sp-${stage}">
    ${headline && html`<div class="sp-head">${stageText(record, options)}</div>`}
    ${bar(prepares ? undefined : percent)}
    ${!prepares && numbers.length > 0 && html`<div class="sp-num">${partsHTML(numbers)}</div>`}
    ${stage === "receiving" && movingHTML(record, side === "send")}</div>`;
}

interface Carried {
  readonly transport?: string;
}

const TRANSPORTS = new Map([
  ["lan", { cls: "lan", text: "局域网直连" }],
  ["relay", { cls: "wan", text: "公网中继" }],
]);

const transportTag = ({ transport = "" }: Carried = {}) => TRANSPORTS.get(transport);

const lanTag = (record?: Carried): string => (record?.transport === "lan" ? TRANSPORTS.get("lan")!.text : "");

function transportHTML(record?: Carried): Markup {
  const tag = transportTag(record);
  return tag ? html`<span class="sp-tag ${tag.cls}"><i class="dot"></i>${tag.text}</span>` : nothing;
}

function categoryHTML(category: SyncCategory): Markup {
  const { files, bytes, transferred_bytes } = category;
  const isHere = cameNothing(category);
  const came = num(transferred_bytes) >= num(bytes) ? "全部实传" : `其中实传 ${fmtBytes(transferred_bytes)}`;
  const numbers = partsHTML([`${num(files)} 个文件`, fmtBytes(bytes), isHere ? "本机已有" : came]);
  return html`<li><span class="n" title="${category.path}">${nameOf(category)}</span><span class="d ${isHere && "none"}">${numbers}</span></li>`;
}

function catsHTML(last: Partial<LastSync> = {}): Markup {
  ensureCSS();
  const rows = splitUp(last).came.filter(({ files, bytes }) => num(files) > 0 || num(bytes) > 0);
  const pending = pendingText(last);
  if (rows.length === 0 && !pending) return html`<p class="sp-empty">这次没有传输任何文件。</p>`;
  return html`<ul class="sp-cats" tabindex="0" aria-label="同步的数据">${rows.map(categoryHTML)}${!!pending && html`<li class="pend">${pending}</li>`}</ul>`;
}

function summaryHTML(
  last: Partial<LastSync> = {},
  { title = "已同步，正在进入…", from = last.from?.name }: { title?: string; from?: string } = {},
): Markup {
  ensureCSS();
  const ms = num(last.duration_ms);
  const appended = appendedText(totalOf(last));
  const line = partsHTML([
    !!from && html`来自 <b data-no-i18n>${from}</b>`,
    lineHTML(summaryLine(last, { appended: false })),
    ms > 0 && `用时 ${took(ms)}`,
  ]);
  return html`<div class="sp-sum">${!!title && html`<div class="sp-sum-t">${title}</div>`}<div class="sp-sum-s">${line}</div>${!!appended && html`<div class="sp-append">${appended}</div>`}${catsHTML(last)}</div>`;
}

const esc = (value: unknown): string => coreEsc(value).replaceAll("'", "&#39;");

export const SyncProgress = {
  html: progressHTML,
  stageText,
  summaryHTML,
  summaryLine,
  catsHTML,
  appendedText,
  pendingText,
  bar,
  bgLine,
  bgPct,
  lanTag,
  transportTag,
  transportHTML,
  fmtSpeed,
  etaText,
  fmtBytes,
  fmtDur: took,
  ago,
  ensureCSS,
  esc,
};
