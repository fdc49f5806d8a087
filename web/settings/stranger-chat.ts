// How the Vozud receives visitors of the owner's homepage: how much they may say, and by which rules it answers.

import { type Exposed, expose, theElement } from "../core/by-name";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { type Fields, saveTouched } from "../core/requests/saving";
import { fit, type Shaped } from "../core/shape";
import { toast } from "../core/toasts/toast";
import { closeOver, openOver } from "./over-page";

/** An empty `rule` means the built-in one. */
const STRANGER_CHAT = { max_turns: 0, rule: "", default_rule: "" };
export type StrangerChat = Shaped<typeof STRANGER_CHAT>;

/**
 * Sent in place of a turn limit that isn't a number, unless the stored limit is 0.
 */
const TURNS_OTHERWISE = 10;
const BUSY = html`data-busy="保存中…"`;
const SETTINGS = "/api/userhome/chat/settings";

const read = async (): Promise<StrangerChat> => fit(STRANGER_CHAT, await api(SETTINGS));

/**
 * Opens the page over the current one and fills its body from `read` through `formHTML`. `on` is
 * declared further down, which works because it is looked up only when this runs.
 */
function strangerChatSettings(): void {
  const body = openOver({
    title: html`👋 陌生人接待`,
    sub: "主页访客和分身聊天的上限与规则",
    tools: "👋 陌生人接待 · 改完保存",
    save: btn(isMobileMode() ? "保存" : "💾 保存", on.strangerChatSave(theElement), "main", undefined, BUSY),
  });
  show(body, read, formHTML, { givesLeave: true });
}

/**
 * The built-in rule appears only as the placeholder, so a rule field left empty reads back as ""
 * and not as that text. `FIELDS` finds both inputs by their ids.
 */
function formHTML({ max_turns, rule, default_rule }: StrangerChat): Markup {
  const phone = isMobileMode();
  const where = phone ? "公开主页" : "公开主页（/u）";
  return html`<p>访客在你的${where}可以和分身聊几句——分身只引用对外公开的 wiki，不透露隐私、不承诺、不执行任何动作。⚠️ 陌生人聊天会消耗你的模型额度。</p>
    <label class="field"><span>每个陌生会话的访客句数上限${phone && "（0 = 关闭陌生人聊天）"}</span><input class="inp" id="stranger-turns" type="number" min="0" max="100" value="${max_turns}"></label>
    ${!phone && html`<p>0 = 关闭陌生人聊天（主页不再显示聊天入口）</p>`}
    <label class="field"><span>${phone ? "接待规则（留空 = 用默认规则）" : "接待规则（留空 = 用默认规则，默认全文见输入框提示）"}</span><textarea class="inp" id="stranger-rule" rows="10" placeholder="${default_rule}" data-no-i18n>${rule}</textarea></label>`;
}

const FIELDS: Fields<Pick<StrangerChat, "max_turns" | "rule">> = {
  // An empty field gives NaN here, which `save` below replaces; "2.5" gives 2.
  max_turns: ({ text }) => Number.parseInt(text("stranger-turns"), 10),
  rule: ({ text }) => text("stranger-rule"),
};

async function strangerChatSave(button: HTMLButtonElement): Promise<void> {
  // Who gives no number takes the usual one, but opens nothing that is closed.
  let otherwise = TURNS_OTHERWISE;
  const saved = await saveTouched("陌生人接待没存上", FIELDS, {
    at: button,
    sets: SETTINGS,
    // Asks the daemon afresh, since the limit may have become 0 after the form was drawn. With the
    // field empty, a stored 0 sends 0 and a stored 5 sends 10.
    async read() {
      const now = await read();
      if (now.max_turns === 0) otherwise = 0;
      return now;
    },
    // Tests for NaN and not for a falsy value: a typed 0 is a real choice and must go out as 0.
    save: (send, { max_turns: typed, rule }) =>
      send(SETTINGS, "POST", { max_turns: Number.isNaN(typed) ? otherwise : typed, rule }),
  });
  // The page stays open when nothing was stored.
  if (!saved) return;
  closeOver(button);
  toast("陌生人接待设置已保存", "success");
}

export const on = expose({
  strangerChatSettings,
  mStrangerChatSettings: strangerChatSettings,
  strangerChatSave,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
