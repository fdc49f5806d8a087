// One connection in the list, and what unfolds below it: how it is doing, what the Vozud can do with it, and which
// collectors it feeds. Both layouts say the same, in rows of their own.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, type Part } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { fmtTime, timeOf } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { errorLine, itemHTML, pill } from "./look";
import { cxCredBtn, cxDiscBtn, cxLogo, cxMainBtn, cxPill, cxStatus } from "./pills";
import type { ConnectorConn } from "./records";
import { on as collector } from "./replace";
import { connectors, cxFold, cxRender } from "./state";
import { openBeside } from "./waiting";

/** For programs on the Vozud's own computer. */
export const localPill = ({ transport }: { transport: string }): Part =>
  transport === "stdio" && pill("loc", "本机");

/**
 * What unfolds is built only for the connection whose id equals `open`, so the folded ones cost no
 * more than their row. The phone leaves out the pill for local programs.
 */
export function connectionRow(connection: ConnectorConn): Markup {
  const { id, name, description } = connection;
  const { mobile, open } = connectors._cx!;
  return itemHTML(mobile, {
    face: cxLogo(connection),
    name,
    pills: html`${cxPill(connection)}${!mobile && localPill(connection)}`,
    soft: description,
    controls: cxMainBtn(connection),
    toggle: on.cxToggle(id),
    below: open === id && (mobile ? belowOnPhone(connection) : below(connection)),
  });
}

function below(connection: ConnectorConn): Markup {
  const { tools, used_by } = connection;
  // Here each collector gets a link of its own; the phone joins them into one.
  const users = used_by.map(({ id, name }) => collectorLink(id, name));
  return html`${stateLines(connection)}${cxCaps(connection)}
    <p>${toolsLink(`${tools.length} 个工具`)}<span>${LAST_USE} ${lastUse(connection)}</span>${users.length > 0 && html`<span>在用 ${users}</span>`}</p>
    ${toolList(connection)}${cxReplRows(connection)}
    <div class="cx-acts">${cxCredBtn(connection)}${cxDiscBtn(connection)}${detailLink()}</div>${details(connection)}`;
}

function belowOnPhone(connection: ConnectorConn): Markup {
  const { tools, used_by } = connection;
  // All collectors share one link on the phone, and it leads to the first. With A and B it reads
  // "A、B" and opens A; with none the line is left out.
  const [first] = used_by;
  // Either button can come back as empty markup. Those are dropped, so that no empty bar is drawn
  // when neither applies.
  const buttons = [cxCredBtn(connection), cxDiscBtn(connection)].filter(({ text }) => text);
  return html`${stateLines(connection)}${cxCaps(connection)}
    ${line(TOOLS, toolsLink(`${tools.length} 个`))}${toolList(connection)}${line(LAST_USE, lastUse(connection))}
    ${first && line("在用", collectorLink(first.id, used_by.map(({ name }) => name).join("、")))}${cxReplRows(connection)}
    ${buttons.length > 0 && html`<div class="acts">${buttons}</div>`}<p>${detailLink()}</p>${details(connection)}`;
}

/** Elsewhere 工具 is a single tool, and 最近调用 a list of calls. */
const TOOLS = LANG === "en" ? "Tools" : "工具";
const LAST_USE = LANG === "en" ? "Last used" : "最近调用";

const line = (key: string, value: Part): Markup =>
  html`<p class="cx-kv"><span class="k">${key}</span>${value}</p>`;

/**
 * Progress is shown whatever the status is. An error needs the status `err` and a scope note needs
 * `ok`, so a text that comes with another status stays hidden, and at most two lines appear.
 */
function stateLines(connection: ConnectorConn): Part {
  const { progress, error, scope_note } = connection;
  const status = cxStatus(connection);
  const says = (text: string, sign: "clock" | "warn") =>
    html`<p class="cx-note">${icon(sign)}<span>${text}</span></p>`;
  return [
    !!progress && says(progress, "clock"),
    status === "err" && !!error && errorLine(error),
    status === "ok" && !!scope_note && says(scope_note, "warn"),
  ];
}

/** Which collectors it can feed, as soon as there is one that it can't. */
function cxCaps({ capabilities }: ConnectorConn): Part {
  // `every` also holds for an empty list, so a connection without capabilities draws nothing here.
  // As soon as one is unavailable, all of them are listed, the available ones too, to show what
  // still works.
  if (capabilities.every(({ available }) => available)) return false;
  return capabilities.map(({ id, name, available, reason, link }) => {
    const why = !available && html`<span class="cx-why" data-no-i18n>${reason}</span>`;
    // The way to grant a right is offered only where the capability is missing and a link came
    // with it; otherwise the reason stands alone.
    const grant = !available && !!link && pressable(on.cxCapOpen(link), "link-btn", "去授权");
    const state = available ? pill("ok", "可用") : pill("loc", "暂不可用");
    return html`<p class="cx-part"><span>${name || id}</span>${why}<span>${grant}${state}</span></p>`;
  });
}

/**
 * `toolsOpen` is one flag for the whole tab, not one for each connection. That is enough because a
 * single connection is unfolded at a time and `cxToggle` resets the flag whenever that changes.
 */
const toolsLink = (word: string): Markup => {
  const open = !!connectors._cx!.toolsOpen;
  return pressable(
    on.cxToggleTools(),
    "link-btn",
    html`<span>${word}</span>${icon(open ? "down" : "chev")}`,
    html`aria-expanded="${String(open)}"`,
  );
};

/**
 * With no tools nothing is drawn even when unfolded, which avoids an empty list.
 */
const toolList = ({ tools }: ConnectorConn): Part =>
  !!connectors._cx!.toolsOpen &&
  tools.length > 0 &&
  html`<dl class="cx-tools">${tools.map(({ name, description }) => html`<dt><code>${name}</code></dt><dd>${description}</dd>`)}</dl>`;

/**
 * The time is tested through `timeOf` before it is formatted; where that gives nothing or zero,
 * the line reads "从未" instead of a date.
 */
const lastUse = ({ last_used_at }: ConnectorConn): Markup =>
  html`<span>${timeOf(last_used_at) ? fmtTime(last_used_at) : "从未"}</span>`;

const collectorLink = (id: string, name: string): Markup =>
  pressable(collector.cxGoCol(id), "link-btn", html`<span>${name}</span>${icon("chev")}`);

/**
 * One line for each collector that this connection could take over, and none for an empty list.
 * The handler expects the connection, the template and the old collector in exactly this order.
 */
const cxReplRows = ({ replaceable }: ConnectorConn): Part =>
  replaceable.map(
    ({ old, old_name, connection, template }) =>
      html`<p class="cx-part"><span>${old_name}</span>${btn("换成连接器采集", collector.cxReplace(connection, template, old), "plain", undefined, "data-for-good")}</p>`,
  );

const detailLink = (): Markup =>
  pressable(
    on.cxToggleDetail(),
    "link-btn",
    "查看详情",
    html`aria-expanded="${String(!!connectors._cx!.detailOpen)}"`,
  );

/**
 * What `auth` is called on the page; a value that isn't listed is shown as it came. `details` asks
 * with `Object.hasOwn`, so a value such as "constructor" isn't mistaken for an entry that every
 * object inherits.
 */
const MEANS: Readonly<Record<string, string>> = {
  oauth: "OAuth",
  device: "授权",
  qrcode: "扫码授权",
  "cli-device": "扫码授权",
  token: "令牌",
  none: "无需认证",
};

/**
 * The same `where` is labelled as what gets started for `stdio`, and as an address for every other
 * transport.
 */
function details({ transport, where, auth, added_at }: ConnectorConn): Part {
  if (!connectors._cx!.detailOpen) return false;
  return [
    line(transport === "stdio" ? "启动" : "地址", html`<code>${where}</code>`),
    line(t("signIn"), html`<span>${Object.hasOwn(MEANS, auth) ? MEANS[auth] : auth}</span>`),
    line("连接于", html`<span>${fmtTime(added_at)}</span>`),
  ];
}

/** Unfolds a connection in place of the one that is open. */
function cxToggle(id: string): void {
  // Pressing the open one folds it: with "a" open, "b" opens "b", and "b" again leaves
  // `undefined`. Both inner folds are reset, so the next connection doesn't inherit an open tool
  // list or open details.
  const tab = connectors._cx!;
  Object.assign(tab, { open: tab.open === id ? undefined : id, toolsOpen: false, detailOpen: false });
  cxRender();
}

/** The provider's page where the missing right is given. */
const cxCapOpen = (link: string): void => openBeside(link);

const on = expose({
  cxToggle,
  // The names passed here must be the flags that the markup reads, `toolsOpen` and `detailOpen`.
  cxToggleTools: () => cxFold("toolsOpen"),
  cxToggleDetail: () => cxFold("detailOpen"),
  cxCapOpen,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
