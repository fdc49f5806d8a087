// The owner's conversation as the phone shows it: a page of its own, with the conversation's title in the top bar and
// a composer that sends by its button. What it says and does is the desktop's (vozud/view.ts).

import { type Exposed, expose } from "../../core/by-name";
import { mIcon } from "../../core/drawing/icons";
import { html } from "../../core/markup";
import { phoneComposer } from "../composer/phone";
import { vozudOrganizationID } from "../conversation/paging";
import { isOpen } from "../conversation/view";
import { on as drawer, mConvTitleHTML, mConvTitleSync } from "../sidebar/phone-drawer";
import { VOZUD } from "../state";
import { mVozudHeadLineHTML } from "../vozud/distillation";
import type { Layout } from "../vozud/layout";
import { keepTo, STREAM_POLL_MS } from "../vozud/read";
import { sendFrom, suggest } from "../vozud/send";
import { renderMainChat } from "../vozud/view";
import { mConversation } from "./phone-conversation";

const COMPOSER = { name: "m-vozud", tray: "m-vozud", placeholder: "和你的分身说点什么…" };

/** Whether the address is that of the owner's conversation. */
const mOnVozudConv = (): boolean => isOpen(VOZUD, true);

const phone: Layout = {
  phone: true,
  prefix: "m-",
  onScreen: mOnVozudConv,
  strip: mVozudHeadLineHTML,
  composer: (draftKey) => phoneComposer({ ...COMPOSER, draftKey, send: on.mSendVozud() }),
  shows: mConvTitleSync,
  // Between the steps of a turn the page's own poll is often enough.
  pollDelay: (delay) => (delay === STREAM_POLL_MS ? delay : 0),
};

/** The page. */
export async function mVozudConv(): Promise<void> {
  keepTo();
  // In an organization there is only the one conversation.
  const own = !vozudOrganizationID() && {
    titleHTML: mConvTitleHTML(),
    action: html`<button type="button" class="m-act" title="会话" onclick="${drawer.mConvOpen()}">${mIcon("list")}</button>`,
  };
  await mConversation({ title: "我的分身", ...own }, mRenderVozudConv);
}

/** Draws the conversation; a soft drawing is a refresh, a hard one opens it. */
export const mRenderVozudConv = (soft: boolean): Promise<void> => renderMainChat(phone, soft);

/** Without words it sends what the composer holds. */
export const mSendVozud = (words?: string): Promise<unknown> => sendFrom(phone, words);

const mVozudFillInput = (text: string): void => suggest(phone, text);

export const on = expose({ mRenderVozudConv, mSendVozud, mVozudFillInput });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
