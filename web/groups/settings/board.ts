// The notices of a group, and how the owner's own Vozud and agents take part in it. The latter is saved as soon as it is
// changed, one wish after the other, so quick changes end in the last one.

import { refreshConversation } from "../../chat/conversation/view";
import { a2aRenderList } from "../../chat/list/column";
import { chat } from "../../chat/state";
import { lastWish } from "../../core/asking";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { drawChanged, html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { settingRow } from "../../core/page-parts/forms";
import { deed, hasBecome, hasEnded, holds } from "../../core/requests/deed";
import { type Fields, saveTouched, showStored, standingIn, takeBack } from "../../core/requests/saving";
import { toast } from "../../core/toasts/toast";
import { fmtTime } from "../../core/words/format";
import { fieldId, groupMemberName, listedGroup } from "../names";
import { type GroupView, pathOf } from "../records";
import { change, changed, fieldOf, readGroup, settings } from "./changes";
import type { GroupLocal } from "./records";
import { limitsOf, wakeName } from "./rules";
import { seatFields, seatsDrawn, withSeats } from "./seats";
import { block, words } from "./words";

/**
 * Decides both whether the form for a new notice shows and whether each notice has a button to
 * take it down.
 */
const canPin = ({ my_role }: GroupView): boolean => my_role === "owner" || my_role === "admin";

/**
 * Builds only the frame, with the switches off and the notices empty. `boardDrawn` then fills in
 * what is stored, so it can run again without replacing a field in which the owner is typing.
 */
export function boardHTML(view: GroupView): Markup {
  const { gid } = view;
  const { newPin, answers, always, mute } = words();
  const form =
    canPin(view) &&
    html`<div class="card-b grp-pin-new"><textarea class="inp" id="${fieldId("grp-pin-new")}" rows="2" placeholder="${newPin}" aria-label="${newPin}"></textarea>${btn("置顶公告", on.groupPinSubmit(gid, theElement), "plain", undefined, html`data-busy="置顶中…"`)}</div>`;
  // All three settings call the same save, which finds out by itself what was touched. Inside this
  // function the name hides the imported `change`.
  const change = on.groupSaveLocal(gid);
  // The ids are the values that are stored as `local.mode`, so they can't be renamed here alone.
  const modes = [
    { id: "mention", label: "被 @ 点名才接话" },
    { id: "always", label: always },
  ];
  const part = html`${settingRow(answers, { id: fieldId("grp-l-on"), checked: false, change })}
    ${settingRow("应答策略", { id: fieldId("grp-l-mode"), choices: modes, change }, { hint: html`<span id="grp-ceiling"></span>` })}`;
  return html`${block("megaphone", "群公告", html`<div id="grp-pins" data-for-good></div>${form}`)}
    ${block("bot", "我的分身在本群", part)}<div id="grp-seats"></div>
    ${block("mute", "提醒", settingRow(mute, { id: fieldId("grp-l-mute"), checked: false, change }))}`;
}

/**
 * Needs the frame from `boardHTML` in the page. A group without rules counts as one with an empty
 * profile, so the limits and the wake name are still worked out.
 */
export function boardDrawn(view: GroupView): void {
  const { gid, pins, local, profile = {} } = view;
  const pin = ({ id, body, from, ts }: GroupView["pins"][number]) =>
    html`<div class="grp-pin"><p class="grp-text" data-no-i18n>${body}</p>${canPin(view) && btn("撤下", on.groupUnpin(gid, id), "quiet")}${!isPhonePage() && html`<small><span data-no-i18n>${groupMemberName(view, from)}</span> · ${fmtTime(ts)}</small>`}</div>`;
  const none = html`<p class="card-b">还没有公告</p>`;
  // The daemon puts the latest last, the page shows it first. `toReversed` makes a new array and
  // leaves the view in its order.
  drawChanged(
    document.getElementById("grp-pins")!,
    pins.length > 0 ? html`${pins.toReversed().map(pin)}` : none,
  );
  showStored(fieldId("grp-l-on"), local.vozud_on);
  // An empty mode shows as "mention", the stricter of the two choices.
  showStored(fieldId("grp-l-mode"), local.mode || "mention");
  showStored(fieldId("grp-l-mute"), local.muted);
  const { n, m } = limitsOf(profile);
  const wake = wakeName(profile);
  const ceiling = isPhonePage()
    ? html`<span>群唤醒天花板：</span><span>${wake}</span> · <span>每小时 ${n} 条</span> · <span>连续 ${m} 轮后静默</span>`
    : html`<span>群的分身唤醒天花板：</span><span>${wake}</span><span>；你的策略只能更严。</span> <span>上限：每小时 ${n} 条、连续 ${m} 轮后静默等人插话。</span>`;
  // Only an explicit `false` forbids Vozuds to speak; where the rules don't say, the limits are
  // shown.
  drawChanged(
    document.getElementById("grp-ceiling")!,
    profile.speak_agents === false ? html`${icon("warn")} <span>${words().speechless}</span>` : ceiling,
  );
  seatsDrawn(view, chat._myAgents);
}

async function groupPinSubmit(gid: string, button: HTMLButtonElement): Promise<void> {
  const field = fieldOf(fieldId("grp-pin-new"))!;
  // Kept untrimmed, to be compared with the field once the notice is posted.
  const typed = field.value;
  const body = typed.trim();
  if (!body) return toast("公告内容不能为空", "error");
  // The notices from before the request. The check looks for one with the same text whose id isn't
  // among these: if "Hello" is pinned as a already, only another "Hello" with a new id, say b,
  // counts as posted.
  const { pins } = settings.view!;
  const readPins = async () => (await readGroup(gid)).pins;
  const posted = await deed<unknown>("公告没置顶", (send) => send(`${pathOf(gid)}/pin`, "POST", { body }), {
    at: button,
    look: hasBecome(pins, readPins, (now, before) =>
      now.some((pin) => pin.body === body && !before.some(({ id }) => id === pin.id)),
    ),
  });
  // The text stays in the field, so the owner can try again without writing it anew.
  if (!posted) return;
  toast("公告已置顶（全群可见）", "success");
  // The next one may have been begun.
  if (field.value === typed) field.value = "";
  await changed(gid);
}

/**
 * Goes by the id and not the text, so of two notices with the same words only the one meant is
 * taken down and looked for.
 */
const groupUnpin = (gid: string, id: string): Promise<void> =>
  change({
    gid,
    what: "unpin",
    body: { id },
    done: "公告已撤下",
    failed: "公告没撤下",
    look: hasEnded(async () => (await readGroup(gid)).pins.some((pin) => pin.id === id)),
  });

/**
 * Each entry reads its field when it is called, so the id fits the layout of that moment.
 */
const FIELDS: Fields<Pick<GroupLocal, "vozud_on" | "mode" | "muted">> = {
  vozud_on: ({ ticked }) => ticked(fieldId("grp-l-on")),
  mode: ({ text }) => text(fieldId("grp-l-mode")),
  muted: ({ ticked }) => ticked(fieldId("grp-l-mute")),
};

/** The daemon keeps what isn't sent. */
const groupSaveLocal = lastWish(async (gid: string, isLast) => {
  // The seats are asked for anew at each save, while the three fields above are fixed.
  const fields = { ...FIELDS, ...seatFields() };
  // Read before the request, since the switch may be flipped again while it runs. The list is
  // given this value further down.
  const isMuted = standingIn(FIELDS).muted;
  const path = `${pathOf(gid)}/local`;
  // Counted here and again after the save. With `saves` at 4, a read begun before sees 5 and one
  // begun while it was being sent sees 6, so both can be told to be out of date.
  settings.saves++;
  const readLocal = async () => (await readGroup(gid)).local;
  let sent: Partial<GroupLocal> = {};
  const saved = await saveTouched(`群「${settings.view!.name}」的设置没存上`, fields, {
    sets: path,
    alone: true,
    read: readLocal,
    async save(send, _, { vozud_on, mode, muted, ...seats }) {
      // Kept outside for the check below, which lays it over what the daemon has now: if nothing
      // changes by that, it is all stored. What is undefined drops out on the way through JSON and
      // so can't count as a difference.
      sent = { vozud_on, mode, muted, ...(await withSeats(gid, seats)) };
      return send(path, "POST", sent);
    },
    // A seat is stored in two lists.
    look: holds(
      readLocal,
      (now) => JSON.stringify({ ...now, ...JSON.parse(JSON.stringify(sent)) }) === JSON.stringify(now),
    ),
  });
  settings.saves++;
  // A newer wish follows and will do the rest. Of three quick changes only the last shows a toast
  // or takes anything back.
  if (!isLast()) return;
  if (!saved) {
    // The fields go back first, then the seats are drawn from the last view, and only then is the
    // group read again.
    takeBack(fields);
    seatsDrawn(settings.view!, chat._myAgents, true);
    return changed(gid);
  }
  toast("本群设置已保存", "success");
  const group = listedGroup(gid);
  // This is the very entry that the lists are drawn from, so the mute shows without reading them
  // again. A group that isn't listed is passed over.
  if (group) group.muted = isMuted;
  if (!isPhonePage()) a2aRenderList();
  refreshConversation();
});

const on = expose({ groupPinSubmit, groupUnpin, groupSaveLocal });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
