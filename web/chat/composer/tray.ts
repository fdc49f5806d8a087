// The attachments that wait in a composer until its message is sent. Each composer has a tray of its own, and in it each
// conversation that the composer serves; files get into it by the two buttons, by pasting and by dragging. Trays live
// in memory: a reload asks first, and empties them.

import { byName, type Exposed, expose } from "../../core/by-name";
import { dataAddressOf } from "../../core/device/data-address";
import { icon } from "../../core/drawing/icons";
import { drawRows, type Row } from "../../core/drawing/keyed";
import { endWord } from "../../core/input/typing";
import { element, html, type Markup } from "../../core/markup";
import { ApiError } from "../../core/requests/daemon";
import { askBeforeReload } from "../../core/requests/unsaved";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { addressHere } from "../../files/own-files";
import { composerOf, inputOnScreen } from "./composer";
import { chatCopiedImages, chatCopiedMatch, isPictureOf } from "./copied-message";
import { onComposer } from "./drafts";
import {
  type AttLimits,
  CHAT_IMG_MIMES,
  chatAttOpts,
  chatImgFmtSize,
  countsAsPicture,
  type Refusal,
  refusalOf,
} from "./limits";
import { on as pictures } from "./pictures";
import { withoutPlace } from "./without-place";

/** One waiting attachment. */
export interface TrayItem {
  readonly id: string;
  readonly name: string;
  readonly size: number;
  /** Shown as a picture. */
  readonly image: boolean;
  readonly file: File;
  /** Shows the file from here. */
  readonly url: string;
  /** Its bytes, as requests carry them: "" until the file has been read, and for good if it can't be. */
  b64: string;
  /** A picture's measures, so that its bubble has the right shape at once; 0 if it can't be shown. */
  w: number;
  h: number;
  /** Over when the file has been read. */
  readonly read: Promise<unknown>;
}

/** The part of a tray that belongs to one conversation. */
interface TrayPlace {
  readonly key: string;
  /** By the key of its drafts. */
  readonly conversation: string;
}

const trays = new Map<string, readonly TrayItem[]>();
const nameIn = ({ key, conversation }: TrayPlace) => `${key}\n${conversation}`;
const itemsIn = (place: TrayPlace) => trays.get(nameIn(place)) ?? [];

/** Which conversation each tray serves now. The attachments of the others are there again when they are. */
const serving = new Map<string, string>();
export const trayPlace = (key: string): TrayPlace => ({ key, conversation: serving.get(key) ?? "" });

const STRIP = "cimg-tray-";
/** The tray beside a text area; "" where nothing can go along with the words. */
export const trayOf = (input: Element): string =>
  composerOf(input)?.querySelector(`[id^="${STRIP}"]`)?.id.slice(STRIP.length) ?? "";

onComposer({
  serves(input) {
    const key = trayOf(input);
    if (!key) return;
    // Files may have come before it was known whose they are.
    const before = serving.has(key) ? null : trayPlace(key);
    serving.set(key, input.dataset.draftKey ?? "");
    if (before) move(before, trayPlace(key));
    // With another partner the conversation has another composer.
    const { conversation } = trayPlace(key);
    for (const other of serving.keys()) if (other !== key) move({ key: other, conversation }, trayPlace(key));
    chatImgRenderTray(key);
  },
  moved(from, to) {
    for (const key of serving.keys()) move({ key, conversation: from }, { key, conversation: to });
  },
  beside: chatImgNames,
});
askBeforeReload(() => [...trays.values()].some((items) => items.length > 0));

function move(from: TrayPlace, to: TrayPlace): void {
  const items = itemsIn(from);
  trays.delete(nameIn(from));
  if (items.length > 0) fillTray(to, [...itemsIn(to), ...items]);
}

/** What waits in a tray; a sender takes it first, so that a failure can put it back. */
export const chatImgSnapshot = (key: string): TrayItem[] => [...itemsIn(trayPlace(key))];

/** The names of what waits in a conversation, whether or not it is on screen. */
export function chatImgNames(conversation: string): string[] {
  const there = [...trays].filter(([place]) => place.endsWith(`\n${conversation}`));
  return there.flatMap(([, items]) => items.map(({ name }) => name));
}

/** Whatever waited there gives way. */
export function fillTray(place: TrayPlace, items: readonly TrayItem[]): void {
  trays.set(nameIn(place), items);
  chatImgRenderTray(place.key);
}

export const chatImgClear = (key: string): void => fillTray(trayPlace(key), []);

/** What waits beside the words counts as typed. */
function chatImgRemove(key: string, id: string): void {
  chatImgDrop(itemsIn(trayPlace(key)).filter((item) => item.id === id));
  const strip = document.getElementById(STRIP + key);
  const input = strip && composerOf(strip)?.querySelector("textarea");
  input?.dispatchEvent(new Event("input", { bubbles: true }));
}

/** They leave their tray, whichever conversation that serves now. */
export function chatImgDrop(gone: readonly TrayItem[]): void {
  for (const [name, items] of trays) {
    if (!items.some((item) => gone.includes(item))) continue;
    const rest = items.filter((item) => !gone.includes(item));
    trays.set(name, rest);
    chatImgRenderTray(name.split("\n", 1)[0]!);
  }
}

/** Whether it waits in a tray. */
export const chatImgHolds = (item: TrayItem): boolean =>
  [...trays.values()].some((items) => items.includes(item));

/**
 * Adds files as far as the limits allow, says why the first one was refused, and returns how many were added. They wait in the
 * tray at once, and are read there: the owner may send right away.
 */
export async function chatImgAddTo(place: TrayPlace, files: Iterable<File>): Promise<number> {
  const limits = chatAttOpts(place.key);
  const added: TrayItem[] = [];
  let refused = "";
  const refuse = (name: string, { why, vars }: Refusal) => {
    refused ||= t(why, { name: name || t("这个文件"), ...vars });
  };
  // A copy: the picker empties its own list as soon as it is used again.
  for (const file of [...files]) {
    const refusal = refusalOf(file, itemsIn(place), limits);
    if (refusal) {
      refuse(file.name, refusal);
      if (refusal.full) break;
      continue;
    }
    const item = itemOf(file, limits);
    added.push(item);
    fillTray(place, [...itemsIn(place), item]);
  }
  await Promise.all(added.map(({ read }) => read));
  const lost = added.filter(({ b64 }) => !b64);
  if (lost[0]) {
    refuse(lost[0].name, UNREADABLE);
    fillTray(
      place,
      itemsIn(place).filter((item) => !lost.includes(item)),
    );
  }
  if (refused) toast(refused, "error");
  return added.length - lost.length;
}

const UNREADABLE = { why: "{name}读不出来" };

let lastItem = 0;

function itemOf(file: File, limits: AttLimits): TrayItem {
  const name = nameOf(file);
  const image = countsAsPicture(limits, file.type, name);
  const url = addressHere(file);
  // The owner's own Vozud may know where a photo was taken.
  const sent = limits.visionImg ? Promise.resolve(file) : withoutPlace(file);
  const bytes = sent.then(dataAddressOf).then(
    (address) => address.split(",")[1] ?? "",
    () => "",
  );
  const read = Promise.all([bytes, image && measure(url)]).then(([b64, measures]) => {
    Object.assign(item, { b64 }, measures);
  });
  const item: TrayItem = {
    id: `ci${++lastItem}`,
    name,
    size: file.size,
    image,
    file,
    url,
    b64: "",
    w: 0,
    h: 0,
    read,
  };
  return item;
}

function measure(url: string): Promise<{ w: number; h: number }> {
  const picture = new Image();
  picture.src = url;
  return new Promise((done) => {
    picture.onload = picture.onerror = () => done({ w: picture.naturalWidth, h: picture.naturalHeight });
  });
}

/** Others store attachments by name, and every pasted screenshot comes with the same one. */
// stays Chinese: it is a file's name
function nameOf({ name, type }: File): string {
  if (name && !/^image\.(png|jpe?g|gif|webp)$/i.test(name)) return name;
  const now = new Date().toISOString().replace(/\D/g, "").slice(0, 14);
  const extension = type.split("/")[1] || "png";
  return `截图-${now}.${extension === "jpeg" ? "jpg" : extension}`;
}

/** Where copied pictures will be: to know a photo again takes a browser seconds. */
const awaited = new Set<TrayPlace>();

/** Draws a tray into its composer, if that is on the page. */
export function chatImgRenderTray(key: string): void {
  const strip = document.getElementById(STRIP + key);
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
  const name = nameIn(trayPlace(key));
  if ([...awaited].some((place) => nameIn(place) === name))
    rows.push({ key: "awaited", markup: html`<span class="cimg-sum">载入中…</span>` });
  drawRows(strip, rows);
  strip.classList.toggle("hidden", rows.length === 0);
  byName.mcSync?.(strip);
}

function itemHTML(key: string, { id, name, size, image, url }: TrayItem): Markup {
  const tip = `${name} · ${chatImgFmtSize(size)}`;
  const shown = image
    ? html`<button type="button" class="cimg-thumb" title="${tip}" data-no-i18n onclick="${pictures.chatImgOpen(url, name)}"><img src="${url}" alt="${name}"></button>`
    : html`<span class="cimg-file" title="${tip}" data-no-i18n>${icon("doc")}<span class="cut">${name}</span></span>`;
  return html`<span class="cimg-item">${shown}<button type="button" class="cimg-x" title="移除" onclick="${on.chatImgRemove(key, id)}">${icon("x")}</button></span>`;
}

export const chatImgBtnHTML = (key: string): Markup =>
  html`<button type="button" class="icon-btn" title="发送图片（也可以直接 Ctrl+V 粘贴或拖进来）" onclick="${on.chatImgPick(key)}">${icon("image")}</button>`;

export const chatFileBtnHTML = (key: string): Markup =>
  html`<button type="button" class="icon-btn" title="发送文件" onclick="${on.chatFilePick(key)}">${icon("clip")}</button>`;

const chatImgPick = (key: string): void => pick(trayPlace(key), CHAT_IMG_MIMES.join());
const chatFilePick = (key: string): void => pick(trayPlace(key), "");

let picker: HTMLInputElement | undefined;

function pick(place: TrayPlace, accept: string): void {
  const input = (picker ??= document.body.appendChild(element(html`<input type="file" multiple hidden>`)));
  input.accept = accept;
  // Emptied, so that choosing the same file again counts as a change.
  input.value = "";
  input.onchange = () => chatImgAddTo(place, input.files!);
  input.click();
}

/** Which tray a composer fills; one that stays on the page may change hands. */
const fills = new WeakMap<Element, string>();

/** Lets a composer take files that are pasted into it, or dragged onto it or the messages above. */
export function chatImgWire(key: string, inputId: string, dropId: string): void {
  const composer = document.getElementById(dropId) ?? document.getElementById(inputId);
  if (!composer) return;
  const wired = fills.has(composer);
  fills.set(composer, key);
  if (wired) return;

  composer.addEventListener("paste", async (event) => {
    const files = [...(event.clipboardData?.files ?? [])];
    const copied = chatCopiedMatch(event.clipboardData, files);
    if (!copied && (files.length === 0 || isPictureOfText(event.clipboardData!))) return;
    event.preventDefault();
    // The composer may belong to another conversation by the time the pictures are here.
    const place = trayPlace(fills.get(composer)!);
    if (!copied) return chatImgAddTo(place, files);
    chatInsertText(document.getElementById(inputId) as HTMLTextAreaElement, copied.text);
    awaited.add(place);
    chatImgRenderTray(place.key);
    const isIt = copied.isComing || !files[0] || (await isPictureOf(copied, files[0]));
    const pasted = isIt ? await chatCopiedImages(copied.imgs) : files;
    awaited.delete(place);
    chatImgRenderTray(place.key);
    chatImgAddTo(place, pasted);
  });
}

/** Spreadsheets and word processors hand over a picture of the text that was copied. A copied picture may have its address. */
export function isPictureOfText(pasted: DataTransfer): boolean {
  const { body } = new DOMParser().parseFromString(pasted.getData("text/html"), "text/html");
  return [body.textContent, pasted.getData("text/plain")].every((text) => text!.trim() !== "");
}

/** Text that is dragged into the text area is the browser's business. */
const bringsFiles = (event: DragEvent) => !!event.dataTransfer?.types.includes("Files");

/** The composer that takes what is dragged there. A picture out of the messages isn't for them. */
function takerOf({ target, dataTransfer }: DragEvent): Element | null | undefined {
  const place = target as Element;
  const isForMessages = place.closest("[data-conversation]") && !dataTransfer!.types.includes("text/html");
  const taker = composerOf((isForMessages && inputOnScreen()) || place);
  return taker && fills.has(taker) ? taker : undefined;
}

let taker: Element | null | undefined;
function showTaker(next?: typeof taker): void {
  if (next === taker) return;
  taker?.classList.remove("cimg-over");
  next?.classList.add("cimg-over");
  taker = next;
}

// Elsewhere the browser would open the file in place of the panel.
for (const type of ["dragover", "drop"] as const)
  addEventListener(type, (event) => {
    if (event.defaultPrevented || !bringsFiles(event)) return;
    event.preventDefault();
    const composer = takerOf(event);
    showTaker(type === "dragover" ? composer : undefined);
    if (!composer) event.dataTransfer!.dropEffect = "none";
    else if (type === "drop") chatImgAddTo(trayPlace(fills.get(composer)!), event.dataTransfer!.files);
  });
addEventListener("dragleave", ({ relatedTarget }) => relatedTarget || showTaker());

/** Types a text at the caret, so that the owner can undo it. */
function chatInsertText(input: HTMLTextAreaElement, text: string): void {
  if (!text) return;
  input.focus();
  endWord(input);
  if (document.execCommand("insertText", false, text)) return;
  input.setRangeText(text, input.selectionStart, input.selectionEnd, "end");
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

interface Upload {
  readonly name: string;
  /** The bytes in base64. */
  readonly data: string;
}

/** Its file must have been read. One that can't be is refused, as the daemon would refuse it. */
export function uploadOf({ name, b64 }: TrayItem): Upload {
  if (!b64) throw Object.assign(new ApiError(t(UNREADABLE.why, { name })), { status: 400 });
  return { name, data: b64 };
}

/** What a message to the Vozud or to an agent carries beside its text. */
export function chatOwnerAttPayload(items: readonly TrayItem[]): { images?: Upload[]; files?: Upload[] } {
  const images = items.filter(({ image }) => image).map(uploadOf);
  const files = items.filter(({ image }) => !image).map(uploadOf);
  return { ...(images.length > 0 && { images }), ...(files.length > 0 && { files }) };
}

export const on = expose({ chatImgPick, chatFilePick, chatImgRemove });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
