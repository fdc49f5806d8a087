// The faces of WeChat contacts and groups: a letter on a colour, under the picture. The daemon has to dig each picture
// out of WeChat's own files, so only those are asked for that show, and nobody's twice.

import { a2aAvatarColor } from "../../chat/people/avatars";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { html, type Markup, replace } from "../../core/markup";
import { query } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import type { Conversation } from "./conversations";
import { AVATARS } from "./records";
import { type ImportPicker, picker } from "./state";

export function wxiAvHTML({
  key,
  name,
  avatar_url,
}: Pick<Conversation, "key" | "name" | "avatar_url">): Markup {
  const letter = [...name.trim()][0] ?? "#";
  const picture =
    avatar_url &&
    html`<img class="ava-img" src="${avatar_url}" alt="" loading="lazy" onerror="${on.wxiAvErr(theElement)}">`;
  return html`<span class="ava" data-wxi-av="${key}" data-no-i18n aria-hidden="true" style="background:${a2aAvatarColor(key)}">${letter}${picture}</span>`;
}

const wxiAvErr = (picture: HTMLElement): void => picture.remove();

/** The most that one question may ask for. */
const WXI_AV_BATCH = 400;

/** Asks for the pictures of those who show. */
export async function wxiAvatarsWant(state: ImportPicker, shown: readonly Conversation[]): Promise<void> {
  const { all, asked } = state;
  const ids = shown
    .filter(({ key, avatar_url }) => !avatar_url && !asked.has(key))
    .slice(0, WXI_AV_BATCH)
    .map(({ key }) => key);
  if (ids.length === 0) return;
  for (const key of ids) asked.add(key);
  const reply = await query("/api/connectors/wechat/avatars", { ids }).catch(() => null);
  if (!reply || picker._wxi !== state) return;
  const found = new Set<string>();
  for (const [key, address] of Object.entries(fit(AVATARS, reply).avatars)) {
    const one = all!.byKey.get(key);
    if (!one || !address) continue;
    one.avatar_url = address;
    found.add(key);
  }
  for (const tile of document.querySelectorAll<HTMLElement>("#wxi-mask [data-wxi-av]")) {
    const key = tile.dataset.wxiAv!;
    if (found.has(key)) replace(tile, wxiAvHTML(all!.byKey.get(key)!));
  }
  wxiAvatarsWant(state, shown);
}

const on = expose({ wxiAvErr });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
