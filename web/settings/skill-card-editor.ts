// The skill card as its owner sees it: on the desktop to hide items, to have it rewritten and to publish it; on the phone
// to read.

import { type Exposed, expose, theEvent } from "../core/by-name";
import { chatEnterSends } from "../core/input/typing";
import { drawChanged, html, type Markup, nothing } from "../core/markup";
import { type Act, btn, cross, pressable } from "../core/page-parts/buttons";
import { openPage, section } from "../core/page-parts/pages";
import { listRow, rowList, statusPill } from "../core/page-parts/pieces";
import { onSeenAgain } from "../core/page-parts/seen-again";
import { show } from "../core/page-parts/show";
import { openBox } from "../core/surfaces/dialogs";
import type { CapabilityProfile } from "../discover/capability-profile";
import {
  type CardPart,
  hiddenNew,
  isStored,
  isStoring,
  isUnread,
  keyOf,
  loadSkillCard,
  markItems,
  nameOf,
  publishCard,
  readSkillCard,
  reviseCard,
  showNew,
  shownCard,
  skillCard,
  textOf,
  unreadAbout,
  writeCard,
} from "./skill-card";

/** Whether others can find the card, as the row says it. */
const standing = (hasCard: boolean, published: boolean): string =>
  hasCard ? (published ? "已上架广场" : "未上架") : "还没生成";

/** The Vozud, or another device, may have changed it, or put it on the plaza. */
async function readAgain(): Promise<void> {
  await loadSkillCard().catch(() => {});
  renderProfileViews();
}

/** Reads the card for its row on the owner's page. */
export function _loadProfileEditor(): Promise<void> {
  onSeenAgain(readAgain);
  return readAgain();
}

/** Leaves alone what hasn't changed, so that the button which was pressed goes on saying so. */
function renderProfileViews(): void {
  const card = shownCard();
  const row = document.getElementById("me-profile-sub");
  if (row && skillCard.loaded) row.textContent = standing(Boolean(card), skillCard.published);
  const editor = document.getElementById("profile-editor");
  if (!editor || !skillCard.loaded) return;
  const focused = document.activeElement?.id;
  const items = editor.querySelector<HTMLElement>(".ui-modal-body")!;
  drawChanged(items, editorHTML());
  // What is hidden now would be lost on the card that is being written.
  items.inert = skillCard.writes !== "";
  drawChanged(document.getElementById("profile-standing")!, standingHTML(Boolean(card)));
  document.getElementById("profile-foot")!.hidden = skillCard.writes === "new";
  drawChanged(document.getElementById("profile-new")!, newHTML());
  drawChanged(document.getElementById("profile-actions")!, actionsHTML(card));
  (document.getElementById("profile-wish") as HTMLInputElement).disabled = skillCard.writes !== "";
  if (focused) (document.getElementById(focused) ?? items).focus({ preventScroll: true });
}

const editorHTML = (): Markup => (skillCard.writes === "new" ? WRITES : itemsHTML(shownCard(), true));

const WRITES = html`<div class="spin">分身在读 wiki + 扫 skill 生成…（约 20s）</div>`;
const standingPill = (published: boolean): Markup =>
  statusPill(published ? "fine" : "over", standing(true, published));

function standingHTML(hasCard: boolean): Markup {
  if (skillCard.writes === "revision") return statusPill("going", "分身在改…（约 10s）");
  return hasCard ? standingPill(skillCard.published) : nothing;
}

function actionsHTML(card: CapabilityProfile | undefined): Markup {
  // What was hidden a moment ago has to be stored before anybody else sees the card.
  const waits = (isStoring() || skillCard.writes !== "") && html`disabled`;
  const publish = skillCard.published
    ? btn("⊗ 下架", on.profileUnpublish(), "plain", undefined, waits)
    : btn("↑ 上架广场", on.profilePublish(textOf(card)), "main", undefined, html`data-for-good ${waits}`);
  return html`${btn("✨ 重新生成", on.profileRegen(), "plain", undefined, waits)}${card && publish}`;
}

/** What a new card has brought is shown at once by whoever has read it all. */
function newHTML(): Markup {
  const { ready, careful } = hiddenNew();
  const about = unreadAbout();
  const count = ready.length + (about ? 1 : 0);
  if (count === 0) return nothing;
  const others = careful > 0 && html`<small>另外 ${careful} 条可能是你隐藏过的，要一条条看过再公开</small>`;
  const waits = skillCard.writes !== "" && html`disabled`;
  return html`${btn(`公开新写的 ${count} 条`, on.profileShowNew(about, ready), "plain", undefined, html`id="profile-show-new" data-for-good ${waits}`)}${others}`;
}

function profileOpenEditor(): void {
  const head = html`<div class="ui-modal-head"><span>能力名片管理</span><span id="profile-standing"></span>${cross()}</div>`;
  const wish = html`<div class="with-button"><input class="inp" id="profile-wish" aria-label="跟分身说怎么改" placeholder="跟分身说怎么改：把摄像头隐藏 / 服务写具体点…" autocomplete="off" onkeydown="${on.profileKey(theEvent)}">${btn("改", on.profileRevise())}</div>`;
  const content = html`${head}<div class="ui-modal-body" tabindex="0"></div><div class="ui-modal-foot" id="profile-foot" hidden><div class="btns" id="profile-new"></div>${wish}<div class="btns" id="profile-actions"></div></div>`;
  const { box, close } = openBox("能力名片管理", content, { look: "wide skill-editor" });
  box.id = "profile-editor";
  box.querySelector("[data-leave]")!.addEventListener("click", close);
  const body = box.querySelector<HTMLElement>(".ui-modal-body")!;
  // The page may have been drawn before there was a card, and a new one would take its place.
  if (shownCard()) {
    renderProfileViews();
    readAgain();
  } else show(body, loadSkillCard, editorHTML, { fill: beginEditing });
}

/** The first card is written at once, for whoever still wants to see it. */
function beginEditing(): void {
  if (!shownCard() && document.getElementById("profile-editor")) profileRegen();
  renderProfileViews();
}

/** Shows at once what was pressed, and in the end what came of it. */
async function thenShow(work: Promise<unknown>): Promise<void> {
  renderProfileViews();
  await work;
  renderProfileViews();
}

const profileToggle = (key: string, hidden: boolean) => thenShow(markItems({ [key]: hidden }));
const profileRegen = () => thenShow(writeCard());
const profileShowNew = (...read: Parameters<typeof showNew>) => thenShow(showNew(...read));
const profilePublish = (seen: string) => thenShow(publishCard(true, seen));
const profileUnpublish = () => thenShow(publishCard(false));

/** The wish stays in its field until the card has followed it. */
async function profileRevise(): Promise<void> {
  const field = document.getElementById("profile-wish") as HTMLInputElement;
  const instruction = field.value.trim();
  if (!instruction || field.disabled) return;
  const work = reviseCard(instruction);
  await thenShow(work);
  if (await work) field.value = "";
  // The next wish is typed without another click.
  const button = field.nextElementSibling;
  if ([document.body, button].includes(document.activeElement)) field.focus();
}

function profileKey(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  ((event.target as Element).nextElementSibling as HTMLElement).click();
}

interface Part {
  readonly part: CardPart;
  readonly title: string;
  readonly soft?: string;
  readonly none: string;
}

type Item = CapabilityProfile[CardPart][number];

/** The card's sections. Only the owner's editor shows what is hidden, with a way to change that. */
function itemsHTML(card: CapabilityProfile | undefined, edits: boolean): Markup {
  if (!card) return nothing;
  const ownSkills = card.skills.filter(({ type }) => type === "private").length;
  const parts: Part[] = [
    {
      part: "services",
      title: "🛎 可提供的服务",
      soft: "分身识别",
      none: "分身还没识别出可提供的服务 —— 点「重新生成」或在下方让它想想",
    },
    { part: "skills", title: `🛠 Skills · ${ownSkills} 私有 / ${card.skills.length}`, none: "还没有 skill" },
    { part: "contexts", title: "🧠 私有上下文", none: "还没有上下文" },
  ];
  const partHTML = ({ part, title, soft, none }: Part) => {
    const items = (card[part] as Item[]).filter(({ hidden }) => edits || !hidden);
    if (items.length === 0 && !edits) return nothing;
    const rows = items.map((item, i) => itemHTML(part, item, edits && `eye-${part}-${i}`));
    return section(title, rows.length > 0 ? rowList(rows) : html`<p>${none}</p>`, { soft: edits && soft });
  };
  return html`${aboutHTML(card)}${edits && newAboutHTML()}${parts.map(partHTML)}${card.friend_count > 0 && section(`🤝 人脉 · ${card.friend_count}`, tagsHTML(card.friend_tags))}`;
}

/** It may be new, or what its owner wants to be public from now on. */
const UNREAD = "先隐藏，等你看过";

function itemHTML(part: CardPart, item: Item, eyeId: string | false): Markup {
  const { desc, hidden } = item;
  const key = keyOf(part, item);
  const kind =
    "type" in item
      ? item.type === "private"
        ? "私有"
        : eyeId && "通用"
      : eyeId && part === "services" && "服务";
  const eye = eyeId && eyeHTML(eyeId, hidden, on.profileToggle(key, !hidden));
  return listRow({
    name: nameOf(item),
    own: true,
    pills: html`${!!kind && statusPill("over", kind)}${hidden && isStored(key) && statusPill("soon", isUnread(key) ? UNREAD : "已隐藏")}`,
    soft: !!desc && html`<span data-no-i18n>${desc}</span>`,
    controls: eye,
  });
}

const eyeHTML = (id: string, hidden: boolean, act: Act): Markup => {
  const says = hidden ? "已隐藏，点一下公开" : "公开，点一下隐藏";
  return pressable(
    act,
    "icon-btn",
    hidden ? "🚫" : "👁",
    html`id="${id}" ${hidden && "data-hidden data-for-good"} title="${says}" aria-label="${says}"`,
  );
};

const tagsHTML = (tags: readonly string[]): Markup =>
  html`<div class="btns" data-no-i18n>${tags.map((tag) => statusPill("over", tag))}</div>`;

const aboutHTML = ({ summary, intro, tags }: CapabilityProfile): Markup =>
  html`<p data-no-i18n>${summary || intro}</p>${tagsHTML(tags)}`;

function newAboutHTML(): Markup | false {
  const about = unreadAbout();
  if (!about) return false;
  const { summary, intro, tags } = about;
  const row = listRow({
    name: "新的简介",
    pills: statusPill("soon", UNREAD),
    soft: html`<span data-no-i18n>${[summary || intro, ...tags].join(" · ")}</span>`,
    controls: eyeHTML("eye-about", true, on.profileShowNew(about)),
  });
  return rowList([row]);
}

/** The phone's page. Changes go through the chat there. */
export const mMeDetailCard = (): Promise<void> =>
  show(
    openPage({ title: "能力名片", back: "#/me" }),
    readSkillCard,
    ({ profile, published }) => {
      const body = profile
        ? html`<p class="skill-line"><span>🌱 蒸馏度 ${profile.distill_score}%</span>${profile.accepting ? statusPill("going", "● 接单中") : statusPill("over", "● 暂停接单")}${standingPill(published)}</p>
          ${itemsHTML(profile, false)}`
        : html`<div class="empty"><p>分身还没生成能力名片</p><p>在聊天里跟分身说「给我生成能力名片」</p></div>`;
      return html`<div class="skill-card">${body}</div><p class="skill-foot">名片由分身自己维护——想改，在聊天里跟它说</p>`;
    },
    { picture: true, givesLeave: true },
  );

export const on = expose({
  profileOpenEditor,
  profileToggle,
  profileRegen,
  profileShowNew,
  profilePublish,
  profileUnpublish,
  profileRevise,
  profileKey,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
