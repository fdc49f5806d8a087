// What the pages of both layouts, and whoever else brings the list up to date, know of the installed apps.

import { byName } from "../core/by-name";
import type { AppListItem, AppsUiState, AppUsage, RecommendedApp } from "./records";

export const apps = {
  /** As last read. Pins, their order and pauses are changed on the items in place. */
  _appsList: [] as AppListItem[],
  /** Nothing until the first load. */
  _appsUI: undefined as AppsUiState | undefined,
  _appsUsage: {} as Readonly<Record<string, AppUsage>>,
  /** What the owner looks for. It stays while the panel is open. */
  _appsSearch: "",
  /** What the daemon offers besides. */
  _appsRec: [] as RecommendedApp[],
};

/** What people call an app, as far as the list is known. */
export const titleKnownOf = (name: string): string =>
  apps._appsList.find((item) => item.name === name)?.display_name || name;

/** Draws the list anew, in whichever layout it is on screen. */
export function appsRepaintAll(): void {
  byName.appsRepaint?.();
}
