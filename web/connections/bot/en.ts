// English of the Vozud's contact in WeChat.

import type { Rule } from "../../core/dictionary-types";

export const en: Record<string, string> = {
  在微信里直接跟分身说话: "Talk to your Vozud in WeChat",
  "在微信里直接跟分身说话 · 没绑": "Talk to your Vozud in WeChat · not linked",
  要重新扫码: "Scan again",
  登录过期了: "the login has expired",
  已连上: "Connected",
  你的微信: "Your WeChat",
  的微信: "'s WeChat",

  账号: "Account",
  绑定: "Linked",
  最近一条: "Last message",
  "在微信里找到「澄枢」这个联系人，跟它说句话就通了":
    "Find the Quazel contact in WeChat and say something to it",
  解绑: "Unlink",
  解绑微信: "Unlink WeChat",
  "以后在微信里不能再跟分身说话。要用时重新扫码绑上。":
    "You can no longer talk to your Vozud in WeChat. To use it again, scan a new code.",

  微信登录二维码: "Code to scan with WeChat",
  已扫到: "Scanned",
  在手机上点确认: "Confirm on your phone",
  二维码过期了: "The code has expired",
  用微信扫一下: "Scan it with WeChat",
  换一张: "New code",
  等手机确认: "Waiting for your phone",
  手机上显示了一串数字就填这里: "If your phone shows a number, type it here",
  手机上显示的数字: "The number on your phone",
  "数字不对，再填一次": "That isn't the number. Try again",
  没绑上: "Couldn't link it",
};

export const rules: Rule[] = [
  [/^· (.+) 绑定$/, "· linked $1"],
  [/^没绑上：(.+)$/, "Couldn't link it: $1"],
  [/^数字没送到：(.+)$/, "The number didn't get through: $1"],
  [/^微信没解绑：(.+)$/, "Couldn't unlink WeChat: $1"],
];
