// People in a list that the owner searches and that comes a page at a time, for groups of a thousand members and more. Near
// the end of it the next pages come by themselves, but only two: then the owner asks for more.

import { latest } from "../../core/asking";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { errCard, messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { groupNamesMerge } from "../names";
import { pathOf } from "../records";
import { GROUP_MEMBERS, type GroupMember, type GroupMembersPage } from "./records";

interface PagerOptions {
  /** Begins the ids of its elements: `-q` is the search field, `-list` and `-more` are filled here. */
  readonly id: string;
  /** Begins the query. */
  readonly scope: string;
  readonly limit: number;
  readonly row: (person: GroupMember) => Markup;
  readonly none: (word: string) => string;
  readonly failed: string;
  readonly more: (rest: number) => Markup;
  readonly taken?: (page: GroupMembersPage, word: string) => void;
}

interface Pager {
  /** Reads the first page. What the owner searches for stays. */
  open(gid: string): Promise<void>;
  search(): void;
  more(): Promise<void>;
}

const TYPING_MS = 220;
const MOST_BY_THEMSELVES = 2;
/** How much of the button is in sight. */
const IN_SIGHT = 0.15;

export function pager({ id, scope, limit, row, none, failed, more, taken }: PagerOptions): Pager {
  let gid = "";
  let word = "";
  let offset = 0;
  let byThemselves = 0;
  let isLoading = false;
  let wait: ReturnType<typeof setTimeout> | undefined;
  const people = new Map<string, GroupMember>();
  const ask = latest();
  const part = (name: string) => document.getElementById(`${id}-${name}`);
  const nearEnd = new IntersectionObserver(
    (seen) => seen.some(({ isIntersecting }) => isIntersecting) && next(),
    { threshold: IN_SIGHT },
  );

  async function read(isFirst: boolean): Promise<void> {
    if (isLoading && !isFirst) return;
    const isLatest = ask();
    isLoading = true;
    const from = isFirst ? 0 : offset;
    const query = `${scope}q=${encodeURIComponent(word)}&offset=${from}&limit=${limit}`;
    try {
      const page = fit(GROUP_MEMBERS, await api(`${pathOf(gid)}/members?${query}`));
      if (isLatest()) take(page, from);
    } catch (failure) {
      const list = part("list");
      const why = t(failed, { message: messageOf(failure) });
      const unread = (_: unknown, again: Markup) => errCard(failure, again, html`<p>${why}</p>`);
      if (isLatest() && isFirst && list) showFailure(list, failure, () => read(true), unread);
      // What comes by itself comes again when it is asked for.
      else if (isLatest() && byThemselves === 0) toast(why, "error");
    }
    if (isLatest()) isLoading = false;
  }

  function take(page: GroupMembersPage, from: number): void {
    if (from === 0) people.clear();
    for (const person of page.members) people.set(person.fp, person);
    offset = from + page.members.length;
    groupNamesMerge(gid, Object.fromEntries(page.members.map(({ fp, name }) => [fp, name])));
    const list = part("list");
    const end = part("more");
    if (!list || !end) return;
    const rows = [...people.values()].map((person) => ({ key: person.fp, markup: row(person) }));
    drawRows(list, rows.length > 0 ? rows : [{ key: "", markup: html`<p>${none(word)}</p>` }], keepFocus);
    taken?.(page, word);
    const rest = page.matched - offset;
    draw(end, rest > 0 ? more(rest) : nothing);
    nearEnd.disconnect();
    if (end.firstElementChild) nearEnd.observe(end.firstElementChild);
  }

  function next(): void {
    if (byThemselves >= MOST_BY_THEMSELVES) return;
    byThemselves++;
    read(false);
  }

  const typed = () => (part("q") as HTMLInputElement).value.trim();

  return {
    open(group) {
      clearTimeout(wait);
      gid = group;
      word = typed();
      byThemselves = 0;
      return read(true);
    },
    search() {
      clearTimeout(wait);
      word = typed();
      byThemselves = 0;
      wait = setTimeout(read, TYPING_MS, true);
    },
    more() {
      byThemselves = 0;
      return read(false);
    },
  };
}
