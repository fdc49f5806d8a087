// English of an organization's own page in the panel, of its office window and of the conversation beside it.

import type { Rule } from "../../core/dictionary-types";

/**
 * The keys are the panel's Chinese texts to the letter, spaces and "…" included. Reword one where
 * it is used, such as the waiting text in `organizationPopoutBoot`, and its key here has to change
 * with it.
 */
export const en: Record<string, string> = {
  "3D 办公室": "3D office",
  "正在打开 3D 办公室…": "Opening the 3D office…",
  没有组织页面: "No page of its own",
  这个组织没有提供页面: "This organization has no page",
  "3D 办公室由组织页面提供；这个组织目前只通过 Agent 协作。":
    "The 3D office is part of an organization's own page; this one works through agents only.",
  "正在打开组织页面…": "Opening the organization's page…",
  组织页面未能建立连接: "The organization's page didn't connect",
  "请检查节点是否支持在个人澄枢内打开，然后重试。":
    "Check whether its node lets the page open inside your own Quazel, then try again.",
  组织页面必须与已验证的节点地址同源: "An organization's page must come from its own verified node",
  "询问我的 Agent": "Ask my agent",
  "· 对话只保存在个人侧": "· the conversation stays with you",
  "在完整的对话页打开（会离开组织页面）": "Opens the whole chat page and leaves the organization",
  "关闭对话，回到组织页面": "Close the conversation and go back to the organization",
};

/**
 * For texts that carry a name, which no fixed key can match. `$1` takes the name over unchanged,
 * even one with a dot of its own: "A · B · 3D 办公室" becomes "A · B · 3D office".
 */
export const rules: readonly Rule[] = [
  [/^(.+) · 组织页面$/, "$1 · organization page"],
  [/^(.+) · 3D 办公室$/, "$1 · 3D office"],
  [/^询问我的 Agent · (.+)$/, "Ask my agent · $1"],
];
