// The phone's sheet of those who want to be the owner's friends.

import { face } from "../../chat/avatars";
import { FRIENDS } from "../../chat/records";
import { attempt, attemptOn } from "../../core/asking";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { html } from "../../core/markup";
import { reread, viewGuard } from "../../core/page";
import { mCloseSheet, mSheet } from "../../core/phone-sheets";
import { listRow, rowList } from "../../core/pieces";
import { fit } from "../../core/shape";
import { on as adding } from "./adding";

async function mFriendRequests(): Promise<void> {
  const alive = viewGuard();
  const reply = await attempt("{message}", () => api("/api/a2a/friends"));
  if (reply === undefined || !alive()) return;
  const rows = fit(FRIENDS, reply).requests_in.map(({ id, name, from, note }) =>
    listRow({
      name: name || from.slice(0, 12),
      own: true,
      face: face("", name || from),
      soft: note ? html`<span data-no-i18n>${note}</span>` : "（无验证消息）",
      controls: btn("通过", on.mAcceptReq(id, theElement)),
    }),
  );
  const list = rows.length > 0 ? rowList(rows) : html`<div class="empty">暂无新申请</div>`;
  mSheet(
    html`<h2>新的朋友</h2><div class="friend-form">${list}${btn("贴名片加好友", adding.mAddFriendSheet(), "plain", "addc")}</div>`,
  );
}

async function mAcceptReq(id: string, button: HTMLButtonElement): Promise<void> {
  const accept = () => api("/api/a2a/friends/accept", "POST", { id, note: "" });
  if (!(await attemptOn(button, "…", "失败", accept))) return;
  if (button.isConnected) mCloseSheet();
  reread();
}

const on = expose({ mFriendRequests, mAcceptReq });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
