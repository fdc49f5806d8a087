// The ways out of a group: its owner dissolves it, everybody else leaves, and whoever is no longer in deletes what the list
// still shows of it. All of them ask first.

import { conversationEnded } from "../../chat/pages/desktop";
import { groupKey } from "../../chat/people/conversations";
import { GROUPS } from "../../chat/records";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { onPageEnd, viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { closeDrawer } from "../../core/surfaces/drawer";
import { mCloseSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { groupLeftWords, LEAVING, leftAt } from "../names";
import { type GroupView, pathOf } from "../records";
import { settings } from "./changes";

/** What a button says while it is at work. */
const says = (busy: string): Markup => html`data-busy="${busy}"`;

/**
 * The owner is asked about first, so they never get the button for leaving. Members get one with
 * "" as the reason, those already out get one with the mode from `groupLeftWords`; `groupLeave`
 * picks its question by that.
 */
export function leavingHTML(view: GroupView): Markup {
  const { gid, my_role, left } = view;
  if (my_role === "owner")
    return html`<div class="grp-leave"><p>群主不能退出自己的群；不要了就解散——全体成员被移出（他们本机的群与历史只读保留），你这边的群记录删除、聊天存档保留。</p>${btn("解散群", on.groupDissolve(gid, theElement), "plain", "logout", says("解散中…"))}</div>`;
  if (!left)
    return html`<div class="grp-leave">${btn("退出群聊（存档保留）", on.groupLeave(gid, "", theElement), "plain", "logout", says("退出中…"))}</div>`;
  const { mode } = groupLeftWords(view);
  const why =
    mode === "dissolved"
      ? "群主已解散此群：群与历史只读保留在本机"
      : "你已被移出此群：群与历史只读保留在本机，被重新拉回后自动恢复";
  return html`<div class="grp-leave"><p>${why}</p>${btn("删除这条群记录（存档保留）", on.groupLeave(gid, mode, theElement), "plain", "trash", says("删除中…"))}</div>`;
}

/**
 * Asks the daemon and not the list in memory, which may still show a group that has just ended.
 */
async function isThere(gid: string): Promise<boolean> {
  const { groups } = fit(GROUPS, await api("/api/a2a/groups"));
  return groups.some((group) => group.gid === gid);
}

/**
 * Clears up after a group that has ended. The mark in `leftAt` goes from `LEAVING` to the real
 * time, so a read that began later counts as an ordinary one again.
 */
function gone(gid: string, button: HTMLElement, isHere: () => boolean): void {
  const end = () => void leftAt.set(gid, performance.now());
  // Until then it is still being read.
  if (isHere()) onPageEnd(end);
  else end();
  // If the button has left the page, its sheet or drawer has gone too, and whatever is open now
  // belongs to something else.
  const isOpen = button.isConnected;
  if (isOpen && isPhonePage()) mCloseSheet();
  else if (isOpen) closeDrawer();
  conversationEnded(groupKey(gid), isHere());
}

async function groupDissolve(gid: string, button: HTMLButtonElement): Promise<void> {
  // Taken before the question, so the text and the count below speak of the same number.
  const n = settings.view!.members;
  // With 5 members this says 4 others; a count of 0 gives 0 and not -1.
  const body = html`<p>${t("本群共 {n} 位成员（除你之外 {others} 位）。解散后：全体成员被移出，他们本机的群与历史只读保留；你这边的群记录删除、聊天存档保留在本机。此操作不可撤销。", { n, others: Math.max(0, n - 1) })}</p>`;
  if (!(await uiConfirm({ title: "解散群", body, okText: "解散群", danger: true }))) return;
  // Made before the request, so that afterwards it can tell whether the owner is still on the same
  // page.
  const isHere = viewGuard();
  // Has to stand before the request goes out: infinity is later than any start, so every read that
  // meets the end of the group in the meantime keeps quiet.
  leftAt.set(gid, LEAVING);
  // If the group is found to be gone from the daemon's list, that counts as dissolved, and the
  // number removed is worked out: 4 for a group of 5.
  const reply = await deed(
    isPhonePage() ? "解散失败" : "解散失败：{message}",
    async (send) => fit({ removed: 0 }, await send(`${pathOf(gid)}/dissolve`, "POST")),
    {
      at: button,
      look: hasBecome(
        true,
        () => isThere(gid),
        (is) => !is && { removed: n - 1 },
      ),
    },
  );
  // The group is still there, so the mark goes and its reads may report errors again.
  if (!reply) return void leftAt.delete(gid);
  toast(t("群已解散，移出 {n} 位成员", { n: reply.removed }), "success");
  gone(gid, button, isHere);
}

/**
 * The keys are the reasons that `leavingHTML` hands over: "" for a member, otherwise a mode from
 * `groupLeftWords`. A new mode there needs an entry here, or taking the question apart fails.
 */
const QUESTIONS: Readonly<
  Record<string, readonly [title: string, body: string, answer: string, done: string]>
> = {
  "": ["退出群聊", "确定退出？退群后本群从列表消失，聊天存档保留在本机。", "退出", "已退出群聊"],
  dissolved: [
    "删除群记录",
    "此群已被群主解散。删除后它从列表消失，聊天存档仍保留在本机。",
    "删除",
    "群记录已删除",
  ],
  left: [
    "删除群记录",
    "你已不在此群。删除后它从列表消失，聊天存档仍保留在本机；若群主再拉你，会作为新加入重新出现。",
    "删除",
    "群记录已删除",
  ],
};

/** `left` says why the owner is out already; "" when they aren't. */
async function groupLeave(gid: string, left: string, button: HTMLButtonElement): Promise<void> {
  const [title, body, okText, said] = QUESTIONS[left]!;
  if (!(await uiConfirm({ title, body: html`<p>${body}</p>`, okText, danger: true }))) return;
  const isHere = viewGuard();
  leftAt.set(gid, LEAVING);
  const { name } = settings.view!;
  // Leaving and deleting the record are the same request; only the words differ. Either is done
  // once the group is no longer in the daemon's list.
  const done = await deed<unknown>(
    left ? `群「${name}」的记录没删除` : `没退出群「${name}」`,
    (send) => send(`${pathOf(gid)}/leave`, "POST"),
    { at: button, look: hasEnded(() => isThere(gid)) },
  );
  if (!done) return void leftAt.delete(gid);
  toast(said, "success");
  gone(gid, button, isHere);
}

const on = expose({ groupDissolve, groupLeave });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
