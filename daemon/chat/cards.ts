// Messages of the owner's conversation that aren't plain words: cards about matters, a reminder of waiting friends, a
// scene. Other pages own what they point to.

import type { OwnerMsg } from "../../web/chat/records";
import { ago } from "../clock";

type Said = Partial<OwnerMsg>;

export const reminder: Said = {
  kind: "dm-remind",
  body: "有 2 位好友在等你回话。",
  dm_remind: {
    id: "remind-1",
    items: [
      {
        peer: "linwan0000000000000000",
        name: "林晚",
        line: "林晚问你周六几点到，等了 40 分钟",
        msgs: [{ at: ago({ minutes: 40 }), body: "周六三点可以吗？我去接你" }],
      },
      {
        peer: "chenyu0000000000000000",
        name: "陈屿",
        line: "陈屿发来一张路线图，想听你的意见",
        msgs: [
          { at: ago({ hours: 20 }), body: "[图片]" },
          { at: ago({ hours: 20 }), body: "走这条会不会太晒" },
        ],
      },
    ],
  },
};

export const sceneStart: Said = {
  dir: "in",
  kind: "scene",
  body: "每周日晚上，把下周要见的人和要带的东西列给我。",
  scene_id: "scene-week-ahead",
  scene_quote: "每周日晚上，把下周要见的人和要带的东西列给我。",
};

export const sceneRun: Said = {
  kind: "scene-run",
  body: "正在看下周的日历…",
  scene_run: "run-week-ahead-1",
};

export const matterOpened: Said = {
  kind: "matter-card",
  body: "这件事我单独记下来办：给妈妈换手机套餐。",
  card: { type: "opened", say: "这件事我单独记下来办：给妈妈换手机套餐。", matter_id: "m-phone-plan" },
};

export const matterQuestion: Said = {
  kind: "matter-card",
  body: "套餐有两种合适，你定一个。",
  card: {
    say: "套餐有两种合适：\n\n- **38 元**，流量 20 GB，她现在每月用 6 GB\n- **59 元**，多一张副卡，爸爸也能用\n\n你定一个？",
    question_id: "q-phone-plan",
    matter_id: "m-phone-plan",
    quick: ["38 元的", "59 元的", "先不换"],
    files: [
      { name: "套餐对比.csv", size: 1536, url: "/api/autonomy/chat/files/file-plan?name=套餐对比.csv" },
    ],
  },
};

export const matterDecision: Said = {
  kind: "matter-card",
  body: "这封信要发出去，你看一眼。",
  card: {
    say: "回给物业的信写好了，**发出去就收不回来**，你点个头我再发。",
    decision: true,
    question_id: "q-letter",
    matter_id: "",
  },
};

export const matterDone: Said = {
  kind: "matter-card",
  body: "我把周四的体检改到了周五上午。",
  card: {
    say: "我把周四的体检改到了周五上午，不合适的话我改回去。",
    role: "undo",
    question_id: "q-checkup",
    matter_id: "m-checkup",
  },
};
