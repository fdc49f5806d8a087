// The phone's editor of the rules that the Vozud follows towards other people; the desktop's is chat/contact-actions.ts.

import { attempt, attemptOn } from "../../core/asking";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { icon } from "../../core/icons";
import { html } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { mCloseSheet, mSheet } from "../../core/phone-sheets";
import { fit } from "../../core/shape";

async function mEditProtocol(): Promise<void> {
  const alive = viewGuard();
  const reply = await attempt("{message}", () => api("/api/a2a/protocol"));
  if (reply === undefined || !alive()) return;
  const { protocol } = fit({ protocol: "" }, reply);
  mSheet(html`<h2>${icon("scroll")} 外交准则</h2><div class="friend-form">
    <p>你分身对外说话/办事的处世总原则——能说什么、不能说什么、什么需你确认。对每个人的分寸由它 + 那个人的档案共同决定。</p>
    <textarea class="inp" id="m-a2a-proto" rows="14" spellcheck="false" aria-label="外交准则">${protocol}</textarea>
    ${btn("保存", on.mSaveProtocol(theElement), "main")}</div>`);
}

async function mSaveProtocol(button: HTMLButtonElement): Promise<void> {
  const { value: protocol } = document.getElementById("m-a2a-proto") as HTMLTextAreaElement;
  const save = () => api("/api/a2a/protocol", "POST", { protocol });
  const saved = await attemptOn(button, "保存中…", "保存失败：{message}", save);
  if (saved && button.isConnected) mCloseSheet();
}

const on = expose({ mEditProtocol, mSaveProtocol });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
