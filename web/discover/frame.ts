// The frame of the discover page: its plazas as tabs, and the one that this device remembers.

import { currentAddress } from "../core/address";
import { enteredFrom, mGo } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { isPhonePage } from "../core/layout";
import { element, html, type Markup } from "../core/markup";
import { openPage, tabBar } from "../core/page-parts/pages";
import { mBackButton, mShell } from "../core/page-parts/phone-frame";
import { redrawPage } from "../core/redraw";
import { oneOf } from "../core/shape";
import { stored } from "../core/stored";

const PLAZAS = [
  { id: "app", label: "📦 应用广场", short: "📦 应用", count: "新" },
  { id: "cap", label: "🧩 能力广场", short: "🧩 能力" },
  { id: "req", label: "💡 需求", short: "💡 需求", count: "即将" },
  { id: "bug", label: "🐞 系统反馈", short: "🐞 反馈" },
] as const;

export const plaza = stored("qz-disc-plaza", oneOf(...PLAZAS.map(({ id }) => id)));

/** The listing that was open last. Whoever comes back to the market finds it again, until they step back to the list. */
export const openApp = stored("qz-disc-app", "");

export const isPlaza = (id: string): id is ReturnType<typeof plaza.get> =>
  PLAZAS.some((one) => one.id === id);

/** Draws the empty page in either layout and returns the part for the plaza. */
export function openFrame(): HTMLElement {
  if (!isPhonePage()) return openPage({ title: "发现", tabs: tabsHTML() });
  const screen = mShell({ noTop: true, tab: "discover" });
  const back = mBackButton(on.mDiscoverBack());
  screen.before(element(html`<header class="m-top discover-top">${back}<h1>发现</h1>${tabsHTML()}</header>`));
  // A frame later the words have the width of their language.
  const chosen = screen.previousElementSibling!.querySelector(".on")!;
  requestAnimationFrame(() => chosen.scrollIntoView({ inline: "nearest", block: "nearest" }));
  screen.classList.add("page-body");
  return screen;
}

function tabsHTML(): Markup {
  const phone = isPhonePage();
  const tabs = PLAZAS.map(({ short, ...tab }) => {
    if (!phone) return tab;
    return { id: tab.id, label: short, count: tab.id === "req" ? "·即将" : undefined };
  });
  return tabBar("广场", plaza.get(), tabs, (id) => on.discSetPlaza(id));
}

/** An address that names a plaza or a report would bring that one back. */
function discSetPlaza(id: string): void {
  if (isPlaza(id)) plaza.set(id);
  openApp.clear();
  if (currentAddress().startsWith("#/discover/")) location.hash = "#/discover";
  else redrawPage();
}

/** Out of this page, however many plazas and reports the owner has seen here. */
const mDiscoverBack = (): void => mGo(enteredFrom("discover") ?? "#/me");

const on = expose({ discSetPlaza, mDiscoverBack });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
