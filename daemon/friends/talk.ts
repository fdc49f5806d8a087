// How a conversation with a friend goes on: their Vozud answers, or they do, or nobody while they are offline; the owner's
// Vozud answers them unless it is switched off; large files come in parts, and may get stuck.
//
//   friends.write   {fingerprint, body, …}   the friend writes; … are fields of the message

import { owner } from "../cast";
import { after, stamp } from "../clock";
import { onPlay } from "../controls";
import { Job } from "../jobs";
import { messageId } from "./messages";
import { type FriendMessage, network, type Person, personOf, workBehind } from "./people";

interface Arrival {
  readonly got: number;
  readonly total: number;
  readonly stalled: boolean;
}

/** What is under way with a friend. */
interface Talk {
  /** The Vozuds at work on an answer. */
  theirs?: Job;
  ours?: Job;
  /** What the friend's side has dropped. */
  readonly undelivered: Set<string>;
  /** Attachments on their way here, by message. */
  readonly arriving: Record<string, Arrival>;
  stayOut: () => void;
}

const talks = new WeakMap<Person, Talk>();

export function talkWith(person: Person): Talk {
  const talk = talks.get(person) ?? {
    undelivered: new Set(),
    arriving: {},
    stayOut: () => {},
  };
  talks.set(person, talk);
  return talk;
}

const HAND_BACK_HOURS: Record<string, number> = { "2h": 2, "5h": 5, "12h": 12, "24h": 24 };

/** The owner has written or taken over: from now on their silence counts. */
export function ownerIsHere(person: Person): void {
  const talk = talkWith(person);
  talk.stayOut();
  const hours = HAND_BACK_HOURS[person.revert];
  if (person.vozud_on || !hours) return;
  talk.stayOut = after(hours * 3_600_000, () => {
    person.vozud_on = true;
  });
}

/** A message of the owner's sets out. */
export function deliver(person: Person, message: FriendMessage): void {
  person.messages.push(message);
  ownerIsHere(person);
  if (person.not_mutual) talkWith(person).undelivered.add(message.id);
  else if (person.online) expectAnswer(person);
  else message.status = "queued";
}

const SECOND = 1000;
const ANSWERS = ["收到，我转给 TA。", "TA 这会儿在忙，晚点亲自回你。", "好，记下了。"];

/** Whoever answers there takes their time. */
function expectAnswer(person: Person): void {
  const talk = talkWith(person);
  const body = ANSWERS[person.messages.length % ANSWERS.length]!;
  if (person.peer_human) {
    after(9 * SECOND, () => person.online && hear(person, { body: "好的👌" }));
    return;
  }
  talk.theirs?.stop();
  talk.theirs = new Job(5 * SECOND, () => {
    if (person.online) hear(person, { body, auto: true });
  });
}

/** Something comes from the friend's side. */
function hear(person: Person, said: Partial<FriendMessage>): string {
  const message: FriendMessage = { id: messageId(), ts: stamp(), dir: "in", body: "", ...said };
  person.messages.push(message);
  person.unread++;
  return message.id;
}

export const ANSWERING = [
  "🧠 先看 TA 问的是什么，再看主人对 TA 的规矩。",
  "🔧 Wiki › 查「对 TA 的分寸」",
  "↩ 返回：约时间可以直接答应，要花钱的先问",
  "💬 Agent：不花钱，先应下来。",
];

/** The owner's Vozud works on an answer. */
function answerThem(person: Person): void {
  const talk = talkWith(person);
  talk.ours?.stop();
  talk.ours = new Job(2 * SECOND * ANSWERING.length, () => {
    const id = messageId();
    workBehind.set(id, ANSWERING);
    const body = `记下了，${owner.name}忙完会看到。急的话我现在就去叫。`;
    person.messages.push({ id, ts: stamp(), dir: "out", body, auto: true, by: "vozud" });
  });
}

/** Ends whatever the owner's Vozud is working on for friends; how much that was. */
export const stopAnswers = (): number =>
  network.people.filter((person) => talkWith(person).ours?.stop()).length;

onPlay("friends.write", ({ fingerprint, ...said }: Partial<FriendMessage> & { fingerprint: string }) => {
  const person = personOf(fingerprint);
  if (person.vozud_on) answerThem(person);
  return hear(person, said);
});
