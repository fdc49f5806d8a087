// "分身眼里的你": the picture of its owner that the Vozud has put together from what it has read.

import { type Exposed, expose } from "../core/by-name";
import { html, type Markup } from "../core/markup";
import { pageEvery, reread, type Stop } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { openPage } from "../core/page-parts/pages";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { deed, hasBecome } from "../core/requests/deed";
import { fit, type Shaped } from "../core/shape";
import { fmtTime, timeOf } from "../core/words/format";
import { linkAgain, mdToHTML } from "../wiki/markdown";

/**
 * Shows a summary read from the daemon with the time it was compiled, and lets the owner have it
 * compiled again. viewPortrait and mPortraitView open a page and hand it to showIn, which draws it
 * and keeps looking while a compile runs. Each filling leaves its compile time in `shown`, against
 * which portraitRecompile judges whether its request had an effect.
 */
const WIKI_BRAIN = { summary: "", running: false, state: { compiled_at: "", error: "" } };
type WikiBrain = Shaped<typeof WIKI_BRAIN>;

const POLL_MS = 3000;

const read = async (): Promise<WikiBrain> => fit(WIKI_BRAIN, await api("/api/wiki/brain"));

function portraitTimeLine({ running, state }: WikiBrain): string {
  if (running) return "正在重新整理…";
  // A usable time comes before the error, so the error shows just when there is no such time.
  if (timeOf(state.compiled_at)) return `上次整理：${fmtTime(state.compiled_at)}`;
  return state.error ? `上次没整理成：${state.error}` : "还没整理过";
}

function portraitPageHTML(brain: WikiBrain): Markup {
  const { running, summary } = brain;
  const none = "还没有整理出来。分身读到你的资料后会自动整理；也可以现在点「重新整理」。";
  const again = btn(
    running ? "整理中…" : "重新整理",
    on.portraitRecompile(),
    "plain",
    undefined,
    running && "disabled",
  );
  return html`<article class="portrait"><div class="portrait-line"><span>${portraitTimeLine(brain)}</span>${again}</div>
    ${summary ? html`<div class="md" data-no-i18n>${mdToHTML(summary)}</div>` : html`<p class="empty">${none}</p>`}</article>`;
}

/** When the portrait that the page shows was put together. */
let shown = "";

/** Until the Vozud is through, the page looks again and again. */
function showIn(body: HTMLElement): Promise<void> {
  let stop: Stop | undefined;
  const fill = ({ running, state }: WikiBrain) => {
    shown = state.compiled_at;
    linkAgain(body);
    // `??=` keeps a repeated filling from starting a second timer while the first still runs.
    if (running) stop ??= pageEvery(POLL_MS, reread);
    else {
      stop?.();
      // Cleared so that a later compile can start a timer again.
      stop = undefined;
    }
  };
  return show(body, read, portraitPageHTML, { fill, picture: true });
}

export const viewPortrait = (): Promise<void> =>
  showIn(
    openPage({
      title: "分身眼里的你",
      soft: "分身把它读到的资料整理成的一份整体认识，后台会随 Wiki 变化自动更新。",
    }),
  );

export const mPortraitView = (): Promise<void> => showIn(openPage({ title: "分身眼里的你", back: "#/me" }));

async function portraitRecompile(): Promise<void> {
  const done = await deed("没能重新整理", (send) => send("/api/wiki/brain/compile", "POST"), {
    look: hasBecome(
      shown,
      async () => {
        const { running, state } = await read();
        return running ? "running" : state.compiled_at;
      },
      (now, before) => now !== before,
    ),
  });
  // The page then finds the compile running, and its filling starts the timer.
  if (done) await reread();
}

export const on = expose({ portraitRecompile });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
