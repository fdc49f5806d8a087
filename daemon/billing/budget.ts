// How many tokens may be used in a day. Nothing calls a model once its limit is reached; midnight starts anew.

import type { TokenBudget } from "../../web/billing/usage/records";
import { budgetOf } from "../apps/detail";
import { installed } from "../apps/store";
import { now } from "../clock";
import { fields, get, phrase, post, refuse } from "../http";
import { START, sessionsSince, usedByApp, usedToday } from "./sessions";

/**
 * Sets the tokens used today against the limits for the day, for each module and for each app. The
 * figures are summed afresh from the sessions at every request, while the limits live in memory
 * until a post replaces them. A limit of 0 means that there is none.
 */
const MEGA = 1_000_000;

/**
 * A session counts for the module that lists its kind; one of a kind not listed here would show in
 * the total alone.
 */
const MODULES = [
  { key: "heartbeat", label: "后台办事", desc: "定时任务、事情的推进和每天的整理", kinds: ["auto"] },
  { key: "chat", label: "主人聊天", desc: "你和分身的对话", kinds: ["chat"] },
  { key: "a2a", label: "替你应答", desc: "好友和群里的来信", kinds: ["msg", "jev"] },
  { key: "collect", label: "数据采集", desc: "从数据源读进来的内容", kinds: ["collect"] },
  { key: "app", label: "应用", desc: "应用自己的处理", kinds: ["app"] },
];

const limits = {
  daily_total: 20 * MEGA,
  by_module: { collect: 5000 } as Record<string, number>,
};

function budget(): TokenBudget {
  const modules = MODULES.map(({ kinds, key, label, desc }) => ({
    key,
    label: phrase(label),
    desc: phrase(desc),
    used: usedToday(({ kind }) => kinds.includes(kind)),
    limit: limits.by_module[key] ?? 0,
  }));
  const total = usedToday();
  // Reaching the limit is enough: 20,000,000 used of 20,000,000 is over, and then every module is
  // blocked, whatever its own limit.
  const isOver = limits.daily_total > 0 && total >= limits.daily_total;
  const date = new Date(now());
  const ofApps = installed.map((app) => {
    const { today_tokens: used, daily_token_limit: limit } = budgetOf(app);
    return { name: app.name, display_name: app.display_name, used, limit, installed: true };
  });
  // Apps that ran today but are no longer installed still need a row, or their tokens would be
  // missing from the list. Sessions know an app by its display name only, so that is what is
  // compared, and the set leaves one row for many runs.
  const titles = sessionsSince(START.today()).flatMap(({ kind, label }) => (kind === "app" ? [label] : []));
  const gone = [...new Set(titles)]
    .filter((title) => !installed.some(({ display_name }) => display_name === title))
    .map((name) => ({
      name,
      display_name: name,
      used: usedToday(usedByApp(name)),
      limit: 0,
      installed: false,
    }));
  return {
    daily_total: limits.daily_total,
    usage: { total, day: phrase(`${date.getMonth() + 1}月${date.getDate()}日`) },
    modules,
    apps: [...ofApps, ...gone],
    blocked: Object.fromEntries(
      modules.map(({ key, used, limit }) => [key, isOver || (limit > 0 && used >= limit)]),
    ),
  };
}

get("/api/token-budget", budget);

post("/api/token-budget", ({ body }) => {
  const { daily_total, by_module } = fields(body, {
    daily_total: 0,
    by_module: {} as Record<string, number>,
  });
  // Written as a negation so that NaN is refused as well, which a test for less than 0 would let
  // pass.
  if ([daily_total, ...Object.values(by_module)].some((limit) => !(limit >= 0)))
    throw refuse(400, "额度要是不小于 0 的数");
  // The module limits are replaced as a whole, so a module left out of by_module has no limit
  // afterwards.
  Object.assign(limits, { daily_total, by_module });
  return budget();
});
