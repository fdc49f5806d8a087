// The skills that the agents on the owner's machine can use: what is installed, what catalogues offer, and where those are.

import { latest } from "../../core/asking";
import { renamePage } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isMobileMode } from "../../core/layout";
import { draw, drawChanged, html, type Markup } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { openPage, tabBar } from "../../core/page-parts/pages";
import { showFailure } from "../../core/page-parts/show";
import { leavePage } from "../../core/requests/unsaved";
import { t } from "../../core/words/labels";
import { discoverHTML, fillDiscover, skCatalog } from "./discover";
import { fillInstalled, installedHTML, wireSearch } from "./installed";
import type { SkillSource, SkillsData } from "./records";
import { sourceRows, sourcesHTML } from "./sources";
import { _sk, pages, readSkills, readSources } from "./state";

const TABS = ["installed", "discover", "sources"];

/** In both layouts; without a tab in the address the last one opens. */
export async function viewSkills(tab: string): Promise<void> {
  _sk.tab = tab || _sk.tab;
  const body = openPage({
    title: "技能",
    beside: html`<span id="sk-stats"></span>`,
    actions: btn("装技能", on.skGo("discover"), "main", "plus"),
    tabs: html`<div id="sk-tabs"></div>`,
    back: "#/me",
  });
  draw(body, html`<div id="sk-card"><div class="spin">载入中…</div></div>`);
  shown = undefined;
  skRender();
  onReread(skLoad);
  await skLoad();
}

const card = (): HTMLElement | null => document.getElementById("sk-card");

const ask = latest();

async function skLoad(): Promise<void> {
  const alive = viewGuard();
  const isLatest = ask();
  let replies: [SkillsData, readonly SkillSource[]];
  try {
    replies = await Promise.all([readSkills(), readSources()]);
  } catch (failure) {
    // What was known stays, and whatever was being done to it is over.
    if (_sk.data) return skRender();
    const place = card();
    if (alive() && place) showFailure(place, failure, skLoad);
    return;
  }
  // An older answer may not know what was done since.
  if (!alive() || !isLatest()) return;
  [_sk.data, _sk.sources] = replies;
  const open = openSources().map(({ id }) => id);
  if (!open.includes(_sk.src)) _sk.src = open[0] ?? "";
  skRender();
  if (_sk.tab === "discover" && !_sk.cat) await skCatalog();
}

const openSources = () => _sk.sources.filter(({ enabled }) => enabled);

/** What the card was drawn for; its fields stay until that changes. */
let shown: string | undefined;

/** `made` is what its fields were made of. */
const BODIES: Readonly<Record<string, { head: () => Markup; made: () => unknown; fill: () => void }>> = {
  installed: { head: installedHTML, made: () => [_sk.lib, _sk.data!.skills.length], fill: fillInstalled },
  discover: { head: discoverHTML, made: () => [_sk.src, openSources()], fill: fillDiscover },
  sources: {
    head: sourcesHTML,
    made: () => "",
    fill: () =>
      drawRows(document.getElementById("sk-sources")!, [{ key: "sources", markup: sourceRows() }], keepFocus),
  },
};

function skRender(): void {
  const { data, tab } = _sk;
  if (!card()) return;
  const tabs = [
    { id: "installed", label: "已安装", count: data?.skills.length },
    { id: "discover", label: "发现" },
    { id: "sources", label: t("sources"), count: data && openSources().length },
  ];
  drawChanged(
    document.getElementById("sk-tabs")!,
    tabBar("技能", tab, tabs, (id) => on.skGo(id)),
  );
  if (!data) return;
  const libraries = data.libraries.filter(({ count }) => count > 0).length;
  const newer = data.skills.filter(({ update }) => update).length;
  drawChanged(
    document.getElementById("sk-stats")!,
    html`<span>${data.skills.length} 个技能 · 来自 ${libraries} 个技能库</span>${newer > 0 && html` · <span>${newer} 个有新版</span>`}`,
  );
  const { head, made, fill } = BODIES[tab] ?? BODIES.installed!;
  const now = JSON.stringify([tab, made()]);
  if (shown !== now) {
    draw(card()!, head());
    wireSearch();
  }
  shown = now;
  fill();
}

function skGo(tab: string): void {
  // What is typed in a tab is there again when the owner comes back to it.
  leavePage();
  _sk.tab = TABS.includes(tab) ? tab : "installed";
  renamePage(`#/${isMobileMode() ? "mskills" : "skills"}/${tab}`);
  skRender();
  if (tab === "discover" && !_sk.cat) skCatalog();
}

Object.assign(pages, { skRender, skLoad });

const on = expose({ skGo, skLoad });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
