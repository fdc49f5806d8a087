// The backup of the Vozud in the cloud: one switch for all devices, and the agreement that stands before it.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { isMobileMode } from "../../core/layout";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { btn, cross } from "../../core/page-parts/buttons";
import { theTick } from "../../core/page-parts/forms";
import { listRow } from "../../core/page-parts/pieces";
import { deed, holds } from "../../core/requests/deed";
import { openBox } from "../../core/surfaces/dialogs";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { account, acctExpect, acctRead } from "../early";
import { partsHTML, SyncProgress } from "../progress";
import type { AccountStatus, VaultStatus } from "../records";
import { VAULT_CONSENT, VAULT_CONSENT_TITLE } from "./agreement";
import { shortAge } from "./list";
import { page, redraw, runningOp } from "./state";

/**
 * Off outranks the rest: an upload or a failure isn't shown then. Next comes a running upload,
 * then failure, then the age of the last backup.
 */
function stateHTML({ state, uploading, progress, at, conflicts }: VaultStatus, isOn: boolean): Markup {
  if (!isOn) return html`已关闭备份`;
  const merges = conflicts > 0 && `合并冲突 ${conflicts}`;
  if (uploading) {
    // Rounded down and held between 0 and 99, so 42.8 gives 42 and 100 still gives 99 while the
    // upload runs. Unknown progress stays undefined and shows no figure, whereas a true 0 does
    // show.
    const percent = progress === undefined ? undefined : Math.min(99, Math.max(0, Math.floor(progress)));
    const figure = percent !== undefined && html` <span>${percent}%</span>`;
    const line = html`<i class="turning"></i><span>备份中…</span>${figure}`;
    return html`${partsHTML([line, merges])}${SyncProgress.bar(percent, { thin: true })}`;
  }
  if (state === "failed") return partsHTML(["失败", merges]);
  // Without state "on", or when shortAge has nothing to give, the text says that the first backup
  // is still awaited.
  return partsHTML(["已开启", (state === "on" && shortAge(at)) || "等待第一次备份", merges]);
}

export function vaultRows(status: AccountStatus): Row[] {
  const { vault, role, via_center } = status;
  // Older daemons have none, nor has a Vozud without a name.
  if (!vault) return [];
  // A node that has via_center counts as able to choose: it sees opt_in and may use the switch. A
  // frozen device never may, whatever via_center says.
  const isNode = role === "frozen" || (role === "node" && !via_center);
  // setVault holds the busy flag from before its request until after its last read, which locks
  // the switch for all that time.
  const canChange = !page._acctVaultBusy && !runningOp(status) && !isNode;
  // A node isn't asked for its owner's choice, but sees what comes of it.
  const isOn = isNode ? vault.uploading || ["on", "failed"].includes(vault.state) : vault.opt_in;
  const controls = html`<input type="checkbox" role="switch" class="sw" aria-label="云端备份" ${isOn && "checked"} ${!canChange && "disabled"} onchange="${on.acctVaultToggle(theElement)}">`;
  const markup = listRow({ icon: "shield", name: "云端备份", soft: stateHTML(vault, isOn), controls });
  return [{ key: "vault", markup }];
}

const TURN_OFF =
  "关闭后会停止备份。云端已有的备份默认保留 3 天，3 天后自动删除；之后想再打开也可以，会重新备份。确定关闭？";

async function acctVaultToggle(field: HTMLInputElement): Promise<void> {
  // The browser has flipped the box before this runs, so the wish must be read before the box is
  // put back.
  const wanted = field.checked;
  // It shows what the daemon does, not what is wished for.
  field.checked = !wanted;
  // Checked after the box is put back, so that a change arriving while busy leaves no false
  // picture behind.
  if (page._acctVaultBusy) return;
  // Turning on sends nothing yet; that happens in acctVaultConsentGo. Turning off needs only the
  // confirmation below.
  if (wanted) return openConsent();
  if (!confirm(TURN_OFF)) return;
  await setVault(false);
}

/** `say` tells in the agreement itself why it stays off. */
async function setVault(isOn: boolean, say?: (why: string) => boolean): Promise<boolean> {
  // Set before the redraw, since vaultRows reads it to lock the switch.
  page._acctVaultBusy = true;
  redraw();
  const done = await deed<unknown>(
    isOn ? "云端备份没开成" : "云端备份没关上",
    (send) => send("/api/account/cloud-backup", "POST", { on: isOn, agree: isOn }),
    {
      at: say,
      sets: "/api/account/cloud-backup",
      look: holds(acctRead, (status) => status?.vault?.opt_in === isOn),
    },
  );
  const { vault } = account._acctStatus ?? {};
  // Only opt_in changes; the other fields of the vault are kept. It comes before the read, which
  // replaces the status with what the daemon says.
  if (done !== undefined && vault) acctExpect({ vault: { ...vault, opt_in: isOn } });
  // A failed read is swallowed so that the flag below is cleared in any case. It doesn't change
  // the result either, which depends on the request alone.
  await acctRead().catch(() => {});
  page._acctVaultBusy = false;
  redraw();
  return done !== undefined;
}

/**
 * Built once, when the module loads. Entries with a heading become numbered sections, those
 * without a plain paragraph. The tabindex lets the keyboard reach and scroll the text.
 */
const agreementHTML = html`<div class="consent-text" tabindex="0" role="document" aria-label="${VAULT_CONSENT_TITLE}" data-no-i18n>${VAULT_CONSENT.map(
  ({ heading, items, matters }) =>
    heading
      ? html`<section class="${matters && "matters"}"><h3>${heading}</h3><ol>${items.map((item) => html`<li>${item}</li>`)}</ol></section>`
      : html`<p>${items}</p>`,
)}</div>`;

/**
 * Closes whichever surface openConsent showed last, the phone's sheet or the box; does nothing
 * before the first.
 */
let closeConsent = (): void => {};

/**
 * Both surfaces carry the same id and the same classes inside, so the lookups and handlers below
 * needn't know which one is open.
 */
function openConsent(): void {
  const phone = isMobileMode();
  const body = html`<p class="consent-warning">请务必仔细阅读，勾选同意后方可开启云端备份</p>${agreementHTML}
    <label class="consent-tick"><input type="checkbox" onchange="${on.acctVaultConsentCheck(theTick)}"><span>我已仔细阅读并同意《分身数据云端备份授权协议》</span></label>
    <p class="consent-error err" role="alert"></p>`;
  // The agreeing button starts disabled and is freed by acctVaultConsentCheck once the box is
  // ticked.
  const buttons = html`${btn("拒绝", on.acctVaultConsentRefuse())}${btn("同意并开启", on.acctVaultConsentGo(), "main", undefined, html`disabled data-for-good`)}`;
  if (phone) {
    mSheet(
      html`<div id="acct-vault-consent"><h2 data-no-i18n>${VAULT_CONSENT_TITLE}</h2>${body}<div class="btns">${buttons}</div></div>`,
    );
    closeConsent = mCloseSheet;
    return;
  }
  const head = html`<span data-no-i18n>${VAULT_CONSENT_TITLE}</span>${cross(on.acctVaultConsentRefuse())}`;
  const { close } = openBox(
    VAULT_CONSENT_TITLE,
    html`<div class="ui-modal-head">${head}</div><div class="ui-modal-body">${body}</div><div class="ui-modal-foot">${buttons}</div>`,
    { look: "wide", marks: html`id="acct-vault-consent"` },
  );
  closeConsent = close;
}

const consent = () => document.getElementById("acct-vault-consent");
const tick = (dialog: Element) => dialog.querySelector<HTMLInputElement>(".consent-tick > input")!;
/**
 * Takes the first button without `ghost`, so the refusing button, which stands before it, has to
 * carry that class.
 */
const goButton = (dialog: Element) => dialog.querySelector<HTMLButtonElement>(".btn:not(.ghost)")!;

function acctVaultConsentCheck(isTicked: boolean): void {
  goButton(consent()!).disabled = !isTicked;
}

/**
 * Wrapped in a function so that closeConsent is read at the press; passing it on directly would
 * keep the empty one from the start.
 */
const acctVaultConsentRefuse = (): void => closeConsent();

async function acctVaultConsentGo(): Promise<void> {
  const dialog = consent();
  // Tick and busy flag are checked again here, so the request doesn't depend on the button's
  // disabled state alone.
  if (!dialog || !tick(dialog).checked || page._acctVaultBusy) return;
  const error = dialog.querySelector(".consent-error")!;
  // Once it is sent, nobody can refuse it any more, only switch it off again.
  const controls = [tick(dialog), ...dialog.querySelectorAll<HTMLButtonElement>(".btn")];
  const setSending = (isSending: boolean) => {
    for (const control of controls) control.disabled = isSending;
    draw(goButton(dialog), html`${isSending && html`<i class="turning"></i>`}同意并开启`);
  };
  // Clears the reason of an earlier try before the next one is sent.
  draw(error, nothing);
  setSending(true);
  const done = await setVault(true, (why) => {
    // The owner may have closed it, and even opened it again.
    if (consent() !== dialog) return false;
    // Frees the controls for another try. The tick was locked while sending, so it is still set
    // and the agreeing button may be enabled with the rest.
    setSending(false);
    draw(error, html`${icon("warn")}${why}`);
    return true;
  });
  // Compared by element, not by id: an agreement opened anew has the same id and must not be
  // closed by the older request. In that case, or when none is open, a toast tells of the success.
  if (done && consent() === dialog) closeConsent();
  else if (done) toast("云端备份已开启", "success");
}

const on = expose({
  acctVaultToggle,
  acctVaultConsentCheck,
  acctVaultConsentRefuse,
  acctVaultConsentGo,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
