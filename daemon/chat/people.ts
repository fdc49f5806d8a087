// Everybody whom the chat page shows, and how many messages wait for the owner in all.

import type { UNREAD } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { ago } from "../clock";
import { bytes, get, reply } from "../http";
import { type Agent, type AgentMessage, agents, agentsUnread, newSegment } from "./agents";
import { samplePhoto } from "./attachments";
import { type FriendMessage, friendsUnread, network, type Person, workBehind } from "./friends";
import { type Group, type GroupMessage, groups, groupsUnread } from "./groups";
import { vozudUnread } from "./history";
import { messageId } from "./messages";

// Counted anew on each request, so the total can't drift from the lists. Muted groups are already
// left out by `groupsUnread`.
get(
  "/api/a2a/unread",
  (): Shaped<typeof UNREAD> => ({
    total: vozudUnread() + friendsUnread() + groupsUnread() + agentsUnread(),
    vozud: vozudUnread(),
  }),
);

type When = Parameters<typeof ago>[0];
/**
 * One line of a conversation. What `from` holds depends on who reads it: a word such as "me" in
 * `friend`, a fingerprint or "self" in `group`, a role in `agent`.
 */
type Said<Message> = [when: When, from: string, body: string, more?: Partial<Message>];

/**
 * These tie a person together across the friends, the group members, `NAMES` and the pictures, so
 * they have to be the same in all of them.
 */
const LIN = "linwan0000000000000000";
const CHEN = "chenyu0000000000000000";
const MAMA = "mama000000000000000000";
const ZHOU = "zhoulaoshi000000000000";
const HE = "heyutong00000000000000";

/**
 * Turns a sample photo into the attachment fields of a message. The size is made up from the
 * scene: scene 6 gives 240,000 + 54,600 = 294,600 bytes.
 */
const photo = (w: number, h: number, scene: number) => {
  const { id, name } = samplePhoto(w, h, scene);
  return { artifact_id: id, artifact_name: name, artifact_size: 240_000 + scene * 9_100 };
};

const file = (id: string, name: string, size: number) => ({
  artifact_id: `file-${id}`,
  artifact_name: name,
  artifact_size: size,
});

/** A friend; "me" is the owner in person, "vozud" the one who answers for them, anybody else the friend. */
function friend(
  fingerprint: string,
  note: string,
  said: readonly Said<FriendMessage>[],
  more: Partial<Person> = {},
): void {
  const messages = said.map(([when, from, body, others]): FriendMessage => {
    const out = from === "me" || from === "vozud";
    // True for "vozud" and "her-vozud" alike. Only the first is also `out` and gets `by`; the
    // second comes in from the friend's side.
    const auto = from.endsWith("vozud");
    // `others` comes last so that a line can add an attachment or mark itself recalled.
    return {
      id: messageId(),
      ts: ago(when),
      dir: out ? "out" : "in",
      body,
      ...(auto && { auto }),
      ...(from === "vozud" && { by: "vozud" }),
      ...others,
    };
  });
  // `more` overrides the defaults before it; without it a friend is offline, confirmed and fully
  // read.
  network.people.push({
    fingerprint,
    note,
    online: false,
    peer_human: false,
    pending_confirm: false,
    not_mutual: false,
    added_at: ago({ days: 200 }),
    vozud_on: true,
    messages,
    unread: 0,
    ...more,
  });
}

friend(
  LIN,
  "林晚",
  [
    [{ days: 6 }, "me", "上次说的那家店叫什么？"],
    [{ days: 5, hours: 23 }, "she", "松间，桥边那家。要提前一天订。"],
    [{ hours: 3 }, "her-vozud", "林晚周六想约你去看展，三点可以吗？"],
    [{ hours: 2, minutes: 59 }, "vozud", "周六下午阿澄没有别的安排，我先记着，等他确认。"],
    [{ minutes: 55 }, "her-vozud", "好的，那周六下午三点可以。"],
    [{ minutes: 54 }, "her-vozud", "她说她去接你，不用开车。"],
  ],
  { online: true, unread: 2 },
);
// Goes by position: 林晚 has to be the first friend added, and her fourth message the one that the
// owner's Vozud wrote. It can't be set any earlier, because the id is made inside `friend`.
workBehind.set(network.people[0]!.messages[3]!.id, [
  "🧠 她问周六下午。先看日历，再看他定的规矩。",
  "🔧 日历 › 周六 14:00–18:00",
  "↩ 返回：没有日程",
  "💬 Agent：约时间可以直接答应，去哪里由他自己定。",
]);

friend(
  CHEN,
  "陈屿",
  [
    [{ days: 2 }, "he", "周日的路线我重新画了一下"],
    [{ days: 1, hours: 2 }, "he", "走这条会不会太晒"],
    [{ days: 1, hours: 1, minutes: 59 }, "he", "", photo(900, 1400, 6)],
  ],
  { online: true, peer_human: true },
);

friend(MAMA, "妈妈", [
  [{ days: 9 }, "she", "天冷了，多穿点"],
  [{ days: 8, hours: 22 }, "me", "穿了穿了"],
  [{ days: 4 }, "she", "这周末回不回来吃饭？你爸买了鱼"],
]);

friend(ZHOU, "周老师（三年二班班主任，兼管课后足球和家长读书角）", [
  [{ days: 11 }, "vozud", "足球课的费用已经交了，回执在附件里。", file("receipt", "回执.pdf", 88_064)],
  [{ days: 11 }, "he", "收到，谢谢！周五记得带护腿板，另外那双新鞋最好先在家穿两天，不然孩子容易磨脚。"],
]);

// The last message is recalled, so the list shows an empty `last_msg` with `last_recalled` true,
// while `msg_count` is still 2.
friend(HE, "何雨桐", [
  [{ days: 15 }, "she", "资料我发你邮箱了"],
  [{ days: 14, hours: 23 }, "she", "发错了，当没看见", { recalled: true }],
]);

friend("laoxu00000000000000000", "房东老许", [[{ days: 40 }, "he", "押金退了，你查一下"]], {
  not_mutual: true,
});
friend("xiaoman000000000000000", "小满", [], { online: true, added_at: ago({ days: 3 }) });
// Sending to this one is refused with 409.
friend("azhe000000000000000000", "阿哲", [], { pending_confirm: true, added_at: ago({ hours: 5 }) });

// The second has neither name nor note, so only the fingerprint tells who is asking.
network.requests = [
  {
    id: "r1",
    name: "乔一",
    from: "qiaoyi0000000000000000",
    note: "读书会上坐你旁边的",
    at: ago({ hours: 2 }),
  },
  { id: "r2", name: "", from: "bd41f7c20000000000000a", note: "", at: ago({ days: 2 }) },
];

/**
 * The members of every group below are drawn from here. Somebody missing here is silently left out
 * of the group, and their messages then have no speaker's name.
 */
const NAMES = { self: "阿澄", [LIN]: "林晚", [CHEN]: "陈屿", [MAMA]: "妈妈", [HE]: "何雨桐" };

function group(
  key: string,
  name: string,
  people: readonly string[],
  said: readonly Said<GroupMessage>[],
  more: Partial<Group> = {},
): void {
  const messages = said.map(([when, from, body, others]): GroupMessage => {
    return { id: messageId(), ts: ago(when), dir: from === "self" ? "out" : "in", from, body, ...others };
  });
  // Keeps the order of `NAMES`, not that of `people`: the book club lists 林晚 before 陈屿 although it
  // is given the other way round.
  const members = Object.fromEntries(Object.entries(NAMES).filter(([one]) => people.includes(one)));
  const settings = { muted: false, left_reason: "", applications: 0, unread: 0 };
  // The key is filled up with zeros to 32 characters, so "hike" becomes "hike" and 28 zeros. Keys
  // must differ, since `groupOf` takes the first match.
  groups.push({ gid: key.padEnd(32, "0"), name, members, messages, ...settings, ...more });
}

group(
  "hike",
  "周末徒步",
  ["self", LIN, CHEN, HE],
  [
    [{ days: 3 }, LIN, "这周日走哪条？"],
    [{ days: 2 }, CHEN, "西边的古道，来回三小时", { by: "vozud" }],
    [{ days: 1, hours: 4 }, "self", "山上有吃的吗"],
    [{ days: 1, hours: 3 }, CHEN, "带够水，山上没有店"],
  ],
);
// Muted, so its 128 unread messages show in its own summary but add nothing to the badges.
group("neighbours", "三号楼邻居互助与闲置交换", ["self", HE], [[{ hours: 6 }, HE, "谁家有梯子借一下"]], {
  muted: true,
  unread: 128,
});
// The one application makes this the only group here with `mine` true.
group(
  "bookclub",
  "读书会筹备",
  ["self", CHEN, LIN],
  [
    [{ days: 5, minutes: 2 }, CHEN, "书单整理好了"],
    [{ days: 5 }, CHEN, "", file("books", "书单.csv", 2_140)],
  ],
  { applications: 1 },
);
group(
  "family",
  "一家人",
  ["self", MAMA],
  [
    [{ days: 8, hours: 1 }, "self", "我周六到"],
    [{ days: 8 }, MAMA, "语音点错了", { recalled: true }],
  ],
);
// Having a reason makes it count as left: it can be read, but sending gets a 403.
group("flat", "合租那几年", ["self", HE], [[{ days: 190 }, HE, "散了散了，常联系"]], {
  left_reason: "dissolved",
});

function agent(
  name: string,
  persona: string,
  said: readonly Said<AgentMessage>[],
  more: Partial<Agent> = {},
): void {
  // The set is made anew in each call, so that agents don't share their work under way.
  const made: Agent = { name, persona, workdir: "", underWay: new Set(), segments: [], ...more };
  newSegment(made).messages = said.map(([when, role, body, others]) => {
    // The cast is needed because `Said` has a plain string in that place; a mistyped role would
    // pass unnoticed.
    return { ts: ago(when), role: role as AgentMessage["role"], body, ...others };
  });
  agents.push(made);
}

agent(
  "译者",
  "中英互译，合同逐条对照，拿不准的地方标出来。",
  [
    [
      { minutes: 72 },
      "owner",
      "把这份合同翻成英文",
      { files: [{ key: "file-contract", name: "合同终稿.pdf", image: false, size: 412_000 }] },
    ],
    [
      { minutes: 33 },
      "agent",
      "合同已经译完，放在附件里。第 7 条「合理期限」我译成了 *within 15 days*，你确认一下。",
      {
        files: [{ key: "file-translated", name: "Contract (EN).pdf", image: false, size: 398_000 }],
        work: [
          "🔧 读文件 › 合同终稿.pdf",
          "↩ 返回：12 页，31 条",
          "🧠 第 7 条没写天数，附件二里有：十五天。",
          "✓ 完成，用时 38 分钟",
        ],
        elapsed_ms: 2_280_000,
        runner: "velagent",
        model: "brivora/均衡",
      },
    ],
  ],
  { workdir: "~/译稿" },
);
// Goes by position, so 译者 must stay the first agent added. Its finished translation is the unread
// message.
agents[0]!.segments[0]!.unread = 1;

agent("账房", "每天记账，月底给我一张图。", [[{ minutes: 41 }, "owner", "把十二月的账先理一遍"]], {
  underWay: new Set([() => {}]),
});
agent("校对", "只挑错字，不改句子。", []);

/**
 * The order matters: a fingerprint's place here picks the pair of colours in the handler below.
 */
const WITH_PICTURE = [LIN, MAMA];

/** A figure in the friend's own colours. Who has no picture gets no content, which browsers don't report. */
get("/api/peeravatar/:fingerprint", ({ params }) => {
  const at = WITH_PICTURE.indexOf(params.fingerprint);
  if (at < 0) return reply(204);
  // Each entry of `WITH_PICTURE` needs a pair here. With a third fingerprint and only two pairs
  // the destructuring would throw, and the `!` keeps the type check from telling.
  const [back, front] = [["#f3dfae", "#8a6431"] as const, ["#f2c9b4", "#7c3a24"] as const][at]!;
  return bytes(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" fill="${back}"/><circle cx="32" cy="25" r="12" fill="${front}"/><path d="M8 64a24 22 0 0 1 48 0z" fill="${front}"/></svg>`,
    { name: "avatar.svg" },
  );
});
// Empty for a friend without a picture, the same ones who get the 204 above.
get("/api/peeravatar/:fingerprint/ver", ({ params }) => ({
  v: WITH_PICTURE.includes(params.fingerprint) ? "1" : "",
}));

/**
 * The two lists in `network` are properties and can be replaced. `groups` and `agents` are
 * constants that other modules import, so they are emptied in place by setting their length.
 */
export function forgetPeople(): void {
  network.people = [];
  network.requests = [];
  groups.length = agents.length = 0;
}
