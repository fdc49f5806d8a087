// How the owner has arranged the list: the daemon keeps it, so every browser shows the same. A change is on screen at once
// and is sent then, in the owner's order, so nobody waits for it before the next press. Only tags wait for the answer,
// because the daemon cleans them. View, order and tags are each stored as a whole, so what the owner has changed is put on
// top of what holds by then: another device may have changed the rest.

import { lastWish } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { reread } from "../../core/page";
import { api } from "../../core/requests/daemon";
import { deed, holds, type Send } from "../../core/requests/deed";
import { fit, optional } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { APPS_UI, APPS_USAGE, type AppListItem, type AppsUiState, type AppsView } from "../records";
import { apps, appsRepaintAll, readOverview, titleKnownOf } from "../state";
import { appsArrange, appsLookAnew, appsView } from "./arrange";

const readUI = async (): Promise<AppsUiState> => fit(APPS_UI, await api("/api/apps-ui"));

/** Never fails: what was known holds, or else the list is as if nobody had arranged it. */
export async function loadAppsUI(): Promise<AppsUiState> {
  const before = apps._appsUI?.view;
  const read = await readUI().catch(() => null);
  const known = apps._appsUI;
  if (!read && known) return known;
  const fresh = read ?? fit(APPS_UI, undefined);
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

/** What the owner has chosen in the view and nobody knows to be stored. */
let chosen: Partial<AppsView> = {};

/** It holds for this page in any case. */
async function saveView(): Promise<void> {
  const changes = chosen;
  const save = async (send: Send) =>
    send("/api/apps-ui/view", "POST", { ...(await readUI()).view, ...changes });
  const isSo = ({ view }: AppsUiState) => JSON.stringify({ ...view, ...changes }) === JSON.stringify(view);
  const done = await deed<unknown>("", save, {
    sets: "/api/apps-ui/view",
    at: () => true,
    look: holds(readUI, isSo),
  });
  if (done !== undefined && chosen === changes) chosen = {};
}

export function appsSetView(change: Partial<AppsView>): void {
  apps._appsUI = { ...(apps._appsUI ?? fit(APPS_UI, undefined)), view: { ...appsView(), ...change } };
  chosen = { ...chosen, ...change };
  appsLookAnew();
  appsRepaintAll();
  saveView();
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
export async function appsTogglePin(name: string, pinned: boolean): Promise<void> {
  const item = itemOf(name);
  if (!item) return;
  const orders = apps._appsList.filter(({ pinned }) => pinned).map(({ order }) => order);
  item.pinned = pinned;
  item.order = pinned ? Math.min(0, ...orders) - 1 : 0;
  appsRepaintAll();
  const failed = `「${titleKnownOf(name)}」${pinned ? "置顶失败" : "取消置顶失败"}：{message}`;
  const save = () =>
    deed<unknown>(failed, (send) => send("/api/apps-ui/pin", "POST", { app: name, pinned }), {
      sets: `pin ${name}`,
      look: holds(readOverview, ({ apps }) => apps.find((one) => one.name === name)?.pinned === pinned),
    });
  const saved: Promise<boolean> = pinsSaved.then(async (others) => {
    const all = (await save()) !== undefined && others;
    if (all || saved !== pinsSaved) return all;
    reread();
    return true;
  });
  pinsSaved = saved;
  await saved;
}

/** The pinned apps that the owner has moved and nobody knows to be stored there. */
const moved = new Set<string>();

/** Puts them beside their neighbours among those that are pinned by now. */
function withMoved(pinned: readonly string[], wanted: readonly string[]): string[] {
  const order = pinned.filter((name) => !moved.has(name));
  const isThere = (name: string) => order.includes(name);
  for (const [i, name] of wanted.entries()) {
    if (!moved.has(name) || !pinned.includes(name)) continue;
    const before = wanted.slice(0, i).findLast(isThere);
    const behind = wanted.slice(i).find(isThere);
    const at = before ? order.indexOf(before) + 1 : order.indexOf(behind ?? "");
    order.splice(Math.max(0, at), 0, name);
  }
  return order;
}

const saveOrder = lastWish(async (wanted: readonly string[], isLast): Promise<void> => {
  const readOrder = async () => {
    const pinned = (await readOverview()).apps.filter(({ pinned }) => pinned);
    return pinned.toSorted((a, b) => a.order - b.order).map(({ name }) => name);
  };
  const save = async (send: Send) =>
    send("/api/apps-ui/order", "POST", { apps: withMoved(await readOrder(), wanted) });
  const done = await deed<unknown>("排序保存失败：{message}", save, {
    sets: "/api/apps-ui/order",
    look: holds(readOrder, (now) => String(now) === String(withMoved(now, wanted))),
  });
  if (!isLast()) return;
  moved.clear();
  if (!done) reread();
});

/** Moves a pinned app one up (-1) or down (1) among those that are shown. */
export function appsMoveInPinned(name: string, delta: number): void {
  const { pinned } = appsArrange(apps._appsList, appsView(), apps._appsSearch);
  const from = pinned.findIndex((item) => item.name === name);
  const to = from + delta;
  if (from < 0 || !pinned[to]) return;
  const wanted = [...pinned];
  wanted.splice(to, 0, ...wanted.splice(from, 1));
  for (const [order, item] of wanted.entries()) item.order = order;
  appsRepaintAll();
  moved.add(name);
  saveOrder(wanted.map((item) => item.name));
}

const MOST_TAGS = 8;

/** `before` is what the owner has changed. False when it couldn't be saved. The daemon keeps no more than an app may have. */
export async function appsSaveTags(
  name: string,
  before: readonly string[],
  tags: readonly string[],
): Promise<boolean> {
  const readTags = async () => (await readUI()).apps[name] ?? { tags: [] };
  let sent: readonly string[] = [];
  const reply = await deed<unknown>(
    `「${titleKnownOf(name)}」标签保存失败：{message}`,
    async (send) => {
      const now = (await readTags()).tags;
      const kept = tags.filter((tag) => now.includes(tag) || !before.includes(tag));
      const others = now.filter((tag) => !before.includes(tag) && !tags.includes(tag));
      sent = [...kept, ...others];
      return send("/api/apps-ui/tags", "POST", { app: name, tags: sent });
    },
    { sets: `tags ${name}`, look: holds(readTags, ({ tags }) => String(tags) === String(sent)) },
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
