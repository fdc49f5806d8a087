// What was found in a conversation's history: rows with the text, the addresses or the file, and a grid of pictures and
// videos.

import { parsed } from "../../core/address";
import { hlMark } from "../../core/drawing/highlight";
import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { fmtDay, fmtHM, fmtSize, timeOf, trunc } from "../../core/words/format";
import type { ChatHistoryItem } from "../records";
import { monthTitle } from "./calendar";

const SHOWN_CHARS = 160;

/** Writes the call that leads to a message. */
type Jump = (id: string) => Markup;

/** "03-07 09:05", with the year before it unless it is this one. */
function chWhen(ts: string): string {
  const date = timeOf(ts);
  if (!date) return "";
  const day = fmtDay(date);
  const thisYear = date.getFullYear() === new Date().getFullYear();
  return `${thisYear ? day.slice("2025-".length) : day} ${fmtHM(date)}`;
}

export function chRowHTML(item: ChatHistoryItem, kind: string, query: string, jump: Jump): Markup {
  const { id, ts, who, urls } = item;
  const links = urls.map((address) => linkHTML(address, query));
  // The button covers the whole row but for the links.
  return html`<li class="ch-hit"><button type="button" onclick="${jump(id)}"><span class="ch-by"><span class="cut" data-no-i18n>${who}</span><time>${chWhen(ts)}</time></span>
    ${links.length === 0 && contentHTML(item, kind, query)}</button>${links}</li>`;
}

function contentHTML(
  { body, artifact_name: name, artifact_size }: ChatHistoryItem,
  kind: string,
  query: string,
) {
  if (name && kind === "file") {
    const type = name.slice(name.lastIndexOf(".") + 1).slice(0, 4);
    return html`<span class="ch-file" data-no-i18n><b>${type.toUpperCase()}</b><span>${hlMark(name, query)}</span><small>${artifact_size > 0 && fmtSize(artifact_size)}</small></span>`;
  }
  const text = trunc(body.replace(/\s+/g, " ").trim(), SHOWN_CHARS);
  return html`<span class="ch-text" data-no-i18n>${text || !name ? hlMark(text, query) : html`📎 ${hlMark(name, query)}`}</span>`;
}

function linkHTML(address: string, query: string): Markup {
  const line = html`<small>${parsed(address)?.host || address}</small><span>${hlMark(address, query)}</span>`;
  // Any other scheme could run script in the panel, or open a program.
  return /^https?:\/\//.test(address)
    ? html`<a class="ch-link" href="${address}" target="_blank" rel="noopener noreferrer" data-no-i18n>${line}</a>`
    : html`<span class="ch-link" data-no-i18n>${line}</span>`;
}

const VIDEO = /\.(mp4|mov|m4v|webm|avi|mkv|3gp)$/i;

/** Names only: their pictures would be megabytes. */
export function chMediaHTML(items: readonly ChatHistoryItem[], jump: Jump): Markup {
  const months: { title: string; items: ChatHistoryItem[] }[] = [];
  for (const item of items) {
    const date = timeOf(item.ts);
    const title = date ? monthTitle(date) : "";
    if (months.at(-1)?.title !== title) months.push({ title, items: [] });
    months.at(-1)!.items.push(item);
  }
  const cell = ({ id, ts, artifact_name: name }: ChatHistoryItem) =>
    html`<button type="button" title="${name} · ${chWhen(ts)}" data-no-i18n onclick="${jump(id)}">${icon(VIDEO.test(name) ? "video" : "image")}<span class="cut">${name}</span></button>`;
  return html`${months.map(
    ({ title, items }) =>
      html`<section class="ch-media"><h3>${title}</h3><div>${items.map(cell)}</div></section>`,
  )}`;
}
