// After how long of the owner's silence their Vozud takes a conversation over again, and the choice of that.

import { refreshConversation, savedInConversation } from "../chat/conversation/view";
import { type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { deed, holds, type Send } from "../core/requests/deed";
import { openMenu } from "../core/surfaces/menu";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";
import { t } from "../core/words/labels";
import { type FriendConversation, readConversation } from "./records";

/**
 * Each pair holds the value sent to the daemon and the label shown. 2h has to stay first, because
 * optionOf falls back to the first pair.
 */
const DM_REVERT_OPTS = [
  ["2h", "2 小时"],
  ["5h", "5 小时"],
  ["12h", "12 小时"],
  ["24h", "24 小时"],
  ["never", "永不"],
] as const;

/** Whatever else the daemon holds counts as two hours. */
const optionOf = (mode: string) => DM_REVERT_OPTS.find(([value]) => value === mode) ?? DM_REVERT_OPTS[0];

/**
 * The button carries friend and mode as data, and dmRevertOpen reads them back from there. The
 * mode is the one optionOf settled on, so an unknown value marks two hours in the menu as well.
 */
export function dmRevertSelectHTML(peer: string, cur: string): Markup {
  const [mode, label] = optionOf(cur);
  return html`<span class="dm-revert" title="多久没说话自动交回分身"><span>自动交回</span> <button type="button" class="btn quiet" data-peer="${peer}" data-mode="${mode}"
    aria-haspopup="true" aria-label="${t("多久没说话自动交回分身")} · ${t(label)}" onclick="${on.dmRevertOpen(theElement)}"><span>${label}</span> ▾</button></span>`;
}

// stays Chinese: the whole sentence has its English
export function dmRevertHint(cur: string, short = false): string {
  // "5h" gives 你 5 小时没说话会自动交回分身.
  const [mode, label] = optionOf(cur);
  // 永不 is not a length of time and can't be put into the sentence below, so it has its own.
  if (mode === "never") return short ? "你自己回 · 不自动交回分身" : "不会自动交回分身";
  return short ? `你自己回 · ${label}没说话自动交回分身` : `你 ${label}没说话会自动交回分身`;
}

/**
 * Builds the choices once and shows them in a sheet on the phone or in a menu at the button on the
 * desktop. The current one is marked both for the eye and for screen readers.
 */
function dmRevertOpen(button: HTMLElement): void {
  const { peer = "", mode = "" } = button.dataset;
  const rows = DM_REVERT_OPTS.map(
    ([value, label]) =>
      html`<button type="button" ${value === mode && html`aria-current="true"`} onclick="${on.dmRevertPick(peer, value)}">${label}${value === mode && icon("check")}</button>`,
  );
  if (isMobileMode()) {
    mSheet(
      html`<h2>多久没说话自动交回分身</h2><div class="dm-revert-menu" role="group" aria-label="自动交回分身">${rows}</div><small>选「永不」：不自动交回，一直由你自己回</small>`,
    );
    return;
  }
  openMenu(button, html`${rows}`, { look: "dm-revert-menu" });
}

/**
 * Closes the sheet before saving, so the owner doesn't wait in front of it.
 */
async function dmRevertPick(fingerprint: string, revert: string): Promise<void> {
  mCloseSheet();
  const save = (send: Send) => send("/api/a2a/friends/local", "POST", { fingerprint, revert });
  // The key names both setting and friend, which keeps it apart from the key of the switch in
  // composer.ts. The look reads the conversation with a single message and compares the stored
  // choice with the one picked.
  const done = await deed<unknown>("保存失败：{message}", save, {
    sets: `revert ${fingerprint}`,
    look: holds(
      () => readConversation(fingerprint, "limit=1"),
      (now) => now.vozud_revert === revert,
    ),
  });
  // Undefined means the save isn't known to have succeeded, so the conversation keeps its former
  // value. The refresh follows in either case and brings what the daemon holds.
  if (done !== undefined) savedInConversation<FriendConversation>(fingerprint, { vozud_revert: revert });
  await refreshConversation();
}

/**
 * The functions above use this constant before its line, which works because they read it only
 * when called, after the module has loaded.
 */
const on = expose({ dmRevertOpen, dmRevertPick });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
