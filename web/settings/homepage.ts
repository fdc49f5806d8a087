// The owner's public homepage: who can see it, and the link to give away. The page itself is the daemon's, at /u.

import { lastWish } from "../core/asking";
import { type Exposed, expose, theElement } from "../core/by-name";
import { qzCopy } from "../core/input/copy";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { reread } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { deed, holds } from "../core/requests/deed";
import { anything, fit, oneOf, type Shaped } from "../core/shape";
import { errCard, messageOf, toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { openOver } from "./over-page";
import { publicAddress, readTunnel, type TunnelStatus } from "./tunnel";

/** `moments` are the owner's posts; only their number counts here. */
const HOMEPAGE = {
  settings: { homepage_visible_to: oneOf("public", "off") },
  moments: [anything()],
  public_count: 0,
};
export type Homepage = Shaped<typeof HOMEPAGE>;
/**
 * WHO, HINTS and HINTS_PHONE are records over this type, so a value added to HOMEPAGE doesn't
 * compile until each of them has words for it.
 */
type Visibility = Homepage["settings"]["homepage_visible_to"];

/** As it was read since the page was opened, with what was saved after that. */
let known: Homepage | undefined;

function myHomepage(): void {
  // Forgets the last opening, so a first read that fails shows its error instead of an old answer.
  known = undefined;
  openOver({
    title: html`🌐 我的主页`,
    sub: "访客视角的你：名片 + 公开应用 + 动态 + 和分身聊天",
    body: html`${previewHTML()}<div id="uh-home"></div>`,
  });
  // openOver has to come first, since uh-home is part of its body. showLink is the fill because
  // uh-address exists only once homeHTML has been drawn.
  show(document.getElementById("uh-home")!, readKnown, homeHTML, {
    fill: showLink,
    failed: unread("现在谁能看没读到：{message}"),
    givesLeave: true,
  });
}

function showLink(): void {
  const place = document.getElementById("uh-address");
  // With the homepage off there is no place, the comparison becomes undefined === false, and no
  // tunnel is read. A place that already holds something is left alone, so a further fill doesn't
  // start a second read.
  if (place?.hasChildNodes() === false)
    show(place, readTunnel, linkHTML, { failed: unread("公开链接没读到：{message}") });
}

/**
 * Takes the wording first and returns the function that draws the failure, so both reads of this
 * page share one error card.
 */
const unread = (says: string) => (failure: unknown, again: Markup) =>
  errCard(failure, again, html`<p>${t(says, { message: messageOf(failure) })}</p>`);

const readHomepage = async (): Promise<Homepage> => fit(HOMEPAGE, await api("/api/moments"));

async function readKnown(): Promise<Homepage> {
  // `known` is looked at when the read fails, not when it starts, so a choice saved in between
  // counts. After "off" was saved, a failed reread still draws "off"; with nothing known the
  // failure is passed on.
  const now = await readHomepage().catch((failure) => known ?? Promise.reject(failure));
  known = now;
  return now;
}

/** On the phone the page itself goes there; the way back leads here. */
function linkToPage(word: string): Markup {
  return html`<a class="btn ghost" href="/u" ${!isMobileMode() && html`target="_blank" rel="noopener"`}>${word}</a>`;
}

/**
 * Stands outside uh-home, so the preview can be opened while the settings are still being read or
 * couldn't be.
 */
const previewHTML = (): Markup =>
  html`<p>这是访客看到的你：公开分享页点你头像、发现广场点你名字，都会落到这一页。</p>${linkToPage("👀 预览我的主页")}`;

function linkHTML(tunnel: TunnelStatus): Markup {
  // Comes before the address, so no link is offered for copying while somebody else holds the
  // name, even if publicAddress still gave one.
  if (tunnel.enabled && tunnel.state === "conflict")
    return html`<p class="err">你的网址名称被别人占用了，公开链接现在不通向你。先在「远程访问」换一个名称。</p>`;
  const address = publicAddress(tunnel);
  if (!address)
    return html`<p>还没有公开链接——先在「远程访问」开启隧道，主页才能被外网访问。本机预览不受影响。</p>`;
  const phone = isMobileMode();
  // /u is put straight behind the address, so one that ended in a slash would give //u. uhCopyLink
  // finds this field by its id and copies its value.
  return html`<label for="uh-link">公开链接（发给别人就能看）</label>
    <div class="with-button"><input class="inp" id="uh-link" readonly value="${address}/u" onclick="${on.uhSelectLink(theElement)}">${btn(phone ? "复制主页链接" : "复制", on.uhCopyLink())}</div>
    ${!phone && html`<p>访客打开即见你的名片、公开应用，还能和你的分身聊几句（上限见「陌生人接待」）。</p>`}`;
}

const WHO: Record<Visibility, string> = { public: "任何人（公开）", off: "只有我自己" };

const homeHTML = (home: Homepage): Markup =>
  html`${home.settings.homepage_visible_to === "public" ? html`<div id="uh-address"></div>` : html`<p>现在只有你自己能看，没有可以给别人的链接。</p>`}${visibilityHTML(home)}${postsHTML(home)}`;

function visibilityHTML({ settings: { homepage_visible_to: chosen } }: Homepage): Markup {
  const one = (id: Visibility) =>
    btn(
      WHO[id],
      on.uhSetVisible(id),
      id === chosen ? "main" : "plain",
      undefined,
      html`aria-pressed="${String(id === chosen)}" ${id === "public" && "data-for-good"}`,
    );
  const later = html`<button type="button" class="btn ghost" disabled title="要认出「你是我的好友」得靠对方用私钥签的访问票，这一层排在下一期">仅好友（下一期）</button>`;
  // A sheet stands on its lower edge: with nothing below them that changes, the buttons stay under the finger.
  return html`<h3>谁能看我的主页</h3><p>${(isMobileMode() ? HINTS_PHONE : HINTS)[chosen]}</p><div class="btns">${one("public")}${one("off")}${!isMobileMode() && later}</div>`;
}

const HINTS: Record<Visibility, string> = {
  off: "已对外关闭：别人打开你的主页只会看到「主页还没公开」，你自己仍然看得到。",
  public: "公开：任何拿到链接的人都能看到你的名片、公开应用与公开动态。",
};
/**
 * The phone leaves out the disabled button for friends, so its "public" text says that this choice
 * is still to come.
 */
const HINTS_PHONE: Record<Visibility, string> = {
  off: "已对外关闭：别人打开只会看到「主页还没公开」，你自己仍看得到。",
  public: "公开：任何拿到链接的人都能看到名片、公开应用与公开动态。「仅好友」这一档等下一期的好友访问票。",
};

function postsHTML({ moments, public_count }: Homepage): Markup {
  // The total is the length of `moments`, the public part is a number the daemon sends: five
  // moments and a public_count of 2 give "已发 5 条（其中 2 条公开）。"
  const count = `已发 ${moments.length} 条（其中 ${public_count} 条公开）。`;
  const how = isMobileMode()
    ? html`直接在主页上写；分身拟的会进「聊天 · 拍板中心」，你点一下才发出去。`
    : html`<b>直接在主页上写</b>——打开主页，最上面就是发布框；分身拟的动态会进「聊天 · 拍板中心」，你点一下才发出去。`;
  return html`<h3>动态</h3><p><span>${count}</span>${how}</p>${linkToPage("✍ 去主页发动态")}`;
}

/** Shows in the end what was stored, also when that failed. */
const uhSetVisible = lastWish(async (to: Visibility, isLast) => {
  // The look uses readHomepage and not readKnown, which answers from `known` when the daemon can't
  // be reached and so couldn't tell whether this change arrived.
  const done = await deed<unknown>(
    "改不动：{message}",
    (send) => send("/api/moments/settings", "POST", { homepage_visible_to: to }),
    {
      sets: "/api/moments/settings",
      look: holds(readHomepage, ({ settings }) => settings.homepage_visible_to === to),
    },
  );
  // A choice that is no longer the last one leaves `known`, the toast and the redraw to the later
  // one.
  if (!isLast()) return;
  // Has to happen before the reread, because readKnown falls back on `known` if that read fails.
  if (done && known) known = { ...known, settings: { homepage_visible_to: to } };
  if (done) toast(to === "off" ? "主页已对外关闭" : "主页已公开", "success");
  await reread();
});

const uhSelectLink = (field: HTMLInputElement): void => field.select();

async function uhCopyLink(): Promise<void> {
  const field = document.getElementById("uh-link") as HTMLInputElement;
  if (await qzCopy(field.value)) return toast("已复制主页链接", "success");
  field.select();
  toast("复制失败，请手动复制", "error");
}

/**
 * Two names for one function: openOver itself chooses between drawer and sheet.
 */
export const on = expose({ myHomepage, mMyHomepage: myHomepage, uhSetVisible, uhSelectLink, uhCopyLink });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
