// The owner's conversation as the desktop shows it: in the main pane of the chat page or filling the window, with
// a head, the distillation strip, and a composer that sends on Enter.

import { type Exposed, expose, theEvent } from "../../core/by-name";
import { icon } from "../../core/icons";
import { whenIdle } from "../../core/idle";
import { html } from "../../core/markup";
import { chatAutoGrow, chatEnterSends } from "../../core/typing";
import { chatEmojiBtnHTML } from "../composer/emoji";
import { composerHostFill, composerHostHTML } from "../composer/host-chip";
import { chatFileBtnHTML, chatImgBtnHTML, chatImgRenderTray, chatImgWire } from "../composer/tray";
import { isOpen } from "../conversation/view";
import { face } from "../people/avatars";
import { sessLockedVozud, sessPickBtnHTML, sessPickSync } from "../sidebar/partner";
import { on as sessions, sessTitleFor } from "../sidebar/session-window";
import { VOZUD } from "../state";
import { vozudDistillStripHTML } from "../vozud/distillation";
import { type Face, inputOf } from "../vozud/face";
import { sendFrom } from "../vozud/send";
import { suggest } from "../vozud/settle";
import { renderMainChat } from "../vozud/view";

const PLACEHOLDER = "和你的分身说点什么…（Enter 发送，Shift+Enter 换行）";

const desktop: Face = {
  phone: false,
  prefix: "",
  onScreen: () => isOpen(VOZUD, false),
  head: (d) => html`<header class="wx-convh">${face(VOZUD, "")}
    <h1 class="sess-ttl cut" data-no-i18n>${sessTitleFor(VOZUD, d.conv_id, d.messages)}</h1><span class="chip">我的分身</span>
    <span class="conv-note"><i class="live-dot"></i>共享同一记忆${d.messages.length > 0 && html`<span> · ${d.messages.length} 条</span>`}</span>${
      !d.organization &&
      !!d.conv_id &&
      html`<button type="button" class="icon-btn" title="设置" onclick="${sessions.vozudSessMenu(theEvent, d.conv_id)}">${icon("gear")}</button>`
    }</header>`,
  strip: vozudDistillStripHTML,
  composer: (draftKey, d) => html`<div class="ma-inputbar"><div class="composer" id="vozud-composer">
    <div class="cimg-tray hidden" id="cimg-tray-vozud"></div>
    <textarea id="vozud-input" rows="1" data-draft-key="${draftKey}" placeholder="${PLACEHOLDER}" aria-label="和你的分身说点什么…"
      onkeydown="${on.vozudKey(theEvent)}"></textarea>
    <div class="composer-bar">${sessPickBtnHTML(VOZUD, !!d.organization || sessLockedVozud(d.messages))}${chatImgBtnHTML("vozud")}${chatFileBtnHTML(
      "vozud",
    )}${chatEmojiBtnHTML("vozud-input")}${composerHostHTML("vozud-host")}
      <button type="button" class="btn send" id="vozud-send" onclick="${on.a2aSendVozud()}">发送</button></div>
  </div></div>`,
  composerBuilt() {
    const input = inputOf(desktop)!;
    input.addEventListener("input", () => chatAutoGrow(input));
    chatImgWire("vozud", "vozud-input", "vozud-composer");
    chatImgRenderTray("vozud");
  },
  drawn(d) {
    whenIdle(() => void composerHostFill("vozud-host"));
    sessPickSync(VOZUD, !!d.organization || sessLockedVozud(d.messages));
  },
  pollDelay: (delay) => delay,
};

/** Draws the conversation; a soft drawing is a refresh, a hard one opens it. */
export const a2aRenderVozudConv = (soft: boolean): Promise<void> => renderMainChat(desktop, soft);

export const a2aSendVozud = (words?: string): Promise<void> => sendFrom(desktop, words);

function vozudKey(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  a2aSendVozud();
}

const vozudFillInput = (text: string): void => suggest(desktop, text);

export const on = expose({ a2aRenderVozudConv, a2aSendVozud, vozudKey, vozudFillInput });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
