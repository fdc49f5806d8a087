// Small actions of the owner's page that concern this device: its language, the app's status page, and beginning the
// first run again.

import { byName, type Exposed, expose } from "../core/by-name";
import { host } from "../core/device/host";
import { html } from "../core/markup";
import { deed } from "../core/requests/deed";
import { uiConfirm } from "../core/surfaces/dialogs";
import { t } from "../core/words/labels";

const FIRST_RUN = "/onboarding.html";

const meLangSwitch = (): void => byName.qzSetLang?.(byName.qzLang?.() === "en" ? "zh" : "en");

async function mOpenStatus(): Promise<void> {
  await deed("打不开服务状态", async () => host.QuazelLocal!.openStatus!());
}

async function reset(clear_sources: boolean): Promise<void> {
  const done = await deed("没能重置引导", (send) => send("/api/onboarding/reset", "POST", { clear_sources }));
  if (done) location.href = FIRST_RUN;
}

async function meFirstRunAgain(): Promise<void> {
  const agreed = await uiConfirm({
    title: "重新走一遍首次引导？",
    body: html`回到第一屏，从头再连一遍。已连上的来源、Wiki 和聊天都不动。`,
    okText: "重新走",
  });
  if (agreed) await reset(false);
}

/** On the phone what was read from it goes as well, so that its cards begin unconnected. */
async function mFirstRunAgain(): Promise<void> {
  const question =
    "重新走一遍首次引导？会清掉手机读进来的日历、通讯录、短信、文件、通话、照片记录，从头再连一遍。Wiki 和聊天不动。";
  if (confirm(t(question))) await reset(true);
}

export const on = expose({ meLangSwitch, mOpenStatus, meFirstRunAgain, mFirstRunAgain });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
