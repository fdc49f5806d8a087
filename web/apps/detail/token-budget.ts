// How many tokens an app may use in a day. The daemon holds it to that; here the owner sees it and sets it, in millions.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { progress } from "../../core/page-parts/pieces";
import { deed, holds } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { uiPrompt } from "../../core/surfaces/dialogs";
import { toast } from "../../core/toasts/toast";
import { MEGA_ACCEPTS, megaToTok, tokToMega, uKfmt } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { refreshApp } from "../open-app";
import { titleKnownOf } from "../state";
import { stillWaits } from "../still-waits";
import type { AppDetail } from "./records";
import { pathOf, readDetail } from "./state";

type Budget = Pick<AppDetail, "daily_token_limit" | "today_tokens">;
/**
 * Both answers that a save can end with, a fresh read of the app or the reply to the POST, go
 * through this shape, because the limit is all that is needed from them.
 */
const LIMIT = { daily_token_limit: 0 };

/** The app calls no agent any more until midnight. */
export const appTokenBudgetExhausted = ({ daily_token_limit: limit, today_tokens: used }: Budget): boolean =>
  limit > 0 && used >= limit;

/**
 * Compared with the rounded percentage: 795 of 1000 tokens is 79.5, rounds to 80 and already
 * counts as nearly spent.
 */
const NEARLY_PERCENT = 80;

export function appTokenBudgetHTML(name: string, detail: Budget): Markup {
  const { daily_token_limit: limit, today_tokens: used } = detail;
  const edit = (word: string) => btn(word, on.editAppTokenBudget(name, limit), "plain", "coin");
  const note = html`<p class="soft">流水线各阶段 + 应用内 AI 调用合计；超限后本应用当天不再叫 Agent，游标不推进、明天零点续跑。</p>`;
  // Zero or less means no limit. Leaving here also keeps the division below from ever dividing by
  // zero.
  if (limit <= 0)
    return html`<p>今日已用 <b>${uKfmt(used)}</b> tok · 上限 <b>不限</b></p>${note}${edit("设置上限")}`;
  // Capped, because use can pass the limit: 1500 of 1000 shows as 100%. Rounding can reach 100
  // early, too: 996 of 1000 shows 100% but is only "nearly", since `exhausted` compares the counts
  // themselves.
  const percent = Math.min(100, Math.round((100 * used) / limit));
  const exhausted = appTokenBudgetExhausted(detail);
  const look = exhausted ? "spent" : percent >= NEARLY_PERCENT ? "nearly" : "";
  return html`<p>今日已用 <b>${uKfmt(used)}</b> / 上限 <b>${uKfmt(limit)}</b> tok（${percent}%）${exhausted && html` <span class="err">已用尽，今天不再调用</span>`}</p>
    <div class="spending ${look}">${progress(percent)}</div>${note}${edit("修改上限")}`;
}

/** The limit as an entry of a menu. */
export function appTokenBudgetBtnHTML(name: string, detail: Budget): Markup {
  const { daily_token_limit: limit, today_tokens: used } = detail;
  const says = t("Token 上限 · {limit}", { limit: limit > 0 ? uKfmt(limit) : t("不限") });
  const title = t("这个应用每天最多用多少 token（流水线各阶段 + 应用内 AI 调用合计）；今日已用 {used}", {
    used: uKfmt(used),
  });
  return pressable(
    on.editAppTokenBudget(name, limit),
    appTokenBudgetExhausted(detail) ? "danger" : "",
    html`${icon("coin")}${says}`,
    html`id="app-token-budget-btn" title="${title}"`,
  );
}

/** For lists, which don't know the limit. */
async function appsQuickTokenBudget(name: string, event?: Event): Promise<void> {
  // The click stops here, so handlers on the elements around the button, such as those of a list's
  // row, don't run as well.
  event?.stopPropagation();
  // Taken before the request and asked after it, so that an answer which comes too late opens no
  // dialog.
  const waits = stillWaits();
  // The title is put in at once, while `{message}` stays in the text as a placeholder for the
  // reason of the failure.
  const failed = `「${titleKnownOf(name)}」读取当前上限失败: {message}`;
  const detail = await deed(failed, () => readDetail(name));
  if (detail && waits()) await editAppTokenBudget(name, detail.daily_token_limit);
}

/** By app, what the owner has typed and the daemon hasn't taken yet. */
const unsaved = new Map<string, string>();

/**
 * The field starts with text that an earlier try failed to save, or else with the present limit in
 * millions. The call further down hands in the refused text itself, so the owner can correct it
 * instead of typing it again.
 */
async function editAppTokenBudget(
  name: string,
  current: number,
  typed = unsaved.get(name) ?? tokToMega(current),
): Promise<void> {
  const title = titleKnownOf(name);
  const entry = await uiPrompt({
    title: t("每日 Token 上限 · {name}", { name: title }),
    body: html`<p>单位 <b>M</b> = 100 万非缓存 token（输入 + 输出 + 缓存写，缓存读取不算），可填小数：0.2 = 20 万。填 0 或留空 = 不限。<br>参考：deepseek-v4-flash 每 1M 约 ¥3–9。</p>${typed !== tokToMega(current) && html`<small class="unsaved">还没保存</small>`}`,
    placeholder: "例：0.2（= 20 万 token）",
    value: typed,
    okText: "保存",
  });
  // Null means the dialog was left without an answer, and the kept text is forgotten. An empty
  // entry isn't null: it goes on and is read as a limit.
  if (entry === null) return void unsaved.delete(name);
  // Compared as text, in the form the field showed. If they are equal, the exact `current` is used
  // and the entry is never converted back, which could change the count.
  const isAsShown = entry === tokToMega(current);
  // What was left alone may be rounded.
  const wanted = isAsShown ? current : megaToTok(entry);
  // Text that can't be read as a number of tokens isn't sent or kept in `unsaved`; the dialog
  // opens again with it.
  if (wanted === undefined) {
    toast(MEGA_ACCEPTS, "error");
    return editAppTokenBudget(name, current, entry);
  }
  // It may have been changed elsewhere since, and stays so.
  const isUntouched = isAsShown && !unsaved.has(name);
  // Must come after `isUntouched`, which asks whether the map already had an entry; set earlier,
  // it would always find one. From here until the daemon answers, the text survives a failure.
  unsaved.set(name, entry);
  // An untouched limit is only read, so the message below tells what holds now and a change made
  // elsewhere isn't overwritten. Text kept from a failed try is sent even if it equals the shown
  // limit. `look` compares the limit the daemon reports with the wanted one.
  const reply = await deed<unknown>(
    `「${title}」的上限没存上：{message}`,
    (send) =>
      isUntouched
        ? readDetail(name)
        : send<unknown>(`${pathOf(name)}/token-budget`, "POST", { daily_token_limit: wanted }),
    {
      sets: `${pathOf(name)}/token-budget`,
      look: holds(
        () => readDetail(name),
        (now) => now.daily_token_limit === wanted,
      ),
    },
  );
  // Without a reply the entry stays in `unsaved`: the next dialog for this app begins with it and,
  // if it differs from the present limit, marks it as not saved.
  if (reply === undefined) return;
  // Another dialog for the same app may have stored newer text during the wait. Only this call's
  // own entry is removed.
  if (unsaved.get(name) === entry) unsaved.delete(name);
  // The message uses the limit from the reply and not `wanted`, so the two may differ after a mere
  // read. Zero is announced as a limit taken away.
  const { daily_token_limit: limit } = fit(LIMIT, reply);
  const said =
    limit > 0
      ? t("已设：{name} 每日上限 {limit} tok", { name: title, limit: uKfmt(limit) })
      : t("已取消 {name} 的每日上限", { name: title });
  toast(said, "success");
  await refreshApp(name);
}

export const on = expose({ appsQuickTokenBudget, editAppTokenBudget });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
