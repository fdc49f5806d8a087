// The owner's friends, each behind a panel of their own, and what was said with them so far.

import type { FRIENDS } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import type { TaskSummary } from "../../web/friends/records";
import { friends, many, missions, strangers, withDetails } from "../cast";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { known } from "../lists";
import { type Message, messageId, type Said, sampleFile, samplePicture } from "./messages";
import { TERMS } from "./terms";

export interface FriendMessage extends Message {
  /** Written by a Vozud, not by a person. */
  auto?: boolean;
  /**
   * Set for the owner's Vozud only. A friend's Vozud is marked by auto alone.
   */
  by?: "vozud";
  /** "queued" until the friend can be reached again. */
  status?: "queued" | "error";
  type?: "task" | "mission_update";
  task?: TaskSummary;
  /**
   * Ties a message to a mission. An ordinary message can have it without type or task, and the
   * related route of the missions finds it either way.
   */
  quote_mission_id?: string;
  quote_title?: string;
}

export interface Person {
  /**
   * The key by which friends are looked up everywhere, so it can't change, while the note can.
   */
  readonly fingerprint: string;
  note: string;
  /** On their own card. */
  readonly name: string;
  online: boolean;
  /** The friend answers in person. */
  peer_human: boolean;
  /**
   * True from the owner's request until the other side accepts, which askToBeFriends brings about
   * after a delay.
   */
  pending_confirm: boolean;
  /**
   * Like pending_confirm, this keeps a person out of trueFriends.
   */
  not_mutual: boolean;
  added_at: string;
  /** The owner's Vozud answers for them. */
  vozud_on: boolean;
  /** After how long of the owner's silence it takes over again. */
  revert: string;
  protocol: string;
  /**
   * Oldest first. New ones are pushed at the end, and the history search relies on that order.
   */
  messages: FriendMessage[];
  unread: number;
}

type Requests = Shaped<typeof FRIENDS>["requests_in"];

/** How the Vozud came to a message of its own, by the message's id. */
export const workBehind = new Map<string, readonly string[]>();

/** A friend as they are right after the owner added them: nobody answers them in the owner's place. */
export const newFriend = (fingerprint: string, note: string, more: Partial<Person> = {}): Person => ({
  fingerprint,
  note,
  name: note,
  online: false,
  peer_human: false,
  pending_confirm: false,
  not_mutual: false,
  added_at: ago({ days: 200 }),
  vozud_on: false,
  revert: "never",
  protocol: "",
  messages: [],
  unread: 0,
  ...more,
});

/**
 * Says two things at once: whose side a line is from, and whether a person or a Vozud wrote it.
 */
type Speaker = "me" | "vozud" | "friend" | "their vozud";

/**
 * A line may also carry work, which spoken moves to workBehind, so it never becomes part of the
 * message.
 */
type Line = Said<FriendMessage & { work: readonly string[] }, Speaker>;

/**
 * What is left out falls back to ANSWERED and then to the defaults of newFriend.
 */
interface Details extends Partial<Omit<Person, "name">> {
  /** What their own card says, if that isn't what the owner calls them. */
  card?: string;
  said?: readonly Line[];
}

/**
 * Turns a sample line into a message. The default for id runs only when the line brings none, so a
 * line with a fixed id such as "film" uses up no number of the counter.
 */
function spoken([when, from, body, { work, id = messageId(), ...more } = {}]: Line): FriendMessage {
  if (work) workBehind.set(id, work);
  const out = from === "me" || from === "vozud";
  // Matches both "vozud" and "their vozud". For a person this is false, and spreading false adds
  // no field at all.
  const auto = from.endsWith("vozud") && { auto: true };
  const by = from === "vozud" && { by: "vozud" as const };
  // A line from "their vozud" comes out with dir "in", auto true and no by. The line's own fields
  // are spread last, so they override anything worked out here.
  return { id, ts: ago(when), dir: out ? "out" : "in", body, ...auto, ...by, ...more };
}

/** The card that offers a mission. */
const offer = (name: keyof typeof missions) => {
  const { id, title } = missions[name];
  const { goal, acceptance, budget, deadline, steps } = TERMS[name];
  // The status is that of the last step in the terms, so the card shows how far the mission has
  // come, not how it stood when it was offered. The assertion needs each mission to have at least
  // one step.
  const task = { status: steps.at(-1)![0], title, mission_id: id, goal, acceptance, budget, deadline };
  return { type: "task" as const, task, auto: true };
};

/** What has become of a mission. */
export const missionStep = ({ id, title }: { id: string; title: string }, status: string) => ({
  type: "mission_update" as const,
  task: { status, title, mission_id: id },
  quote_mission_id: id,
  quote_title: title,
  auto: true,
});

/**
 * Only the quote fields, with no type or task, so the line stays an ordinary message that points
 * to a mission.
 */
const about = (name: keyof typeof missions) => ({
  quote_mission_id: missions[name].id,
  quote_title: missions[name].title,
});

/**
 * Each friend of the cast needs an entry. Lines must be written from oldest to newest, because
 * spoken converts them in order and nothing sorts them afterwards.
 */
const DETAILS: Record<keyof typeof friends, Details> = {
  lin: {
    online: true,
    unread: 2,
    said: [
      [{ days: 7, hours: 2 }, "vozud", "", offer("route")],
      [{ days: 7 }, "their vozud", "", missionStep(missions.route, "in_progress")],
      [
        { days: 6, hours: 23 },
        "their vozud",
        "林晚走过这条，她建议从**北坡**上：\n\n1. 地铁北口集合\n2. 沿溪走到亭子\n3. 正午前到岭上",
        about("route"),
      ],
      [{ days: 6 }, "me", "上次说的那家店叫什么？"],
      [{ days: 5, hours: 23 }, "friend", "松间，桥边那家。要提前一天订。"],
      [{ hours: 3 }, "their vozud", "林晚周六想约你去看展，三点可以吗？"],
      [
        { hours: 2, minutes: 59 },
        "vozud",
        "周六下午阿澄没有别的安排，我先记着，等他确认。",
        {
          work: [
            "🧠 她问周六下午。先看日历，再看他定的规矩。",
            "🔧 日历 › 周六 14:00–18:00",
            "↩ 返回：没有日程",
            "💬 Agent：约时间可以直接答应，去哪里由他自己定。",
          ],
        },
      ],
      [{ minutes: 55 }, "their vozud", "好的，那周六下午三点可以。"],
      [{ minutes: 54 }, "their vozud", "她说她去接你，不用开车。"],
    ],
  },
  chen: {
    online: true,
    peer_human: true,
    vozud_on: false,
    said: [
      [{ days: 63 }, "friend", "上回白云岭的照片，挑了两张", samplePicture(1200, 800, 2)],
      [{ days: 63 }, "friend", "", samplePicture(900, 1200, 4)],
      [{ days: 62 }, "their vozud", "装备清单整理好了", sampleFile("gear", "徒步装备.xlsx", 18_432)],
      [{ days: 5 }, "their vozud", "", offer("contract")],
      [{ days: 4, hours: 20 }, "vozud", "", missionStep(missions.contract, "in_progress")],
      [{ days: 4 }, "vozud", "", missionStep(missions.contract, "delivered")],
      [{ days: 3, hours: 2 }, "me", "> 陈屿：周日几点集合？\n\n七点半，地铁北口"],
      [
        { days: 2, hours: 1 },
        "friend",
        "上次的录像，有点大，慢慢收",
        { id: "film", ...sampleFile("film", "白云岭全程.mp4", 348_000_000) },
      ],
      [{ days: 2, minutes: 40 }, "friend", "项目\t合计\t每人\n车费\t480\t120\n午饭\t392\t98"],
      [{ days: 2, minutes: 39 }, "friend", "下回哪天走？\n12. 30 周三\n12. 31 周四\n1. 2 周六"],
      [{ days: 2 }, "friend", "周日的路线我重新画了一下"],
      [{ days: 1, hours: 23 }, "friend", "画在这儿了：https://maps.example/baiyun?from=metro-north"],
      [{ days: 1, hours: 2 }, "friend", "走这条会不会太晒"],
      [{ days: 1, hours: 1, minutes: 59 }, "friend", "", samplePicture(900, 1400, 6)],
    ],
  },
  mama: {
    said: [
      [{ days: 9 }, "friend", "天冷了，多穿点"],
      [{ days: 8, hours: 22 }, "me", "穿了穿了"],
      [{ days: 5 }, "friend", "回来带点东西：牛奶*2 鸡蛋*30 酱油*1"],
      [{ days: 4 }, "friend", "这周末回不回来吃饭？你爸买了鱼"],
    ],
  },
  zhou: {
    vozud_on: false,
    said: [
      [
        { days: 11 },
        "vozud",
        "足球课的费用已经交了，回执在附件里。",
        sampleFile("receipt", "回执.pdf", 88_064),
      ],
      [
        { days: 11 },
        "friend",
        "收到，谢谢！周五记得带护腿板，另外那双新鞋最好先在家穿两天，不然孩子容易磨脚。",
      ],
      [{ days: 10, hours: 21 }, "friend", "还没交回执的：王*明、李*华、欧阳*\n明天放学前交给我就行"],
      [{ days: 10, hours: 20 }, "me", "好的老师，护腿板已经备好了。", { status: "queued" }],
    ],
  },
  he: {
    said: [
      [{ days: 18 }, "vozud", "", offer("photos")],
      [{ days: 17 }, "their vozud", "", missionStep(missions.photos, "delivered")],
      [{ days: 16, hours: 3 }, "vozud", "", missionStep(missions.photos, "rework")],
      [{ days: 16, hours: 2 }, "friend", "三百张挑二十张，眼睛都花了 >_<"],
      [{ days: 16, hours: 1 }, "friend", "-_-"],
      [{ days: 16 }, "friend", "说笑的，晚上重新挑 (*^_^*)"],
      [{ days: 15, hours: 1 }, "me", "租房合同的扫描件还在你那儿吗？", { status: "error" }],
      [{ days: 15 }, "friend", "资料我发你邮箱了"],
      [{ days: 14, hours: 23 }, "friend", "发错了，当没看见", { recalled: true }],
    ],
  },
  xu: {
    not_mutual: true,
    vozud_on: false,
    said: [
      [{ days: 40 }, "friend", "押金退了，你查一下"],
      [{ days: 39 }, "me", "收到了，多谢这几年的照应", { id: "thanks" }],
    ],
  },
  xiaoman: { card: "叶小满", online: true, added_at: ago({ days: 3 }) },
  azhe: { pending_confirm: true, added_at: ago({ hours: 5 }) },
};

/** The owner leaves them to their Vozud. */
const ANSWERED = { vozud_on: true, revert: "2h" };

/**
 * Other modules share this object and read its fields anew each time, so a whole list can be
 * replaced by assigning to it. For the people, later spreads win: ANSWERED turns the Vozud on, and
 * an entry with vozud_on false turns it off again. The note is the name the owner uses, while
 * card, where given, becomes the name on their own card.
 */
export const network = {
  people: withDetails(friends, DETAILS).map(
    ({ fingerprint, name, about: _about, card = name, said = [], ...more }) =>
      newFriend(fingerprint, name, { ...ANSWERED, name: card, messages: said.map(spoken), ...more }),
  ),
  requests: [
    {
      id: "r1",
      name: strangers.qiao.name,
      from: strangers.qiao.fingerprint,
      note: strangers.qiao.about,
      at: ago({ hours: 2 }),
    },
    { id: "r2", name: "", from: "bd41f7c20000000000000a", note: "", at: ago({ days: 2 }) },
  ] as Requests,
  /** Whether the owner takes part at all. */
  joined: true,
  protocol: "约时间可以直接答应，要花钱的先问我。",
};

/**
 * Spreading the string gives an array with one surname per character.
 */
const SURNAMES = [..."赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦尤许"];
const GIVEN = ["一诺", "子墨", "思源", "雨桐", "浩然", "安", "晓峰", "若兰", "明", "嘉禾"];

if (many()) {
  // Counts on from the friends already there, so the list ends at 2000 in all.
  for (let n = network.people.length; n < 2000; n++) {
    // The surname changes with each person and the given name after every eight, so the two don't
    // move in step. For n = 100 that is surname 0 and given name 12 % 10 = 2, which makes 赵思源.
    const name = SURNAMES[n % SURNAMES.length]! + GIVEN[(n >> 3) % GIVEN.length]!;
    // Every third person has said one thing, n hours ago, so the further down the list, the older
    // the message. The others have no messages at all.
    const said: FriendMessage[] =
      n % 3 === 0 ? [spoken([{ hours: n }, "friend", `我是${name}，上次见过的。`])] : [];
    // Five letters and seventeen digits make the 22 characters that a card's fingerprint must
    // have. The number behind the note keeps people with the same name apart.
    network.people.push(
      newFriend(`crowd${String(n).padStart(17, "0")}`, `${name} ${n}`, { ...ANSWERED, messages: said }),
    );
  }
  const mama = network.people.find(({ fingerprint }) => fingerprint === friends.mama.fingerprint)!;
  // One line every 40 minutes, ending 40 minutes before the ten-day mark. The first is 200,000
  // minutes before that mark, nearly 139 days. All of them are older than her other messages,
  // which begin nine days ago.
  const earlier = Array.from({ length: 5000 }, (_, n): Line => {
    // The four speakers take turns, so both sides and both kinds of writer appear throughout.
    const from = (["friend", "me", "vozud", "their vozud"] as const)[n % 4]!;
    return [{ days: 10, minutes: (5000 - n) * 40 }, from, `第 ${n + 1} 句：今天吃了什么，天冷不冷。`];
  });
  // Put in front, since they are older and the list has to stay in order of time.
  mama.messages.unshift(...earlier.map(spoken));
}

/**
 * For callers that need the friend to exist. Where a stranger is a normal case, as on the home
 * pages, network.people is searched directly instead.
 */
export function personOf(fingerprint: string): Person {
  return known(
    network.people.find((friend) => friend.fingerprint === fingerprint),
    "没有这位好友",
  );
}

/** Those who are friends on both sides, and can be let into something. */
export const trueFriends = (): Person[] =>
  network.people.filter(({ pending_confirm, not_mutual }) => !pending_confirm && !not_mutual);

/**
 * Takes in everyone on the list, including those who are pending or not mutual.
 */
export const friendsUnread = (): number => network.people.reduce((sum, { unread }) => sum + unread, 0);

onBlank(() => {
  // Assigning new arrays is enough here, unlike with the agents, because readers reach the list
  // through network.
  network.people = [];
  network.requests = [];
});
