// Who is in the group, and for its owner the friends who could be. At the foot stands the way out.

import { face } from "../../chat/people/avatars";
import { notMutualMemberHTML } from "../../chat/people/peer-status";
import { chat } from "../../chat/state";
import { type Exposed, expose } from "../../core/by-name";
import { draw, html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { searchField } from "../../core/page-parts/pages";
import { listRow, statusPill } from "../../core/page-parts/pieces";
import { hasBegun, hasEnded } from "../../core/requests/deed";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { LANG, t } from "../../core/words/labels";
import { groupMemberName, groupShortFp } from "../names";
import type { GroupView } from "../records";
import { change, isMember, settings } from "./changes";
import { leavingHTML } from "./leaving";
import { pager } from "./pager";
import type { GroupMember } from "./records";
import { block, words } from "./words";

/**
 * The beginnings of the element ids. `listHTML` writes `-q`, `-list` and `-more` after them and
 * the pager looks for the same three, so both sides must change together.
 */
const MEMBERS = "grp-mem";
const FRIENDS = "grp-inv";

const listHTML = (id: string, placeholder: string, search: Markup): Markup =>
  html`<div class="grp-people">${searchField(`${id}-q`, placeholder, "", search)}<div id="${id}-list"><p>载入中…</p></div><div id="${id}-more"></div></div>`;

/**
 * Gives the frame with lists that are still loading; `membersDrawn` fills them once this markup is
 * on the page.
 */
export function membersHTML(view: GroupView): Markup {
  const everybody = listHTML(MEMBERS, "搜成员（名字 / 指纹前缀 / 座席名）", on.groupMembersSearch());
  // A function, so that the friends' list is built for the owner alone.
  const friends = () => listHTML(FRIENDS, "搜好友", on.groupInviteSearch());
  return html`<p>${words().signed}</p>${block("group", "成员", everybody, html`<span id="grp-mem-total"></span>`)}
    ${view.my_role === "owner" && block("addc", "拉好友进群", friends())}${leavingHTML(view)}`;
}

/**
 * Needs the markup of `membersHTML` on the page: the search field is read at once, here and again
 * by `open`, which keeps the word that stands there.
 */
export function membersDrawn({ gid, members, my_role }: GroupView): void {
  const field = document.getElementById(`${MEMBERS}-q`) as HTMLInputElement;
  // Shows the number already known before the first page arrives. During a search the line is left
  // alone, as it tells the matches then.
  if (!field.value) count(html`共 ${members} 人`);
  everybody.open(gid);
  if (my_role === "owner") friends.open(gid);
}

function count(words: Markup): void {
  const place = document.getElementById("grp-mem-total");
  if (place) draw(place, words);
}

/** Tells namesakes apart. */
export const named = (name: string, fingerprint: string): Markup =>
  html`${name || groupShortFp(fingerprint)} <code>${groupShortFp(fingerprint)}</code>`;

/**
 * Reads `settings.view` while drawing, so the view must be set before a page of members arrives.
 * The owner's own row gets no button for removal.
 */
function memberRow(member: GroupMember): Markup {
  const { fp, name, agents } = member;
  const { gid, owner_fp, my_role } = settings.view!;
  const isOwner = fp === owner_fp;
  return listRow({
    face: face(fp, name || groupShortFp(fp)),
    name: named(name, fp),
    own: true,
    pills: html`${notMutualMemberHTML(member)}${isOwner ? statusPill("fine", "群主") : statusPill("over", t("member"))}`,
    soft: agents.length > 0 && html`<span>座席：</span><span data-no-i18n>${agents.join("、")}</span>`,
    controls: my_role === "owner" && !isOwner && btn("移除", on.groupKick(gid, fp), "quiet"),
  });
}

function friendRow({ fp, name }: GroupMember): Markup {
  // The friends may not be loaded yet; the row then falls back to the name that came with the
  // page.
  const friend = chat._a2aData?.friends.find(({ fingerprint }) => fingerprint === fp);
  const note = friend?.note || name;
  const card = friend?.name;
  const [before, after] = LANG === "en" ? [" (", ")"] : ["（", "）"];
  // With note "Li" and card "Li Wei" this gives "Li（Li Wei）", or "Li (Li Wei)" in English. Equal
  // names are written once, and an empty label lets `named` show the short fingerprint.
  const label = note && card && card !== note ? note + before + card + after : note || card || "";
  return listRow({
    face: face(fp, name || groupShortFp(fp)),
    name: named(label, fp),
    own: true,
    controls: btn("拉进群", on.groupInvite(settings.view!.gid, fp), "quiet", "plus", "data-for-good"),
  });
}

/**
 * `row`, `more` and `taken` run when a page has come, by which time `on` at the foot of the module
 * is set.
 */
const everybody = pager({
  id: MEMBERS,
  scope: "",
  limit: 50,
  row: memberRow,
  none: () => "没搜到匹配的成员",
  failed: "成员载入失败：{message}",
  // `n` is what the search matched less what has been read: of 120 members, 70 remain after the
  // first page of 50.
  more: (n) => btn(t("加载更多（还有 {n} 人）", { n }), on.groupMembersMore(), "quiet"),
  // A total of 0 falls back to the number in the view. A search for "li" that fits 3 of 120 reads
  // 命中 3 人 / 共 120 人.
  taken({ matched, total }, word) {
    const all = total || settings.view!.members;
    count(word ? html`命中 ${matched} 人 / 共 ${all} 人` : html`共 ${all} 人`);
  },
});

/**
 * The scope ends with "&" because the pager puts `q=` directly after it:
 * `scope=invitable&q=…&offset=0&limit=20`.
 */
const friends = pager({
  id: FRIENDS,
  scope: "scope=invitable&",
  limit: 20,
  row: friendRow,
  // An empty list means two things: with a word nobody fits it, without one there is no friend
  // left to invite.
  none: (word) => (word ? "没搜到匹配的好友" : "好友都已经在群里了"),
  failed: "好友载入失败：{message}",
  more: (n) => btn(t("加载更多（还有 {n} 位）", { n }), on.groupInviteMore(), "quiet"),
});

/**
 * Nothing is sent unless the owner confirms. `look` asks whether the person is still a member,
 * which tells if the removal took place.
 */
async function groupKick(gid: string, fp: string): Promise<void> {
  const who = t("确定把 {name}（{fp}）移出群？", {
    name: groupMemberName(settings.view!, fp),
    fp: groupShortFp(fp),
  });
  const body = html`<p>${who}</p><p>${words().newKey}</p>`;
  if (await uiConfirm({ title: "移除成员", body, okText: "移除", danger: true }))
    await change({
      gid,
      what: "kick",
      body: { fp },
      done: "已移除并换钥",
      failed: "成员没移除",
      look: hasEnded(() => isMember(gid, fp)),
    });
}

/**
 * Goes out without a question. Here `look` waits for membership to begin, the reverse of a
 * removal.
 */
const groupInvite = (gid: string, fp: string): Promise<void> =>
  change({
    gid,
    what: "invite",
    body: { fp },
    done: words().invited,
    failed: "没拉进群",
    look: hasBegun(() => isMember(gid, fp)),
  });

/**
 * The wrappers give each list its own global names, since both pagers have methods called `search`
 * and `more`.
 */
const on = expose({
  groupMembersSearch: () => everybody.search(),
  groupMembersMore: () => everybody.more(),
  groupInviteSearch: () => friends.search(),
  groupInviteMore: () => friends.more(),
  groupKick,
  groupInvite,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
