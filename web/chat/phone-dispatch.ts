// Which page of the phone shows a conversation: the owner's with their Vozud, or one with a friend, a group or a
// named agent, which other folders draw.

import { byName, callUp } from "../core/by-name";
import { mIcon } from "../core/icons";
import { html } from "../core/markup";
import { mShell } from "../core/phone-frame";
import { avaCheckIn } from "./avatars";
import { mVozudConv } from "./phone-main";
import { mConversation } from "./phone-page";
import { paneSoon } from "./soon";
import { VOZUD } from "./state";

/** The page of `#/chat/<key>`. */
export async function mChatConv(key: string): Promise<void> {
  if (key === VOZUD) return mVozudConv();
  const page = otherPage(key);
  if (page) return page;
  mShell({ title: "会话", back: "#/chat" });
  paneSoon(key);
}

/** Nothing while the folder that draws this kind of conversation isn't there. */
function otherPage(key: string): Promise<void> | undefined {
  if (key.startsWith("g_")) return byName.mGroupConv?.(key.slice(2));
  if (key.startsWith("ag_")) return byName.mMyAgentConv?.(key.slice(3));
  return byName.mRenderConv && friendPage(key);
}

async function friendPage(fingerprint: string): Promise<void> {
  const action = html`<button type="button" class="m-act" title="好友信息" onclick="${callUp("mShowFriendInfo", fingerprint)}">${mIcon("info")}</button>`;
  const render = (soft: boolean) => byName.mRenderConv?.(fingerprint, soft);
  const there = await mConversation({ title: "加载中…", action }, render);
  if (there) avaCheckIn(document.getElementById("m-screen"), fingerprint);
}
