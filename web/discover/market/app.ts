// The page of one app of the market: what it looks like, what it needs, and the button that installs or updates it.

import { currentAddress } from "../../core/address";
import { mGo } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { onPageEnd, onReread } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { mBackButton, mShell } from "../../core/page-parts/phone-frame";
import { statusPill } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { isMissing } from "../../core/requests/daemon";
import { replacePage } from "../../core/surfaces/history";
import { toast } from "../../core/toasts/toast";
import { fmtTime } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { openApp, openFrame } from "../frame";
import { pictureHTML } from "./covers";
import {
  ANYWAY,
  type InstallButton,
  install,
  installButton,
  readApp,
  UNSUPPORTED,
  versionOf,
  WORKING,
} from "./install";
import { market } from "./list";
import { authorOf, emojiOf, installsOf, type MarketEntry, nameOf, tablesOf } from "./records";

/** The app on screen. Its host leaves the document with it, so a late answer finds no place to draw. */
let shown:
  | {
      readonly id: string;
      readonly host: HTMLElement;
      /**
       * Kept so that `discInstallApp` can read the page again after an install.
       */
      readonly read: () => Promise<void>;
      /**
       * Unset until an answer or the list supplies it; `drawApp` draws nothing before that.
       */
      entry?: MarketEntry;
    }
  | undefined;

/** What a press has made of the buttons, by the id of their app. */
const buttons = new Map<string, InstallButton>();

/**
 * What the list has already loaded about the app, or undefined if the list was never read or
 * doesn't hold it.
 */
const known = (id: string) => market.entries?.find((entry) => entry.id === id);

const LIST = "#/discover";

/** Draws the page of one app, which the address names. */
export function discRenderApp(id: string): Promise<void> {
  // Remembered at once, before anything is read, so that an app still loading is found again too.
  openApp.set(id);
  onPageEnd(() => {
    // Whoever leaves for the list is to see the list.
    if (currentAddress() !== LIST) return;
    // Leaving for any other page skips this, and the app stays remembered. `market.left` notes
    // which app the owner stepped back from.
    openApp.clear();
    market.left = id;
  });
  const host = isPhonePage() ? phoneHost() : desktopHost();
  // The result of an earlier press doesn't outlast a new visit, but a running install does, or its
  // button could be pressed a second time. The comparison is by identity, so the map has to hold
  // the `WORKING` object itself, not a copy.
  if (buttons.get(id) !== WORKING) buttons.delete(id);
  const read = async () => {
    try {
      // Written to this visit's own record and not to `shown`, which may be another app by the
      // time the answer comes.
      mine.entry = await readApp(id);
    } catch (failure) {
      // Only a page that never had an entry is left. If the app vanishes from the market while its
      // page is open, the entry already read stays on screen.
      if (!mine.entry && isMissing(failure)) return leave(host);
      // The list knows at least something.
      mine.entry ??= known(id);
      // An entry from an earlier reading wins over the list's, and a failure is shown only when
      // there is neither.
      if (!mine.entry) return showFailure(host, failure, read);
    }
    drawApp();
  };
  // `read` refers to this before it is declared, which is fine as long as nothing calls `read`
  // above this line.
  const mine: NonNullable<typeof shown> = { id, host, read };
  shown = mine;
  onReread(read);
  return read();
}

/** The app is no longer on the market. Nobody shall find this page again, neither by a step back nor at the next visit. */
function leave(host: HTMLElement): void {
  // The owner has gone elsewhere already, so neither a toast nor a change of address may disturb
  // that page.
  if (!host.isConnected) return;
  toast("应用加载失败", "error");
  replacePage(LIST);
}

const LOADING = html`<div class="spin">加载中…</div>`;

/**
 * The way back lies beside the returned host, not in it, so drawing the app's parts doesn't remove
 * it.
 */
function desktopHost(): HTMLElement {
  const body = openFrame();
  draw(
    body,
    html`${pressable(on.discBackToMarket(), "link-btn", "← 返回应用广场")}<div class="market-app">${LOADING}</div>`,
  );
  return body.lastElementChild as HTMLElement;
}

/**
 * Here the screen itself is the host. The general title stands only until `drawApp` knows the app
 * and writes its name there.
 */
function phoneHost(): HTMLElement {
  const back = mBackButton(on.discBackToMarket());
  const screen = mShell({ leftHTML: back, title: "应用广场" });
  screen.classList.add("page-body", "market-app");
  draw(screen, LOADING);
  return screen;
}

/**
 * Going to exactly this address is what lets the page's end forget the open app.
 */
const discBackToMarket = (): void => mGo(LIST);

function drawApp(): void {
  // Called after waits and from presses, so both the entry and the host have to be checked each
  // time.
  if (!shown?.entry || !shown.host.isConnected) return;
  const { id, host, entry } = shown;
  const phone = isPhonePage();
  if (phone)
    draw(
      document.querySelector(".m-title")!,
      html`<span data-no-i18n>${emojiOf(entry)} ${nameOf(entry)}</span>`,
    );
  // The keys tell the parts apart from one drawing to the next and have to stay as they are.
  const parts = [
    { key: "picture", markup: figureHTML(entry) },
    { key: "about", markup: aboutHTML(entry) },
    { key: "install", markup: installHTML(id, entry) },
  ];
  drawRows(host, parts, keepFocus);
}

function figureHTML(entry: MarketEntry): Markup {
  const caption = isPhonePage()
    ? html`<span>📸 应用界面预览（示例数据）</span> · <span>上架时分身用示例数据给真实界面截的图</span>`
    : html`📸 <b>应用界面预览（示例数据）</b> <span>· 上架时分身用示例数据给真实界面截的图（装上后跑你自己的数据）</span>`;
  return html`<figure>${pictureHTML(entry)}<figcaption>${caption}</figcaption></figure>`;
}

function aboutHTML(entry: MarketEntry): Markup {
  const phone = isPhonePage();
  const face =
    !phone && html`<span class="market-face" data-no-i18n aria-hidden="true">${emojiOf(entry)}</span>`;
  const by = html`<small>by <span data-no-i18n>${authorOf(entry) || "—"}</span> · ${versionOf(entry) || "v1"} · <span>通用模板</span></small>`;
  const tables = tablesOf(entry.data_schema);
  // The phone shows this sentence alone; the desktop puts it under the names of the tables.
  const staysHere =
    tables.length > 0 &&
    html`<p class="market-note">${tables.length} 张表，跟着模板带走（结构），你的数据不外流。</p>`;
  const names = tables.map((table) => statusPill("over", html`<span data-no-i18n>🗄 ${table}</span>`));
  return html`<section class="market-about"><header>${face}<div><h2 data-no-i18n>${nameOf(entry)}</h2>${by}</div></header>
    <p data-no-i18n>${entry.description}</p>${block("装它需要", needsHTML(entry, tables.length))}${block("支持系统", systemsHTML(entry))}
    ${phone ? staysHere : tables.length > 0 && html`${block("数据结构", names)}${staysHere}`}</section>`;
}

const block = (title: string, chips: Part): Markup =>
  html`<h3>${title}</h3><div class="market-chips">${chips}</div>`;

/**
 * With two tables and no dependencies, the phone shows only the pill for two tables, while the
 * desktop says that nothing more is needed. With collectors but no skills, the desktop adds a word
 * for "none" in place of the skills and the phone adds nothing.
 */
function needsHTML({ deps, local_missing: missing }: MarketEntry, tables: number): Part {
  const phone = isPhonePage();
  const kind = (names: readonly string[], lacking: readonly string[]): Part =>
    names.length === 0
      ? !phone && html`<small>无</small>`
      : names.map((name) => needHTML(name, !lacking.includes(name)));
  const brings = phone && tables > 0 && statusPill("over", `🗄 ${tables} 张表`);
  if (deps.collectors.length + deps.skills.length === 0) return brings || html`<small>无额外依赖</small>`;
  return [kind(deps.collectors, missing.collectors), kind(deps.skills, missing.skills), brings];
}

function needHTML(name: string, isHere: boolean): Markup {
  const more = !isPhonePage() && html` <span>${isHere ? "你已有" : "缺 → 安装时引导"}</span>`;
  return statusPill(
    isHere ? "fine" : "failed",
    html`<span data-no-i18n>${isHere ? "✓" : "✗"} ${name}</span>${more}`,
  );
}

const SYSTEMS: Readonly<Record<string, string>> = { windows: "Windows", darwin: "macOS", linux: "Linux" };

/**
 * The platforms among the dependencies win over the entry's own, and if both are empty the app
 * counts as fit for all three systems. "Darwin" and "FreeBSD" become "macOS / freebsd": ids are
 * lowered first, and unknown ones show as they are.
 */
function systemsHTML({ deps, platforms, unsupported_os, unsupported_note }: MarketEntry): Part {
  const ids = (deps.platforms.length > 0 ? deps.platforms : platforms).map((id) => id.toLowerCase());
  const all = ids.length === 0;
  // `Object.hasOwn` keeps an id such as "constructor" from finding something that every object
  // inherits.
  const names = all
    ? Object.values(SYSTEMS)
    : ids.map((id) => (Object.hasOwn(SYSTEMS, id) ? SYSTEMS[id] : id));
  const text = html`<span data-no-i18n>${unsupported_os ? "✗" : "✓"} ${names.join(" / ")}</span>${all && html`<span>（全平台）</span>`}`;
  return [
    statusPill(unsupported_os ? "failed" : "fine", text),
    unsupported_os && html`<p class="market-note">${unsupported_note || "本机系统不受支持，无法安装。"}</p>`,
  ];
}

function installHTML(id: string, entry: MarketEntry): Markup {
  const phone = isPhonePage();
  // What a press has left in `buttons` goes before what the entry would say. `confirms` both marks
  // the button and is handed on to `discInstallApp` as the confirmation.
  const { label, off, hint, confirms } = buttons.get(id) ?? installButton(entry);
  const attributes = html`id="${phone ? "m-install-btn" : "disc-install-btn"}" ${off && "disabled"} ${confirms && "data-for-good"} ${!!hint && !phone && html`title="${hint}"`}`;
  const button = pressable(on.discInstallApp(id, confirms === true), "btn", label, attributes);
  return html`<footer class="market-install" ${phone && "data-foot"}>${button}${!phone && changedHTML(entry)}<small>${standingHTML(entry)}</small></footer>`;
}

const NAMED = 3;

function changedHTML({ local_modified: files }: MarketEntry): Markup | false {
  // At most three names, then an ellipsis: files a, b, c and d give "a、b、c…", while three files
  // give no ellipsis. The count beside them is of all files.
  const names = files.slice(0, NAMED).join(t("、")) + (files.length > NAMED ? "…" : "");
  return (
    files.length > 0 &&
    html`<p class="market-changed"><span>⚠ 你装后改过 ${files.length} 个文件</span><span data-no-i18n>${LANG === "en" ? ` (${names}) ` : `（${names}）`}</span><span>——更新时会先请你选保护方式</span></p>`
  );
}

/** Whether it is installed here and elsewhere, and since when it is on the market. The phone says the first of these. */
function standingHTML(entry: MarketEntry): Part {
  const { installed, installed_version, created_at } = entry;
  const installs = installsOf(entry);
  const here = html`已装到「我的应用」${!!installed_version && html`<span> · 当前 v${installed_version}</span>`}`;
  // Only `false` is filtered out. The phone's last fact is a plain string, so the phone has
  // something to say even for an app that nobody has installed.
  const facts = [
    installed && here,
    installs > 0 && `${installs} 人已装`,
    isPhonePage() ? "通用模板 · 装上跑你自己的数据" : !!created_at && `上架于 ${fmtTime(created_at)}`,
  ].filter((fact) => fact !== false);
  const said = isPhonePage() ? facts.slice(0, 1) : facts;
  return said.map((fact, i) => html`${i > 0 && " · "}<span>${fact}</span>`);
}

/** The owner may go elsewhere meanwhile and come back: the button says how it stands either way. */
async function discInstallApp(id: string, confirmed: boolean): Promise<void> {
  // Kept to put the button back if the install ends with "unchanged"; undefined then means that
  // the entry decides again.
  const before = buttons.get(id);
  // Asked anew after each wait. It compares ids, so it also holds when the owner has left and
  // opened the same app again, with another host.
  const isShown = () => shown?.id === id && shown.host.isConnected;
  // On the phone the button keeps its words when something is missing.
  const label = isPhonePage() && shown?.entry && (before ?? installButton(shown.entry)).label;
  // The map is changed even when the app isn't on screen; the drawing is left out then, and the
  // next visit finds what the map holds.
  const say = (button: InstallButton | undefined) => {
    if (button) buttons.set(id, button);
    else buttons.delete(id);
    if (isShown()) drawApp();
  };
  // Set before the first wait, so that the button shows at once that work has begun.
  say(WORKING);
  const entry = shown?.entry;
  // Taken before the install starts, since `shown` may change meanwhile. Without an entry the
  // title is a general word and the app counts as not installed.
  const app = {
    name: entry?.name ?? "",
    title: entry ? nameOf(entry) : t("应用"),
    isHere: entry?.installed === true,
  };
  const outcome = await install(id, app, isShown, confirmed);
  if (outcome === "unchanged") say(before);
  else if (outcome === "unsupported") say(UNSUPPORTED);
  else if (typeof outcome === "object") {
    // Something is missing, and the button now offers to go on regardless. On the phone only its
    // words stay the same; the rest comes from `ANYWAY`.
    say(label ? { ...ANYWAY, label } : ANYWAY);
    // If the app can't be read, the entry on screen serves instead, so the missing parts are still
    // marked.
    const now = await readApp(id).catch(() => shown?.entry);
    if (isShown() && now) {
      // The install's own account of what is missing replaces the one in the entry, and the pills
      // under the needs follow it.
      shown!.entry = { ...now, local_missing: outcome.missing };
      drawApp();
    }
  } else {
    // It is there, whether or not its page can be read again.
    if (isShown())
      shown!.entry = { ...shown!.entry!, installed: true, installed_version: "", updatable: false };
    say({ label: outcome === "upgraded" ? "✓ 已更新" : "✓ 已安装", off: true });
    // Should this reading fail, `read` keeps the entry marked as installed just above, because it
    // fills in from the list only where there is none.
    if (isShown()) await shown!.read();
    // On the desktop the word of success gives way to the button that fits the new entry. On the
    // phone it stays until the next visit.
    if (!isPhonePage()) say(undefined);
  }
  // A button that is switched off loses the focus. After an install it stays off, and the way back is next.
  if (document.activeElement !== document.body || !isShown()) return;
  // First the install button, if it can be pressed; otherwise the way back, which is a link on the
  // desktop and the button in the top bar on the phone.
  const next =
    shown!.host.querySelector(".market-install .btn:enabled") ??
    document.querySelector("#page-body > .link-btn, .m-back");
  // Without this option the page could jump to the focused button while the owner is reading.
  (next as HTMLElement).focus({ preventScroll: true });
}

const on = expose({ discBackToMarket, discInstallApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
