// A markdown document as one long picture to share: first as a preview, then as a PNG to download. In the Android app,
// the app photographs the page while that holds nothing but the document, and hands the picture on.

import { type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { icon } from "../../core/drawing/icons";
import { addSheet } from "../../core/look/sheets";
import { draw, element, html, type Markup, replace } from "../../core/markup";
import { btn, cross } from "../../core/page-parts/buttons";
import { deed } from "../../core/requests/deed";
import { fit, oneOf, type Shaped } from "../../core/shape";
import { FVS_GUIDE } from "../../core/site";
import { stored } from "../../core/stored";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { toast } from "../../core/toasts/toast";
import { mdShareAvailable } from "../can-share";
import { markdownHTML } from "../markdown";
import { saveAs } from "../names";
import { viewer } from "../viewer/state";
import { pictureOf, picturesThere } from "./long-picture";
import sheet from "./share.css" with { type: "text" };

addSheet("share", sheet);

interface ShareDoc {
  readonly text: string;
  /** What the picture is called. */
  readonly title?: string;
  /** Where the document lies, for what it refers to. */
  readonly url?: string;
}

const ME = { name: "", name_placeholder: false, fingerprint: "" };
/** The preview doesn't wait longer for a name. */
const PATIENCE_MS = 3000;

/** The owner as others know them by now; nobody without an answer, and then the picture goes without them. */
async function readMe(): Promise<Shaped<typeof ME> | undefined> {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  try {
    const reply = await fetch("/api/a2a/status", { cache: "no-store", signal });
    return reply.ok ? fit(ME, await reply.json()) : undefined;
  } catch {
    return undefined;
  }
}

const signed = stored("qz.mdshare.signed", oneOf("1", "0"));

let layer: Layer | undefined;
/** What the picture is going to be called. */
let title = "";
/** Nothing while the owner has no name that they chose. */
let name = "";
let isNameRead = false;

const overlay = () => document.getElementById("fvshare");

/** Shows the document as it will be in the picture. */
export async function mdShareOpen(doc: ShareDoc): Promise<void> {
  if (typeof doc?.text !== "string" || !mdShareAvailable()) return;
  const cover = overlay() ?? openCover();
  cover.className = "fvs";
  draw(cover, html`${barHTML()}<div class="spin">载入中…</div>`);
  const me = await readMe();
  if (!cover.isConnected) return;
  title = doc.title || "文档";
  isNameRead = me !== undefined;
  const owner = me ?? ME;
  name = owner.name_placeholder ? "" : owner.name;
  const actions = html`${signButton()}${btn("分享", on.fvShareGo(), "main", "share")}`;
  draw(
    cover,
    html`${barHTML(actions)}<div class="fvs-scroll" tabindex="0">${sheetHTML(doc, owner.fingerprint)}</div>`,
  );
  // In a picture there is nothing to follow.
  for (const link of cover.querySelectorAll(".fv-md a")) link.removeAttribute("href");
}

function openCover(): HTMLElement {
  const cover = element(html`<div id="fvshare" aria-label="分享长图"></div>`);
  document.body.append(cover);
  layer = openLayer({ element: cover, close: fileViewerShareClose, mark: "fileShare" });
  return cover;
}

function fileViewerShareClose(): void {
  endCapture();
  overlay()?.remove();
  layer?.close();
  layer = undefined;
}

const barHTML = (actions?: Markup): Markup =>
  html`<header class="fvs-bar"><b>分享长图</b>${actions}${cross(on.fileViewerShareClose())}</header>`;

const isSigned = () => name !== "" && signed.get() === "1";

function signButton(): Markup {
  const hint = !name
    ? isNameRead
      ? "还没设置名字，长图上署不了名"
      : "没能读到你的名字，这次署不了名"
    : isSigned()
      ? `长图顶部写着「${name}的澄枢分身」，点一下去掉`
      : "点一下在长图顶部署上你的名字";
  return html`<button type="button" class="btn quiet fvs-sign ${isSigned() && "on"}" title="${hint}" aria-pressed="${String(isSigned())}" ${!name && "disabled"} onclick="${on.fvShareSign(!isSigned())}">${isSigned() && icon("check")}署名</button>`;
}

/** Puts the owner's name on the picture, or takes it off; this device remembers which. */
function fvShareSign(wanted: boolean): void {
  const cover = overlay();
  if (!cover || cover.classList.contains("busy") || !name) return;
  signed.set(wanted ? "1" : "0");
  cover.querySelector(".fvs-sheet")!.classList.toggle("fvs-anon", !wanted);
  replace<HTMLElement>(cover.querySelector(".fvs-sign")!, signButton()).focus();
}

function sheetHTML({ text, url = "" }: ShareDoc, fingerprint: string): Markup {
  const guide = /^[\w-]{22}$/.test(fingerprint) ? `${FVS_GUIDE}&ref=${fingerprint}` : FVS_GUIDE;
  return html`<article class="fvs-sheet ${!isSigned() && "fvs-anon"}">
    <header><img src="/logo.png" alt="澄枢">${name && html`<span>${name}的澄枢分身</span>`}</header>
    <div class="md fv-md file-prev-md" data-no-i18n>${markdownHTML(text, url)}</div>
    <footer><p><b>这份内容由澄枢分身整理</b><small>Quazel · ${new URL(FVS_GUIDE).host}</small></p>
      <figure><img src="/api/qr.svg?text=${encodeURIComponent(guide)}" alt=""><figcaption>扫码下载澄枢</figcaption></figure></footer></article>`;
}

async function fvShareGo(): Promise<void> {
  const cover = overlay();
  if (!cover || cover.classList.contains("busy")) return;
  cover.classList.add("busy");
  if (host.QuazelLocal?.shareLongImage) return letAppCapture(cover);
  const picture = await deed("没生成出来：{message}", () =>
    pictureOf(cover.querySelector<HTMLElement>(".fvs-sheet")!, sheet),
  );
  // Whoever has closed the preview meanwhile doesn't want it any more.
  if (!cover.isConnected) return;
  cover.classList.remove("busy");
  if (!picture) return;
  const file = `${title}-澄枢分享.png`;
  saveAs(picture, file);
  fileViewerShareClose();
  toast(`已下载 ${file}`);
}

const CAPTURE_MS = 30_000;
let patience: ReturnType<typeof setTimeout> | undefined;

/** While the document's root has this class, the picture is all that there is on the page. */
const CAPTURED = "fvs-cap";

async function letAppCapture(cover: HTMLElement): Promise<void> {
  document.documentElement.classList.add(CAPTURED);
  await picturesThere(cover);
  if (!cover.isConnected) return;
  scrollTo(0, 0);
  await laidOut();
  if (!cover.isConnected) return;
  patience = setTimeout(__qzShareDone, CAPTURE_MS, false);
  try {
    host.QuazelLocal!.shareLongImage!(title);
  } catch {
    __qzShareDone(false);
  }
}

/** Two frames have passed, or as much time: a page in the background gets none. */
async function laidOut(): Promise<void> {
  const frames = new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  await Promise.race([frames, wait(400)]);
  await wait(150);
}

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

function endCapture(): void {
  clearTimeout(patience);
  document.documentElement.classList.remove(CAPTURED);
}

/** The app says how it went, and perhaps something for the owner. */
function __qzShareDone(ok: boolean, message?: string): void {
  endCapture();
  if (ok) {
    fileViewerShareClose();
    if (message) toast(message);
  } else {
    overlay()?.classList.remove("busy");
    toast(message || "没截成", "error");
  }
}

/** Shares the document that is open in the viewer. */
async function fileViewerShare(): Promise<void> {
  const { file } = viewer;
  if (file?.text === undefined) return;
  file.onEnd(fileViewerShareClose);
  await mdShareOpen({ text: file.text, title: file.name.replace(/\.(md|markdown)$/i, ""), url: file.url });
}

export const on = expose({
  mdShareOpen,
  fileViewerShare,
  fileViewerShareClose,
  fvShareSign,
  fvShareGo,
  __qzShareDone,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
