// What the settings of a group say differently on the phone, where there is less room, and how their blocks look.

import { type IconName, icon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { html, type Markup, type Part } from "../../core/markup";

const DESKTOP = {
  signed: "成员名单由群主签名；移除成员会自动换钥，被移除者读不了新消息。同名成员靠名字后的指纹前缀区分。",
  wake: "成员分身何时被唤醒（天花板）",
  // stays Chinese: the whole sentence has its English
  silence: "静默等人插话",
  rules: "群规（自由文本，注入成员分身的 prompt）",
  rulesLike: "例：本群做供需对接冲刺。分身发言前先核对数据来源…",
  saves: "保存后 roster 重签发布，全群生效；两个 tab 里的改动一起保存",
  listed: "公开——群卡在邮局上架，可被搜到/凭链接解析",
  price: ["付费入群（USDC · 收款地址 Base 链 0x…）", "价格 USDC，如 1.00"],
  address: ["", "收款地址 0x…"],
  remark: ["", "付款说明（可选）"],
  newPin: "发一条群公告（全群可见，置顶在会话上方）",
  answers: "让我的分身参与自动应答",
  always: "看到就可接话（不越过群天花板）",
  speechless: "本群群规不允许分身发言（群主可在「群规矩」里改）",
  mute: "群免打扰——不推送手机、列表不亮未读红点（消息照常保留）",
  newKey: "移除后全群自动换钥，TA 将读不到新消息（历史存档 TA 自己保留）。",
  invited: "已拉进群，邀请与密钥已送达对方邮箱",
  approved: "已批准，邀请与密钥已发出",
  copied: "群链接已复制——发给想拉的人",
};

const PHONE: typeof DESKTOP = {
  signed: "成员名单由群主签名；移除成员自动换钥。同名成员靠名字后的指纹前缀区分。",
  wake: "成员分身何时被唤醒",
  // stays Chinese: the whole sentence has its English
  silence: "静默",
  rules: "群规（注入成员分身的 prompt）",
  rulesLike: "例：本群做供需对接冲刺…",
  saves: "保存后全群生效；「群规矩」与「进群与链接」两个 tab 的改动一起保存",
  listed: "公开——群卡上架可被搜到/凭链接解析",
  price: ["价格（USDC）", ""],
  address: ["收款地址（0x…）", ""],
  remark: ["付款说明（可选）", ""],
  newPin: "发一条群公告（置顶在会话上方）",
  answers: "参与自动应答",
  always: "看到就可接话",
  speechless: "本群群规不允许分身发言",
  mute: "群免打扰——不推送、不亮未读红点（消息照常保留）",
  newKey: "移除后全群自动换钥。",
  invited: "已拉进群",
  approved: "已批准，邀请已发出",
  copied: "群链接已复制",
};

export const words = (): typeof DESKTOP => (isPhonePage() ? PHONE : DESKTOP);

export const block = (sign: IconName, title: Part, body: Part, soft?: Part): Markup =>
  html`<section class="card"><h2 class="card-h">${icon(sign)}<span>${title}</span>${!!soft && html`<small>${soft}</small>`}</h2>${body}</section>`;
