// The row on the owner's page that shows or hides organizations in the navigation.

import { mIcon } from "../core/drawing/icons";
import { html, type Markup } from "../core/markup";
import { theTick } from "../core/page-parts/forms";
import { mChip } from "../core/page-parts/phone-frame";
import { listRow } from "../core/page-parts/pieces";
import { on, organizationPreference } from "./early";

/**
 * Used twice below, as the row's visible name and as the switch's `aria-label`, so what is read
 * out stays the same as what is seen.
 */
const NAME = "显示组织节点";

export function organizationPreferencesHTML(phone: boolean): Markup {
  const { checked, disabled, error } = organizationPreference();
  const controls = html`<input type="checkbox" role="switch" class="sw" data-organization-visibility aria-label="${NAME}" ${checked && "checked"} ${disabled && "disabled"} onchange="${on.organizationSetVisible(theTick)}">`;
  // The element for the error is in the row even when there is none, only hidden, so it can be
  // found by its data attribute at any time.
  const soft = html`在导航中显示组织入口。隐藏后保留已加入的组织和工作状态。<span class="err" role="status" data-organization-preferences-error ${!error && "hidden"}>${error}</span>`;
  const face = phone
    ? mChip("organization", "teal")
    : html`<span class="sign">${mIcon("organization")}</span>`;
  return listRow({ name: NAME, face, soft, controls });
}
