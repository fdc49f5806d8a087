// Putting an app on the market as a template, without its owner's data, and taking it off again. The Vozud does the work on
// the owner's machine, and it goes on whether its dialog is open or not. Its end is told in any case.

import { type Exposed, expose } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { theTick } from "../../core/page-parts/forms";
import { api } from "../../core/requests/daemon";
import { deed, hasEnded, Look, type Send } from "../../core/requests/deed";
import { fit, type Shaped } from "../../core/shape";
import { confirmed } from "../../core/surfaces/confirmed";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { pathOf, readDetail } from "../detail/state";
import { refreshApp } from "../open-app";
import { titleKnownOf } from "../state";
import { stillWaits } from "../still-waits";
import { type Progress, shareProgressOpen } from "./progress";
import { SHARE_JOB, SHARE_OUTCOME, SHARE_START, type ShareJobStatus, type ShareOutcome } from "./records";

const readJob = async (name: string): Promise<ShareJobStatus> =>
  fit(SHARE_JOB, await api(`${pathOf(name)}/share/status`));
/** Nothing when it can't be read. */
const lookAtJob = (name: string): Promise<ShareJobStatus | undefined> => readJob(name).catch(() => undefined);

/** `published`: this machine has listed the app before, so this is an update. */
async function shareApp(name: string, published: boolean): Promise<void> {
  const waits = stillWaits();
  // The dialog may have been closed while the work went on.
  const before = lookAtJob(name);
  const isUnderWay = followed.has(name) || (!isPhonePage() && (await before)?.state === "running");
  if (!waits()) return;
  if (isUnderWay) return void shareFollow(name);
  samples = true;
  const okText = "确认分享";
  if (!(await confirmed("分享到应用广场", questionHTML(name, published), { okText }))) return;
  shareFollow(name, samples || !published, before);
}

/** Whether sample data and new pictures are wanted, as the open question has it. */
let samples = true;
const shareSamples = (wanted: boolean): void => {
  samples = wanted;
};

function questionHTML(name: string, published: boolean): Markup {
  const app = html`「<b data-no-i18n>${titleKnownOf(name)}</b>」`;
  const what = isPhonePage()
    ? html`<p>把应用${app}作为通用模板分享到应用广场？只分享界面与数据结构，你的数据不外流；分身会先体检个人信息、自动改成通用占位，然后上架。</p>`
    : html`<p>把应用${app}作为通用模板分享到应用广场？</p><ul><li>只分享界面与数据结构(Schema)，你的数据不外流</li><li>分身会先体检个人信息、自动改成通用占位，然后上架</li></ul>`;
  const hint = published
    ? "已上架过：取消勾选可跳过造数据与截图，上架快很多，广场封面保留旧图。"
    : "首次发布必须生成示例数据与封面；更新发布时可取消勾选跳过。";
  const tick = html`<input type="checkbox" checked ${!published && "disabled"} onchange="${on.shareSamples(theTick)}">`;
  return html`${what}<label class="share-samples">${tick}<span>🔁 重新生成示例数据 + 截图封面（较慢）</span></label><small>${hint}</small>`;
}

const STATUS_EVERY_MS = 2000;
const MISSES = 3;
const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** By app, the dialog of the work that is being followed; it may be closed by now. */
const followed = new Map<string, Progress>();

/** Shows the work, and how it has ended. Begins it too, when it is said what to make. */
async function shareFollow(
  name: string,
  withMock?: boolean,
  before?: Promise<ShareJobStatus | undefined>,
): Promise<void> {
  const isFollowed = followed.has(name);
  followed.set(name, shareProgressOpen(name, withMock));
  if (isFollowed) return;
  const title = titleKnownOf(name);
  const show = (isDone: boolean, says: string) => followed.get(name)!.end(isDone, says);
  let was: ShareJobStatus | undefined;
  let wasDone = false;
  const begin = () =>
    deed<unknown>(
      `「${title}」上架失败`,
      async (send) => {
        // Unless that is known, an earlier listing could be taken for this one.
        was = (await before) ?? (await readJob(name));
        return send(`${pathOf(name)}/share`, "POST", { mock_data: withMock });
      },
      {
        at: (why) => show(false, why),
        // Without an answer it may have begun all the same, which its state will say.
        look: new Look(async () => {
          wasDone = was?.state === "done";
          return BEGUN;
        }),
      },
    );
  const reply = withMock === undefined ? BEGUN : await begin();
  if (reply !== undefined) {
    const outcome = outcomeIn(fit(SHARE_START, reply)) ?? (await outcomeOf(name, wasDone));
    const isDone = outcome.ok || outcome.published;
    const skipped = withMock === false ? t(" 本次跳过造数据与截图，广场封面保留旧图。") : "";
    const message = outcome.error || t("分身未能完成分享");
    const said = isDone ? "「{name}」已上架到应用广场" : "「{name}」上架失败：{message}";
    if (!show(isDone, isDone ? outcome.warning + skipped : message))
      toast(t(said, { name: title, message }), isDone ? "success" : "error");
  }
  followed.delete(name);
  await refreshApp(name);
}

const BEGUN = { started: true };

/** The first answer may already say what came of it. */
function outcomeIn(reply: Shaped<typeof SHARE_START>): ShareOutcome | undefined {
  const { started, ok, published, error } = reply;
  const saysAll = isPhonePage() ? ok || published || error || !started : error && !started;
  return saysAll ? reply : undefined;
}

/** While the state is still that of the time before (`wasDone`), it says nothing of this one. */
async function outcomeOf(name: string, wasDone: boolean): Promise<ShareOutcome> {
  for (let misses = 0; ; await wait(STATUS_EVERY_MS)) {
    const job = await lookAtJob(name);
    if (job) wasDone &&= job.state === "done";
    if (job?.state === "done" && !wasDone) return fit(SHARE_OUTCOME, job.result);
    if (job) misses = job.state === "running" ? 0 : misses + 1;
    if (misses === MISSES) return { ...fit(SHARE_OUTCOME, {}), error: t("上架没有跑起来或被中断了，请重试") };
  }
}

async function unpublishApp(name: string): Promise<void> {
  const app = html`「<b data-no-i18n>${titleKnownOf(name)}</b>」`;
  const question = isPhonePage()
    ? html`<p>确认下架${app}？本地副本不会删除，推荐状态会一并撤销。</p>`
    : html`<p>确认下架${app}？已安装的本地副本不会删除，但新用户将无法再安装，推荐状态也会一并撤销。</p>`;
  if (!(await confirmed("从应用广场下架", question, { okText: "确认下架" }))) return;
  const work = async (send: Send): Promise<unknown> => {
    // It would be there again as soon as that is through.
    if (followed.has(name) || (await lookAtJob(name))?.state === "running")
      throw new Error(t("它正在上架，完成后才能下架"));
    return send(`${pathOf(name)}/unpublish`, "POST");
  };
  const look = hasEnded(async () => (await readDetail(name)).published);
  if (!(await deed("下架失败: {message}", work, { look }))) return;
  toast("已从应用广场下架", "success");
  await refreshApp(name);
}

export const on = expose({ shareApp, shareSamples, unpublishApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
