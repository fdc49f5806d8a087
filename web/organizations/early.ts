// What the panel knows of organizations from the start: whether its navigation offers them, which the owner chooses on their
// own page, and how the desktop shell opens a place in one. Hidden or not, their addresses and the agent's work go on.

import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { t } from "../core/labels";
import { anything, fit } from "../core/shape";
import "./frame/shell-open";

/** As last read or saved; without an answer, as under an older daemon, they stay hidden. */
let _organizationVisible = false;
let _organizationPreferencesError = "";
let underWay: Promise<void> | undefined;
/** What is being saved. */
let wish: boolean | undefined;

export const organizationVisible = (): boolean => _organizationVisible;

/** How its switch stands, and what is wrong. */
export const organizationPreference = () => ({
  checked: wish ?? _organizationVisible,
  disabled: underWay !== undefined,
  error: _organizationPreferencesError,
});

/** Reads the choice; while a read or a change is under way, that one is waited for. */
export function organizationLoadPreferences(): Promise<void> {
  underWay ??= settle("读取设置失败：{message}", api("/api/config/ui"));
  organizationPaintPreferences();
  return underWay;
}

/** Saves the choice. A switch that is pressed while the last answer is still out goes back to what holds. */
export function organizationSetVisible(visible: boolean): Promise<void> {
  if (!underWay) {
    _organizationPreferencesError = "";
    wish = visible;
    underWay = settle(
      "保存设置失败：{message}",
      api("/api/config/ui", "POST", { show_organizations: visible }),
    );
  }
  organizationPaintPreferences();
  return underWay;
}

async function settle(failed: string, answer: Promise<unknown>): Promise<void> {
  try {
    const { show_organizations } = fit({ show_organizations: anything() }, await answer);
    if (typeof show_organizations !== "boolean") throw new Error(t("配置响应无效"));
    _organizationVisible = show_organizations;
    _organizationPreferencesError = "";
  } catch (failure) {
    _organizationPreferencesError = t(failed, { message: messageOf(failure) });
    const isSeen = document.querySelector("[data-organization-preferences-error]") !== null;
    if (wish !== undefined && !isSeen) toast(_organizationPreferencesError, "error");
  }
  underWay = wish = undefined;
  organizationPaintPreferences();
}

/** Brings the navigation and every switch on the page in line with what is known. */
function organizationPaintPreferences(): void {
  const { error, ...state } = organizationPreference();
  const all = (selector: string) => document.querySelectorAll<HTMLElement>(selector);
  for (const link of all('header [data-route="organizations"]'))
    link.classList.toggle("hidden", !_organizationVisible);
  for (const toggle of all("[data-organization-visibility]")) Object.assign(toggle, state);
  for (const line of all("[data-organization-preferences-error]"))
    Object.assign(line, { textContent: error, hidden: error === "" });
}

export const on = expose({ organizationLoadPreferences, organizationSetVisible });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
