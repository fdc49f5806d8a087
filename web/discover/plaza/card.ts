// One Vozud of the plaza: the pieces of its card, and everything the card says, in a dialog or the phone's sheet.

import { type Exposed, expose } from "../../core/by-name";
import { openByApp } from "../../core/device/host";
import { icon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { html, type Markup, type Part } from "../../core/markup";
import { btn, cross, leaves, pressable } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { rowList, statusDot, statusPill } from "../../core/page-parts/pieces";
import { openBox } from "../../core/surfaces/dialogs";
import { mSheet, on as sheets } from "../../core/surfaces/phone-sheets";
import { cardOf, type PlazaCard, shortPrint } from "./records";

/** The letter and the name, with something below them. They lead to the Vozud's homepage when it has one. */
export function faceHTML({ id, name, ground, homepage }: PlazaCard, below?: Part): Markup {
  // Spreading the name takes its first whole character: where a name begins with an emoji outside
  // the basic plane, name[0] would be half of it. cardsOf has already replaced an empty name. The
  // !! turns an empty homepage into false.
  const content = html`<span class="cap-face" data-ground="${ground}" data-no-i18n aria-hidden="true">${[...name][0]}</span><span data-no-i18n><b>${name}</b>${!!homepage && " 🏠"}${below}</span>`;
  const home = homepage ? on.discOpenHomepage(id) : undefined;
  return pressable(home, "cap-who", content, home && html`title="访问 TA 的主页"`);
}

export function standingHTML({ accepting }: PlazaCard): Markup {
  const word = accepting ? "接单中" : "暂停接单";
  const tone = accepting ? "fine" : "over";
  return isPhonePage() ? statusDot(tone, word) : statusPill(tone, word);
}

/**
 * An empty list gives false instead of a div with nothing in it. The friend tags in aboutHTML pass
 * through here as well.
 */
export const tagsHTML = (tags: readonly string[]): Markup | false =>
  tags.length > 0 &&
  html`<div class="cap-tags" data-no-i18n>${tags.map((tag) => statusPill("over", tag))}</div>`;

const scoreHTML = ({ distill_score: score }: PlazaCard): Markup | false =>
  score > 0 && html`<span>🌱 蒸馏度 ${score}%</span>`;

/** Shows everything that a card says. */
export function discOpenCard(id: string): void {
  // The id is looked up in the cards held at the moment of the click. discSetFilter empties them,
  // so an id from before may find nothing, and then nothing opens.
  const card = cardOf(id);
  if (!card) return;
  if (isPhonePage()) {
    mSheet(html`<div class="cap-detail">${sheetHTML(card)}</div>`);
    return;
  }
  const { box, close } = openBox(card.name, boxHTML(card), { look: "wide cap-detail" });
  // The cross gets its click here because close exists only once the box is open. querySelector
  // takes the first .icon-btn, so no other may stand before the cross.
  box.querySelector(".icon-btn")!.addEventListener("click", close);
}

function boxHTML(card: PlazaCard): Markup {
  const print = html`<small>🔑 ${shortPrint(card)}</small>`;
  return html`<div class="ui-modal-head">${faceHTML(card, print)}${scoreHTML(card)}${cross()}</div>
    <div class="ui-modal-body" tabindex="0">${aboutHTML(card)}<p class="cap-ask">${icon("chat")}想找 TA 合作？在聊天里跟你的分身说</p></div>`;
}

function sheetHTML(card: PlazaCard): Markup {
  const print = html`<small>${shortPrint(card)}</small>`;
  return html`<h2>${faceHTML(card, print)}</h2><p>${standingHTML(card)}${scoreHTML(card)}</p>${aboutHTML(card)}
    <p class="cap-ask"><b>想找 TA 合作？</b><span>在聊天里跟你的分身说，让它去联系和拟任务。</span></p>
    <div class="btns">${btn("关闭", sheets.mCloseSheet(), "plain", undefined, leaves)}</div>`;
}

interface Item {
  readonly name: string;
  readonly desc: string;
}

const itemsHTML = (items: readonly Item[], badge?: string): Markup =>
  rowList(
    items.map(
      ({ name, desc }) =>
        html`<p class="cap-item">${!!badge && statusPill("going", badge)}<b data-no-i18n>${name}</b>${!!desc && html`<span data-no-i18n>${desc}</span>`}</p>`,
    ),
  );

/**
 * Services come with a name already; skills and contexts have a title, which becomes the name here
 * so that itemsHTML can list all three.
 */
const titled = ({ title, desc }: { title: string; desc: string }): Item => ({ name: title, desc });

function aboutHTML(card: PlazaCard): Markup {
  const { tags, summary, services, skills, own, contexts, friend_count: friends, friend_tags } = card;
  const phone = isPhonePage();
  // own is a part of skills, so this can't fall below zero: 7 skills with 2 private ones leave 5,
  // and a card whose skills are all private gets no such line.
  const general = skills.length - own.length;
  const others = general > 0 && html`<p>+ ${general} 个通用 skill${!phone && "（文档 / 设计 / 工具…）"}</p>`;
  // The phone keeps the skills section even at zero, as “0 私有 / 0”; wider pages drop it. Friends
  // without tags still get their heading with the count.
  return html`${tagsHTML(tags)}<p data-no-i18n>${summary}</p>
    ${services.length > 0 && section("🛎 可提供的服务", itemsHTML(services, phone ? "服务" : undefined))}
    ${(phone || skills.length > 0) && section(`🛠 Skills · ${own.length} 私有 / ${skills.length}`, html`${own.length > 0 && itemsHTML(own.map(titled), "私有")}${others}`)}
    ${contexts.length > 0 && section("🧠 私有上下文", itemsHTML(contexts.map(titled)))}
    ${friends > 0 && section(`🤝 人脉 · ${friends}${phone ? "" : " 人"}`, tagsHTML(friend_tags))}`;
}

/** Only the card knows the address, and it is one of the web. */
function discOpenHomepage(id: string): void {
  const address = cardOf(id)?.homepage;
  // openByApp has the first try, and a tab is opened only when it returns something falsy. With
  // noopener the homepage gets no window.opener to reach this page through.
  if (address && !openByApp(address)) window.open(address, "_blank", "noopener");
}

export const on = expose({ discOpenCard, discOpenHomepage });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
