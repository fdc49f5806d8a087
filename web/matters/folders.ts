// The files of the matters, a folder for each, behind "事项" in the file centre.

import { html, type Markup } from "../core/markup";
import { openPage } from "../core/page-parts/pages";
import { listRow, rowList } from "../core/page-parts/pieces";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { fit, type Shaped } from "../core/shape";
import { filesHTML, NO_FILES } from "./detail";
import { MATTER_FOLDERS } from "./records";
import { matterFilesGet } from "./state";

/**
 * Draws both pages behind one entry point: with no id, the folders as the daemon lists them; with
 * an id, the files of that matter. Each folder links to the address that carries its encoded id,
 * and NO_FILES stands in wherever there is nothing to list.
 */
const folderRows = ({ matters }: Shaped<typeof MATTER_FOLDERS>): Markup =>
  matters.length > 0
    ? rowList(
        matters.map(({ id, title, count }) =>
          listRow({
            name: title || id,
            own: true,
            icon: "folder",
            value: `${count} 个`,
            act: `#/data-matters/${encodeURIComponent(id)}`,
          }),
        ),
      )
    : NO_FILES;

/** All folders, or the files of one matter. */
export async function viewMatterFolders(id = ""): Promise<void> {
  // The return matters: an empty id must not go on to matterFilesGet.
  if (!id) {
    const body = openPage({ title: "事项", back: "#/data" });
    return show(body, async () => fit(MATTER_FOLDERS, await api("/api/matters/files")), folderRows, {
      picture: true,
    });
  }
  // Back goes one level up, to the folders. An empty title gives way to the id.
  const body = openPage({ title: "事项", back: "#/data-matters" });
  await show(
    body,
    () => matterFilesGet(id),
    (files) =>
      html`<h1 class="matter-folder" data-no-i18n>${files.title || id}</h1>${filesHTML(files, true) ?? NO_FILES}`,
    { picture: true },
  );
}
