// The rules of a group, and how people join it. For its owner they are one form in two tabs, which either of its buttons
// saves; others read them.

import { byName, type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { settingRow } from "../../core/page-parts/forms";
import { type Fields, type Standing, saveTouched, showStored, standingIn } from "../../core/requests/saving";
import { toast } from "../../core/toasts/toast";
import { joinPolicyChanged } from "../create";
import { fieldId, groupParseTags, JOIN_NAMES, nameIn } from "../names";
import { type GroupView, pathOf } from "../records";
import { changed, fieldOf, readGroup, settings } from "./changes";
import { groupLinkHintRefresh, groupLinkPresent, groupLinkShow } from "./link";
import type { GroupProfile } from "./records";
import { block, words } from "./words";

/**
 * The keys are the values stored in `speak_who`, and their order here is the order of the choices
 * in the form.
 */
const GRP_WHO_NAME = { all: "所有人", owner: "仅群主", admins: "群主与管理员" };
const GRP_WAKE_NAME = { mention: "被 @ 才醒", always: "全量应答", never: "从不" };

const choicesOf = (names: Readonly<Record<string, string>>) =>
  Object.entries(names).map(([id, label]) => ({ id, label }));

export const wakeName = ({ agent_wake }: GroupProfile): string =>
  nameIn(GRP_WAKE_NAME, agent_wake || "mention");
/**
 * `??` and not `||`: a stored 0 stays 0, and just a missing value becomes 10 messages or 3 rounds.
 */
export const limitsOf = ({ auto_per_hour, agent_rounds }: GroupProfile) => ({
  n: auto_per_hour ?? 10,
  m: agent_rounds ?? 3,
});

/**
 * Turns the short name of a field into its id on the page. Drawing, reading and focusing all go
 * through here, so they agree.
 */
const id = (field: string): string => fieldId(`grp-p-${field}`);

/**
 * How a value is taken out of the form, given the state of the fields and the id of one of them.
 */
type Read<V> = (standing: Standing, field: string) => V;
const text: Read<string> = (standing, field) => standing.text(field);
const ticked: Read<boolean> = (standing, field) => standing.ticked(field);
/** The price goes along when a group begins to have one; else what was typed there is given up with the saving. */
const whenPaid: Read<string | undefined> = ({ text }, field) => {
  // Trimmed, so that a price of spaces alone counts as empty when a paid group is checked before
  // saving.
  const typed = text(field).trim();
  return text(id("join")) === "paid" ? typed : undefined;
};

/**
 * One rule in both directions: `shown` turns the stored profile into what the field displays,
 * defaults included, and `read` turns the field into what is sent.
 */
interface Rule<V> {
  /**
   * The short name, without the prefix that `id` adds.
   */
  readonly field: string;
  /** What stands there. */
  readonly shown: (profile: GroupProfile) => string | boolean;
  readonly read: Read<V>;
}

/** All that the owner of a group may set, by the names that the daemon has for it. */
const RULES: { readonly [K in keyof GroupProfile]: Rule<GroupProfile[K]> } = {
  speak_who: { field: "who", shown: ({ speak_who }) => speak_who || "all", read: text },
  speak_agents: { field: "agents", shown: ({ speak_agents }) => speak_agents ?? true, read: ticked },
  speak_humans: { field: "humans", shown: ({ speak_humans }) => speak_humans ?? true, read: ticked },
  agent_wake: { field: "wake", shown: ({ agent_wake }) => agent_wake || "mention", read: text },
  rules: { field: "rules", shown: ({ rules }) => rules ?? "", read: text },
  join: { field: "join", shown: ({ join }) => join || "invite", read: text },
  public: {
    field: "public",
    // Ticked as well for a group that people can join by themselves: join "apply" with `public`
    // false shows a tick. `read` below follows the same rule, so an untouched form reads as it was
    // shown.
    shown: ({ join, public: listed }) => listed === true || (join || "invite") !== "invite",
    // It goes along with how people join: nobody finds the way into a group that isn't listed.
    read: ({ text, ticked }, field) => text(id("join")) !== "invite" || ticked(field),
  },
  tags: {
    field: "tags",
    // Shown as one line joined by "、"; `groupParseTags` makes a list of it again.
    shown: ({ tags = [] }) => tags.join("、"),
    read: ({ text }, field) => groupParseTags(text(field)),
  },
  join_price: { field: "price", shown: ({ join_price }) => join_price ?? "", read: whenPaid },
  join_addr: { field: "addr", shown: ({ join_addr }) => join_addr ?? "", read: whenPaid },
  join_note: { field: "paynote", shown: ({ join_note }) => join_note ?? "", read: whenPaid },
};

/**
 * Derived from `RULES`, so a new rule there is saved without a change here. The cast is needed
 * because `Object.fromEntries` loses which key has which type.
 */
const FIELDS = Object.fromEntries(
  Object.entries(RULES).map(([key, { field, read }]) => [
    key,
    (standing: Standing) => read(standing, id(field)),
  ]),
) as Fields<GroupProfile>;

const BUSY = html`data-busy="保存中…"`;
/**
 * Stands at the foot of both tabs. Either one saves all fields, and `theElement` hands over the
 * button that was pressed.
 */
const saveBar = (gid: string): Markup =>
  html`<div class="grp-save">${btn("保存群规矩", on.groupSaveProfile(gid, theElement), "main", "save", BUSY)}<small>${words().saves}</small></div>`;

/**
 * An empty label leaves out its span; the input then has to be named by its own `aria-label`.
 */
const field = (label: Part, inner: Markup): Markup =>
  html`<label class="field">${!!label && html`<span>${label}</span>`}${inner}</label>`;

/**
 * The fields are made empty here and get their values in `rulesDrawn`. Those who aren't the owner
 * get a bare place that `drawForReading` fills.
 */
export function rulesHTML({ gid, my_role }: GroupView): Markup {
  if (my_role !== "owner") return html`<div id="grp-rules"></div>`;
  const { wake, rules, rulesLike } = words();
  const now = html`<span class="yes">当前：允许分身说话</span><span class="no">当前：不允许分身说话</span><span>关掉后：分身在这个群不能发，也不会被 @ 叫醒</span>`;
  const speaking = html`${settingRow("谁能发言", { id: id("who"), choices: choicesOf(GRP_WHO_NAME) })}
    ${settingRow("允许分身发言", { id: id("agents"), checked: false }, { hint: now })}
    ${settingRow("允许主人发言", { id: id("humans"), checked: false })}
    ${settingRow(wake, { id: id("wake"), choices: choicesOf(GRP_WAKE_NAME) }, { hint: html`<span id="grp-limits"></span>` })}`;
  const text = html`<div class="card-b"><textarea class="inp" id="${id("rules")}" rows="${isPhonePage() ? 5 : 6}" placeholder="${rulesLike}" aria-label="${rules}"></textarea></div>`;
  return html`${block("talk", "发言", speaking)}${block("scroll", rules, text)}${saveBar(gid)}`;
}

/**
 * The section for the link is there for everybody, since `linkDrawn` expects it; the place for
 * applications is there for the owner alone.
 */
export function joiningHTML({ gid, my_role }: GroupView): Markup {
  const shared = html`<section class="card" id="grp-link-sec"></section>`;
  if (my_role !== "owner") return html`<div id="grp-joins"></div>${shared}`;
  const { listed, price, address, remark } = words();
  // One handler for both the way of joining and the public box, because the hint about the link
  // depends on the two together.
  const input = on.groupProfileJoinChanged();
  // The keys are the short field names of `join_price`, `join_addr` and `join_note` in `RULES`;
  // under other names the fields would not be found. Where a label is empty, the example names the
  // input.
  const money = Object.entries({ price, addr: address, paynote: remark }).map(([name, [label, example]]) =>
    field(
      label,
      html`<input class="inp" id="${id(name)}" placeholder="${example}" aria-label="${label || example}" autocomplete="off">`,
    ),
  );
  const tags = html`<input class="inp" id="${id("tags")}" placeholder="例如：AI、跨境电商" autocomplete="off">`;
  const ways = html`${settingRow("怎么进群", { id: id("join"), choices: choicesOf(JOIN_NAMES), input })}
    ${settingRow(listed, { id: id("public"), checked: false, input })}
    <div class="card-b">${field("群标签（顿号/逗号分隔，最多 8 个——公开群卡供搜索）", tags)}<div class="grp-paid hidden" id="${id("paid")}">${money}</div></div>`;
  return html`${block("enter", "进群", ways)}${shared}${saveBar(gid)}<div id="grp-applications"></div>`;
}

/** Fills in what is saved; what the owner has changed since stays. */
export function rulesDrawn({ my_role, profile = {} }: GroupView): void {
  // Both tabs must be on the page by now, for the owner as for others: each drawing writes into
  // elements that it takes for granted.
  if (my_role !== "owner") return drawForReading(profile);
  for (const { field, shown } of Object.values(RULES)) showStored(id(field), shown(profile));
  const { n, m } = limitsOf(profile);
  drawChanged(
    document.getElementById("grp-limits")!,
    // stays Chinese: the whole sentence has its English
    html`防刷屏护栏：每个分身每小时最多 ${n} 条、连续 ${m} 轮后${words().silence}（随模板固定）`,
  );
  // Setting fields by script raises no input event, so what depends on them is brought up to date
  // by hand.
  groupProfileJoinChanged();
}

/**
 * The same defaults as in the form, told as sentences: an empty profile reads as everybody may
 * speak, agents wake when called, and people come in by invitation.
 */
function drawForReading(profile: GroupProfile): void {
  const { speak_who, speak_agents, speak_humans, rules, join, tags = [] } = profile;
  // Only a stored `false` forbids; undefined counts as allowed, like the `?? true` in `RULES`.
  const can = (may?: boolean) => (may === false ? "不可" : "可");
  const { n, m } = limitsOf(profile);
  const facts = [
    pair("发言：", nameIn(GRP_WHO_NAME, speak_who || "all")),
    `分身${can(speak_agents)}发言`,
    `主人${can(speak_humans)}发言`,
    pair("分身唤醒：", wakeName(profile)),
    `每小时 ${n} 条`,
    `连续 ${m} 轮后静默`,
  ];
  const text = rules ? html`<p class="grp-text" data-no-i18n>${rules}</p>` : html`<p>群主没写群规</p>`;
  drawChanged(
    document.getElementById("grp-rules")!,
    html`${block("scroll", "群规", html`<div class="card-b">${text}</div>`)}<p>${listed(facts)}</p>`,
  );
  const ways = [
    pair("进群：", nameIn(JOIN_NAMES, join || "invite")),
    ...(profile.public ? ["公开可被发现"] : []),
  ];
  drawChanged(
    document.getElementById("grp-joins")!,
    html`<p>${listed(ways)}</p>${tags.length > 0 && html`<p>${icon("tag")} <span data-no-i18n>${tags.join("、")}</span></p>`}`,
  );
}

const pair = (label: string, value: string): Markup => html`<span>${label}</span><span>${value}</span>`;

/**
 * The separator goes before each fact but the first, so three facts have two and a single one has
 * none.
 */
const listed = (facts: readonly Part[]): Markup =>
  html`${facts.map((fact, i) => html`${i > 0 && " · "}<span>${fact}</span>`)}`;

/**
 * Runs on every input in the two joining fields and after each drawing of the form. It changes
 * what is displayed and saves nothing.
 */
function groupProfileJoinChanged(): void {
  joinPolicyChanged(fieldId("grp-p"));
  groupLinkHintRefresh(id("join"), id("public"));
}

async function groupSaveProfile(gid: string, pressed: HTMLButtonElement): Promise<void> {
  // Taken from the form as it stands, before anything is sent. Price and address are undefined
  // unless "paid" is chosen.
  const { join, join_price, join_addr } = standingIn(FIELDS);
  // The first gap gets the focus: without a price the price, with a price but no address the
  // address. The tab is shown first, because a hidden field can't take the focus.
  if (join === "paid" && !(join_price && join_addr)) {
    byName.groupTabShow?.(gid, "join");
    fieldOf(id(join_price ? "addr" : "price"))!.focus();
    return toast("付费群要填价格和收款地址", "error");
  }
  // Noted before the save, as the drawing that follows changes the class that this reads.
  const hadLink = groupLinkPresent();
  const path = `${pathOf(gid)}/profile`;
  // Counted up before and after the request, so a number noted before or during the save no longer
  // matches once it is over.
  settings.saves++;
  const done = await saveTouched("保存失败：{message}", FIELDS, {
    at: pressed,
    sets: path,
    alone: true,
    // Asks for the group anew instead of using the view on the page; a group without a profile
    // gives an empty one.
    read: async () => (await readGroup(gid)).profile ?? {},
    save: (send, _, profile) => send(path, "POST", { profile }),
  });
  settings.saves++;
  // Started before the result is looked at, so the group is read again after a failure too.
  const drawn = changed(gid);
  // A button that says that it has failed can be pressed again at once.
  if (!done) return;
  // The section for the link must be drawn anew first, or the comparison of before and after would
  // see the old state.
  await drawn;
  // If the button has left the page meanwhile, there is no tab to turn to and a short message is
  // enough.
  if (pressed.isConnected) groupAfterProfileSaved(gid, hadLink);
  else toast("群规矩已保存（全群生效）", "success");
}

/** A link that has just come is what the owner wants next. */
function groupAfterProfileSaved(gid: string, hadLink: boolean): void {
  // Compares the link before and after: unchanged gives the plain message, gone says that it was
  // put away, and new leads the owner to it.
  const hasLink = groupLinkPresent();
  if (hasLink === hadLink) return toast("群规矩已保存（全群生效）", "success");
  if (!hasLink) return toast("已保存，本群改回仅限受邀，群链接已收起", "success");
  // The tab comes before `groupLinkShow`, since a hidden section can't be scrolled into view.
  byName.groupTabShow?.(gid, "join");
  groupLinkShow();
  toast("已保存，群链接已生成", "success");
}

const on = expose({ groupProfileJoinChanged, groupSaveProfile });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
