// How a conversation with a friend goes on: their Vozud answers, or they do, or nobody while they are offline; the owner's
// Vozud answers them unless it is switched off; large files come in parts.
//
//   friends.write    {fingerprint, body, …}                          the friend writes; … are fields of the message
//   friends.online   {fingerprint, online}                           their computer goes or comes back
//   friends.accept   {fingerprint}                                   they accept the owner's request
//   friends.file     {fingerprint, file, size, parts, stallsAt?}     a file sets out, and may get stuck on the way

import { after, stamp } from "../clock";
import { onPlay } from "../controls";
import { Job } from "../jobs";
import { messageId, sampleFile } from "./messages";
import { type FriendMessage, type Person, personOf, workBehind } from "./people";

interface Arrival {
  readonly parts: number;
  readonly job: Job;
  readonly stallsAt?: number;
}

/** What is under way with a friend. */
interface Talk {
  /** After how long of the owner's silence their Vozud takes over again. */
  revert: string;
  /** The Vozuds at work on an answer. */
  theirs?: Job;
  ours?: Job;
  /** What the friend's side has dropped. */
  readonly undelivered: Set<string>;
  /** Attachments on their way here, by message. */
  readonly arriving: Map<string, Arrival>;
  stayOut: () => void;
}

const talks = new WeakMap<Person, Talk>();

export function talkWith(person: Person): Talk {
  const talk = talks.get(person) ?? {
    revert: "2h",
    undelivered: new Set(),
    arriving: new Map(),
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
  const hours = HAND_BACK_HOURS[talk.revert];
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
function hear(person: Person, said: Partial<FriendMessage>): FriendMessage {
  const message: FriendMessage = { id: messageId(), ts: stamp(), dir: "in", body: "", ...said };
  person.messages.push(message);
  person.unread++;
  return message;
}

export const ANSWERING = [
  "🧠 先看 TA 问的是什么，再看阿澄对 TA 的规矩。",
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
    const body = "记下了，阿澄忙完会看到。急的话我现在就叫他。";
    person.messages.push({ id, ts: stamp(), dir: "out", body, auto: true, by: "vozud" });
  });
}

const PART_MS = 1500;

/** An attachment comes in so many parts, and may get stuck. */
export function arrives(
  person: Person,
  id: string,
  parts: number,
  stallsAt?: number,
  partMs = PART_MS,
): void {
  talkWith(person).arriving.set(id, { parts, stallsAt, job: new Job(parts * partMs, () => {}) });
}

export function progressOf(person: Person) {
  const progress: Record<string, { got: number; total: number; stalled: boolean }> = {};
  for (const [id, { parts, job, stallsAt = parts }] of talkWith(person).arriving) {
    const got = Math.min(stallsAt, Math.floor(job.progress * parts));
    if (got < parts) progress[id] = { got, total: parts, stalled: got === stallsAt };
  }
  return progress;
}

type About<Details = object> = Details & { name: string; fingerprint: string };

onPlay("friends.write", ({ fingerprint, ...said }: About<Partial<FriendMessage>>) => {
  const person = personOf(fingerprint);
  if (person.vozud_on) answerThem(person);
  return hear(person, said).id;
});

onPlay("friends.online", ({ fingerprint, online }: About<{ online: boolean }>) => {
  const person = personOf(fingerprint);
  person.online = online;
  if (!online) return;
  for (const [id, { parts, stallsAt }] of talkWith(person).arriving)
    if (stallsAt !== undefined) arrives(person, id, parts);
  const waiting = person.messages.filter(({ status }) => status === "queued");
  for (const message of waiting) delete message.status;
  if (waiting.length > 0) expectAnswer(person);
});

onPlay("friends.accept", ({ fingerprint }: About) => {
  Object.assign(personOf(fingerprint), { pending_confirm: false, online: true });
});

type File = About<{ file: string; size: number; parts: number; stallsAt?: number }>;

onPlay("friends.file", ({ fingerprint, file, size, parts, stallsAt }: File) => {
  const person = personOf(fingerprint);
  const { id } = hear(person, sampleFile(file, file, size));
  arrives(person, id, parts, stallsAt);
  return id;
});
