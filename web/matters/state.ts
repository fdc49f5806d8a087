// What the matters pages know: the list, the matter that is open, what the owner is about to do with one, and which of them
// are unfolded. Whoever changes it calls `redrawMatters`.

import { api } from "../core/requests/daemon";
import { dict, fit } from "../core/shape";
import { stored } from "../core/stored";
import {
  type Ask,
  MATTER,
  MATTER_FILES,
  MATTER_LIST,
  type Matter,
  type MatterFiles,
  type MatterList,
  type MatterRow,
} from "./records";

/** What belongs to a matter and comes by itself. Before the answer neither field is there. */
export interface Beside<T> {
  readonly value?: T;
  readonly failure?: unknown;
}

export const matters = {
  list: null as MatterList | null,
  /** The matter on screen, with its files and its open questions. */
  cur: null as Matter | null,
  files: {} as Beside<MatterFiles>,
  asks: {} as Beside<readonly Ask[]>,
  /** The questions on screen, in the order of their cards. */
  askPlaces: [] as readonly string[],
  /** The owner has asked for all the changes that have reached it. */
  allChanges: false,
  /** On the phone, "history" or "files". */
  tab: "history",
  /** On the desktop, the id of the chosen row. */
  sel: "",
  doneOpen: false,
  /** Only matters from here; "" for all. */
  origin: "",
  /** A matter to be scrolled to with the next drawing. */
  focus: "",
};

export const pathOf = (id: string): string => `/api/matters/${encodeURIComponent(id)}`;
export const addressOf = (id: string): string => `#/matters/${encodeURIComponent(id)}`;

export const matterListGet = async (): Promise<MatterList> =>
  fit(MATTER_LIST, await api("/api/matters/list"));
export const matterGet = async (id: string, query = ""): Promise<Matter> =>
  fit(MATTER, await api(pathOf(id) + query));
/** How often a text stands in the history of a matter, from which nothing goes. */
export const countIn = (m: Matter | undefined, text: string): number =>
  m ? JSON.stringify(m.timeline).split(JSON.stringify(text).slice(1, -1)).length - 1 : 0;
export const matterFilesGet = async (id: string): Promise<MatterFiles> =>
  fit(MATTER_FILES, await api(`${pathOf(id)}/files`));

export const GROUPS = [
  ["you", "等你"],
  ["doing", "正在办"],
  ["done", "办完"],
] as const;

/** Every matter that isn't a part of another one. */
export const topsOf = (list: MatterList): MatterRow[] => [...list.you, ...list.doing, ...list.done];

export const topOf = (id: string): MatterRow | undefined =>
  matters.list ? topsOf(matters.list).find((row) => row.id === id) : undefined;

export const isCandidate = ({ candidate, status }: Pick<MatterRow, "candidate" | "status">): boolean =>
  candidate || status === "candidate";

/** A suggestion that its owner hasn't decided on. */
export const isUndecided = (m: Pick<MatterRow, "candidate" | "status" | "group">): boolean =>
  isCandidate(m) && m.group !== "done";

const REMEMBERED = 300;
const folds = stored("qz-matters-open", dict(false));
let chosen: Record<string, boolean> | undefined;

/** Open are those with a part that waits for the owner or is on screen, unless the owner has chosen. */
export function isOpen({ id, kids = [], kid_you = 0 }: MatterRow): boolean {
  if (kids.length === 0) return false;
  chosen ??= folds.get();
  return Object.hasOwn(chosen, id) ? chosen[id]! : kid_you > 0 || kids.some((kid) => kid.id === matters.sel);
}

/** The latest choice stands last, and the oldest are forgotten. */
export function setOpen(id: string, open: boolean): void {
  const others = Object.entries(chosen ?? folds.get()).filter(([other]) => other !== id);
  chosen = Object.fromEntries([...others, [id, open] as const].slice(-REMEMBERED));
  folds.set(chosen);
}

/** What the page on screen does for whoever asks. Each page puts its own here when it opens. */
export const mattersPage = {
  draw: (): void => {},
  /** Reads everything again and draws it. */
  reload: async (): Promise<void> => {},
  /** A row of the list was chosen. */
  choose: (_id: string): void => {},
};
export const redrawMatters = (): void => mattersPage.draw();
/** Of the page that is on screen by then: whoever waits for an answer may have opened another matter. */
export const rereadMatters = (): Promise<void> => mattersPage.reload();
