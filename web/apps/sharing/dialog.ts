// Everything by which an app leaves the owner's machine, in one place: organizations, a public link, friends, the market.
// On the phone a sheet with the link and the friends; the market has rows of its own on the app's page.

import { type Exposed, expose } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { btn, leaves } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { openBox } from "../../core/surfaces/dialogs";
import { mSheet } from "../../core/surfaces/phone-sheets";
import { t } from "../../core/words/labels";
import { titleKnownOf } from "../state";
import { blockHTML } from "./blocks";
import { fsRenderList } from "./friends";
import { fsRenderOrg } from "./organizations";
import { fsRenderPublic } from "./public-link";
import { on as market } from "./publishing";
import { on as authors } from "./transfer";

/** `published`: this machine has listed the app on the market; `fromMarket`: it was installed from there. */
function openFriendShare(name: string, published: boolean, fromMarket: boolean): void {
  const title = html`📤 把「<span data-no-i18n>${titleKnownOf(name)}</span>」分享出去`;
  if (isPhonePage()) mSheet(html`<h2>${title}</h2>${phoneHTML(name)}`);
  else openDialog(title, name, published, fromMarket);
  // They don't wait for each other.
  fsRenderOrg(name);
  fsRenderPublic(name);
  fsRenderList(name);
}

const phoneHTML = (name: string): Markup =>
  html`<div class="fs-blocks"><p>两种分享方式，互不影响、随时可关：<br><b>👥 分享给好友</b> = 好友凭身份访问实时数据；<br><b>🌐 公开分享</b> = 任何人打开公开链接即可访问（展示 + 引流）。</p>
    ${blockHTML("fs-public-block", name)}${section("👥 分享给好友", blockHTML("fs-list", name))}</div>`;

let fsCloseDialog = (): void => {};

function openDialog(title: Markup, name: string, published: boolean, fromMarket: boolean): void {
  const friends = section("👥 分享给好友", blockHTML("fs-list", name), {
    soft: "实时数据 · 验票访问 · 随时可撤",
  });
  const listing = section("🛒 应用广场", fsMarketButtonsHTML(name, published, fromMarket), {
    soft: "模板上架 · 别人装上填自己的数据",
  });
  const content = html`<h2 class="ui-modal-head"><span>${title}</span></h2>
    <div class="ui-modal-body fs-blocks" tabindex="0">${blockHTML("fs-org-block", name)}${blockHTML("fs-public-block", name)}${friends}${listing}</div>
    <div class="ui-modal-foot">${btn("关闭", on.fsClose(), "plain", undefined, leaves)}</div>`;
  const { close } = openBox(t("分享"), content, { look: "wide", marks: html`id="fs-mask"` });
  fsCloseDialog = close;
}

function fsMarketButtonsHTML(name: string, published: boolean, fromMarket: boolean): Markup {
  const act = (word: string, work: keyof typeof MARKET, look?: "danger") =>
    btn(word, on.fsMarket(work, name, published), look);
  const accept = act("✓ 接受作者转交", "accept");
  const buttons = published
    ? [act("↻ 更新广场版本", "share"), act("⇢ 转交作者", "transfer"), act("⊗ 下架", "unpublish", "danger")]
    : fromMarket
      ? [act("↑ 发布为我的版本", "share"), accept]
      : act("↑ 分享到广场", "share");
  return html`<div class="btns">${buttons}</div>`;
}

const MARKET = {
  share: market.shareApp.fn,
  unpublish: market.unpublishApp.fn,
  transfer: authors.transferApp.fn,
  accept: authors.acceptAppTransfer.fn,
};

/** What it asks has dialogs of its own. This one stays below them until it is through, with the button that says so. */
async function fsMarket(work: keyof typeof MARKET, name: string, published: boolean): Promise<void> {
  const close = fsCloseDialog;
  await MARKET[work](name, published);
  close();
}

const fsClose = (): void => fsCloseDialog();

const on = expose({ openFriendShare, fsMarket, fsClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
