// The catalogue: what the Vozud could be connected to, and the search in it.

import { type Exposed, expose, theValue } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { draw, html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { searchField } from "../../core/page-parts/pages";
import { errCard } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { localPill } from "./connection";
import { on as dialog } from "./dialog";
import { itemHTML } from "./look";
import { busyBtn, cxLogo } from "./pills";
import type { ConnectorCatalogEntry } from "./records";
import { connectors, cxConn, cxLoad } from "./state";

export const searchHTML = (): Markup =>
  html`<div class="cx-search">${searchField("cx-q", "搜索", connectors._cx!.q, on.cxQ(theValue))}</div>`;

/** Draws only what was found, so the field stays as it is. */
function cxQ(text: string): void {
  connectors._cx!.q = text;
  drawRows(document.getElementById("cx-avail-body")!, availableRows(), keepFocus);
}

export function availableRows(): Row[] {
  const { data, q } = connectors._cx!;
  const { connectors: entries, stale } = data!.catalog;
  if (stale && entries.length === 0) return [{ key: "", markup: failedHTML("", html`<p>目录载入失败</p>`) }];
  // As the daemon says it, and as it stands there in English.
  const matches = ({ name, description }: ConnectorCatalogEntry) =>
    `${name}${description}\n${t(name)}${t(description)}`.toLowerCase().includes(q.toLowerCase());
  const found = entries.filter((entry) => isAvailable(entry) && matches(entry));
  const none = html`<p class="cx-fail">${q ? "没有匹配的连接器" : "目录里的都连上了"}</p>`;
  return found.length > 0
    ? found.map((entry) => ({ key: entry.id, markup: entryHTML(entry) }))
    : [{ key: "", markup: none }];
}

/** What lives on one computer stands among the sources of that one. */
const isAvailable = ({ id, kind, multi }: ConnectorCatalogEntry): boolean =>
  kind !== "pc" && (multi || !cxConn(id));

function entryHTML(entry: ConnectorCatalogEntry): Markup {
  const { id, name, description } = entry;
  const { mobile, busy } = connectors._cx!;
  return itemHTML(mobile, {
    face: cxLogo(entry),
    name,
    pills: localPill(entry),
    soft: description,
    controls: busy.has(id) ? busyBtn : btn("添加", dialog.cxAdd(id), "plain", "plus"),
  });
}

/** Trying again makes the daemon fetch the catalogue anew. */
export const failedHTML = (failure: unknown, says?: Markup): Markup =>
  errCard(failure, btn("重试", on.cxReload()), says);

export const LOADING = html`<div class="spin">载入中…</div>`;

function cxReload(): Promise<void> {
  const { root, data } = connectors._cx!;
  if (!data) draw(root, LOADING);
  return cxLoad(true);
}

const on = expose({ cxQ, cxReload });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
