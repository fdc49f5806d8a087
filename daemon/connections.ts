// What flows in from outside: the sources and their collectors, the connections to accounts, and what lies on the
// owner's own devices.

import { sources } from "./cast";
import { ago } from "./clock";
import "./connections/accounts-provider";
import "./connections/bot";
import "./connections/collectors";
import "./connections/local-sources";
import { log } from "./core";

for (const [seconds, msg, level] of [
  [95, "开始采集日历", "info"],
  [94, "连上日历，从上次的游标接着读", "info"],
  [92, "有一条没有时间，跳过", "warn"],
  [90, "完成：2 条新增，1 条变更", "info"],
] as const) {
  log(`collector-${sources.calendar.id}`, msg, level, ago({ seconds }));
}
