// The seven groups of settings. Both layouts read this one table; a new setting is a row of the group it fits.

import type { IconName } from "../core/drawing/icons";

export interface SettingsGroup {
  readonly id: string;
  readonly title: string;
  readonly ic: IconName;
  readonly tone: "teal" | "amber" | "violet" | "orange" | "";
}

export const ME_SET_GROUPS: readonly SettingsGroup[] = [
  { id: "vozud", title: "分身与办事", ic: "check", tone: "teal" },
  { id: "model", title: "模型与用量", ic: "coin", tone: "amber" },
  { id: "connect", title: "连接与权限", ic: "inboxs", tone: "violet" },
  { id: "tools", title: "文件与工具", ic: "doc", tone: "teal" },
  { id: "ui", title: "通知与界面", ic: "bell", tone: "" },
  { id: "account", title: "账户与安全", ic: "shield", tone: "orange" },
  { id: "about", title: "关于与更新", ic: "megaphone", tone: "" },
];

export const meSetGroup = (id: string): SettingsGroup | null =>
  ME_SET_GROUPS.find((group) => group.id === id) ?? null;
