// The desktop's composer, the same under every kind of conversation: the text, and below it what can go along and the send
// button. Enter sends.

import { chatAutoGrow, chatEnterSends } from "../../core/input/typing";
import { html, type Markup, nothing } from "../../core/markup";
import type { ComposerForm } from "./composer";
import { chatEmojiBtnHTML } from "./emoji";
import { chatFileBtnHTML, chatImgBtnHTML, chatImgRenderTray, chatImgWire } from "./tray";

interface DesktopComposer {
  /** Its parts have ids that begin with this: `grp` gives `grp-input`. */
  readonly name: string;
  /** Its own id, where that begins otherwise. */
  readonly id?: string;
  /** The tray that its attachments wait in. */
  readonly tray: string;
  readonly draftKey: string;
  /** Says whom the words are for, and the placeholder which keys do what, too. */
  readonly label: string;
  readonly placeholder?: string;
  /** Stand before and behind what can go along. */
  readonly before?: Markup;
  readonly after?: Markup;
  /** Sends what it holds, and the call of that. */
  readonly send: () => unknown;
  readonly sendCall: Markup;
}

export function desktopComposer(composer: DesktopComposer): ComposerForm {
  const { name, tray, draftKey, label, placeholder = label, before = nothing, after = nothing } = composer;
  const input = `${name}-input`;
  const { id = `${name}-composer` } = composer;
  return {
    markup: () => html`<div class="ma-inputbar"><div class="composer" id="${id}" data-foot>
      <div class="cimg-tray hidden" id="cimg-tray-${tray}"></div>
      <textarea id="${input}" rows="1" data-draft-key="${draftKey}" placeholder="${placeholder}" aria-label="${label}"></textarea>
      <div class="composer-bar">${before}${chatImgBtnHTML(tray)}${chatFileBtnHTML(tray)}${chatEmojiBtnHTML(input)}${after}
        <button type="button" class="btn send" id="${name}-send" onclick="${composer.sendCall}">发送</button></div>
    </div></div>`,
    built() {
      const field = document.getElementById(input) as HTMLTextAreaElement;
      field.addEventListener("input", () => chatAutoGrow(field));
      field.addEventListener("keydown", (event) => {
        // A list of names that is open above it hears the key first.
        if (event.defaultPrevented || !chatEnterSends(event)) return;
        event.preventDefault();
        composer.send();
      });
      chatImgWire(tray, input, id);
      chatImgRenderTray(tray);
    },
  };
}
