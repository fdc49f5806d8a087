// The friends whom the owner takes into a new group. What is chosen shows above the list, so searching never drops anybody.

import type { A2aData } from "../chat/records";
import { type Exposed, expose } from "../core/by-name";
import { soughtIn } from "../core/input/typing";
import { draw, html, type Markup } from "../core/markup";
import { btn, iconBtn } from "../core/page-parts/buttons";
import { theTick } from "../core/page-parts/forms";
import { t } from "../core/words/labels";
import { groupShortFp } from "./names";

type Friend = A2aData["friends"][number];

/**
 * Both the length of the first list and the step by which it grows: 30 rows, then 60, then 90.
 */
const AT_ONCE = 30;
const FINGERPRINT = 10;

/** Only those who have accepted, and still know the owner, can be invited. */
export const groupMutualFriends = (friends: readonly Friend[] = []): Friend[] =>
  friends.filter(({ pending_confirm, not_mutual }) => !pending_confirm && !not_mutual);

/**
 * Set by `groupCreatePickerInit` before anything is drawn; the list and the names on the chips are
 * both looked up here.
 */
let friends: readonly Friend[] = [];
/**
 * A set keeps the order of choosing and takes nobody twice, so the chips stand in the order in
 * which they were ticked.
 */
let chosen = new Set<string>();
/**
 * A new search leaves this alone: after one "load more", the next word also shows up to 60. Only
 * `beginPicking` sets it back.
 */
let shown = AT_ONCE;

/**
 * A copy, so that callers can't change the choice itself.
 */
export const chosenFriends = (): string[] => [...chosen];

/** Nobody is chosen yet, or those whose group couldn't be founded behind the owner's back. */
export function beginPicking(members: readonly string[]): void {
  chosen = new Set(members);
  shown = AT_ONCE;
}

export const groupCreatePickerHTML = (): Markup =>
  html`<div class="grp-picker"><div id="grp-new-chips" class="grp-chips"></div><input class="inp" id="grp-new-q" type="search" placeholder="搜备注或指纹" aria-label="搜备注或指纹" autocomplete="off" oninput="${on.groupCreatePickerRender()}"><div id="grp-new-list" class="grp-picks"></div></div>`;

/**
 * The markup of `groupCreatePickerHTML` has to be in the page by now, because both drawings look
 * up its elements by id.
 */
export function groupCreatePickerInit(mutual: readonly Friend[]): void {
  friends = mutual;
  drawChips();
  groupCreatePickerRender();
}

function groupCreatePickerRender(): void {
  const word = soughtIn((document.getElementById("grp-new-q") as HTMLInputElement).value).toLowerCase();
  // A note matches anywhere, a fingerprint only from its start. An empty word matches everybody,
  // which gives the full list.
  const found = friends.filter(
    ({ note, fingerprint }) =>
      note.toLowerCase().includes(word) || fingerprint.toLowerCase().startsWith(word),
  );
  // With 75 found and 30 shown, 45 are left; at zero or below there is no button.
  const more = found.length - shown;
  draw(
    document.getElementById("grp-new-list")!,
    found.length === 0
      ? html`<p>没搜到匹配的好友</p>`
      : html`${found.slice(0, shown).map(rowHTML)}${more > 0 && btn(t("加载更多（还有 {n} 位）", { n: more }), on.groupCreateMore(), "quiet")}`,
  );
}

/** Whoever has removed one by the keyboard goes on from the next. */
function drawChips(): void {
  const chips = document.getElementById("grp-new-chips")!;
  // Has to be asked before drawing, which can take away the very button that has the focus.
  const hadFocus = chips.contains(document.activeElement);
  draw(chips, chipsHTML());
  if (hadFocus)
    (chips.querySelector("button") ?? document.querySelector<HTMLElement>("#grp-new-list input"))?.focus();
}

function chipsHTML(): Markup {
  if (chosen.size === 0) return html`<p>还没选人——从下面挑至少 1 位</p>`;
  // Somebody chosen earlier who is no longer among the friends still gets a chip, under the start
  // of their fingerprint.
  const nameOf = (fingerprint: string) =>
    friends.find((friend) => friend.fingerprint === fingerprint)?.note || groupShortFp(fingerprint);
  return html`${[...chosen].map((fingerprint) => html`<span class="grp-chip"><span data-no-i18n>${nameOf(fingerprint)}</span>${iconBtn("x", "取消选择", on.groupCreateToggle(fingerprint, false))}</span>`)}`;
}

const rowHTML = ({ fingerprint, note }: Friend): Markup =>
  html`<label class="grp-pick"><input type="checkbox" value="${fingerprint}" ${chosen.has(fingerprint) && "checked"} onchange="${on.groupCreateToggle(fingerprint, theTick)}"><span class="cut" data-no-i18n>${note || groupShortFp(fingerprint)}</span><code>${fingerprint.slice(0, FINGERPRINT)}…</code></label>`;

/** The list stays as it is, with the focus in it. */
function groupCreateToggle(fingerprint: string, isOn: boolean): void {
  if (isOn) chosen.add(fingerprint);
  else chosen.delete(fingerprint);
  drawChips();
  const chips = document.getElementById("grp-new-chips")!;
  // The newest chip is the last, so the row scrolls to its end.
  if (isOn) chips.scrollLeft = chips.scrollWidth;
  // Somebody taken out by their chip still has a ticked box in the list, which isn't drawn again
  // here. So each box is set from `chosen`.
  for (const box of document.querySelectorAll<HTMLInputElement>("#grp-new-list input"))
    box.checked = chosen.has(box.value);
}

function groupCreateMore(): void {
  shown += AT_ONCE;
  groupCreatePickerRender();
}

const on = expose({ groupCreatePickerRender, groupCreateToggle, groupCreateMore });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
