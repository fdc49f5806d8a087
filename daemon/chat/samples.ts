// What the owner and their Vozud have talked about so far.

import type { OwnerMsg } from "../../web/chat/records";
import { conversations, missions, organizations } from "../cast";
import { now } from "../clock";
import { samplePhoto } from "./attachments";
import * as cards from "./cards";
import { demonstrationOf } from "./demonstrations";
import { type Conversation, history } from "./history";
import { movingYear } from "./moving-year";
import { pastTurns, usageOf } from "./past-turns";
import { CODE, COMPARISON, ESSAY, TODAY, TODAY_STEPS } from "./texts";
import { vozud } from "./vozud";

/** A message without its time; `lines` are what its turn worked through. */
type Said = Omit<OwnerMsg, "ts"> & { lines?: readonly string[] };

/**
 * `in` is what the owner says and `out` what comes from the Vozud's side. `more` is spread last,
 * so it can add fields or replace these.
 */
const me = (body: string, more: Partial<Said> = {}): Said => ({ dir: "in", body, ...more });
const it = (body: string, more: Partial<Said> = {}): Said => ({ dir: "out", body, ...more });

/** An answer that took work, which can be looked at. */
const worked = (seconds: number, lines: readonly string[], body: string, more: Partial<Said> = {}): Said =>
  it(body, { lines, dur_ms: seconds * 1000, ...more });

/** A conversation that ended some minutes ago, its messages a minute and a half apart. */
function conversation(id: string, minutes: number, said: readonly Said[], more: Partial<Conversation> = {}) {
  // The moment of the last message, counted back from when this module is loaded.
  const end = now() - minutes * 60_000;
  const messages = said.map(({ lines, ...message }, i): OwnerMsg => {
    // The last message falls on `end` and each earlier one 90 seconds before its successor. With
    // three messages the first is (3 - 1 - 0) * 90 = 180 seconds before the end.
    const time = end - (said.length - 1 - i) * 90_000;
    const dated = { ts: new Date(time).toISOString(), ...message };
    // The prompt on record is the body of the message just before, whoever said it. A message with
    // `lines` can therefore never open a conversation: there would be no said[i - 1] to read.
    return lines ? { ...dated, ...turnOf(time, lines, message, said[i - 1]!.body) } : dated;
  });
  // `more` comes last so that a conversation can bring its own unread count, as the readers' one
  // does below.
  return { id, messages, unread: 0, ...more };
}

/** Puts the turn behind a message on record, and says what the message tells of it. */
function turnOf(end: number, lines: readonly string[], { body, dur_ms = 0 }: Said, prompt: string) {
  // Numbered by the length of the shared list, so it has to be taken before the push. Live turns
  // count from chat-1000, which keeps the two apart as long as the list is shorter than that here.
  const id = `chat-${pastTurns.length + 1}`;
  const { runner, model } = vozud;
  const usage = usageOf(model, lines.length, body.length);
  // The message's time is when its turn ended, so the start lies the duration earlier: an answer
  // of worked(18, …) began 18 seconds before its `ts`.
  const started_at = new Date(end - dur_ms).toISOString();
  const kept = { runner, model, usage };
  pastTurns.push({
    id,
    kind: "chat",
    outcome: "done",
    prompt,
    lines,
    started_at,
    duration_ms: dur_ms,
    ...kept,
  });
  // These fields are spread into the message. `session_id` is what ties it to the entry just
  // pushed, and runner, model and usage are the same in both.
  return { session_id: id, ...kept };
}

/**
 * In minutes, as conversation() expects, not in milliseconds: 26 * HOUR is 1560.
 */
const HOUR = 60;
const DAY = 24 * HOUR;

/**
 * Six messages, the last three minutes old and the first 5 * 90 seconds older, so about ten and a
 * half minutes. The file names in the steps are written by hand and have to fit the pictures that
 * samplePhoto makes.
 */
const today = conversation(conversations.today.id, 3, [
  me(conversations.today.opening),
  worked(18, TODAY_STEPS, TODAY),
  me("再从这两张照片里挑一张，给行程草案做封面。", {
    images: [samplePhoto(1200, 900, 0), samplePhoto(1200, 900, 1)],
    files: [{ id: "file-draft", name: "行程草案.pdf", size: 1_258_291 }],
  }),
  worked(
    9,
    ["🔧 看图 › IMG_4100.jpg", "🔧 看图 › IMG_4101.jpg", "🧠 第二张左上角是空的，标题放得下。"],
    "用第二张：光线暖，标题放左上角正好。",
  ),
  me("> 分身：材料还差第 4 页的数据\n\n你能补上吗？"),
  worked(
    26,
    [
      "🔧 读文件 › 销售周报.xlsx",
      "↩ 返回：3 张表，第 2 张是按周的",
      "🔧 Wiki › 查「口径」",
      "↩ 返回：退货不算在内，去年三月定的",
      "🧠 核对第 4 页的三个数。第二个对不上，差的正好是退货。",
      "💬 Agent：数据在上周的销售表里，口径核过了。",
    ],
    "补好了。数据在上周的销售表里，我核对了一遍口径：**退货不算在内**，所以第二个数从 412 改成了 389。",
    { quick: ["发给林晚看看", "先放着"] },
  ),
]);

/**
 * Ends with a sentence of the owner's that has no answer. It still doesn't count as busy, because
 * isBusy looks at the running turns and not at the messages.
 */
const weekly = conversation(conversations.weekly.id, 26 * HOUR, [
  me(conversations.weekly.opening),
  it(ESSAY, { fast: true }),
  me("太长了😂 三句话说完"),
  it("先写结论。一件事一行。写完再删一遍。", { fast: true }),
  me("好，就这样"),
]);

/**
 * The first answer has the shape that a finished handoff leaves behind in Turn: the sentence said
 * on the spot, a blank line, then the result, with both `handoff` and `handoff_done` set.
 */
const shanghai = conversation(conversations.shanghai.id, 12 * DAY, [
  me(conversations.shanghai.opening),
  worked(
    94,
    [
      "🧠 爸妈同行，一天最多两个地方，中午要歇。",
      "🔧 地图 › 人民广场附近的酒店，有电梯",
      "↩ 返回：9 家",
      "🔧 车票 › 周日中午前后",
      "↩ 返回：11:02 还有座",
    ],
    "好，我去排，排好叫你。\n\n每天两个地方，中午都回酒店歇一会儿：\n\n1. **周五** 外滩、城隍庙\n2. **周六** 植物园，晚上看杂技\n3. **周日** 早茶，十一点的车\n\n酒店订在人民广场，电梯直达，离地铁 200 米。",
    { fast: true, handoff: true, handoff_done: true },
  ),
  me("妈妈膝盖不好，植物园要走很久吗"),
  it("园里有电瓶车，十块一位，我标在行程里了。", { fast: true }),
]);

/** The answer of a turn for which there was no account. */
function unpaid(id: string): Said {
  // Takes the words and fields from the demonstration itself, so the sample and a live turn say
  // the same. Without `lines` no past turn is recorded for it.
  const { text, more } = demonstrationOf(id);
  return it(text, more);
}

/** One of every kind of message and of everything that a message can hold. */
const everything = conversation(conversations.everything.id, 5 * DAY, [
  { dir: "out", kind: "ob-guide", body: "你好，我是你的分身。先随便聊两句，让我认识你。" },
  me(conversations.everything.opening),
  it(
    "好，一样一样来。先是**粗体**、*斜体*、`代码`，还有[链接](https://example.com/a?b=1&c=2)和 https://example.com/path。",
  ),
  it(COMPARISON),
  it(CODE),
  it("> 我：三句话说完\n\n引用你的话时是这样。"),
  it("1. 先买菜\n2. 再接人\n   - 带上雨伞\n   - 车停地下二层\n3. 六点半开饭\n\n- 没有顺序的\n- 用点"),
  it(
    "很长的词也放得下：Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft，还有 https://example.com/" +
      "very-long-path-".repeat(12),
  ),
  me("截图里是这段：data:image/png;base64," + "iVBORw0KGgoAAAANSUhEUgAA".repeat(20)),
  me("", { images: [samplePhoto(1600, 900, 2)] }),
  me("竖的、方的、很长的、很小的", {
    images: [
      samplePhoto(900, 1600, 3),
      samplePhoto(800, 800, 4),
      samplePhoto(400, 2600, 5),
      samplePhoto(2600, 320, 6),
      samplePhoto(48, 48, 7),
    ],
  }),
  me("", { files: [{ id: "file-list", name: "搬家清单.md", size: 4_310 }] }),
  it("整理成了一份表和一张图。", {
    images: [samplePhoto(1000, 620, 8, "走势.png")],
    files: [
      { id: "file-sum", name: "汇总.csv", size: 18_432 },
      {
        id: "file-long",
        name: "二〇二五年度家庭支出明细与各月对比（含水电燃气物业停车）最终版.pdf",
        size: 3_407_872,
      },
    ],
  }),
  worked(
    132,
    ["🧠 换个角度再看一遍。", "🔧 终端 › make", "↩ 返回：✗ error: missing separator", "✓ 完成"],
    "有处理过程的回答，点下面可以打开。",
  ),
  it("我先开口的时候，上面会写着「主动」。", { proactive: true }),
  {
    dir: "out",
    kind: "system",
    body: "分身换到了新的版本，记忆都在 /home/acheng/.quazel/memory_before_the_update_of_20261225.tar。",
  },
  {
    dir: "out",
    kind: "system",
    body: `${missions.route.to.name}接下了委托`,
    mission_id: missions.route.id,
    title: missions.route.title,
  },
  { dir: "out", kind: "system", body: "分身的运行环境缺失", error_kind: "runtime_missing" },
  it("", cards.matterOpened),
  it("", cards.matterQuestion),
  it("", cards.matterDecision),
  it("", cards.matterDone),
  it("", cards.reminder),
  me("", cards.sceneStart),
  it("", cards.sceneRun),
  unpaid("brivora_quota_exhausted"),
  unpaid("own_key_quota_exhausted"),
  unpaid("brivora_unreachable"),
  it("将来才有的一种消息，今天的页面当普通的话显示。", { kind: "something-new" }),
  it("我的大脑还没连上，等一会儿再试。"),
  it("看完了。喜欢哪一种？", { quick: ["表格", "清单", "都行，短一点"] }),
]);

/**
 * The position of a pair settles both its id and its age, so a new pair belongs at the end; one
 * put in between would renumber those after it.
 */
const SMALL_TALK: readonly [asked: string, answered: string][] = [
  ["明天要带伞吗", "带上，下午四点以后有雨。"],
  ["给猫起个名字", "「豆包」怎么样？它蜷起来真的像。"],
  ["租房合同第七条是什么意思", "提前退租要赔一个月房租。可以谈：找到下家就不赔。"],
  ["推荐一本睡前看的书", "《夜航船》，一条一条的，看到哪儿都能停。"],
  ["把发票按月份理一下", "理好了，十一月少一张打车的。"],
  ["怎么拒绝同事的饭局", "「这周排满了，下周我请你喝咖啡。」"],
  ["爸爸生日送什么", "他上个月说鱼竿旧了。"],
  ["西红柿炒蛋先放哪个", "先蛋，盛出来，再西红柿，最后合在一起。"],
  ["帮我想一个读书会的题目", "《没读完的那几本》，每人带一本没读完的。"],
  ["签证材料还缺什么", "缺在职证明，人事说周三能开好。"],
  ["这段路骑车要多久", "二十五分钟，有一段上坡。"],
  ["体检报告里偏高的那项要紧吗", "偏高一点点，三个月后复查。我记在日历里了。"],
  ["阳台种什么不容易死", "薄荷。浇多浇少它都不计较。"],
  ["把上个月的花销画成图", "画好了，外卖那一条有点高。"],
  ["给我讲个冷笑话", "冰箱。"],
  ["健身卡还有几次", "还有十一次，一月底到期。"],
  ["旧电脑卖多少合适", "同款成交在一千二上下。"],
  ["周末去哪儿走走", "西边的古道，来回三小时，山上没有店。"],
];

/**
 * The gaps widen with the square of the position: the first talk is 14 days old, the second 15.1,
 * and the eighteenth 14 + 17 * 17 * 1.1 = 331.9. That spreads the list over most of a year.
 */
const smallTalks = SMALL_TALK.map(([asked, answered], i) =>
  conversation(`talk-${i + 1}`, (14 + i * i * 1.1) * DAY, [me(asked), it(answered, { fast: true })]),
);

// The turns were pushed in the order in which the conversations are declared, where today comes
// before one of 12 days ago. ISO times in UTC sort as plain text, and sorting in place keeps the
// shared array the same object.
pastTurns.sort((a, b) => a.started_at.localeCompare(b.started_at));

history.own.push(
  today,
  weekly,
  shanghai,
  everything,
  { id: "moving", messages: movingYear(), unread: 0 },
  ...smallTalks,
);
// Has to name a conversation that exists. Panels that follow "" get the events of this one.
history.current = today.id;

// Kept apart from history.own, which is why segments() in search.ts doesn't collect their
// messages. The `organization` field also makes a turn skip writing word by word. The second one
// has no messages at all, so code that reads a last message must allow for none.
history.organizations.push(
  conversation(
    organizations.readers.id,
    4 * DAY,
    [me("这个月谁来领读？"), it("陈屿领读《没读完的那几本》，**周四晚八点**，线上。你上次说想讲第三章。")],
    { organization: organizations.readers, unread: 1 },
  ),
  conversation(organizations.garden.id, 0, [], { organization: organizations.garden }),
);
