// The ways back to the home app, the one that "/" opens in place of the panel: an entry of the desktop's rail and a bar on
// the phone's first page. They are there from the start.

import { currentAddress, PANEL_PAGE, shownAddress } from "../core/address";
import { latest } from "../core/asking";
import { renamePage } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { draw, html, nothing } from "../core/markup";
import { api } from "../core/requests/daemon";
import { fit, type Shaped } from "../core/shape";
import { t } from "../core/words/labels";

const HOME_APP = {
  /** None is set while this is empty. */
  name: "",
  /** "/" really leads there now. */
  active: false,
  title: "",
};
export type HomeAppState = Shaped<typeof HOME_APP>;

export const readHomeApp = async (): Promise<HomeAppState> => fit(HOME_APP, await api("/api/home-app"));

let _homeAppEntry: HomeAppState | undefined;
const ask = latest();

/** At the start, and whenever the owner has set or unset the home app. */
export async function refreshHomeAppEntry(): Promise<void> {
  const isLatest = ask();
  const entry = await readHomeApp().catch(() => undefined);
  if (!isLatest()) return;
  _homeAppEntry = entry;
  paintHomeAppEntry();
  leaveRoot();
}

/** Loaded again at "/", a panel that was opened there would be the app: it moves to its own page. */
function leaveRoot(): void {
  if (location.pathname !== "/" || !homeAppEntryTitle()) return;
  const before = shownAddress();
  renamePage(PANEL_PAGE + location.search + location.hash);
  if (before === currentAddress()) return;
  // A step back to what was opened at "/": browsers don't tell of another hash when the path is another one, too.
  const oldURL = new URL(before, location.href).href;
  dispatchEvent(new HashChangeEvent("hashchange", { oldURL, newURL: location.href }));
}
addEventListener("popstate", leaveRoot);

function homeAppEntryTitle(): string {
  const { active, title, name } = _homeAppEntry ?? fit(HOME_APP, {});
  return active ? title || name : "";
}

/** Shows what is known in whichever layout is on screen. */
function paintHomeAppEntry(): void {
  const title = homeAppEntryTitle();
  const entry = document.getElementById("nav-homeapp");
  if (entry) {
    entry.classList.toggle("hidden", !title);
    entry.title = title && t("首页应用 · {title} · 点击离开面板、回到应用", { title });
    entry.querySelector("#nav-homeapp-name")!.textContent = title;
  }
  const bar = document.getElementById("m-homeapp-bar");
  if (bar) {
    bar.classList.toggle("hidden", !title);
    const words = html`${icon("apps")}<span class="cut">首页应用 · <span data-no-i18n>${title}</span></span><b>回到应用</b>${icon("enter")}`;
    draw(bar, title ? words : nothing);
  }
}

const on = expose({ refreshHomeAppEntry, paintHomeAppEntry });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
