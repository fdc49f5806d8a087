// Scenes that the daemon has picked for the owner, and their runs, which go on by its clock: they look, ask, wait for a
// choice, deliver, get stuck on the phone, or offer to keep their method.
//
// Tests play
//   scenes.begin   {id, script?}   a scene starts by itself

import type { SceneCheck, ScenePick, ScenePool, SceneRun } from "../../web/automation/scenes/records";
import type { OwnerMsg } from "../../web/chat/records";
import { apps, runs as castRuns, scenes } from "../cast";
import { type Conversation, current } from "../chat/history";
import { tell } from "../chat/push";
import { after, ago, now, stamp } from "../clock";
import { isConnected } from "../connections/accounts";
import { onBlank, onPlay } from "../controls";
import { bytes, fields, get, phrase, post, refuse } from "../http";
import { known, newId } from "../lists";

type Use = [kind: string, text: string, optional?: boolean];

/**
 * Fills in a card from its few telling parts. The first use decides where the card says it comes
 * from, so uses must not be empty; a kind outside the small table, such as phone, is labelled 聊天.
 * The values in more are spread last and win over the defaults.
 */
const pick = (
  one: { id: string; title: string },
  cat: string,
  freq: string,
  why: string,
  uses: Use[],
  more: Partial<ScenePick> = {},
): ScenePick => ({
  ...one,
  cat,
  freq: phrase(freq, "freq"),
  why,
  how: "先把要用到的找齐，理出一份给你看；要发出去的，等你点头。",
  from_kind: uses[0]![0],
  from_label: phrase(
    { mail: "邮件", wechat: "微信", cal: "日历", matter: "事项", wiki: "Wiki" }[uses[0]![0]] ?? "聊天",
    "from_label",
  ),
  expire_at: "",
  playbook: "",
  fix: "",
  app: false,
  app_name: "",
  made_app: "",
  pinned: false,
  watching: false,
  uses: uses.map(([kind, text, optional = false]) => ({ kind, text, optional })),
  ...more,
});

/**
 * Counts from the daemon's clock in local time, then writes it as UTC. day(2, 18) is 18:00 on the
 * day after tomorrow, and setDate carries over the end of a month. The cards call it once, when
 * the module loads.
 */
const day = (days: number, hours: number, minutes = 0): string => {
  const date = new Date(now());
  date.setDate(date.getDate() + days);
  date.setHours(hours, minutes, 0, 0);
  return date.toISOString();
};

/**
 * conns is left out because it depends on what is connected at the moment; the GET handler adds it
 * to each answer.
 */
const pool: Omit<ScenePool, "conns"> = {
  generated_at: day(0, 0, 5),
  generating: false,
  playbooks: {
    invoices: { name: "invoices", n: 3, ok: 3 },
    morning: { name: "morning", n: 12, ok: 12 },
    album: { name: "album", n: 1, ok: 1 },
  },
  picks: [
    pick(
      scenes.invoices,
      "doc",
      "一次",
      "他在邮件里说，报销今天截止",
      [
        ["mail", "找出十二月的发票，一共七封"],
        ["wechat", "把整理好的表和附件发给陈屿，发之前先给你看", true],
      ],
      { expire_at: day(0, 23, 59), playbook: "invoices", app: true, app_name: "发票夹" },
    ),
    pick(
      scenes.dentist,
      "cal",
      "一次",
      "她说膝盖疼，不想自己坐车去",
      [
        ["wechat", "和妈妈对时间"],
        ["cal", "看周四哪段空着"],
      ],
      {
        expire_at: day(2, 18),
      },
    ),
    pick(
      scenes.watch,
      "msg",
      "一直",
      "这周有四条消息过了一天才回：\n陈屿两条，都在问车票\n何雨桐和房东各一条",
      [["wechat", "有人找你就先看一眼"]],
      {
        pinned: true,
        watching: true,
      },
    ),
    pick(
      scenes.morning,
      "cal",
      "每天 08:00",
      "有三次你快到点才翻日历",
      [
        ["cal", "读今天的日程"],
        ["cron", "每天 08:00 · 早间简报"],
      ],
      {
        playbook: "morning",
      },
    ),
    pick(scenes.leave, "cal", "一次", "还剩四天，三月底清零", [
      ["matter", "看一月有哪些事"],
      ["docs", "填请假单"],
    ]),
    pick(
      scenes.gifts,
      "out",
      "一次",
      "她五天后过生日，去年送的是围巾",
      [
        ["wiki", "看她喜欢什么"],
        ["search", "找三样买得到的"],
      ],
      {
        expire_at: day(5, 12),
      },
    ),
    pick(scenes.album, "doc", "一次", "何雨桐问过两次", [["wechat", "看她要哪几张"]], {
      playbook: "album",
      made_app: apps.album.name,
    }),
    pick(scenes.clients, "msg", "每天 10:00", "上周漏了两位", [["wechat", "找出超过一天没回的"]]),
    pick(scenes.heating, "act", "一次", "他说这周来，还没有信", [["phone", "打开房东常用的那个应用问一句"]]),
    pick(scenes.weekAhead, "cal", "每周日", "你每周日都会翻一遍日历", [
      ["cal", "读下周的日程"],
      ["cron", "每周日 20:00 · 每周回顾"],
    ]),
  ],
};

/**
 * A stage names only what changes; enter lays it over the run, so fields left out keep their last
 * value. A list such as steps is replaced whole, which is why each stage that moves a step repeats
 * them all. ms is how long the stage lasts.
 */
type Stage = Partial<SceneRun> & { readonly ms?: number };

const step = (say: string, status: string, note = "") => ({ say, status, note });
const LOOK = "找出要用到的";
const WRITE = "理成一份";
const SEND = "发出去";

/**
 * The numbers fit the chooses script: 2 + 4 + 3 messages here and its auto_n of 12 make the 21
 * that its step reports. The two groups that are on hold 2 + 4, the six replies of its last stage.
 * Change them together.
 */
const CLUSTERS = [
  {
    id: "k1",
    who: "房东老许",
    title: "退押金",
    n: 2,
    whys: ["牵涉钱"],
    eg: "「下周二方便过来交接吗」",
    on: true,
  },
  {
    id: "k2",
    who: "三号楼邻居",
    title: "借东西",
    n: 4,
    whys: ["第一次来问"],
    eg: "「梯子还在你那儿吗」",
    on: true,
  },
  {
    id: "k3",
    who: "陌生号码",
    title: "推销",
    n: 3,
    whys: ["没备注", ""],
    eg: "「您好，装修需要了解一下吗」",
    on: false,
  },
];

/**
 * The rows have to add up to the heading: 3 + 2 + 2 receipts are seven, and 214 + 1,106 + 1,526 is
 * 2,846.
 */
const TABLE =
  "十二月的发票理好了，七张，**共 2,846 元**：\n\n| 项目 | 金额 |\n| --- | --- |\n| 打车 · 3 张 | 214 元 |\n| 高铁 · 2 张 | 1,106 元 |\n| 住宿 · 2 张 | 1,526 元 |";

/** What a run goes through; a stage without a time waits for the owner. */
const SCRIPTS: Readonly<Record<string, readonly Stage[]>> = {
  asks: [
    {
      ms: 2500,
      status: "running",
      steps: [step(LOOK, "run"), step(WRITE, "todo"), step(SEND, "todo")],
      live: ["邮箱里有七封"],
    },
    {
      ms: 2500,
      steps: [step(LOOK, "ok", "七封"), step(WRITE, "run"), step(SEND, "todo")],
      live: ["打车三张", "高铁两张", "住宿两张，少一张抬头"],
    },
    {
      status: "asking",
      steps: [step(LOOK, "ok", "七封"), step(WRITE, "ok"), step(SEND, "ask")],
      asking: "现在发给陈屿？",
      output: TABLE,
      live: [],
    },
    {
      ms: 2000,
      status: "running",
      steps: [step(LOOK, "ok"), step(WRITE, "ok"), step(SEND, "run")],
      output: "",
    },
    {
      ms: 1500,
      status: "ok",
      steps: [step(LOOK, "ok"), step(WRITE, "ok"), step(SEND, "ok")],
      output: "发出去了，他回了一个“好”。",
      drafting: true,
    },
    { status: "ok", drafting: false, draft: true },
  ],
  asksTwice: [
    { status: "asking", steps: [step(SEND, "ask"), step("付定金", "todo")], asking: "现在发给陈屿？" },
    { steps: [step(SEND, "ok"), step("付定金", "ask")], asking: "定金 200 元，现在付？" },
    { status: "ok", steps: [step(SEND, "ok"), step("付定金", "ok")], asking: "", output: "付好了。" },
  ],
  choosesTwice: [
    { status: "scoping", scope: { auto_n: 0, clusters: CLUSTERS } },
    {
      scope: {
        auto_n: 0,
        clusters: [
          { id: "k1", who: "房屋中介", title: "签新合同", n: 1, whys: ["牵涉钱"], eg: "", on: true },
          CLUSTERS[1]!,
        ],
      },
    },
    { status: "ok", output: "都回了。" },
  ],
  chooses: [
    {
      ms: 2000,
      status: "running",
      steps: [step("看一遍没回的消息", "run"), step("写好回复", "todo")],
      live: ["二十一条没回"],
    },
    {
      status: "scoping",
      steps: [step("看一遍没回的消息", "ok", "21 条"), step("写好回复", "todo")],
      live: [],
      scope: { auto_n: 12, clusters: CLUSTERS },
    },
    {
      ms: 2500,
      status: "running",
      steps: [step("看一遍没回的消息", "ok", "21 条"), step("写好回复", "run")],
    },
    {
      status: "ok",
      steps: [step("看一遍没回的消息", "ok", "21 条"), step("写好回复", "ok")],
      output: "六条回复写好了，放在各自的对话里等你发。",
    },
  ],
  meets: [
    {
      ms: 2500,
      status: "running",
      steps: [step("看周四哪段空着", "run"), step("和妈妈对时间", "todo")],
      live: ["周四下午两点以后空着"],
    },
    {
      status: "asking",
      steps: [step("看周四哪段空着", "ok"), step("和妈妈对时间", "ask")],
      asking: "现在发给妈妈？",
      output: "「周四下午三点看牙，我两点十分来接你，行吗？」",
      live: [],
    },
    {
      ms: 2000,
      status: "running",
      steps: [step("看周四哪段空着", "ok"), step("和妈妈对时间", "run")],
      output: "",
    },
    {
      status: "ok",
      steps: [step("看周四哪段空着", "ok"), step("和妈妈对时间", "ok")],
      output: "发出去了，她说行。",
    },
  ],
  finds: [
    {
      ms: 2500,
      status: "running",
      steps: [step("看她喜欢什么", "run"), step("找三样买得到的", "todo")],
      live: ["去年送的是围巾"],
    },
    {
      status: "ok",
      steps: [step("看她喜欢什么", "ok"), step("找三样买得到的", "ok")],
      live: [],
      output: "挑了三样：一盒水彩、一张星空图、一顶帆布帽。",
    },
  ],
  stuck: [
    {
      ms: 2500,
      status: "running",
      steps: [step("打开手机上的应用", "run"), step("问房东", "todo")],
      live: ["手机亮着，已经解锁"],
    },
    {
      status: "fail",
      steps: [step("打开手机上的应用", "ok"), step("问房东", "fail", "它要重新输密码")],
      live: [],
      reason: "应用要重新输密码，密码我不碰。",
      shot: true,
    },
  ],
  delivers: [
    {
      ms: 2500,
      status: "running",
      steps: [step(LOOK, "run"), step("做成应用", "todo")],
      live: ["照片一百四十张"],
    },
    {
      ms: 1500,
      status: "ok",
      steps: [step(LOOK, "ok"), step("做成应用", "ok")],
      output: "做好了，24 页，按日子排的。",
      app: apps.album.name,
      app_label: "海边小册子",
      drafting: true,
    },
    { status: "ok", drafting: false, draft: "先按日子挑照片，一页最多三张，再配上地点。" },
  ],
};
/**
 * A scene that isn't listed plays "asks". Each value must be a key of SCRIPTS, since newRun
 * spreads the script without checking. asksTwice and choosesTwice are reached only by naming them
 * in scenes.begin.
 */
const SCRIPT_OF: Readonly<Record<string, string>> = {
  [scenes.dentist.id]: "meets",
  [scenes.gifts.id]: "finds",
  [scenes.watch.id]: "chooses",
  [scenes.clients.id]: "chooses",
  [scenes.heating.id]: "stuck",
  [scenes.album.id]: "delivers",
  [scenes.leave.id]: "delivers",
};

/**
 * What the daemon keeps about a run beyond what the page gets, which is run alone.
 */
interface Running {
  /**
   * The id of the scene, not its card, because the card may leave the pool while the run goes on.
   */
  readonly card: string;
  readonly started: string;
  /**
   * enter puts a new object here at each stage, so read it from Running again instead of holding
   * on to an old one.
   */
  run: SceneRun;
  /**
   * goOn takes stages from the front and stop empties it, so it must be the run's own copy of the
   * script.
   */
  readonly left: Stage[];
  /**
   * Cancels the timer for the next stage. Calling it with no timer set does nothing.
   */
  callOff: () => void;
  /** Where its owner reads of it. */
  place?: { readonly conversation: Conversation; readonly message: OwnerMsg };
}
/**
 * Runs stay here after they have ended, so that the check can list them and their pages can still
 * be opened.
 */
const runs = new Map<string, Running>();

/**
 * Runs take these values by a shallow spread and so share the arrays. Replace a list, as the
 * stages do; pushing into one would show in other runs.
 */
const EMPTY: Omit<SceneRun, "id"> = {
  status: "running",
  steps: [],
  preflight: [{ ok: true, label: "要用到的都连着", fix: "" }],
  auth: [],
  asking: "",
  live: [],
  output: "",
  app: "",
  app_label: "",
  draft: false,
  draft_state: "",
  drafting: false,
  reason: "",
  shot: false,
  scope: { auto_n: 0, clusters: [] },
};

/** What its owner agrees to by starting it; `off` are the uses they have left out. */
const agreed = ({ uses }: ScenePick, off: readonly number[] = []): SceneRun["auth"] =>
  uses.filter((_, i) => !off.includes(i)).map(({ text }) => ({ label: text, note: "" }));

/**
 * A new message starts with this text, and inShort gives the same for a running run. Entering the
 * first working stage therefore changes nothing in the conversation and sends nothing.
 */
const BEGUN = "开始办了…";
/** What stands in the lists for a run. */
const inShort = ({ status, asking, output, reason }: SceneRun): string =>
  ({ asking, scoping: "要处理哪些，等你来挑。", ok: output, fail: reason, stopped: reason || "停下了。" })[
    status
  ] ?? BEGUN;

/** What the owner has to decide, or how it ended; nothing while it works, or once they have stopped it. */
const newsOf = ({ status, asking, scope }: SceneRun): string =>
  ["running", "stopped"].includes(status) ? "" : JSON.stringify([status, asking, scope]);

/** A run that asks or has ended is news like any answer. Else its owner would think that all has been sent. */
function enter(running: Running, stage: Partial<SceneRun>): void {
  // This has to be read before the stage is laid over the run, or there would be nothing to
  // compare with.
  const before = newsOf(running.run);
  running.run = { ...running.run, ...stage };
  const { run, place } = running;
  // Only runs started through begin have a place; the sample run below goes through its stages
  // without telling anybody.
  if (!place) return;
  const { conversation, message } = place;
  const news = newsOf(run);
  const body = inShort(run);
  // Both are compared because either can change alone. The second stage of choosesTwice keeps the
  // text but brings other groups to choose from, so it is news; going back to work after a
  // question changes the text but is no news. The last stage of asks changes neither and stops
  // here.
  if (body === message.body && news === before) return;
  message.body = body;
  // Stopping gives empty news, so the text is updated without an unread mark for something the
  // owner did.
  if (news && news !== before) conversation.unread++;
  tell(conversation, "history");
}

/** Goes on to the next stage, and from there by itself until the owner is asked. */
function goOn(running: Running): void {
  // An answer can come in by request as well as by timer, so a timer still waiting is cancelled
  // first; otherwise it would push the run a stage too far.
  running.callOff();
  const next = running.left.shift();
  if (!next) return;
  // ms is taken out so that it doesn't end up in the run that the page receives.
  const { ms, ...stage } = next;
  enter(running, stage);
  // In asks the first stage comes at once, the second after 2.5 seconds and the question after 5.
  // It has no ms, so nothing happens until the owner agrees. Then sending lasts 2 seconds, and 1.5
  // seconds after the result the method is offered.
  if (ms) running.callOff = after(ms, () => goOn(running));
}

/**
 * A script given by name comes first, then the scene's own, then "asks". It only sets the run up
 * and records it; the first goOn enters the first stage.
 */
function newRun(card: string, script = SCRIPT_OF[card] ?? "asks", id = newId("scene-run")): Running {
  const running: Running = {
    card,
    started: stamp(),
    run: { id, ...EMPTY },
    left: [...SCRIPTS[script]!],
    // The first goOn calls this before any timer exists, so it must be there and do nothing.
    callOff: () => {},
  };
  runs.set(id, running);
  return running;
}

/** The run that stands in one of the sample conversations ended long ago. */
const past = newRun(scenes.weekAhead.id, "asks", castRuns.weekAhead.id);
// Each goOn cancels the timer that the one before has set, so the whole script passes at once. Its
// last stage has no ms and leaves no timer behind. The fields below are assigned afterwards, or
// the stages would overwrite the output.
while (past.left.length > 0) goOn(past);
Object.assign(past.run, {
  auth: agreed(pool.picks.find(({ id }) => id === scenes.weekAhead.id)!),
  output: "下周要见四个人，要带的东西列好了：雨伞、合同、给小满的画册。",
  draft_state: "saved",
});

/** Starts it. The owner's word and the run stand in the conversation that is current. */
function begin({ id, title }: ScenePick, script?: string): Running {
  const running = newRun(id, script);
  // Taken once at the start: later news goes to this conversation even if another has become
  // current by then.
  const conversation = current();
  const quote = { kind: "scene", body: title, scene_id: id, scene_quote: title };
  conversation.messages.push({ ts: stamp(), dir: "in", ...quote });
  // The same object goes into the history and into place, so when enter changes its body, the line
  // in the conversation changes too.
  const message: OwnerMsg = {
    ts: stamp(),
    dir: "out",
    kind: "scene-run",
    body: BEGUN,
    scene_run: running.run.id,
  };
  conversation.messages.push(message);
  tell(conversation, "history");
  // place has to be set before goOn, or the first stage would go by without the conversation being
  // looked at.
  running.place = { conversation, message };
  goOn(running);
  return running;
}

/**
 * A dismissed card isn't found any more, nor is a one-time card that was started. Their runs are
 * still reached by runOf.
 */
const pickOf = (id: string): ScenePick =>
  known(
    pool.picks.find((one) => one.id === id),
    "这张场景卡已经不在了",
  );
const runOf = (id: string | null): Running => known(runs.get(id ?? ""), "这次运行的记录已经不在了");

// Only the cards go; runs already recorded stay.
onBlank(() => {
  pool.picks = [];
});
// Starts the scene without what the run request does around it: the card stays in the pool,
// watching isn't changed and auth stays empty.
onPlay("scenes.begin", ({ id, script }: { id: string; script?: string }) => ({
  id: begin(pickOf(id), script).run.id,
}));

/** By what scenes call a source: the connections that give it, any one of which will do. */
const SOURCES: Readonly<Record<string, readonly string[]>> = {
  wechat: ["wechat"],
  cal: ["events", "feishu", "android-calendar"],
  mail: ["mail"],
  phone: ["android-adb"],
  docs: ["docs"],
  meet: ["meeting"],
};

get("/api/scenes", (): ScenePool => {
  // One connection is enough: cal is true when any of its three is connected. Kinds without a line
  // in SOURCES, such as wiki or cron, get no entry.
  const conns = Object.entries(SOURCES).map(([kind, ids]) => [kind, ids.some(isConnected)]);
  return { ...pool, conns: Object.fromEntries(conns) };
});
post("/api/scenes/dismiss", ({ body }) => {
  const { id } = pickOf(fields(body, { id: "" }).id);
  pool.picks = pool.picks.filter((one) => one.id !== id);
});
post("/api/scenes/watch", ({ body }) => {
  const { on } = fields(body, { on: false });
  // Switching on reaches only pinned cards and sets the others to false; switching off clears them
  // all.
  for (const one of pool.picks) one.watching = on && one.pinned;
});
// These two answer with an empty object and change nothing.
post("/api/scenes/open", () => ({}));
post("/api/scenes/start", () => ({}));

get("/api/scenes/check", ({ query }): SceneCheck => {
  const one = pickOf(query.get("id") ?? "");
  // Runs are found by the card's id, whoever started them, the owner or a test.
  const own = [...runs.values()].filter(({ card }) => card === one.id);
  const earlier = (days: number) => ({ started: ago({ days }), status: "ok", reason: "", title: one.title });
  // The playbook's count stands for earlier runs, of which at most five are shown, a week apart: n
  // = 3 gives 7, 14 and 21 days ago, n = 12 stops at 35. A card without a playbook gets none.
  const { n = 0 } = pool.playbooks[one.playbook] ?? {};
  return {
    ...(one.playbook && { auth: agreed(one) }),
    preflight: [{ ok: true, label: "要用到的都连着", fix: "" }],
    runs: [
      ...own.map(({ started, run: { status, reason } }) => ({ started, status, reason, title: one.title })),
      ...Array.from({ length: Math.min(n, 5) }, (_, i) => earlier(7 * (i + 1))),
    ],
    busy: own.some(({ run: { status } }) => ["running", "scoping", "asking"].includes(status)),
  };
});

post("/api/scenes/run", ({ body }): SceneRun => {
  const { id, off } = fields(body, { id: "" }, { off: [] as number[], mk_app: false });
  const one = pickOf(id);
  // run is taken after begin, which has already entered the first stage and replaced the object.
  // What is put on it now is carried along by the later stages, since enter copies the run it
  // finds.
  const { run } = begin(one);
  // off holds positions in uses: with [1], the invoices card keeps only its mail line.
  run.auth = agreed(one, off);
  // A one-time card is used up by starting it, while cards with another rhythm stay and can be run
  // again.
  if (one.freq === "一次") pool.picks = pool.picks.filter((other) => other !== one);
  if (one.pinned) one.watching = true;
  return run;
});
get("/api/scenes/run", ({ query }): SceneRun => runOf(query.get("id")).run);

/** Answers are only good for the question that is open. */
function answer(body: unknown, status: string): Running {
  const running = runOf(fields(body, { id: "" }).id);
  // After a yes the run has usually gone on to work, so a second tap finds another status and gets
  // the 409.
  if (running.run.status !== status) throw refuse(409, "这一步已经过去了");
  return running;
}
post("/api/scenes/run/scope", ({ body }) => goOn(answer(body, "scoping")));
post("/api/scenes/run/confirm", ({ body }) => {
  const running = answer(body, "asking");
  if (fields(body, { ok: false }).ok) return goOn(running);
  // A no ends the run. The reason becomes its line in the conversation, through inShort.
  stop(running, "好，先不发。");
});
post("/api/scenes/run/draft", ({ body }): SceneRun => {
  const { id, save } = fields(body, { id: "", save: false });
  // Written straight onto the run and not through enter, so the conversation gets neither a new
  // text nor an unread mark.
  return Object.assign(runOf(id).run, { draft_state: save ? "saved" : "no" });
});
post("/api/scenes/run/stop", ({ body }) => {
  const running = runOf(fields(body, { id: "" }).id);
  // What is left are running, scoping and asking: a run can be stopped while it works and while it
  // waits.
  if (["ok", "fail", "stopped"].includes(running.run.status)) throw refuse(409, "它已经停了");
  stop(running, "");
});

function stop(running: Running, reason: string): void {
  // The timer goes first, then the stages, so nothing can follow the stop. Steps and output stay
  // as they were, which shows how far the run had come.
  running.callOff();
  running.left.length = 0;
  enter(running, { status: "stopped", reason, live: [] });
}

/**
 * Drawn in code, so the picture needs no file of its own.
 */
const PHONE = `<svg xmlns="http://www.w3.org/2000/svg" width="270" height="480"><rect width="270" height="480" fill="#f4f3ee"/><rect width="270" height="60" fill="#5ea8a7"/><rect x="30" y="180" width="210" height="44" rx="8" fill="#fff" stroke="#c6bfa9"/><rect x="30" y="244" width="210" height="44" rx="8" fill="#2f7675"/></svg>`;
get("/api/scenes/run/shot", ({ query }) => {
  // Only the stuck script sets shot, in its last stage; before that, and for other runs, there is
  // no picture.
  if (!runOf(query.get("id")).run.shot) throw refuse(404, "没有截图");
  return bytes(PHONE, { type: "image/svg+xml" });
});
