// The face of a connector or a source: its own picture, else a sign or the first letter of its name, on a colour that
// always belongs to it.

import { type IconName, icon } from "../../core/drawing/icons";
import type { Markup } from "../../core/markup";
import { appIconHTML } from "../../core/page-parts/app-icon";
import { t } from "../../core/words/labels";

const SIGNS: Readonly<Record<string, IconName>> = {
  "android-calendar": "calendar",
  "android-calls": "call",
  "android-contacts": "group",
  "android-sms": "chat",
  "android-files": "folder",
  "android-photos": "image",
  "android-location": "location",
  "android-notifications": "bell",
  "android-usage": "clock",
  "android-adb": "bolt",
};

interface Faced {
  readonly id: string;
  readonly name: string;
  readonly icon?: string;
  readonly action?: string;
}

/** `cls` is the caller's class for size and place. */
export function cxLogo({ id, name, icon: picture = "", action }: Faced, cls = ""): Markup {
  if (/^(https:|data:image\/)/.test(picture)) return appIconHTML({ name: id, logo: picture }, cls, "");
  const sign = signOf(id, action);
  return appIconHTML({ name: id }, cls, sign ? icon(sign) : [...t(name || id)][0]);
}

function signOf(id: string, action?: string): IconName | undefined {
  if (Object.hasOwn(SIGNS, id)) return SIGNS[id];
  if (action === "adb") return "bolt";
  return id === "mail" || id.startsWith("mail-") ? "mail" : undefined;
}
