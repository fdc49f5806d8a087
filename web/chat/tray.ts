// The attachments that wait in a composer until its message is sent. Each composer has a tray of its own; files get
// into it by the two buttons, by pasting and by dragging. Trays live in memory: a reload empties them.

import { byName, type Exposed, expose } from "../core/by-name";
import { toast } from "../core/feedback";
import { icon } from "../core/icons";
import { drawRows, type Row } from "../core/keyed";
import { t } from "../core/labels";
import { element, html, type Markup } from "../core/markup";
import {
  type AttLimits,
  CHAT_IMG_MIMES,
  chatAttOpts,
  chatImgFmtSize,
  countsAsPicture,
  refusalOf,
} from "./attachment-limits";
import { chatCopiedImages, chatCopiedMatch, isPictureOf } from "./copied-message";
import { on as lightbox } from "./lightbox";

/** One waiting attachment. */
export interface TrayItem {
  readonly id: string;
  readonly name: string;
  readonly size: number;
  /** Shown as a picture. */
  readonly image: boolean;
  /** Shows the file before it is uploaded, for as long as the item is in use. */
  readonly url: string;
  /** Its bytes, as requests carry them. */
  readonly b64: string;
  /** A picture's measures, so that its bubble has the right shape at once; 0 if it can't be shown. */
  readonly w: number;
  readonly h: number;
}

const trays = new Map<string, readonly TrayItem[]>();

/** What waits in a tray; a sender takes it first, so that a failure can put it back. */
export const chatImgSnapshot = (key: string): TrayItem[] => [...(trays.get(key) ?? [])];

export const chatImgCount = (key: string): number => chatImgSnapshot(key).length;

function fill(key: string, items: readonly TrayItem[]): void {
  trays.set(key, items);
  chatImgRenderTray(key);
}

export function chatImgClear(key: string): void {
  fill(key, []);
}

/** Puts attachments back after a failed send, in place of whatever the tray holds. */
export function chatImgRestore(key: string, items: readonly TrayItem[]): void {
  if (items.length > 0) fill(key, items.slice(0, chatAttOpts(key).maxCount));
}

function chatImgRemove(key: string, id: string): void {
  fill(
    key,
    chatImgSnapshot(key).filter((item) => item.id !== id),
  );
}

/** Adds files as far as the limits allow, says why the first one was refused, and returns how many were added. */
export async function chatImgAdd(key: string, files: Iterable<File>): Promise<number> {
  const limits = chatAttOpts(key);
  let added = 0;
  let refused = "";
  // A copy: the picker empties its own list as soon as it is used again.
  for (const file of [...files]) {
    const refusal = refusalOf(file, chatImgSnapshot(key), limits);
    const item = refusal ? null : await itemOf(file, limits).catch(() => null);
    if (item) {
      trays.set(key, [...chatImgSnapshot(key), item]);
      added++;
      continue;
    }
    const { why, vars, full } = refusal ?? { why: "{name}读不出来" };
    refused ||= t(why, { name: file.name || t("这个文件"), ...vars });
    if (full) break;
  }
  chatImgRenderTray(key);
  if (refused) toast(refused, "error");
  return added;
}

let lastItem = 0;

/** Lets go of a file once neither a tray nor a message on its way holds its item any more. */
const unused = new FinalizationRegistry<string>((url) => URL.revokeObjectURL(url));

async function itemOf(file: File, limits: AttLimits): Promise<TrayItem> {
  const b64 = await readBase64(file);
  const name = nameOf(file);
  const image = countsAsPicture(limits, file.type, name);
  const url = URL.createObjectURL(file);
  const measures = image ? await measure(url) : { w: 0, h: 0 };
  const item = { id: `ci${++lastItem}`, name, size: file.size, image, url, b64, ...measures };
  unused.register(item, url);
  return item;
}

function readBase64(file: File): Promise<string> {
  return new Promise((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result).split(",")[1] ?? "");
    reader.onerror = failed;
    reader.readAsDataURL(file);
  });
}

function measure(url: string): Promise<{ w: number; h: number }> {
  const picture = new Image();
  picture.src = url;
  return new Promise((done) => {
    picture.onload = picture.onerror = () => done({ w: picture.naturalWidth, h: picture.naturalHeight });
  });
}

/** Others store attachments by name, and every pasted screenshot comes with the same one. */
function nameOf({ name, type }: File): string {
  if (name && !/^image\.(png|jpe?g|gif|webp)$/i.test(name)) return name;
  const now = new Date().toISOString().replace(/\D/g, "").slice(0, 14);
  const extension = type.split("/")[1] || "png";
  return `截图-${now}.${extension === "jpeg" ? "jpg" : extension}`;
}

/** Draws a tray into its composer, if that is on the page. */
export function chatImgRenderTray(key: string): void {
  const strip = document.getElementById(`cimg-tray-${key}`);
  if (!strip) return;
  const items = chatImgSnapshot(key);
  const rows: Row[] = items.map((item) => ({ key: item.id, markup: itemHTML(key, item) }));
  if (items.length > 0) {
    const size = chatImgFmtSize(items.reduce((sum, item) => sum + item.size, 0));
    const count = t("{count}/{most} 个 · {size}", {
      count: items.length,
      most: chatAttOpts(key).maxCount,
      size,
    });
    rows.push({ key: "sum", markup: html`<span class="cimg-sum">${count}</span>` });
  }
  drawRows(strip, rows);
  strip.classList.toggle("hidden", items.length === 0);
  byName.mcSync?.(strip);
}

function itemHTML(key: string, { id, name, size, image, url }: TrayItem): Markup {
  const tip = `${name} · ${chatImgFmtSize(size)}`;
  const shown = image
    ? html`<button type="button" class="cimg-thumb" title="${tip}" data-no-i18n onclick="${lightbox.chatImgOpen(url, name)}"><img src="${url}" alt="${name}"></button>`
    : html`<span class="cimg-file" title="${tip}" data-no-i18n>${icon("doc")}<span class="cut">${name}</span></span>`;
  return html`<span class="cimg-item">${shown}<button type="button" class="cimg-x" title="移除" onclick="${on.chatImgRemove(key, id)}">${icon("x")}</button></span>`;
}

export const chatImgBtnHTML = (key: string): Markup =>
  html`<button type="button" class="icon-btn" title="发送图片（也可以直接 Ctrl+V 粘贴或拖进来）" onclick="${on.chatImgPick(key)}">${icon("image")}</button>`;

export const chatFileBtnHTML = (key: string): Markup =>
  html`<button type="button" class="icon-btn" title="发送文件" onclick="${on.chatFilePick(key)}">${icon("clip")}</button>`;

const chatImgPick = (key: string): void => pick(key, CHAT_IMG_MIMES.join());
const chatFilePick = (key: string): void => pick(key, "");

let picker: HTMLInputElement | undefined;

function pick(key: string, accept: string): void {
  const input = (picker ??= document.body.appendChild(element(html`<input type="file" multiple hidden>`)));
  input.accept = accept;
  // Emptied, so that choosing the same file again counts as a change.
  input.value = "";
  input.onchange = () => chatImgAdd(key, input.files!);
  input.click();
}

/** Which tray a composer fills; one that stays on the page may change hands. */
const fills = new WeakMap<Element, string>();

/** Lets a composer take files that are pasted into it or dragged onto it. */
export function chatImgWire(key: string, inputId: string, dropId: string): void {
  const composer = document.getElementById(dropId) ?? document.getElementById(inputId);
  if (!composer) return;
  const wired = fills.has(composer);
  fills.set(composer, key);
  if (wired) return;
  const over = (on: boolean) => composer.classList.toggle("cimg-over", on);

  composer.addEventListener("paste", async (event) => {
    const files = [...(event.clipboardData?.files ?? [])];
    const copied = chatCopiedMatch(event.clipboardData, files);
    if (!copied && files.length === 0) return;
    event.preventDefault();
    // The composer may belong to another conversation by the time the pictures are here.
    const key = fills.get(composer)!;
    if (!copied || (files[0] && !(await isPictureOf(copied, files[0])))) return chatImgAdd(key, files);
    chatInsertText(document.getElementById(inputId) as HTMLTextAreaElement, copied.text);
    chatImgAdd(key, await chatCopiedImages(copied.imgs));
  });
  composer.addEventListener("dragover", (event) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    over(true);
  });
  composer.addEventListener("dragleave", (event) => {
    if (!composer.contains(event.relatedTarget as Node | null)) over(false);
  });
  composer.addEventListener("drop", (event) => {
    if (!bringsFiles(event)) return;
    event.preventDefault();
    over(false);
    chatImgAdd(fills.get(composer)!, event.dataTransfer!.files);
  });
}

/** Text that is dragged into the text area is the browser's business. */
const bringsFiles = (event: DragEvent) => !!event.dataTransfer?.types.includes("Files");

/** Types a text at the caret, so that the owner can undo it. */
function chatInsertText(input: HTMLTextAreaElement, text: string): void {
  if (!text) return;
  input.focus();
  if (document.execCommand("insertText", false, text)) return;
  input.setRangeText(text, input.selectionStart, input.selectionEnd, "end");
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

interface Upload {
  readonly name: string;
  /** The bytes in base64. */
  readonly data: string;
}

export const uploadOf = ({ name, b64 }: TrayItem): Upload => ({ name, data: b64 });

/** What a message to the Vozud or to an agent carries beside its text. */
export function chatOwnerAttPayload(items: readonly TrayItem[]): { images?: Upload[]; files?: Upload[] } {
  const images = items.filter(({ image }) => image).map(uploadOf);
  const files = items.filter(({ image }) => !image).map(uploadOf);
  return { ...(images.length > 0 && { images }), ...(files.length > 0 && { files }) };
}

export const on = expose({ chatImgPick, chatFilePick, chatImgRemove });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
