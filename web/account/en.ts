// English of signing in, of the owner's devices and of their sync.

import type { Rule } from "../core/dictionary-types";

/**
 * A key is the Chinese wording itself, punctuation included, and several are only pieces of a
 * sentence with a name in the gap. 正在从, a device and 同步数据… become "Getting data from", the device
 * and "now…", which is why that last piece doesn't mention data at all. Pieces that belong
 * together have to be changed together. Spaces at the edges count too: " brings one from
 * elsewhere" begins with one because it follows "Join an existing Vozud". Two keys may differ by
 * no more than an ellipsis, and an exact duplicate would replace the earlier entry.
 */
export const en: Record<string, string> = {
  设备与节点: "Devices and nodes",
  "同一分身可装在多台设备，任一时刻只有一台是「中心」在收发消息；其余设备是节点：只读分身、采集照常。":
    "Your Vozud can live on several devices. One at a time is the center, which sends and receives; the others are nodes: read-only Vozud, collection keeps running.",
  "读不到分身账户状态：": "Couldn't read how the account stands: ",
  "老版本后端没有这组接口；升级到 3.12.0 后再来。":
    "Older versions of Quazel don't tell. Update to 3.12.0 and come back.",
  // Where the Vozud is
  "本机还没有分身。": "There is no Vozud on this device yet. ",
  加入已有分身: "Join an existing Vozud",
  "可把别处的分身搬过来，或在登录页给分身起个名字从头开始。":
    " brings one from elsewhere, or name a new one on the sign-in page and start afresh.",
  分身固定在: "Your Vozud is pinned to",
  分身正在: "Your Vozud is on",
  "上。": "now.",
  "上。本机是节点：只读分身、采集照常。":
    "now. This device is a node: read-only Vozud, collection keeps running.",
  "上使用。本机是节点：只读分身、采集照常。":
    "now. This device is a node: read-only Vozud, collection keeps running.",
  "还没有设备在使用分身。本机第一次收发消息时会自动成为中心。":
    "No device uses your Vozud yet. This one becomes the center with its first message.",
  "还没有设备在使用分身（邮局暂时连不上，这是上次的结果）。本机第一次收发消息时会自动成为中心。":
    "No device uses your Vozud yet (the relay can't be reached; this is the last answer). This one becomes the center with its first message.",
  另一台设备: "another device",
  "要重新登录才能继续，没写完的先复制到别处":
    "Sign in again to go on. Copy what you haven't finished to somewhere else first.",
  "离开了加入页面，这次加入已取消": "You left the page for joining, so joining was called off",
  // The devices
  已加入的设备: "Devices",
  未命名设备: "Unnamed device",
  "（本机）": "(this device)",
  中心: "Center",
  节点: "Node",
  未知平台: "Unknown platform",
  在线: "Online",
  从未在线: "Never online",
  "还没有其它设备。": "No other devices yet.",
  "点下面「添加设备」出一个 6 位码，在另一台设备的登录页点「加入已有分身」把它填进去。":
    "“Add a device” below shows six digits. On the other device's sign-in page, choose “Join an existing Vozud” and type them in.",
  "它将不能再收发消息；已复制到它上面的密钥拿不回，彻底切断要「换钥匙」（第二期）。":
    "It can no longer send or receive. Keys that were copied to it can't be taken back; cutting it off for good takes new keys (coming later).",
  // The backup
  云端备份: "Cloud backup",
  "备份中…": "Backing up…",
  已关闭备份: "Backup is off",
  已开启: "On",
  等待第一次备份: "waiting for the first backup",
  "关闭后会停止备份。云端已有的备份默认保留 3 天，3 天后自动删除；之后想再打开也可以，会重新备份。确定关闭？":
    "Backups will stop. What is in the cloud is kept for 3 days and then deleted. You can turn it on again later, and it starts afresh. Turn it off?",
  "请务必仔细阅读，勾选同意后方可开启云端备份":
    "This agreement is in Chinese only. If you can't read it, have it translated before you agree.",
  "我已仔细阅读并同意《分身数据云端备份授权协议》":
    "I have read the agreement on cloud backup of Vozud data, and I agree",
  同意并开启: "Agree and turn on",
  云端备份已开启: "The cloud backup is on",
  // What the owner can change
  管理: "Manage",
  固定中心: "Pinned center",
  未固定: "Not pinned",
  添加设备: "Add a device",
  "本机出一个 6 位配对码，在新设备的「加入已有分身」页填进去":
    "This device shows six digits; type them in on the new one, under “Join an existing Vozud”",
  "配对码已出，等新设备输入": "The code is out, waiting for the new device",
  "（替换本机分身）": "(replaces the Vozud here)",
  固定中心时不可用: "Not available while the center is pinned",
  "把另一台设备上的分身搬到本机；本机现有分身会被替换":
    "Brings the Vozud of another device here; the one that is here now is replaced",
  本机设备名: "This device's name",
  "当前：": "Now: ",
  "· 其它设备的列表里看到的就是这个名字": "· shown in the lists of your other devices",
  "1–32 字符，例如：Windows 台式机": "1–32 characters, such as: Windows desktop",
  // A code for a new device
  "正在出配对码…": "Getting a code…",
  "10 分钟内有效": "Valid for 10 minutes",
  即将过期: "About to expire",
  "等待新设备输入这个码…": "Waiting for the new device to take this code…",
  新设备已加入: "The new device has joined",
  出码失败: "Couldn't get a code",
  重新出码: "New code",
  // How a sync is getting on
  同步进度: "Sync progress",
  "正在等上一台设备交出数据…": "Waiting for the other device to hand over…",
  "正在建立加密通道…": "Setting up an encrypted channel…",
  "正在核对数据清单…": "Checking the list of data…",
  "正在发送数据清单…": "Sending the list of data…",
  "正在比对本机已有的数据…": "Comparing with what is here already…",
  "等待对方比对已有数据…": "Waiting for the other device to compare…",
  "正在落盘…": "Writing to disk…",
  "对方正在落盘…": "The other device is writing to disk…",
  "本机已是最新，无需传输": "Everything is up to date here",
  "对方本机已是最新，无需传输": "Everything is up to date there",
  "正在同步数据…": "Syncing data…",
  "正在发送数据…": "Sending data…",
  正在从: "Getting data from",
  正在向: "Sending data to",
  "同步数据…": "now…",
  同步数据: "now",
  正在传: "Moving",
  "正在接收：": "Receiving: ",
  "正在发送：": "Sending: ",
  局域网直连: "Local network",
  公网中继: "Public relay",
  // The last one
  上次同步: "Last sync",
  接管: "taken over",
  加入: "joined",
  同步的数据: "Synced data",
  "本机已是最新，未传输": "up to date, nothing moved",
  本机已有: "was here already",
  全部实传: "all of it moved",
  "这次没有传输任何文件。": "No files were moved.",
  "已同步，正在进入…": "Synced, opening…",
  // The capsule
  数据同步: "Data sync",
  同步详情: "Sync details",
  "正在重启…": "Restarting…",
  "数据已同步，澄枢正在重启，稍等片刻，好了会自动刷新。":
    "Your data is here. Quazel is restarting and comes back by itself in a moment.",
  "数据已收到，正在整理": "Data received, sorting it",
  "数据已收到，正在写入本机": "Data received, writing it to disk",
  正在拉取最新数据: "Fetching the latest data",
  正在同步数据: "Syncing data",
  数据同步中: "Syncing data",
  数据落盘中: "Writing data to disk",
  应用数据同步中: "Syncing app data",
  应用数据落盘中: "Writing app data to disk",
  应用数据在后台同步: "App data syncs in the background",
  "同步完之前，这些应用先不能打开；其它功能照常用。":
    "Until then these apps can't be opened. Everything else works as usual.",
  最新数据没拉全: "Some of the latest data is missing",
  同步未完成: "Sync didn't finish",
  重新拉取最新数据: "Fetch the latest data",
  "请求中…": "Asking…",
  "关闭（同样的问题不再提示）": "Close (the same problem isn't shown again)",
  新设备: "a new device",
  "上还有没拉过来的最新数据。": "still has newer data that hasn't come over.",
  让: "Keep",
  "开着、联网，点「重新拉取最新数据」：它那边新的取过来，本机新增的不删。":
    "on and online, then press “Fetch the latest data”: what is new there comes over, and nothing new here is deleted.",
  等: "Wait until",
  "上线后点「重试」。": "is online, then press “Retry”.",
  "点「重试」再同步一次。": "Press “Retry” to sync once more.",
  数据已同步: "Data synced",
  应用数据已同步: "App data synced",
};

/** "1 小时 15 分", "59 秒". */
const span = (text: string): string => text.replace("小时", "h").replace(/分钟?/, "min").replace("秒", "s");

/** "刚刚", "3 分钟前". */
const age = (text: string): string =>
  text === "刚刚" ? "just now" : `${span(text.replace("前", "")).replace("天", "d")} ago`;

/**
 * Used for the names listed in the rule about data that goes on syncing after entry. They arrive
 * joined in one text, so they are looked up one by one here. A name that is missing here stays as
 * it came.
 */
const CATEGORIES: Record<string, string> = { 应用: "Apps", 对话: "Chats", 事项: "Matters" };

/**
 * A piece of pattern for a duration: one number with its unit, then perhaps a smaller one, as in
 * "1 小时 15 分" or "59 秒". String.raw keeps the backslash of \d for RegExp. The groups inside don't
 * capture, so the brackets a rule puts around it stay that rule's first capture and hand the whole
 * duration to span(). There "1 小时 15 分" turns into "1 h 15 min". A new unit needs adding both here
 * and in span().
 */
const SPAN = String.raw`\d+ (?:小时|分钟?|秒)(?: \d+ (?:分|秒))?`;
/**
 * The alternatives have no brackets of their own, so a rule must put it in a group. Otherwise ^
 * would belong to 刚刚 alone and the rest of the rule to the last alternative alone. age() turns "3
 * 天前" into "3 d ago" by dropping 前, letting span() pass over the day and then shortening 天.
 * Minutes need the full 分钟 here, unlike in SPAN.
 */
const AGE = String.raw`刚刚|\d+ (?:分钟|小时|天)前`;

/**
 * The patterns are anchored at both ends, so one fits a whole text and not a part of it. That
 * keeps near twins apart: "实传 3 MB" and "实传 3 MB（全部）" each fit one rule, and [^？] keeps the
 * question "移除 …？" out of the rule for the plain label. A string with $1 is enough where the
 * captured part goes over unchanged. A function is used where that part needs English of its own:
 * "最近同步 3 分钟前，12 个文件" becomes "synced 3 min ago, 12 files", and without the count the last part is
 * dropped.
 */
export const rules: Rule[] = [
  [/^本机设备名已改为「(.+)」$/, "This device is now named “$1”"],
  [/^「(.+)」已加入$/, "“$1” has joined"],
  [/^设备列表没读到：(.+)$/, "Couldn't read the devices: $1"],
  [/^没能改固定中心：(.+)$/, "Couldn't change where the Vozud stays: $1"],
  [/^设备名没改成：(.+)$/, "The device wasn't renamed: $1"],
  [/^没能出配对码：(.+)$/, "Couldn't get a code: $1"],
  [/^云端备份没关上：(.+)$/, "Couldn't turn the cloud backup off: $1"],
  [/^云端备份没开成：(.+)$/, "The cloud backup wasn't turned on: $1"],
  [/^移除失败：(.+)$/, "Couldn't remove it: $1"],
  [/^重试失败：(.+)$/, "Couldn't try again: $1"],
  [
    /^设备名已改，这台设备上的记录没改成：(.+)$/,
    "The name has changed, but not in this device's own records: $1",
  ],
  [/^移除 (.+)？$/, "Remove $1?"],
  [/^移除 ([^？]+)$/, "Remove $1"],
  [/^已移除 (.+)$/, "$1 is removed"],
  [/^最近 (.+) 在线$/, "Last online $1"],
  [new RegExp(`^(${AGE})在线$`), (_, when) => `Last online ${age(when!)}`],
  [
    new RegExp(`^最近同步 (${AGE})(?:，(\\d+) 个文件)?$`),
    (_, when, files) => `synced ${age(when!)}${files ? `, ${files} files` : ""}`,
  ],
  [/^合并冲突 (\d+)$/, "merge conflicts: $1"],
  [/^还剩约 (\d+) 分钟$/, "About $1 min left"],
  [/^共 (\d+) 个文件$/, "$1 files in all"],
  [/^(\d+) 个文件$/, "$1 files"],
  [/^(\d+\/\d+) 个应用$/, "$1 apps"],
  [/^实传 ([\d.]+ [A-Z]+)$/, "$1 moved"],
  [/^实传 ([\d.]+ [A-Z]+)（全部）$/, "$1 moved (all of it)"],
  [/^其中实传 ([\d.]+ [A-Z]+)$/, "$1 of it moved"],
  [/^其中 (\d+) 个文件只传了变化部分$/, "of $1 files only the changes"],
  [/^其中 (\d+) 个文件只传了变化部分（(.+)）$/, "of $1 files only the changes ($2)"],
  [/^其中 ([\d.]+ [A-Z]+) 只是变化部分$/, "$1 of it only changes"],
  [
    /^(.+)数据(?:（(.+)）)?将在进入后继续同步$/,
    (_, names, size) => {
      // For "应用、对话数据（12 MB）将在进入后继续同步" the first capture is "应用、对话", which splits into two names
      // and comes out as "Apps, Chats". A name that CATEGORIES doesn't have is kept in Chinese, so
      // that no category vanishes from the sentence.
      const all = names!.split("、").map((name) => CATEGORIES[name] ?? name);
      // The size is optional in the pattern and undefined when absent, hence the test: with it the
      // sentence begins "Apps, Chats (12 MB):", without it "Apps, Chats:", with no empty brackets.
      return `${all.join(", ")}${size ? ` (${size})` : ""}: the data goes on syncing once you are in`;
    },
  ],
  [new RegExp(`^用时 (${SPAN})$`), (_, time) => `took ${span(time!)}`],
  [new RegExp(`^剩约 (${SPAN})$`), (_, time) => `about ${span(time!)} left`],
  [new RegExp(`^已用 (${SPAN})$`), (_, time) => `${span(time!)} so far`],
  [/^接着上次的 (.+) 继续$/, "Goes on from the $1 that came last time"],
  [/^数据已同步 · 用时 ([\d.]+) 秒$/, "Data synced · took $1 s"],
  [/^应用数据已同步 · 共 ([\d.]+) 秒$/, "App data synced · $1 s in all"],
];
