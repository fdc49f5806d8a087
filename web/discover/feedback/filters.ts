// Which reports the owner wants to see. The panel chooses among those of one answer; only the keyword and the order are
// the board's own.

import { fmtDay, timeOf } from "../../core/words/format";
import type { FeedbackEntry } from "./records";

export const ALL = "all";
/** A grade to look for: none yet. */
export const UNGRADED = "none";

/** What is chosen, and what the board said last. It lasts as long as the panel is open. */
export const board = {
  /** Nothing until the first answer. */
  entries: undefined as readonly FeedbackEntry[] | undefined,
  mineFP: "",
  offline: false,

  keyword: "",
  sort: "created",
  status: ALL,
  /** Whatever the status, only the owner's own. */
  mineOnly: false,
  type: ALL,
  grade: ALL,
  /** Days as `fmtDay` writes them; empty ones leave that end open. */
  from: "",
  to: "",
  page: 1,
};

const ARCHIVED = ["released", "closed"];
const OPEN = ["open", "ack"];

export const isMine = (entry: FeedbackEntry, mineFP = board.mineFP): boolean =>
  mineFP !== "" && entry.author_fp === mineFP;

/** Whether a report belongs under a chip. "All" are those that aren't over. */
function fbFilterOk(entry: FeedbackEntry, filter: string, mineFP: string, mineOnly: boolean): boolean {
  const { status } = entry;
  if (mineOnly && !isMine(entry, mineFP)) return false;
  if (filter === "archived") return ARCHIVED.includes(status);
  if (filter === "open") return OPEN.includes(status);
  return filter === ALL ? !ARCHIVED.includes(status) : status === filter;
}

const isGraded = ({ grade }: FeedbackEntry, wanted: string): boolean =>
  wanted === ALL || grade === (wanted === UNGRADED ? "" : wanted);

/** Both days count; a report whose time can't be read is never left out. */
function isInTime({ created_at }: FeedbackEntry): boolean {
  const date = timeOf(created_at);
  if (!date) return true;
  const day = fmtDay(date);
  return (!board.from || day >= board.from) && (!board.to || day <= board.to);
}

/** What the chips count among. */
export const candidates = (): FeedbackEntry[] =>
  (board.entries ?? []).filter(
    (entry) =>
      isInTime(entry) &&
      (board.type === ALL || entry.category === board.type) &&
      isGraded(entry, board.grade),
  );

export const countUnder = (among: readonly FeedbackEntry[], filter: string, mineOnly: boolean): number =>
  among.filter((entry) => fbFilterOk(entry, filter, board.mineFP, mineOnly)).length;

/** When it last moved, or was reported, as the order asks. */
export const timeFor = ({ updated_at, created_at }: FeedbackEntry): string =>
  (board.sort === "updated" && updated_at) || created_at;

/** The latest first. */
export function wanted(among: readonly FeedbackEntry[]): FeedbackEntry[] {
  const down = (a: string, b: string) => (a === b ? 0 : a < b ? 1 : -1);
  return among
    .filter((entry) => fbFilterOk(entry, board.status, board.mineFP, board.mineOnly))
    .sort((a, b) => down(timeFor(a), timeFor(b)) || down(a.id, b.id));
}

/** From and to, for so many days up to today. */
export function lastDays(days: number): [from: string, to: string] {
  const first = new Date();
  first.setDate(first.getDate() - days + 1);
  return [fmtDay(first), fmtDay(new Date())];
}

export function isLastDays(days: number): boolean {
  const [from, to] = lastDays(days);
  return board.from === from && board.to === to;
}
