// An app's own interface inside the panel: on the desktop below a bar that tells what its data sources are doing, on the
// phone as large as the screen, with a top bar in the colour of the app.

import { on as nav } from "../../core/back-stack";
import { draw, html, type Markup } from "../../core/markup";
import { $view, pageAfter } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { mParseRGB, mShell, mTopTint } from "../../core/page-parts/phone-frame";
import { readApp, titleOf } from "../detail/state";
import { titleKnownOf } from "../state";
import { watchCollectors } from "./collectors";
import { embedHTML } from "./embed";
import { appuiSkeletonHTML, appuiStagedLoad } from "./loading";

const settingsOf = (name: string) => `#/app/${encodeURIComponent(name)}`;

/** The frame has no address yet: it gets one once somebody listens to it. */
function stageHTML(id: string, name: string): Markup {
  return html`${appuiSkeletonHTML("静态页")}<iframe id="${id}" class="appui-embed-frame" title="${frameTitle(titleKnownOf(name))}"></iframe>`;
}

const frameTitle = (title: string) => `${title} 应用界面`;

export function viewAppUI(name: string): void {
  const settings = btn(
    "⚙ 应用设置",
    settingsOf(name),
    "quiet",
    undefined,
    html`title="管理运行状态、配置、数据源、运行记录与卸载"`,
  );
  const page = embedHTML({
    title: html`<span data-no-i18n>${titleKnownOf(name)}</span> · 应用界面`,
    address: `/apps/${encodeURIComponent(name)}/ui/`,
    beside: html`<div id="appui-collector-status"><span>数据源状态载入中…</span></div>`,
    actions: settings,
    id: "appui-stage",
    stage: stageHTML("appui-frame", name),
  });
  draw($view(), page);
  open("appui", name);
  watchCollectors(document.getElementById("appui-collector-status")!, name);
}

export function mAppUI(name: string): void {
  const action = html`<button type="button" class="m-act" title="应用设置" onclick="${nav.mGo(settingsOf(name))}">⚙</button>`;
  const titleHTML = html`<span data-no-i18n>${titleKnownOf(name)}</span>`;
  const screen = mShell({ titleHTML, back: "#/", topClass: "m-top-glass", action });
  screen.classList.add("m-appui-screen");
  draw(
    screen,
    html`<div class="appui-embed-stage" id="m-appui-stage">${stageHTML("m-appui-frame", name)}</div>`,
  );
  const frame = open("m-appui", name);
  frame.addEventListener("load", () => {
    for (const ms of TINT_AFTER_MS) pageAfter(ms, () => tintLike(frame));
  });
}

function open(id: string, name: string): HTMLIFrameElement {
  const frame = document.getElementById(`${id}-frame`) as HTMLIFrameElement;
  appuiStagedLoad(document.getElementById(`${id}-stage`)!, frame, name);
  if (titleKnownOf(name) === name) learnName(name, frame);
  return frame;
}

/** Whoever comes by the address comes before the list of apps was read. */
async function learnName(name: string, frame: HTMLIFrameElement): Promise<void> {
  const detail = await readApp(name).catch(() => undefined);
  if (!detail) return;
  const title = titleOf(name, detail);
  document.querySelector(":is(.appui-embed-title, .m-title) > span")!.textContent = title;
  frame.title = frameTitle(title);
}

/** Some pages colour their top only when their scripts have run. */
const TINT_AFTER_MS = [0, 600, 2000];

function tintLike(frame: HTMLIFrameElement): void {
  const colour = mAppTopBg(frame);
  if (colour && frame.isConnected) mTopTint(colour);
}

/** The colour at the top of an app's page, else the one that the page declares; "" when there is neither. */
function mAppTopBg({ contentDocument: page, contentWindow: view }: HTMLIFrameElement): string {
  if (!page || !view) return "";
  for (let at = page.elementFromPoint(view.innerWidth / 2, 4); at; at = at.parentElement) {
    const { backgroundColor } = view.getComputedStyle(at);
    if (mParseRGB(backgroundColor)) return backgroundColor;
  }
  const declared = page.querySelector<HTMLMetaElement>('meta[name="theme-color"]')?.content;
  return mParseRGB(declared) ? declared! : "";
}
