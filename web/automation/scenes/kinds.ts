// What scenes work with, how they are sorted, and where the daemon found them.

import type { IconName } from "../../core/drawing/icons";

interface SceneKind {
  readonly name: string;
  /** The colour of its tile. */
  readonly tone: "green" | "blue" | "grey" | "teal" | "gold" | "rust";
  readonly icon: IconName;
  /** It has to be connected first, under this name. */
  readonly conn?: string;
  /** A device has it, as a source of this id. All others are accounts. */
  readonly source?: string;
  /** What the owner agrees to by starting. */
  readonly allows?: string;
}

export const SCENE_KINDS: Readonly<Record<string, SceneKind>> = {
  wechat: {
    name: "微信",
    tone: "green",
    icon: "wechat",
    conn: "wechat",
    source: "wechat",
    allows: "读这台电脑上的微信聊天记录",
  },
  cal: { name: "日历", tone: "blue", icon: "calendar", conn: "cal", allows: "读你的日历" },
  mail: { name: "邮箱", tone: "blue", icon: "mail", conn: "mail", allows: "读你的邮箱" },
  meet: { name: "腾讯会议", tone: "blue", icon: "video", conn: "meet", allows: "读你的腾讯会议记录" },
  docs: { name: "腾讯文档", tone: "blue", icon: "doc", conn: "docs", allows: "读写你的腾讯文档" },
  phone: {
    name: "手机",
    tone: "grey",
    icon: "phone",
    conn: "phone",
    source: "android-adb",
    allows: "操作你的手机",
  },
  pc: { name: "电脑", tone: "grey", icon: "monitor", allows: "动这台电脑上的文件和程序" },
  a2a: { name: "分身互联", tone: "teal", icon: "group", allows: "用你分身的身份联系澄枢好友" },
  card: { name: "能力名片", tone: "gold", icon: "card" },
  cron: { name: "定时任务", tone: "gold", icon: "clock" },
  matter: { name: "事项", tone: "rust", icon: "task" },
  wiki: { name: "Wiki", tone: "grey", icon: "wiki" },
  search: { name: "上网搜", tone: "teal", icon: "search" },
};

const FROM: Readonly<Record<string, IconName>> = {
  wechat: "wechat",
  cal: "calendar",
  mail: "mail",
  matter: "task",
  wiki: "wiki",
};
export const fromIcon = (kind: string): IconName => FROM[kind] ?? "chat";

export const SCENE_CATS = [
  { id: "all", label: "全部" },
  { id: "msg", label: "消息与人脉" },
  { id: "cal", label: "日程与会议" },
  { id: "doc", label: "邮件与文档" },
  { id: "out", label: "替我出面" },
  { id: "act", label: "替我动手" },
  { id: "team", label: "找人合作" },
  { id: "me", label: "认识我" },
] as const;
