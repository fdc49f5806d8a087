// Which of the owner's agents are on duty in a group, and who may command each of them there. What stands on the page is
// saved as a whole with every change.

import type { NamedAgent } from "../../chat/records";
import { iconBtn } from "../../core/buttons";
import { byName, callUp, type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { messageOf } from "../../core/feedback";
import { settingRow } from "../../core/forms";
import { icon } from "../../core/icons";
import { t } from "../../core/labels";
import { draw, element, html, type Markup, nothing } from "../../core/markup";
import { fit } from "../../core/shape";
import { groupMemberName, groupShortFp } from "../names";
import type { GroupView } from "../records";
import { pathOf, settings } from "./changes";
import { GROUP_MEMBERS, type GroupLocal } from "./records";
import { block } from "./words";

const COMMANDERS = [
  { id: "owner", label: "仅我自己" },
  { id: "any", label: "任何群成员" },
  { id: "custom", label: "指定成员" },
];
const ANYBODY = "*";

type Seats = Pick<GroupLocal, "agents" | "commanders">;

function groupAgentModeOf(list: readonly string[]): string {
  if (list.includes(ANYBODY)) return "any";
  return list.length > 0 ? "custom" : "owner";
}

/** The same for the same seats, whatever their order and whoever was allowed to command those off duty. */
const stateOf = ({ agents = [], commanders = {} }: Partial<Seats>): string =>
  JSON.stringify(agents.toSorted().map((name) => [name, commanders[name] ?? []]));

const sectionOf = (gid: string): HTMLElement | null => {
  const section = document.getElementById("grp-seats");
  return section?.dataset.gid === gid ? section : null;
};

/** Drawn anew only when the daemon says something new, and never over a choice that isn't saved yet. */
export function seatsDrawn(view: GroupView, agents: readonly NamedAgent[]): void {
  const section = document.getElementById("grp-seats")!;
  const { names, saved } = section.dataset;
  const now = { gid: view.gid, names: agents.map(({ name }) => name).join("\n"), saved: stateOf(view.local) };
  const chosen = groupAgentCollect(view.gid);
  Object.assign(section.dataset, now);
  if (names === now.names && (saved === now.saved || (chosen && stateOf(chosen) !== saved))) return;
  const seats = agents.map(({ name }, i) => seatHTML(view, name, `grp-ag-${i}`));
  const soft = "上岗即公告全群，@名字 唤醒；谁能唤醒在这里按群设";
  draw(section, seats.length > 0 ? block("gear", "本群座席", html`${seats}`, soft) : nothing);
}

/** What was chosen there couldn't be saved; the next drawing shows how things stand. */
export function seatsTakeBack(gid: string): void {
  delete sectionOf(gid)?.dataset.names;
}

export function seatsSaved(gid: string, seats: Partial<Seats>): void {
  const section = sectionOf(gid);
  if (section) section.dataset.saved = stateOf(seats);
}

function seatHTML(view: GroupView, name: string, id: string): Markup {
  const { gid, local } = view;
  const list = local.commanders[name] ?? [];
  const change = callUp("groupSaveLocal", gid);
  const who = { id: `${id}-who`, value: groupAgentModeOf(list), choices: COMMANDERS, change };
  const chosen = list.filter((one) => one !== ANYBODY);
  const search = on.groupAgPickSearch(theElement, gid);
  return html`<div class="grp-agrow" data-seat="${name}">${settingRow(html`<span data-no-i18n>${name}</span>`, { id, checked: local.agents.includes(name), change })}
    ${settingRow("谁能指挥它", who)}
    <div class="grp-agpick"><div class="grp-chips">${chosen.map((fp) => groupAgChipHTML(gid, fp, groupMemberName(view, fp)))}</div><p>还没指定谁——先搜人加进来（空名单等于「仅我自己」）</p>
      <input class="inp" type="search" placeholder="搜群成员加进白名单" aria-label="搜群成员加进白名单" autocomplete="off" oninput="${search}" onfocus="${search}"><div class="grp-sugg"></div></div></div>`;
}

const groupAgChipHTML = (gid: string, fp: string, name: string): Markup =>
  html`<span class="grp-chip" data-fp="${fp}"><span data-no-i18n>${name}</span>${iconBtn("x", "移出白名单", on.groupAgChipDel(theElement, gid))}</span>`;

const chosenIn = (row: Element): string[] =>
  [...row.querySelectorAll<HTMLElement>(".grp-chip")].map(({ dataset }) => dataset.fp!);

const TYPING_MS = 220;

function groupAgPickSearch(input: HTMLInputElement, gid: string): void {
  clearTimeout(Number(input.dataset.wait));
  input.dataset.wait = String(setTimeout(suggest, TYPING_MS, input, gid));
}

async function suggest(input: HTMLInputElement, gid: string): Promise<void> {
  const word = input.value.trim();
  const row = input.closest(".grp-agrow")!;
  const list = row.querySelector(".grp-sugg")!;
  const query = `limit=8&q=${encodeURIComponent(word)}`;
  let found: Markup;
  try {
    const { members } = fit(GROUP_MEMBERS, await api(`${pathOf(gid)}/members?${query}`));
    const taken = new Set([settings.view!.my_fp, ...chosenIn(row)]);
    const free = members.filter(({ fp }) => !taken.has(fp));
    const one = ({ fp, name }: (typeof free)[number]) =>
      html`<button type="button" onclick="${on.groupAgPick(theElement, gid, fp, name || groupShortFp(fp))}">${icon("user")}<span class="cut" data-no-i18n>${name || groupShortFp(fp)}</span><code>${groupShortFp(fp)}…</code></button>`;
    const none = word ? t("没搜到「{word}」", { word }) : "没搜到别的成员";
    found = free.length > 0 ? html`${free.map(one)}` : html`<p>${none}</p>`;
  } catch (failure) {
    found = html`<p>${t("搜不动：{message}", { message: messageOf(failure) })}</p>`;
  }
  if (input.value.trim() === word) draw(list, found);
}

function groupAgPick(suggestion: HTMLElement, gid: string, fp: string, name: string): void {
  const row = suggestion.closest(".grp-agrow")!;
  if (chosenIn(row).includes(fp)) return;
  row.querySelector(".grp-chips")!.append(element(groupAgChipHTML(gid, fp, name)));
  const input = row.querySelector<HTMLInputElement>("[type=search]")!;
  input.value = "";
  draw(row.querySelector(".grp-sugg")!, nothing);
  byName.groupSaveLocal?.(gid);
}

function groupAgChipDel(button: HTMLElement, gid: string): void {
  const row = button.closest(".grp-agrow")!;
  button.closest(".grp-chip")!.remove();
  // Where whoever does this by the keyboard goes on.
  (row.querySelector<HTMLElement>(".grp-chip button") ?? row.querySelector("select"))?.focus();
  byName.groupSaveLocal?.(gid);
}

/** Nothing while the owner's agents aren't on the page, so that saving never takes them off duty. */
export function groupAgentCollect(gid: string): Seats | undefined {
  const rows = [...(sectionOf(gid)?.querySelectorAll<HTMLElement>(".grp-agrow") ?? [])];
  if (rows.length === 0) return undefined;
  const onDuty = rows.filter((row) => row.querySelector<HTMLInputElement>("[role=switch]")!.checked);
  const commandersOf = (row: HTMLElement) => {
    const mode = row.querySelector("select")!.value;
    if (mode === "any") return [ANYBODY];
    return mode === "custom" ? chosenIn(row) : [];
  };
  return {
    agents: onDuty.map(({ dataset }) => dataset.seat!),
    commanders: Object.fromEntries(onDuty.map((row) => [row.dataset.seat!, commandersOf(row)])),
  };
}

const on = expose({ groupAgPickSearch, groupAgPick, groupAgChipDel });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
