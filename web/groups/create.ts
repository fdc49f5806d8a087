// Founding a group: its name, the friends who come, its rules, and how others get in. A drawer on the desktop, a sheet on the
// phone. The daemon recognises a request that comes twice, so trying again after a lost answer makes no second group.

import { chatDraftMove } from "../chat/composer/drafts";
import { release } from "../chat/message/outbox";
import { a2aOpenConv } from "../chat/pages/desktop";
import { chatDraftKey, groupKey } from "../chat/people/conversations";
import { type A2aData, FRIENDS, GROUPS } from "../chat/records";
import { endTypeAhead, giveUpTypeAhead, nameTypeAhead, typeAhead } from "../chat/sidebar/type-ahead";
import { chat } from "../chat/state";
import { type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { complainOn } from "../core/input/button-words";
import { isPhonePage } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { reread } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { formLine, openingChoice } from "../core/page-parts/forms";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { deed, hasBecome, type Send } from "../core/requests/deed";
import { askBeforeClosing } from "../core/requests/unsaved";
import { fit } from "../core/shape";
import { closeDrawer, openDrawer } from "../core/surfaces/drawer";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { groupParseTags, JOIN_NAMES } from "./names";
import {
  beginPicking,
  chosenFriends,
  groupCreatePickerHTML,
  groupCreatePickerInit,
  groupMutualFriends,
} from "./picker";

const SHARED = {
  room: "chat",
  speak_humans: true,
  speak_agents: true,
  speak_who: "all",
  join: "invite",
  agent_wake: "mention",
  auto_per_hour: 10,
  agent_rounds: 3,
};

const _grpTemplates = {
  standard: { ...SHARED, template: "standard" },
  broadcast: { ...SHARED, template: "broadcast", speak_who: "owner" },
  agents: { ...SHARED, template: "agents", agent_wake: "always" },
};
type Template = keyof typeof _grpTemplates;

const NAMES: Record<Template, string> = {
  standard: "标准群",
  broadcast: "播报群",
  agents: "Agent 协作群",
};

/** What the two layouts say differently. */
interface Words {
  /** Begins the ids of the fields. */
  readonly prefix: string;
  readonly name: string;
  readonly noFriends: string;
  readonly lead: string;
  readonly templates: Readonly<Record<Template, string>>;
  readonly rules: string;
  readonly joining: string;
  readonly policies: Readonly<Record<string, string>>;
  readonly listed: string;
  readonly tags: string;
  readonly paid: readonly [label: string, placeholder: string][];
}

const DESKTOP: Words = {
  prefix: "grp-new",
  name: "grp-new-name",
  noFriends: "还没有好友——群只能从好友里拉人，先去加好友",
  lead: "拉好友建群（对方分身收到邀请自动进群）；群消息端到端加密，邮局只见密文与成员名单",
  templates: {
    standard: "人和分身都能发言 · 分身被 @ 才醒 · 仅邀请入群",
    broadcast: "只有群主发言，其他人只读——适合任务分发 / 通知",
    agents: "分身自由对话（每小时 10 条、连续 3 轮后静默等人类）",
  },
  rules: "群规矩（建好后群主可在「群设置」改）",
  joining: "加入方式（对齐群链接分享：仅邀请以外的策略需要公开群卡）",
  policies: {
    invite: "仅限受邀（默认）",
    apply: "陌生人可申请（群主审批）",
    open: "开放（申请即自动通过）",
    paid: "付费入群（USDC · 群主手动核验）",
  },
  listed: "公开——群卡在邮局上架，可被搜到/凭链接解析",
  tags: "群标签（可选，顿号/逗号分隔，最多 8 个——公开群卡供搜索）",
  paid: [
    ["付费入群（价格 USDC · 你的收款地址，Base 链 0x…）", "价格，如 1.00"],
    ["", "收款地址 0x…"],
    ["", "付款说明（可选，展示给申请人）"],
  ],
};

const PHONE: Words = {
  prefix: "m-grp-new",
  name: "m-grp-name",
  noFriends: "还没有好友——群只能从好友里拉人",
  lead: "拉好友建群（对方分身收到邀请自动进群）；群消息端到端加密",
  templates: {
    standard: "人和分身都能发言 · 分身被 @ 才醒",
    broadcast: "只有群主发言，其他人只读",
    agents: "分身自由对话（限流 + 轮次上限）",
  },
  rules: "群规矩（建好后群主可改）",
  joining: "加入方式",
  policies: JOIN_NAMES,
  listed: "公开——群卡上架可被搜到/凭链接解析",
  tags: "群标签（可选，顿号/逗号分隔，最多 8 个）",
  paid: [
    ["价格（USDC）", "如 1.00"],
    ["收款地址（Base 链 0x…）", "0x…"],
    ["付款说明（可选）", ""],
  ],
};

const PAID_FIELDS = ["price", "addr", "paynote"];

function formHTML(words: Words, joinChanged: Markup): Markup {
  const { prefix, templates, policies, paid } = words;
  const rules = (Object.keys(templates) as Template[]).map((id) => ({
    id,
    label: NAMES[id],
    soft: templates[id],
  }));
  const ways = Object.entries(policies).map(([id, label]) => ({ id, label }));
  const money = paid.map(([label, placeholder], i) => {
    const field = html`<input class="inp" id="${prefix}-${PAID_FIELDS[i]}" placeholder="${placeholder}" aria-label="${label || placeholder}" autocomplete="off">`;
    return label ? formLine(label, field) : field;
  });
  return html`<p>${words.lead}</p>
    ${formLine("群名", { id: words.name, placeholder: "例如：供需对接冲刺组" })}
    <h3>选好友（至少 1 位）</h3><div class="grp-friends"></div>
    <h3>${words.rules}</h3>${openingChoice(`${prefix}-tmpl`, words.rules, "standard", rules)}
    <h3>${words.joining}</h3>${formLine("怎么进群", { id: `${prefix}-join`, value: "invite", choices: ways, input: joinChanged })}
    <label class="grp-tick"><input type="checkbox" id="${prefix}-public"><span>${words.listed}</span></label>
    <div class="grp-paid hidden" id="${prefix}-paid">${money}</div>
    ${formLine(words.tags, { id: `${prefix}-tags`, placeholder: "例如：AI、跨境电商" })}`;
}

/**
 * Whoever can come in without being invited needs the group's public card. Going back to invitations leaves it public
 * until the owner says otherwise.
 */
export function joinPolicyChanged(prefix: string): void {
  const policy = (document.getElementById(`${prefix}-join`) as HTMLSelectElement).value;
  const listed = document.getElementById(`${prefix}-public`) as HTMLInputElement;
  if (policy !== "invite") listed.checked = true;
  listed.disabled = policy !== "invite";
  document.getElementById(`${prefix}-paid`)!.classList.toggle("hidden", policy !== "paid");
}

const groupCreateJoinChanged = (): void => joinPolicyChanged(DESKTOP.prefix);
const mCreateGroupJoinChanged = (): void => joinPolicyChanged(PHONE.prefix);

interface NewGroup {
  readonly name: string;
  readonly members: readonly string[];
  readonly profile: object;
}

/** What stands in the form, or what is missing in it. */
function typed({ prefix, name: nameId }: Words): NewGroup | string {
  const valueIn = (id: string) =>
    (document.getElementById(id) as HTMLInputElement | HTMLSelectElement).value.trim();
  const name = valueIn(nameId);
  const members = chosenFriends();
  if (!name) {
    // It may be out of sight, far above the button.
    document.getElementById(nameId)!.focus();
    return "群名不能为空";
  }
  if (members.length === 0) return "至少选一位好友";
  const template = document.querySelector<HTMLInputElement>(`[name="${prefix}-tmpl"]:checked`)!.value;
  const join = valueIn(`${prefix}-join`);
  const profile = {
    ..._grpTemplates[template as Template],
    tags: groupParseTags(valueIn(`${prefix}-tags`)),
    join,
    public: (document.getElementById(`${prefix}-public`) as HTMLInputElement).checked,
  };
  if (join !== "paid") return { name, members, profile };
  const [join_price, join_addr, join_note] = PAID_FIELDS.map((field) => valueIn(`${prefix}-${field}`));
  if (!join_price || !join_addr) return "付费群要填价格和收款地址";
  return { name, members, profile: { ...profile, join_price, join_addr, join_note } };
}

const NO_TRY = { body: "", key: "" };
/** The key of a request that may come twice, until it is answered. What the owner has changed since is another one. */
let lastTry = NO_TRY;

function groupNewIdemKey(): string {
  if (crypto.randomUUID) return crypto.randomUUID();
  return `g-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
}

const CREATED = { group: { gid: "" }, deduped: false };

/** Those whose group couldn't be founded after its form was closed; they are chosen in the next one. */
let leftOver: readonly string[] = [];

const layerOf = (form: Element) => form.closest("[aria-modal=true]")!;
const keepsChosen = (form: Element) => askBeforeClosing(layerOf(form), () => chosenFriends().length > 0);

/** Holds what was written for a group that couldn't be founded, until the same people are chosen again. */
const unfounded = ({ members }: NewGroup): string => `g:${[...members].sort().join(" ")}`;

const readGroups = async () => fit(GROUPS, await api("/api/a2a/groups")).groups;

const isThere = (name: string) =>
  hasBecome(readGroups(), readGroups, (now, before) => {
    const group = now.find((one) => one.name === name && !before.some(({ gid }) => gid === one.gid));
    return group ? fit(CREATED, { group }) : false;
  });

/** `at` is where it is said why not. */
async function create(group: NewGroup, button: HTMLButtonElement, at: Element = button) {
  const body = JSON.stringify(group);
  if (lastTry.body !== body) lastTry = { body, key: groupNewIdemKey() };
  const { key } = lastTry;
  // What is written there before it has an id; another one may be founded meanwhile.
  const unnamed = chatDraftKey(groupKey(key));
  // They are on their way, and a slip may close the form.
  askBeforeClosing(layerOf(button), () => false);
  const found = async (send: Send) =>
    fit(CREATED, await send("/api/a2a/groups/create", "POST", group, { "Idempotency-Key": key }));
  // Whoever founds a group begins to write in it at once.
  const isAhead = !isPhonePage();
  if (isAhead) {
    chatDraftMove(unfounded(group), unnamed);
    typeAhead(unnamed);
  }
  // Pressed once more, it is still one group: the daemon knows the key.
  const made = await deed("群没建成", found, { at, look: isThere(group.name) });
  if (made) {
    const named = chatDraftKey(groupKey(made.group.gid));
    // What was sent already goes out before the rest moves along.
    release(unnamed, named);
    nameTypeAhead(unnamed, named);
  } else if (isAhead) {
    giveUpTypeAhead(unnamed, button);
    chatDraftMove(unnamed, unfounded(group));
  }
  if (made && lastTry.key === key) lastTry = NO_TRY;
  if (made) opened(made, button);
  else if (button.isConnected) keepsChosen(button);
  else leftOver = group.members;
}

async function readFriends(): Promise<A2aData["friends"]> {
  const data = chat._a2aData ?? fit(FRIENDS, await api("/api/a2a/friends"));
  return groupMutualFriends(data.friends);
}

async function open({ noFriends }: Words, build: () => HTMLElement): Promise<void> {
  if (chat._a2aData && (await readFriends()).length === 0) return toast(noFriends, "error");
  const form = build();
  beginPicking(leftOver);
  leftOver = [];
  keepsChosen(form);
  const picker = (friends: A2aData["friends"]) =>
    friends.length > 0 ? groupCreatePickerHTML() : html`<p>${noFriends}</p>`;
  await show(form.querySelector<HTMLElement>(".grp-friends")!, readFriends, picker, {
    fill: (friends) => friends.length > 0 && groupCreatePickerInit(friends),
  });
}

const busy = html`data-busy="建群中…"`;

const groupCreateDrawer = (): Promise<void> =>
  open(DESKTOP, () => {
    const title = html`${icon("group")} <span>发起群聊</span>`;
    const form = html`<div class="grp-form">${formHTML(DESKTOP, on.groupCreateJoinChanged())}<p class="err" id="grp-new-hint" role="alert"></p>${btn("建群并发出邀请", on.groupCreateSubmit(theElement), "main", undefined, busy)}</div>`;
    const drawer = openDrawer(title, "拉好友建群", form, undefined, "settings");
    drawer.classList.add("form-mode");
    document.getElementById(DESKTOP.name)!.focus();
    return drawer;
  });

async function groupCreateSubmit(button: HTMLButtonElement): Promise<void> {
  const hint = document.getElementById("grp-new-hint")!;
  const group = typed(DESKTOP);
  hint.textContent = typeof group === "string" ? t(group) : "";
  if (typeof group === "string") return;
  await create(group, button, hint);
}

/** Whoever has closed the form meanwhile stays where they are; the group stands in the list. */
function opened({ group: { gid }, deduped }: typeof CREATED, button: HTMLElement): void {
  const isOpen = button.isConnected;
  if (deduped) toast("已有同名同成员的群，直接打开", "success");
  else if (!isPhonePage() || !isOpen) toast("群已建好，邀请已发出", "success");
  if (isOpen) {
    if (isPhonePage()) mCloseSheet();
    else closeDrawer();
    a2aOpenConv(groupKey(gid));
  } else endTypeAhead(chatDraftKey(groupKey(gid)));
  reread();
}

const mCreateGroupSheet = (): Promise<void> =>
  open(PHONE, () =>
    mSheet(
      html`<h2>${icon("group")} 发起群聊</h2><div class="grp-form">${formHTML(PHONE, on.mCreateGroupJoinChanged())}${btn("建群并发出邀请", on.mCreateGroupSubmit(theElement), "main", undefined, busy)}</div>`,
    ),
  );

/** The button itself says what is missing. */
async function mCreateGroupSubmit(button: HTMLButtonElement): Promise<void> {
  const group = typed(PHONE);
  if (typeof group === "string") complainOn(button, t(group));
  else await create(group, button);
}

const on = expose({
  groupCreateDrawer,
  groupCreateJoinChanged,
  groupCreateSubmit,
  mCreateGroupSheet,
  mCreateGroupJoinChanged,
  mCreateGroupSubmit,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
