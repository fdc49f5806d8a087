// Where organizations are found inside the panel.

import { addressQuery } from "../core/address";
import { renamePage } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { goTo } from "../core/redraw";
import { LONGEST_TARGET, ORGANIZATION_TAB_RE } from "./records";
import { organizations } from "./state";

/** Always the list, also when there is only one to choose. */
export const ORGANIZATION_LIST = "#/organizations?list=1";

export const organizationRoute = (id: string): string =>
  id ? `#/organizations/${encodeURIComponent(id)}` : "#/organizations";

/** Opens an organization, or the list without one. What is open already is verified and drawn anew. */
export function organizationNavigate(id: string): void {
  goTo(id ? organizationRoute(id) : ORGANIZATION_LIST);
}

/** Takes from the address where the organization's page is to open: this once, and not again after a reload. */
export function organizationTakeHashTarget(id: string): void {
  const query = addressQuery();
  const tab = query.get("open_tab") ?? "";
  if (!id || !ORGANIZATION_TAB_RE.test(tab)) return;
  const target = query.get("open_id") ?? "";
  organizations._organizationOpenTarget = {
    org: id,
    tab,
    id: target.length <= LONGEST_TARGET ? target : "",
  };
  renamePage(organizationRoute(id));
}

export const on = expose({ organizationNavigate });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
