// What happens too rarely to wait for: an empty account, a turn that dies, work that takes very long. The owner sees
// them by writing "演示" and the name, tests by playing "chat.next" with the id.

import type { OwnerMsg } from "../../web/chat/records";
import { refuse } from "../http";
import { reminder } from "./cards";

/** The moments at which a turn can be told to stand still. */
export type Moment = "thinking" | "working" | "writing";

export interface Plan {
  /** The lines that the runner prints while it works; without any the answer comes on the spot. */
  readonly steps?: readonly string[];
  /** Said on the spot; the steps follow, and `text` joins the same message when they are done. */
  readonly first?: string;
  /** Nothing when the turn ends without a word. */
  readonly text: string;
  /** Whatever else the answer carries. */
  readonly more?: Partial<OwnerMsg>;
  /** Said of its own accord, a little later. */
  readonly afterwards?: Partial<OwnerMsg>;
  readonly waitsAt?: Moment;
  /** How long it takes for a few characters. */
  readonly wordMs?: number;
  /** The sentence isn't even taken: why, and the code that the panel knows the reason by. */
  readonly refusal?: { code: string; text: string };
}

interface Demonstration {
  readonly id: string;
  readonly name: string;
  readonly plan: Plan;
}

const DEMONSTRATIONS: readonly Demonstration[] = [
  {
    id: "brivora_quota_exhausted",
    name: "余额用完",
    plan: {
      text: "账户余额不足，这一轮没有继续。",
      more: {
        error_kind: "brivora_quota_exhausted",
        error_data: {
          available_grains: -4980,
          available_cny: -4.98,
          estimated_cost_grains: 320,
          estimated_cost_cny: 0.32,
          overdraft_limit_grains: 5000,
          overdraft_limit_cny: 5,
        },
      },
    },
  },
  {
    id: "own_key_quota_exhausted",
    name: "自带 key 用完",
    plan: {
      text: "自带 key 的余额不足，这一轮没有继续。",
      more: {
        error_kind: "own_key_quota_exhausted",
        error_data: { host: "api.models.example", balance: "¥0.02" },
      },
    },
  },
  {
    id: "brivora_unreachable",
    name: "账户连不上",
    plan: {
      text: "模型账户暂时连不上，这一轮没有继续。",
      more: {
        error_kind: "brivora_unreachable",
        error_data: { has_own_key: false, detail: "dial tcp 203.0.113.7:443: i/o timeout" },
      },
    },
  },
  {
    id: "runtime_missing",
    name: "缺运行环境",
    plan: {
      text: "分身的运行环境缺失，暂时办不了事。",
      more: { kind: "system", error_kind: "runtime_missing" },
    },
  },
  {
    id: "chat_no_image",
    name: "看不了图",
    plan: {
      text: "",
      refusal: { code: "chat_no_image", text: "Codex 现在的模型看不了图，可以在「分身的大脑」里换一个。" },
    },
  },
  {
    id: "proactive",
    name: "主动开口",
    plan: {
      text: "好，过几秒我自己来找你。",
      afterwards: {
        body: "对了，你的快递还在驿站，**今晚九点**关门。要我叫个跑腿去取吗？",
        proactive: true,
        quick: ["叫跑腿", "我自己去"],
      },
    },
  },
  {
    id: "system_line",
    name: "系统消息",
    plan: {
      text: "好，马上会有一行。",
      afterwards: { kind: "system", body: "分身换到了新的版本，记忆都在。" },
    },
  },
  {
    id: "reminder",
    name: "提醒卡",
    plan: { text: "有人在等你回话，我提醒你一下。", afterwards: reminder },
  },
  {
    id: "very_long",
    name: "办很久",
    plan: {
      first: "这件要很久，我慢慢来，你随时可以叫停。",
      steps: Array.from({ length: 640 }, (_, i) =>
        i % 4 === 0
          ? `🧠 第 ${i / 4 + 1} 本相册，先看有没有和上一本重复的。`
          : i % 4 === 3
            ? `↩ 返回：${12 + (i % 17)} 张，${i % 5} 张重复`
            : `🔧 相册 › 第 ${Math.floor(i / 4) + 1} 本，${i % 4 === 1 ? "列出照片" : "比对内容"}`,
      ),
      text: "160 本相册都看完了：重复的有 **318 张**，放在「待你确认」里，一张没删。",
    },
  },
  {
    id: "held",
    name: "等我说继续",
    plan: { text: "我先说一半，剩下的等你说「继续」。好了，这是另一半。", waitsAt: "writing" },
  },
  {
    id: "dies",
    name: "突然断掉",
    plan: { steps: ["🧠 先看看手上有什么。", "🔧 终端 › ./run.sh", "↩ 返回：✗ signal: killed"], text: "" },
  },
];

export function demonstration(text: string): Plan | undefined {
  if (!text.includes("演示")) return undefined;
  const names = DEMONSTRATIONS.map(({ name }) => name);
  return (
    DEMONSTRATIONS.find(({ name }) => text.includes(name))?.plan ?? {
      text: "这些我都可以演示，点一个：",
      more: { quick: names.map((name) => `演示：${name}`) },
    }
  );
}

export function demonstrationOf(id: string): Plan {
  const found = DEMONSTRATIONS.find((demonstration) => demonstration.id === id);
  if (!found)
    throw refuse(404, `No such demonstration; there are: ${DEMONSTRATIONS.map(({ id }) => id).join(", ")}`);
  return found.plan;
}
