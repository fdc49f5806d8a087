// The picker while it is open: what there is to choose from, what the owner has chosen, and how it is shown. It stands
// apart from the drawing, so that every part of the window can reach it. Closing forgets all but the sorting.

import type { Conversations, Wish } from "./conversations";
import { type Day, type Quick, WXI_SINCE_DEFAULT, wxiQuickDate } from "./dates";

/** From when on a conversation is collected; "" for all of it. `quick` is the option that the date came from. */
export interface Since {
  readonly date: string;
  readonly quick?: Quick;
}

/** The four lists of the window: contacts, groups, what is added, what is removed. */
export type ListName = "f" | "g" | "a" | "r";

export interface ImportPicker extends Wish {
  /** Draws whatever has changed. */
  readonly wxiRender: () => void;
  /** Nothing until the daemon has answered. */
  all?: Conversations;
  /** Why there is no answer. */
  err: string;
  /** Times and counts are there. */
  statsReady: boolean;
  readonly expanded: Set<ListName>;
  /** How many rows of each list are drawn. */
  readonly drawn: Record<ListName, number>;
  /** Whose pictures were asked for. */
  readonly asked: Set<string>;
  /** What is unfolded from the tools; only one thing at a time. */
  menu?: "sort" | "filter";
  tagsub: boolean;
  tagq: string;
  /** What the owner has chosen; all others begin at the default. */
  readonly since: Map<string, Since>;
  /** The open menu of a start date, with the day that is being put together in it. */
  sp?: { readonly key: string; custom?: Day };
}

export const picker: { _wxi?: ImportPicker } = {};

/** One drawing of a long list; the next one comes when its end is near. */
export const WXI_DRAW = 300;
/** What can be seen of it, which is there before all others. */
export const ROWS_AT_ONCE = 25;

export const wxiSinceOf = ({ since }: ImportPicker, key: string): Since =>
  since.get(key) ?? { date: wxiQuickDate(WXI_SINCE_DEFAULT), quick: WXI_SINCE_DEFAULT };

/** Folds whatever is unfolded; whether there was anything. */
export function closeMenus(state: ImportPicker): boolean {
  const open = !!(state.menu || state.sp);
  state.menu = state.sp = undefined;
  state.tagsub = false;
  return open;
}
