// The desktop's menu on a message: copy it or a selected part, read it enlarged, quote it, take it back.

import { byName } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import { withColumns } from "../../core/drawing/markdown";
import { chatCopyTextOf, chatSelectionText, qzCopy } from "../../core/input/copy";
import { onKey } from "../../core/input/key-order";
import { isPhonePage } from "../../core/layout";
import { element, html, type Markup } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { cross } from "../../core/page-parts/buttons";
import { closeByMask, openLayer } from "../../core/surfaces/layers";
import { openMenu } from "../../core/surfaces/menu";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { inputOnScreen } from "../composer/composer";
import { chatCopyMsg } from "../composer/copied-message";
import { pcQuoteCall, pcQuoteClear, pcQuoteSet } from "../composer/quote-chip";
import { inOneLine, OWNER } from "../composer/quotes";
import { BUBBLES } from "../conversation/arrow-keys";
import { chatDelDo, chatDelOf, chatRecallDo, chatRecallOf } from "./recall";

// stays Chinese: it travels in the reply
const IMAGE_ONLY = "[图片]";
// stays Chinese: so does it
const FILE_ONLY = "[文件]";

/** The speaker's name for a quote. Bubbles, rows and conversations carry it where a name is shown. */
export function pcQuoteName(bubble: Element): string {
  if (bubble.closest(":is(.wx-row, .mb-row).me")) return OWNER;
  const named = bubble.closest<HTMLElement>("[data-name]")?.dataset.name;
  if (named) return named;
  if (bubble.closest("#vozud-convwrap, #m-vozud-convwrap")) return "分身";
  return (
    document.querySelector(".wx-convh :is(.sess-ttl, .nm), .m-top .m-title")?.textContent?.trim() || "对方"
  );
}

function pcBubbleText(bubble: Element): string {
  const text = chatCopyTextOf(bubble, ".cq-block, .cimg-grid, .catt-file, button");
  if (text) return text;
  if (bubble.querySelector(".cimg-grid")) return IMAGE_ONLY;
  return bubble.querySelector(".catt-file") ? FILE_ONLY : "";
}

interface Item {
  readonly label: string;
  readonly icon?: IconName;
  readonly run: () => void;
}

/** The menu is asked for with the keyboard. */
let byKey = false;
/** A right-click may itself select the word under the pointer; only what was selected before it counts. */
let selectedBefore = false;

/** What can be done with the place that was clicked; nothing for an empty bubble. */
function itemsAt(place: Element, bubble: HTMLElement): (Item | "divider")[] {
  const selection = getSelection();
  const selected = (byKey || selectedBefore) && bubble.contains(selection?.anchorNode ?? null);
  const picked = selected ? chatSelectionText(selection) : "";
  const text = picked || pcBubbleText(bubble);
  const image =
    place.closest(".cimg-cell")?.querySelector("img") ?? place.closest<HTMLImageElement>(".cimg-grid img");
  if (!text && !image) return [];

  const items: (Item | "divider")[] = [];
  // Now: a reply that ends while the menu is open gets another bubble.
  const name = pcQuoteName(bubble);
  const words = text === IMAGE_ONLY || text === FILE_ONLY ? "" : text;
  const file = place.closest<HTMLElement>(".catt-file");
  if (image && !picked) {
    const copied = { url: image.src, name: image.alt || "图片" };
    items.push({ label: "复制图片", icon: "copy", run: () => sayCopied(chatCopyMsg("", [copied])) });
  } else if (file && !picked) {
    items.push({ label: "复制文件名", icon: "copy", run: () => sayCopied(qzCopy(file.dataset.name ?? "")) });
  } else if (words) {
    items.push({ label: "复制", icon: "copy", run: () => sayCopied(qzCopy(words)) });
    items.push({ label: "放大阅读", run: () => pcReadOpen(words, t(name)) });
  }
  if (items.length > 0) items.push("divider");
  items.push({ label: "引用", icon: "quote", run: () => quote(bubble, name, text || IMAGE_ONLY) });
  const recall = chatRecallOf(bubble);
  const del = chatDelOf(bubble);
  if (recall) items.push({ label: "撤回", icon: "undo", run: () => chatRecallDo(recall) });
  if (del) items.push({ label: "删除", icon: "x", run: () => chatDelDo(del) });
  return items;
}

async function sayCopied(copying: Promise<boolean>): Promise<void> {
  if (await copying) toast("已复制");
  else toast("复制失败", "error");
}

/** Quotes into the composer on screen; in a group that also mentions whoever is quoted. */
function quote(bubble: HTMLElement, name: string, text: string): void {
  const input = inputOnScreen();
  if (!input) {
    toast("先打开一个能回复的会话再引用");
    return;
  }
  const { fp, at } = (input.id === "grp-input" && bubble.closest<HTMLElement>("[data-fp]")?.dataset) || {};
  const mention = fp && inOneLine(at || byName.grpAtName?.(fp, name) || "");
  const call = mention ? `@${mention} ` : undefined;
  const isThere = () => call !== undefined && input.value.includes(call);
  // Quoted once more, they stay called where they are.
  const staysCalled = isThere() && pcQuoteCall(input) === call;
  if (!staysCalled) pcQuoteClear(input);
  const isNew = !isThere();
  pcQuoteSet(input, bubble, { name, text, call: staysCalled || isNew ? call : undefined });
  getSelection()?.removeAllRanges();
  if (mention && isNew) byName.grpMentionInsert?.(mention);
  else input.focus();
}

const itemHTML = (item: Item | "divider"): Markup =>
  item === "divider"
    ? html`<hr>`
    : html`<button type="button">${item.icon ? icon(item.icon) : html`<svg class="ic"></svg>`}${item.label}</button>`;

/** A message in large type over the whole window. */
function pcReadOpen(text: string, name: string): void {
  const mask = element(html`<div class="pc-read"><div class="pc-read-box" aria-label="放大阅读">
    <header><b data-no-i18n>${name}</b>${cross()}</header>
    <div class="pc-read-text md" data-no-i18n>${withColumns(text)}</div></div></div>`);
  document.body.append(mask);
  const layer = openLayer({
    element: mask.querySelector<HTMLElement>(".pc-read-box")!,
    close: () => close(),
  });
  const close = onPageEnd(() => {
    mask.remove();
    layer.close();
  });
  mask.querySelector("button")!.addEventListener("click", close);
  closeByMask(mask, close);
}

document.addEventListener(
  "pointerdown",
  () => {
    byKey = false;
    selectedBefore = !!getSelection()?.toString().trim();
  },
  true,
);

onKey("message menu", (event) => {
  byKey = true;
  // Some systems leave these keys to the page.
  if (event.key !== "F10" || !event.shiftKey || !(event.target as Element).matches(BUBBLES)) return;
  event.preventDefault();
  const { left, bottom } = (event.target as Element).getBoundingClientRect();
  askAt(event.target as Element, left, bottom);
});

/** Whether there was a menu. */
const askAt = (place: Element, clientX: number, clientY: number): boolean =>
  !place.dispatchEvent(new MouseEvent("contextmenu", { clientX, clientY, bubbles: true, cancelable: true }));

const HELD_MS = 550;
const TREMBLES_PX = 10;
let held: { readonly x: number; readonly y: number; readonly since: number } | undefined;
const letGo = () => {
  held = undefined;
};

// An iPad asks for no menu where a finger or its pen has rested.
document.addEventListener(
  "touchstart",
  ({ target, touches, timeStamp }) => {
    const { clientX: x, clientY: y } = touches[0]!;
    const isPressed = touches.length > 1 || (target as Element).closest("a, button, summary");
    held = isPressed ? undefined : { x, y, since: timeStamp };
  },
  { passive: true },
);
document.addEventListener(
  "touchmove",
  ({ touches }) => {
    const { clientX, clientY } = touches[0]!;
    if (held && Math.hypot(clientX - held.x, clientY - held.y) > TREMBLES_PX) letGo();
  },
  { passive: true },
);
document.addEventListener("touchcancel", letGo);
document.addEventListener("touchend", (event) => {
  const { x, y, since } = held ?? { x: 0, y: 0, since: event.timeStamp };
  // Its click would close the menu again.
  if (event.timeStamp - since > HELD_MS && askAt(event.target as Element, x, y)) event.preventDefault();
  letGo();
});

document.addEventListener("contextmenu", (event) => {
  letGo();
  const place = event.target as Element;
  const bubble = place.closest<HTMLElement>(BUBBLES);
  const items = bubble && !isPhonePage() ? itemsAt(place, bubble) : [];
  if (items.length === 0) return;
  event.preventDefault();
  const buttons = openMenu(event, html`${items.map(itemHTML)}`)!.querySelectorAll("button");
  for (const [i, { run }] of items.filter((item) => item !== "divider").entries())
    buttons[i]!.addEventListener("click", run);
});
