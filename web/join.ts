// Joining: the Vozud that lives on another device comes to this one, with the six digits that the other device shows. The
// daemon does it; the page follows it until the daemon has restarted, and then leads to sign-in.

import { joinBegun } from "./account/join/begun";
import { goesOn, JOIN_STATUS, type JoinStatus } from "./account/join/records";
import { SyncProgress, type SyncProgressRec } from "./account/progress";
import { ask, Refused } from "./account/request";
import { PANEL_PAGE } from "./core/address";
import "./core/input/double-click";
import { draw, html } from "./core/markup";
import { fit } from "./core/shape";

const POLL_MS = 1500;
const HEALTH_MS = 800;
/** The daemon has been there all this time: the restart was over before anybody looked. */
const SURELY_UP_MS = 8000;
const LEAVES_MS = 300;
const WRONG_MS = 400;
/** What is asked again anyway need not be waited for. */
const LIMIT_MS = 5000;

const $ = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const field = $<HTMLInputElement>("code");

const join = {
  /** This device's panel is signed in. */
  authed: false,
  /** There was a Vozud here before, and nobody signed in to it; so it is taken to be until the daemon has answered. */
  wasLocked: true,
  /** The other device, once it has said its name. */
  from: "",
  progress: undefined as SyncProgressRec | undefined,
  detailOpen: false,
};

const fromWizard = new URLSearchParams(location.search).get("from") === "onboarding";

type StillWanted = () => boolean;
let stopFollowing = () => {};

/** Looks again and again, each time after the last answer. One thing at a time is followed. */
function follow(look: (isWanted: StillWanted) => Promise<void>, ms: number, first = ms): void {
  stopFollowing();
  let isWanted = true;
  let timer: ReturnType<typeof setTimeout>;
  const again = async () => {
    await look(() => isWanted);
    if (isWanted) timer = setTimeout(again, ms);
  };
  timer = setTimeout(again, first);
  stopFollowing = () => {
    isWanted = false;
    clearTimeout(timer);
  };
}

const readStatus = async (): Promise<JoinStatus> =>
  fit(JOIN_STATUS, await ask("/api/account/join/status", { ms: LIMIT_MS }));

const cancel = (): Promise<unknown> =>
  ask("/api/account/join/cancel", { method: "POST", body: {}, ms: LIMIT_MS }).catch(() => {});

function showInput(error = ""): void {
  stopFollowing();
  join.progress = undefined;
  showMore(false);
  $("v-input").hidden = false;
  $("v-run").hidden = true;
  $("retry").hidden = true;
  $("input-err").textContent = error;
  field.value = "";
  setSending(false);
  field.focus();
  if (!error) return;
  field.classList.add("wrong");
  setTimeout(() => field.classList.remove("wrong"), WRONG_MS);
}

function setSending(isSending: boolean): void {
  field.disabled = isSending;
  $<HTMLButtonElement>("submit").disabled = isSending;
  $("submit").ariaBusy = String(isSending);
}

type Tone = "going" | "fine" | "soon" | "failed";

function setState(tone: Tone, text: string): void {
  $("v-input").hidden = true;
  $("v-run").hidden = false;
  $("state").className = tone;
  $("state").textContent = text;
}

/** Whether there are details to look at; without them they are closed. */
function showMore(isThere: boolean): void {
  $("more").hidden = !isThere;
  if (!isThere) join.detailOpen = false;
  drawDetail();
}

function drawDetail(): void {
  const { detailOpen, progress, from } = join;
  $("more").textContent = detailOpen ? "收起" : "查看详情";
  $("more").setAttribute("aria-expanded", String(detailOpen));
  $("sync").hidden = !detailOpen;
  const name = from ? html`<b>${from}</b>` : "另一台设备";
  const contacting = html`<div class="sp"><div class="sp-head">正在联系 ${name}…</div>${SyncProgress.bar()}</div>`;
  draw($("sync"), detailOpen ? (progress ? SyncProgress.html(progress, { from }) : contacting) : html``);
}

/** Shows how the join is getting on, and says whether it still is. */
function render(status: JoinStatus): boolean {
  const { state, from, error } = status;
  join.from = from.name || join.from;
  switch (state) {
    case "idle":
      showInput();
      return false;
    case "done":
    case "restarting":
      enterRestarting();
      return false;
    case "expired":
      over("soon", error || "配对码已过期，请在另一台设备上重新「添加设备」");
      return false;
    case "failed":
      over("failed", error || "加入失败");
      return false;
    case "waiting":
    case "receiving":
    case "importing":
      join.progress = progressOf(status) ?? join.progress;
      setState("going", "正在同步数据…");
      showMore(true);
      return true;
    default:
      setState("going", state);
      return true;
  }
}

function progressOf({
  state,
  progress,
  received_bytes,
  total_bytes,
}: JoinStatus): SyncProgressRec | undefined {
  const known =
    progress ?? (received_bytes > 0 || total_bytes > 0 ? { received_bytes, total_bytes } : undefined);
  return known && { ...known, stage: known.stage || (state === "importing" ? state : "receiving") };
}

function over(tone: Tone, why: string): void {
  stopFollowing();
  showMore(false);
  setState(tone, why);
  $("retry").hidden = false;
}

/** Shows a join, and follows it while it goes on. The browser's own way back then leads out of it first. */
function enterJoin(status: JoinStatus): void {
  joinBegun.set("1");
  if (!history.state) history.pushState({ joins: true }, "");
  if (render(status)) follow(poll, POLL_MS);
}

async function poll(isWanted: StillWanted): Promise<void> {
  try {
    const status = await readStatus();
    // It may all have happened while the page slept: the daemon has restarted and knows of no join.
    const isOver = status.state === "idle" && !join.wasLocked && (await isLocked());
    if (!isWanted()) return;
    if (isOver) enterRestarting();
    else render(status);
  } catch (failure) {
    // Older daemons ask for a session as soon as the Vozud is here.
    if (isWanted() && asksSignIn(failure)) enterRestarting();
  }
}

function enterRestarting(): void {
  let wasDown = false;
  let upSince = 0;
  showMore(false);
  $("back").hidden = true;
  $("retry").hidden = true;
  setState("fine", "正在进入…");
  follow(
    async (isWanted) => {
      const isUp = await ask("/api/health", { ms: LIMIT_MS }).then(
        () => true,
        () => false,
      );
      if (!isWanted()) return;
      wasDown ||= !isUp;
      upSince = isUp ? upSince || Date.now() : 0;
      if (!isUp || !(wasDown || Date.now() - upSince > SURELY_UP_MS)) return;
      stopFollowing();
      joinBegun.clear();
      setTimeout(() => location.replace("/login.html"), LEAVES_MS);
    },
    HEALTH_MS,
    0,
  );
}

async function submitCode(): Promise<void> {
  if (field.disabled) return;
  if (field.value.length !== 6) {
    $("input-err").textContent = "配对码是 6 位数字";
    return field.focus();
  }
  const body = { code: field.value };
  setSending(true);
  $("input-err").textContent = "";
  try {
    // The other device is asked meanwhile, which may take its time.
    const reply = await ask("/api/account/join/start", { method: "POST", body });
    const isStatus = typeof (reply as { state?: unknown } | null)?.state === "string";
    // Otherwise the next look tells.
    enterJoin(fit(JOIN_STATUS, isStatus ? reply : { state: "waiting" }));
  } catch (failure) {
    // It may have begun all the same, and only the answer was lost.
    const status = await readStatus().catch(() => undefined);
    if (status && goesOn(status)) enterJoin(status);
    else if (asksSignIn(failure)) askToSignIn();
    else showInput(whyNot(failure));
  }
}

function whyNot(failure: unknown): string {
  if (!(failure instanceof Refused)) return "无法连接本机澄枢服务";
  const { error } = fit({ error: "" }, failure.data);
  return error || (failure.status === 400 ? "配对码不对" : failure.message);
}

/** Where a join can't be called off any more, the panel says so. */
async function goBack(): Promise<void> {
  stopFollowing();
  if (!$("v-run").hidden) setState("going", "正在返回…");
  showMore(false);
  await cancel();
  location.replace(join.authed ? PANEL_PAGE : fromWizard ? "/onboarding.html#s2" : "/login.html");
}

const readAccount = (): Promise<unknown> => ask("/api/account/status", { ms: LIMIT_MS });
const asksSignIn = (failure: unknown): boolean => failure instanceof Refused && failure.status === 401;
const isLocked = (): Promise<boolean> => readAccount().then(() => false, asksSignIn);

/** Whoever has a Vozud here already is told what becomes of it. */
async function greet(): Promise<void> {
  try {
    const status = fit({ identity: { name: "" } }, await readAccount());
    join.wasLocked = false;
    if (!status.identity.name) return;
    join.authed = true;
    $("back").textContent = "‹ 返回面板";
    $("note").hidden = false;
  } catch (failure) {
    join.wasLocked = asksSignIn(failure);
    $("note").hidden = !join.wasLocked;
  }
}

/** A join goes on whoever looks at it: also after a reload nobody types the code again. */
async function resume(): Promise<void> {
  const status = await readStatus().catch((failure: unknown) => {
    if (asksSignIn(failure)) askToSignIn();
  });
  document.body.classList.remove("boot");
  if (status && status.state !== "idle" && !field.disabled) enterJoin(status);
}

/** From outside only the owner may replace the Vozud that lives here. */
function askToSignIn(): void {
  setState("soon", "这台设备上已经有分身。你是从外面打开的，要先登录，才能把它换掉。");
  $("sign-in").hidden = false;
}

field.addEventListener("input", () => {
  const digits = field.value.replace(/\D/g, "").slice(0, 6);
  if (digits !== field.value) field.value = digits;
  $("input-err").textContent = "";
  if (digits.length === 6) submitCode();
});
$("v-input").addEventListener("submit", (event) => {
  event.preventDefault();
  submitCode();
});
$("more").addEventListener("click", () => {
  join.detailOpen = !join.detailOpen;
  drawDetail();
});
$("retry").addEventListener("click", async () => {
  $<HTMLButtonElement>("retry").disabled = true;
  await cancel();
  $<HTMLButtonElement>("retry").disabled = false;
  showInput();
});
$("back").addEventListener("click", (event) => {
  event.preventDefault();
  goBack();
});
addEventListener("popstate", goBack);
// Browsers keep a page as it was left, and this one was on its way elsewhere.
addEventListener("pageshow", ({ persisted }) => persisted && location.reload());

if (fromWizard) $("back").textContent = "‹ 返回";
field.focus();
greet();
resume();
