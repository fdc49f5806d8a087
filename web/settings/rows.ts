// Every row of the owner's page, group by group, in both layouts. A row leads to a page, opens something here, or holds a
// switch that acts in place; what is behind a row may belong to any other folder.

import { on as people } from "../chat/people/contact-actions";
import { wxRowSubSpan } from "../connections/bot/row";
import { byName, callUp } from "../core/by-name";
import { host } from "../core/device/host";
import type { IconName } from "../core/drawing/icons";
import { defaultPwdSubHTML } from "../core/frame/password-mark";
import { html, Markup, type Part } from "../core/markup";
import type { Act } from "../core/page-parts/buttons";
import { mChip } from "../core/page-parts/phone-frame";
import { listRow, rowList } from "../core/page-parts/pieces";
import { agencyRowHTML } from "../matters/agency/row";
import { organizationVisible } from "../organizations/early";
import { organizationPreferencesHTML } from "../organizations/preference-row";
import { on as bio, bioSubHTML } from "./biometrics-screen";
import { on as closing, qzCloseSubHTML } from "./close-action";
import { on as device } from "./device";
import { slot } from "./fills";
import { floatPrefRow } from "./floating-window";
import { meSetGroup } from "./groups";
import { on as password } from "./password";
import { mA11yRowHTML, mLocRowHTML } from "./phone-device";
import { on as push, pushSub } from "./push";
import { on as skillCard } from "./skill-card-editor";
import { on as strangers } from "./stranger-chat";
import { updRowMobileHTML, updRowPCHTML } from "./updates";

/**
 * Lists the settings rows as data and turns them into markup for the desktop or the phone. The two
 * exported functions call rowsOf, which looks up a group, asks it for its rows under the given
 * layout and network flag, and draws the plain entries through settingsRow. The groups are
 * functions, so what a row says and whether the app is there are found out at each drawing. A
 * SetRow holds what both layouts need; finished markup and `false` travel in the same lists.
 */
interface SetRow {
  readonly title: Part;
  readonly icon: IconName;
  /** What the row says about itself. */
  readonly sub?: Part;
  /**
   * Either an address such as "#/wiki" or the markup of a call to a named action.
   */
  readonly act: Act;
}

/** One row; on the phone what it says stands below its name. */
function settingsRow({ title, icon, sub, act }: SetRow, phone: boolean, tone = ""): Markup {
  const row = { name: title, act, opens: true };
  // The phone puts the icon on a toned chip and `sub` below the name; the desktop takes the bare
  // icon, shows `sub` as the row's value and leaves the tone unused.
  return listRow(phone ? { ...row, face: mChip(icon, tone), soft: sub } : { ...row, icon, value: sub });
}

/**
 * `false` stands for a row that doesn't apply, and Markup for one that draws itself. The vozud
 * group is the one that looks at `network`.
 */
type Rows = (phone: boolean, network: boolean) => readonly (SetRow | Markup | false)[];

const goTo = (title: string, icon: IconName, act: string, sub?: Part): SetRow => ({ title, icon, act, sub });

/**
 * The keys are the ids that callers pass in, and the order in each list is the order on the page.
 */
const GROUPS: Readonly<Record<string, Rows>> = {
  // Without `network` the rows for the owner's card, the protocol and strangers drop out. On the
  // desktop the skill card's row starts with a dash, which the skill card editor replaces through
  // the id "me-profile-sub" once the card is loaded.
  vozud: (phone, network) => [
    goTo("蒸馏度", "brain", "#/wiki", slot("distill", phone)),
    goTo("分身眼里的你", "eye", "#/portrait"),
    agencyRowHTML(phone ? "m" : "pc"),
    goTo("在办任务", "task", "#/tasks", slot("tasks", phone)),
    goTo("定时任务", "clock", "#/cron", slot("cron", phone)),
    goTo("zu钱包", "gem", "#/dozuvada", slot("wallet", phone)),
    phone
      ? goTo("能力名片", "card", "#/me/card")
      : {
          title: "能力名片",
          icon: "card",
          sub: html`<span id="me-profile-sub">—</span>`,
          act: skillCard.profileOpenEditor(),
        },
    network && {
      title: "我的名片",
      icon: "scroll",
      act: phone ? callUp("mMyQRSheet") : callUp("a2aShowMyCard"),
    },
    network && {
      title: "外交准则",
      icon: "scroll",
      act: phone ? callUp("mEditProtocol") : people.a2aEditProtocol(),
    },
    network && {
      title: "陌生人接待",
      icon: "chat",
      act: phone ? strangers.mStrangerChatSettings() : strangers.strangerChatSettings(),
    },
    goTo("关注的动态", "user", "#/following"),
  ],
  model: (phone) => [
    goTo("运行模式与模型", "gear", "#/brain", !phone && slot("brain", phone, "")),
    goTo("成本中心", "coin", phone ? "#/me/settings/usage" : "#/usage"),
  ],
  // The location and screen rows check for themselves what the app offers and give `false`
  // otherwise, so no test of the host is needed here.
  connect: (phone) => {
    const side = phone ? "m" : "pc";
    const wechat: SetRow = {
      title: "微信",
      icon: "wechat",
      sub: wxRowSubSpan(side),
      act: callUp("wxOpen", side),
    };
    return [
      wechat,
      goTo("连接 · 数据源", "inboxs", phone ? "#/mcollectors" : "#/collectors"),
      goTo("技能", "zap", phone ? "#/mskills" : "#/skills"),
      phone && mLocRowHTML(),
      phone && mA11yRowHTML(),
    ];
  },
  // The organization row is built by listRow directly, so it keeps its own teal chip instead of
  // the group's tone.
  tools: (phone) => [
    goTo("文件中心", "doc", "#/data"),
    phone ? goTo("Agent 会话", "chat", "#/agents") : goTo("Agent 会话", "bot", "#/agent"),
    phone && goTo("发现", "discover", "#/discover"),
    phone &&
      organizationVisible() &&
      listRow({ name: "组织", face: mChip("organization", "teal"), act: "#/organizations" }),
  ],
  // "m-push-sub" is the id under which push.ts rewrites the text when the subscription changes.
  // The floating window's row needs the app on a phone, but not on the desktop.
  ui: (phone) => [
    phone && {
      title: "开启推送通知",
      icon: "bell",
      sub: html`<span id="m-push-sub">${pushSub()}</span>`,
      act: push.mEnablePush(),
    },
    (!phone || !!host.QuazelLocal) && floatPrefRow(phone),
    {
      // stays Chinese: whoever came into English by mistake finds the way back
      title: html`<span lang="zh" data-no-i18n>语言 / Language</span>`,
      icon: "globe",
      // stays Chinese: a language goes by its own name
      sub: html`<span id="${phone ? "m-lang-sub" : "me-lang-sub"}" data-no-i18n>${byName.qzLangLabel?.() ?? "中文"}</span>`,
      act: device.meLangSwitch(),
    },
    organizationPreferencesHTML(phone),
  ],
  account: (phone) => [
    goTo("设备与节点", "monitor", "#/devices"),
    {
      title: "修改面板密码",
      icon: "shield",
      sub: defaultPwdSubHTML(),
      act: phone ? password.mChangePwd() : password.openChangePwd(),
    },
    {
      title: "指纹 / 面容登录",
      icon: "fingerprint",
      sub: bioSubHTML(),
      act: phone ? bio.mBioOpen() : bio.bioOpen(),
    },
  ],
  // A phone's browser gets none of the three conditional rows. Inside the app the service status
  // and the first-run guide join in; on the desktop the guide is there, and the closing row where
  // the host has `qzDesktop`.
  about: (phone) => [
    phone ? updRowMobileHTML() : updRowPCHTML(),
    goTo("更新日志 / 版本发布", "megaphone", "#/changelog"),
    phone && !!host.QuazelLocal && { title: "服务状态", icon: "server", act: device.mOpenStatus() },
    (!phone || !!host.QuazelLocal) && {
      title: "重新走一遍首次引导",
      icon: "target",
      act: phone ? device.mFirstRunAgain() : device.meFirstRunAgain(),
    },
    !phone &&
      !!host.qzDesktop && {
        title: "关闭窗口时",
        icon: "window-close",
        sub: qzCloseSubHTML(),
        act: closing.qzCloseActionPick(),
      },
  ],
};

function rowsOf(id: string, network: boolean, phone: boolean): Markup {
  // Rust warns: among the rows only what a row says about itself may bring it.
  const tone = id === "account" ? "" : meSetGroup(id)?.tone;
  // An unknown id gives an empty list rather than an error.
  const rows = GROUPS[id]?.(phone, network) ?? [];
  // On the desktop the connect group returns three entries and two `false`: the three go through
  // settingsRow, the others pass unchanged, as finished markup does. The `instanceof` test is why
  // Markup is imported as a value here.
  return rowList(rows.map((row) => (row && !(row instanceof Markup) ? settingsRow(row, phone, tone) : row)));
}

/**
 * rowsOf takes `network` before `phone`, while the groups take `phone` first. Both are booleans,
 * so the compiler wouldn't notice a swap.
 */
export const _meSetRowsHTML = (id: string, network: boolean): Markup => rowsOf(id, network, false);
export const mMeSetRowsHTML = (id: string, network: boolean): Markup => rowsOf(id, network, true);
