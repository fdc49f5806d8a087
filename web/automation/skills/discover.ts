// What catalogues offer: one at a time, with a search in it, page by page.

import { isWebAddress } from "../../core/address";
import { latest } from "../../core/asking";
import { callUp, type Exposed, expose, theEvent } from "../../core/by-name";
import { drawRows } from "../../core/drawing/keyed";
import { chatEnterSends } from "../../core/input/typing";
import { isMobileMode } from "../../core/layout";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { choiceChips, searchField } from "../../core/page-parts/pages";
import { listRow, statusPill } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { errorLine, skBtn, skFind, skLogo } from "./parts";
import { CATALOG, type Skill, type SkillCatalogItem } from "./records";
import { _sk, pages, SHARED, skAct } from "./state";

/**
 * Draws the frame with two empty places, which fillDiscover fills. Results can therefore change
 * without the search field being drawn again under the owner's hands.
 */
export function discoverHTML(): Markup {
  // Sources that are switched off get no chip; with none left, the page offers the way to the
  // sources instead of a search.
  const open = _sk.sources.filter(({ enabled }) => enabled);
  if (!open.length)
    return html`<div class="empty"><p>来源都关了</p>${btn("去打开", callUp("skGo", "sources"))}</div>`;
  const chips = open.map(({ id, name }) => ({ id, label: name }));
  const field = searchField("sk-dq", "搜索技能", _sk.dq, html``);
  return html`<div class="sk-find" onkeydown="${on.skSearchKey(theEvent)}" onchange="${on.skSearchNow()}">${skFind(field, html`<span data-no-i18n>${choiceChips(t("来源"), _sk.src, chips, (id) => on.skSrc(id))}</span>`)}</div><div id="sk-cat"></div><div id="sk-cat-more"></div>`;
}

/** "9999", or in tens of thousands. */
const countOf = (downloads: number): string =>
  downloads < 10_000 ? `${downloads} 次下载` : `${(downloads / 10_000).toFixed(1)} 万次下载`;

/**
 * Facts that are missing are left out together with their dot, and 0 downloads counts as missing.
 * The link appears on the desktop alone, and only if the homepage passes as a web address.
 */
function metaHTML({ publisher, version, downloads, homepage }: SkillCatalogItem): Markup {
  const facts = [publisher, version].filter(Boolean).map((fact) => html`<span data-no-i18n>${fact}</span>`);
  if (downloads) facts.push(html`<span>${countOf(downloads)}</span>`);
  if (!isMobileMode() && isWebAddress(homepage))
    facts.push(
      html`<a class="sk-more" href="${homepage}" target="_blank" rel="noopener noreferrer">详情</a>`,
    );
  // The dot goes before each fact but the first, so it doesn't matter which of them are there.
  return html`${facts.map((fact, i) => html`${i > 0 && " · "}${fact}`)}`;
}

/**
 * The source is part of the key, so equal ids from two catalogues stay apart. Row, button and
 * error line all use it, and skInstall builds the same string by hand: change both together.
 */
const keyOf = ({ source, id }: SkillCatalogItem): string => `cat:${source}/${id}`;

/**
 * An update is asked for first, since an item may be installed and outdated at once. Installing
 * and updating make the same call; only the look of the button differs.
 */
function buttonHTML(item: SkillCatalogItem): Part {
  const install = on.skInstall(item.source, item.id);
  if (item.update) return skBtn(keyOf(item), "更新", install, "gold", "up");
  if (item.installed) return btn("已装", html``, "plain", "check", html`disabled`);
  return skBtn(keyOf(item), "安装", install, "plain", "download");
}

function itemHTML(item: SkillCatalogItem): Markup {
  const { id, title, name, icon, summary, verified, needs_key } = item;
  const row = listRow({
    name: title || name,
    own: true,
    face: skLogo(id, title || name, icon),
    pills: html`${verified && statusPill("fine", "认证", "check")}${needs_key && statusPill("soon", "要 Key")}`,
    soft: html`<span data-no-i18n>${summary}</span><br>${metaHTML(item)}`,
    controls: buttonHTML(item),
  });
  return html`<div class="sk-item">${row}${errorLine(keyOf(item))}</div>`;
}

export function fillDiscover(): void {
  const host = document.getElementById("sk-cat");
  // An answer may come in after the owner has moved to another view, where this place doesn't
  // exist.
  if (!host) return;
  const { cat, catErr, catMore, dq } = _sk;
  const say = (key: string, content: Markup) =>
    drawRows(host, [{ key, markup: html`<div class="empty">${content}</div>` }]);
  const failed = !!catErr && html`<p class="err" data-no-i18n>${catErr}</p>`;
  // Without a list this is either waiting or a failure with a retry. If a list is there and a
  // further page failed, the items stay and the error is drawn below them instead.
  if (!cat) say("wait", failed ? html`${failed}${btn("重试", on.skCatalogAgain())}` : html`<p>载入中…</p>`);
  else if (!cat.length) say("none", html`<p>${dq ? "没有匹配的技能" : "这个来源里没有技能"}</p>`);
  else
    drawRows(
      host,
      cat.map((item) => ({ key: keyOf(item), markup: itemHTML(item) })),
    );
  // `catMore` outlives a failed request for a further page, so the button stays and the same page
  // can be asked for again.
  const more = !!cat && !!catMore && btn("加载更多", on.skCatalogMore(), "quiet");
  draw(document.getElementById("sk-cat-more")!, html`${!!cat && failed}${more}`);
}

/**
 * Shared by every request of this module: each ask() gives a check that tells whether a later one
 * has been made since.
 */
const ask = latest();

/** Whatever the owner has chosen or looked for since then, only the answer to that counts. */
export async function skCatalog(force = false, cursor = ""): Promise<void> {
  const { src, dq } = _sk;
  if (!src) return;
  // Taken before the request, so that the answer can be told from that of a later one.
  const isLatest = ask();
  _sk.catErr = "";
  // A new search drops the old list and shows the waiting notice; a further page keeps what is
  // already there.
  if (!cursor) _sk.cat = undefined;
  fillDiscover();
  // Spreading an empty cursor or a false `force` adds nothing, so those parameters are absent from
  // the address, not empty.
  const query = new URLSearchParams({
    source: src,
    q: dq,
    ...(cursor && { cursor }),
    ...(force && { force: "1" }),
  });
  try {
    const { items, next } = fit(CATALOG, await api(`/api/skills/catalog?${query}`));
    // Checked after the wait, here and for a failure: an overtaken request changes neither the
    // list nor the error, and doesn't redraw.
    if (!isLatest()) return;
    // With a cursor the new items go behind the present ones, without one they replace them.
    _sk.cat = cursor ? [...(_sk.cat ?? []), ...items] : items;
    _sk.catMore = next;
  } catch (failure) {
    if (!isLatest()) return;
    _sk.catErr = messageOf(failure);
  }
  fillDiscover();
}

/**
 * The search words are kept and put to the new source. The cursor is dropped, as it belongs to the
 * old one's list.
 */
function skSrc(id: string): void {
  Object.assign(_sk, { src: id, cat: undefined, catMore: "" });
  pages.skRender();
  skCatalog();
}

/**
 * The same words are asked again only if the last request failed and left no list. After Enter
 * `catErr` is empty and `cat` undefined, so the change event that follows with the same text
 * returns here.
 */
function skDSearch(text: string): void {
  // Enter also changes the field, while what it has asked for is on its way.
  if (text === _sk.dq && (_sk.cat || !_sk.catErr)) return;
  Object.assign(_sk, { dq: text, cat: undefined, catMore: "" });
  skCatalog();
}
/**
 * Reads the field itself, so Enter and the change event both take the text as it stands.
 */
const skSearchNow = (): void => skDSearch((document.getElementById("sk-dq") as HTMLInputElement).value);
function skSearchKey(event: KeyboardEvent): void {
  if (chatEnterSends(event)) skSearchNow();
}

const skCatalogMore = (): Promise<void> => skCatalog(false, _sk.catMore);
/**
 * No cursor goes along, so this starts again at the first page, with `force` set.
 */
const skCatalogAgain = (): Promise<void> => skCatalog(true);

/** The catalogue keeps its place, and what was done there stands in it. */
async function skInstall(source: string, id: string): Promise<void> {
  const key = `cat:${source}/${id}`;
  // Read before the wait, while the list that the button was drawn from is still there.
  const { name, title } = _sk.cat!.find((item) => keyOf(item) === key)!;
  // Judged by the shared library: the skill must be there under its name, or its id if it has
  // none, and have no update open. So an older copy that is still outdated doesn't count as done.
  const isDone = (skills: readonly Skill[]) =>
    skills.some((skill) => skill.lib === SHARED && skill.name === (name || id) && !skill.update);
  const done = await skAct({ key, name: title || name || id, what: "install", body: { source, id }, isDone });
  if (!done) return;
  const isNow = { installed: true, update: false };
  // By now the list may be gone or belong to another source. Then nothing is marked, since the key
  // contains the source.
  _sk.cat = _sk.cat?.map((item) => (keyOf(item) === key ? { ...item, ...isNow } : item));
  await pages.skLoad();
}

const on = expose({ skSrc, skSearchNow, skSearchKey, skCatalogMore, skCatalogAgain, skInstall });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
