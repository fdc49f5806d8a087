// The phone's editor of the rules that the Vozud follows towards other people; the desktop's is chat/people/contact-actions.ts.

import { readProtocol, saveProtocol } from "../../chat/people/contact-actions";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { show } from "../../core/page-parts/show";
import { closeSaved } from "../../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";

/**
 * Opens a sheet with the current rules in a textarea and saves them from there. The sheet is
 * opened first and its body filled when readProtocol has answered, so the save button exists only
 * together with the field it reads. Reading and saving are left to the functions that the
 * desktop's editor uses too.
 */
function mEditProtocol(): Promise<void> {
  const sheet = mSheet(html`<h2>${icon("scroll")} 外交准则</h2><div class="friend-form"></div>`);
  return show(
    sheet.querySelector<HTMLElement>(".friend-form")!,
    readProtocol,
    ({
      protocol,
    }) => html`<p>你分身对外说话/办事的处世总原则——能说什么、不能说什么、什么需你确认。对每个人的分寸由它 + 那个人的档案共同决定。</p>
      <div><textarea class="inp" id="m-a2a-proto" rows="14" spellcheck="false" aria-label="外交准则">${protocol}</textarea></div>
      ${btn("保存", on.mSaveProtocol(theElement), "main", undefined, html`data-busy="保存中…"`)}`,
    { givesLeave: true },
  );
}

async function mSaveProtocol(button: HTMLButtonElement): Promise<void> {
  // Looked up at the press; the textarea and the button are drawn in one piece, so it is there.
  const field = document.getElementById("m-a2a-proto")!;
  // The sheet closes only after a successful save. Otherwise it stays open and the owner's text is
  // still in the field.
  if (await saveProtocol(field, button)) closeSaved(field.parentElement!, mCloseSheet);
}

const on = expose({ mEditProtocol, mSaveProtocol });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
