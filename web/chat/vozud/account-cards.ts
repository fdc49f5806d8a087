// When a turn fails because of the model account, the reply is a card that says what is missing and offers the
// way on. The same cards stand in every conversation in which the owner's side answers.

import { byName, callUp, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { SECRET } from "../../core/page-parts/forms";
import { deed, Look } from "../../core/requests/deed";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { redrawConversation } from "../conversation/view";
import type { OwnerMsg } from "../records";

type Details = NonNullable<OwnerMsg["error_data"]>;
type Action = "bvsave" | "bvswitch";

const _bvKeyBusy = new Set<Action>();
/** The key is stored, but the switch to it failed. */
let keyWaits = false;

/** Everything the cards show beside their message: they are drawn again when it changes. */
export const accountState = () => {
  const { source, has_own_key } = byName.bvStatusNow?.() ?? {};
  return [keyWaits, source, has_own_key, [..._bvKeyBusy]].join();
};

/** The account's card for a failed turn; nothing when the failure has none. */
export function bvErrorCardHTML(m: Pick<OwnerMsg, "error_kind" | "error_data" | "ts">): Markup {
  const details = m.error_data ?? ({} as Details);
  switch (m.error_kind) {
    case "brivora_quota_exhausted":
      return quotaCard(details);
    case "own_key_quota_exhausted":
      return ownKeyQuotaCard(details);
    case "brivora_unreachable":
      readStatus();
      return keyCard(
        details.detail ?? "",
        details.has_own_key ?? byName.bvStatusNow?.()?.has_own_key ?? false,
        `m${m.ts.replace(/\D/g, "")}`,
      );
    default:
      return nothing;
  }
}

function card(mark: "warn" | "info", title: string, body: Markup, actions?: Markup): Markup {
  // Folded on the phone, it would hide its own buttons.
  return html`<div class="ma-bubble account-card" data-no-i18n data-fold="0"><h4>${icon(mark)}${title}</h4><p>${body}</p>${actions && html`<div class="btns">${actions}</div>`}</div>`;
}

/** The account's own way to write money. */
const yuan = (cny: unknown, grains: unknown) => byName.bvFmtCny?.(cny as number, grains as number);

function quotaCard(d: Details): Markup {
  const unknown = d.available_grains === undefined;
  const available = yuan(d.available_cny, d.available_grains);
  if (unknown) queueMicrotask(() => byName.bvQuotaCardsFill?.());
  const limit = d.overdraft_limit_cny ?? d.overdraft_limit_grains;
  const cost = d.estimated_cost_cny ?? d.estimated_cost_grains;
  return card(
    "warn",
    t("余额用完（含 ¥5 信用额度），请充值"),
    html`${t("这一轮没有继续。可用")} <b ${unknown && "data-bv-avail"}>${available}</b>${
      !!limit &&
      t("（信用额度 {limit} 已用完）", { limit: yuan(d.overdraft_limit_cny, d.overdraft_limit_grains) })
    }${!!cost && html`${t("，本次预估需要")} <b>${yuan(d.estimated_cost_cny, d.estimated_cost_grains)}</b>`}${t("。充值后可以接着做。")}`,
    html`<button type="button" class="btn" onclick="${callUp("bvOpenRecharge")}">${icon("card")}${t("去充值")}</button><a class="btn ghost" href="#/brain">${t("改用自带 key")}</a>`,
  );
}

function ownKeyQuotaCard(d: Details): Markup {
  return card(
    "warn",
    t("自带 key 余额用完了"),
    html`${
      d.host
        ? t("这一轮没有继续。你自己的模型 key（{host}）", { host: d.host })
        : t("这一轮没有继续。你自己的模型 key")
    }${
      d.balance ? html` ${t("余额")} <b>${d.balance}</b>` : html` ${t("余额不足")}`
    }${t("。充值后可以接着做。")}`,
    html`<a class="btn ghost" href="#/brain">${t("去设置")}</a>`,
  );
}

/** The account can't be reached: the owner may go on with a key of their own, right here. */
function keyCard(detail: string, hasOwn: boolean, uid: string): Markup {
  const title = t("澄枢账户暂时连不上（不是余额问题）");
  if (byName.bvStatusNow?.()?.source === "own_key") {
    const done = t("已切到自带 key（直连 DeepSeek，干活轨迹里有标注）。澄枢账户恢复后可以在设置里切回。");
    return card("info", title, html`${icon("check")} ${done}`);
  }
  const cause = detail && html`<br><code>${detail}</code>`;
  if (hasOwn || keyWaits) {
    const busy = _bvKeyBusy.has("bvswitch");
    return card(
      "info",
      title,
      html`${t("本机已经配了自带 key，点一下切过去就能继续，不用去设置页。")}${cause}`,
      html`<button type="button" class="btn" ${busy && "disabled"} onclick="${on.bvKeyCardAct("bvswitch", "")}">${
        busy ? t("切换中…") : t("切到自带 key 继续")
      }</button>`,
    );
  }
  const id = `bv-key-${uid}`;
  const busy = _bvKeyBusy.has("bvsave");
  return card(
    "info",
    title,
    html`${t("你可以先填一个自己的 DeepSeek key 继续——就在这里填，不用去设置页。")}${cause}`,
    html`<input class="inp" ${SECRET} id="${id}" data-about="own-key" placeholder="sk-…" aria-label="key" ${busy && "readonly"}><button type="button" class="btn" ${
      busy && "disabled"
    } onclick="${on.bvKeyCardAct("bvsave", id)}">${busy ? t("保存中…") : t("保存并继续")}</button>`,
  );
}

let isRead = () => false;

/** Once on each page, since another device may have switched it. The card doesn't wait for it. */
function readStatus(): void {
  if (isRead()) return;
  isRead = viewGuard();
  byName.bvLoadStatus?.().then(() => redrawConversation());
}

async function bvKeyCardAct(act: Action, inputId: string): Promise<void> {
  const key = (document.getElementById(inputId) as HTMLInputElement | null)?.value.trim();
  if (act === "bvsave" && !key) {
    toast(t("先填上 key"), "error");
    return;
  }
  _bvKeyBusy.add(act);
  redrawConversation();
  const isSwitched = await deed(
    "操作失败：{message}",
    async (send) => {
      if (act === "bvsave") {
        await send("/api/config/velagent", "POST", { api_key: key });
        keyWaits = true;
      }
      await send("/api/brivora/source", "POST", { source: "own_key" });
      return true;
    },
    {
      sets: "/api/brivora/source",
      // Whether the key alone has arrived nobody can tell.
      look: new Look(async () => (await byName.bvLoadStatus?.())?.source === "own_key" || undefined),
    },
  );
  if (isSwitched) await byName.bvLoadStatus?.();
  _bvKeyBusy.delete(act);
  redrawConversation();
  if (isSwitched) toast(t("已切到自带 key，接着来"), "success");
}

export const on = expose({ bvKeyCardAct });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
