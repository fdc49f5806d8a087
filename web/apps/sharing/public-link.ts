// The public link of an app, which anybody can open without signing in: the owner opens and closes it, and sees how many
// came and what they wrote.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { copyAndSay, qzCopy } from "../../core/input/copy";
import { isPhonePage } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { confirmed } from "../../core/surfaces/confirmed";
import { toast } from "../../core/toasts/toast";
import { titleKnownOf } from "../state";
import { blockOf, fillBlock } from "./blocks";
import { fsPublicLoadComments, fsRefreshCounts, publicPath } from "./comments";
import { unreachableHTML } from "./friends";
import { PUBLIC_SHARE, type PublicShareState } from "./records";

/**
 * Shows whether an app has a public link, and opens, copies or closes it. `fsRenderPublic` reads
 * the share and draws one of two bodies: an offer to open it, or the link with its counts and
 * comments. Opening and closing each send a request to the app's public path, check the outcome by
 * reading the share back, and then draw the block anew. The counts and the comments come from a
 * neighbouring module, which fills the empty elements that are drawn here for them.
 */
const BLOCK = "fs-public-block";

const readShare = async (name: string): Promise<PublicShareState> =>
  fit(PUBLIC_SHARE, await api(publicPath(name)));

export async function fsRenderPublic(name: string): Promise<void> {
  const block = blockOf(BLOCK, name);
  if (!block) return;
  const fill = () => {
    // The link doesn't wait for how many came.
    const counts = block.querySelector("#fs-public-counts");
    // The place for the counts exists just while the share is enabled, as `enabledHTML` alone
    // draws it. The call isn't awaited, so slow counts don't hold up the block.
    if (counts) fsRefreshCounts(name, counts);
  };
  await fillBlock(
    block,
    () => readShare(name),
    (share) => fsPublicBlockHTML(name, share),
    fill,
  );
}

function fsPublicBlockHTML(name: string, share: PublicShareState): Markup {
  const body = share.enabled ? enabledHTML(name, share) : disabledHTML(name, share);
  const hint = html`<p class="fs-remark">提示：上架应用广场后，访客装好澄枢即可一键获得此应用</p>`;
  return section("🌐 公开分享", html`${body}${hint}`, { soft: "公开链接 = 应用全页 + 安装引导 · 随时可关" });
}

/**
 * Without remote access the button is shown but disabled. The tooltip that says why is for the
 * desktop; the phone gets none.
 */
function disabledHTML(name: string, { tunnel_ready }: PublicShareState): Markup {
  const why = !isPhonePage() && html`title="先开启远程访问"`;
  const open = btn(
    "开启公开分享",
    on.fsPublicEnable(name),
    "plain",
    undefined,
    html`data-for-good ${!tunnel_ready && html`disabled ${why}`}`,
  );
  return html`<p>未开启 · 开启后生成公开链接，任何人无需登录即可访问应用</p>${open}`;
}

/**
 * When remote access is off, the warning replaces the sentence that says anybody can open the
 * link. The address and the button for closing stay, because the share is still enabled and the
 * owner may want to end it. The list of comments starts empty, and `aria-expanded` starts as false
 * to match.
 */
function enabledHTML(name: string, { url, tunnel_ready }: PublicShareState): Markup {
  const phone = isPhonePage();
  const open = html`<p>${phone ? "✅ 已开启 · 任何人打开链接即可访问（应用全页 + 安装引导气泡）" : "✅ 已开启 · 任何人打开下面的链接即可访问（应用全页 + 安装引导气泡）"}</p>`;
  return html`${tunnel_ready ? open : unreachableHTML()}
    <div class="fs-address"><code data-no-i18n>${url}</code>${btn(phone ? "复制" : "复制链接", on.fsCopyPublic(url))}</div>
    <p id="fs-public-counts"></p>
    <div class="btns">${btn("管理留言", on.fsPublicToggleComments(name, theElement), "plain", undefined, html`aria-expanded="false"`)}${btn("关闭公开分享", on.fsPublicRevoke(name), "danger")}</div>
    <div id="fs-cmt-list"></div>`;
}

async function fsPublicEnable(name: string): Promise<void> {
  // Starts from a share that is off and accepts the first reading that is on. It hands on that
  // reading, not just true, so its `url` can be used below like the one in a direct reply.
  const look = hasBecome(
    { enabled: false },
    () => readShare(name),
    (share) => share.enabled && share,
  );
  const reply = await deed(
    `「${titleKnownOf(name)}」的公开分享没开启`,
    (send) => send(publicPath(name), "POST", {}),
    { look },
  );
  if (reply) {
    const { url } = fit({ url: "" }, reply);
    // Without a `url` there is nothing to copy, and the message just says that the share is open.
    toast(url ? await copied(url) : "已开启公开分享", "success");
  }
  await fsRenderPublic(name);
}

/** The link is open either way. */
const copied = async (url: string): Promise<string> =>
  (await qzCopy(url)) ? "已开启并复制链接" : "已开启公开分享，复制没成功，请手动复制链接";

const fsCopyPublic = (url: string): Promise<void> => copyAndSay(url, "已复制公开链接");

async function fsPublicRevoke(name: string): Promise<void> {
  const question = html`<p>关闭后公开链接将立即失效（访问者看到 403）。确定关闭「<span data-no-i18n>${titleKnownOf(name)}</span>」的公开分享？</p>`;
  // Declining ends it here: nothing has been sent, so the block needn't be drawn again.
  if (!(await confirmed("关闭公开分享", question, { okText: "关闭", danger: true }))) return;
  const failed = isPhonePage() ? "关闭失败: {message}" : `「${titleKnownOf(name)}」的公开分享没关闭`;
  // The share is read back, and the closing counts as done once `enabled` is false.
  const done = await deed(failed, (send) => send(publicPath(name, "/revoke"), "POST", {}), {
    look: hasEnded(async () => (await readShare(name)).enabled),
  });
  if (done) toast("已关闭公开分享", "success");
  await fsRenderPublic(name);
}

/**
 * Whether the list is open is kept on the list element, as `data-open`. A new drawing of the block
 * replaces the list and the button together, so both start closed again and can't disagree.
 */
function fsPublicToggleComments(name: string, button: Element): void {
  const list = document.getElementById("fs-cmt-list")!;
  const open = list.dataset.open !== "1";
  button.setAttribute("aria-expanded", String(open));
  if (open) {
    list.dataset.open = "1";
    // Not awaited: the list is marked as open first, and a second press can close it before the
    // comments have come.
    fsPublicLoadComments(name);
  } else {
    delete list.dataset.open;
    // The comments are removed and not hidden, so the next opening loads them afresh.
    list.replaceChildren();
  }
}

const on = expose({ fsPublicEnable, fsCopyPublic, fsPublicRevoke, fsPublicToggleComments });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
