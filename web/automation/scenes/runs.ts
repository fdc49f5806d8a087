// Runs of scenes, drawn into their messages in the conversation. The daemon moves them; the owner chooses, confirms, and
// can stop them.

import { waitingDots } from "../../chat/message/streaming";
import { type Exposed, expose } from "../../core/by-name";
import { mdActivity } from "../../core/drawing/markdown";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { asRead } from "../../core/requests/as-read";
import { type ApiError, api } from "../../core/requests/daemon";
import { deed, hasBecome, type Send } from "../../core/requests/deed";
import { forgetWords, setAside } from "../../core/requests/unsaved";
import { fit } from "../../core/shape";
import { messageOf, toast } from "../../core/toasts/toast";
import { SCENE_RUN, type SceneRun } from "./records";

/** Each as it was read last. */
export const runs = new Map<string, SceneRun>();
/** The poll of each run that has one; a poll whose turn is over ends by itself. */
const polls = new Map<string, object>();
/** Runs whose steps are shown. */
const openSteps = new Set<string>();

/**
 * The pause between the end of one read and the start of the next. Reads of one poll therefore
 * never overlap, and a slow daemon is asked less often: with a read of 500 ms, a run is asked for
 * about every two seconds.
 */
const AGAIN_MS = 1500;

/**
 * The same run may be drawn in several places, so callers go through all of them. The id is
 * escaped because it stands inside a selector. An empty result means that the run has left the
 * page, which is what ends its poll.
 */
const blocksOf = (id: string) =>
  document.querySelectorAll<HTMLElement>(`[data-scene-run="${CSS.escape(id)}"]`);

/**
 * A status that isn't one of these three, even one unknown here, counts as unfinished, so the run
 * goes on being followed.
 */
const isDone = ({ status }: SceneRun): boolean => ["ok", "fail", "stopped"].includes(status);
/** While it writes down how it did it, there is still something to come. */
const isSettled = (run: SceneRun | undefined): boolean => !!run && isDone(run) && !run.drafting;

/**
 * Rejects when the request fails; follow then decides whether to try again.
 */
const readRun = async (id: string): Promise<SceneRun> =>
  fit(SCENE_RUN, await api(`/api/scenes/run?id=${encodeURIComponent(id)}`));

/** Draws a run and follows it for as long as it is on the page and something may happen in it. */
function scnRunWatch(id: string): void {
  // Paints what is remembered before anything is asked, so a message that is drawn again shows its
  // run at once. With nothing remembered this does nothing and the message keeps its body until
  // the first read.
  scnRunPaint(id);
  // A second block of the same run starts no second poll, as the running one paints every block it
  // finds.
  if (!polls.has(id) && !isSettled(runs.get(id))) scnRunRewatch(id);
}

/** Follows a run anew; resolves as soon as it is known how it stands now. */
const scnRunRewatch = (id: string): Promise<void> => new Promise((known) => void follow(id, known));

/**
 * Calls known on each successful read and once more at the end; only the first call counts, since
 * it resolves a promise.
 */
async function follow(id: string, known: () => void): Promise<void> {
  // An empty object serves as a token: it equals nothing but itself, so a poll can tell whether
  // the entry in polls is still its own. Setting a new one is all it takes to end an older poll.
  const turn = {};
  polls.set(id, turn);
  const isMine = () => polls.get(id) === turn;
  while (isMine() && blocksOf(id).length > 0) {
    try {
      const run = await readRun(id);
      // While the read was under way, an answer may have started a newer poll. A state from before
      // that answer must not get back into runs, where it would show the old question again.
      if (!isMine()) break;
      runs.set(id, run);
      scnRunPaint(id);
      // Comes after the run is stored, because whoever waits for it looks in runs next.
      known();
      // A run with status "ok" that is still drafting isn't settled, so the loop goes on until the
      // draft is there.
      if (isSettled(run)) break;
    } catch (failure) {
      // A refusal stays; everything else passes.
      if (isRefusal(failure)) {
        // Once something has been read, the last known state stays on the page instead of being
        // replaced by the message.
        if (isMine() && !runs.has(id)) sayWhyNot(id, failure);
        break;
      }
    }
    // Failures that may pass wait here too, so an unreachable daemon isn't asked in a tight loop.
    await new Promise((done) => setTimeout(done, AGAIN_MS));
  }
  // Without the check, a poll that was replaced would remove the entry of its successor and so end
  // that one as well.
  if (isMine()) polls.delete(id);
  // Needed for the ways out without a successful read, such as a refusal or a run no longer on the
  // page; otherwise answer would wait forever.
  known();
}

/**
 * A failure that carries no status counts as 0 and is tried again, as is 503; 404 ends the poll.
 */
function isRefusal(failure: unknown): boolean {
  const { status = 0 } = failure as Partial<ApiError>;
  return status >= 400 && status < 500;
}

function sayWhyNot(id: string, failure: unknown): void {
  for (const block of blocksOf(id))
    drawChanged(block, html`<p class="scn-soft" data-no-i18n>${messageOf(failure)}</p>`);
}

function scnRunPaint(id: string): void {
  const run = runs.get(id);
  if (!run) return;
  for (const block of blocksOf(id)) {
    // The owner may be in the middle of choosing among the very same.
    const choice = block.querySelector<HTMLElement>(".scn-scope");
    // The question is the same as long as the clusters keep their id, who and title. If one grows
    // from 2 messages to 3, just the text beside its box is redrawn, and ticks and typed words
    // stay. The element is sure to be found because the ids are part of the question that was
    // compared.
    if (choice?.dataset.question === questionOf(run)) {
      for (const one of run.scope.clusters)
        drawChanged(choice.querySelector(`[data-cid="${CSS.escape(one.id)}"] + span`)!, clusterHTML(one));
      continue;
    }
    // Runs before drawChanged, while the old form with the owner's entries is still in the block.
    // It concerns a new choice that takes the place of another one, not a run that has moved on to
    // a different status.
    if (choice && run.status === "scoping") setAside(choice);
    drawChanged(block, runHTML(run));
  }
}

/**
 * For text that comes with the run. It is marked so that it isn't translated, unlike the fixed
 * words around it.
 */
const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;

function stepsHTML({ id, steps, preflight, auth, asking }: SceneRun): Markup {
  const row = (look: string, text: Part) => html`<li class="${look}">${text}</li>`;
  // Gives false for an empty list, so that no heading stands there without anything after it.
  const named = (word: string, labels: readonly string[]) =>
    labels.length > 0 && row("ok", html`<span>${word}</span>${own(labels.join(" · "))}`);
  const passed = preflight.filter(({ ok }) => ok).map(({ label }) => label);
  // Steps still to come are left out. A step that asks shows the run's question, or its own words
  // if there is none. Any status besides "ok" and "run" looks like a failure. Words and note are
  // joined by a dot, and an empty note leaves no dot behind.
  const done = steps
    .filter(({ status }) => status !== "todo")
    .map(({ say, status, note }) =>
      status === "ask"
        ? row("ask", html`<span>等你确认：</span>${own(asking || say)}`)
        : row(["ok", "run"].includes(status) ? status : "fail", own([say, note].filter(Boolean).join(" · "))),
    );
  const agreed = auth.map(({ label }) => label);
  // The list is in the page even when closed, so scnProcToggle can open it without drawing the run
  // again. openSteps keeps the state across redraws.
  return html`<ul class="scn-steps" ${!openSteps.has(id) && "hidden"}>${named("开始前检查：", passed)}${named("你点开始时同意：", agreed)}${done}</ul>`;
}

const toggleHTML = (id: string): Markup => {
  const open = openSteps.has(id);
  return html`<button type="button" class="link-btn scn-toggle" aria-expanded="${String(open)}" onclick="${on.scnProcToggle(id)}">${open ? "收起" : "处理过程"}</button>`;
};

function runningHTML(run: SceneRun): Markup {
  const { id, steps, live } = run;
  // Between steps, or before the first, none has the status "run"; the line then speaks of the
  // checks before the start.
  const step = steps.find(({ status }) => status === "run")?.say;
  const now = step
    ? html`<span class="cut" title="${step}" data-no-i18n>${step}</span>`
    : html`<span class="cut">开始前检查</span>`;
  const lines = html`<div class="scn-live" data-no-i18n>${live.map((line) => html`<p>${line}</p>`)}</div>`;
  return html`<div class="ma-handoff-wait has-step" data-unsaid>${waitingDots}${now}${toggleHTML(id)}<button type="button" class="link-btn ma-handoff-stop" onclick="${on.scnRunStop(id)}">停止</button></div>${live.length > 0 && lines}`;
}

const prepared = (text: string): Part =>
  !!text && html`<div class="md" data-no-i18n>${mdActivity(text)}</div>`;

type Cluster = SceneRun["scope"]["clusters"][number];
/**
 * Leaves out the number of messages, the reasons and the example, which may change while the owner
 * is choosing.
 */
const nameOf = ({ id, who, title }: Cluster): string => [id, who, title].join(" ");

/** Tells what a run asks apart: two questions may have the same words. One more message of the same kind is the same question. */
const questionOf = ({ status, steps, asking, output, scope }: SceneRun): string =>
  JSON.stringify(
    status === "scoping"
      ? scope.clusters.map(nameOf)
      : [status, steps.findIndex((step) => step.status === "ask"), asking, output],
  );

/**
 * The box isn't part of this markup, so scnRunPaint can redraw the text without touching the tick.
 */
function clusterHTML({ who, title, n, whys, eg }: Cluster): Markup {
  const reasons = whys.filter(Boolean);
  return html`<b data-no-i18n>${who}</b> ${own(title)}<small>${n} 条</small>${reasons.length > 0 && html`<small class="scn-whys" data-no-i18n>${reasons.map((why) => html`<i>${why}</i>`)}</small>`}${!!eg && html`<small class="cut" data-no-i18n>${eg}</small>`}`;
}

function askingHTML(run: SceneRun): Markup {
  const { id, output, asking } = run;
  // The question is written into the button when it is drawn. A click thus carries what the owner
  // had in front of them, even if the run has moved on since.
  const say = (word: string, ok: boolean, look?: "main") =>
    btn(word, on.scnRunConfirm(id, ok, questionOf(run)), look);
  return html`${prepared(output)}<p class="scn-asks" ${!!asking && "data-no-i18n"}>${asking || "要继续吗？"}</p><div class="btns" data-for-good>${say("不了", false)}${say("确认", true, "main")}</div>`;
}

function doneHTML({ id, output, app, app_label, draft, draft_state }: SceneRun): Markup {
  const open = html`<span>打开应用</span> · ${own(app_label || app)}`;
  // A draft may also be just true; then the offer to keep it appears without a description.
  const method = typeof draft === "string" ? draft : "";
  const keep = html`<div class="scn-draft">${prepared(method)}<span>这次的做法记下来，下次照着办？</span>${btn("不用", on.scnRunDraft(id, false), "quiet")}${btn("记下", on.scnRunDraft(id, true))}</div>`;
  const kept = draft_state === "saved" ? "做法记下了，下次照着办" : draft_state === "no" && "好，不记";
  // The offer stands as long as there is a draft and draft_state is empty. After that a line tells
  // the decision for "saved" or "no", and nothing is shown for other values.
  return html`${output ? prepared(output) : html`<p>办成了。</p>`}${!!app && btn(open, `#/appui/${encodeURIComponent(app)}`, "plain", "apps")}${draft && !draft_state ? keep : !!kept && html`<p class="scn-soft">${kept}</p>`}`;
}

function failedHTML({ id, reason, steps, shot }: SceneRun): Markup {
  const address = `/api/scenes/run/shot?id=${encodeURIComponent(id)}`;
  // The run's own reason goes first, then the note of the first failed step that has one. With
  // neither, only the closing sentence is left.
  const why = reason || steps.find(({ status, note }) => status === "fail" && note)?.note || "";
  const picture = html`<a class="scn-shot" href="${address}" target="_blank" rel="noopener"><img src="${address}" alt="手机停下时的样子"></a>`;
  return html`${shot && picture}${prepared(why)}<p>${shot ? "我先停下了，没有再往下点。你看一眼手机。" : "我先停下了。"}</p>`;
}

function scopeHTML(run: SceneRun): Markup {
  const { id, scope } = run;
  const { auto_n, clusters } = scope;
  // A single cluster needs no choosing: its box is hidden but still drawn, because repainting
  // finds the text through it. The buttons then either stop the run or submit it with all set.
  const single = clusters.length === 1;
  const follow = html`oninput="${on.scnScopeSync(id)}"`;
  const head = html`${auto_n > 0 && html`<span>已按你以前的规矩理好了 <b>${auto_n}</b> 条，</span>`}<span>${single ? "这条拿不准，处理吗：" : "这几条拿不准，先处理哪些："}</span>`;
  const row = (one: Cluster) => {
    // The span has to follow the box directly, since scnRunPaint looks for it as the next sibling.
    const box = html`<input type="checkbox" id="scn-pick-${id}-${one.id}" data-about="scene ${id} ${nameOf(one)}" data-cid="${one.id}" ${one.on && "checked"} ${single && "hidden"} ${follow}>`;
    const about = html`${box}<span>${clusterHTML(one)}</span>`;
    return single
      ? html`<div class="scn-cluster">${about}</div>`
      : html`<label class="scn-cluster">${about}</label>`;
  };
  const hint = single ? "补一句细化，比如：就说让我回来再谈" : "补一句细化，比如：客户的只挑报过价的";
  // Goes both into the form, where scnRunPaint compares it, and into the buttons, where answer
  // does.
  const question = questionOf(run);
  const buttons = single
    ? html`${btn("先不管", on.scnRunStop(id))}${btn("处理", on.scnScopeSubmit(id, true, question), "main")}`
    : html`${btn("这次全处理", on.scnScopeSubmit(id, true, question))}${btn("就处理选中的", on.scnScopeSubmit(id, false, question), "main", undefined, html`data-chosen`)}`;
  return html`<div class="scn-scope" data-about="scene ${id}" data-question="${question}"><p>${head}</p>${clusters.map(row)}<textarea class="inp" id="scn-refine-${id}" rows="2" placeholder="${hint}" aria-label="${hint}" ${follow}></textarea>
    <label class="scn-learn"><span>以后这类照我这次选的办，不用再问我</span><input type="checkbox" role="switch" class="sw"></label><div class="btns" data-for-good>${buttons}</div></div>`;
}

const STATES: Readonly<Record<string, (run: SceneRun) => Markup>> = {
  running: runningHTML,
  scoping: scopeHTML,
  asking: askingHTML,
  ok: doneHTML,
  fail: failedHTML,
  stopped: ({ reason }) => html`<p ${!!reason && "data-no-i18n"}>${reason || "停下了"}</p>`,
};

/**
 * A status without an entry in STATES draws nothing above the steps. The running view has the
 * toggle in its own line, so it isn't added a second time.
 */
function runHTML(run: SceneRun): Markup {
  return html`${STATES[run.status]?.(run)}${run.status !== "running" && toggleHTML(run.id)}${stepsHTML(run)}`;
}

/** In place, so that what the owner is filling in above the steps stays. */
function scnProcToggle(id: string): void {
  // Set.delete tells whether the id was there: if it was, the steps were open and are now closed;
  // if not, the id is added.
  const open = !openSteps.delete(id);
  if (open) openSteps.add(id);
  for (const block of blocksOf(id)) {
    block.querySelector<HTMLElement>(".scn-steps")!.hidden = !open;
    const button = block.querySelector(".scn-toggle")!;
    button.setAttribute("aria-expanded", String(open));
    button.textContent = open ? "收起" : "处理过程";
  }
}

interface Choice {
  readonly picks: readonly string[];
  readonly refine: string;
  readonly learn: boolean;
}

/**
 * Without a form on the page, this gives an empty choice instead of failing.
 */
function choiceIn(id: string): Choice {
  const card = document.querySelector(`[data-scene-run="${CSS.escape(id)}"] .scn-scope`);
  const ticked = card?.querySelectorAll<HTMLInputElement>("[data-cid]:checked") ?? [];
  return {
    picks: [...ticked].map(({ dataset }) => dataset.cid!),
    refine: card?.querySelector<HTMLTextAreaElement>(".inp")?.value.trim() ?? "",
    learn: card?.querySelector<HTMLInputElement>(".sw")?.checked ?? false,
  };
}

/**
 * The switch for learning doesn't count, as by itself it says nothing about what to do this time.
 */
const isEmpty = ({ picks, refine }: Choice): boolean => picks.length === 0 && refine === "";

/**
 * Runs on every input in the form. A single cluster has no button marked data-chosen, so nothing
 * happens there.
 */
function scnScopeSync(id: string): void {
  const none = isEmpty(choiceIn(id));
  for (const block of blocksOf(id)) {
    const button = block.querySelector<HTMLButtonElement>("[data-chosen]");
    if (button) button.disabled = none;
  }
}

const UNHEARD = "你的决定没送到";

/**
 * Sends the owner's word on a question as they have read it, or ends the run. The run then tells what came of it, and without an
 * answer whether it has arrived.
 */
async function answer(
  id: string,
  path: "scope" | "confirm" | "stop",
  body: object,
  question?: string,
): Promise<void> {
  // Kept here because read removes the entry from runs, and the comparison still needs the state
  // before the answer.
  const before = runs.get(id);
  // Drops a click on a question that is no longer the current one, before anything is sent.
  // Stopping passes no question and so isn't held back by this.
  if (question !== undefined && (!before || questionOf(before) !== question)) return;
  let run: SceneRun | undefined;
  const read = async () => {
    // What stands there is over, and the next question isn't known yet: nothing must be agreed to meanwhile.
    runs.delete(id);
    // Takes over from the poll that is running, whose late result is then ignored. Afterwards the
    // run may still be missing, if it was refused or has left the page.
    await scnRunRewatch(id);
    run = runs.get(id);
    return run;
  };
  const tell = async (send: Send) => {
    // Reads the run from the daemon once more, since the remembered state may be older than the
    // last pause between polls.
    if (question !== undefined) await asRead(question, async () => questionOf(await readRun(id)));
    return send(`/api/scenes/run/${path}`, "POST", { id, ...body });
  };
  // Stopping has arrived once the run is over, whatever ended it. Any other answer has arrived
  // once the question differs, for instance when "scoping" has turned into "running".
  const isHeard = (now: SceneRun, was: SceneRun) =>
    path === "stop" ? isDone(now) : questionOf(now) !== questionOf(was);
  const done = await deed(UNHEARD, tell, {
    look: hasBecome(before, read, isHeard),
    stops: path === "stop",
    // Another answer to the same question must not reach the next one.
    sets: `scene ${id}`,
  });
  // What the owner typed is given up only when the answer went through; after a failure it is
  // still theirs to send again.
  if (done) for (const block of blocksOf(id)) forgetWords(block);
  // If read hasn't run yet, or found nothing, the state from before the answer is dropped now and
  // the run followed anew.
  if (!run) await read();
}

async function scnScopeSubmit(id: string, all: boolean, question: string): Promise<void> {
  const choice = choiceIn(id);
  // Checked here as well as in scnScopeSync, which acts only on input. Handling everything needs
  // neither a tick nor a word.
  if (!all && isEmpty(choice)) return toast("先挑几簇，或补一句细化", "error");
  await answer(id, "scope", { ...choice, all }, question);
}

const scnRunConfirm = (id: string, ok: boolean, question: string): Promise<void> =>
  answer(id, "confirm", { ok }, question);

/**
 * Serves both the stop link of a running scene and the button that leaves a single cluster alone.
 */
const scnRunStop = (id: string): Promise<void> => answer(id, "stop", {});

/**
 * Differs from answer in that the reply itself is a run: it is stored and painted directly, with
 * no new poll. If no reply comes, a fresh read with a draft_state that isn't empty shows that the
 * decision has arrived.
 */
async function scnRunDraft(id: string, save: boolean): Promise<void> {
  const run = await deed(
    UNHEARD,
    async (send) => fit(SCENE_RUN, await send("/api/scenes/run/draft", "POST", { id, save })),
    {
      look: hasBecome(
        runs.get(id),
        () => readRun(id),
        (run) => run.draft_state !== "" && run,
      ),
    },
  );
  // Without a result nothing is redrawn, so the offer and its buttons stay.
  if (!run) return;
  // Has to come before painting, which takes the run from here.
  runs.set(id, run);
  scnRunPaint(id);
}

/**
 * The markup above uses these for its handlers, and early.ts reaches scnRunWatch by name. The
 * functions above may mention this constant because they read it when called, after the module has
 * loaded.
 */
const on = expose({
  scnRunWatch,
  scnProcToggle,
  scnScopeSync,
  scnScopeSubmit,
  scnRunConfirm,
  scnRunDraft,
  scnRunStop,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
