// The skills that the agents on the owner's machine can use: what is installed, what catalogues offer, and where those are.

import { renamePage } from "../../core/back-stack";
import { btn } from "../../core/buttons";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { messageOf } from "../../core/feedback";
import { isMobileMode } from "../../core/layout";
import { draw, drawChanged, html, type Markup } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { openPage, tabBar } from "../../core/pages";
import { fit } from "../../core/shape";
import { discoverHTML, fillDiscover, skCatalog } from "./discover";
import { fillInstalled, installedHTML, wireSearch } from "./installed";
import { SKILL_SOURCES, SKILLS } from "./records";
import { sourceRows, sourcesHTML } from "./sources";
import { _sk, pages } from "./state";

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
  if (_sk.data) skRender();
  onReread(skLoad);
  await skLoad();
}

const card = (): HTMLElement | null => document.getElementById("sk-card");

async function skLoad(): Promise<void> {
  const alive = viewGuard();
  let replies: [unknown, unknown];
  try {
    replies = await Promise.all([api("/api/skills?check=1"), api("/api/skills/sources")]);
  } catch (failure) {
    const again = btn("重试", on.skLoad());
    if (alive() && card() && !_sk.data)
      draw(card()!, html`<div class="empty" data-failed><p>${messageOf(failure)}</p>${again}</div>`);
    return;
  }
  if (!alive()) return;
  _sk.data = fit(SKILLS, replies[0]);
  _sk.sources = fit(SKILL_SOURCES, replies[1]).sources;
  const open = _sk.sources.filter(({ enabled }) => enabled).map(({ id }) => id);
  if (!open.includes(_sk.src)) _sk.src = open[0] ?? "";
  skRender();
  if (_sk.tab === "discover" && !_sk.cat) await skCatalog();
}

/** What the card was drawn for; its fields stay until that changes. */
let shown: string | undefined;

const BODIES: Readonly<Record<string, { head: () => Markup; fill: () => void }>> = {
  installed: { head: installedHTML, fill: fillInstalled },
  discover: { head: discoverHTML, fill: fillDiscover },
  sources: {
    head: sourcesHTML,
    fill: () => drawChanged(document.getElementById("sk-sources")!, sourceRows()),
  },
};

function skRender(): void {
  const { data, sources, tab, lib, src } = _sk;
  if (!card() || !data) return;
  const libraries = data.libraries.filter(({ count }) => count > 0).length;
  const newer = data.skills.filter(({ update }) => update).length;
  const open = sources.filter(({ enabled }) => enabled);
  drawChanged(
    document.getElementById("sk-stats")!,
    html`<span>${data.skills.length} 个技能 · 来自 ${libraries} 个技能库</span>${newer > 0 && html` · <span>${newer} 个有新版</span>`}`,
  );
  const tabs = [
    { id: "installed", label: "已安装", count: data.skills.length },
    { id: "discover", label: "发现" },
    { id: "sources", label: "来源", count: open.length },
  ];
  drawChanged(
    document.getElementById("sk-tabs")!,
    tabBar("技能", tab, tabs, (id) => on.skGo(id)),
  );
  const { head, fill } = BODIES[tab] ?? BODIES.installed!;
  const now = JSON.stringify([tab, lib, src, data.skills.length, tab === "discover" && open]);
  if (shown !== now) {
    draw(card()!, head());
    wireSearch();
  }
  shown = now;
  fill();
}

function skGo(tab: string): void {
  _sk.tab = TABS.includes(tab) ? tab : "installed";
  renamePage(`#/${isMobileMode() ? "mskills" : "skills"}/${tab}`);
  skRender();
  if (tab === "discover" && !_sk.cat) skCatalog();
}

Object.assign(pages, { skRender, skLoad, skCatalog });

const on = expose({ skGo, skLoad });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
