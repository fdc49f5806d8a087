// The phone's sheet of those who want to be the owner's friends.

import { face } from "../../chat/people/avatars";
import { answerRequest, readRequests } from "../../chat/people/contact-actions";
import type { A2aData } from "../../chat/records";
import { type Exposed, expose } from "../../core/by-name";
import { drawChanged, html, type Markup } from "../../core/markup";
import { reread } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { on as adding } from "./adding";

/**
 * Lists the requests for friendship in a sheet and accepts them one by one. The list is read from
 * the daemon when the sheet opens, and again when accepting has failed. After a success the sheet
 * closes and the page behind it is read anew.
 */
const LIST = "m-friend-requests";

function mFriendRequests(): Promise<void> {
  mSheet(
    html`<h2>新的朋友</h2><div class="friend-form"><div id="${LIST}"></div>${btn("贴名片加好友", adding.mAddFriendSheet(), "plain", "addc")}</div>`,
  );
  // The sheet must have been opened before this, as the list is looked up in the document.
  return show(document.getElementById(LIST)!, readRequests, requestsHTML);
}

function requestsHTML(requests: A2aData["requests_in"]): Markup {
  // Somebody without a name is shown by the first 12 characters of `from`, while the avatar gets
  // the whole of it. The button carries only the id of the request.
  const rows = requests.map(({ id, name, from, note }) =>
    listRow({
      name: name || from.slice(0, 12),
      own: true,
      face: face("", name || from),
      soft: note ? html`<span data-no-i18n>${note}</span>` : "（无验证消息）",
      controls: btn("通过", on.mAcceptReq(id), "plain", undefined, "data-for-good"),
    }),
  );
  return rows.length > 0 ? rowList(rows) : html`<div class="empty">暂无新申请</div>`;
}

async function mAcceptReq(id: string): Promise<void> {
  const list = document.getElementById(LIST)!;
  if (!(await answerRequest("accept", { id, note: "" }))) {
    // It may have been handled elsewhere.
    const now = await readRequests().catch(() => null);
    // A failed read gives null and leaves the old rows standing. An empty list does count as an
    // answer and is drawn as such.
    if (now) drawChanged(list, requestsHTML(now));
    return;
  }
  // Once the list is out of the document its sheet is gone, and closing now could hit another one.
  // The page is reread in either case.
  if (list.isConnected) mCloseSheet();
  await reread();
}

const on = expose({ mFriendRequests, mAcceptReq });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
