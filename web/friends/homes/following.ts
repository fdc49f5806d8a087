// "关注的动态": the latest posts of everybody whom the owner follows, in one row.

import { face } from "../../chat/avatars";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { html, type Markup } from "../../core/markup";
import { openPage, section } from "../../core/pages";
import { fit } from "../../core/shape";
import { load, loadPage } from "./loading";
import { phMomentHTML } from "./moments";
import { FOLLOWING_FEED, type FollowingFeed } from "./records";

function feedHTML({ items, errors, following }: FollowingFeed): Markup {
  const failed = Object.keys(errors).length;
  const again = btn("刷新", on.followingAgain(theElement), "quiet", "refresh");
  return section(
    `关注了 ${following} 人`,
    html`${failed > 0 && html`<p class="ph-hint">有 ${failed} 个人的主页这会儿打不开，他们的动态没取到</p>`}${
      items.length > 0 ? html`<div class="ph-moments">${items.map(itemHTML)}</div>` : nobodyHTML(following)
    }`,
    { control: again },
  );
}

function itemHTML({ fp, name, moment }: FollowingFeed["items"][number]): Markup {
  const shown = name || fp.slice(0, 8);
  return html`<div class="ph-item"><a href="#/peerhome/${encodeURIComponent(fp)}">${face(fp, shown)}<b data-no-i18n>${shown}</b></a>${phMomentHTML(moment)}</div>`;
}

const nobodyHTML = (following: number): Markup =>
  following > 0
    ? html`<div class="empty">关注的人还没有新动态</div>`
    : html`<div class="empty"><p>还没关注任何人</p><p>在群聊或好友会话里点头像打开 TA 的主页，点「关注」</p></div>`;

async function followingRender(host: HTMLElement, fresh = false): Promise<void> {
  const read = () => api(`/api/following/feed${fresh ? "?fresh=1" : ""}`);
  await load(host, "正在取关注的人的动态…", async () => fit(FOLLOWING_FEED, await read()), feedHTML);
}

const followingAgain = (link: HTMLElement): Promise<void> =>
  followingRender(link.closest<HTMLElement>(".page-body")!, true);

function openFollowing(): Promise<void> {
  const host = openPage({ title: "关注的动态", back: "#/me" });
  return loadPage(host, () => followingRender(host));
}
export const viewFollowing = openFollowing;
export const mFollowing = openFollowing;

const on = expose({ followingAgain });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
