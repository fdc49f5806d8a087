// Which of the owner's agents are on duty in a group, and who may command each of them there. Every change is saved at once,
// for the seat that it was made at.

import type { NamedAgent } from "../../chat/records";
import { byName, callUp, type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { draw, element, html, type Markup, nothing } from "../../core/markup";
import { iconBtn } from "../../core/page-parts/buttons";
import { settingRow } from "../../core/page-parts/forms";
import { api } from "../../core/requests/daemon";
import { type Fields, isTouched, standingIn } from "../../core/requests/saving";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { groupMemberName, groupShortFp } from "../names";
import { type GroupView, pathOf } from "../records";
import { readGroup, settings } from "./changes";
import { GROUP_MEMBERS, type GroupLocal } from "./records";
import { block } from "./words";

/**
 * The ids are what `groupAgentModeOf` returns and what `seatFields` tests for.
 */
const COMMANDERS = [
  { id: "owner", label: "仅我自己" },
  { id: "any", label: "任何群成员" },
  { id: "custom", label: "指定成员" },
];
const ANYBODY = "*";

/** Who may command an agent; null while it is off duty. */
type Seat = string[] | null;
/** By the name of an agent with an "@": how it stands here, and what was touched of that on top of what holds by then. */
type Seats = { [name: `@${string}`]: { readonly seat: Seat; readonly onTopOf: (now: Seat) => Seat } };

/**
 * The stored list holds the mode as well: [] is "owner", ["*"] is "any", and any other list is
 * "custom". A "*" wins even with fingerprints beside it.
 */
function groupAgentModeOf(list: readonly string[]): string {
  if (list.includes(ANYBODY)) return "any";
  return list.length > 0 ? "custom" : "owner";
}

/**
 * Counts by position. `seatHTML` numbers the agents and `seatFields` the rows on the page, so the
 * rows have to stay in the order in which they were drawn.
 */
const seatId = (i: number): string => `grp-ag-${i}`;

/** A field for each person who is on the list or was; the chips show those who are. */
const peopleIn = (row: Element) => [...row.querySelectorAll<HTMLInputElement>("input[hidden]")];
/**
 * The box is hidden because the chip stands for it. `checked` is written just for people who are
 * stored; somebody picked later is ticked by script.
 */
const personHTML = (seat: string, fp: string, isStored = false): Markup =>
  html`<input type="checkbox" hidden id="grp-ag-${seat}-${fp}" value="${fp}" ${isStored && "checked"}>`;

/**
 * Wraps one field as a set of its own, to ask about it apart from the rest of the seat.
 */
const wasTouched = (id: string): boolean => isTouched({ it: ({ text }) => text(id) });

/** None while the owner's agents aren't on the page. */
export function seatFields(): Fields<Seats> {
  // Row and number are fixed here, but the people in a row are looked up when its function runs,
  // so those picked since then are included.
  const rows = [...document.querySelectorAll<HTMLElement>("#grp-seats .grp-agrow")];
  return Object.fromEntries(
    rows.map((row, i): [string, Fields<Seats>["@"]] => [
      `@${row.dataset.seat}`,
      ({ text, ticked }) => {
        const id = seatId(i);
        const [isOn, who] = [ticked(id), text(`${id}-who`)];
        const people = peopleIn(row);
        const chosen = people.filter((person) => ticked(person.id)).map(({ value }) => value);
        // Holds those added and those removed, as both differ from what was drawn.
        const touched = people.filter((person) => wasTouched(person.id)).map(({ value }) => value);
        // "Custom" with nobody chosen gives the same empty list as "owner".
        const list = who === "any" ? [ANYBODY] : who === "custom" ? chosen : [];
        const [isOnTouched, isWhoTouched] = [wasTouched(id), wasTouched(`${id}-who`)];
        // Puts what was touched on the state that holds when it is saved, so that a change made
        // elsewhere in between isn't undone.
        const onTopOf = (now: Seat) => {
          // A touched switch decides by itself; an untouched one follows the newest state, even if
          // the agent went off duty meanwhile.
          if (isOnTouched ? !isOn : !now) return null;
          // There is nothing to merge with when the agent was off duty, and a newly chosen mode
          // replaces the whole list.
          if (!now || isWhoTouched) return list;
          // Say the page was drawn with a and b, the owner swaps b for c, and d was added
          // elsewhere. `now` is a, b, d and the result a, d, c: untouched people come from the
          // newest list, touched ones from the form.
          return [
            ...now.filter((fp) => !touched.includes(fp)),
            ...chosen.filter((fp) => touched.includes(fp)),
          ];
        };
        return { seat: isOn ? list : null, onTopOf };
      },
    ]),
  );
}

/** All seats are stored at once. */
export async function withSeats(gid: string, changes: Partial<Seats>): Promise<Partial<GroupLocal>> {
  // Gives the complete lists to store, with the changed seats worked into the newest state; seats
  // that aren't among the changes pass through as they were read.
  const changed = Object.entries(changes);
  // Without changes nothing is read, and the empty answer leaves both lists out.
  if (changed.length === 0) return {};
  const { agents, commanders } = (await readGroup(gid)).local;
  const seats = new Map(agents.map((name) => [name, commanders[name] ?? []]));
  for (const [key, change] of changed) {
    // Takes off the "@" to get back to the name that the daemon knows.
    const name = key.slice(1);
    // Null stands for off duty, while an empty list is an agent on duty that obeys the owner
    // alone. The two must not be mixed up.
    const seat = change!.onTopOf(seats.get(name) ?? null);
    if (seat) seats.set(name, seat);
    else seats.delete(name);
  }
  // An agent taken off duty disappears from both parts, its commanders included.
  return { agents: [...seats.keys()], commanders: Object.fromEntries(seats) };
}

/** Drawn anew (`again`) only when the daemon says something new, and never over a choice that isn't saved yet. */
export function seatsDrawn(view: GroupView, agents: readonly NamedAgent[], again = false): void {
  const section = document.getElementById("grp-seats");
  if (!section) return;
  const { local } = view;
  // Brought into the same shape as `standing`, so that the two can be compared as text.
  const stored = agents.map(({ name }) => [
    `@${name}`,
    local.agents.includes(name) ? (local.commanders[name] ?? []) : null,
  ]);
  const fields = seatFields();
  const standing = Object.entries(standingIn(fields)).map(([name, { seat }]) => [name, seat]);
  // The order counts in this comparison. The "@" helps here: a bare name like "7" would be listed
  // first as a key of an object, ahead of its row.
  const isSame = JSON.stringify(standing) === JSON.stringify(stored);
  // Without `again`, a section that already shows this state or holds a touched field is left
  // alone, which keeps focus and half-typed searches. With `again` neither check applies.
  if (!again && (isSame || isTouched(fields))) return;
  const seats = agents.map(({ name }, i) => seatHTML(view, name, i));
  const soft = "上岗即公告全群，@名字 唤醒；谁能唤醒在这里按群设";
  draw(section, seats.length > 0 ? block("gear", "本群座席", html`${seats}`, soft) : nothing);
}

function seatHTML(view: GroupView, name: string, i: number): Markup {
  const { gid, local } = view;
  const list = local.commanders[name] ?? [];
  // Called by its name, since the saving function is defined elsewhere; the switch and the choice
  // both use it.
  const change = callUp("groupSaveLocal", gid);
  const id = seatId(i);
  const who = { id: `${id}-who`, value: groupAgentModeOf(list), choices: COMMANDERS, change };
  // The "*" isn't a person and must get neither a box nor a chip.
  const chosen = list.filter((one) => one !== ANYBODY);
  const search = on.groupAgPickSearch(theElement, gid);
  return html`<div class="grp-agrow" data-seat="${name}">${settingRow(html`<span data-no-i18n>${name}</span>`, { id, checked: local.agents.includes(name), change })}
    ${settingRow("谁能指挥它", who)}
    <div class="grp-agpick">${chosen.map((fp) => personHTML(name, fp, true))}<div class="grp-chips">${chosen.map((fp) => groupAgChipHTML(gid, fp, groupMemberName(view, fp)))}</div><p>还没指定谁——先搜人加进来（空名单等于「仅我自己」）</p>
      <input class="inp" type="search" placeholder="搜群成员加进白名单" aria-label="搜群成员加进白名单" autocomplete="off" oninput="${search}" onfocus="${search}"><div class="grp-sugg"></div></div></div>`;
}

/**
 * `data-fp` ties the chip to the hidden box with the same value, which `groupAgChipDel` looks for.
 */
const groupAgChipHTML = (gid: string, fp: string, name: string): Markup =>
  html`<span class="grp-chip" data-fp="${fp}"><span data-no-i18n>${name}</span>${iconBtn("x", "移出白名单", on.groupAgChipDel(theElement, gid))}</span>`;

const TYPING_MS = 220;

/**
 * The timer's number is kept on the input itself, so each row waits on its own. At first it is
 * missing and becomes NaN, which `clearTimeout` ignores.
 */
function groupAgPickSearch(input: HTMLInputElement, gid: string): void {
  clearTimeout(Number(input.dataset.wait));
  input.dataset.wait = String(setTimeout(suggest, TYPING_MS, input, gid));
}

async function suggest(input: HTMLInputElement, gid: string): Promise<void> {
  // May be empty, as focus alone starts a search; the daemon is then asked for up to 8 members
  // without a word to match.
  const word = input.value.trim();
  const row = input.closest(".grp-agrow")!;
  const list = row.querySelector(".grp-sugg")!;
  const query = `limit=8&q=${encodeURIComponent(word)}`;
  let found: Markup;
  try {
    const { members } = fit(GROUP_MEMBERS, await api(`${pathOf(gid)}/members?${query}`));
    // Read after the answer has come, so that somebody picked during the wait isn't offered again.
    const chosen = peopleIn(row).filter(({ checked }) => checked);
    const taken = new Set([settings.view!.my_fp, ...chosen.map(({ value }) => value)]);
    // Sifted after the limit: of 8 people found, 3 already chosen leave 5 suggestions.
    const free = members.filter(({ fp }) => !taken.has(fp));
    const one = ({ fp, name }: (typeof free)[number]) =>
      html`<button type="button" onclick="${on.groupAgPick(theElement, gid, fp, name || groupShortFp(fp))}">${icon("user")}<span class="cut" data-no-i18n>${name || groupShortFp(fp)}</span><code>${groupShortFp(fp)}…</code></button>`;
    const none = word ? t("没搜到「{word}」", { word }) : "没搜到别的成员";
    found = free.length > 0 ? html`${free.map(one)}` : html`<p>${none}</p>`;
  } catch (failure) {
    found = html`<p>${t("搜不动：{message}", { message: messageOf(failure) })}</p>`;
  }
  // An answer that comes late is dropped: the one for "li" no longer fits once "lin" stands in the
  // field.
  if (input.value.trim() === word) draw(list, found);
}

/**
 * A box left from an earlier removal is used again, so one person doesn't end up with two boxes of
 * the same id.
 */
function groupAgPick(suggestion: HTMLElement, gid: string, fp: string, name: string): void {
  const row = suggestion.closest<HTMLElement>(".grp-agrow")!;
  const person =
    peopleIn(row).find(({ value }) => value === fp) ??
    element<HTMLInputElement>(personHTML(row.dataset.seat!, fp));
  // Already on the list: a second chip would outlive the removal of the first.
  if (person.checked) return;
  row.querySelector(".grp-agpick")!.append(person);
  person.checked = true;
  row.querySelector(".grp-chips")!.append(element(groupAgChipHTML(gid, fp, name)));
  const input = row.querySelector<HTMLInputElement>("[type=search]")!;
  // Emptying the field also makes `suggest` discard an answer still under way for the word that
  // was there.
  input.value = "";
  draw(row.querySelector(".grp-sugg")!, nothing);
  // Last, because saving reads the boxes as they stand on the page.
  byName.groupSaveLocal?.(gid);
}

function groupAgChipDel(button: HTMLElement, gid: string): void {
  const row = button.closest(".grp-agrow")!;
  const chip = button.closest<HTMLElement>(".grp-chip")!;
  // Unticked but kept: the box has to remain for `seatFields` to count this person as touched and
  // leave them out of the newest list.
  peopleIn(row).find(({ value }) => value === chip.dataset.fp)!.checked = false;
  chip.remove();
  // Where whoever does this by the keyboard goes on.
  (row.querySelector<HTMLElement>(".grp-chip button") ?? row.querySelector("select"))?.focus();
  byName.groupSaveLocal?.(gid);
}

const on = expose({ groupAgPickSearch, groupAgPick, groupAgChipDel });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
