// Which page of the phone shows a conversation: the owner's with their Vozud, or one with a friend, a group or a
// named agent, which other folders draw.

import { byName, callUp } from "../../core/by-name";
import { mIcon } from "../../core/drawing/icons";
import { html } from "../../core/markup";
import { avaCheckIn } from "../people/avatars";
import { agentOf, groupOf, isFriend, partnerName } from "../people/conversations";
import { VOZUD } from "../state";
import { mConversation } from "./phone-conversation";
import { mVozudConv } from "./phone-vozud";

/** The page of `#/chat/<key>`. */
export async function mChatConv(key: string): Promise<void> {
  if (key === VOZUD) await mVozudConv();
  else if (isFriend(key)) await friendPage(key);
  else if (groupOf(key)) await byName.mGroupConv?.(groupOf(key));
  else await byName.mMyAgentConv?.(agentOf(key));
}

async function friendPage(fingerprint: string): Promise<void> {
  const titleHTML = html`<span data-no-i18n>${partnerName(fingerprint)}</span>`;
  const action = html`<button type="button" class="m-act" title="好友信息" onclick="${callUp("mShowFriendInfo", fingerprint)}">${mIcon("info")}</button>`;
  const render = (soft: boolean) => byName.mRenderConv?.(fingerprint, soft);
  const there = await mConversation({ titleHTML, action }, render);
  if (there) avaCheckIn(document.getElementById("m-screen"), fingerprint);
}
