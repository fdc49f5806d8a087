// Opening an app's own page in stages, so that there is something to see at every moment: a sketch of a page at once, the
// page itself as soon as it is there, and a word in the corner while the program behind it still starts. Where it gets
// stuck, it says so.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { draw, element, html, type Markup, replace } from "../../core/markup";
import { onReread, pageAfter, pageEvery } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { redrawPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { fit, type Shaped } from "../../core/shape";
import { t } from "../../core/words/labels";

const APPUI_STAGES = ["启动", "静态页", "数据接口", "可交互"] as const;
type Stage = (typeof APPUI_STAGES)[number];

const PAGE_LIMIT_MS = 12_000;
const BACKEND_LIMIT_MS = 28_000;
const ASK_AGAIN_MS = 900;
const LOOK_MS = 500;
const STILL_BLANK_MS = 2000;
const FADE_MS = 320;

function stepsHTML(current: Stage): Markup {
  const at = APPUI_STAGES.indexOf(current);
  const step = (name: Stage, i: number) => {
    const look = i < at ? "done" : i === at && "cur";
    return html`${i > 0 && html`<i aria-hidden="true">›</i>`}<span class="${look}" ${i === at && html`aria-current="step"`}>${i < at && icon("check")}${name}</span>`;
  };
  return html`<div class="appui-steps">${APPUI_STAGES.map(step)}</div>`;
}

/** Stands where the page will be. */
export function appuiSkeletonHTML(stage: Stage): Markup {
  return html`<div class="appui-skel" role="status">${stepsHTML(stage)}<div class="appui-stripe"></div>
    <div class="appui-sketch" aria-hidden="true"><b></b><i></i><i></i><p><u></u><u></u><u></u></p><i></i><i></i></div>
    <p>正在加载应用界面…（静态页出来即可看，后端数据随后自动补上）</p></div>`;
}

function appuiSetStage(root: Element, stage: Stage): void {
  const steps = root.querySelector(".appui-steps");
  if (steps) replace(steps, stepsHTML(stage));
}

/** How long each stage took, for whoever looks into why an app is slow. */
function appuiLog(name: string, stage: string, since: number): void {
  console.info(`[应用启动] ${name} · ${stage} +${Math.round(performance.now() - since)}ms`);
}

/** Loads the app's page into `frame`; `root` is the stage that holds the frame and the skeleton. */
export function appuiStagedLoad(root: Element, frame: HTMLIFrameElement, name: string): void {
  const since = performance.now();
  const probe = latest();
  appuiLog(name, "启动", since);
  const stopWaiting = pageAfter(PAGE_LIMIT_MS, () =>
    appuiFail(root, "静态页", "应用静态界面 12 秒内没有加载出来（可能界面文件缺失或 daemon 无响应）。"),
  );
  const settle = () => {
    if (isBlank(frame)) return;
    stopWaiting();
    stopLooking();
    const why = refusalIn(frame);
    if (why !== undefined) {
      frame.classList.remove("shown");
      return appuiFail(root, "静态页", why);
    }
    appuiLog(name, "静态页", since);
    appuiSetStage(root, "数据接口");
    frame.classList.add("shown");
    const skeleton = root.querySelector(".appui-skel");
    skeleton?.classList.add("fade");
    setTimeout(() => skeleton?.remove(), FADE_MS);
    const isLatest = probe();
    appuiProbeBackend(root, name, since, () => isLatest() && root.isConnected);
  };
  // Comes again whenever the app moves on to another page of its own.
  frame.addEventListener("load", settle);
  // Some browsers tell nobody when the frame holds only their own word on a broken connection.
  const stopLooking = pageEvery(LOOK_MS, () => frame.contentDocument || settle());
  // Others leave it as it was before; then the panel has to ask for the page itself.
  pageAfter(STILL_BLANK_MS, async () => {
    if (!isBlank(frame) || (await canBeReached(frame.src))) return;
    stopWaiting();
    if (root.isConnected && isBlank(frame)) appuiFail(root, "静态页", t("连不上澄枢"));
  });
  // A page that is there stays when the connection comes back: somebody may be typing in it.
  onReread(() => {
    if (!frame.classList.contains("shown")) redrawPage();
  });
  frame.src = `/apps/${encodeURIComponent(name)}/ui/`;
}

/** Why the frame holds no page of the app: the daemon has refused it, or the connection broke before it was there. */
function refusalIn(frame: HTMLIFrameElement): string | undefined {
  const { contentDocument: page, contentWindow: view } = frame;
  // An app may well lead on to somebody else's page, which nobody can look into.
  if (!page) return frame.classList.contains("shown") ? undefined : t("连不上澄枢");
  const [visit] = view!.performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const status = visit?.responseStatus ?? 0;
  if (status < 400 && page.contentType !== "application/json") return undefined;
  // Browsers put more than the answer around it.
  const said = page.querySelector("pre")?.textContent ?? "";
  try {
    return fit({ error: "" }, JSON.parse(said)).error || said;
  } catch {
    return said || `HTTP ${status}`;
  }
}

const canBeReached = (address: string): Promise<boolean> =>
  fetch(address).then(
    (answer) => {
      answer.body?.cancel();
      return true;
    },
    () => false,
  );

/** Some browsers also tell of the empty page that a frame begins with. */
function isBlank({ contentDocument }: HTMLIFrameElement): boolean {
  return contentDocument?.URL === "about:blank";
}

const BACKEND = { has_backend: false, ready: false };

/** Nothing when it can't be read. */
const readBackend = (name: string): Promise<Shaped<typeof BACKEND> | undefined> =>
  api(`/api/apps/${encodeURIComponent(name)}/backend-status`).then(
    (reply) => fit(BACKEND, reply),
    () => undefined,
  );

/** Waits for the program that gives the page its data, without standing in the way. */
async function appuiProbeBackend(
  root: Element,
  name: string,
  since: number,
  current: () => boolean,
): Promise<void> {
  appuiBackendChip(root);
  let backend = await readBackend(name);
  if (!current()) return;
  // The page has to do without it, or knows by itself: an older daemon can't tell.
  if (!backend?.has_backend) return appuiLog(name, backend ? "可交互" : "可交互(无后端状态)", since);
  if (!backend.ready) appuiBackendChip(root, html`<i class="appui-spinner"></i>应用后端启动中…（数据接口）`);
  const deadline = performance.now() + BACKEND_LIMIT_MS;
  while (!backend?.ready) {
    if (performance.now() > deadline) return appuiBackendChip(root, STUCK, "fail");
    // When the owner leaves, the wait never ends, and nothing more is asked.
    await new Promise<void>((done) => pageAfter(ASK_AGAIN_MS, done));
    if (!current()) return;
    backend = await readBackend(name);
    if (!current()) return;
  }
  appuiLog(name, "数据接口", since);
  appuiLog(name, "可交互", since);
  appuiBackendChip(root);
}

/** The one remark in the stage's corner; without words it goes. */
function appuiBackendChip(root: Element, words?: Markup, kind = ""): void {
  let chip = root.querySelector(".appui-bchip");
  if (!words) return chip?.remove();
  if (!chip) root.append((chip = element(html`<div role="status"></div>`)));
  chip.className = `appui-bchip ${kind}`;
  draw(chip, words);
}

function appuiFail(root: Element, stage: Stage, detail: string): void {
  root.querySelector(".appui-skel")?.remove();
  root.querySelector(".appui-fail")?.remove();
  root.append(
    element(
      html`<div class="appui-fail" role="alert">${icon("warn")}<h2>加载卡在「${stage}」阶段</h2><p>${detail}</p>${btn("重试", on.appuiRetry(), "plain", "refresh")}</div>`,
    ),
  );
}

/** The whole page begins anew, with a frame of its own. */
const appuiRetry = (): void => redrawPage();

const on = expose({ appuiRetry });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

const STUCK = html`${icon("warn")}后端仍未就绪，卡在「数据接口」阶段 <button type="button" class="link-btn" onclick="${on.appuiRetry()}">重试</button>`;
