// Making an app the home app, so that "/" opens it in place of the panel, and undoing that.

import { PANEL_PAGE } from "../../core/address";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { deed, holds } from "../../core/requests/deed";
import { confirmed } from "../../core/surfaces/confirmed";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { readHomeApp, refreshHomeAppEntry } from "../home-entry";
import { refreshApp } from "../open-app";
import { titleKnownOf } from "../state";

/** The button in the menu of an app's page; only an app with an interface can be the home app. */
export function homeAppBtnHTML(
  name: string,
  { home, ui }: { home: boolean; ui?: { has_ui: boolean } },
): Markup {
  // An app whose interface isn't known yet (`ui` undefined) is treated like one without any, so
  // the menu gets no button.
  if (!ui?.has_ui) return nothing;
  const hint = home
    ? "取消后，/ 恢复为澄枢面板"
    : `设为首页后，打开这台澄枢的地址直接进这个应用；面板在 ${PANEL_PAGE}（应用右下角的小澄枢按钮可回）`;
  const word = home ? "取消首页" : "设为首页";
  // Passes the opposite of the present state: with `home` true the press calls `setHomeApp(name,
  // false)`.
  return pressable(on.setHomeApp(name, !home), "", html`${icon("home")}${word}`, html`title="${hint}"`);
}

const ROOT = html`<code>/</code>`;
const PANEL = html`<code>${PANEL_PAGE}</code>`;

/**
 * Returns the promise of the answer unawaited, so the question can be answered while the remark on
 * the present home app is still being fetched.
 */
function agreed(name: string): Promise<boolean> {
  const body = html`<p>设为首页后，打开这台澄枢的地址（${ROOT}）会直接进「<span data-no-i18n>${titleKnownOf(name)}</span>」；澄枢面板仍在 ${PANEL}，应用右下角有个小澄枢按钮可以回来。访客能不能看到，仍按这个应用的分享设置定。</p><p id="home-now"></p>`;
  const answer = confirmed("设为首页", body, { okText: "设为首页" });
  // Must come after `confirmed`, whose body holds the empty paragraph that is looked up here.
  sayWhatIsReplaced(name, document.getElementById("home-now")!);
  return answer;
}

/** The question doesn't wait for it. */
async function sayWhatIsReplaced(name: string, place: Element): Promise<void> {
  // A failed read ends as undefined, and the question simply stays without the remark.
  const current = await readHomeApp().catch(() => undefined);
  if (current?.name && current.name !== name)
    draw(place, html`当前首页是「<span data-no-i18n>${current.title || current.name}</span>」，会被替换。`);
}

/** What the owner hears; the phone says it shorter. */
function success(set: boolean): string {
  if (isPhonePage()) return set ? "已把「{name}」设为首页" : "已取消首页";
  return set ? "已把「{name}」设为首页 · 打开 / 直接进应用" : "已取消首页 · / 恢复为澄枢面板";
}

/**
 * Serves both directions: the owner is asked only when setting, while undoing goes straight to the
 * request.
 */
async function setHomeApp(name: string, set: boolean): Promise<void> {
  if (set && !(await agreed(name))) return;
  // An empty name stands for no home app, both in what is sent and in what `look` compares the
  // daemon's state with.
  const wanted = set ? name : "";
  const done = await deed<unknown>(
    set ? "设为首页失败: {message}" : "取消首页失败: {message}",
    (send) => send("/api/home-app", "POST", { name: wanted }),
    { sets: "/api/home-app", look: holds(readHomeApp, (now) => now.name === wanted) },
  );
  // Without a result there is no word of success, and neither the entry nor the app is refreshed.
  if (!done) return;
  toast(t(success(set), { name: titleKnownOf(name) }), "success");
  refreshHomeAppEntry();
  await refreshApp(name);
}

/**
 * `homeAppBtnHTML` reads `on` only when called, so it may stand above this line, but it can't be
 * called before the module has run.
 */
const on = expose({ setHomeApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
