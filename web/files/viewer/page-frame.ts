// A web page that somebody sent: it is shown, but may not run script, send forms or open windows, and it belongs to
// no site, so that nothing of the panel is in its reach.

import { html, type Markup } from "../../core/markup";

/** On paper, for what shows only a part of itself there. */
export const unprinted: Markup = html`<p class="fv-unprinted">要打印整份文件，请先下载</p>`;

export const pageHTML = (text: string): Markup =>
  html`<iframe class="fv-iframe" sandbox="" srcdoc="${text}" title="网页"></iframe>${unprinted}`;

/** Offices send web pages under other names. */
export const isPage = (text: string): boolean =>
  /^\ufeff?\s*<(?:!doctype|html|\?xml|head|body|meta|div|table|style|p[\s>])/i.test(text) ||
  /urn:schemas-microsoft-com:office/i.test(text);
