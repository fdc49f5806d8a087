// English of the message centre and the activity log.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  通知详情: "Notification",
  活动日志: "Activity log",
};

export const rules: Rule[] = [];
