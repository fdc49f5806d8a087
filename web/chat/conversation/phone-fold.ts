// Long replies on the phone are folded to a fixed height, with a button that shows them whole. What the owner has
// opened stays open when its conversation is drawn again.

import { type Exposed, expose } from "../../core/by-name";
import { $view } from "../../core/page";
import { chatScrollApply } from "../../core/scrolling/follow";
import { t } from "../../core/words/labels";

/** Taller bubbles are folded; how much of them then shows, the style says. */
const M_FOLD_OVER = 360;
const BUBBLES = ".mconv-body .mb-row.them :is(.ma-bubble, .mb-bub):not([data-fold])";

/** Rows that the owner has opened, for the life of the page. */
const _mFoldOpen = new Set<string>();
/** A message of this time has been read whole already. */
export const mFoldKeep = (ts: string): unknown => _mFoldOpen.add(ts);
const mFoldKey = (row: HTMLElement): string => row.dataset.messageTs || row.id;

/** A few words needn't be measured, which would take most of the time that a conversation takes to open. */
const canBeTall = (bubble: HTMLElement): boolean =>
  bubble.textContent.length > 100 ||
  bubble.getElementsByTagName("*").length + bubble.textContent.split("\n").length > 9 ||
  bubble.querySelector("img") !== null;

/** The height of its photos: they were sent to be seen. */
const photos = (bubble: HTMLElement): number =>
  bubble.querySelector<HTMLElement>(".cimg-grid")?.offsetHeight ?? 0;

/** Folds what was drawn since the last time. A bubble that must stay whole is drawn with `data-fold="0"`. */
function mFoldScan(): void {
  take(watcher?.takeRecords() ?? []);
  // What was drawn into something new is in it as well.
  const bubbles = [
    ...new Set([...added].flatMap((part) => [...part.querySelectorAll<HTMLElement>(BUBBLES)])),
  ];
  added.clear();
  // All are measured before the first is changed, so that the page is laid out once.
  const tall = bubbles.map(
    (bubble) => canBeTall(bubble) && bubble.scrollHeight - photos(bubble) > M_FOLD_OVER,
  );
  for (const [i, bubble] of bubbles.entries()) {
    bubble.dataset.fold = tall[i] ? "1" : "0";
    if (tall[i]) fold(bubble);
  }
}

function fold(bubble: HTMLElement): void {
  const key = mFoldKey(bubble.closest<HTMLElement>(".mb-row")!);
  const button = document.createElement("button");
  button.type = "button";
  button.className = "m-fold-btn link-btn";
  const show = (open: boolean) => {
    bubble.classList.toggle("m-fold-shut", !open);
    button.textContent = open ? t("收起") : t("展开全文");
    button.ariaExpanded = String(open);
  };
  bubble.classList.add("m-fold");
  show(_mFoldOpen.has(key));
  button.addEventListener("click", (event) => {
    event.stopPropagation();
    const open = bubble.classList.contains("m-fold-shut");
    show(open);
    if (open && key) _mFoldOpen.add(key);
    else _mFoldOpen.delete(key);
    // The reader goes on where they were, and isn't taken to its end.
    const area = bubble.closest(".mconv-body")!;
    if (open) chatScrollApply(area, { stick: false, top: area.scrollTop });
    // Otherwise they would be left in the middle of other messages.
    else bubble.scrollIntoView({ block: "nearest" });
  });
  bubble.after(button);
}

/** What has come onto the page and wasn't looked at yet. */
const added = new Set<Element>();
let watcher: MutationObserver | undefined;

function take(changes: readonly MutationRecord[]): void {
  // The words of an answer that is being written come into a bubble that was looked at.
  for (const { target, addedNodes } of changes)
    for (const node of addedNodes)
      if (node instanceof Element && !(target as Element).closest("[data-fold]")) added.add(node);
}

/** Folds whatever is drawn from now on, before it is painted. */
function mFoldWire(): void {
  if (watcher) return;
  watcher = new MutationObserver((changes) => {
    const isWaiting = added.size > 0;
    take(changes);
    if (!isWaiting && added.size > 0) requestAnimationFrame(mFoldScan);
  });
  watcher.observe($view(), { childList: true, subtree: true });
}

export const on = expose({ mFoldScan, mFoldWire });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
