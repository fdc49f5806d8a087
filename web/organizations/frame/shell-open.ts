// The desktop shell brings the owner from an organization's office window to a place in the main window. It may ask before
// anything of the organizations is loaded.

import { type Exposed, expose } from "../../core/by-name";
import { organizationPopoutID } from "../../core/layout";
import { isRecord } from "../../core/shape";
import { organizationNavigate } from "../addresses";
import { LONGEST_TARGET, ORGANIZATION_ID_RE, ORGANIZATION_TAB_RE } from "../records";
import { organizationIsActive, organizations } from "../state";

const matches = (value: unknown, rule: RegExp): value is string =>
  typeof value === "string" && rule.test(value);

/** `{ org, tab, id }`; whether the panel has taken it on. */
function organizationShellOpen(place?: unknown): boolean {
  if (organizationPopoutID() || !isRecord(place)) return false;
  const { org, tab } = place;
  if (!matches(org, ORGANIZATION_ID_RE) || !matches(tab, ORGANIZATION_TAB_RE)) return false;
  const id = typeof place.id === "string" && place.id.length <= LONGEST_TARGET ? place.id : "";

  const view = organizations._organizationView;
  if (view?.id === org && view.frame && view.bridgeSeen && organizationIsActive(view)) {
    // The page is open and talks: it goes there by itself and keeps what is being edited.
    const { channel } = view;
    const head = { type: "quazel-org:navigate", version: 1, organization_id: org, channel };
    view.frame.contentWindow?.postMessage({ ...head, target: { tab, id } }, "*");
    return true;
  }
  organizations._organizationOpenTarget = { org, tab, id };
  organizationNavigate(org);
  return true;
}

const on = expose({ organizationShellOpen });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
