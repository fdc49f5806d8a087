// What hangs on a report: pictures, which open over the page, and files, which open in the file viewer.

import { theElement, theEvent } from "../../core/by-name";
import { html, type Markup, nothing } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { fit } from "../../core/shape";
import { t } from "../../core/words/labels";
import { on as links } from "../../files/links";
import { on as previews } from "./lightbox";

/**
 * An attachment after `_fbNormalizeAtt`, the form that the drawing functions below expect.
 */
interface Attachment {
  readonly name: string;
  readonly mime: string;
  /** An address of the web, or the file itself. */
  readonly src: string;
}

/** Whatever a stranger has put there becomes a picture or a file, and never an address that does something. */
export function _fbNormalizeAtt(value: unknown, index: number): Attachment {
  // A bare value counts as a PNG screenshot, named by its place: index 0 gives "截图-1.png".
  const file =
    typeof value === "object"
      ? fit({ name: "", mime: "", url: "", data: "" }, value)
      : { name: `${t("截图")}-${index + 1}.png`, mime: "image/png", url: "", data: String(value) };
  // "Image/PNG; q=1" becomes "image/png"; the comparisons below rely on lower case without
  // parameters.
  const mime = (file.mime || "application/octet-stream").split(";")[0]!.trim().toLowerCase();
  const raw = file.url || file.data;
  // Anything without one of these beginnings is taken as base64, whose line breaks and blanks are
  // dropped.
  const src = /^(data:|https?:\/\/)/.test(raw) ? raw : `data:${mime};base64,${raw.replace(/\s/g, "")}`;
  return { name: file.name || `${t("附件")}-${index + 1}`, mime, src };
}

const BADGES = new Map([
  ["application/pdf", "PDF"],
  ["application/zip", "ZIP"],
  ["application/json", "{ }"],
  ["text/markdown", "MD"],
]);

/**
 * The exact types go first, so Markdown shows MD and not the LOG of other text.
 */
const badgeOf = (mime: string): string => BADGES.get(mime) ?? (mime.startsWith("text/") ? "LOG" : "FILE");

const isPicture = ({ mime }: Attachment): boolean => mime.startsWith("image/");

const pictureHTML = ({ name, src }: Attachment): Markup =>
  pressable(
    previews.fbPreviewFrom(theElement),
    "",
    html`<img src="${src}" alt="${name}" data-no-i18n><small data-no-i18n>${name}</small>`,
    html`title="点击放大"`,
  );

/**
 * If the handler returns false, the browser doesn't follow the link; otherwise `href` and
 * `download` apply. Only "打开 ↗" is left open to translation.
 */
const fileHTML = ({ name, mime, src }: Attachment): Markup =>
  html`<a href="${src}" download="${name}" data-name="${name}" onclick="return ${links.fileLinkOpen(theElement, theEvent)}"><i data-no-i18n>${badgeOf(mime)}</i><span data-no-i18n><b>${name}</b><small>${mime}</small></span><span>打开 ↗</span></a>`;

export function _fbAttHtml(attachments: readonly unknown[]): Markup {
  if (attachments.length === 0) return nothing;
  // Numbered before the split, so a nameless file in third place is "附件-3" even when two pictures
  // precede it.
  const all = attachments.map(_fbNormalizeAtt);
  const pictures = all.filter(isPicture);
  const files = all.filter((one) => !isPicture(one));
  return section(
    `附件（${all.length}）`,
    html`${pictures.length > 0 && html`<div class="fb-pictures">${pictures.map(pictureHTML)}</div>`}${files.length > 0 && html`<div class="fb-files">${files.map(fileHTML)}</div>`}`,
  );
}
