// What a scanned code is, and where it leads. Nothing that a code says is opened or sent before the owner has seen whose
// address it is.

import { ownComposer } from "../../chat/composer/share-in";
import { mSendVozud } from "../../chat/pages/phone-vozud";
import { parsed } from "../../core/address";
import { byName, type Exposed, expose } from "../../core/by-name";
import { openByApp } from "../../core/device/host";
import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { mCloseSheet, mSheet, on as sheets } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";

const LONGEST = 2048;

export function mScanKind(text: string): "card" | "group" | "agent" | "link" | "" {
  const code = text.trim();
  const [, kind] = /^quazel:\/\/(card|group|agent)\?/i.exec(code) ?? [];
  if (kind?.toLowerCase() === "agent") return mScanAgentSkill(code) ? "agent" : "";
  if (kind) return kind.toLowerCase() as "card" | "group";
  return isLink(code) ? "link" : "";
}

const isLink = (text: string): boolean =>
  text.length <= LONGEST && /^https?:\/\/[^\s/]+\.\S+$/i.test(text) && parsed(text) !== null;

/** The address of the instructions that a code for the Vozud carries; "" when it isn't one to follow. */
function mScanAgentSkill(text: string): string {
  const code = text.trim();
  if (code.length > LONGEST || !/^quazel:\/\/agent\?/i.test(code)) return "";
  const skill = new URLSearchParams(code.slice(code.indexOf("?"))).get("skill") ?? "";
  const address = /^https:\/\/\S+$/.test(skill) && parsed(skill);
  return address && !address.username && !address.password ? skill : "";
}

/** Goes where a code of a known kind leads. */
export function leadOn(code: string): void {
  const kind = mScanKind(code);
  if (kind === "card") byName.mAddFriendSheet?.(code);
  else if (kind === "agent") mScanAgentSheet(mScanAgentSkill(code));
  else if (kind === "link") mScanLinkSheet(code);
  else byName.mGroupJoinSheet?.(code);
}

/** Whose address it is, before anything else. */
const addressHTML = (address: string): Markup =>
  html`<div class="card card-b scanned" data-no-i18n><b>${new URL(address).host}</b><p>${address}</p></div>`;

function mScanLinkSheet(url: string): void {
  mSheet(html`<h2>${icon("link")} 扫到一个网页</h2><div class="friend-form">${addressHTML(url)}
    <div class="btns">${btn("不打开", sheets.mCloseSheet())}${btn("打开", on.mScanLinkOpen(url), "main", undefined, "data-for-good")}</div></div>`);
}

function mScanLinkOpen(url: string): void {
  mCloseSheet();
  if (mScanKind(url) === "link" && !openByApp(url)) open(url, "_blank", "noopener");
}

function mScanAgentSheet(skill: string): void {
  mSheet(html`<h2>${icon("bot")} 扫到一个交给分身办的码</h2><div class="friend-form">${addressHTML(skill)}
    <p>分身会照这个地址上的说明去办。只交给它你信得过的。</p>
    <div class="btns">${btn("不交给它", sheets.mCloseSheet())}${btn("交给分身", on.mScanAgentCode(skill), "main", undefined, "data-for-good")}</div></div>`);
}

// stays Chinese: the Vozud understands it whatever the panel's language is
const mScanAgentAsk = (skill: string): string =>
  `我用扫一扫扫了一个交给分身办的码，请按这份说明去办：${skill}`;

async function mScanAgentCode(skill: string): Promise<void> {
  mCloseSheet();
  if (await ownComposer()) await mSendVozud(mScanAgentAsk(skill));
  else toast("没能打开和分身的对话，再扫一次试试", "error");
}

const on = expose({ mScanLinkOpen, mScanAgentCode });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
