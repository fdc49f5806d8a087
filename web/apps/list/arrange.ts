// Which apps are shown, and in which order: searched, filtered, the pinned ones first. Both layouts draw what comes out.

import { fit } from "../../core/shape";
import { timeOf } from "../../core/words/format";
import { APPS_VIEW, type AppListItem, type AppsView, type AppUsage } from "../records";
import { apps } from "../state";

export const appsDefaultView = (): AppsView => fit(APPS_VIEW, undefined);
export const appsView = (): AppsView => apps._appsUI?.view ?? appsDefaultView();
export const appsTagsOf = (name: string): readonly string[] => apps._appsUI?.apps[name]?.tags ?? [];
/** Every tag in use. */
export const appsAllTags = (): readonly string[] => apps._appsUI?.tags ?? [];
const NO_USAGE: AppUsage = { tokens: 0, cost_cny: 0 };
/** Nothing while it isn't known. */
export const appsUsageOf = (name: string): AppUsage | undefined =>
  apps._appsUsage && (apps._appsUsage[name] ?? NO_USAGE);

/** What the list calls an app. */
export const titleOf = ({ display_name, name }: AppListItem): string => display_name || name;

const collator = new Intl.Collator("zh");
const byTitle = (a: AppListItem, b: AppListItem) => collator.compare(titleOf(a), titleOf(b));
/** Never is earlier than anything. */
const instant = (wire: string) => timeOf(wire)?.getTime() ?? Number.NEGATIVE_INFINITY;

interface Sort {
  readonly id: string;
  readonly label: string;
  /** The most of it comes first. */
  readonly by?: (item: AppListItem) => number;
}

export const APPS_SORTS: readonly Sort[] = [
  { id: "recent_run", label: "最近运行", by: ({ last_run }) => instant(last_run) },
  { id: "recent_added", label: "最近添加", by: ({ added_at }) => instant(added_at) },
  { id: "name", label: "名字" },
  { id: "runs", label: "运行次数", by: ({ runs }) => runs },
  { id: "tokens7d", label: "近 7 天 token", by: ({ name }) => appsUsageOf(name)?.tokens ?? 0 },
];

interface Filter {
  readonly id: string;
  readonly label: string;
  readonly keeps: (item: AppListItem) => boolean;
}

const everything = () => true;

export const APPS_STATUS: readonly Filter[] = [
  { id: "", label: "全部状态", keeps: everything },
  // It runs by itself, whether or not it is at work right now.
  { id: "running", label: "运行中", keeps: ({ paused, paused_on }) => !paused && !paused_on },
  { id: "paused", label: "已暂停", keeps: ({ paused }) => paused },
  { id: "failed", label: "最近失败", keeps: appsIsFailed },
];

export const APPS_SOURCE: readonly Filter[] = [
  { id: "", label: "全部来源", keeps: everything },
  { id: "mine", label: "我自己建的", keeps: ({ from_market }) => !from_market },
  { id: "market", label: "广场装的", keeps: ({ from_market }) => from_market },
  // Those run on the friends' machines and stand in a section of their own.
  { id: "friend", label: "好友分享的", keeps: () => false },
];

export function appsIsFailed({ last_status, last_error }: AppListItem): boolean {
  return last_status === "failed" || last_status === "actions_failed" || last_error !== "";
}

/** Its data is still arriving from another device. */
export const appsSyncing = ({ sync_state }: AppListItem): boolean => sync_state !== "ready";

function appsMatchSearch(item: AppListItem, query: string): boolean {
  const { name, display_name, description } = item;
  const texts = [name, display_name, description, ...appsTagsOf(name)].filter(Boolean);
  return texts.join(" ").toLowerCase().includes(query.trim().toLowerCase());
}

function appsPassFilter(item: AppListItem, { status, source, tags }: AppsView): boolean {
  const passes = (filters: readonly Filter[], chosen: string) =>
    filters.find(({ id }) => id === chosen)?.keeps(item) ?? true;
  const own = appsTagsOf(item.name);
  return (
    passes(APPS_STATUS, status) &&
    passes(APPS_SOURCE, source) &&
    (tags.length === 0 || tags.some((tag) => own.includes(tag)))
  );
}

export const appsFiltersActive = ({ status, source, tags }: AppsView, query: string): boolean =>
  query.trim() !== "" || status !== "" || source !== "" || tags.length > 0;

type Runs = Pick<AppListItem, "runs" | "last_run" | "last_status" | "last_error">;
/** By app, the runs that it is filtered and sorted by. */
const runsSeen = new Map<string, Runs>();

/** The owner has come to the list or looks for something else in it: from here on it goes by the runs of now. */
export function appsLookAnew(): void {
  runsSeen.clear();
}

/** What has run since the owner last looked moves no card: the next tap would hit another app. */
function asSeen(item: AppListItem): AppListItem {
  const { runs, last_run, last_status, last_error } = item;
  const seen = runsSeen.get(item.name) ?? { runs, last_run, last_status, last_error };
  runsSeen.set(item.name, seen);
  return { ...item, ...seen };
}

function appsSortApps(list: readonly AppListItem[], sort: string): AppListItem[] {
  const { by } = APPS_SORTS.find(({ id }) => id === sort) ?? APPS_SORTS[0]!;
  const keys = new Map(list.map((item) => [item, by?.(asSeen(item)) ?? 0]));
  // Two that never ran are as far from each other as infinity from itself, which is no number.
  return [...list].sort((a, b) => keys.get(b)! - keys.get(a)! || byTitle(a, b));
}

export interface Arrangement {
  readonly pinned: readonly AppListItem[];
  readonly rest: readonly AppListItem[];
  readonly total: number;
  readonly shown: number;
  readonly hidden: number;
}

export function appsArrange(
  list: readonly AppListItem[],
  view: AppsView = appsView(),
  query = "",
): Arrangement {
  const kept = list.filter((item) => appsMatchSearch(item, query) && appsPassFilter(asSeen(item), view));
  const pinned = kept.filter((item) => item.pinned).sort((a, b) => a.order - b.order || byTitle(a, b));
  const rest = appsSortApps(
    kept.filter((item) => !item.pinned),
    view.sort,
  );
  return { pinned, rest, total: list.length, shown: kept.length, hidden: list.length - kept.length };
}
