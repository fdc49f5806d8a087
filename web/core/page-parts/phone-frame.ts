// The frame of every phone page: top bar, screen, and on the first-level pages the tabs with their counts. Also
// the small pieces that phone pages put into their screens.

import { on as nav } from "../back-stack";
import { byName, type Exposed, expose } from "../by-name";
import { host } from "../device/host";
import { mIcon, type PhoneIconName } from "../drawing/icons";
import { whenIdle } from "../idle";
import { COPIED_MS, sayFor } from "../input/button-words";
import { qzCopy } from "../input/copy";
import { draw, html, type Markup } from "../markup";
import { $view } from "../page";
import { panel } from "../state";
import { countText } from "./counts";

const M_TABS = [
  { id: "home", icon: "chat", label: "首页", address: "#/" },
  { id: "scenes", icon: "star", label: "场景", address: "#/scenes" },
  { id: "wiki", icon: "wiki", label: "Wiki", address: "#/wiki" },
  { id: "matters", icon: "task", label: "事项", address: "#/matters" },
  { id: "apps", icon: "apps", label: "应用", address: "#/apps" },
  { id: "me", icon: "user", label: "我的", address: "#/me" },
] as const;

export interface FrameOptions {
  /** Draws the tabs and lights this one; an id that no tab has lights none. */
  readonly tab?: string;
  /** Draws a back button; the address is the page's parent, for when the tab knows no earlier page. */
  readonly back?: string;
  /** Stands at the left edge of a page without a back button. */
  readonly leftHTML?: Markup;
  readonly title?: string;
  readonly titleHTML?: Markup;
  /** Stands at the right edge: buttons of the class `m-act`. */
  readonly action?: Markup;
  readonly topClass?: string;
  /** For pages that draw a header of their own. */
  readonly noTop?: boolean;
}

/** Draws an empty frame in place of the page on screen and returns its screen, which the page fills. */
export function mShell(options: FrameOptions = {}): HTMLElement {
  const { tab, noTop } = options;
  const homeApp = tab === "home" && html`<a href="/" id="m-homeapp-bar" class="m-homeapp-bar hidden"></a>`;
  draw(
    $view(),
    html`<div class="m-app">${!noTop && topBar(options)}${homeApp}
      <div class="m-screen" id="m-screen"></div>${tab !== undefined && mTabbar(tab)}</div>`,
  );
  if (homeApp) byName.paintHomeAppEntry?.();
  byName.syncIndicatorRender?.();
  // The page asks for its own data first.
  if (tab !== undefined) whenIdle(() => byName.refreshChatBadge?.());
  mTopTint();
  return document.getElementById("m-screen")!;
}

/** For pages whose way back isn't the way that their owner came. */
export const mBackButton = (act: Markup): Markup =>
  html`<button type="button" class="m-back" title="返回" data-again onclick="${act}">${mIcon("back")}</button>`;

function topBar({ back, leftHTML, title, titleHTML, action, topClass }: FrameOptions): Markup {
  const left = back === undefined ? leftHTML : mBackButton(nav.mBack(back));
  return html`<header class="m-top ${topClass}"><div class="m-top-l">${left}</div>
    <h1 class="m-title">${titleHTML?.text ? titleHTML : title}</h1><div class="m-top-r">${action}</div></header>`;
}

/** The tabs. They are links that also call `mGo`: a link alone wouldn't draw the open address again. */
export function mTabbar(active: string): Markup {
  const badges: Record<string, () => Markup> = {
    home: () => tabBadge("m-chat-tab-badge", panel._mChatUnread),
    matters: () => tabBadge("m-matters-tab-badge", panel._mtpYouN),
  };
  return html`<nav class="m-tabbar" data-active="${active}" aria-label="导航">${M_TABS.map(
    ({ id, icon, label, address }) =>
      html`<a class="m-tab ${id === active && "on"}" href="${address}" onclick="${nav.mGo(address)}" ${id === active && html`aria-current="page"`}>
        <span class="i">${mIcon(icon)}${badges[id]?.()}</span><span class="l">${label}</span></a>`,
  )}</nav>`;
}

function tabBadge(id: string, count: number): Markup {
  return html`<span class="m-tabbadge ${count <= 0 && "hidden"}" id="${id}">${countText(count)}</span>`;
}

/** The bell of a top bar; `dark` for one on a coloured ground. */
export function mBell(dark = false): Markup {
  return html`<button type="button" class="m-act ${dark && "on-dark"}" title="消息中心" onclick="${nav.mGo("#/proposals")}">
    ${mIcon("bell")}<span class="m-dot ${panel._unreadNotices <= 0 && "hidden"}" id="m-bell-dot">${countText(panel._unreadNotices)}</span></button>`;
}

type Colour = [red: number, green: number, blue: number];
const WHITE: Colour = [255, 255, 255];

/** Colours the top bar, and the phone's own status bar above it; without a colour that one turns white again. */
export function mTopTint(background?: string): void {
  const [red, green, blue] = mParseRGB(background) ?? WHITE;
  const hex = `#${[red, green, blue].map((part) => part.toString(16).padStart(2, "0")).join("")}`;
  const light = 299 * red + 587 * green + 114 * blue > 150_000;
  const bar = document.querySelector<HTMLElement>(".m-top");
  if (background !== undefined && bar) {
    bar.style.background = hex;
    bar.classList.add("m-top-tint");
    bar.classList.toggle("m-top-dark", !light);
  }
  try {
    host.QuazelLocal?.statusBar?.(hex, light);
  } catch {
    // An app that can't colour its bar still shows the page.
  }
}

const RGB = /rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)(?:[\s,/]+([\d.]+))?/i;

/** A colour as styles write it; nothing for one that is see-through or written in another way. */
export function mParseRGB(colour: unknown): Colour | null {
  const text = String(colour ?? "").trim();
  const rgb = RGB.exec(text);
  if (rgb) {
    const [, red, green, blue, alpha = "1"] = rgb;
    return Number(alpha) < 0.5 ? null : [Number(red), Number(green), Number(blue)];
  }
  if (!/^#([\da-f]{3}|[\da-f]{6})$/i.test(text)) return null;
  const digits = text.length === 4 ? text.replace(/[\da-f]/gi, "$&$&") : text;
  return [1, 3, 5].map((at) => Number.parseInt(digits.slice(at, at + 2), 16)) as Colour;
}

/** The icon at the head of a row; `tone` is `teal`, `amber`, `violet` or `orange`. */
export function mChip(name: PhoneIconName, tone = ""): Markup {
  return html`<span class="m-chip ${tone}">${mIcon(name)}</span>`;
}

/** The arrow at the end of a row that leads on. */
export function mChev(): Markup {
  return html`<span class="m-chev">${mIcon("chev")}</span>`;
}

/** Copies a text and says on the button, for a moment, how that went. */
export async function mCopy(text: string, button: HTMLElement): Promise<void> {
  sayFor(COPIED_MS, button, (await qzCopy(text)) ? "已复制" : "复制失败");
}

export const on = expose({ mCopy });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
