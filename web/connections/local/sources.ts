// The data sources that a device has of its own, as rows of the connectors tab. Those of this device can be connected
// here; those of the others only show how they stand.

import { callUp, type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { locationState } from "../../core/device/host-answers";
import { isPhonePage } from "../../core/layout";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { t } from "../../core/words/labels";
import { on as dialog } from "../accounts/dialog";
import { errorLine, itemHTML, pill } from "../accounts/look";
import { cxLogo, cxMainBtn, cxPill, cxStatus } from "../accounts/pills";
import type { SourceCard } from "../accounts/records";
import { connectors, cxConn, cxFold, cxGroup } from "../accounts/state";
import { cxPhGot, markOf, on as source } from "./connecting";

export { cxAdbWatchStart, cxPhGot, cxRemoteGot } from "./connecting";

/** `remote` for a card of another device. */
export function cxPhRow(card: SourceCard, remote: boolean): Markup {
  const more = !remote && cxAdbExtra(card);
  return itemHTML(isPhonePage(), {
    face: cxLogo(card, "cx-logo"),
    name: card.name,
    soft: card.say,
    pills: remote ? cxRemotePill(card) : cxPhPill(card),
    lines: !!more && html`<div class="cx-more">${more}</div>`,
    controls: !remote && cxPhBtn(card),
  });
}

const going = (word: string): Markup => pill("run", word);
const done = (word: string): Markup => pill("ok", word);
const asks = (word: string): Markup => pill("exp", word, { title: word });
const refused = (): Markup => pill("err", "没给权限");
const readSoFar = ({ count }: SourceCard): Markup => done(`已读到 ${count} 条`);
const TO_DO = "要你处理";

function cxRemotePill(card: SourceCard): Markup {
  if (card.state === "reading") return going("正在读");
  if (card.state === "ready") return readSoFar(card);
  return card.state === "need" ? asks(card.need || TO_DO) : nothing;
}

function cxPhPill(card: SourceCard): Markup {
  const { state, count, need, action, app_state } = card;
  const mark = markOf(card);
  if (action === "connector") return connectorPill(card);
  if (action === "adb") {
    if (mark === "run" || state === "reading") return going("正在连");
    if (state === "ready") return done("已连接");
    return state === "need" ? asks(cxAdbShort(need) ? need : TO_DO) : nothing;
  }
  if (mark === "run") return going("授权中");
  if (app_state) {
    const { allowed, granted } = locationState();
    return granted ? done("已允许") : allowed ? refused() : nothing;
  }
  if (mark === "deny") return refused();
  if (state === "reading") return going(count ? `正在读 · 已 ${count} 条` : "正在读");
  if (state === "ready") return readSoFar(card);
  if (state === "need") return asks(need || TO_DO);
  return mark === "wait" ? going("正在读") : nothing;
}

/** An import of conversations comes before what the connection says; its pill opens the progress. */
function connectorPill({ id, import_job: job }: SourceCard): Markup {
  const progress = (state: Markup) => pressable(callUp("wxiImpOpen"), "link-btn", state);
  if (job?.state === "running")
    return progress(going(`正在导入 ${job.done}/${job.total} 人 · 已 ${job.msgs} 条`));
  if (job?.failed) return progress(asks(`导入有 ${job.failed} 个失败`));
  const connection = cxConn(id);
  return connection ? cxPill(connection) : nothing;
}

/** What the owner has to do stands in the pill, or in a line of its own. */
const cxAdbShort = (need: string): boolean => need !== "" && need.length <= 12;

function cxPhBtn(card: SourceCard): Part {
  const { id, state, action } = card;
  if (action === "connector") {
    const connection = cxConn(id);
    const main = connection ? cxMainBtn(connection) : btn(t("connect"), dialog.cxAdd(id), "plain", "plus");
    if (id !== "wechat") return main;
    const works = !!connection && cxStatus(connection) === "ok";
    const off = !works && html`disabled title="连上微信后才能采集"`;
    return html`${btn("选择联系人", callUp("wxiOpen"), "plain", undefined, off)}${main}`;
  }
  if (action === "adb")
    return state !== "ready" && markOf(card) !== "run" && btn(t("connect"), source.cxAdbConnect(id));
  return (
    !!host.QuazelLocal?.requestPermissions &&
    !cxPhGot(card) &&
    btn(t("connect"), source.cxPhConnect(id), "plain", undefined, "data-for-good")
  );
}

const fold = (word: string, open: boolean | undefined, act: Markup): Markup =>
  pressable(act, "link-btn", open ? "收起" : word, html`aria-expanded="${String(!!open)}"`);

/** What stands below the row: what is wrong, and on the card for operating the phone how it works. */
function cxAdbExtra({ id, action, state, need, fix, detail }: SourceCard): Part {
  if (action === "connector") {
    const connection = cxConn(id);
    const broken = connection && !["connected", "pending"].includes(connection.status);
    const message = (broken && connection.error) || (state === "need" && need);
    return !!message && [errorLine(message), !!fix && btn("去打开权限", source.cxOpenSettings(fix), "gold")];
  }
  if (action !== "adb") return false;
  const { adbOpen, adbAdv } = connectors._cx ?? {};
  const pairs = !!host.QuazelLocal?.startAdbPairing && cxGroup()?.platform === "android";
  const parts = [
    state === "need" && !!need && !cxAdbShort(need) && errorLine(need),
    !!detail && fold("查看详情", adbOpen, on.cxAdbDetail()),
    !!detail && adbOpen && html`<p>${detail}</p>`,
    pairs && fold("高级", adbAdv, on.cxAdbAdv()),
    pairs && adbAdv && btn("无线调试配对", source.cxAdbPair(id)),
  ].filter(Boolean);
  return parts.length > 0 && parts;
}

const on = expose({ cxAdbDetail: () => cxFold("adbOpen"), cxAdbAdv: () => cxFold("adbAdv") });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
