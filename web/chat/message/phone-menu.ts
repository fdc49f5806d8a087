// Holding a finger on a message selects it whole and opens a small menu below the selection: copy, quote, select all,
// and where it is possible take back and delete. The owner can drag the selection's handles to act on a part only.
//
// Phones differ in what a long press does by itself. Some select the word under the finger and take the touch away
// from the page; the first selection after such a touch then grows to the whole message. The Android app may show a
// menu of its own, to which ours only adds what it lacks.

import { type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { chatCopyTextOf, chatSelectionText } from "../../core/input/copy";
import { hasMouse } from "../../core/layout";
import { drawChanged, html } from "../../core/markup";
import { onPageEnd, type Stop } from "../../core/page";
import { toast, topOfFoot } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { inputOnScreen } from "../composer/composer";
import { chatBubbleImgs, chatCopyMsg, type Picture } from "../composer/copied-message";
import { pcQuoteSet } from "../composer/quote-chip";
import { pcQuoteName } from "./desktop-menu";
import { chatDelDo, chatDelOf, chatRecallDo, chatRecallOf } from "./recall";

const M_BUB_SEL = ".mconv-body :is(.mb-bub, .ma-bubble)";
const bubbleAt = (place: EventTarget | Node | null | undefined): HTMLElement | null =>
  (place instanceof Element ? place : (place as Node | null)?.parentElement)?.closest<HTMLElement>(
    M_BUB_SEL,
  ) ?? null;

/** A tap opens them; held, they are a part of their message. */
const OPENED = ".catt-file, .cimg-grid";

/** So is a link that is all of its message, which can't be held anywhere else. */
function isOpened(place: Element): boolean {
  const link = place.closest("a[href]");
  const isAll = link && link.textContent.trim() === bubbleAt(link)?.textContent.trim();
  return isAll || place.closest(OPENED) !== null;
}

const PRESS_MS = 550;
/** The phone may select a word itself a moment later, which would undo our selection. */
const SYSTEM_SELECTS_MS = 180;
const MOVE_PX = 10;
const TAP_MS = 400;
const ARMED_MS = 2000;

/** The finger that rests on a message. */
let _mPress: {
  readonly timer: ReturnType<typeof setTimeout>;
  readonly x: number;
  readonly y: number;
} | null = null;
/** The message that was touched last, until its first selection has grown to the whole of it. */
let armed: { readonly bubble: HTMLElement; readonly at: number } | null = null;

/** It has rested there long enough. */
let isHeld = false;

function cancelPress(): void {
  clearTimeout(_mPress?.timer);
  _mPress = null;
  isHeld = false;
}

function pressed({ target, touches }: TouchEvent): void {
  const place = target as Element;
  if (place.closest("#m-selmenu")) return;
  const bubble = bubbleAt(place);
  try {
    host.QuazelLocal?.bubbleTouch?.(bubble !== null);
  } catch {
    // The app's own menu is then the general one.
  }
  cancelPress();
  // With a selection there already, the finger is on one of its handles.
  if (bubble && !mSelBubble()) armed = { bubble, at: Date.now() };
  if (!bubble || touches.length > 1 || (place.closest("a, button") && !isOpened(place))) return;
  const { clientX: x, clientY: y } = touches[0]!;
  const timer = setTimeout(() => {
    _mPress = null;
    isHeld = true;
    setTimeout(() => mSelAll(bubble, mSelBubble() !== null), SYSTEM_SELECTS_MS);
  }, PRESS_MS);
  _mPress = { timer, x, y };
}

function moved({ touches }: TouchEvent): void {
  const { clientX, clientY } = touches[0]!;
  if (!_mPress) return;
  if (Math.abs(clientX - _mPress.x) > MOVE_PX || Math.abs(clientY - _mPress.y) > MOVE_PX) cancelPress();
}

function released(event: TouchEvent): void {
  // Nothing opens then.
  if (isHeld && isOpened(event.target as Element)) event.preventDefault();
  if (armed && Date.now() - armed.at < TAP_MS) armed = null;
  cancelPress();
}

let menuTimer: ReturnType<typeof setTimeout> | undefined;

function selectionChanged(): void {
  if (armed && Date.now() - armed.at < ARMED_MS && mSelBubble() === armed.bubble) {
    const { bubble } = armed;
    armed = null;
    mSelAll(bubble, true);
  }
  clearTimeout(menuTimer);
  // The app says a moment later whether it shows its own menu.
  menuTimer = setTimeout(mSelMenuSync, host.QuazelLocal?.bubbleTouch ? 350 : 80);
}

let wired = false;

function mMsgPressWire(): void {
  if (wired) return;
  wired = true;
  const passive = { passive: true };
  document.addEventListener("touchstart", pressed, passive);
  document.addEventListener("touchmove", moved, passive);
  document.addEventListener("touchend", released);
  document.addEventListener("touchcancel", cancelPress);
  document.addEventListener("selectionchange", selectionChanged);
  document.addEventListener("contextmenu", (event) => {
    const place = event.target as Element;
    const bubble = bubbleAt(place);
    // With a mouse, that menu is how one copies the address of a link.
    const byMouse = hasMouse();
    if (byMouse && place.closest("a[href]") && !place.closest(OPENED)) return;
    // The browser's own menu on links and pictures would take the finger away.
    if (bubble && (byMouse || isOpened(place))) event.preventDefault();
    if (bubble && byMouse && bubble !== mSelBubble()) mSelAll(bubble, true);
  });
  // What waits for the selection to end would wait for ever.
  document.addEventListener("keydown", ({ key }) => {
    if (key === "Escape" && mSelBubble()) getSelection()!.removeAllRanges();
  });
  const follow = () => document.getElementById("m-selmenu") && mSelMenuSync();
  document.addEventListener("scroll", follow, { capture: true, passive: true });
}

/** The message that holds the whole selection. */
function mSelBubble(): HTMLElement | null {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return null;
  const bubble = bubbleAt(selection.anchorNode);
  const isAny = selection.toString().trim() || bubble?.querySelector(".cimg-grid");
  return isAny && bubble?.contains(selection.focusNode) ? bubble : null;
}

function mSelAll(bubble: HTMLElement, quiet: boolean): void {
  getSelection()?.selectAllChildren(bubble);
  if (!quiet) navigator.vibrate?.(15);
}

const LABELS = { copy: "复制", quote: "引用", all: "全选", recall: "撤回", del: "删除" } as const;
type Action = keyof typeof LABELS;

let closeMenu: Stop = () => {};

/** Shows the menu that fits the selection, at its place, or none. */
function mSelMenuSync(): void {
  const bubble = mSelBubble();
  const items = bubble ? actionsOn(bubble) : [];
  let menu = document.getElementById("m-selmenu");
  if (items.length === 0) return closeMenu();
  if (!menu) {
    menu = document.createElement("div");
    menu.id = "m-selmenu";
    menu.setAttribute("role", "menu");
    // A button that took the focus would end the selection.
    for (const press of ["pointerdown", "mousedown"])
      menu.addEventListener(press, (event) => event.preventDefault());
    document.body.append(menu);
    closeMenu = onPageEnd(() => document.getElementById("m-selmenu")?.remove());
  }
  drawChanged(
    menu,
    html`${items.map((action) => html`<button type="button" role="menuitem" onclick="${on.mSelAct(action)}">${t(LABELS[action])}</button>`)}`,
  );
  place(menu, getSelection()!.getRangeAt(0).getBoundingClientRect());
}

function actionsOn(bubble: HTMLElement): Action[] {
  return [
    ...(host.__qzNativeSel ? [] : (["copy", "quote", "all"] as const)),
    ...(chatRecallOf(bubble) ? (["recall"] as const) : []),
    ...(chatDelOf(bubble) ? (["del"] as const) : []),
  ];
}

/** Below the selection and its handles; above it where it would cover what stands at the foot of the page. */
function place(menu: HTMLElement, selected: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = menu;
  let top = selected.bottom + 30;
  if (top + height > (topOfFoot() ?? innerHeight)) top = Math.max(60, selected.top - height - 14);
  const left = Math.max(8, selected.left + (selected.width - width) / 2);
  menu.style.top = `${top}px`;
  menu.style.left = `${Math.min(left, innerWidth - width - 8)}px`;
}

function mSelAct(action: Action): void {
  const bubble = mSelBubble();
  if (!bubble) return mSelMenuSync();
  if (action === "all") return mSelAll(bubble, false);
  const chosen = chosenIn(bubble);
  // Asked for again: the menu may have been open for a while.
  const recall = chatRecallOf(bubble);
  const del = chatDelOf(bubble);
  getSelection()!.removeAllRanges();
  mSelMenuSync();
  if (action === "copy") copy(chosen);
  else if (action === "quote") quote(bubble, chosen.text);
  else if (action === "del") del && chatDelDo(del);
  else if (recall) chatRecallDo(recall);
  else toast("发出超过时间了，不能撤回");
}

interface Chosen {
  readonly text: string;
  readonly imgs: readonly Picture[];
}

/** The whole message with its pictures, or the part that the owner has selected. */
function chosenIn(bubble: HTMLElement): Chosen {
  const selection = getSelection()!;
  const whole = document.createRange();
  whole.selectNodeContents(bubble);
  // The browser leaves out the white space around what it selects.
  const part = selection.toString().trim() && String(selection.getRangeAt(0)).trim() !== String(whole).trim();
  return part
    ? { text: chatSelectionText(selection), imgs: [] }
    : { text: chatCopyTextOf(bubble, ".cq-block, button"), imgs: chatBubbleImgs(bubble) };
}

async function copy({ text, imgs }: Chosen): Promise<void> {
  toast((await chatCopyMsg(text, imgs)) ? "已复制" : "复制失败");
}

function quote(bubble: HTMLElement, text: string): void {
  const input = inputOnScreen();
  if (!input) {
    toast("这里不能引用");
    return;
  }
  // stays Chinese: it travels in the reply
  const said = text || (bubble.querySelector("img") ? "[图片]" : "[文件]");
  pcQuoteSet(input, bubble, { name: pcQuoteName(bubble), text: said });
  input.focus();
}

export const on = expose({ mMsgPressWire, mSelAct });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
