// The emoji picker of every composer: a popup above the desktop's composers, a page of the "＋" panel on the phone. An
// emoji is ordinary text in the message.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { endWord } from "../../core/input/typing";
import { element, html, type Markup } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { stored } from "../../core/stored";
import { openLayer } from "../../core/surfaces/layers";
import { composerOf } from "./composer";

/**
 * Rows are split at single spaces, so an emoji made of several code points, such as ✌️, stays
 * whole. A doubled space would add an empty button.
 */
const CHAT_EMOJI = [
  "😀 😃 😄 😁 😆 😅 😂 🤣 😊 😇 🙂 🙃 😉 😌 😍 🥰",
  "😘 😚 😋 😛 😝 😜 🤪 🤨 🧐 🤓 😎 🤩 🥳 😏 🤗 🤭",
  "🤔 🤫 😶 😐 😑 😬 🙄 😯 😮 😲 😳 🤯 😱 😨 😰 😥",
  "😢 😭 😞 😔 😟 😕 🙁 😣 😖 🥺 😤 😠 😡 😩 😫 😴",
  "👍 👎 👌 ✌️ 🤞 🤟 🤙 ☝️ 👋 👏 🙌 🙏 🤝 💪 ✊ 👊",
  "❤️ 💔 💯 🔥 ✨ 🎉 🎁 🌹 🌸 💐 ☀️ 🌙 ⭐ ⚡ ☕ 🍵",
  "🍺 🍷 🎂 🍰 🍎 🍉 🍓 🧧 💰 📈 📌 ✅ ❌ ⚠️ ❓ 💤",
].flatMap((row) => row.split(" "));

const RECENT = 8;
const chatEmojiRecent = stored("chat.emoji.recent", [""]);

/**
 * Moves a repeated emoji to the front instead of listing it twice. With eight kept, a new one
 * pushes out the last.
 */
function remember(emoji: string): void {
  const others = chatEmojiRecent.get().filter((other) => other !== emoji);
  chatEmojiRecent.set([emoji, ...others].slice(0, RECENT));
}

/**
 * The recent ones are read when the markup is built: a pick changes their order in the next grid,
 * not in the one on display.
 */
function gridHTML(inputId: string): Markup {
  const grid = (emojis: readonly string[]) =>
    html`<div class="cemo-grid">${emojis.map((emoji) => html`<button type="button" onclick="${on.chatEmojiInsert(inputId, emoji)}">${emoji}</button>`)}</div>`;
  const recent = chatEmojiRecent.get();
  return html`<div class="cemo">${
    recent.length > 0 && html`<h3>最近使用</h3>${grid(recent)}<h3>全部表情</h3>`
  }${grid(CHAT_EMOJI)}</div>`;
}

/** Where the last emoji ended, and in which text: browsers don't move the caret of a field that has no focus. */
const carets = new WeakMap<Element, { readonly text: string; readonly at: number }>();

function chatEmojiInsert(inputId: string, emoji: string): void {
  const input = document.getElementById(inputId) as HTMLTextAreaElement | null;
  if (!input) return;
  endWord(input);
  // A focused field knows its own caret; the remembered place counts only without focus.
  const last = document.activeElement === input ? undefined : carets.get(input);
  const { selectionStart, selectionEnd } = input;
  // The remembered place holds only while the text is unchanged. With "ab" and the caret at 1, 😀
  // takes two UTF-16 units and ends at 3, where the next emoji goes in. After any other edit the
  // field's selection decides, and selected text is replaced.
  const [start, end] = last?.text === input.value ? [last.at, last.at] : [selectionStart, selectionEnd];
  input.setRangeText(emoji, start, end, "end");
  carets.set(input, { text: input.value, at: start + emoji.length });
  // `setRangeText` fires no event of its own. Without this one the draft wouldn't be noted, nor
  // would the desktop's field grow.
  input.dispatchEvent(new Event("input", { bubbles: true }));
  remember(emoji);
}

/** The button in a desktop composer. */
export const chatEmojiBtnHTML = (inputId: string): Markup =>
  html`<button type="button" class="icon-btn cemo-btn" title="表情" onclick="${on.chatEmojiToggle(inputId, theElement)}">${icon("smile")}</button>`;

/** The open popup and the text area that it serves. */
let open: { readonly inputId: string; readonly close: () => void } | null = null;

function chatEmojiToggle(inputId: string, button: HTMLElement): void {
  // Read before closing, which sets `open` to null. The same input then only closes its popup,
  // while another one gets a new popup.
  const before = open?.inputId;
  open?.close();
  const composer = composerOf(button) ?? document.getElementById(inputId)?.parentElement;
  if (before === inputId || !composer) return;

  const popup = element(html`<div class="cemo-pop" id="cemo-pop">${gridHTML(inputId)}</div>`);
  composer.append(popup);
  // Wrapped in an arrow because `close` is declared further down and can't be read yet.
  const layer = openLayer({ element: popup, modal: false, close: () => close() });
  const pressed = (event: Event) => {
    // The buttons are left out: a press would close the popup first, and the click after it would
    // open it again.
    if (!(event.target as Element).closest(".cemo-pop, .cemo-btn")) close();
  };
  document.addEventListener("pointerdown", pressed, true);
  const close = onPageEnd(() => {
    document.removeEventListener("pointerdown", pressed, true);
    popup.remove();
    layer.close();
    open = null;
  });
  open = { inputId, close };
}

/** The tile in the "＋" panel of a phone composer. */
export const chatEmojiTileHTML = (inputId: string): Markup =>
  html`<button type="button" class="mc-tile" onclick="${on.chatEmojiPanel(theElement, inputId)}">${icon("smile")}<span>表情</span></button>`;

/** Shows the emoji in place of the panel's tiles. */
function chatEmojiPanel(tile: HTMLElement, inputId: string): void {
  const panel = tile.closest(".mc-panel");
  panel?.classList.add("emo");
  panel?.append(
    element(
      html`<div class="cemo-page"><button type="button" class="link-btn" onclick="${on.chatEmojiPanelBack(theElement)}">‹ 图片 / 文件</button>${gridHTML(inputId)}</div>`,
    ),
  );
}

/**
 * Removes the page as well as the class, so the next opening builds a fresh grid.
 */
function chatEmojiPanelBack(button: HTMLElement): void {
  button.closest(".mc-panel")?.classList.remove("emo");
  button.closest(".cemo-page")?.remove();
}

/**
 * The templates above use `on` only when they are called, by which time it is set.
 */
export const on = expose({ chatEmojiToggle, chatEmojiPanel, chatEmojiPanelBack, chatEmojiInsert });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
