// The file centre: the owner's data directory, folder by folder. It only reads; files open in the viewer.

import { drawLong } from "../core/drawing/long-list";
import { isMobileMode } from "../core/layout";
import { addSheet } from "../core/look/sheets";
import { html, type Markup } from "../core/markup";
import { choiceChips, openPage } from "../core/page-parts/pages";
import { listRow, rowList } from "../core/page-parts/pieces";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { fit, type Shaped } from "../core/shape";
import sheet from "./centre.css" with { type: "text" };
import {
  type DataRoot,
  FILES_QUICK,
  fileIconDesk,
  filesDataRel,
  filesHash,
  filesListURL,
  fmtSizeDesk,
  on,
} from "./data-addresses";

addSheet("centre", sheet);

/** `rel` leads from the root that was asked for, `mtime` is text to show. */
const FOLDER = { entries: [{ name: "", rel: "", is_dir: false, size: 0, mtime: "" }] };
export type FileEntry = Shaped<typeof FOLDER>["entries"][number];

export async function viewFiles(dir = "", root: DataRoot = "data"): Promise<void> {
  // Page links are written from the data directory: folder “a” of the workspace is
  // “agent-workspace/a” here. The request below keeps dir and root as they came.
  const here = filesDataRel(dir, root);
  // One step up: “wiki/notes” leads back to “#/data/wiki”, “wiki” to “#/data”, and the top to
  // “#/me”.
  const back = here === "" ? "#/me" : filesHash(here.split("/").slice(0, -1).join("/"));
  const phone = isMobileMode();
  const body = openPage({ title: phone ? "文件中心" : "📂 文件中心", soft: crumbs(here), back });
  await show(
    body,
    async () => fit(FOLDER, await api(filesListURL(dir, root))).entries,
    (entries) => html`${here === "" && quickChips(entries)}${entries.length > 0 ? rowList("") : EMPTY}`,
    {
      picture: true,
      fill(entries) {
        // The list was drawn empty and gets its rows here. An empty folder shows EMPTY instead, so
        // there is no .row-list to find.
        const list = body.querySelector(".row-list");
        if (list) drawLong(list, entries, (entry) => entryRow(entry, root, phone));
      },
    },
  );
}

const EMPTY = html`<div class="empty">空文件夹</div>`;

/** Where the folder lies, each step a link but the last. */
function crumbs(here: string): Markup {
  // Each link holds all the names up to its own: for “a/b/c” they are “#/data/a” and “#/data/a/b”,
  // and c is bold text.
  const names = here === "" ? [] : here.split("/");
  const steps = names.map((name, i) =>
    i === names.length - 1
      ? html`<b data-no-i18n>${name}</b>`
      : html`<a href="${filesHash(names.slice(0, i + 1).join("/"))}" data-no-i18n>${name}</a>`,
  );
  const top = names.length > 0 ? html`<a href="#/data">数据目录</a>` : html`<b>数据目录</b>`;
  return html`<span class="crumbs">${[top, ...steps].map((step, i) => html`${i > 0 && " › "}${step}`)}</span>`;
}

function quickChips(entries: readonly FileEntry[]): Markup | false {
  const folders = new Set(entries.filter(({ is_dir }) => is_dir).map(({ name }) => name));
  // Only the first segment is checked, since the entries are those of the top folder:
  // “autonomy/matters” is offered as soon as there is a folder “autonomy”. It leads to
  // “#/data-matters”; places without an address get the folder's page.
  const there = FILES_QUICK.filter(([rel]) => folders.has(rel.split("/")[0]!));
  const chips = there.map(([rel, label, address = filesHash(rel)]) => ({ id: address, label }));
  return chips.length > 0 && choiceChips("常用文件夹", "", chips, (address) => address);
}

function entryRow({ name, rel, is_dir, size, mtime }: FileEntry, root: DataRoot, phone: boolean): Markup {
  const about = html`${is_dir ? html`<span>文件夹</span>` : fmtSizeDesk(size)} · ${mtime}`;
  // A folder's link is turned into a path of the data directory, while a file keeps rel and root,
  // which the daemon's address takes as a pair.
  return listRow({
    name,
    own: true,
    face: fileIconDesk(name, is_dir),
    [phone ? "soft" : "value"]: about,
    act: is_dir ? filesHash(filesDataRel(rel, root)) : on.previewFileDesk(rel, name, root),
  });
}
