// What the pages of both layouts, and whoever else brings the list up to date, know of the installed apps.

import { byName } from "../core/by-name";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import {
  type AppListItem,
  type AppsUiState,
  type AppUsage,
  OVERVIEW,
  type OverviewData,
  type RecommendedApp,
} from "./records";

export const apps = {
  /** As last read. Pins, their order and pauses are changed on the items in place. */
  _appsList: [] as AppListItem[],
  /** Nothing until the first load. */
  _appsUI: undefined as AppsUiState | undefined,
  /** What they have used lately; nothing while that isn't known. */
  _appsUsage: undefined as Readonly<Record<string, AppUsage>> | undefined,
  /** What the owner looks for. It stays while the panel is open. */
  _appsSearch: "",
  /** What the daemon offers besides. */
  _appsRec: [] as RecommendedApp[],
};

export const readOverview = async (): Promise<OverviewData> => fit(OVERVIEW, await api("/api/overview"));

/** What apps are called whose own page was read; the list may not have been by then. */
const titles = new Map<string, string>();
export function learnTitle(name: string, title: string): void {
  titles.set(name, title);
}

/** What people call an app, as far as that is known. */
export const titleKnownOf = (name: string): string =>
  apps._appsList.find((item) => item.name === name)?.display_name || titles.get(name) || name;

/** Draws the list anew, in whichever layout it is on screen. */
export function appsRepaintAll(): void {
  byName.appsRepaint?.();
}
