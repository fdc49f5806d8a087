// Where the owner writes a task down: what to do, when, with which skills, and a command that may decide first whether the
// Vozud is needed at all. The daemon says what a schedule comes to and refuses what it can't keep.

import { latest } from "../../core/asking";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { draw, drawChanged, element, html, type Markup, nothing } from "../../core/markup";
import { pageAfter, reread } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { formLine } from "../../core/page-parts/forms";
import { showOnce } from "../../core/page-parts/show";
import { api, query } from "../../core/requests/daemon";
import { deed, Look } from "../../core/requests/deed";
import {
  type Fields,
  isUnsent,
  remember,
  type Standing,
  saveTouched,
  standingIn,
} from "../../core/requests/saving";
import { askBeforeClosing } from "../../core/requests/unsaved";
import { fit } from "../../core/shape";
import { uiPrompt } from "../../core/surfaces/dialogs";
import { closeDrawer, openDrawer } from "../../core/surfaces/drawer";
import { messageOf, toast } from "../../core/toasts/toast";
import { fmtDay, fmtHM, fmtMs } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { readTask, readTasks, steerTask, taskPath, tasks } from "./actions";
import {
  CRON_PREVIEW,
  CRON_SKILLS,
  CRON_TASK,
  CRON_TASK_REPLY,
  type CronPreview,
  type CronSchedule,
  type CronTask,
  TRIGGER_TEST,
} from "./records";
import { CRON_PRESETS, CRON_TEMPLATES, cronPresetOf } from "./templates";
import { cronTime, perDay } from "./words";

const TYPING_MS = 300;
const SAVED_MS = 300;
/** Runs a day above which an interval costs noticeably, and above which a task wants a trigger command. */
const DEAR = 288;
const NEEDS_TRIGGER = 24;
const SKILL_NAME = /^[a-z0-9][a-z0-9._-]{0,63}$/;

const minutes = (id: string) => ({ id, label: id.replace(/^(\d+)m$/, "$1 分钟") });
const TIMEOUTS = [{ id: "", label: "10 分钟（缺省）" }, ...["3m", "10m", "30m", "60m"].map(minutes)];
const NOTIFY = [
  { id: "on_output", label: "有产出才通知（推荐）" },
  { id: "always", label: "每次都通知" },
  { id: "on_failure", label: "只在失败时通知" },
  { id: "off", label: "不通知" },
];

/** The installed skills, as far as they are known. */
let _skills: readonly string[] | undefined;
let _skillsUnread = false;
/** Runs a day of the schedule that was previewed last. */
let _perDay = 0;

const field = (id: string) => document.getElementById(`cron-${id}`) as HTMLInputElement;
const textOf = (id: string) => field(id).value.trim();

function skillChip(name: string, chosen: boolean): Markup {
  const missing = !!_skills && !_skills.includes(name);
  return html`<button type="button" class="cron-skill ${chosen && "on"} ${missing && "miss"}" data-skill="${name}" aria-pressed="${String(chosen)}" onclick="${on.cronToggleSkill(theElement)}"><span data-no-i18n>${name}</span>${missing && html` · <span>未装</span>`}</button>`;
}

const listIn = (field: string): string[] => field.split(" ").filter(Boolean);

/** What the chips show stands in a field of its own, in their order. */
function keepSkills(): void {
  const lit = [...document.querySelectorAll<HTMLElement>("#cron-skills .on")];
  field("chosen").value = lit.map((chip) => chip.dataset.skill!).join(" ");
}

/** What is chosen stays, also where the list of all comes later or not at all. */
function drawSkills(): void {
  const { value, defaultValue } = field("chosen");
  const chosen = listIn(value);
  const all = [...new Set([...(_skills ?? []), ...chosen])];
  const again = html`<span class="cron-note"><span class="err">没读到本机装了哪些</span> ${pressable(on.cronReadSkills(), "link-btn", "重试")}</span>`;
  draw(
    document.getElementById("cron-skills")!,
    html`${all.map((one) => skillChip(one, chosen.includes(one)))}<button type="button" class="cron-skill" onclick="${on.cronAddSkill()}">+ 其他</button>${_skillsUnread && again}`,
  );
  keepSkills();
  if (value === defaultValue) field("chosen").defaultValue = field("chosen").value;
}

async function cronReadSkills(): Promise<void> {
  const reply = await api("/api/cron/skills").catch(() => null);
  if (reply) _skills = fit(CRON_SKILLS, reply).skills;
  _skillsUnread = !_skills;
  if (document.getElementById("cron-skills")) drawSkills();
}

function cronToggleSkill(chip: HTMLElement): void {
  chip.setAttribute("aria-pressed", String(chip.classList.toggle("on")));
  keepSkills();
}

/** The hour after this one, as the field has it. */
function nextHour(): string {
  const date = new Date(Date.now() + 3_600_000);
  date.setMinutes(0);
  return `${fmtDay(date)} ${fmtHM(date)}`;
}

/** Until the daemon has said when that is. */
const UNKNOWN_TIMES = html`<span>接下来 3 次：</span>…`;

function whenHTML(schedule: CronSchedule): Markup {
  const { every, window, cron, at } = schedule;
  const input = on.cronPreviewDebounced();
  const group = (k: string, lines: Markup) => html`<div data-kind="${k}" hidden>${lines}</div>`;
  const preset = ({ label }: { label: string }, i: number) =>
    html`<button type="button" class="cron-preset" aria-pressed="false" onclick="${on.cronPickPreset(i)}">${label}</button>`;
  return html`<div class="cron-chips" id="cron-presets" role="group" aria-label="什么时候">${CRON_PRESETS.map(preset)}</div><input hidden id="cron-preset" value="${cronPresetOf(schedule)}">
    ${group(
      "every",
      html`${formLine("间隔", { id: "cron-every", value: every ?? "5m", input }, { hint: "最小 1 分钟，如 5m / 2h" })}${formLine(
        "生效时段",
        { id: "cron-window", value: window ?? "", placeholder: "09:00-22:00", input },
        { hint: "可不填" },
      )}`,
    )}
    ${group("cron", formLine("cron 表达式", { id: "cron-expr", value: cron ?? "0 9 * * 1-5", input }, { hint: "分 时 日 月 周 · 本机时区" }))}
    ${group("at", formLine("什么时候", { id: "cron-at", value: at ?? nextHour(), input }, { hint: "如 2026-09-13 09:00" }))}
    <div id="cron-preview" role="status">${UNKNOWN_TIMES}</div>
    <p id="cron-dear" class="cron-note" hidden>低于 5 分钟的间隔会明显增加 token 消耗；盯微信这类任务大多数运行是「无事可做」，可以放心用生效时段收窄。</p>`;
}

function triggerHTML(command: string): Markup {
  const example = 'python "%QUAZEL_SKILLS_ROOT%/wechat-export/new.py" --since "%QUAZEL_CRON_LAST_RUN%"';
  const code = (name: string) => html`<code data-no-i18n>${name}</code>`;
  return html`<textarea class="inp cron-code" id="cron-trigger" rows="3" aria-label="先用脚本判断" autocapitalize="none" spellcheck="false" placeholder="${example}" oninput="${on.cronTriggerWarn()}">${command}</textarea>
    <p class="cron-note"><span>到点先在工作目录里跑这条命令（不叫分身、不花 token）。</span><b>退出码 0 = 有事</b><span>，它打印的内容会原样交给分身当材料；</span><b>退出码 1 = 无事</b><span>，本次记「无事可做」就结束；其它退出码 = 触发器出错，不叫分身、记失败。环境变量：</span>${code("QUAZEL_CRON_LAST_RUN")}<span>（上次叫分身的时刻）</span>、${code("QUAZEL_CRON_WORKSPACE")}、${code("QUAZEL_SKILLS_ROOT")}<span>。让分身代建时它会按技能自带的脚本替你写好。</span></p>
    <p id="cron-warn" class="cron-note warns" hidden>这个任务一小时以内就跑一次，没写触发器的话每次到点都会叫分身、很烧 token。</p>
    <div id="cron-tried" role="status" hidden></div>${btn("试运行触发器", on.cronTriggerTest(), "plain", "play")}`;
}

function formHTML(task: CronTask): Markup {
  const { name, prompt, schedule, skills, timeout, notify, memory, trigger } = writtenOf(task);
  const part = (title: string, hint: string, body: Markup) =>
    html`<section class="cron-part"><h3><span>${title}</span>${!!hint && html`<small>${hint}</small>`}</h3>${body}</section>`;
  const isListed = TIMEOUTS.some(({ id }) => id === timeout);
  const limits = isListed ? TIMEOUTS : [...TIMEOUTS, minutes(timeout)];
  return html`<form id="cron-form" data-id="${task.id}" data-about="cron-task ${task.id}" onsubmit="return false">
    ${part("名字", "", html`<input class="inp" id="cron-name" maxlength="60" aria-label="名字" value="${name}" placeholder="比如：盯着阿棠的微信" autocomplete="off">`)}
    ${part(
      "做什么",
      "",
      html`<textarea class="inp" id="cron-prompt" rows="5" aria-label="做什么" placeholder="用你自己的话写清「做什么」和「什么不要做」">${prompt}</textarea><p class="cron-note">写清「做什么」和「什么不要做」就够了。任务有自己的工作目录，分身可以在里面留笔记跨次记事（比如别重复回同一条）。</p>`,
    )}
    ${part("什么时候", "", whenHTML(schedule))}
    ${part("先用脚本判断", "可不填 · 一小时以内的任务强烈建议填", triggerHTML(trigger.command))}
    ${part(
      "用到的技能",
      "本机已装的可直接选",
      html`<div class="cron-chips" id="cron-skills"></div><input hidden id="cron-chosen" value="${skills.join(" ")}"><p class="cron-note">没装的技能也可以先选上（会标黄），运行前言里会如实告诉分身「本机未安装」。</p>`,
    )}
    <details class="cron-more"><summary>${icon("chev")}<span>高级</span></summary>
      ${formLine("单次超时", { id: "cron-timeout", value: timeout, choices: limits })}${formLine("通知我", { id: "cron-notify", value: notify, choices: NOTIFY })}
      <p class="cron-note">通知 = 消息中心一条 + 手机推送。分身明确说「无事可做」的那些运行不算产出。模型在「我的 → 分身的大脑」里按「定时任务」阶段统一设置。</p>
      ${formLine("记住上次结果", { id: "cron-memory", checked: memory }, { hint: "把上次运行的摘要放进下次的前言里" })}</details>
    <footer class="btns">${btn("取消", on.cronCancel(), "quiet")}${btn("保存并立即运行一次", on.cronSave(true))}${btn("保存", on.cronSave(false), "main")}</footer></form>`;
}

/** Opens a stored task; without an id a new one, perhaps begun from a template. */
async function cronEdit(id = "", template = -1): Promise<void> {
  const sub = "用你自己的话写，怎么做由分身判断。";
  const body = openDrawer(id ? "编辑定时任务" : "新建定时任务", sub, nothing, undefined, true);
  if (!id) return fillIn(body, newTask(template));
  await showOnce(
    body,
    () => readTask(id),
    (task) => fillIn(body, task),
  );
}

async function fillIn(body: HTMLElement, stored: CronTask): Promise<void> {
  draw(body, formHTML(stored));
  unsaved.get(stored.id)?.();
  unsaved.delete(stored.id);
  lightPreset();
  drawSkills();
  askBeforeClosing(document.getElementById("drawer")!, () => isUnsent(FIELDS));
  if (!stored.id) field("name").focus();
  cronPreviewNow();
  await cronReadSkills();
}

function newTask(template: number): CronTask {
  const schedule = { every: "5m", window: "09:00-22:00" };
  const begun = CRON_TEMPLATES[template]?.task;
  if (!begun) return fit(CRON_TASK, { schedule });
  return fit(CRON_TASK, { ...begun, name: t(begun.name), prompt: t(begun.prompt) });
}

const presetIn = (field: string) => CRON_PRESETS[Number(field)] ?? { k: "every" };

/** -1 lights none and shows an interval as it stands. */
function lightPreset(i = Number(field("preset").value)): void {
  field("preset").value = String(i);
  const { k } = presetIn(field("preset").value);
  for (const [at, chip] of [...document.getElementById("cron-presets")!.children].entries()) {
    chip.classList.toggle("on", at === i);
    chip.setAttribute("aria-pressed", String(at === i));
  }
  for (const group of document.querySelectorAll<HTMLElement>("#cron-form [data-kind]"))
    group.hidden = group.dataset.kind !== k;
}

function cronPickPreset(i: number): void {
  lightPreset(i);
  const { every, window, cron } = CRON_PRESETS[i]!;
  if (every !== undefined) field("every").value = every;
  if (window !== undefined) field("window").value = window;
  if (cron !== undefined) field("expr").value = cron;
  sayHowOften(0);
  cronPreviewNow();
}

function scheduleIn({ text }: Standing): CronSchedule {
  const { k } = presetIn(text("cron-preset"));
  // Pinyin writes the colon and the comma as wide as its letters.
  const typed = (id: string) => text(`cron-${id}`).normalize("NFKC").trim();
  if (k === "cron") return { cron: typed("expr") };
  return k === "at" ? { at: typed("at") } : { every: typed("every"), window: typed("window") };
}

let _typing: ReturnType<typeof setTimeout> | undefined;

/** What stands there speaks of the schedule before this one. */
function forgetPreview(): void {
  ask();
  drawChanged(document.getElementById("cron-preview")!, UNKNOWN_TIMES);
}

function cronPreviewDebounced(): void {
  forgetPreview();
  clearTimeout(_typing);
  _typing = setTimeout(cronPreviewNow, TYPING_MS);
}

const ask = latest();

/** Shows what the daemon makes of the schedule; of several answers only the latest counts. */
async function cronPreviewNow(): Promise<void> {
  const box = document.getElementById("cron-preview");
  if (!box) return;
  clearTimeout(_typing);
  forgetPreview();
  const isLatest = ask();
  const { schedule } = standingIn(FIELDS);
  const reply = await query("/api/cron/preview", { schedule }).catch((failure) => ({
    error: messageOf(failure),
  }));
  if (!isLatest() || !box.isConnected) return;
  const preview = fit(CRON_PREVIEW, reply);
  drawChanged(box, previewHTML(preview, schedule));
  if (preview.ok) sayHowOften(preview.per_day, !!schedule.every);
}

function sayHowOften(perDay: number, isInterval = false): void {
  _perDay = perDay;
  document.getElementById("cron-dear")!.hidden = !isInterval || perDay <= DEAR;
  cronTriggerWarn();
}

function previewHTML({ ok, error, describe, upcoming, per_day }: CronPreview, { at }: CronSchedule): Markup {
  if (!ok) return html`<span class="err" ${!!error && "data-no-i18n"}>${error || "时间设置无效"}</span>`;
  const times = upcoming.slice(0, 3).map(cronTime);
  return html`<span><span>${describe}</span> · <span>接下来 3 次：</span><b>${times.join(" · ") || "—"}</b></span><b>${at === undefined ? perDay(per_day) : "1 次"}</b>`;
}

function cronTriggerWarn(): void {
  document.getElementById("cron-warn")!.hidden = _perDay <= NEEDS_TRIGGER || textOf("trigger") !== "";
}

const tries = latest();

/** Runs the command once, without calling the Vozud. */
async function cronTriggerTest(): Promise<void> {
  const command = textOf("trigger");
  if (!command) return toast("先填一条命令", "error");
  const box = document.getElementById("cron-tried")!;
  const task_id = document.getElementById("cron-form")!.dataset.id;
  const isLatest = tries();
  box.hidden = false;
  draw(box, html`<span>试运行中…</span>`);
  const show = (markup: Markup): boolean => {
    if (isLatest()) draw(box, markup);
    return box.isConnected;
  };
  const reply = await deed(
    "触发器没试成",
    (send) => send("/api/cron/trigger-test", "POST", { command, task_id }),
    {
      at: (why) => show(html`<span class="err" data-no-i18n>${why}</span>`),
      // A result is kept nowhere.
      look: new Look(async () => new Error(t("连接断了，没等到结果。这条命令可能已经跑过一遍。"))),
    },
  );
  if (reply) show(triedHTML(reply));
}

function triedHTML(reply: unknown): Markup {
  const { verdict, exit, error, output, stderr, ms } = fit(TRIGGER_TEST, reply);
  const reason = error ? html`<span data-no-i18n>${error}</span>` : html`<span>退出码 ${exit}</span>`;
  const outcome =
    verdict === "has_work"
      ? html`<b>退出码 0 · 有事</b><span>，会叫分身</span>`
      : verdict === "nothing"
        ? html`<b>退出码 1 · 无事</b><span>，不叫分身</span>`
        : html`<span class="err"><b>出错</b>：${reason}</span>`;
  const lines = output.split("\n").filter((line) => line.trim()).length;
  const said = (text: string, look = "") => !!text && html`<pre class="${look}" data-no-i18n>${text}</pre>`;
  return html`<p><span>试运行结果：</span>${outcome} · ${fmtMs(ms) || "0ms"}${lines > 0 && html` · <span>输出 ${lines} 行</span>`}</p>${said(output)}${said(stderr, "err")}`;
}

async function cronAddSkill(): Promise<void> {
  const answer = await uiPrompt({
    title: "加一个技能",
    body: html`填技能中心里的名字（如 wechat-renmai）。没装的会标黄，运行时如实告诉分身。`,
    placeholder: "skill 名",
  });
  const name = answer?.trim().toLowerCase();
  const host = document.getElementById("cron-skills");
  if (!name || !host) return;
  if (!SKILL_NAME.test(name)) return toast("技能名只能是小写字母、数字和 . _ -", "error");
  // One that is there already is the owner's to choose.
  if (host.querySelector(`[data-skill="${name}"]`)) return;
  host.prepend(element(skillChip(name, true)));
  keepSkills();
}

const cronCancel = (): void => closeDrawer();

type Written = ReturnType<typeof writtenOf>;

/** What the owner may write in a task. */
const writtenOf = ({ memory = true, notify = "on_output", ...task }: CronTask) => {
  const { name, prompt, schedule, skills, timeout, trigger } = task;
  return { name, prompt, schedule, skills, timeout, notify, memory, trigger };
};

const FIELDS: Fields<Written> = {
  name: ({ text }) => text("cron-name"),
  prompt: ({ text }) => text("cron-prompt"),
  schedule: scheduleIn,
  skills: ({ text }) => listIn(text("cron-chosen")),
  timeout: ({ text }) => text("cron-timeout"),
  notify: ({ text }) => text("cron-notify"),
  memory: ({ ticked }) => ticked("cron-memory"),
  trigger: ({ text }) => ({ command: text("cron-trigger") }),
};

interface Saving {
  /** The task then runs. */
  runs: boolean;
  /** The owner has pressed again since. */
  again: boolean;
}
/** By form. */
const saving = new WeakMap<Element, Saving>();

/**
 * What was typed stays until the daemon has taken it. Pressed again before a new task is there, it makes no second one, but
 * then saves what has been written since.
 */
async function cronSave(runAfter: boolean): Promise<void> {
  const form = document.getElementById("cron-form")!;
  const begun = saving.get(form);
  const wish: Saving = { runs: runAfter || begun?.runs === true, again: false };
  if (begun && !form.dataset.id) {
    Object.assign(begun, { ...wish, again: true });
    return;
  }
  saving.set(form, wish);
  let saved = "";
  try {
    do {
      wish.again = false;
      saved = await saveOnce(form, wish.runs);
    } while (saved && wish.again && form.isConnected);
  } finally {
    if (saving.get(form) === wish) saving.delete(form);
  }
  if (saved && wish.runs) await steerTask(saved, "run", "已开始运行");
  else if (saved) pageAfter(SAVED_MS, reread);
}

/** By task ("" for a new one), what is sent and not saved yet, or couldn't be. The next form begins with it. */
const unsaved = new Map<string, () => void>();

/** By form, a new task whose answer got lost, and those that were there before. It may be there all the same. */
const unanswered = new WeakMap<Element, { sent: Written; before: readonly CronTask[] }>();

/** The id of the task that the form has made unheard; "" when there is none. */
async function madeUnheard(form: Element): Promise<string> {
  const lost = unanswered.get(form);
  if (!lost) return "";
  const { sent, before } = lost;
  const isIt = ({ id, name, prompt }: CronTask) =>
    name === sent.name.trim() && prompt === sent.prompt.trim() && !before.some((task) => task.id === id);
  return (await readTasks()).tasks.find(isIt)?.id ?? "";
}

/** Whether a task that is to run once never would, by the daemon's clock. What it doesn't say, it may still refuse. */
async function isOver(schedule: CronSchedule): Promise<boolean> {
  if (schedule.at === undefined) return false;
  const reply = await query("/api/cron/preview", { schedule }).catch(() => ({}));
  const { ok, upcoming } = fit(CRON_PREVIEW, reply);
  return ok && upcoming.length === 0;
}

/** The task's id; nothing when it couldn't be saved. What runs now as well may have its time behind it. */
async function saveOnce(form: HTMLElement, runs: boolean): Promise<string> {
  const known = form.dataset.id ?? "";
  const isNew = known === "";
  const there = tasks.known;
  const written = standingIn(FIELDS);
  const again = remember(FIELDS, isNew);
  unsaved.set(known, again);
  let id = form.dataset.id ?? "";
  const isSaved = await saveTouched("定时任务没保存：{message}", FIELDS, {
    sets: isNew ? undefined : taskPath(known),
    async read() {
      // Nobody gets the same task twice because the connection broke.
      id ||= await madeUnheard(form);
      return id ? writtenOf(await readTask(id)) : {};
    },
    async save(send, task, { schedule }) {
      // In January one writes last year's date, and the full hour that was suggested passes while one writes.
      if (schedule && !runs && (await isOver(schedule))) throw new Error(t("这个时间已经过了"));
      const reply = id
        ? await send(taskPath(id), "PUT", task)
        : await send("/api/cron/tasks", "POST", { ...written, ...task });
      id = fit(CRON_TASK_REPLY, reply).task.id;
    },
    look: isNew
      ? new Look(async () => {
          unanswered.set(form, { sent: written, before: there });
          id = await madeUnheard(form);
          return id || false;
        })
      : undefined,
  });
  if (unsaved.get(known) === again && (isSaved || form.isConnected)) unsaved.delete(known);
  if (!isSaved) return "";
  if (isNew) tasks.made = id;
  toast(t(isNew ? "已创建「{name}」" : "已保存「{name}」", { name: written.name.trim() }), "success");
  // The owner may have gone on writing, and that belongs to the same task.
  form.dataset.id = id;
  // Or the same words stand in a form that was opened while they were on their way.
  const open = document.getElementById("cron-form");
  const isSame = () => JSON.stringify(standingIn(FIELDS)) === JSON.stringify(written);
  if (open && (open === form || open.dataset.id === known) && isSame()) closeDrawer();
  return id;
}

export const on = expose({
  cronEdit,
  cronCancel,
  cronPickPreset,
  cronPreviewDebounced,
  cronTriggerWarn,
  cronTriggerTest,
  cronToggleSkill,
  cronAddSkill,
  cronReadSkills,
  cronSave,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
