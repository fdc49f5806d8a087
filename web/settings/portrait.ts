// "分身眼里的你": the picture of its owner that the Vozud has put together from what it has read.

import { btn } from "../core/buttons";
import { type Exposed, expose, theElement } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { fmtTime, timeOf } from "../core/format";
import { t } from "../core/labels";
import { html, type Markup } from "../core/markup";
import { pageEvery } from "../core/page";
import { openPage } from "../core/pages";
import { mErrLine } from "../core/phone-frame";
import { redrawPage } from "../core/redraw";
import { fit, type Shaped } from "../core/shape";
import { type ShowOptions, show } from "../core/show";
import { linkAgain, mdToHTML } from "../wiki/markdown";

const WIKI_BRAIN = { summary: "", running: false, state: { compiled_at: "", error: "" } };
type WikiBrain = Shaped<typeof WIKI_BRAIN>;

const POLL_MS = 3000;
const PATIENCE_MS = 600_000;

const read = async (): Promise<WikiBrain> => fit(WIKI_BRAIN, await api("/api/wiki/brain"));

export function portraitTimeLine({ running, state }: WikiBrain): string {
  if (running) return "正在重新整理…";
  if (timeOf(state.compiled_at)) return `上次整理：${fmtTime(state.compiled_at)}`;
  return state.error ? `上次没整理成：${state.error}` : "还没整理过";
}

function portraitPageHTML(brain: WikiBrain): Markup {
  const { running, summary } = brain;
  const none = "还没有整理出来。分身读到你的资料后会自动整理；也可以现在点「重新整理」。";
  const again = btn(
    running ? "整理中…" : "重新整理",
    on.portraitRecompile(theElement),
    "plain",
    undefined,
    running && "disabled",
  );
  return html`<article class="portrait"><div class="portrait-line"><span>${portraitTimeLine(brain)}</span>${again}</div>
    ${summary ? html`<div class="md">${mdToHTML(summary)}</div>` : html`<p class="empty">${none}</p>`}</article>`;
}

const showIn = (body: HTMLElement, options?: ShowOptions<WikiBrain>): Promise<void> =>
  show(body, read, portraitPageHTML, { ...options, fill: () => void linkAgain(body) });

export const viewPortrait = (): Promise<void> =>
  showIn(
    openPage({
      title: "分身眼里的你",
      soft: "分身把它读到的资料整理成的一份整体认识，后台会随 Wiki 变化自动更新。",
    }),
  );

export const mPortraitView = (): Promise<void> =>
  showIn(openPage({ title: "分身眼里的你", back: "#/me" }), { failed: mErrLine });

async function portraitRecompile(button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  button.textContent = t("整理中…");
  try {
    await api("/api/wiki/brain/compile", "POST");
  } catch (failure) {
    toast(messageOf(failure), "error");
    button.disabled = false;
    button.textContent = t("重新整理");
    return;
  }
  const until = Date.now() + PATIENCE_MS;
  const stop = pageEvery(POLL_MS, async () => {
    const brain = await read().catch(() => null);
    if (brain?.running === false) redrawPage();
    else if (Date.now() > until) stop();
  });
}

export const on = expose({ portraitRecompile });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
