// Where the built-in programs' models come from, as the brain page shows it: the two sources, and below them the account
// with its money or the owner's own key.

import { html, type Markup, type Part } from "../core/markup";
import { btn, iconBtn, pressable } from "../core/page-parts/buttons";
import { choicePair, formLine } from "../core/page-parts/forms";
import { statusDot } from "../core/page-parts/pieces";
import { BV_UPSTREAM, OWN_KEY_HOST } from "../core/site";
import { fmtTime } from "../core/words/format";
import { bvLoadOwnBal, bvStateMeta, models, on, switching } from "./client";
import { account, bvCnyOf, bvSourceOf } from "./early";
import { bvDefaultModel } from "./model-choice";
import { availableText, bvHostOf, bvKeyTail, bvOverdraftText, bvTodaySpentLine, reservedText } from "./money";
import { on as recharge } from "./recharge";
import type { BrainConfig, BrivoraStatus, OwnKeyBalance } from "./records";

/**
 * Marks text that is data, such as a host's name or the end of a key, with `data-no-i18n`, which
 * sets it apart from the panel's own words beside it.
 */
const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;

/**
 * Reads `account.config` without a check, so a config has to be there before the cards are drawn.
 * The status may still be missing: the account's card then says that it is loading.
 */
function sourceCards(phone: boolean): Markup {
  const { key_set, key_masked, base_url } = account.config!;
  const status = account._bvStatus;
  // Without a status this looks up the empty state, but neither result is used then: `state` takes
  // its own word and the dot falls back to "over".
  const { tone, short } = bvStateMeta(status?.state ?? "");
  const state = !status ? "载入中" : status.state === "connecting" ? "正在连接" : short;
  const saved = key_set
    ? html`<span>已保存</span> ${key_masked ? own(key_masked) : html`<span>已配置</span>`}`
    : html`<span>未配置</span>`;
  const leads = base_url ? html`<span>接</span> ${own(bvHostOf(base_url))}` : html`<span>直连官方</span>`;
  // A switch under way counts before the source in force, so the card that was pressed is marked
  // as chosen at once. Both cards look "busy" until `switching.to` is empty again.
  const pair = choicePair(
    "bv-source",
    "智能来源",
    switching.to ?? bvSourceOf(),
    [
      {
        id: "brivora",
        label: "澄枢账户",
        pills: statusDot(status ? tone : "over", state),
        soft: phone ? "微信充值即用" : "微信充值即用 · 经 Brivora 中转",
      },
      {
        id: "own_key",
        label: phone ? "自带 key" : "自带 DeepSeek key",
        pills: html`<span class="chip">高级</span>`,
        soft: phone ? saved : html`${leads} · ${saved}`,
      },
    ],
    (id) => on.bvSetSource(id),
  );
  return html`<div class="bv-sources ${!!switching.to && "busy"}">${pair}</div>`;
}

/**
 * Goes from the least known to the worst: no status yet, ready (no note at all), connecting, and
 * whatever else there is, drawn as failed. Each note after "ready" offers to connect again.
 */
function stateNote(status: BrivoraStatus | undefined): Part {
  if (!status) return html`<p class="bv-note">正在读取账户状态…</p>`;
  if (status.state === "ready") return false;
  const again = btn("重试连接", on.bvRegister());
  const { long } = bvStateMeta(status.state);
  if (status.state === "connecting") {
    // A retry time that is missing or zero leaves this part out, and the note has just the words
    // for the state.
    const next = !!status.next_retry_at && html` · <span>下次重试</span> ${fmtTime(status.next_retry_at)}`;
    return html`<div class="bv-note"><p><span>${long}</span>${next}</p>${again}</div>`;
  }
  // `unread` means that the status itself couldn't be read, so its reason is told in place of the
  // words for a state. `last_error` is held back in that case and shown for the other failures.
  const why = status.unread
    ? html`<span>读取账户状态失败：</span>${own(status.reason)}`
    : html`<span>${long}</span>`;
  const last = !status.unread && !!status.last_error && html`<code data-no-i18n>${status.last_error}</code>`;
  return html`<div class="bv-note failed"><p>${why}</p>${last}${again}</div>`;
}

function accountPanel(phone: boolean): Markup {
  const balance = account._bvBalance;
  // The amount can come in yuan or in grains, and `bvCnyOf` makes one figure of them. Null stands
  // for no figure, which is why the overdraft below tests for it before comparing: with null or
  // exactly 0 there is no overdraft text, with -0.5 there is.
  const available = bvCnyOf(balance?.available_cny, balance?.available_grains, balance);
  const below =
    balance && available !== null && available < 0 && html` · <span>${bvOverdraftText(balance)}</span>`;
  // An error shows in one of two places. With stale figures it is the chip's tooltip, as the old
  // amounts are still worth showing; without them it is a paragraph of its own, `failed`. The two
  // conditions exclude each other, so it isn't told twice.
  const stale =
    balance?.stale &&
    html`<span class="chip" title="${balance.error || "上次成功读取的数据"}">离线数据</span>`;
  const at = !!balance?.updated_at && html`<span>更新于 ${fmtTime(balance.updated_at)}</span>`;
  const failed =
    !!balance?.error &&
    !balance.stale &&
    html`<p class="err"><span>余额读取失败：</span>${own(balance.error)}</p>`;
  // The reserved amount has one place per layout: behind today's spending on the phone, in a
  // column of its own elsewhere. `held` and `beside` are never both drawn.
  const held = phone && html` · <span>处理中 ${reservedText()}</span>`;
  const beside =
    !phone && html`<div><b>${reservedText()}</b><small>处理中 · 已预占、结算后释放</small></div>`;
  const figures = html`<div class="bv-money"><div><strong>${availableText()}</strong><small><span>${bvTodaySpentLine(balance)}</span>${below}${held}</small></div>${beside}</div>`;
  const hint = !phone && html`<span>余额与账单以 Brivora 为准</span>`;
  return formLine(
    "可用余额",
    html`<div class="bv-account">${figures}<div class="btns">${btn("充值", recharge.bvOpenRecharge(), phone ? "main" : "plain")}${btn("账单", "#/brivora-bill")}${iconBtn("refresh", "刷新", on.bvRefreshCard())}</div><small class="bv-soft">${hint}${at}${stale}</small>${failed}${stateNote(account._bvStatus)}</div>`,
  );
}

/** Which way the next turn goes, in a line; `warns` when it won't run as it is set. */
function bvCurrentLine(
  status: BrivoraStatus | undefined,
  config: BrainConfig | undefined,
  ownModel = "",
): { readonly who: Part; readonly rest: Part; readonly warns?: true } {
  // Comes before any look at the source: while an outside host runs the turns, the source chosen
  // here has no effect until the built-in runner is back, and the line says so.
  if (status?.active_runner_kind === "host") {
    // Prefers the product's name from the config, then the runner's own name. `||` also passes
    // over an empty product, and if both are empty a general word is shown.
    const host =
      config?.hosts.find(({ name }) => name === status.active_runner)?.product || status.active_runner;
    const who = html`<span>外部宿主</span> ${host ? own(host) : html`<span>外部宿主</span>`}`;
    return { who, rest: html`<span>（当前运行模式）· 这里的智能来源在切回内置时生效</span>`, warns: true };
  }
  const source = bvSourceOf(status, config);
  const part = (word: string, value: string) => html` · <span>${word}</span> ${own(value)}`;
  // Needs a loaded config to say that the key is missing. Without one the next branch names the
  // own key with no warning.
  if (source === "own_key" && config && !config.key_set)
    return { who: "自带 key", rest: html` · <span>还没有 Key，填好之前每一轮都会报错</span>`, warns: true };
  if (source === "own_key") {
    const leads = config?.base_url ? part("接", bvHostOf(config.base_url)) : part("直连", OWN_KEY_HOST);
    return { who: "自带 key", rest: html`${leads}${!!ownModel && part("模型", ownModel)}` };
  }
  // The source in effect counts before the chosen one, so an account that is chosen but not
  // connected ends here. An empty or missing effective source falls back to `source`.
  if ((status?.effective_source || source) === "none") {
    const way = status?.has_own_key && html`<span>（想用自带 key 请切换来源）</span>`;
    const rest = html` · <span>连上前这一轮会报错，不会静默换别的来源</span>${way}`;
    return { who: "澄枢账户（未就绪）", rest, warns: true };
  }
  // A model name of nothing but spaces counts as none and gives way to the default model. If that
  // is empty too, the line says 默认.
  const model = config?.brivora_model.trim() || bvDefaultModel(config);
  // From the most exact to the most general: the upstream that the status reports, its base
  // address, then the built-in one. Empty strings are passed over as well.
  const upstream = status?.upstream || status?.base_url || BV_UPSTREAM;
  return {
    who: "澄枢账户",
    rest: html`${part("上游", upstream)} · <span>模型</span> ${model ? own(model) : html`<span>默认</span>`}`,
  };
}

function currentLine(ownModel: string): Markup {
  const { who, rest, warns } = bvCurrentLine(account._bvStatus, account.config, ownModel);
  return formLine("当前走", html`<p class="bv-current ${warns && "warns"}"><b>${who}</b>${rest}</p>`);
}

function keyLine(phone: boolean): Markup {
  // The status is asked first, and the config's id fills in when the status is missing or has
  // none. Without any id the line shows the masked key or a dash, and the button for a new key is
  // disabled.
  const id = account._bvStatus?.key_id || account.config!.brivora_key_id;
  const key = id ? bvKeyTail(id) : account.config!.brivora_masked || "—";
  const workspace = account._bvStatus?.workspace_id;
  const place = !phone && !!workspace && html` · <span>工作空间</span> ${bvKeyTail(workspace)}`;
  const fresh = btn(
    phone ? "重新生成" : "重新生成 Key",
    on.bvRotateKey(),
    "quiet",
    undefined,
    !id && html`disabled`,
  );
  return formLine(
    "账户 Key",
    html`<p class="bv-key"><span>${own(key)}${place}</span><small class="bv-soft">其它设备需重新登录</small>${fresh}</p>`,
  );
}

/** What the line about the own key's money says. */
function bvOwnBalLine(balance: OwnKeyBalance | undefined): {
  /**
   * Without a tag or an amount, that part of the line is left out; `warns` colours the line and
   * `again` adds the link to refresh. Null instead of an object takes the whole line away.
   */
  readonly tag?: string;
  readonly amount?: string;
  readonly warns?: boolean;
  readonly again?: boolean;
} | null {
  // The order of the tests matters, as each one relies on those before: no answer yet, no key, a
  // failed query, a vendor that can't be asked, an empty balance. The amount is used from `usable`
  // on, so an error never stands beside a figure.
  if (!balance) return { tag: "查询中" };
  const { key_set, error, supported, usable, text, low } = balance;
  if (!key_set) return null;
  if (error) return { tag: "没查到", warns: true, again: true };
  if (!supported) return { tag: "这家查不了" };
  if (!usable) return { tag: "已用完", amount: text, warns: true, again: true };
  return { tag: low ? "偏低" : undefined, amount: text, warns: low, again: true };
}

function ownBalance(): Part {
  // Each drawing that finds no balance asks for one. The timeout puts that off until the markup
  // being built is finished, so the load can't set off another drawing in the middle of this one.
  if (!models._bvOwnBal) setTimeout(bvLoadOwnBal, 0);
  const line = bvOwnBalLine(models._bvOwnBal);
  if (!line) return false;
  const { tag, amount, warns, again } = line;
  const link = again && html` · ${pressable(on.bvOwnBalRefresh(), "link-btn", "刷新")}`;
  return html`<p class="bv-own ${warns && "warns"}" data-host="${models._bvOwnBal?.host}"><span>余额：</span>${!!amount && html`<b data-no-i18n>${amount}</b> `}${!!tag && html`<span>${tag}</span>`}${link}</p>`;
}

/** `ownKeyFields` are the brain page's: the key, and where it leads. */
export function bvSourceBlockHTML(
  ownKeyFields: Markup,
  { phone = false, ownModel = "" }: { readonly phone?: boolean; readonly ownModel?: string },
): Markup {
  // The cards stand first for both sources. What follows goes by `bvSourceOf()`, not by
  // `switching.to`, so during a switch the pressed card is already marked while the part below
  // still belongs to the source in force.
  const source = formLine("智能来源", sourceCards(phone));
  if (bvSourceOf() === "brivora")
    return html`${source}${accountPanel(phone)}${currentLine(ownModel)}${keyLine(phone)}`;
  return html`${source}${ownKeyFields}${ownBalance()}${currentLine(ownModel)}`;
}
