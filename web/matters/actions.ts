// What the owner does with a matter: steer it, change what is asked, end it, delete it, or say whether it is done. Each
// action opens a line of its own, at the head of the open matter, where its conditions stand, or below its row in the list,
// one at a time. What is typed there is kept here until it has arrived or is called off, so that no redraw and no other
// action can lose it.

import { mGo } from "../core/back-stack";
import { byName, type Exposed, expose, theValue } from "../core/by-name";
import type { Row } from "../core/drawing/keyed";
import { isMobileMode } from "../core/layout";
import { html, type Markup, type Part } from "../core/markup";
import { isInSight } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { asRead } from "../core/requests/as-read";
import { isMissing, whenMissing } from "../core/requests/daemon";
import { deed, hasBecome, hasEnded, whenOver } from "../core/requests/deed";
import { askBeforeReload } from "../core/requests/unsaved";
import { fit } from "../core/shape";
import { openMenu } from "../core/surfaces/menu";
import { t } from "../core/words/labels";
import type { Matter, MatterGroupProposal, MatterList, MatterRow } from "./records";
import {
  addressOf,
  countIn,
  isCandidate,
  matterGet,
  matterListGet,
  matters,
  pathOf,
  redrawMatters,
  rereadMatters,
  setOpen,
  topOf,
  topsOf,
} from "./state";
import { writeOn, writeOnAgain } from "./write-on";

/** What the owner presses for each. */
const LABELS = {
  update: "改要求",
  acceptance: "改验收条件",
  done: "已经办好了",
  pause: "暂停",
  resume: "继续办",
  cancel: t("dropIt"),
  delete: "删除",
  confirm: "确认",
  reject: "不对",
  promote: "转正",
  drop: "不要",
  move: "移到…",
  group: "归组",
  alone: "不用",
} as const;
type Kind = keyof typeof LABELS;

interface Question {
  readonly question?: string;
  readonly placeholder?: string;
  /** What must be typed; otherwise a note is welcome. */
  readonly required?: boolean;
  readonly go?: string;
  /** The Vozud has to stop first, which takes a while. */
  readonly waits?: string;
}

/** What the lines ask. All other kinds are done at once. */
const QUESTIONS: Readonly<Partial<Record<Kind, Question>>> = {
  update: { placeholder: "改成什么", required: true, go: "发送" },
  acceptance: { placeholder: "一行一条：怎样算办完", required: true, go: "保存" },
  reject: { placeholder: "哪里不对", required: true, go: "发送" },
  done: {
    question: "已经办好了，直接结掉？",
    placeholder: "结果是什么、有什么要记下的（可不填）",
    waits: "正在结掉…",
  },
  pause: {
    question: "先暂停？暂停期间不办、不提醒",
    placeholder: "为什么先停、什么时候再办（可不填）",
    waits: "正在暂停，停下手上这一轮…",
  },
  resume: { question: "继续办？", placeholder: "接着办要注意什么（可不填）" },
  cancel: { question: "不办了？", placeholder: "为什么不办了（可不填）", waits: "正在停下…" },
  delete: { question: "删除这件事？它的记录和成果文件一起删掉，不可恢复" },
};

interface Action {
  readonly id: string;
  readonly kind: Kind;
  /** It stands below the row of the list. */
  readonly inList: boolean;
  /** What the button does that opened it. */
  readonly opener: string;
  busy: boolean;
}

/** The line that is open. */
let action: Action | null = null;

const keyOf = ({ kind, id }: Action): string => `${kind} ${id}`;

interface Draft {
  readonly of: Action;
  readonly text: string;
  /** The criteria that stood there when the owner began to write. */
  readonly from: readonly string[];
  /** What they are about, as it was then. */
  readonly row: MatterRow | null;
}
/** What is typed and not sent yet, by action and matter. */
const drafts = new Map<string, Draft>();
const unsent = (): Draft | undefined => [...drafts.values()].findLast(({ text }) => text);
askBeforeReload(() => unsent() !== undefined);

/** The list as it was read, and in it whatever is gone but has words that aren't sent yet. */
export function withWritten(read: MatterList): MatterList {
  const there = new Set(topsOf(read).flatMap(({ id, kids = [] }) => [id, ...kids.map((kid) => kid.id)]));
  const written = [...drafts.values()].flatMap(({ text, row }) =>
    text && row && !there.has(row.id) ? row : [],
  );
  const gone = new Map(written.map((row) => [row.id, row]));
  const rowsOf = (group: "you" | "doing" | "done") => {
    const rows = [...read[group]];
    for (const row of gone.values()) {
      const place = matters.list?.[group].findIndex(({ id }) => id === row.id) ?? -1;
      if (row.group === group) rows.splice(place < 0 ? rows.length : place, 0, row);
    }
    return rows;
  };
  return { ...read, you: rowsOf("you"), doing: rowsOf("doing"), done: rowsOf("done") };
}

/** Its line goes. Whatever else is written and not sent yet can be seen again. */
function close({ opener }: Action): void {
  action = unsent()?.of ?? null;
  redrawMatters();
  if (document.activeElement !== document.body) return;
  document.querySelector<HTMLElement>(`[onclick="${CSS.escape(opener)}"]`)?.focus({ preventScroll: true });
}

const NONE: readonly string[] = [];
/** As long as nothing is typed, those that stand there now. */
const criteriaOf = (of: Action): readonly string[] => {
  const { cur } = matters;
  const isShown = of.kind === "acceptance" && cur?.id === of.id;
  return drafts.get(keyOf(of))?.from ?? (isShown ? cur.acceptance : NONE);
};
const textOf = (of: Action): string => drafts.get(keyOf(of))?.text ?? criteriaOf(of).join("\n");

/** Why something wasn't done; it stands below its buttons until it is tried again. */
const whys = new Map<string, string>();
const whyHTML = (key: string): Part =>
  whys.has(key) && html`<p class="err matter-failed" data-of="${key}" role="alert">${whys.get(key)}</p>`;

/** Says it there, and whether the owner sees it: its row may have gone, or be further down in the list. */
const sayAt =
  (key: string) =>
  (why: string): boolean => {
    whys.set(key, why);
    redrawMatters();
    const line = document.querySelector(`.matter-failed[data-of="${CSS.escape(key)}"]`);
    if (!line) whys.delete(key);
    return line !== null && isInSight(line);
  };

/** What a matter is called, or several that seem to belong together. */
function nameOf(id: string): string {
  const { list, cur } = matters;
  const rows = list ? [...topsOf(list).flatMap((row) => [row, ...(row.kids ?? [])]), ...list.groups] : [];
  return [...(cur ? [cur] : []), ...rows].find((one) => one.id === id)?.title ?? "";
}

export function matterAsk(kind: Kind, id: string, inList: boolean): void {
  const opener = document.activeElement?.getAttribute("onclick") ?? "";
  action = { id, kind, inList, opener, busy: false };
  redrawMatters();
  const line = document.getElementById("matter-action");
  line?.scrollIntoView({ block: "nearest" });
  if (isForWords(kind)) writeOn("mtp-note");
  if (kind === "acceptance") rereadMatters();
}

/** On the phone its keyboard would cover a question that needs no words. */
const isForWords = (kind: Kind): boolean => !!QUESTIONS[kind]?.required || !isMobileMode();

function matterAskClose(): void {
  if (!action) return;
  drafts.delete(keyOf(action));
  close(action);
}

const matterActionTyped = (text: string): void => {
  if (!action) return;
  const row = topOf(action.id) ?? matters.cur;
  drafts.set(keyOf(action), { of: action, text, from: criteriaOf(action), row });
};

/** The open line as a row, where it belongs. */
export function actionRows(id: string, place: "list" | "head" | "conditions"): Row[] {
  if (action?.id !== id) return [];
  const inMatter = action.kind === "acceptance" ? "conditions" : "head";
  if (place !== (action.inList ? "list" : inMatter)) return [];
  const { kind, busy } = action;
  const made = JSON.stringify([kind, busy, whys.get(keyOf(action)), criteriaOf(action)]);
  return [{ key: `act ${id}`, made, markup: () => actionHTML(action!) }];
}

function actionHTML(of: Action): Markup {
  const { kind, busy } = of;
  const { question = "", placeholder, go = "确定", waits, required } = QUESTIONS[kind]!;
  // What stands in the field hides its placeholder.
  const hint = criteriaOf(of).length > 0 && html` · <span>${placeholder}</span>`;
  const field =
    !!placeholder &&
    html`<label class="field">${required && html`<span><b>${LABELS[kind]}</b>${hint}</span>`}<textarea class="inp" id="mtp-note" rows="${required ? 3 : 2}" placeholder="${placeholder}" ${!required && html`aria-label="${placeholder}"`} oninput="${on.matterActionTyped(theValue)}">${textOf(of)}</textarea></label>`;
  return html`<div class="matter-action" id="matter-action" data-about="${keyOf(of)}" ${busy && "inert"}>${field}<div class="btns"><span>${busy ? (waits ?? question) : question}</span>
    ${btn("取消", on.matterAskClose(), "quiet")}${btn(go, on.matterSend(), kind === "delete" ? "danger" : "main", undefined, "data-for-good")}</div>${whyHTML(keyOf(of))}</div>`;
}

async function matterSend(): Promise<void> {
  const sent = action;
  if (!sent || sent.busy) return;
  const { id, kind } = sent;
  const typed = textOf(sent);
  const note = typed.trim();
  const lines = note
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  if (QUESTIONS[kind]!.required && !note) return document.getElementById("mtp-note")?.focus();
  const before = criteriaOf(sent);
  const said = kind === "acceptance" ? () => withOthers(id, lines, before) : async () => ({ note });
  sent.busy = true;
  whys.delete(keyOf(sent));
  redrawMatters();
  const done = await carryOut(kind, id, keyOf(sent), said);
  sent.busy = false;
  if (!done) {
    redrawMatters();
    if (action === sent && isForWords(kind)) writeOnAgain("mtp-note");
    return;
  }
  if (drafts.get(keyOf(sent))?.text === typed) drafts.delete(keyOf(sent));
  if (kind === "delete") for (const [key, { of }] of drafts) if (of.id === id) drafts.delete(key);
  if (action === sent) close(sent);
  // The next action doesn't wait until everything was read again.
  afterwards(id, kind);
}

/** Criteria that were added or removed elsewhere while the owner was writing stay so. */
async function withOthers(id: string, mine: string[], before: readonly string[]): Promise<Said> {
  const { acceptance: now } = await matterGet(id);
  const kept = mine.filter((line) => !before.includes(line) || now.includes(line));
  return { acceptance: [...kept, ...now.filter((line) => !before.includes(line) && !mine.includes(line))] };
}

interface Said {
  readonly note?: string;
  readonly acceptance?: readonly string[];
  readonly to?: string;
}

/** The Vozud stops what it is at before it answers. */
const STOPS_MS = 18_000;

/** Has the daemon do it. Why it wasn't done stands below the buttons that `key` names. */
function carryOut(
  kind: Kind,
  id: string,
  key: string,
  say: () => Promise<Said>,
): Promise<boolean | undefined> {
  const read = () => readOrGone(id);
  const isSo = async () => {
    const found = await read();
    return !found.matter || AFTER[kind]!(found.matter, {}) ? found : undefined;
  };
  const readOnceStopped = async () => (await whenOver(isSo, STOPS_MS)) ?? read();
  const before = matters.cur?.id === id ? { matter: matters.cur } : read();
  let said: Said = {};
  return deed(
    `「${nameOf(id)}」的「${t(LABELS[kind])}」没办成：{message}`,
    async (send) => {
      said = await say();
      // Done elsewhere already, it would stand in the history twice.
      const found = !QUESTIONS[kind] && hasArrived(await read(), {}, kind, said);
      if (found instanceof Error) throw found;
      if (found) return true;
      // stays Chinese: the daemon keeps it
      const reason = "主人在事项页删除";
      if (kind === "delete") await send(`${pathOf(id)}/delete`, "POST", { reason }).catch(whenMissing({}));
      else await send(`${pathOf(id)}/change`, "POST", { intent: kind, ...said });
      return true;
    },
    {
      at: sayAt(key),
      sets: kind === "promote" || kind === "drop" ? `suggestion ${id}` : undefined,
      look: hasBecome(before, QUESTIONS[kind]?.waits ? readOnceStopped : read, (now, was) =>
        hasArrived(now, was, kind, said),
      ),
    },
  );
}

/** What a matter is like once the daemon has taken an action. */
const AFTER: Readonly<Record<string, (m: Matter, said: Said) => boolean>> = {
  promote: (m) => !isCandidate(m) && m.status !== "cancelled",
  drop: ({ group }) => group === "done",
  confirm: ({ status }) => status === "done",
  done: ({ status }) => status === "done",
  pause: ({ paused }) => paused,
  resume: ({ paused }) => !paused,
  cancel: ({ status }) => status === "cancelled",
  acceptance: (m, { acceptance }) => String(m.acceptance) === String(acceptance),
};

interface Found {
  readonly matter?: Matter;
  /** It doesn't exist any more, in the daemon's words. */
  readonly gone?: Error;
}
const readOrGone = (id: string): Promise<Found> =>
  matterGet(id).then(
    (matter) => ({ matter }),
    (failure) => {
      if (isMissing(failure)) return { gone: failure };
      throw failure;
    },
  );

/**
 * The matter itself can tell: it is as it should be and holds what the owner has written once more. One that is gone has taken
 * nothing; only what was to take it away is done.
 */
function hasArrived(
  { matter: now, gone }: Found,
  { matter: before }: Found,
  kind: Kind,
  said: Said,
): boolean | Error | undefined {
  if (!now) return kind === "delete" || kind === "drop" || gone;
  if (kind === "delete") return false;
  // What is false may be left out; a daemon that never names it proves nothing.
  if (kind === "move") return now.unplaced === false || (before?.unplaced ? !now.unplaced : undefined);
  const isSaid = !said.note || countIn(now, said.note) > countIn(before, said.note);
  return isSaid && (AFTER[kind]?.(now, said) ?? true);
}

/** The list and the open matter are read again; without it, the next one opens. */
async function afterwards(id: string, kind: Kind): Promise<void> {
  const gone = kind === "delete" || kind === "drop";
  byName.refreshMattersBadge?.(true);
  if (gone && isMobileMode() && location.hash === addressOf(id)) return mGo("#/matters");
  if (gone && matters.sel === id) Object.assign(matters, { sel: "", cur: null });
  await rereadMatters();
}

/** What needs no word: what becomes of a suggestion. */
const matterDo = (kind: Kind, id: string): Promise<void> => doAtOnce(kind, id, async () => ({}));

/** A yes to what is done, in the sentence that its owner has read. */
const matterConfirm = (id: string, line: string): Promise<void> =>
  doAtOnce("confirm", id, async () => {
    const read = async () => {
      const now = await matterGet(id);
      return AFTER.confirm!(now, {}) ? line : now.line;
    };
    await asRead(line, read, rereadMatters);
    return {};
  });

async function doAtOnce(kind: Kind, id: string, say: () => Promise<Said>): Promise<void> {
  whys.delete(id);
  const opened = action;
  if (!(await carryOut(kind, id, id, say))) return;
  // What was opened for the other answer before, and left empty.
  if (opened?.id === id && action === opened && !drafts.has(keyOf(opened))) close(opened);
  await afterwards(id, kind);
}

/** The buttons of a matter that waits for the owner's word, and those of a suggestion. */
export const confirmButtons = (
  { id, line }: Pick<MatterRow, "id" | "line">,
  inList: boolean,
  canConfirm = true,
): Markup =>
  html`<div class="btns" data-for-good>${canConfirm && btn("确认", on.matterConfirm(id, line), "main", "check")}${btn("不对", on.matterAsk("reject", id, inList), "danger")}</div>${whyHTML(id)}`;

export const candidateButtons = ({ id, title, line }: Pick<MatterRow, "id" | "title" | "line">): Markup =>
  html`<div class="btns" data-for-good="${title} ${line}">${btn("转正", on.matterDo("promote", id))}${btn("不要", on.matterDo("drop", id), "quiet")}</div>${whyHTML(id)}`;

const parentIn = (reply: unknown): string =>
  fit({ parent: "" }, reply).parent || fit({ parent: { id: "" } }, reply).parent.id;

async function matterGroupDecide(group: MatterGroupProposal, ok: boolean): Promise<void> {
  const { id } = group;
  const chosen = matters.sel;
  const read = async () => (await matterListGet()).groups.find((one) => one.id === id);
  whys.delete(id);
  const reply = await deed<unknown>(
    `「${nameOf(id)}」的「${t(LABELS[ok ? "group" : "alone"])}」没办成：{message}`,
    async (send) => {
      await asRead(group, read, rereadMatters);
      return send(`/api/matter-groups/${encodeURIComponent(id)}`, "POST", { ok });
    },
    { at: sayAt(id), sets: `group ${id}`, look: hasEnded(async () => !!(await read())) },
  );
  if (reply === undefined) return;
  const parent = parentIn(reply);
  // Not when the owner has gone on to another one.
  if (ok && parent && matters.sel === chosen) {
    matterFocusParent(parent);
    matters.sel = parent;
  }
  await rereadMatters();
}

export const groupButtons = (group: MatterGroupProposal): Markup =>
  html`<div class="btns" data-for-good>${btn("归组", on.matterGroupDecide(group, true), "main")}${btn("不用", on.matterGroupDecide(group, false), "quiet")}</div>${whyHTML(group.id)}`;

/** Unfolds a matter and shows it with the next drawing. */
export function matterFocusParent(id: string): void {
  if (!id) return;
  setOpen(id, true);
  matters.focus = id;
}

const menu = (button: HTMLElement, entries: Markup) =>
  openMenu(button, entries, { id: "mtp-menu", look: "matter-menu" });

const entry = (kind: Kind, id: string, inList: boolean): Markup =>
  html`<button type="button" class="${kind === "delete" && "danger"}" onclick="${on.matterAsk(kind, id, inList)}">${LABELS[kind]}</button>`;

/** The menu of the open matter. */
function matterMenu(button: HTMLElement): void {
  const m = matters.cur;
  if (!m) return;
  const steers: readonly Kind[] = ["update", "acceptance", "done", m.paused ? "resume" : "pause", "cancel"];
  const kinds: readonly Kind[] = [...(m.can_change ? steers : []), "delete"];
  menu(button, html`${kinds.map((kind) => entry(kind, m.id, false))}`);
}

/** The menu of a matter with parts, in the list. */
function matterNodeMenu(button: HTMLElement, id: string): void {
  const row = topOf(id);
  if (!row) return;
  const details = isMobileMode() && html`<button type="button" onclick="${on.matterShow(id)}">详情</button>`;
  const kinds: readonly Kind[] = [row.status === "paused" ? "resume" : "pause", "update", "cancel", "delete"];
  menu(button, html`${details}${kinds.map((kind) => entry(kind, id, true))}`);
}

const matterShow = (id: string): void => mGo(addressOf(id));

/** Where a part of a matter could go. */
function matterMoveMenu(button: HTMLElement, kid: string, parent: string): void {
  const { you = [], doing = [] } = matters.list ?? {};
  const others = [...you, ...doing].filter((row) => row.id !== parent && !isCandidate(row));
  const to = (id: string, word: Part) =>
    html`<button type="button" onclick="${on.matterMoveTo(kid, parent, id)}">${word}</button>`;
  const stay = t("就放在「{name}」", { name: topOf(parent)?.title ?? "" });
  menu(
    button,
    html`<p role="none">移到</p>${others.map(({ id, title }) => to(id, html`<span class="cut" data-no-i18n>${title}</span>`))}<hr>${to("", html`<span data-no-i18n>${stay}</span>`)}`,
  );
}

/** Moves a part from one matter to another; without `to` it has found its place. */
function matterMoveTo(kid: string, from: string, to: string): Promise<void> {
  if (to) setOpen(to, true);
  return doAtOnce("move", kid, async () => {
    const { unplaced, parent_id, parent_title } = await matterGet(kid);
    const isPlaced = unplaced === false || parent_id !== from;
    if (!isPlaced || parent_id === (to || from)) return { to };
    throw new Error(t("已经在别处归到「{name}」了", { name: parent_title }));
  });
}

export const on = expose({
  matterAsk,
  matterAskClose,
  matterActionTyped,
  matterSend,
  matterDo,
  matterConfirm,
  matterGroupDecide,
  matterFocusParent,
  matterMenu,
  matterNodeMenu,
  matterMoveMenu,
  matterMoveTo,
  matterShow,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
