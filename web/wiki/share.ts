// A document of the wiki as a long picture, in both layouts.

import { byName, type Exposed, expose } from "../core/by-name";
import { viewGuard } from "../core/page";
import { refreshPage } from "../core/redraw";
import { deed } from "../core/requests/deed";
import { toast } from "../core/toasts/toast";
import { stripFrontmatter, withoutLinks } from "./markdown";
import { readDocument } from "./read";
import { wpStem } from "./state";

/** Shares the document as it is by now: since it was opened, another device may have hidden it. */
async function wikiShareLongImage(path: string): Promise<void> {
  const alive = viewGuard();
  const doc = await deed("载入失败: {message}", () => readDocument(path));
  if (!doc || !alive()) return;
  if (doc.visible)
    return byName.mdShareOpen?.({
      text: withoutLinks(stripFrontmatter(doc.content)),
      title: wpStem(path),
      url: "",
    });
  toast("此文档已设为不可见", "error");
  await refreshPage();
}

export const on = expose({ wikiShareLongImage });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
