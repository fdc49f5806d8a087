// The conversation of a whole year, 5,000 messages long: finding a flat, packing, settling in. Put together from a
// few dozen sentences, the same every time, with everything in it that makes a message tall, wide or slow to draw.

import type { OwnerMsg } from "../../web/chat/records";
import { conversations } from "../cast";
import { ago } from "../clock";
import { samplePhoto } from "./attachments";
import { CODE, COMPARISON, ESSAY } from "./texts";

/**
 * Even, so that the last message, number 4999, is a reply: even numbers ask, odd ones answer.
 */
const LENGTH = 5000;
const DAY_MS = 24 * 3600 * 1000;

const ROOMS = ["客厅", "厨房", "主卧", "次卧", "阳台", "书房", "玄关", "储物间"];
const THINGS = ["书", "碗", "冬衣", "相册", "旧电脑", "花盆", "猫粮", "工具箱", "唱片"];
const PEOPLE = ["房东", "中介", "林晚", "妈妈", "搬家师傅", "楼下邻居"];
const DAYS = ["周一", "周三", "周五", "周六", "周日", "月底"];

/**
 * What a sentence can be filled with. `n` is the number of the exchange itself, from which the
 * sentences make box numbers and sizes.
 */
interface Words {
  room: string;
  thing: string;
  person: string;
  day: string;
  n: number;
}
type Exchange = readonly [asked: (words: Words) => string, answered: (words: Words) => string];

/**
 * Both halves of an exchange get the same words, so an answer can name the room or day that was
 * asked about.
 */
const EXCHANGES: readonly Exchange[] = [
  [
    ({ room, thing }) => `${room}的${thing}放哪个箱子了？`,
    ({ room, n }) => `在 ${(n % 46) + 1} 号箱，和${room}的窗帘一起，箱子上贴了蓝条。`,
  ],
  [
    ({ person, day }) => `${person}说${day}来，我要准备什么`,
    ({ person, day }) => `${day}上午十点，${person}会先打电话。把钥匙和合同放在门口就行。`,
  ],
  [
    ({ room }) => `${room}的尺寸是多少来着`,
    ({ room, n }) => `${room}是 **${3 + (n % 3)}.${n % 10} × 2.${n % 9} 米**，门宽 86 公分。`,
  ],
  [({ thing }) => `${thing}要不要扔`, ({ thing }) => `${thing}先留着吧，你上次扔了又买回来。`],
  [() => "嗯", () => "记下了。"],
  [
    ({ room, thing, person }) =>
      `${person}刚才打电话，说${room}那边要先清出来，${thing}别压在下面。你帮我记一下，顺便看看还有什么没收的。`,
    ({ room, thing, day }) =>
      `还有这些：\n\n1. ${room}的窗帘\n2. ${thing}\n3. 水电过户\n   - 电表读数 4172\n   - 水表在楼道里\n\n都排在${day}之前了。`,
  ],
  [
    ({ day }) => `${day}之前能弄完吗`,
    ({ room, thing, person, day }) =>
      `我想了一下，可以这样排：先把${room}清出来，${thing}装进带轮子的箱子，放在靠门的一边；${person}${day}来的时候就能直接推走。剩下的晚上再收，不急。要是下雨，就改到第二天，车我先不退。`,
  ],
  [
    ({ room, thing }) => `> 分身：${room}的${thing}\n\n这个在哪儿？`,
    ({ room, thing }) => `> 我：${room}的${thing}\n\n就在你说的那个地方，我拍了照。`,
  ],
  [() => "好的，谢谢", () => "不客气。"],
];

/**
 * Each takes the place of an ordinary answer in `reply`, so the question before it gets something
 * unrelated.
 */
const RARE: readonly string[] = [
  COMPARISON,
  CODE,
  ESSAY,
  "门禁的临时密码是一串很长的东西：" + "7f3a9c".repeat(20),
  "| 箱号 | 房间 | 里面 |\n|---|---|---|\n| 1 | 厨房 | 碗、锅 |\n| 2 | 书房 | 书（很重） |\n| 3 | 主卧 | 冬天的衣服 |",
];

/**
 * Width and height: landscape, portrait, square, very wide and very tall.
 */
const SHAPES = [
  [1200, 900],
  [900, 1600],
  [800, 800],
  [2400, 500],
  [500, 2000],
] as const;

/**
 * At 14 messages a day, 5000 of them reach back 357 days from the last one.
 */
const A_DAY = 14;

/** A few messages each evening. */
export function movingYear(): OwnerMsg[] {
  const end = Date.parse(ago({ days: 3 }));
  return Array.from({ length: LENGTH }, (_, i) => {
    const toGo = LENGTH - 1 - i;
    // Counted from the end, so the newest message falls exactly on `end`. With 13 to go it is 13 ×
    // 80 s, or 17 min 20 s, earlier; with 14 to go it is a full day earlier. An evening never
    // reaches into the one before, so the times only rise.
    const time = end - Math.floor(toGo / A_DAY) * DAY_MS - (toGo % A_DAY) * 80_000;
    return { ts: new Date(time).toISOString(), ...(i % 2 === 0 ? question(i) : reply(i)) };
  });
}

/** Steps through a list at a pace of its own, so that sentences meet other words each time. */
const pick = <T>(list: readonly T[], n: number, pace: number): T =>
  list[(n * pace + (n >> 4)) % list.length]!;

/** What was said in the exchange that message `i` belongs to. */
function spoken(i: number): string {
  // Messages 10 and 11 both belong to exchange 5.
  const n = i >> 1;
  // Each pace shares no factor with the length of its list, so stepping reaches every entry.
  // Exchange 5 gets 厨房 (25 % 8 = 1), 唱片 (35 % 9 = 8), 中介 and 周日.
  const words = {
    room: pick(ROOMS, n, 5),
    thing: pick(THINGS, n, 7),
    person: pick(PEOPLE, n, 5),
    day: pick(DAYS, n, 1),
    n,
  };
  // Exchange 5 uses pair 20 % 9 = 2, the size of a room: message 10 asks for the kitchen's,
  // message 11 answers "5.5 × 2.5".
  return pick(EXCHANGES, n, 4)[i % 2]!(words);
}

function question(i: number): Omit<OwnerMsg, "ts"> {
  if (i === 0) return { dir: "in", body: conversations.moving.opening };
  if (i % 34 !== 0) return { dir: "in", body: spoken(i) };
  // One to four pictures, each with the next shape. Message 34 has two, 900 × 1600 and 800 × 800;
  // message 136 is back to one.
  const images = Array.from({ length: 1 + ((i / 34) % 4) }, (_, n) => {
    const [w, h] = SHAPES[(i / 34 + n) % SHAPES.length]!;
    return samplePhoto(w, h, i + n);
  });
  return { dir: "in", body: spoken(i), images };
}

function reply(i: number): Omit<OwnerMsg, "ts"> {
  // Only odd numbers come here, so this is 41, 123, 205 and so on. The first number that both this
  // and the next line match is 8323, beyond `LENGTH`.
  if (i % 41 === 0) return { dir: "out", body: pick(RARE, i, 1) };
  if (i % 203 === 0) return { dir: "out", kind: "system", body: "分身换到了新的版本，记忆都在。" };
  // Worked out from `i` instead of by chance, so it is the same on each run: from 2000 to 21,999
  // ms, 2407 for message 11.
  return { dir: "out", body: spoken(i), fast: i % 3 !== 0, dur_ms: 2000 + ((i * 37) % 20_000) };
}
