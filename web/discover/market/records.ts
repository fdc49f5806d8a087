// What the market says of an app, and what comes of installing it. Strangers write the listings, so any field may be
// missing or odd.

import { INSTALL_REPLY } from "../../apps/records";
import { anything, fit, type Shaped } from "../../core/shape";
import { t } from "../../core/words/labels";

const NEEDS = { collectors: [""], skills: [""] };
export type Needs = Shaped<typeof NEEDS>;

/** The list sends a part of it, the listing itself everything. */
export const MARKET_ENTRY = {
  id: "",
  /** What the app goes by once it is installed. */
  name: "",
  display_name: "",
  author_name: "",
  author: "",
  by: "",
  installs: anything(),
  install_count: anything(),
  emoji: "",
  icon: "",
  description: "",
  tags: [""],
  has_cover: false,
  /** Where the cover lies when the market doesn't keep it itself. */
  cover_url: "",
  cover_svg: "",
  /** Markup or an address, from older listings. */
  cover: "",
  shot: "",
  version: anything<string | number | undefined>(),
  created_at: "",
  deps: { ...NEEDS, platforms: [""] },
  platforms: [""],
  /** Which of its needs this machine lacks. */
  local_missing: NEEDS,
  data_schema: anything(),
  installed: false,
  installed_version: "",
  updatable: false,
  /** The owner has published it; it may still be missing on this machine. */
  own: false,
  local_has: false,
  /** Files of the installed app that were changed here. */
  local_modified: [""],
  unsupported_os: false,
  unsupported_note: "",
};
export type MarketEntry = Shaped<typeof MARKET_ENTRY>;

/** Refusals and questions come as answers too; an `ok` of false with nothing else is a plain failure. */
export const MARKET_INSTALL = {
  ...INSTALL_REPLY,
  /** What an update would overwrite. */
  upgrade: { name: "", from_version: "", to_version: "", local_modified: [""] },
  missing: NEEDS,
  receipt: {
    ...INSTALL_REPLY.receipt,
    /** "upgraded", "reinstalled" for the same version again, anything else for a new app. */
    action: "",
    from_version: "",
    to_version: "",
    backed_up: [""],
    kept: [""],
  },
};
export type MarketInstall = Shaped<typeof MARKET_INSTALL>;

/** Older daemons call the list `apps`. */
export function entriesOf(reply: unknown): MarketEntry[] {
  const { entries, apps } = (reply ?? {}) as { entries?: unknown; apps?: unknown };
  return fit([MARKET_ENTRY], entries ?? apps);
}

export const nameOf = ({ display_name, name }: MarketEntry): string => display_name || name || t("应用");
export const authorOf = ({ author_name, author, by }: MarketEntry): string => author_name || author || by;
export const emojiOf = ({ emoji, icon }: MarketEntry): string => emoji || icon || "📦";
export const installsOf = ({ installs, install_count }: MarketEntry): number =>
  Number(installs ?? install_count) || 0;

interface Table {
  readonly name?: string;
  readonly entity?: string;
}

/** The names of the tables that an app brings; listings describe them in several ways. */
export function tablesOf(schema: unknown): string[] {
  if (typeof schema !== "object" || schema === null) return [];
  if (Array.isArray(schema)) return namesIn(schema);
  const { entities, tables, ...others } = schema as Record<string, unknown>;
  if (Array.isArray(entities)) return namesIn(entities);
  if (typeof entities === "object" && entities !== null) return Object.keys(entities);
  return Array.isArray(tables) ? namesIn(tables) : Object.keys(others);
}

const namesIn = (tables: readonly (string | Table | null)[]): string[] =>
  tables
    .map((table) => (typeof table === "string" ? table : table?.name || table?.entity))
    .filter((name) => typeof name === "string" && name !== "") as string[];
