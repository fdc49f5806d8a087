// "关注的动态": the latest posts of everybody whom the owner follows, in one row.

import { face } from "../../chat/people/avatars";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { draw, html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { openPage, section } from "../../core/page-parts/pages";
import { api } from "../../core/requests/daemon";
import { deed } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { loadPage } from "./loading";
import { phMomentHTML } from "./moments";
import { FOLLOWING_FEED, type FollowingFeed } from "./records";

function feedHTML({ items, errors, following }: FollowingFeed): Markup {
  // errors has one entry for each homepage that failed, so its size is their number. The hint
  // stands above the posts that did arrive.
  const failed = Object.keys(errors).length;
  const again = btn("刷新", on.followingAgain(theElement), "quiet", "refresh");
  return section(
    `关注了 ${following} 人`,
    html`${failed > 0 && html`<p class="ph-hint">有 ${failed} 个人的主页这会儿打不开，他们的动态没取到</p>`}${
      items.length > 0
        ? html`<div class="ph-moments">${items.map(itemHTML)}</div>`
        : nobodyHTML(following, failed)
    }`,
    { control: again },
  );
}

function itemHTML({ fp, name, moment }: FollowingFeed["items"][number]): Markup {
  // Without a name the first eight characters of the fingerprint stand in. phMomentHTML gets the
  // post alone, so there is no reply button here and no replies of the owner's.
  const shown = name || fp.slice(0, 8);
  return html`<div class="ph-item"><a href="#/peerhome/${encodeURIComponent(fp)}">${face(fp, shown)}<b data-no-i18n>${shown}</b></a>${phMomentHTML(moment)}</div>`;
}

/** Those who couldn't be read may well have posted something. */
function nobodyHTML(following: number, failed: number): Markup | false {
  if (following === 0)
    return html`<div class="empty"><p>还没关注任何人</p><p>在群聊或好友会话里点头像打开 TA 的主页，点「关注」</p></div>`;
  // With 3 followed and 3 failed nothing is said here, as the hint already tells it all. With 1 of
  // 3 failed only "the others" have nothing new; with none failed it is everybody.
  return (
    failed < following &&
    html`<div class="empty">${failed > 0 ? "其他人还没有新动态" : "关注的人还没有新动态"}</div>`
  );
}

/**
 * loadPage calls it without an argument, which leaves the address plain; followingAgain adds
 * "?fresh=1".
 */
const readFeed = async (fresh = ""): Promise<FollowingFeed> =>
  fit(FOLLOWING_FEED, await api(`/api/following/feed${fresh}`));

/** What is there stays until there is something newer. */
async function followingAgain(link: HTMLElement): Promise<void> {
  const feed = await deed("关注的动态没读到", () => readFeed("?fresh=1"));
  // The button is drawn anew along with the feed, so the body is found from the one that was
  // pressed.
  if (feed) draw(link.closest(".page-body")!, feedHTML(feed));
}

const openFollowing = (): Promise<void> =>
  loadPage(openPage({ title: "关注的动态", back: "#/me" }), "正在取关注的人的动态…", readFeed, feedHTML);
export const viewFollowing = openFollowing;
export const mFollowing = openFollowing;

const on = expose({ followingAgain });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
