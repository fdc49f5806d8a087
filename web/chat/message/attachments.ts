// Pictures and files inside message bubbles, the same in every conversation: pictures as a grid above the text, files
// as cards below it, and what is still arriving as a card that says how far it is.

import { theElement, theEvent } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { t } from "../../core/words/labels";
import { on as links } from "../../files/links";
import { fileNameHTML, fileTypeIconName, on as names } from "../../files/names";
import { nearest } from "../../files/own-files";
import { chatAttIsImageName, chatImgFmtSize } from "../composer/limits";
import { on as pictures } from "../composer/pictures";
import { chatQuoteHTML } from "../composer/quotes";
import type { TrayItem } from "../composer/tray";
import type { OwnerMsg } from "../records";
import "./picture-queue";

/** What a bubble draws for one attachment. */
export interface AttachmentItem {
  /** Where the bytes are; a file without an address can't be opened yet. */
  readonly url?: string;
  readonly name: string;
  readonly size?: number;
  readonly image?: boolean;
  /** The picture's measures, as far as the daemon knows them. */
  readonly w?: number;
  readonly h?: number;
  /** It is still arriving from a friend, in so many parts. */
  readonly pending?: boolean;
  readonly prog?: Progress | null;
}

export interface Progress {
  readonly got: number;
  readonly total: number;
  readonly stalled: boolean;
}

/** The inside of a bubble, and the class that the bubble takes for it: "", or a name with a blank in front. */
export interface BubbleInner {
  readonly html: Markup;
  readonly cls: "" | " cimg-only" | " catt-only";
}

export function chatImgOfMsg({ images = [] }: OwnerMsg): AttachmentItem[] {
  return images.map(({ id, name, w, h }) => ({
    url: `/api/autonomy/chat/images/${encodeURIComponent(id)}`,
    name: name || t("图片"),
    image: true,
    w,
    h,
  }));
}

export function chatFilesOfMsg({ files = [] }: OwnerMsg): AttachmentItem[] {
  return files.map(({ id, name, size }) => ({
    url: `/api/autonomy/chat/files/${encodeURIComponent(id)}?name=${encodeURIComponent(name)}`,
    name: name || t("附件"),
    size,
  }));
}

/** Pictures as thumbnails. The room of a single one is reserved by its measures before it has loaded; then its own shape
 *  counts, since some daemons measure a phone's photo before it is turned upright. */
function chatImgBubbleHTML(items: readonly AttachmentItem[]): Markup {
  if (items.length === 0) return nothing;
  const one = items.length === 1;
  const cells = items.map(({ url: address = "", name, w, h }) => {
    const url = nearest(address);
    const room = one && !!w && !!h && html` width="${w}" height="${h}"`;
    const takesTurns = url.startsWith("/") && html` loading="lazy"`;
    return html`<button type="button" class="cimg-cell" onclick="${pictures.chatImgOpen(url, name, theElement)}"><img src="${url}" alt="${name}"${takesTurns}${room}></button>`;
  });
  return html`<div class="cimg-grid${one && " one"}">${cells}</div>`;
}

/** A file, or whatever is still arriving. */
const fileCard = (item: AttachmentItem): Markup =>
  item.pending
    ? card(item, "clock", progressLine(item))
    : card(item, item.url ? fileTypeIconName(item.name) : "doc", sizeLine(item));

const sizeLine = ({ size }: AttachmentItem) => !!size && html`<small>${chatImgFmtSize(size)}</small>`;

function card({ url, name, pending }: AttachmentItem, picture: IconName, line: Markup | false): Markup {
  const inner = html`${icon(picture)}<span class="catt-what">${fileNameHTML(name)}${line}</span>`;
  const body =
    url && !pending
      ? html`<a class="catt-in" href="${url}" download="${name}" data-name="${name}" onclick="return ${links.fileLinkOpen(theElement, theEvent)}">${inner}</a>
    <button type="button" class="icon-btn" title="${t("下载")}" onclick="${names.fileDownload(url, name)}">${icon("download")}</button>`
      : html`<div class="catt-in">${inner}</div>`;
  return html`<div class="catt-file" data-name="${name}" title="${name}">${body}</div>`;
}

/** How much of an attachment has arrived; older daemons and small attachments report nothing. */
function progressLine({ size, prog }: AttachmentItem): Markup | false {
  if (!prog) return sizeLine({ name: "", size });
  const got = Math.max(0, prog.got);
  const total = Math.max(0, prog.total);
  const share = total && Math.min(100, Math.round((got / total) * 100));
  const parts = `${got}/${total}`;
  const all = size ? ` · ${chatImgFmtSize(size)}` : "";
  if (!prog.stalled && (!got || !total)) return html`<small>${t("等待接收")}${all}</small>`;
  const words = prog.stalled
    ? html`<small>${t("接收中断")}${total > 0 && ` · ${parts}`}</small>`
    : html`<small><b>${t(`接收中 ${parts}`)}</b>${all}</small>`;
  return html`${words}${total > 0 && html`<span class="bar catt-bar${prog.stalled && " stalled"}"><i style="width:${share}%"></i></span>`}`;
}

/** A bubble with its text and whatever came along, in every kind of conversation. */
export function chatAttsBubbleInner(atts: readonly (AttachmentItem | null)[], text: Markup): BubbleInner {
  const items = atts.filter((item) => item !== null);
  const arrived = items.filter(({ image, pending }) => image && !pending);
  // Above the text as well, so that nothing changes its place when they arrive.
  const arriving = items.filter(({ image, pending }) => image && pending);
  const files = items.filter(({ image }) => !image);
  const bare = text.text === "";
  const onlyPictures = bare && arrived.length > 0 && arrived.length === items.length;
  const onlyCard = bare && items.length === 1;
  return {
    html: html`${chatImgBubbleHTML(arrived)}${arriving.map(fileCard)}${text}${files.map(fileCard)}`,
    cls: onlyPictures ? " cimg-only" : onlyCard ? " catt-only" : "",
  };
}

/** A bubble of the owner's conversation with the Vozud. */
export const chatOwnerBubbleInner = (
  imgs: readonly AttachmentItem[],
  files: readonly AttachmentItem[],
  text: Markup,
): BubbleInner => chatAttsBubbleInner([...imgs, ...files], text);

/** The owner's bubble while its message is on its way. Its files can't be opened yet. */
export const chatOwnerPendingInner = (body: string, items: readonly TrayItem[]): BubbleInner =>
  chatAttsBubbleInner(items.map(comingItem), chatQuoteHTML(body));

/** What its owner has just sent, and only they can see yet. */
export const comingItem = (item: TrayItem): AttachmentItem =>
  item.image ? item : { name: item.name, size: item.size };

/** What stands above and below the text of the Vozud's reply. */
export function chatOutAttHTML(m: OwnerMsg): { top: Markup; bottom: Markup } {
  return {
    top: chatImgBubbleHTML(chatImgOfMsg(m)),
    bottom: html`${chatFilesOfMsg(m).map(fileCard)}`,
  };
}

interface AgentFile {
  readonly key: string;
  readonly name: string;
  readonly image?: boolean;
  readonly w?: number;
  readonly h?: number;
  readonly size?: number;
}

/** A bubble of a conversation with a named agent, either side. */
export function agentReplyInner(
  agent: string,
  m: { files?: readonly AgentFile[] },
  text: Markup,
): BubbleInner {
  const at = `/api/a2a/agents/${encodeURIComponent(agent)}/files/`;
  const items = (m.files ?? []).map((file) => ({ ...file, url: at + encodeURIComponent(file.key) }));
  return chatAttsBubbleInner(items, text);
}

/** An attachment's name in lists, where nothing else of the message is shown. */
export const chatAttLabel = (name: string): string =>
  `[${t(chatAttIsImageName(name) ? "图片" : "附件")} ${name}]`;
