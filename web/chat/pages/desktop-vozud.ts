// The owner's conversation as the desktop shows it: in the main pane of the chat page or filling the window, with
// a head, the distillation strip, and a composer that sends on Enter.

import { type Exposed, expose, theEvent } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { whenIdle } from "../../core/idle";
import { html } from "../../core/markup";
import { desktopComposer } from "../composer/desktop";
import { composerHostFill, composerHostHTML } from "../composer/host-chip";
import { isOpen } from "../conversation/view";
import { face } from "../people/avatars";
import { sessTitleFor } from "../people/conversations";
import { sessLockedVozud, sessPickBtnHTML, sessPickSync } from "../sidebar/partner";
import { on as sessions } from "../sidebar/session-window";
import { VOZUD } from "../state";
import { vozudDistillStripHTML } from "../vozud/distillation";
import type { Layout } from "../vozud/layout";
import { sendFrom, suggest } from "../vozud/send";
import { renderMainChat } from "../vozud/view";

/**
 * The one layout that drawing, sending and filling the input all pass on, so the three act on the
 * same conversation view. Its functions may refer to `on`, declared further down, because they run
 * only once the module has loaded.
 */
const desktop: Layout = {
  phone: false,
  prefix: "",
  // Asked anew at each call, since the owner may have moved on while a read was out; `false`
  // stands for the desktop, not the phone.
  onScreen: () => isOpen(VOZUD, false),
  head: (d) => html`<header class="wx-convh">${face(VOZUD, "")}
    <h1 class="sess-ttl cut" data-no-i18n>${sessTitleFor(VOZUD, d.conv_id, d.messages)}</h1><span class="chip">我的分身</span>
    <span class="conv-note"><i class="live-dot"></i>共享同一记忆${d.messages.length > 0 && html`<span> · ${d.messages.length} 条</span>`}</span>${
      !d.organization &&
      !!d.conv_id &&
      html`<button type="button" class="icon-btn" title="设置" aria-haspopup="true" onclick="${sessions.vozudSessMenu(theEvent, d.conv_id)}">${icon("gear")}</button>`
    }</header>`,
  strip: vozudDistillStripHTML,
  // The host chip starts as a placeholder with the id `vozud-host`, which `drawn` looks up again,
  // so both must use the same id.
  composer: (draftKey, d) =>
    desktopComposer({
      name: "vozud",
      tray: "vozud",
      draftKey,
      label: "和你的分身说点什么…",
      placeholder: "和你的分身说点什么…（Enter 发送，Shift+Enter 换行）",
      before: sessPickBtnHTML(VOZUD, !!d.organization || sessLockedVozud(d.messages)),
      after: composerHostHTML("vozud-host"),
      send: a2aSendVozud,
      sendCall: on.a2aSendVozud(),
    }),
  // Runs on what `composer` has put in place. Filling the host chip waits for an idle moment and
  // isn't awaited, so it holds up no drawing. The lock condition must match the one in `composer`,
  // or the partner button would change its state right after being drawn.
  drawn(d) {
    whenIdle(() => void composerHostFill("vozud-host"));
    sessPickSync(VOZUD, !!d.organization || sessLockedVozud(d.messages));
  },
  pollDelay: (delay) => delay,
};

/** Draws the conversation; a soft drawing is a refresh, a hard one opens it. */
export const a2aRenderVozudConv = (soft: boolean): Promise<void> => renderMainChat(desktop, soft);

/**
 * Without `words`, as the composer's own call has it, `sendFrom` gets undefined.
 */
export const a2aSendVozud = (words?: string): Promise<unknown> => sendFrom(desktop, words);

/**
 * Not exported: other code reaches it by name, through `expose`.
 */
const vozudFillInput = (text: string): void => suggest(desktop, text);

export const on = expose({ a2aRenderVozudConv, a2aSendVozud, vozudFillInput });
/**
 * Merges the exposed functions into `Named`, so that calls by name are type-checked; a function
 * added to `expose` needs no second declaration.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
