// What the owner's devices have to offer by themselves, and how far each source is read.
//
// Tests play
//   sources.here {device}         the device that the panel runs on, by its id
//   sources.card {id, state, …}   what a source has come to

import type { DeviceGroup, SourceCard } from "../../web/connections/accounts/records";
import { devices } from "../cast";
import { after } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, phrase, post } from "../http";
import { accountOf, connectorParts } from "./accounts";
import { collect } from "./collectors";
import { importSummary } from "./local-import";

const PERMISSION = "android.permission.";

/**
 * `more` is spread last and so wins over the defaults. Each call makes a new object, which is
 * later changed in place.
 */
function card(id: string, name: string, say: string, more: Partial<SourceCard> = {}): SourceCard {
  return {
    id,
    name: phrase(name),
    say: phrase(say),
    icon: "",
    state: "unconnected",
    count: 0,
    need: "",
    permissions: [],
    app_state: false,
    action: "",
    fix: "",
    collector: "",
    roots: [],
    detail: "",
    target: "",
    checked: false,
    ...more,
  };
}

/**
 * `asks("READ_SMS")` gives `{ permissions: ["android.permission.READ_SMS"] }`, ready to be spread
 * into a card.
 */
const asks = (...names: string[]) => ({ permissions: names.map((name) => PERMISSION + name) });

/**
 * `action` also steers this code: "connector" marks the card whose state comes from the account,
 * and "adb" the one that connecting the phone starts to read.
 */
const computer = [
  card("wechat", "微信聊天记录", "挑出要让分身读的联系人和群", { action: "connector", fix: "full-disk" }),
  card("pc-files", "电脑里的文件", "文稿、桌面和下载", {
    state: "ready",
    count: 3120,
    collector: "filesystem",
  }),
];
const phone = [
  card("android-calendar", "手机日历", "日程和提醒", {
    ...asks("READ_CALENDAR"),
    state: "ready",
    count: 214,
  }),
  card("android-contacts", "手机通讯录", "姓名和电话", {
    ...asks("READ_CONTACTS"),
    state: "reading",
    count: 86,
  }),
  card("android-calls", "通话记录", "谁、什么时候、多久", asks("READ_CALL_LOG")),
  card("android-sms", "短信", "账单和验证码之外的那些", asks("READ_SMS")),
  card("android-files", "手机里的文件", "下载和聊天里收到的", {
    ...asks("READ_MEDIA_IMAGES", "READ_MEDIA_VIDEO"),
    roots: ["/sdcard/Download"],
  }),
  card("android-location", "位置", "分身问起时当场取一次", { app_state: true }),
  card("android-adb", "让分身操作手机", "替你点按、输入、看屏幕", {
    action: "adb",
    state: "ready",
    detail: phrase("分身只在你交代的事里动手机，每一步都能在过程里看到，随时能停。"),
    target: "192.168.1.20:5555",
  }),
];
const tablet = [card("android-photos", "平板相册", "拍的和存下来的", asks("READ_MEDIA_IMAGES"))];

/**
 * The same card objects as in `groups`, not copies. A change made to one found here therefore
 * shows up under its device, and replacing a card instead of changing it would break that.
 */
const all = [...computer, ...phone, ...tablet];
const groups = [
  { device: devices.study, online: true, platform: "mac", cards: computer },
  { device: devices.phone, online: true, platform: "android", cards: phone },
  { device: devices.tablet, online: false, platform: "android", cards: tablet },
];
let here: string = devices.study.id;

// Put together anew at each call, so that the account, the import and the device the panel runs on
// are as they are now.
connectorParts.devices = (): DeviceGroup[] => {
  // Makes a copy for the answer and leaves the stored card alone. Its state follows the account,
  // whatever state has been stored or played; other fields, such as the count, pass through.
  const wechat = (one: SourceCard): SourceCard => ({
    ...one,
    state: accountOf(one.id)?.status === "connected" ? "ready" : "unconnected",
    import_job: importSummary(),
  });
  // Device and group become one flat object, and `self` is true for the device whose id is `here`.
  return groups.map(({ device, ...group }) => ({
    ...device,
    ...group,
    self: device.id === here,
    cards: group.cards.map((one) => (one.action === "connector" ? wechat(one) : one)),
  }));
};

onPlay("sources.here", ({ device }: { device: string }) => {
  here = device;
});
// Only the fields that were sent change. The id has to be that of a card, since `Object.assign`
// throws on undefined.
onPlay("sources.card", ({ ...news }: Partial<SourceCard>) => {
  Object.assign(all.find(({ id }) => id === news.id)!, news);
});
/**
 * Resets what has been read, and keeps what the card is: its texts, permissions and action stay.
 */
const forget = (cards: readonly SourceCard[]): void => {
  for (const one of cards) Object.assign(one, { state: "unconnected", count: 0, need: "" });
};
onBlank(() => forget(all));
/**
 * For the phone alone; the cards of the computer and the tablet keep their state.
 */
export const forgetPhone = (): void => forget(phone);

const FIRST_DATA_MS = 6000;

/** Reads for a while, and then has something. */
function read(one: SourceCard | undefined): void {
  // Callers pass on what `find` gave them, which may be nothing.
  if (!one) return;
  Object.assign(one, { state: "reading", need: "" });
  // A source that had a count keeps it: 3120 files stay 3120, while a count of 0 becomes 42.
  after(FIRST_DATA_MS, () => Object.assign(one, { state: "ready", count: one.count || 42 }));
}

post("/api/onboarding/source-folders", ({ body }) => {
  const { collector } = fields(body, { collector: "", extra_roots: [] });
  // A source goes by its collector if it has one, otherwise by its id: the files of the computer
  // are found as "filesystem", the text messages as "android-sms".
  const source = all.find((one) => (one.collector || one.id) === collector);
  if (!source) return;
  read(source);
  collect(collector, source.name, { prompt: source.say });
});
post("/api/phone/connect", ({ body }) => {
  fields(body, { addr: "" });
  // The address plays no part in choosing the card; it is the one with the action "adb".
  read(phone.find(({ action }) => action === "adb"));
});
// `void` drops the fields, so that the handler returns nothing.
post("/api/system/open-settings", ({ body }) => void fields(body, { pane: "" }));
