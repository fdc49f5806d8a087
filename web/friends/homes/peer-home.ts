// The home page of another Vozud: who its owner is, what they show and have posted. The owner follows them, greets them or
// replies to a post; to somebody who isn't a friend that arrives as a friend request.

import {
  chatDraftBind,
  chatDraftGet,
  chatDraftTaken,
  chatRestoreDraft,
  composersOf,
} from "../../chat/composer/drafts";
import { rewrite } from "../../chat/composer/part";
import type { Answer } from "../../chat/message/outbox";
import { face } from "../../chat/people/avatars";
import { readFriends } from "../../chat/people/contact-actions";
import { partnerOf } from "../../chat/people/conversations";
import { isWebAddress } from "../../core/address";
import { mGo } from "../../core/back-stack";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { chatAutoGrow } from "../../core/input/typing";
import { draw, element, html, type Markup, replace } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn, iconBtn } from "../../core/page-parts/buttons";
import { openPage, section } from "../../core/page-parts/pages";
import { trouble } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome, holds } from "../../core/requests/deed";
import { fit, optional } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { sendFrom, showGoing } from "../send";
import { loadPage } from "./loading";
import { keepReply, ownReplyHTML, phMomentHTML } from "./moments";
import { type HomeFeed, PEER_HOME, type PeerHome } from "./records";

/**
 * The base of three requests: reading the home, and with /follow or /greet after it, changing
 * something there.
 */
const pathOf = (fingerprint: string) => `/api/peerhome/${encodeURIComponent(fingerprint)}`;

/** The page that was drawn last. */
let _phData: PeerHome = fit(PEER_HOME, null);
/** The post that the owner is replying to; -1 for a greeting. */
let answered = -1;
/** What opened the field, and gets the focus back. */
let openedBy: HTMLElement | null = null;

const readHome = async (fingerprint: string): Promise<PeerHome> =>
  fit(PEER_HOME, await api(pathOf(fingerprint)));

/**
 * The second callback runs only after the home was read and drawn. So the composer doesn't exist
 * while the page waits or when reading failed, and neither do the buttons that need it.
 */
function openPeerHome(fingerprint: string): Promise<void> {
  const host = openPage({ title: "TA 的主页", back: "#/" });
  return loadPage(
    host,
    "正在打开 TA 的主页…",
    () => readHome(fingerprint),
    (home) => homeHTML(home, fingerprint),
    (home) => {
      // phReplyTo, purpose, phFollow and phSend read the home from here, not from the page, so it
      // has to be the one just drawn.
      _phData = home;
      // It stands below what scrolls, so it never covers a post.
      (host.closest(".page-scroll") ?? host).after(element(composeHTML(fingerprint)));
      textField().addEventListener("input", () => chatAutoGrow(textField()));
      // Needs the textarea in the document, since it is found by its id.
      chatRestoreDraft("ph-text", null);
      // The title says "TA 的主页" until the name is known. Where there is no such element, nothing
      // is changed.
      const title = document.querySelector(".m-title");
      if (title) draw(title, html`${nameOf(home, fingerprint)} 的主页`);
    },
  );
}
export const viewPeerHome = openPeerHome;
export const mPeerHome = openPeerHome;

/** Their computer may be on again. */
async function phAgain(fingerprint: string, button: HTMLElement): Promise<void> {
  const home = await deed("TA 的主页没读到", () => readHome(fingerprint));
  // Nothing came, or the owner has left or the page was drawn again meanwhile; then _phData must
  // stay with the page that is shown.
  if (!home || !button.isConnected) return;
  // The composer isn't made again: this button appears only on a page that was drawn, and
  // openPeerHome has given that one its composer.
  _phData = home;
  draw(button.closest(".page-body")!, homeHTML(home, fingerprint));
}

/**
 * The name beside the feed goes first, then the feed's own, then the first eight characters of the
 * fingerprint, so there is something to show even without a feed.
 */
const nameOf = ({ name, feed }: PeerHome, fingerprint: string): string =>
  name || feed?.name || fingerprint.slice(0, 8);

function homeHTML(home: PeerHome, fingerprint: string): Markup {
  // Without a feed the counts, the follow button and the profile are left out, and the trouble
  // with another try takes the place of the posts. The greeting stays, as it doesn't need the
  // feed.
  const { feed, following, is_friend, error } = home;
  const name = nameOf(home, fingerprint);
  // The address comes from the other side; any other scheme could run script.
  const address = isWebAddress(home.homepage) ? home.homepage : "";
  const friend = is_friend && html`<span class="chip plain">好友</span>`;
  return html`<header class="ph-head">${face(fingerprint, name, { size: "big" })}
      <div><h2><span data-no-i18n>${name}</span>${friend}</h2>${!!feed?.bio && html`<p data-no-i18n>${feed.bio}</p>`}${feed && countsHTML(feed)}</div>
      <div class="btns">${feed && followHTML(fingerprint, following)}${btn("打招呼", on.phReplyTo(-1))}${
        is_friend && btn("发消息", on.phGoChat(fingerprint))
      }</div></header>
    ${feed && profileHTML(feed, address.replace(/\/u\/?$/, ""))}
    ${feed ? section("动态", momentsHTML(feed, fingerprint)) : html`${trouble(error || "TA 的主页现在打不开", "")}<p class="again">${btn("重试", on.phAgain(fingerprint, theElement))}</p>`}
    <footer class="ph-foot"><a href="#/following">关注的动态 ›</a>${!!address && outside(address, "在浏览器里打开")}</footer>`;
}

const outside = (address: string, words: string): Markup =>
  html`<a href="${address}" target="_blank" rel="noopener">${words}</a>`;

/**
 * Zero hides the first two counts, but posts and followers are shown even at 0. The id lets
 * phFollow write the new number of followers in place.
 */
function countsHTML({ distill, friend_count, moment_count, follower_count }: HomeFeed): Markup {
  const count = (n: number, of: string, id = "") =>
    html`<span><b ${!!id && html`id="${id}"`}>${n}</b> ${of}</span>`;
  return html`<div class="ph-counts">${distill !== 0 && count(distill, "蒸馏度")}${
    friend_count !== 0 && count(friend_count, "人脉")
  }${count(moment_count, "动态")}${count(follower_count, "关注者", "ph-followers")}</div>`;
}

/**
 * The button carries the state that it leads to, not a toggle, so it has to be drawn anew after
 * each change; phFollow does so.
 */
const followHTML = (fingerprint: string, following: boolean): Markup =>
  btn(
    following ? "已关注" : "＋ 关注",
    on.phFollow(fingerprint, !following),
    following ? "plain" : "main",
    undefined,
    html`id="ph-follow"`,
  );

/**
 * base is the homepage's address without its final "/u" or "/u/", and empty if that address was
 * refused.
 */
function profileHTML({ honor, tags, groups }: HomeFeed, base: string): Markup | false {
  if (!honor && tags.length === 0 && groups.length === 0) return false;
  const chip = ({ name, rows }: HomeFeed["groups"][number], i: number) =>
    html`<button type="button" aria-expanded="false" aria-controls="ph-group-${i}" onclick="${on.phGroup(i, theElement)}"><span data-no-i18n>${name}</span><small>${rows.length}</small></button>`;
  // The index ties a panel to its chip through the id. Slashes at the start of a path are dropped,
  // so "/a/b" and "a/b" both join base with a single one. Without a base or a path the title stays
  // plain text.
  const panel = ({ rows }: HomeFeed["groups"][number], i: number) =>
    html`<dl id="ph-group-${i}" data-no-i18n hidden>${rows.map(({ title, desc, path }) => {
      const name = base && path ? outside(`${base}/${path.replace(/^\/+/, "")}`, `${title} ›`) : title;
      return html`<dt>${name}</dt>${!!desc && html`<dd>${desc}</dd>`}`;
    })}</dl>`;
  return html`<div class="ph-profile">${!!honor && html`<p data-no-i18n>${icon("star")}${honor}</p>`}${
    tags.length > 0 &&
    html`<div class="ph-tags" data-no-i18n tabindex="0">${tags.map((tag) => html`<span class="chip plain">${tag}</span>`)}</div>`
  }${groups.length > 0 && html`<div class="choice-chips">${groups.map(chip)}</div>${groups.map(panel)}`}</div>`;
}

/** Opens a group of the profile, and closes the one that was open. */
function phGroup(wanted: number, chip: HTMLElement): void {
  // Read before the loop changes it. Pressing the chip that is open gives false here, and then all
  // groups are closed.
  const opens = chip.getAttribute("aria-expanded") === "false";
  // The chips are the only children of their row, so a child's position is also its group's
  // number.
  for (const [i, one] of [...chip.parentElement!.children].entries()) {
    const open = opens && i === wanted;
    one.classList.toggle("on", open);
    one.setAttribute("aria-expanded", String(open));
    document.getElementById(`ph-group-${i}`)!.hidden = !open;
  }
}

function momentsHTML({ moments }: HomeFeed, fingerprint: string): Markup {
  if (moments.length === 0) return html`<div class="empty">TA 还没发过公开动态</div>`;
  // The index i serves three lists: feed.moments, the .ph-moment elements and the .ph-replies
  // elements. They have to keep the same order and length, or a reply would land under another
  // post.
  return html`<div class="ph-moments">${moments.map((moment, i) => phMomentHTML(moment, fingerprint, on.phReplyTo(i)))}</div>`;
}

async function phFollow(fingerprint: string, follow: boolean): Promise<void> {
  // Both elements are taken before the wait, so a late answer changes the page it was asked from
  // and not one opened since. Both exist whenever the follow button does, as that too needs a
  // feed.
  const followers = document.getElementById("ph-followers")!;
  const button = document.getElementById("ph-follow") as HTMLButtonElement;
  button.disabled = true;
  button.textContent = t(follow ? "关注中…" : "取消中…");
  const name = nameOf(_phData, fingerprint);
  // An undefined reply means that it failed. If the answer itself is lost, the home is read again,
  // and its following tells whether the change was made.
  const reply = await deed<unknown>(
    follow ? `没关注「${name}」` : `没取消关注「${name}」`,
    (send) => send(`${pathOf(fingerprint)}/follow`, "POST", { on: follow }),
    {
      sets: `${pathOf(fingerprint)}/follow`,
      look: holds(
        () => readHome(fingerprint),
        (home) => home.following === follow,
      ),
    },
  );
  // The page may be gone by now; its own elements then change unseen.
  const next = replace(button, followHTML(fingerprint, reply === undefined ? !follow : follow));
  // The focus falls to the body when the pressed button goes away. It is given to the new one only
  // then, so it isn't taken from wherever the owner has moved on to.
  if (document.activeElement === document.body) next.focus({ preventScroll: true });
  if (reply === undefined) return;
  const { follower_count } = fit({ follower_count: optional(0) }, reply);
  // An answer without the number leaves the old one standing.
  if (follower_count !== undefined) followers.textContent = String(follower_count);
  toast(follow ? "已关注，TA 的新动态会出现在「关注的动态」里" : "已取消关注", "success");
}

const phGoChat = (fingerprint: string): void => mGo(`#/chat/${encodeURIComponent(fingerprint)}`);

/** What is said about a post is kept apart from what is said about the next one. */
const draftKeyOf = (fingerprint: string, post = ""): string =>
  `home:${encodeURIComponent(post)}:${fingerprint}`;

/**
 * Starts hidden and with the key of a greeting. phReplyTo later binds another key, but reads the
 * fingerprint out of the one that stands here, so there must be one from the start.
 */
const composeHTML = (fingerprint: string): Markup =>
  html`<div class="ph-compose" id="ph-compose" hidden><div class="composer" data-foot><textarea id="ph-text" rows="1" data-draft-key="${draftKeyOf(fingerprint)}"></textarea>${btn(
    "发送",
    on.phSend(fingerprint),
    "main",
  )}${iconBtn("x", "收起", on.phComposeClose())}</div></div>`;

/**
 * Looked up on each use, since every home page that opens brings its own bar and field.
 */
const compose = () => document.getElementById("ph-compose")!;
const textField = () => document.getElementById("ph-text") as HTMLTextAreaElement;

const EXCERPT = 16;

/** What the field says it is for. */
function purpose(): string {
  const { name, is_friend, feed } = _phData;
  const who = name || "TA";
  const post = feed?.moments[answered];
  // For a greeting answered is -1, and moments[-1] is undefined, as is any post of a home without
  // a feed.
  if (!post) return is_friend ? `给 ${who} 发一句` : `跟 ${who} 打个招呼（TA 会在「新的朋友」里看到）`;
  // Spreading splits by code points, so the cut can't fall inside an emoji's surrogate pair. 16
  // letters are quoted whole; of 20 the first 16 are, followed by "…".
  const letters = [...post.text];
  return `回复 ${who}：${letters.slice(0, EXCERPT).join("")}${letters.length > EXCERPT ? "…" : ""}`;
}

function phReplyTo(i: number): void {
  // Set first, because purpose reads it below.
  answered = i;
  openedBy = document.activeElement as HTMLElement | null;
  const field = textField();
  const fingerprint = partnerOf(field.dataset.draftKey!);
  // Each post has a draft key of its own, and -1 gives the key of the greeting. showState comes
  // after this, so that it speaks of the text now in the field.
  chatDraftBind(field.id, draftKeyOf(fingerprint, _phData.feed?.moments[i]?.id));
  showState();
  field.placeholder = field.ariaLabel = purpose();
  // Shown before the next two calls: a hidden field has no height to measure and can't take the
  // focus.
  compose().hidden = false;
  chatAutoGrow(field);
  field.focus();
  // A greeting finds no element at -1 and scrolls nowhere.
  document.querySelectorAll(".ph-moment")[i]?.scrollIntoView({ block: "nearest", behavior: "smooth" });
}

/** What is on its way can only be read. */
function showState(isGoing = showGoing(textField())): void {
  const button = compose().querySelector<HTMLButtonElement>(".btn")!;
  button.disabled = textField().readOnly = isGoing;
  button.textContent = t(isGoing ? "发送中…" : "发送");
}

/** What was typed is there again when the bar is. */
function phComposeClose(): void {
  const bar = compose();
  // Taken before the bar is hidden, since hiding may move the focus. It goes back to what opened
  // the bar only if it was inside or nowhere.
  const focused = document.activeElement;
  bar.hidden = true;
  if (focused === document.body || bar.contains(focused)) openedBy?.focus({ preventScroll: true });
}

/** Whether somebody has a friend request of the owner's. */
async function isAsked(fingerprint: string): Promise<boolean> {
  const { friends } = await readFriends();
  return friends.some((friend) => friend.fingerprint === fingerprint);
}

async function phSend(fingerprint: string): Promise<void> {
  const field = textField();
  const text = field.value.trim();
  if (!text) return field.focus();
  const alive = viewGuard();
  // The key, the post and the place for the reply are settled before the wait, because answered,
  // _phData and the field's key may all belong to something else afterwards.
  const { draftKey } = field.dataset;
  const { feed, is_friend: isFriend } = _phData;
  const post = feed?.moments[answered];
  const place = document.querySelectorAll(".ph-replies")[answered];
  const moment_text = post?.text ?? "";
  // Both ways give null when sending failed. A friend's goes through the conversation's own
  // sending, anybody else's through greet.
  const sending = isFriend ? sendFrom(field, { moment_text }) : greet(fingerprint, text, moment_text);
  showState(true);
  const sent = await sending;
  // They may be writing about another post by now, or on another page.
  const isHere = alive() && field.dataset.draftKey === draftKey;
  if (isHere) showState(false);
  // The text stays in the field for another try.
  if (!sent) return;
  // What was sent may stand there again by now, as its draft.
  for (const input of composersOf(draftKey!)) if (input.value.trim() === text) rewrite(input, "");
  // Cleared only if it is still what was sent; words typed since are kept.
  if (chatDraftGet(draftKey!).trim() === text) chatDraftTaken(draftKey!);
  const { via } = fit({ via: "" }, sent.answer);
  toast(via === "friend_request" ? "已发出，TA 通过好友申请后就能聊了" : "已发给 TA", "success");
  // A greeting belongs to no post and isn't kept. A reply is both stored, for the next time the
  // page is drawn, and appended, since the page isn't drawn again now.
  if (post?.id) {
    keepReply(fingerprint, post.id, text);
    place?.append(element(ownReplyHTML(text)));
  }
  if (isHere) phComposeClose();
}

/** To somebody who isn't a friend yet it arrives as a friend request, and there is no conversation that would show it. */
async function greet(fingerprint: string, text: string, moment_text: string): Promise<Answer> {
  // Asked once before the greeting is sent and again if its answer is lost. A request that is
  // there then stands in for the answer, with the same via that phSend looks for.
  const isFriendAsked = () => isAsked(fingerprint);
  const answer = await deed<unknown>(
    "没发出去：{message}",
    (send) => send(`${pathOf(fingerprint)}/greet`, "POST", { text, moment_text }),
    { look: hasBecome(isFriendAsked(), isFriendAsked, (is) => is && { via: "friend_request" }) },
  );
  return answer === undefined ? null : { answer };
}

const on = expose({ phAgain, phGroup, phFollow, phGoChat, phReplyTo, phSend, phComposeClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
