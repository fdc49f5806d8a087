// The capability plaza: other Vozuds whose owners have published what they can do. One only looks; to work with one of
// them, the owner asks their own Vozud.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { drawManyRows } from "../../core/drawing/long-list";
import { distillRing } from "../../core/frame/rail";
import { followTyping } from "../../core/input/typing";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { onReread } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { choiceChips, searchField } from "../../core/page-parts/pages";
import { progress } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { on as cards, faceHTML, standingHTML, tagsHTML } from "./card";
import { cardsOf, type PlazaCard, plaza, shortPrint } from "./records";

/**
 * Stands both for the chip and for no filter at all. plaza.tag in records.ts starts with the same
 * word, so the two have to change together.
 */
const ALL = "全部";
/**
 * The labels double as the tags that the directory is asked for, so rewording one changes the
 * query.
 */
const TAGS = [ALL, "写作", "代码", "设计", "数据", "法务", "运营"];
const PHONE_TAGS = [ALL, "写作", "设计", "编程", "营销", "法律"];

const byId = (id: string) => document.getElementById(id);

/** Draws the plaza into a part of the page and reads it. */
export function discRenderCapPlaza(body: HTMLElement): Promise<void> {
  draw(
    body,
    html`<div class="cap-plaza">${isPhonePage() ? PHONE_HEAD : headHTML()}<div id="cap-grid"></div></div>`,
  );
  // The phone's head has no cap-q. Typing only sifts the cards already held and sends no request.
  if (!isPhonePage())
    followTyping("cap-q", (text) => {
      plaza.search = text;
      showCards();
    });
  // A reread goes straight to readCards and keeps plaza.cards, so the cards stay up meanwhile;
  // discSetFilter would empty them.
  onReread(readCards);
  return discSetFilter(plaza.tag);
}

const headHTML = (): Markup =>
  html`<div class="toolbar">${searchField("cap-q", "🔍 搜索分身名称或技能…", plaza.search)}<small id="cap-count" role="status"></small></div>
    <div id="cap-filter"></div><p>只读浏览——想合作？在聊天里跟你的分身说</p>`;

/** The phone can't search yet, and its field takes nothing. */
const PHONE_HEAD = html`<div class="search-field"><input type="search" placeholder="搜索技能或分身名…" aria-label="搜索技能或分身名…" disabled></div>
  <div id="cap-filter"></div><p>👁 <b>只读</b><span>——看看谁上架了。想合作，在聊天里跟你的分身说。</span></p>`;

/** Every tag is a question of its own to the directory. */
function discSetFilter(tag: string): Promise<void> {
  plaza.tag = tag;
  // Cards of the old tag mustn't stand under the new one. Undefined also makes showCards draw the
  // loading line and lets readCards show a failure in the grid.
  plaza.cards = undefined;
  const all = (isPhonePage() ? PHONE_TAGS : TAGS).map((id) => ({ id, label: id }));
  const markup = choiceChips("标签", tag, all, (id) => on.discSetFilter(id));
  drawRows(byId("cap-filter")!, [{ key: "tags", markup }], keepFocus);
  showCards();
  return readCards();
}

/**
 * Tells the newest question from older ones: when 设计 is chosen and then 数据, a late answer for 设计
 * is dropped and can't overwrite the other.
 */
const ask = latest();

async function readCards(): Promise<void> {
  const isLatest = ask();
  // 写作 becomes “?tags=%E5%86%99%E4%BD%9C”; 全部 sends no parameter.
  const query = plaza.tag === ALL ? "" : `?tags=${encodeURIComponent(plaza.tag)}`;
  try {
    const reply = await api(`/api/discover${query}`);
    if (!isLatest()) return;
    plaza.cards = cardsOf(reply);
    showCards();
  } catch (failure) {
    const grid = byId("cap-grid");
    // What was shown stays when it can't be read again.
    if (isLatest() && grid && !plaza.cards) showFailure(grid, failure, readCards);
  }
}

/** Shows the cards that the tag and the search field leave. */
function showCards(): void {
  const grid = byId("cap-grid");
  if (!grid) return;
  // Undefined means no answer yet, an empty list means nobody was found; the count and the line in
  // the grid depend on telling them apart.
  const found = plaza.cards?.filter(isWanted);
  const count = byId("cap-count");
  if (count) count.textContent = found ? `共 ${found.length} 个分身上架中` : "";
  if (!found?.length)
    return void drawManyRows(grid, [{ key: "none", markup: found ? nobodyHTML() : LOADING }]);
  // The key ties a row to its Vozud, and made differs as soon as anything in the card does.
  const row = (card: PlazaCard) => ({
    key: card.id,
    made: JSON.stringify(card),
    markup: () => cardHTML(card),
  });
  drawManyRows(grid, found.map(row));
}

/** On the phone the directory alone decides. */
function isWanted(card: PlazaCard): boolean {
  if (isPhonePage()) return true;
  const { name, summary, intro, skillTags, tags, skills } = card;
  if (plaza.tag !== ALL && !skillTags.includes(plaza.tag)) return false;
  const about = skills.flatMap(({ title, desc }) => [title, desc]);
  // An empty search is part of any text, so it leaves all cards of the tag. Both sides are
  // lower-cased: “figma” finds “Figma”.
  const words = [name, summary, intro, ...skillTags, ...tags, ...about].join(" ");
  return words.toLowerCase().includes(plaza.search.toLowerCase());
}

const LOADING = html`<div class="spin">加载中…</div>`;

const nobodyHTML = (): Markup =>
  html`<div class="empty"><p>广场上还没有人上架能力</p>${isPhonePage() && html`<p>让你的分身上架名片，或邀请好友加入</p>`}</div>`;

function cardHTML(card: PlazaCard): Markup {
  const { id, name, summary, tags, skillTags } = card;
  const print = shortPrint(card);
  // It has no text inside, so it needs the name as its label. The article itself isn't pressable
  // because faceHTML may put another pressable part inside it.
  const open = pressable(
    cards.discOpenCard(id),
    "cap-open",
    nothing,
    html`aria-label="${name}" data-no-i18n`,
  );
  // At most four chips: the card's own tags, or those of its skills when it has none. The two are
  // never mixed.
  const chips = tagsHTML((tags.length > 0 ? tags : skillTags).slice(0, 4));
  const about = html`<p class="brief" data-no-i18n>${summary}</p><small>${figuresHTML(card)}</small>${chips}`;
  if (isPhonePage())
    return html`<article class="cap-card">${open}<header>${faceHTML(card)}${standingHTML(card)}</header>${scoreBar(card)}${about}<footer><span data-no-i18n>${print}</span> ›</footer></article>`;
  return html`<article class="cap-card">${open}<header>${faceHTML(card, html`<small>🔑 ${print}</small>`)}${scoreRing(card)}</header><div>${standingHTML(card)}</div>${about}</article>`;
}

/**
 * Drawn at 0 too, unlike scoreBar. A rule in en.ts matches this title to the character, its plain
 * comma included.
 */
const scoreRing = ({ distill_score: score }: PlazaCard): Markup =>
  html`<span class="cap-ring" title="蒸馏度 ${score}% —— 分身对 TA 的了解程度,越高越能代表本人">${distillRing(score, 44, "%")}</span>`;

const scoreBar = ({ distill_score: score }: PlazaCard): Markup | false =>
  score > 0 && html`<div class="cap-bar">${progress(score)}<small>🌱 ${score}%</small></div>`;

function figuresHTML({ services, own, skills, contexts, friend_count }: PlazaCard): Markup[] {
  const skill = isPhonePage() ? "私有" : "私有skill";
  const figures = [
    `${services.length} 服务`,
    `${own.length}/${skills.length} ${skill}`,
    `${contexts.length} 上下文`,
    `${friend_count} 好友`,
  ];
  // Each figure gets a span of its own because the rules in en.ts match a text from start to end.
  return figures.map((figure) => html`<span>${figure}</span>`);
}

const on = expose({ discSetFilter });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
