// What the panel knows of organizations from the start: whether its navigation offers them, which the owner chooses on their
// own page, and how the desktop shell opens a place in one. Hidden or not, their addresses and the agent's work go on.

import { lastWish } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/requests/daemon";
import { deed, holds } from "../core/requests/deed";
import { anything, fit } from "../core/shape";
import { messageOf } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import "./frame/shell-open";

/** As last read or saved; without an answer, as under an older daemon, they stay hidden. */
let _organizationVisible = false;
let _organizationPreferencesError = "";
let reading: Promise<void> | undefined;
/** What is being saved. */
let wish: boolean | undefined;

export const organizationVisible = (): boolean => _organizationVisible;

/** How its switch stands, and what is wrong. */
export const organizationPreference = () => ({
  checked: wish ?? _organizationVisible,
  disabled: reading !== undefined,
  error: _organizationPreferencesError,
});

const ADDRESS = "/api/config/ui";

function visibleIn(reply: unknown): boolean {
  const { show_organizations } = fit({ show_organizations: anything() }, reply);
  if (typeof show_organizations !== "boolean") throw new Error(t("配置响应无效"));
  return show_organizations;
}

/** Reads the choice, unless a newer one is being saved. */
export async function organizationLoadPreferences(): Promise<void> {
  if (wish === undefined) reading ??= read();
  organizationPaintPreferences();
  await reading;
}

async function read(): Promise<void> {
  try {
    know(visibleIn(await api(ADDRESS)));
  } catch (failure) {
    _organizationPreferencesError = t("读取设置失败：{message}", { message: messageOf(failure) });
  }
  reading = undefined;
  organizationPaintPreferences();
}

function know(visible: boolean): void {
  _organizationVisible = visible;
  _organizationPreferencesError = "";
}

function organizationSetVisible(visible: boolean): Promise<void> {
  _organizationPreferencesError = "";
  wish = visible;
  organizationPaintPreferences();
  return save(visible);
}

const save = lastWish(async (visible: boolean, isLast) => {
  // In a list: a bare false would say that it wasn't done.
  const saved = await deed(
    "保存设置失败：{message}",
    async (send) => [visibleIn(await send(ADDRESS, "POST", { show_organizations: visible }))],
    {
      at(why) {
        _organizationPreferencesError = why;
        organizationPaintPreferences();
        return document.querySelector("[data-organization-preferences-error]") !== null;
      },
      sets: ADDRESS,
      look: holds(
        async () => [visibleIn(await api(ADDRESS))],
        ([now]) => now === visible,
      ),
    },
  );
  if (saved) know(saved[0]!);
  if (isLast()) wish = undefined;
  organizationPaintPreferences();
});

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
