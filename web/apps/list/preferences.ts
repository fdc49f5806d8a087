// How the owner has arranged the list: the daemon keeps it, so every browser shows the same. A change is on screen at once
// and is sent then, in the owner's order, so nobody waits for it before the next press. Only tags wait for the answer,
// because the daemon cleans them.

import { lastWish } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { deed, type Send } from "../../core/deed";
import { toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { reread } from "../../core/page";
import { fit, optional } from "../../core/shape";
import { APPS_UI, APPS_USAGE, type AppListItem, type AppsUiState, type AppsView } from "../records";
import { apps, appsRepaintAll, titleKnownOf } from "../state";
import { appsArrange, appsLookAnew, appsView } from "./arrange";

/** Never fails: what was known holds, or else the list is as if nobody had arranged it. */
export async function loadAppsUI(): Promise<AppsUiState> {
  const before = apps._appsUI?.view;
  const reply = await api("/api/apps-ui").catch(() => null);
  const known = apps._appsUI;
  if (!reply && known) return known;
  const fresh = fit(APPS_UI, reply);
  // What the owner has chosen meanwhile isn't in the answer yet.
  if (known && known.view !== before) fresh.view = known.view;
  apps._appsUI = fresh;
  return fresh;
}

/** What each app has used in the last 7 days. Without an answer, what was known holds. */
export async function loadAppsUsage(repaint?: () => void): Promise<void> {
  const reply = await api("/api/apps-ui/usage?range=7d").catch(() => null);
  if (!reply) return;
  apps._appsUsage = fit(APPS_USAGE, reply).apps;
  repaint?.();
}

/** It holds for this page in any case. */
const saveView = (view: AppsView) =>
  deed("", (send) => send("/api/apps-ui/view", "POST", view), { sets: "/api/apps-ui/view", at: () => true });

export function appsSetView(change: Partial<AppsView>): void {
  const view = { ...appsView(), ...change };
  apps._appsUI = { ...(apps._appsUI ?? fit(APPS_UI, undefined)), view };
  appsLookAnew();
  appsRepaintAll();
  saveView(view);
}

export function appsClearFilters(): void {
  apps._appsSearch = "";
  // The button that was pressed goes with the filters.
  document.getElementById("apps-q")?.focus();
  appsSetView({ status: "", source: "", tags: [] });
}

const itemOf = (name: string): AppListItem | undefined => apps._appsList.find((item) => item.name === name);

/** Whether the daemon took them all; what it refused is read again after the last one. */
let pinsSaved = Promise.resolve(true);

/** What was pinned last comes first. */
export function appsTogglePin(name: string, pinned: boolean): void {
  const item = itemOf(name);
  if (!item) return;
  const orders = apps._appsList.filter(({ pinned }) => pinned).map(({ order }) => order);
  item.pinned = pinned;
  item.order = pinned ? Math.min(0, ...orders) - 1 : 0;
  appsRepaintAll();
  const failed = `「${titleKnownOf(name)}」${pinned ? "置顶失败" : "取消置顶失败"}：{message}`;
  const save = () =>
    deed(failed, (send) => send("/api/apps-ui/pin", "POST", { app: name, pinned }), {
      sets: `pin ${name}`,
    });
  const saved: Promise<boolean> = pinsSaved.then(async (others) => {
    const all = (await save()) !== undefined && others;
    if (all || saved !== pinsSaved) return all;
    reread();
    return true;
  });
  pinsSaved = saved;
}

const saveOrder = lastWish(async (names: readonly string[], isLast): Promise<void> => {
  const save = (send: Send) => send("/api/apps-ui/order", "POST", { apps: names });
  const done = await deed("排序保存失败：{message}", save, { sets: "/api/apps-ui/order" });
  if (!done && isLast()) reread();
});

/** Moves a pinned app one up (-1) or down (1) among those that are shown. */
export function appsMoveInPinned(name: string, delta: number): void {
  const { pinned } = appsArrange(apps._appsList, appsView(), apps._appsSearch);
  const from = pinned.findIndex((item) => item.name === name);
  const to = from + delta;
  if (from < 0 || !pinned[to]) return;
  const moved = [...pinned];
  moved.splice(to, 0, ...moved.splice(from, 1));
  for (const [order, item] of moved.entries()) item.order = order;
  appsRepaintAll();
  saveOrder(moved.map((item) => item.name));
}

const MOST_TAGS = 8;

/** False when they couldn't be saved. The daemon keeps no more than an app may have. */
export async function appsSaveTags(name: string, tags: readonly string[]): Promise<boolean> {
  const reply = await deed(
    `「${titleKnownOf(name)}」标签保存失败：{message}`,
    (send) => send("/api/apps-ui/tags", "POST", { app: name, tags }),
    { sets: `tags ${name}` },
  );
  if (reply) {
    const known = apps._appsUI ?? fit(APPS_UI, undefined);
    const saved = fit({ tags: [""], all_tags: optional([""]) }, reply);
    apps._appsUI = {
      ...known,
      apps: { ...known.apps, [name]: { tags: saved.tags } },
      tags: saved.all_tags ?? known.tags,
    };
    const gone = [...new Set(tags)].filter((tag) => !saved.tags.includes(tag)).join("、");
    if (gone && saved.tags.length >= MOST_TAGS) toast(t("最多 8 个标签，没留下：{gone}", { gone }), "error");
  }
  appsRepaintAll();
  return reply !== undefined;
}

/** In every app that has it; an empty name takes the tag away. */
export async function appsRenameTag(from: string, to: string): Promise<void> {
  const reply = await deed("操作失败：{message}", (send) =>
    send("/api/apps-ui/tag-rename", "POST", { from, to }),
  );
  if (reply) {
    // The view may filter by this tag.
    await loadAppsUI();
    const { affected } = fit({ affected: 0 }, reply);
    toast(
      to
        ? t("标签「{from}」已改名为「{to}」· {affected} 个应用同步", { from, to, affected })
        : t("标签「{from}」已删除", { from }),
    );
  }
  appsRepaintAll();
}

export const on = expose({ appsSetView, appsClearFilters, appsTogglePin, appsMoveInPinned });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
