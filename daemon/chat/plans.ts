// What the Vozud does about a sentence: what it works through, what it says, and what comes of it later. It listens
// for a few words only; anything else gets a friendly answer of its own.

import type { OwnerMsg } from "../../web/chat/records";
import { demonstration, type Plan } from "./demonstrations";
import { cut, withoutQuote } from "./history";
import { CODE, COMPARISON, ESSAY, TODAY, TODAY_STEPS } from "./texts";

/**
 * The first source that yields a plan wins: a demonstration, then the first matching row of HEARD,
 * then the reply about attachments, then a stock answer. A picture sent with 「翻译」 therefore gets
 * the translation plan, not the attachment one.
 */
export function planFor(asked: OwnerMsg): Plan {
  const text = withoutQuote(asked.body);
  return (
    demonstration(text) ??
    HEARD.find(([words]) => words.test(text))?.[1](text) ??
    (asked.images || asked.files ? forAttachments(asked) : otherwise(text))
  );
}

/**
 * Order decides, since find stops at the first match. 「帮我找餐厅」 also contains 找, so the restaurant
 * row has to stand before errand. Constants declared further down are read inside arrow functions,
 * once a row is used; translation, errand and greeting are hoisted functions and can stand here
 * bare.
 */
const HEARD: readonly [words: RegExp, plan: (text: string) => Plan][] = [
  [/今天|安排|日程/, () => ({ steps: TODAY_STEPS, text: TODAY })],
  [/^继续$/, () => ({ text: "好，接着来。" })],
  [/翻译|英文|英语/, translation],
  [/表格|对比|比较|哪个好/, () => ({ steps: COMPARISON_STEPS, text: COMPARISON })],
  [/代码|脚本|程序/, () => ({ steps: CODE_STEPS, text: CODE })],
  [/长文|详细|写一篇/, () => ({ text: ESSAY })],
  [/餐厅|饭店|订位/, () => ({ first: "好，我去找，找到叫你。", steps: TABLE_STEPS, text: TABLE_FOUND })],
  [/查|找|整理|订|预约|调研/, errand],
  [/谢谢|辛苦/, () => ({ text: "不客气，有事随时叫我。" })],
  [/你好|早上好|晚上好|在吗/, greeting],
];

const COMPARISON_STEPS = [
  "🧠 先定比什么：价格、续航、重量，再看他上次买电脑时在意的是哪一样。",
  "🔧 Wiki › 读 external/possessions/电脑.md",
  "↩ 返回：2021 年那台嫌重，「每天背着走」",
  "💬 Agent：重量排第一，我按这个顺序列。",
  "✓ 完成，用时 3.1 秒",
];

const CODE_STEPS = [
  "🔧 终端 › python3 rename.py --dry-run",
  "↩ 返回：✗ ModuleNotFoundError: No module named 'exif'",
  "🧠 没装这个库。文件名里就有日期，用不着它。",
  "🔧 终端 › python3 rename.py --dry-run",
  "↩ 返回：42 files would be renamed",
];

const TABLE_FOUND = `找到 **3 家**，都能带狗：

1. **松间**，走路 8 分钟，周六下午还有位子
2. **小满茶饭**，有院子，不能订位
3. **河边那家**，要开车，停车好停

第一家我先替你留到今晚八点，没有付钱。要就说一声，我去确认。`;

/**
 * The opening line has no mark that stepOf knows, so it becomes a note and keeps its ●. The ✗
 * right after 返回： turns that step into an error.
 */
const TABLE_STEPS = [
  "● 会话开始",
  "🧠 他说过不爱吃辣，狗要能一起进店。先在收藏里找，再看附近。",
  "🔧 Wiki › 查「餐厅」",
  "↩ 返回：6 条，2 条写着「可带狗」",
  "🔧 地图 › 附近 2 公里，可带宠物",
  "↩ 返回：11 家",
  "🔧 电话 › 打给第一家",
  "↩ 返回：✗ 没人接",
  "💬 Agent：换第二家问。",
  "🔧 电话 › 打给第二家",
  "↩ 返回：周六 15:00 有位，留到今晚 20:00",
  "✓ 完成，用时 41 秒",
];

/**
 * Because there is a `first`, the turn answers with it at once, works through the steps, and then
 * appends `text` to that same message.
 */
function errand(text: string): Plan {
  return {
    first: "好，我去办，可能要一会儿。你先忙别的。",
    steps: [
      `🧠 他要的是「${cut(text, 30)}」。先看自己有没有，再出去找。`,
      "🔧 Wiki › 查相关的页",
      "↩ 返回：4 页，1 页是上个月写的",
      "🔧 邮件 › 最近三十天",
      "↩ 返回：2 封有关",
      "💬 Agent：够用了，不用再问他。",
      "✓ 完成，用时 12 秒",
    ],
    text: "办好了。Wiki 里原来就有一半，另一半从两封邮件里补齐，放在一页上了。有一处日期对不上，我标了黄，你看一眼。",
  };
}

function translation(text: string): Plan {
  // Peels the request off the front and leaves what is to be translated: 「帮我翻译成英文：明天见」 becomes
  // 「明天见」. If nothing was peeled off, or nothing is left, the answer speaks of 这一段 instead of
  // quoting.
  const asked = text.replace(/^(请|帮我)?(把)?(这句话?)?(翻译|翻)(成英文|成英语|一下)?[:：，,]?\s*/, "");
  const about = asked && asked !== text ? `「${cut(asked, 40)}」` : "这一段";
  return {
    text: `${about}可以这样说：\n\n> The proposal is almost ready. I only need to check the figures on page 4 with Lin Wan before we send it out.\n\n语气客气，不生硬。要更正式一点吗？`,
    more: { quick: ["更正式一点", "再短一些", "就用这版"] },
  };
}

function greeting(): Plan {
  return {
    text: "我在。今天想先做哪件？",
    more: { quick: ["帮我看看今天的安排", "看看你都会什么：演示", "随便聊聊"] },
  };
}

function forAttachments({ images = [], files = [] }: OwnerMsg): Plan {
  const seen = images.length > 0 ? ` ${images.length} 张图片` : "";
  const got = files.map(({ name }) => `《${name}》`).join("、");
  // An empty part is dropped before joining, so 和 appears just when there are both pictures and
  // files: two pictures and a.pdf give 「收到 2 张图片和《a.pdf》」.
  return {
    steps: [
      ...images.map(({ name }) => `🔧 看图 › ${name}`),
      ...files.map(({ name }) => `🔧 读文件 › ${name}`),
      "💬 Agent：都打开了，没有坏的。",
    ],
    text: `收到${[seen, got].filter(Boolean).join("和")}，都存好了。${images.length > 1 ? "第一张光线最好，做封面合适。" : "要我怎么用？"}`,
  };
}

/**
 * The remainder of the text's length picks the answer: 7 characters give 7 % 3 = 1, the second
 * one. The list must not become empty.
 */
const OTHERWISE = [
  "记下了。你想让我现在就办，还是先放着？",
  "我懂你的意思。先从最小的一步开始，怎么样？",
  "嗯，这件事我放在心上了，有进展就告诉你。",
];

/** Another answer for another length, so that a conversation doesn't sound like an echo. */
const otherwise = (text: string): Plan => ({ text: OTHERWISE[text.length % OTHERWISE.length]! });
