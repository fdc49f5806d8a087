// How the Vozud receives visitors of the owner's homepage: how much they may say, and by which rules it answers.

import { attempt, once } from "../core/asking";
import { btn } from "../core/buttons";
import { type Exposed, expose, theElement } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { t } from "../core/labels";
import { isMobileMode } from "../core/layout";
import { html } from "../core/markup";
import { viewGuard } from "../core/page";
import { fit, type Shaped } from "../core/shape";
import { closeOver, openOver } from "./over-page";

/** An empty `rule` means the built-in one. */
const STRANGER_CHAT = { max_turns: 0, rule: "", default_rule: "" };
export type StrangerChat = Shaped<typeof STRANGER_CHAT>;

const TURNS_OTHERWISE = 10;

async function openStrangerChat(): Promise<void> {
  const alive = viewGuard();
  const reply = await attempt("{message}", () => api("/api/userhome/chat/settings"));
  if (!reply || !alive()) return;
  const { max_turns, rule, default_rule } = fit(STRANGER_CHAT, reply);
  const phone = isMobileMode();
  const where = phone ? "公开主页" : "公开主页（/u）";
  openOver({
    title: html`👋 陌生人接待`,
    sub: "主页访客和分身聊天的上限与规则",
    tools: "👋 陌生人接待 · 改完保存",
    save: btn(phone ? "保存" : "💾 保存", on.strangerChatSave(theElement), "main"),
    body: html`<p>访客在你的${where}可以和分身聊几句——分身只引用对外公开的 wiki，不透露隐私、不承诺、不执行任何动作。⚠️ 陌生人聊天会消耗你的模型额度。</p>
      <label class="field"><span>每个陌生会话的访客句数上限${phone && "（0 = 关闭陌生人聊天）"}</span><input class="inp" id="stranger-turns" type="number" min="0" max="100" value="${max_turns}"></label>
      ${!phone && html`<p>0 = 关闭陌生人聊天（主页不再显示聊天入口）</p>`}
      <label class="field"><span>${phone ? "接待规则（留空 = 用默认规则）" : "接待规则（留空 = 用默认规则，默认全文见输入框提示）"}</span><textarea class="inp" id="stranger-rule" rows="10" placeholder="${default_rule}" data-no-i18n>${rule}</textarea></label>`,
  });
}
const strangerChatSettings = openStrangerChat;
const mStrangerChatSettings = openStrangerChat;

const strangerChatSave = once(async (button: HTMLButtonElement): Promise<void> => {
  const turns = Number.parseInt((document.getElementById("stranger-turns") as HTMLInputElement).value, 10);
  const rule = (document.getElementById("stranger-rule") as HTMLTextAreaElement).value;
  const phone = isMobileMode();
  button.disabled = true;
  if (phone) button.textContent = "保存中…";
  try {
    const max_turns = Number.isNaN(turns) ? TURNS_OTHERWISE : turns;
    await api("/api/userhome/chat/settings", "POST", { max_turns, rule });
    if (button.isConnected) closeOver();
    if (!phone) toast("陌生人接待设置已保存", "success");
  } catch (failure) {
    if (phone) button.textContent = t("保存失败：{message}", { message: messageOf(failure) });
    else toast(messageOf(failure), "error");
    button.disabled = false;
  }
});

export const on = expose({ strangerChatSettings, mStrangerChatSettings, strangerChatSave });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
