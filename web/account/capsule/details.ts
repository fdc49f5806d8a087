// What the capsule's popover says: which step it is, how far it has come, and what to do when it has failed.

import { html, type Markup, nothing, type Part } from "../../core/markup";
import { timeOf } from "../../core/words/format";
import { fileHTML, lineHTML, partsHTML, SyncProgress } from "../progress";
import type { BgSync } from "../records";
import { speedParts } from "./speed";
import type { SyncPillState, Via } from "./state";

/**
 * A state without a beginning, such as a restart or a failure, leaves since out, and elapsedText
 * then gives an empty clock.
 */
interface Details {
  readonly title: Part;
  readonly body: Part;
  /** When it began, for the clock. */
  readonly since?: string;
}

/**
 * Only a real name carries data-no-i18n; the general phrase used for an empty name does not.
 */
const named = (name: string, otherwise = "另一台设备"): Markup =>
  name ? html`<b data-no-i18n>${name}</b>` : html`<b>${otherwise}</b>`;

/**
 * Missing, zero and unreadable amounts all fail the comparison, NaN included, so the line appears
 * only when something was really resumed.
 */
const resumedHTML = (bytes: unknown): Markup =>
  Number(bytes) > 0
    ? html`<p class="faint">${`接着上次的 ${SyncProgress.fmtBytes(bytes)} 继续`}</p>`
    : nothing;

/** `peer` is the name of the other device; `tookOverAt` when the takeover began that the background sync belongs to. */
export function detailsOf(state: SyncPillState, peer: string, tookOverAt: string): Details {
  // Each kind returns from its own case and nothing follows the switch, so a kind added to
  // SyncPillState needs a case here.
  switch (state.kind) {
    case "restart":
      return {
        title: "正在重启…",
        body: html`<p>数据已同步，澄枢正在重启，稍等片刻，好了会自动刷新。</p>${SyncProgress.bar()}`,
      };
    case "activate": {
      const { progress, detail, transport, started_at } = state.op;
      const from = peer || "另一台设备";
      // Before the first progress record there may be a plain detail text to show; with neither,
      // the block is false and only the title speaks.
      const block = progress
        ? SyncProgress.html(progress, { headline: false, from, tailSegs: speedParts(progress) })
        : !!detail && html`<p data-no-i18n>${detail}</p>`;
      return {
        title: html`${SyncProgress.stageText(progress, { from })} ${SyncProgress.transportHTML(progress ?? { transport })}`,
        body: html`${block}${resumedHTML(progress?.resumed_bytes)}`,
        since: started_at,
      };
    }
    case "send": {
      // Here the other device receives, although its name still goes by `from`; side "send" tells
      // SyncProgress which way the data moves.
      const { peer_name: from, progress, started_at } = state.send;
      return {
        title: html`正在向 ${named(from, "新设备")} 同步数据 ${SyncProgress.transportHTML(state.send)}`,
        body:
          !!progress &&
          SyncProgress.html(progress, {
            side: "send",
            headline: false,
            from,
            tailSegs: speedParts(progress),
          }),
        since: started_at,
      };
    }
    case "bg":
      // The takeover's start wins over the sync's own: a takeover from 10:00 whose background part
      // began at 10:02 reads 3 minutes at 10:03. An empty tookOverAt falls through to the sync.
      return { ...backgroundDetails(state.bg, peer), since: tookOverAt || state.bg.started_at };
    case "failed":
      return failedDetails(state.via, state.err, peer);
  }
}

function backgroundDetails(bg: BgSync, peer: string): Details {
  const isCore = bg.phase === "core";
  const line = SyncProgress.bgLine(bg, { apps: true, noCurrent: true });
  // Relies on bgLine joining its pieces with " · ". "A · B · C" gives A as what is happening and
  // B, C as amounts, so the current app can be put between them. A line of one piece leaves no
  // amounts, and that part is dropped.
  const [what, ...amounts] = line.split(" · ");
  const current = !isCore && !!bg.current && html`<span data-no-i18n>${bg.current}</span>`;
  const numbers = partsHTML([
    what,
    current,
    amounts.length > 0 && lineHTML(amounts.join(" · ")),
    ...speedParts(bg),
  ]);
  // While core data comes, the current item is a file and gets a line of its own here; later it is
  // an app, already named among the numbers.
  const below = isCore
    ? html`${!!bg.current && fileHTML(bg.current)}${resumedHTML(bg.resumed_bytes)}`
    : html`<p class="faint">同步完之前，这些应用先不能打开；其它功能照常用。</p>`;
  return {
    title: html`${isCore ? html`正在从 ${named(peer)} 同步数据` : "应用数据在后台同步"} ${SyncProgress.transportHTML(bg)}`,
    body: html`<div class="sp">${SyncProgress.bar(SyncProgress.bgPct(bg))}<div class="sp-num">${numbers}</div></div>${below}`,
  };
}

function failedDetails(via: Via, err: string, peer: string): Details {
  const why = (text: string) => html`<p class="err" data-no-i18n>${text}</p>`;
  // Incomplete core data explains itself, so a missing error is simply left out here, while the
  // other failures say that the error is unknown.
  if (via === "core")
    return {
      title: "最新数据没拉全",
      body: html`<p>${named(peer)} 上还有没拉过来的最新数据。</p>${!!err && why(err)}
        <p class="faint">让 ${named(peer)} 开着、联网，点「重新拉取最新数据」：它那边新的取过来，本机新增的不删。</p>`,
    };
  const next = via === "bg" ? html`等 ${named(peer)} 上线后点「重试」。` : "点「重试」再同步一次。";
  return {
    title: "同步未完成",
    body: html`${err ? why(err) : html`<p class="err">未知错误</p>`}<p class="faint">${next}</p>`,
  };
}

/** "已用 1 分 12 秒". */
export function elapsedText(since: string | undefined): string {
  const from = timeOf(since)?.getTime();
  if (from === undefined) return "";
  // A start that lies ahead of this device's clock counts as 0 seconds. Minutes never turn into
  // hours: 3700 seconds read as 61 minutes 40 seconds.
  const seconds = Math.max(0, Math.floor((Date.now() - from) / 1000));
  return seconds < 60 ? `已用 ${seconds} 秒` : `已用 ${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`;
}
