// Messages of the owner's conversation that aren't plain words: cards about matters, a reminder of waiting friends, a
// scene. Other pages own what they point to.

import type { OwnerMsg } from "../../web/chat/records";
import { friends, matters, questions, runs, scenes } from "../cast";
import { ago } from "../clock";

/**
 * Partial, so that each card names only the fields that set it apart.
 */
type Said = Partial<OwnerMsg>;

/**
 * The number in `body` has to match the length of `items`, and a wait told in a `line` has to
 * match its `ago`: 40 minutes in both for the first friend.
 */
export const reminder: Said = {
  kind: "dm-remind",
  body: "有 3 位好友在等你回话。",
  dm_remind: {
    id: "remind-1",
    items: [
      {
        peer: friends.lin.fingerprint,
        name: friends.lin.name,
        line: "林晚问你周六几点到，等了 40 分钟",
        msgs: [{ at: ago({ minutes: 40 }), body: "周六三点可以吗？我去接你" }],
      },
      {
        peer: friends.chen.fingerprint,
        name: friends.chen.name,
        line: "陈屿发来一张路线图，想听你的意见",
        msgs: [
          { at: ago({ hours: 20 }), body: "[图片]" },
          { at: ago({ hours: 20 }), body: "走这条会不会太晒" },
        ],
      },
      {
        peer: friends.he.fingerprint,
        name: friends.he.name,
        line: "想借你的梯子，周末用",
        msgs: [{ at: ago({ hours: 3 }), body: "你家梯子周末用吗？\n我想换个灯" }],
      },
    ],
  },
};

/**
 * Pairs with `sceneRun`: the run shown there has this scene's id as its `of`. Change one and the
 * other must follow.
 */
export const sceneStart: Said = {
  dir: "in",
  kind: "scene",
  body: scenes.weekAhead.title,
  scene_id: scenes.weekAhead.id,
  scene_quote: scenes.weekAhead.title,
};

export const sceneRun: Said = {
  kind: "scene-run",
  body: "正在看下周的日历…",
  scene_run: runs.weekAhead.id,
};

/**
 * Carries no `question_id`, as there is nothing to answer; it only points to the matter.
 */
export const matterOpened: Said = {
  kind: "matter-card",
  body: `这件事我单独记下来办：${matters.phonePlan.title}。`,
  card: {
    type: "opened",
    say: `这件事我单独记下来办：${matters.phonePlan.title}。`,
    matter_id: matters.phonePlan.id,
  },
};

/**
 * `body` says it in plain words, `say` in Markdown with the details. The question and the matter
 * must belong together, as `questions.phonePlan` names the same matter. In the file's address the
 * `file-` prefix makes `attachment` write a sample from `name`; another unknown id would be
 * refused with 404.
 */
export const matterQuestion: Said = {
  kind: "matter-card",
  body: "套餐有两种合适，你定一个。",
  card: {
    say: "套餐有两种合适：\n\n- **38 元**，流量 20 GB，她现在每月用 6 GB\n- **59 元**，多一张副卡，爸爸也能用\n\n你定一个？",
    question_id: questions.phonePlan.id,
    matter_id: matters.phonePlan.id,
    quick: ["38 元的", "59 元的", "先不换"],
    files: [
      { name: "套餐对比.csv", size: 1536, url: "/api/autonomy/chat/files/file-plan?name=套餐对比.csv" },
    ],
  },
};

/**
 * Asks for a yes through `decision` and offers no `quick` answers. The letter's question belongs
 * to no matter, so the card names none either.
 */
export const matterDecision: Said = {
  kind: "matter-card",
  body: "这封信要发出去，你看一眼。",
  card: {
    say: "回给物业的信写好了，你点个头我再发。**发出去就收不回来。**",
    decision: true,
    question_id: questions.letter.id,
    matter_id: "",
  },
};

/**
 * Tells of something already done, so its `role` offers the way back instead of a choice.
 */
export const matterDone: Said = {
  kind: "matter-card",
  body: "我把周四的体检改到了周五上午。",
  card: {
    say: "我把周四的体检改到了周五上午，不合适的话我改回去。",
    role: "undo",
    question_id: questions.checkup.id,
    matter_id: matters.checkup.id,
  },
};
