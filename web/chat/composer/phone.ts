// The phone's composer, the same under every kind of conversation: the text, a "＋" that opens a panel with pictures,
// files and emoji, and a send button that is there only when there is something to send. Enter begins a new line,
// and sends where there is a mouse, and so a real keyboard.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import { chatAutoGrow, chatEnterSends } from "../../core/input/typing";
import { hasMouse } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { chatScrollApply, chatScrollSnap } from "../../core/scrolling/follow";
import type { ComposerForm } from "./composer";
import { chatEmojiTileHTML } from "./emoji";
import { chatImgRenderTray, chatImgWire, on as tray } from "./tray";

interface PhoneComposer {
  /** Its parts have ids that begin with this: `m-vozud` gives `m-vozud-input`. */
  readonly name: string;
  /** The tray that its attachments wait in. */
  readonly tray: string;
  readonly draftKey: string;
  readonly placeholder: string;
  /** The call that sends. */
  readonly send: Markup;
}

export function phoneComposer(composer: PhoneComposer): ComposerForm {
  const { name, draftKey, placeholder, send } = composer;
  const tile = (shape: IconName, label: string, pick: Markup) =>
    html`<button type="button" class="mc-tile" onclick="${pick}">${icon(shape)}<span>${label}</span></button>`;
  return {
    markup: () => html`<div class="mc" id="${name}-composer" data-mc data-foot>
    <div class="cimg-tray hidden" id="cimg-tray-${composer.tray}"></div>
    <div class="mc-row">
      <textarea id="${name}-input" rows="1" data-draft-key="${draftKey}" placeholder="${placeholder}" aria-label="${placeholder}" onfocus="${on.mcPanel(theElement, false)}"></textarea>
      <button type="button" class="mc-plus" title="图片 / 文件" aria-expanded="false" onclick="${on.mcPanel(theElement)}">${icon("plus")}</button>
      <button type="button" class="btn mc-send hidden" id="${name}-send" onclick="${send}">发送</button>
    </div>
    <div class="mc-panel hidden">${tile("image", "图片", tray.chatImgPick(composer.tray))}${tile(
      "doc",
      "文件",
      tray.chatFilePick(composer.tray),
    )}${chatEmojiTileHTML(`${name}-input`)}</div></div>`,
    built: () => wire(composer),
  };
}

function wire({ name, tray }: PhoneComposer): void {
  const input = document.getElementById(`${name}-input`) as HTMLTextAreaElement;
  input.addEventListener("input", () => chatAutoGrow(input));
  input.addEventListener("keydown", (event) => {
    // A list of names that is open above it hears the key first.
    if (!hasMouse() || event.defaultPrevented || !chatEnterSends(event)) return;
    event.preventDefault();
    document.querySelector<HTMLElement>(`#${name}-send:not(.hidden)`)?.click();
  });
  // What stands above the messages makes room for the keyboard, and is back only after the tap that has ended the typing.
  const typing = () =>
    setTimeout(() => {
      const area = document.getElementById("mconv-body");
      const before = chatScrollSnap(area, true);
      const isTyping = document.activeElement === input;
      document.getElementById("m-screen")?.classList.toggle("typing", isTyping);
      chatScrollApply(area, before);
    });
  input.addEventListener("focus", typing);
  input.addEventListener("blur", typing);
  chatImgWire(tray, input.id, `${name}-composer`);
  chatImgRenderTray(tray);
}

const barOf = (part: Element) => part.closest<HTMLElement>("[data-mc]");

/** Shows or hides the send button after the text or the tray has changed; `part` stands anywhere in the composer. */
function mcSync(part: Element): void {
  const bar = barOf(part);
  const input = bar?.querySelector("textarea");
  const send = bar?.querySelector<HTMLButtonElement>(".mc-row > button:last-of-type:not(.mc-plus)");
  if (!bar || !input || !send) return;
  const attached = bar.querySelector(".cimg-tray:not(.hidden)") !== null;
  // A composer that is locked shows that it can't send.
  const filled = attached || send.disabled || input.value.trim() !== "";
  send.classList.toggle("hidden", !filled);
  // The panel has done its work, except for emoji, which often come in a row.
  if (filled && bar.dataset.mc !== "filled" && !bar.querySelector(".mc-panel.emo")) mcPanel(bar, false);
  bar.dataset.mc = filled ? "filled" : "";
}

/** Opens or closes the panel behind "＋"; without `show` it changes over. */
function mcPanel(part: Element, show?: boolean): void {
  const bar = barOf(part);
  const panel = bar?.querySelector(".mc-panel");
  const plus = bar?.querySelector(".mc-plus");
  if (!panel || !plus) return;
  const open = show ?? panel.classList.contains("hidden");
  panel.classList.toggle("hidden", !open);
  plus.classList.toggle("on", open);
  plus.setAttribute("aria-expanded", String(open));
  // The keyboard makes room for the panel.
  if (open) bar!.querySelector("textarea")?.blur();
}

export const on = expose({ mcSync, mcPanel });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
