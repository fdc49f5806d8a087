// Skills on the owner's machine, and catalogues to get more from.

import type { Skill, SkillCatalogItem, SkillSource, SkillsData } from "../../web/automation/skills/records";
import { many } from "../cast";
import { pause } from "../clock";
import { onBlank } from "../controls";
import { fields, get, phrase, post, refuse, remove } from "../http";
import { known, newId } from "../lists";

/**
 * The handlers that change skills wait this long; the list may change meanwhile, so they read it
 * again afterwards.
 */
const WORK_MS = 700;
const PAGE = 12;

/**
 * The library that skill puts things into by default; the others belong to the hosts, one each.
 */
const SHARED = { id: "quazel", name: phrase("澄枢技能库") };
const HOSTS = [
  { id: "claude-code", name: "Claude Code" },
  { id: "codex", name: "Codex" },
  { id: "hermes", name: "Hermes" },
];
const all = HOSTS.map(({ id }) => id);

/**
 * `more` is spread last and so wins over every default, the library and folder included.
 */
const skill = (name: string, title: string, summary: string, more: Partial<Skill> = {}): Skill => ({
  ...{ name, title, summary, description: "", category: "", lib: SHARED.id, lib_name: SHARED.name },
  dir: `/home/acheng/.quazel/skills/${name}`,
  ...{
    builtin: false,
    version: "1.0.0",
    update: false,
    latest: "",
    source: "hub",
    hosts: all,
    missing: [],
    in_shared: false,
  },
  ...more,
});
/**
 * A skill in a host's own folder. The host must be one of HOSTS, or looking up its name throws.
 */
const own = (host: string, name: string, title: string, summary: string, more: Partial<Skill> = {}): Skill =>
  skill(name, title, summary, {
    lib: host,
    lib_name: HOSTS.find(({ id }) => id === host)!.name,
    dir: `/home/acheng/.${host}/skills/${name}`,
    hosts: [],
    source: "",
    version: "",
    ...more,
  });

/**
 * A name is unique only within a library: wechat-send is in the shared one and in a host's. Look a
 * skill up by library as well.
 */
let skills: Skill[] = [
  skill("quazel", "澄枢", "读写 Wiki、事项和文件", { builtin: true, source: "", category: "基础" }),
  skill("wechat-export", "微信记录", "读这台电脑上的微信聊天记录", {
    update: true,
    latest: "1.2.0",
    category: "沟通",
    description: "只读本机的记录，不登录微信。\n图片按需取出，用完就删。",
  }),
  skill("wechat-send", "发微信", "用电脑微信发一条消息，发之前先给你看", { category: "沟通" }),
  skill("ledger-book", "记账", "把账单短信和小票记进账本", {
    hosts: ["claude-code"],
    missing: ["codex", "hermes"],
    category: "生活",
  }),
  skill("ticktick", "滴答清单", "读写待办和日程"),
  own(
    "claude-code",
    "trail-notes",
    "山路笔记",
    "把走过的路线写成一页。主人说「记一下今天走的路」「这条线怎么走」「上次那个亭子在哪儿」，或者发来轨迹文件（GPX、KML）和路上的照片时用它。先按时间排好照片，再对着轨迹找出每个休息点，写明里程、爬升和哪一段没有树荫。不要用它查天气和路况，那是「路况雷达」的事；也不要自己去改已经写好的旧路线，除非主人点名要改。",
  ),
  own("claude-code", "wechat-send", "发微信", "旧的一份", { in_shared: true }),
  ...Array.from({ length: many() ? 400 : 14 }, (_, i) =>
    own("codex", `tidy-${i + 1}`, "", `第 ${i + 1} 个整理代码的小工具`),
  ),
];

/**
 * A built-in source can be switched off but not removed.
 */
let sources: SkillSource[] = [
  {
    id: "hub",
    name: "澄枢技能中心",
    kind: "hub",
    url: "builtin:hub",
    enabled: true,
    builtin: true,
    note: "审过的技能",
  },
  {
    id: "picks",
    name: "每周精选",
    kind: "index",
    url: "https://skills.example/weekly.json",
    enabled: true,
    builtin: false,
    note: "",
  },
  {
    id: "market",
    name: "技能集市",
    kind: "clawhub",
    url: "https://market.example",
    enabled: false,
    builtin: true,
    note: "谁都能发",
  },
];

const NAMES = [
  ["trail-radar", "路况雷达", "看山路的积雪、落石和封路"],
  ["recipe-box", "菜谱盒", "冰箱里有什么，就做什么"],
  ["invoice-sorter", "发票分拣", "按抬头和月份归好"],
  ["bird-song", "听鸟", "录一段，认出是什么鸟"],
  ["plant-care", "养花", "什么时候浇水，一盆一盆记着"],
  ["bus-times", "等车", "下一班几分钟到"],
] as const;

/**
 * Made anew on each call, so `installed` and `update` follow the skills as they are now. The same
 * index always gives the same item, which lets install find what the page has listed.
 */
const catalogue = (source: string): SkillCatalogItem[] =>
  Array.from({ length: source === "hub" ? 30 : 5 }, (_, i) => {
    const [name, title, summary] = NAMES[i % NAMES.length]!;
    // The six names repeat with a number: index 6 is trail-radar-2 and index 29 is bus-times-5.
    const id = i < NAMES.length ? name : `${name}-${Math.floor(i / NAMES.length) + 1}`;
    // Only the shared library counts; a host's own copy doesn't make an item installed.
    const have = skills.find((one) => one.lib === SHARED.id && one.name === id);
    // The remainders spread the cases over the list: indexes 1, 6, 11 and so on need a key, and
    // every second item is verified.
    return {
      ...{ source, id, name: id, title, summary, icon: "", publisher: i % 2 ? "林晚" : "云上读书会" },
      ...{
        version: `1.${i}.0`,
        downloads: [128, 9999, 12_345, 0][i % 4]!,
        homepage: i % 3 ? "https://skills.example" : "",
      },
      ...{ verified: i % 2 === 0, needs_key: i % 5 === 1, installed: !!have, update: !!have?.update },
    };
  });

// Built-in skills stay, so an empty machine still has those.
onBlank(() => {
  skills = skills.filter(({ builtin }) => builtin);
});

get("/api/skills", (): SkillsData => {
  const count = (lib: string) => skills.filter((one) => one.lib === lib).length;
  return {
    skills,
    libraries: [SHARED, ...HOSTS].map((lib) => ({ ...lib, count: count(lib.id) })),
    hosts: HOSTS,
  };
});
get("/api/skills/sources", () => ({ sources }));
get("/api/skills/catalog", ({ query }) => {
  // A source that is off and one that doesn't exist get the same answer.
  const source = known(
    sources.find(({ id, enabled }) => enabled && id === query.get("source")),
    "这个来源关着",
  );
  const text = (query.get("q") ?? "").toLowerCase();
  const found = catalogue(source.id).filter(({ id, title, summary }) =>
    [id, title, summary].join(" ").toLowerCase().includes(text),
  );
  // The cursor is an offset into the filtered list, so it holds only for the same search text. 30
  // items come as 12, 12 and 6, with cursors "12" and "24" and then an empty one.
  const from = Number(query.get("cursor") ?? 0);
  return {
    items: found.slice(from, from + PAGE),
    next: from + PAGE < found.length ? String(from + PAGE) : "",
  };
});

const sharedOf = (name: string): Skill =>
  known(
    skills.find((one) => one.lib === SHARED.id && one.name === name),
    "技能库里没有它",
  );

post("/api/skills/install", async ({ body }) => {
  const { source, id } = fields(body, { source: "", id: "" });
  const item = known(
    catalogue(source).find((one) => one.id === id),
    "来源里已经没有它了",
  );
  await pause(WORK_MS);
  // Refused after the wait and before the list is touched, so a failed install leaves an older
  // copy as it was.
  if (item.needs_key) throw refuse(400, "先在技能的说明里领一个 Key");
  // Takes the place of a shared skill of the same name, so there are never two. The list is read
  // after the wait, which keeps what changed in the meantime.
  skills = [
    ...skills.filter((one) => one.lib !== SHARED.id || one.name !== id),
    skill(id, item.title, item.summary, { source, version: item.version }),
  ];
});
post("/api/skills/update", async ({ body }) => {
  const one = sharedOf(fields(body, { name: "" }).name);
  await pause(WORK_MS);
  // Without a newer version the present one stays.
  Object.assign(one, { version: one.latest || one.version, update: false, latest: "" });
});
post("/api/skills/link", async ({ body }) => {
  const one = sharedOf(fields(body, { name: "" }).name);
  await pause(WORK_MS);
  // Linked to every host at once: ledger-book goes from one to three, and nothing is missing any
  // more.
  Object.assign(one, { hosts: all, missing: [] });
});
post("/api/skills/adopt", async ({ body }) => {
  const { lib, dir } = fields(body, { lib: "", dir: "" });
  // Found by library and folder, as the name alone may fit several.
  const one = known(
    skills.find((other) => other.lib === lib && other.dir === dir),
    "那里没有技能",
  );
  await pause(WORK_MS);
  // It may have been added from another device.
  if (one.in_shared) return;
  // The host's copy stays and is marked; the shared library gets an entry of its own, so the skill
  // is listed twice from then on.
  one.in_shared = true;
  skills = [...skills, skill(one.name, one.title, one.summary, { source: "" })];
});
post("/api/skills/uninstall", async ({ body }) => {
  const one = sharedOf(fields(body, { name: "" }).name);
  // Refused before the wait, as nothing that happens during it could change the answer.
  if (one.builtin) throw refuse(400, "自带的技能不能卸载");
  await pause(WORK_MS);
  // Compares the object and not the name, so a host's skill of the same name stays.
  skills = skills.filter((other) => other !== one);
});

post("/api/skills/sources", ({ body }) => {
  const { name, url, kind } = fields(body, { name: "", url: "", kind: "" });
  if (!/^https?:\/\//.test(url)) throw refuse(400, "地址要以 https:// 开头");
  // Without a name the host of the address is shown, and without a kind the source counts as an
  // index.
  const source = {
    id: newId("src"),
    name: name || new URL(url).host,
    kind: kind || "index",
    url,
    enabled: true,
    builtin: false,
    note: "",
  };
  sources = [...sources, source];
  return { source };
});
const sourceOf = (id: string): SkillSource =>
  known(
    sources.find((one) => one.id === id),
    "没有这个来源",
  );
// Switching a source off closes its catalogue but leaves the skills installed from it.
post("/api/skills/sources/:id/enabled", ({ params, body }) => {
  Object.assign(sourceOf(params.id), fields(body, { enabled: true }));
});
remove("/api/skills/sources/:id", ({ params }) => {
  const source = sourceOf(params.id);
  if (source.builtin) throw refuse(400, "自带的来源不能删");
  sources = sources.filter((one) => one !== source);
});
