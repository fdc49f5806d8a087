// The faces of the sources, on their cards and beside what was read from them.

import { type IconName, icon } from "../../core/drawing/icons";
import { html, type Markup, type Part } from "../../core/markup";
import { t } from "../../core/words/labels";
import type { WizardCard } from "./records";

interface Kind {
  /** A class of the style sheet. */
  readonly tile: string;
  readonly sign?: IconName;
  /** What a card says that is connected and has nothing to read. */
  readonly empty?: string;
}

const KINDS: Readonly<Record<string, Kind>> = {
  "android-calendar": { tile: "rust", sign: "calendar", empty: "这台手机上还没有日历安排" },
  "android-contacts": { tile: "teal", sign: "group", empty: "通讯录里没读到人" },
  "android-sms": { tile: "green", sign: "talk", empty: "最近没有短信" },
  "android-files": { tile: "gold", sign: "folder", empty: "最近没有新文件" },
  "android-calls": { tile: "plum", sign: "call", empty: "最近没有通话" },
  "android-photos": { tile: "violet", sign: "image", empty: "最近没拍照片" },
  "android-location": { tile: "blue", sign: "location" },
  "pc-files": { tile: "gold", sign: "folder", empty: "最近没有新文件" },
  wechat: { tile: "wechat", empty: "还没读到聊天记录" },
};
const ACCOUNT_TILES = ["gold", "violet", "rust", "blue"] as const;

const kindOf = (id: string): Kind | undefined => (Object.hasOwn(KINDS, id) ? KINDS[id] : undefined);

export const emptyText = (id: string): string => kindOf(id)?.empty ?? "已连接，暂时没读到东西";

const tile = (look: string, face: Part): Markup =>
  html`<span class="tile ${look}" aria-hidden="true" data-no-i18n>${face}</span>`;

const picture = (address: string): Markup => html`<img src="${address}" alt="">`;

export const phoneTile = ({ id }: WizardCard): Markup =>
  tile(kindOf(id)?.tile ?? "gold", icon(kindOf(id)?.sign ?? "link"));

export const localTile = (card: WizardCard): Markup =>
  card.icon ? tile("plain", picture(card.icon)) : phoneTile(card);

export const accountTile = ({ name, icon: address }: WizardCard, place: number): Markup =>
  address
    ? tile("plain", picture(address))
    : tile(ACCOUNT_TILES[place % ACCOUNT_TILES.length]!, [...t(name)][0] ?? "?");

/** Where something was read: the card's tile and name, else whatever the daemon calls it. */
export function origin(card: WizardCard | undefined, otherwise: string, sign: IconName = "link"): Markup {
  const kind = kindOf(card?.id ?? "");
  const face = tile(kind?.tile ?? ACCOUNT_TILES[0], icon(card ? (kind?.sign ?? "link") : sign));
  return html`<header>${face}<span>${card?.name ?? otherwise}</span></header>`;
}
