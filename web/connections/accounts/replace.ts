// Where connections and collectors meet: an older collector goes on through a connection, and a connection leads to the
// collectors that use it.

import { type Exposed, expose } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";
import { refreshPage } from "../../core/redraw";
import { deed, hasEnded } from "../../core/requests/deed";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { readCollectors } from "../collectors/run";
import { connectors, cxLoad } from "./state";

async function cxReplace(connection: string, template: string, old: string): Promise<void> {
  const address = `/api/connectors/${encodeURIComponent(connection)}/replace`;
  const done = await deed(`「${old}」没换成连接器采集`, (send) => send(address, "POST", { template, old }), {
    look: hasEnded(async () =>
      (await readCollectors()).some(({ id, replace_with }) => id === old && !!replace_with),
    ),
  });
  if (!done) return;
  toast(t("已换成连接器采集"), "success");
  if (connectors._cx?.root.isConnected) await cxLoad();
  else await refreshPage();
}

const FLASH_MS = 2500;

/** On the desktop the collectors page marks it for a moment. */
function cxGoCol(id: string): void {
  if (isMobileMode()) {
    location.hash = `#/collector/${encodeURIComponent(id)}`;
    return;
  }
  connectors._cxFlash = id;
  setTimeout(() => {
    if (connectors._cxFlash === id) connectors._cxFlash = "";
  }, FLASH_MS);
  location.hash = "#/collectors";
}

export const on = expose({ cxReplace, cxGoCol });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
