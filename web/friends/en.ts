// English of friends and their Vozuds: contacts, homepages, wallet and scanner.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  分身互联: "Vozud network",
  "TA 的主页": "Their homepage",
  关注的动态: "Following",
  zu钱包: "Dozuvada wallet",
  扫一扫: "Scan",
};

export const rules: Rule[] = [
  [
    /^(.+)那边已不是你的好友，消息收不到$/,
    "$1 no longer has you as a friend; your messages are not received",
  ],
];
