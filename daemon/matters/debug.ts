// What the engine behind the matters knows of itself: its duties, its runs, what it has judged, and how well it does. Also the
// data that tests have left, and the way to get rid of it.

import type { AsksDay, DebugSnapshot, Duty, FlowUsage } from "../../web/matters/debug/records";
import { matters as cast, friends, questions } from "../cast";
import { ago, stamp } from "../clock";
import { fields, get, phrase, post } from "../http";
import { known } from "../lists";
import { items } from "./store";

const duties: Duty[] = [
  {
    name: "reread",
    title: "补读漏掉的变化",
    trigger: "每天 03:00",
    last_check: ago({ hours: 6 }),
    last_fired: ago({ days: 1, hours: 6 }),
    next_due: ago({ hours: -18 }),
    last_outcome: "fired",
    skips: 0,
    skip_reason: "",
    notice: "没有通知",
    summary: "补了两条",
    matter_id: cast.tickets.id,
    tokens: 42_100,
    non_cached_tokens: 9_800,
    error: "",
    principles: ["只补没人看过的"],
    takes_since: true,
    input_mark: ago({ hours: 6 }).replace("Z", "456Z"),
    manual_run: undefined,
  },
  {
    name: "tidy",
    title: "整理共同记忆",
    trigger: "每周日",
    last_check: ago({ hours: 2 }),
    last_fired: "",
    next_due: ago({ days: -3 }),
    last_outcome: "skipped",
    skips: 4,
    skip_reason: "没有新的内容",
    notice: "",
    summary: "",
    matter_id: "",
    tokens: 0,
    non_cached_tokens: 0,
    error: "",
    principles: [],
    takes_since: false,
    input_mark: "",
    manual_run: undefined,
  },
];

const sessionsOf = (id: string) => [
  {
    id: `S-${id.slice(1)}1`,
    runner: "velagent",
    unconstrained: false,
    started: ago({ hours: 3 }),
    duration_ms: 61_000,
    tokens: 48_200,
    non_cached_tokens: 12_400,
    what: "看了三份报价，比了保险",
    error: "",
  },
];

get("/api/matters/debug", (): DebugSnapshot => {
  const engineMatters = items.slice(0, 50).map((item) => ({
    id: item.id,
    title: item.title,
    kind: item.system ? "maintenance" : "task",
    status: item.status === "waiting" ? "waiting_info" : item.status,
    updated_at: item.updated_at,
    queue_reason: "",
    error: "",
    goal: item.goal,
    anchor: item.anchor,
    checkpoint: item.line,
    next: "",
    result: "",
    acceptance: item.acceptance,
    deps: [],
    waits: [{ id: "w1", kind: "reply", gate: true, required: true, satisfied: false, note: "等书面报价" }],
    actions: [{ id: "a1", kind: "mail", status: "sent", summary: "问了三家", last_error: "" }],
    evidence: [{ verified: true, ref: "报价单.pdf", text: "三份都在", check: "能打开" }],
    tokens: 48_200,
    non_cached_tokens: 12_400,
    non_cached_unknown: false,
    duration_ms: 61_000,
    sessions: sessionsOf(item.id),
  }));
  return {
    now: stamp(),
    engine_on: true,
    engine: "builtin",
    runner: "velagent",
    constrained: true,
    max_parallel: 3,
    reserve: 60_000,
    auto_used: 412_000,
    auto_quota: 2_000_000,
    daily_cap: 5_000_000,
    epoch: 4,
    frozen: false,
    gaps: ["这台电脑上没有打印机"],
    guard: {
      block: undefined,
      trial_due: false,
      trial_due_why: "",
      plan: {
        strict: false,
        strict_why: "",
        runner: "velagent",
        measured: true,
        peak: 58_000,
        reserve: 60_000,
      },
      running_usage: undefined,
      running_usage_why: "运行中拿不到用量",
      gate: "",
      caps: [
        { kind: "total", used: 612_000, cap: 8_000_000 },
        { kind: "auto", used: 412_000, cap: 2_000_000 },
      ],
      overshoots: [],
      block_history: [
        {
          cause: "quota",
          since: ago({ days: 9 }),
          cleared: ago({ days: 8 }),
          cleared_by: "充值",
          matter: cast.invoices.id,
          trials: 2,
        },
      ],
    },
    jev: {
      state: "ready",
      state_zh: "能用",
      proxy: { server: "ready", checked_at: ago({ minutes: 12 }), proxy: "https://judge.example" },
      fingerprint: "acheng0000",
      key_location: "只在服务端",
      today: { calls: 31, ok: 30, failed: 1, elapsed_ms: 41_000, input_tokens: 90_100, output_tokens: 4100 },
      pending_retries: 1,
      thresholds: {
        relate_deliver_at: 0.7,
        verify_pass_at: 0.8,
        verify_reject_at: 0.3,
        verify_rule: "两次都过才算",
      },
      usable: true,
      unusable_why: "",
      last_ok_at: ago({ minutes: 12 }),
      last_error: "超时",
      last_error_at: ago({ hours: 4 }),
      last_skip: "",
      last_skip_at: "",
      retries: [
        {
          kind: "verify",
          ref: cast.movers.id,
          status: "pending",
          attempts: 1,
          next_at: ago({ minutes: -8 }),
          reason: "超时",
          outcome: "",
          created_at: ago({ hours: 4 }),
          updated_at: ago({ hours: 4 }),
        },
      ],
      recent_calls: [
        {
          at: ago({ minutes: 12 }),
          point: "relate",
          ref: cast.tickets.id,
          ok: true,
          kind: "",
          elapsed_ms: 1200,
          questions: 2,
          usage: { input: 2100, output: 80 },
          error: "",
        },
      ],
    },
    duties,
    matters: engineMatters,
    questions: Object.values(questions).map(({ id, matter, say }) => ({
      id,
      matter_id: matter,
      kind: "ask",
      role: "",
      title: say,
      status: "open",
      answer: "",
      answer_how: "",
      note: "",
      options: [],
      expires_at: "",
    })),
    events: itemEvents(),
    wiki_patches: [
      {
        id: "p1",
        ts: ago({ hours: 5 }),
        state: "committed",
        path: "external/home/搬家.md",
        matter_id: cast.moving.id,
        sources: ["主聊"],
        reason: "新家的地址",
      },
    ],
    commitments: [
      {
        id: "c1",
        what: "周四前回人数",
        to: friends.chen.name,
        due: ago({ days: -2 }),
        source: "周末徒步",
        status: "open",
      },
    ],
    memory: [{ id: "k1", type: "preference", text: "九点半以前不开会", source: "主聊", owner_said: true }],
  };
});

const itemEvents = (): DebugSnapshot["events"] =>
  items
    .flatMap((item) => item.inbox.map((line) => ({ line, item })))
    .reverse()
    .map(({ line, item }) => ({
      id: line.event_id,
      at: line.at,
      ts: line.at,
      source: line.source,
      summary: line.text,
      status: "routed",
      deliveries: [{ matter_id: item.id, wake: line.woke, reason: line.reason }],
      route: { rule: "同一件事", conclusion: line.woke ? "叫醒" : "登记", principles: [], jev: "" },
    }));

get(
  "/api/matters/asks",
  ({ query }): AsksDay => ({
    day: stamp().slice(0, 10),
    tz: query.get("tz") ?? "",
    tz_note: "",
    rounds: 3,
    questions: 4,
    repeats: 1,
    important: 1,
    consults: 1,
    categories: [{ label: "要你定", category: "choose", rounds: 2, questions: 3, repeats: 1 }],
    items: [
      {
        at: ago({ hours: 1 }),
        category: "choose",
        category_label: "要你定",
        matter_id: cast.movers.id,
        matter_title: cast.movers.title,
        matter_deleted: false,
        title: questions.movers.say,
        reason: "三家都行",
        questions: 1,
        repeat: true,
        repeat_n: 2,
        channels: ["主聊"],
      },
    ],
    consult_items: [{ at: ago({ hours: 2 }), title: "车票订了吗" }],
  }),
);

const used = { calls: 12, input: 41_000, output: 3200, cache_read: 90_000 };

get(
  "/api/matters/usage",
  (): FlowUsage => ({
    off: false,
    since: ago({ days: 1 }),
    until: stamp(),
    matters: [
      {
        matter: cast.movers.id,
        panel: cast.movers.id,
        title: cast.movers.title,
        rounds: 4,
        ...used,
        jev: { calls: 2 },
        from: "kernel",
        mismatch: false,
        kernel: {},
      },
    ],
    rounds: 4,
    total: used,
    mismatches: 0,
    chat: used,
    jev_unattributed: { calls: 0, input: 0, output: 0, cache_read: 0 },
    jev_unattributed_refs: [],
  }),
);

post("/api/matters/duties/run", ({ body }) => {
  const { duty: name, since } = fields(body, { duty: "" }, { since: "" });
  const duty = known(
    duties.find((one) => one.name === name),
    "没有这项职责",
  );
  const fires = duty.takes_since;
  duty.manual_run = {
    at: stamp(),
    outcome: fires ? "fired" : "skipped",
    since,
    reason: fires ? "读到了新的变化" : "没有新的内容",
    reregistered: fires ? 2 : 0,
    batch: fires ? "b7" : "",
    reregister_note: "",
    matter_ids: [],
    budget: "",
  };
  return duty.manual_run;
});

const period = (from: number, better: number) => ({
  from: ago({ days: from + 7 }).slice(0, 10),
  to: ago({ days: from }).slice(0, 10),
  rates: {
    A: 0.91 + better,
    P: 0.84,
    Q: 0.88 + better,
    OAE: 0.67 + better,
    avail_on: 41,
    avail_n: 45,
    std_min_sum: 310,
    act_min_sum: 369,
    perf_n: 14,
    one_pass: 15,
    closed: 17,
    iv: { correct: 2, selfcheck: 1, rework: 1, overstep: 0 },
    auto: 6,
  },
  avail: { reply: [20, 18], owner: [12, 12], timer: [9, 8], commit: [4, 3] },
  top: { A: [{ id: cast.tickets.id, n: 90, x: 0 }], P: [{ id: cast.movers.id, n: 62, x: 40 }], Q: [] },
  std_min: { 订票: 12.5, 询价: 40 },
  losses: {
    leak: { value: 1, num: 1, den: 0 },
    misread: { value: 0.12 - better, num: 2, den: 17 },
    nocontext: { value: 0.08, num: 1, den: 12 },
    rework: { value: 0.06, num: 1, den: 17 },
    idle: { value: 0.04, num: 3, den: 74, extra: 0 },
    overstep: { value: 0, num: 0, den: 0 },
  },
  types: [
    {
      type: "询价",
      rows: 5,
      closed: 4,
      one_pass: 3,
      Q: 0.75,
      P: 0.81,
      std_min: 40,
      learn: { 2: { rounds: 0.7, act: 0.64, tokens: 0.8, iv: [2, 1] } },
      ids: [cast.movers.id, cast.carInsurance.id],
    },
    { type: "其它", rows: 3, closed: 3, one_pass: 3, Q: 1, P: null, learn: {}, ids: [cast.gift.id] },
  ],
  faults: { model_net: { n: 2, m: [cast.tickets.id], min: 40 }, restart: { n: 1, m: [], min: 0 } },
});

get("/api/matters/oae", () => ({
  now: period(0, 0.02),
  prev: period(7, 0),
  base: period(30, -0.05),
  trend: [0.2, 0.17, 0.15, 0.12, 0.1].map((misread) => ({ misread, rework: 0.06, idle: misread / 3 })),
  leak: [
    { week: ago({ days: 5 }).slice(0, 10), sampled: 40, promised: ["a", "b"], suspect: [cast.pageFour.id] },
  ],
  titles: Object.fromEntries(Object.values(cast).map(({ id, title }) => [id, title])),
  scenes: {
    by: { week: { name: "排下周", n: 4, ok: 3 } },
    n: 4,
    ok: 3,
    stopped: 1,
    tokens: 91_000,
    funnel: { picked: 9, opened: 6, started: 4, ok: 3 },
  },
}));

interface Leftover {
  readonly kind: string;
  readonly category: string;
  readonly key: string;
  readonly title: string;
  readonly ts: string;
  readonly sub: string;
}

const KINDS = { matter: phrase("事项"), event: phrase("变化登记") };

let leftovers: Leftover[] = Object.entries(KINDS).flatMap(([kind, category]) =>
  Array.from({ length: 4 }, (_, i) => ({
    kind,
    category,
    key: `${kind}:${i}`,
    title: `测试${category} ${i + 1}`,
    ts: ago({ days: i + 1 }),
    sub: "测试时留下的",
  })),
);

post("/api/matters/debug/purge-test-data", ({ body }) => {
  const { since, until, mode, dry_run, keys } = fields(
    body,
    { since: "" },
    { until: "", mode: "", dry_run: true, keys: [] as string[] },
  );
  const within = leftovers.filter(({ ts }) => ts >= since && (!until || ts <= until));
  if (mode === "list") {
    const of = (kind: string) => within.filter((one) => one.kind === kind);
    return { groups: Object.entries(KINDS).map(([kind, title]) => ({ kind, title, items: of(kind) })) };
  }
  if (dry_run) return { items: within, not_touched: ["用户数据"] };
  const gone = keys.length > 0 ? within.filter(({ key }) => keys.includes(key)) : within;
  leftovers = leftovers.filter((one) => !gone.includes(one));
  return { backup_dir: "~/.quazel/backup/debug", not_touched: [] };
});
