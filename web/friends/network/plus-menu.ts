// What the "＋" of the conversation lists offers: a menu below the desktop's button, a sheet on the phone.

import { callUp, type Exposed, expose } from "../../core/by-name";
import { type IconName, icon, type PhoneIconName } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { openMenu } from "../../core/surfaces/menu";
import { mSheet, on as sheets } from "../../core/surfaces/phone-sheets";
import { on as adding } from "./adding";

/**
 * Builds two menus from the same kind of rows: a sign, a label and the call to run when the row is
 * pressed. The desktop draws them as plain buttons in a menu at the pressed button, the phone as
 * list rows in a sheet. The type parameter keeps each list to the icons that its surface can draw.
 */
type Entry<Sign> = readonly [sign: Sign, label: string, act: Markup];

function a2aPlusMenu(button: HTMLElement): void {
  // Calls made by callUp name their target as a string, so this module needn't import the one that
  // has it. A renamed target has to be changed here too.
  const entries: Entry<IconName>[] = [
    ["group", "发起群聊", callUp("groupCreateDrawer")],
    ["addc", "加好友", adding.a2aAddFriendDrawer()],
    ["enter", "加入群", callUp("groupJoinDrawer")],
    ["bot", "创建 Agent", callUp("myAgentCreateDrawer")],
  ];
  openMenu(
    button,
    html`${entries.map(([sign, label, act]) => pressable(act, "", html`${icon(sign)}${label}`))}`,
  );
}

function mPlusSheet(): void {
  const entries: Entry<PhoneIconName>[] = [
    ["scan", "扫一扫", callUp("mScanQR")],
    ["group", "发起群聊", callUp("mCreateGroupSheet")],
    ["addc", "加好友", adding.mAddFriendSheet()],
    ["enter", "加入群", callUp("mGroupJoinSheet")],
    ["bot", "创建 Agent", callUp("mMyAgentCreateSheet")],
  ];
  // Closing stands before the entry's own call. The other way round, the closing would run after
  // an act that opens a sheet of its own, such as adding a friend.
  const rows = entries.map(([sign, name, act]) =>
    listRow({ name, face: mChip(sign), act: html`${sheets.mCloseSheet()};${act}` }),
  );
  mSheet(html`<h2>${icon("plus")} 更多</h2><div class="friend-form">${rowList(rows)}</div>`);
}

const on = expose({ a2aPlusMenu, mPlusSheet });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
