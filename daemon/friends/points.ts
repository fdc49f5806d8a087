// The owner's points: what missions and the platform have brought, and what they cost. The balance is worked out from the
// entries, so they always agree.
//
//   points.reach {reached}   whether the ledger, which the relay keeps, can be reached

import type { DozuvadaEntry, DozuvadaWallet, Mission, RewardRules } from "../../web/friends/records";
import { friends, many, missions } from "../cast";
import { ago, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { get } from "../http";
import { TERMS } from "./terms";

const PLATFORM = "平台";
/**
 * The winter grant in the ledger and the winter rule in the reward list share this text, so both
 * read the same.
 */
const WINTER = "冬至那天给好友写一句话";
/** What the platform keeps of a settlement. */
const feeOf = (amount: number): number => Math.ceil(amount / 20);

const about = (name: keyof typeof missions) => {
  const { id, title } = missions[name];
  return { mission_id: id, task_title: title };
};

/**
 * The fee is rounded up and taken off before the row is booked, so no separate fee row is needed.
 * A budget of 80 gives a fee of 4 and an amount of 76; 12 gives 1 and 11.
 */
function earned(amount: number): Pick<DozuvadaEntry, "kind" | "amount" | "plat_fee"> {
  const plat_fee = feeOf(amount);
  return { kind: "earn", amount: amount - plat_fee, plat_fee };
}

/**
 * The wallet adds the rows up in this order to get each running balance, so new ones go at the
 * end. Amounts carry their own sign: a freeze already lowers the balance. These rows alone come to
 * 1280.
 */
let entries: DozuvadaEntry[] = [
  { kind: "seed", amount: 500, peer: PLATFORM, memo: "欢迎来到分身互联", ts: ago({ days: 210 }) },
  { kind: "grant", amount: 20, peer: PLATFORM, memo: "上架能力名片", ts: ago({ days: 190 }) },
  { kind: "recharge", amount: 700, peer: PLATFORM, ts: ago({ days: 64 }) },
  { kind: "grant", amount: 50, peer: PLATFORM, memo: "上架新应用", ts: ago({ days: 40 }) },
  { kind: "pay", amount: -15, peer: friends.he.name, ...about("shelf"), ts: ago({ days: 22 }) },
  {
    kind: "refund",
    amount: 15,
    peer: friends.he.name,
    memo: "任务取消，全数退回",
    ...about("shelf"),
    ts: ago({ days: 21 }),
  },
  { kind: "freeze", amount: -25, peer: friends.he.name, ...about("photos"), ts: ago({ days: 18 }) },
  { ...earned(TERMS.booklet.budget), peer: friends.lin.name, ...about("booklet"), ts: ago({ days: 15 }) },
  { kind: "pay", amount: -35, peer: friends.xiaoman.name, ...about("cat"), ts: ago({ days: 10 }) },
  { kind: "fee", amount: -2, peer: PLATFORM, ...about("cat"), ts: ago({ days: 10 }) },
  { kind: "freeze", amount: -40, peer: friends.lin.name, ...about("route"), ts: ago({ days: 7, hours: 2 }) },
  { kind: "freeze", amount: -30, peer: friends.chen.name, ...about("stories"), ts: ago({ days: 6 }) },
  {
    ...earned(TERMS.tickets.budget),
    peer: friends.chen.name,
    ...about("tickets"),
    ts: ago({ days: 5, hours: 22 }),
  },
  { kind: "grant", amount: 50, peer: PLATFORM, memo: "上架新应用", ts: ago({ days: 2 }) },
  { kind: "grant", amount: 5, peer: PLATFORM, memo: WINTER, ts: ago({ days: 1 }) },
];

if (many()) {
  // Budgets run from 20 to 26, so the fee is 1 for 20 and 2 for the others.
  const more = Array.from(
    { length: 2000 },
    (_, n): DozuvadaEntry => ({
      ...earned(20 + (n % 7)),
      peer: friends.lin.name,
      memo: `第 ${n + 1} 次帮忙`,
      ts: ago({ days: 200, hours: -n }),
    }),
  );
  // Index 2 puts them behind the seed and the first grant, which leaves the newest rows at the
  // end.
  entries.splice(2, 0, ...more);
}

/** A mission is paid for; what was put aside for it is released. */
export function settle({ id, title, budget }: Mission, sent: boolean, peer: string): void {
  const booked = { peer, mission_id: id, task_title: title, ts: stamp() };
  if (!sent) {
    entries.push({ ...earned(budget), ...booked });
    return;
  }
  // The freeze is taken out, not offset by another row, or the budget would be charged twice. With
  // 40 frozen, dropping -40 and adding -40 and a fee of -2 lowers the balance by 2. A mission
  // without a freeze loses no row here.
  entries = entries.filter(({ kind, mission_id }) => kind !== "freeze" || mission_id !== id);
  // The payer's fee comes on top of the budget, while an earner's comes out of it. In the fee row
  // the platform stands after the spread, so it replaces the peer.
  entries.push(
    { kind: "pay", amount: -budget, ...booked },
    { kind: "fee", amount: -feeOf(budget), ...booked, peer: PLATFORM },
  );
}

/**
 * Only marks the wallet as stale; the same rows are served either way.
 */
let reached = true;
onPlay("points.reach", (order: { reached: boolean }) => {
  reached = order.reached;
});

/**
 * Thresholds must rise from 0: the level is the number of them reached, and the 0 makes that at
 * least one, even for an empty ledger.
 */
const LEVELS = [
  { title: "初来乍到", threshold: 0 },
  { title: "热心邻居", threshold: 100 },
  { title: "得力帮手", threshold: 300 },
  { title: "众人之友", threshold: 1000 },
];

/** Spending never lowers a level, and what the owner has bought doesn't raise it. */
function reward(): DozuvadaWallet["reward"] {
  const lifetime_earned = entries
    .filter(({ kind }) => kind === "earn" || kind === "grant")
    .reduce((sum, { amount }) => sum + amount, 0);
  // With the rows above, 125 from grants and 87 from missions make 212, which reaches 0 and 100.
  // That is level 2, and LEVELS[2] gives 300 as the next threshold. On the top level there is no
  // further entry, so the next threshold is 0.
  const level = LEVELS.filter(({ threshold }) => threshold <= lifetime_earned).length;
  const next_threshold = LEVELS[level]?.threshold ?? 0;
  return { level, title: LEVELS[level - 1]!.title, lifetime_earned, next_threshold };
}

get("/api/a2a/dozuvada", (): DozuvadaWallet => {
  let balance = 0;
  // Each row is copied, so the running balance never gets into the ledger and can't go out of date
  // when settle removes a freeze.
  const booked = entries.map((entry) => {
    balance += entry.amount;
    return { ...entry, balance_after: balance };
  });
  return { balance, stale: !reached, entries: booked, reward: reward() };
});

const rule = (
  id: string,
  event_type: string,
  amount: number,
  more: Partial<RewardRules["rules"][number]>,
) => ({
  id,
  event_type,
  title: "",
  amount,
  active: true,
  per_fp_limit: 0,
  cooldown_seconds: 0,
  total_budget: 0,
  remaining_budget: 0,
  ...more,
});

get(
  "/api/a2a/reward/rules",
  (): RewardRules => ({
    rules: [
      rule("card", "card_publish", 20, { per_fp_limit: 1 }),
      rule("app", "app_publish", 50, { per_fp_limit: 5, cooldown_seconds: 86_400 }),
      rule("settle", "mission_settle", 2, { cooldown_seconds: 600 }),
      rule("feedback", "feedback_submit", 10, { total_budget: 5000, remaining_budget: 0 }),
      rule("winter", "season", 5, { title: WINTER, per_fp_limit: 1 }),
      rule("invite", "friend_invite", 100, { title: "邀请好友", active: false }),
    ],
    levels: LEVELS,
  }),
);

onBlank(() => {
  entries = [];
});
