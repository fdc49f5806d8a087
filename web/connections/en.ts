// English of the connections: collectors, connectors and the WeChat import.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  采集器: "Collector",
  "连接 · 数据源": "Connections · data sources",
  企业微信: "WeCom",
  腾讯会议: "Tencent Meeting",
  腾讯文档: "Tencent Docs",
  "解绑微信？": "Unlink WeChat?",

  标签·: "Tag · ",
  排序·: "Sort · ",
};

export const rules: Rule[] = [
  [/^正在导入 (\d+)\/(\d+) 人 · 已 (\d+) 条$/, "Importing $1/$2 · $3 messages"],
  [/^从 (\d{4}-\d\d-\d\d) 起$/, "From $1"],
];
