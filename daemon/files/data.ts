// The owner's data directory: a small real file of every kind, some that are broken, one of a kind that nobody knows, and
// one that is gone. Files are written when somebody opens them.

import type { Stored } from "../answers";
import { many } from "../cast";
import { onBlank } from "../controls";
import { documents } from "../wiki/documents";
import { longLog } from "./long-log";
import { docx, pptx, xlsx } from "./office";
import { type Line, pdf } from "./pdf";
import { mp3, png, wav } from "./pictures-and-sound";
import hill from "./samples/hill.jpg";
import box from "./samples/moving-box.mp4";
import sunset from "./samples/sunset.webm";

/**
 * Text is measured in UTF-8 bytes by `sizeOf` in folders.ts, while anything else brings its own
 * `length`. That is how the 200 MB log can be listed without a line of it being made.
 */
type Content = string | Stored;

/**
 * The quote's PDF and the workbook both draw on these rows. Numbers stay numbers so that `xlsx`
 * writes numeric cells. Subtotals are typed in, not computed (3 × 40 = 120), and together they
 * make the 1,280 that `quotePage` spells out, so a changed price has to be carried through by
 * hand.
 */
const QUOTE = [
  ["项目", "说明", "数量", "单价", "小计"],
  ["运输与搬抬", "12 公里以内，含装卸", 1, 680, 680],
  ["楼层费", "四楼，无电梯", 3, 40, 120],
  ["空调拆装", "挂机，含加氟检查", 2, 150, 300],
  ["书籍打包", "两面书架，约 30 箱", 30, 4, 120],
  ["货物险", "保额 50,000 元", 1, 60, 60],
] as const;

/**
 * There are x positions for five columns, so a sixth cell would have none. Rows are 34 points
 * apart: the header sits at 190 and the fifth item at 190 + 34 × 5 = 360, above the total at 410.
 * A seventh item would land at 428, below the total.
 */
const quotePage: Line[] = [
  [72, 110, "搬家报价单", 24],
  [72, 134, "编号 2212-047　·　有效至 12 月 28 日"],
  ...QUOTE.flatMap((row, i): Line[] =>
    row.map((cell, column) => [[72, 170, 350, 420, 480][column]!, 190 + 34 * i, String(cell), 12]),
  ),
  [400, 410, "合计（元）　1,280", 16],
  [72, 460, "一、当天加项须先经客户书面同意。二、贵重物品请自行随身携带。"],
];

/**
 * Both links are relative to this text's own folder and lead to keys of `FILES`: the PDF next to
 * it, and the picture one folder up, where `%20` stands for the blank in the name. Renaming either
 * key breaks the link.
 */
const TRIP = `# 上海三日行程

带妈妈一起，走路不多，每天留一个下午休息。酒店离地铁 300 米，[预订单在这里](稳达搬家-报价单.pdf)。

![外滩的傍晚](../图/外滩%20傍晚.jpg)

## 每天去哪里

| 日子 | 上午 | 下午 | 步行 | 花费 |
| --- | --- | --- | --- | --- |
| 周五 | 11:20 到站，先放行李 | 老城厢，喝茶 | 3.1 km | ¥420 |
| 周六 | 博物馆，已约 09:30 | 酒店休息，晚上看江景 | 4.6 km | ¥680 |
| 周日 | 植物园，坐轮椅也方便 | 15:08 的车回家 | 2.4 km | ¥310 |

## 出门前

- 妈妈的药带够四天，降压药放随身包。
- 博物馆要带身份证，**迟到 20 分钟就作废**。
- 周六晚上降温到 3 度，多带一件外套。

> 林晚说江边那家馆子要提前一天订位，她的分身可以代订。

## 还没定的

周五晚饭去哪里。分身列了三家，都在酒店十分钟以内；妈妈不吃辣，第二家要问一下。
`;

/** The Word document, also for those that only seem to be old ones. */
const contract = () =>
  docx([
    { title: "房屋租赁合同" },
    { link: "第七条在第二页", to: "#seven" },
    "甲方把临江路 58 号 1603 室租给乙方，租期两年，自 2027 年 1 月 1 日起。",
    {
      table: [
        ["月租", "押金", "付款"],
        ["6,200 元", "两个月", "每季度第一周"],
      ],
    },
    { picture: hill },
    { page: true },
    { title: "第七条　提前退租", level: 1, bookmark: "seven" },
    "乙方提前退租，赔一个月房租；找到下家就不赔。",
    { link: "房屋租赁条例", to: "https://example.com/rent" },
  ]);

/** “会议改到周四”, saved as a web page in the encoding of its time. */
const MOVED = Buffer.from("bbe1d2e9b8c4b5bdd6dccbc4", "hex");
/**
 * Joined as bytes, because `MOVED` isn't valid UTF-8 and would be damaged on its way through a
 * string. The tags around it are plain ASCII.
 */
const OLD_NOTICE = Buffer.concat([
  Buffer.from("<html><body><h1>"),
  MOVED,
  Buffer.from("</h1></body></html>"),
]);

/** A life of photos. */
const photos = Array.from({ length: many() ? 5000 : 0 }, (_, i) => [
  `agent-workspace/照片/IMG_${String(i + 1).padStart(4, "0")}.jpg`,
  () => hill,
]);

/**
 * Values are functions, so loading this module makes no document; `contentOf` calls one when its
 * path is first asked for. The order of the keys matters twice: `likeness` takes the first one
 * with a fitting extension, and `listed` in folders.ts turns the position in `paths` into a file's
 * age.
 */
const FILES: Readonly<Record<string, () => Content>> = {
  "autonomy/matters/m1/稳达搬家-报价单.pdf": () =>
    pdf([quotePage, [[72, 110, "附：保单摘要", 16]], [[72, 110, "附：路线", 16]]]),
  "autonomy/matters/m1/三家搬家公司对比.xlsx": () =>
    xlsx({
      报价: QUOTE,
      评价: [
        ["公司", "评分"],
        ["稳达", 4.8],
        ["快马", 4.1],
      ],
      备用: [],
    }),
  "agent-workspace/行程/上海三日行程.md": () => TRIP,
  "agent-workspace/行程/稳达搬家-报价单.pdf": () => pdf([quotePage]),
  "agent-workspace/图/外滩 傍晚.jpg": () => hill,
  "agent-workspace/图/光谱.png": () => png(1200, 800, (x, y) => [x / 5, 120 + y / 8, 220 - x / 8]),
  "agent-workspace/图/长卷.png": () => png(10_000, 40, (x) => [(x / 40) % 250, 140, 120]),
  "agent-workspace/图/标志.svg": () =>
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 240"><rect width="240" height="240" rx="48" fill="#2a6464"/><circle cx="120" cy="120" r="62" fill="none" stroke="#eaf3f2" stroke-width="20"/></svg>',
  "agent-workspace/影音/落日.webm": () => sunset,
  "agent-workspace/影音/搬箱子.mp4": () => box,
  "agent-workspace/影音/提示音.wav": () => wav(6),
  "agent-workspace/影音/安静.mp3": () => mp3(30),
  "agent-workspace/文档/租房合同.docx": contract,
  "agent-workspace/文档/换了名字的合同.doc": contract,
  "agent-workspace/文档/老通知.doc": () => OLD_NOTICE,
  "agent-workspace/文档/真的老文件.doc": () => Buffer.from("d0cf11e0a1b11ae1".padEnd(1024, "0"), "hex"),
  "agent-workspace/文档/读书会.pptx": () =>
    pptx([
      { title: "没读完的那几本", lines: ["每人带一本", " 说说停在了哪一页", " 为什么"] },
      {
        title: "上次到场",
        table: [
          ["谁", "哪一本"],
          ["陈屿", "《夜航船》"],
          ["林晚", "《看不见的城市》"],
        ],
      },
      { title: "地点", lines: ["江边，靠窗那张桌子"], picture: hill },
    ]),
  "agent-workspace/文档/家电手册.pdf": () =>
    pdf(
      Array.from({ length: 500 }, (_, i): Line[] => [
        [72, 110, `第 ${i + 1} 页`, 24],
        ...Array.from(
          { length: 30 },
          (_, row): Line => [72, 160 + row * 20, "滤网每三个月洗一次，晾干再装回去。"],
        ),
      ]),
    ),
  "agent-workspace/文档/书目.csv": () =>
    '书名,作者,"读到，第几页"\n夜航船,张岱,212\n"看不见的城市","卡尔维诺",88\n',
  "agent-workspace/文档/设置.json": () => '{"名字":"枢","话多":false,"编号":12345678901234567890}',
  "agent-workspace/文档/邀请函.html": () =>
    "<!doctype html><title>邀请函</title><body style='font:16px sans-serif;padding:40px'><h1>周六来吃饭</h1><p>六点半，带上胃口。</p>",
  "agent-workspace/文档/便条.txt": () => "牛奶、鸡蛋、灯泡（螺口）。\n",
  "agent-workspace/文档/空的.txt": () => "",
  "agent-workspace/日志/收集器.log": () => longLog,
  "agent-workspace/起名/100% 完成 #3 “终稿”，是给妈妈看的那一版，字要大一点，别再改了.md": () =>
    "# 终稿\n\n这一版不再改了。\n",
  "agent-workspace/起名/R&D 'alpha' \"beta\" a+b=c?.txt": () => "什么都能当名字。\n",
  "agent-workspace/起名/陈屿's 50% #文件夹?/里面.txt": () => "找到了。\n",
  ...Object.fromEntries(photos),
  "agent-workspace/坏的/半份.pdf": () => "%PDF-1.4\n",
  "agent-workspace/坏的/半份.docx": () => "PK\x03\x04",
  "agent-workspace/坏的/半份.xlsx": () => "PK\x03\x04",
  "agent-workspace/坏的/半张.png": () => "\x89PNG",
  "agent-workspace/坏的/半张.svg": () => "<svg",
  "agent-workspace/坏的/半段.mp4": () => "ftyp",
  "agent-workspace/坏的/不认识.xyz": () => "?",
};

/** In the directory's list, but nowhere else. */
const GONE = "agent-workspace/坏的/已经不在.md";

/** Folders end with a slash: only those without a file have to be named. */
const EMPTY = ["agent-workspace/待整理/"];

/**
 * Only the names that are listed, not what can be read: `GONE` is in here but not in `FILES`, so
 * it shows up in its folder and `contentOf` still gives undefined for it.
 */
let kept = [...Object.keys(FILES), GONE, ...EMPTY];
// Replaces the list by a single empty folder. The Wiki's paths come from `documents` and are not
// affected.
onBlank(() => {
  kept = ["agent-workspace/"];
});

/** What the Vozud knows is kept as files as well. */
const WIKI = "wiki/";

/**
 * Worked out at each call, since `kept` can be replaced. The Wiki's documents come first, so
 * another document moves the files after it one place on and makes them look a day older in
 * `listed`.
 */
export const paths = (): string[] => [...documents.map(({ path }) => WIKI + path), ...kept];

/**
 * What has been made so far, by full path. A second reading gets the same object instead of
 * building the document again, which matters for the 500-page manual.
 */
const written = new Map<string, Content>();

/**
 * Gives undefined for a path that has no content: an unknown one, a folder, or `GONE`. Wiki
 * documents are looked up afresh and bypass `written`.
 */
export function contentOf(path: string): Content | undefined {
  if (path.startsWith(WIKI)) return documents.find((one) => one.path === path.slice(WIKI.length))?.content;
  // Asks for own keys only. Otherwise a path such as "constructor" would find what objects
  // inherit, and the next step would call it.
  if (!Object.hasOwn(FILES, path)) return undefined;
  // `??` and not `||`: the empty text file holds "", which is content and has to count as already
  // made.
  const content = written.get(path) ?? FILES[path]!();
  written.set(path, content);
  return content;
}

/** What an attachment of that name holds, as far as it matters: a file of the same kind. */
export function likeness(name: string): Content | undefined {
  // The last dot and what follows, in lower case: "Scan.PDF" gives ".pdf". A name without such an
  // ending leaves this undefined, then finds no path, and the result is undefined as well.
  const extension = /\.\w+$/.exec(name)?.[0].toLowerCase();
  // The first match in the order of `FILES` wins, so ".pdf" leads to the three-page quote and not
  // to the manual or the broken half. New entries placed further up can change what attachments
  // show.
  const path = Object.keys(FILES).find((path) => extension && path.endsWith(extension));
  return path && contentOf(path);
}
