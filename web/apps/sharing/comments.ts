// What visitors of an app's public link wrote: the list in the share dialog and on the notices' page of comments, where the
// owner can delete what shouldn't stand there.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { drawLong } from "../../core/drawing/long-list";
import { isPhonePage } from "../../core/layout";
import { draw, drawChanged, html, type Markup } from "../../core/markup";
import { reread } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { listRow, statusPill } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { deed, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { confirmed } from "../../core/surfaces/confirmed";
import { toast } from "../../core/toasts/toast";
import { DAY_MS, fmtAgo, fmtYear } from "../../core/words/format";
import { PUBLIC_STATS, type PublicShareStats, SHARE_COMMENT, type ShareComment } from "./records";

export const publicPath = (name: string, rest = ""): string =>
  `/api/friendshare/public/${encodeURIComponent(name)}${rest}`;

/** How long ago, for a time in Unix seconds. */
const fsCmtTime = (ts: number): string =>
  fmtAgo(new Date(ts * 1000), {
    untilMs: 30 * DAY_MS,
    older(date) {
      const year = fmtYear(date);
      const day = `${date.getMonth() + 1} 月 ${date.getDate()} 日`;
      return year ? `${year} 年 ${day}` : day;
    },
  });

const PUBLISHED = statusPill("fine", "已发布");
const NOT_CHOSEN = statusPill("soon", "待精选");

/** Fills any element with the comments of an app. The one that it was opened for comes first. */
export function renderFsComments(name: string, box: HTMLElement, comments: readonly ShareComment[]): void {
  const isWanted = ({ id }: ShareComment) => id === box.dataset.wanted;
  // Only the phone's share sheet tells them apart.
  const pill = ({ status }: ShareComment) =>
    status === "approved" || !box.closest(".m-sheet") ? PUBLISHED : NOT_CHOSEN;
  const row = (comment: ShareComment) =>
    listRow({
      name: comment.nickname,
      own: true,
      on: isWanted(comment),
      pills: pill(comment),
      soft: html`<span class="fs-comment" data-no-i18n>${comment.text}</span>`,
      value: fsCmtTime(comment.ts),
      controls: btn(
        "删除",
        on.fsCommentDelete(name, comment.id, comment.text),
        "quiet",
        undefined,
        "data-for-good",
      ),
    });
  drawLong(box, [...comments.filter(isWanted), ...comments.filter((one) => !isWanted(one))], row);
  if (comments.length === 0) draw(box, html`<div class="empty">还没有留言</div>`);
}

/** The list that is open, on the page or in the dialog. */
const openList = (): HTMLElement | null => document.querySelector('#fs-cmt-list[data-open="1"]');
const ask = latest();

const readComments = async (name: string): Promise<ShareComment[]> =>
  fit({ comments: [SHARE_COMMENT] }, await api(publicPath(name, "/comments/all"))).comments;

/** Reads the comments of an app into the list that is open; without one it does nothing. */
export async function fsPublicLoadComments(name: string): Promise<void> {
  const list = openList();
  if (!list) return;
  const isLatest = ask();
  if (!list.childElementCount) draw(list, html`<div class="spin">载入中…</div>`);
  try {
    const comments = await readComments(name);
    if (isLatest() && list === openList()) renderFsComments(name, list, comments);
  } catch (failure) {
    if (isLatest() && list === openList()) showFailure(list, failure, () => fsPublicLoadComments(name));
  }
}

async function fsCommentDelete(name: string, id: string, text: string): Promise<void> {
  const list = openList();
  const counts = document.getElementById("fs-public-counts");
  const question = html`<p class="fs-comment"><b data-no-i18n>${text}</b></p><p>删除后该留言立即从公开页消失。确定删除？</p>`;
  if (!(await confirmed("删除留言", question, { okText: "删除", danger: true }))) return;
  const done = await deed(
    isPhonePage() ? "删除失败: {message}" : "留言没删除",
    (send) => send(publicPath(name, `/comments/${encodeURIComponent(id)}/delete`), "POST", {}),
    { look: hasEnded(async () => (await readComments(name)).some((comment) => comment.id === id)) },
  );
  if (done) toast("已删除", "success");
  // By now another app's comments may stand there. A page may show the one that is gone above its list, too.
  await Promise.all([
    reread(),
    list?.isConnected && fsPublicLoadComments(name),
    counts && fsRefreshCounts(name, counts),
  ]);
  // The button that was pressed is gone with its comment.
  const toggle = document.querySelector<HTMLElement>("#fs-public-block [aria-expanded]");
  if (document.activeElement === document.body) toggle?.focus({ preventScroll: true });
}

const readCounts = async (name: string): Promise<PublicShareStats> =>
  fit(PUBLIC_STATS, await api(publicPath(name, "/stats")));

const fsPublicCountsHTML = ({ views, likes, comments, shares }: PublicShareStats): Markup =>
  html`👁 阅读 ${views} · 👍 ${likes} · 💬 ${comments} · 🔁 ${shares}`;

/** What can't be read keeps showing what it showed. */
export async function fsRefreshCounts(name: string, line: Element): Promise<void> {
  const counts = await readCounts(name).catch(() => null);
  if (counts) drawChanged(line, fsPublicCountsHTML(counts));
}

const on = expose({ fsCommentDelete });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
