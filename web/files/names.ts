// What the panel knows of a file by its name and address: its type, what to call it, where to download it. Lists and
// messages name files long before the viewer is there.

import { isWebAddress } from "../core/address";
import { type Exposed, expose } from "../core/by-name";
import { host } from "../core/device/host";
import { type IconName, icon } from "../core/drawing/icons";
import { html, type Markup } from "../core/markup";
import { t } from "../core/words/labels";
import { forAll } from "./own-files";

/** The daemon's addresses of files, as links write them. */
export const FV_FILE_API =
  /^\/api\/(?:matters\/[^/?#]+\/files\/|autonomy\/chat\/(?:files|images)\/|a2a\/(?:agents\/[^/?#]+\/files\/|artifact\?)|files\/dl\?)/;

/** "pdf" for "Plan.PDF?v=2", which is an address, and "md" for "Plan #3.md", which isn't; "" without a dot. */
export function fvExt(name = ""): string {
  const found = /\.(\w*[a-z]\w*)$/i.exec(name) ?? /\.([^.]*)$/.exec(name.replace(/[?#].*/s, ""));
  return found ? found[1]!.toLowerCase() : "";
}

/** Turns `{ image: "png jpg" }` into a table that is asked by extension. */
export function byExtension<const T extends string>(table: Readonly<Record<T, string>>): Map<string, T> {
  const lists = Object.entries(table) as [T, string][];
  return new Map(lists.flatMap(([kind, extensions]) => extensions.split(" ").map((ext) => [ext, kind])));
}

const TYPES = byExtension({
  filepdf: "pdf",
  image: "png jpg jpeg gif webp bmp svg",
  sheet: "xls xlsx csv tsv",
  slides: "ppt pptx key",
  archive: "zip rar 7z gz tar tgz",
  word: "doc docx rtf odt pages",
  markdown: "md markdown",
  text: "txt log text",
  audio: "mp3 m4a wav aac flac ogg amr",
  video: "mp4 mov mkv avi webm m4v",
  code: "json yaml yml js ts py go sh html css xml sql",
});

export const fileTypeIconName = (name = ""): IconName => TYPES.get(fvExt(name)) ?? "doc";

/** The icon of a file's type, in the colour of that type. */
export function fileTypeIcon(name = ""): Markup {
  const type = fileTypeIconName(name);
  return html`<span class="fv-ti fv-ti-${type}">${icon(type)}</span>`;
}

/** A name that gets shorter where there is little room, but never loses its extension. */
export function fileNameHTML(name = ""): Markup {
  const dot = name.lastIndexOf(".");
  const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ""];
  return html`<span class="fv-nm" data-one-line title="${name}" data-no-i18n><span class="fv-nb">${base}</span>${extension && html`<span class="fv-ne">${extension}</span>`}</span>`;
}

/** What to call the file behind an address; a link may say it itself. */
export function fileNameOf(url = "", link?: Element | null): string {
  const said = link?.getAttribute("data-name") || parameter(url, "name");
  if (said) return said;
  const path = url.replace(/[?#].*/s, "");
  const last = path.slice(path.lastIndexOf("/") + 1);
  if (last.includes(".") && !path.endsWith("/api/files/dl")) {
    // Attachments are kept under their digest, which means nothing to anybody.
    return withBlanks(last).replace(/^[0-9a-f]{64}(?=\.)/, t("附件"));
  }
  return parameter(url, "path").split("/").at(-1) || link?.textContent?.trim() || t("文件");
}

const parameter = (url: string, name: string) =>
  withBlanks(new RegExp(`[?&]${name}=([^&#]*)`).exec(url)?.[1] ?? "");

/** Some addresses write blanks as "+". */
const withBlanks = (text: string) => decoded(text, text.replaceAll("+", " "));

/** Undoes percent escapes; a text with a broken one stays as it is. */
export function decoded(text: string, escaped = text): string {
  try {
    return decodeURIComponent(escaped);
  } catch {
    return text;
  }
}

/** The address that answers with a download. */
export function fileDlURL(nearest = ""): string {
  const url = forAll(nearest);
  // Pictures that aren't sent yet are their own bytes.
  if (/^(?:blob|data):|[?&]dl=1(?:&|$)/i.test(url)) return url;
  const address = url.replace(/#.*/s, "");
  return `${address}${address.includes("?") ? "&" : "?"}dl=1`;
}

export function fileDownload(url: string, name = ""): void {
  const address = fileDlURL(url);
  try {
    if (host.QuazelLocal?.download) {
      host.QuazelLocal.download(address, name);
      return;
    }
  } catch {
    // The browser can do it as well.
  }
  downloadByLink(address, name);
}

function downloadByLink(address: string, name: string): void {
  const link = document.createElement("a");
  Object.assign(link, { href: address, download: name, rel: "noopener", hidden: true });
  // What lies elsewhere is opened rather than saved, and that mustn't take the panel's place.
  if (isWebAddress(link.href) && link.origin !== location.origin) link.target = "_blank";
  document.body.append(link);
  link.click();
  link.remove();
}

const UNTIL_TAKEN_MS = 1000;

/** Downloads something that was made here. A large file takes the browser longer. */
export function saveAs(file: Blob, name: string, untilTakenMs = UNTIL_TAKEN_MS): void {
  const address = URL.createObjectURL(file);
  downloadByLink(address, name);
  setTimeout(() => URL.revokeObjectURL(address), untilTakenMs);
}

export const on = expose({
  fileDownload,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
