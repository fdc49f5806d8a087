// Whatever somebody has sent, from the moment it leaves its composer until the history of its conversation holds it. Each
// message is here once, in one state, and nothing but this file changes it:
//
//   composer ─take→ waiting → leaving ─answer→ taken ─read→ gone
//                                ├─no answer→ unsure ─history→ gone, or refused
//                                └─refusal──→ refused ─composer free→ back ─erased→ refused, and stays
//                                             refused, back ─重试→ waiting
//
// A kind of conversation only says how one request goes out, and what its history holds:
//
//   channel("g", { apart: true, post: (message) => say(…), history: async (to) => ownWordsIn(await read(to)) });
//
// and its composer sends with `chatSend`. Whether a message has arrived is found out in arrivals.ts, and what its owner hears of
// a refusal stands in refusals.ts. The words survive a reload (outbox-store.ts), the files don't.

import { onceEach } from "../../core/asking";
import { beginAnother, byName, type Exposed, expose, PATIENCE_MS } from "../../core/by-name";
import { chatAutoGrow, endWord } from "../../core/input/typing";
import type { Markup } from "../../core/markup";
import { isDefinite, isMissing, untilBack } from "../../core/requests/daemon";
import { askBeforeReload } from "../../core/requests/unsaved";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { inputOnScreen } from "../composer/composer";
import {
  chatDraftGet,
  chatDraftMove,
  chatDraftPut,
  chatDraftSaid,
  chatDraftTaken,
  composersOf,
  onComposer,
} from "../composer/drafts";
import { fieldsOf, isFree, isOnScreen, isWriting, WRITES_MS } from "../composer/free";
import {
  forgetHistory,
  type History,
  historyIn,
  noteHistory,
  nothingSaidIn,
  onHistory,
} from "../composer/history";
import { inOrder } from "../composer/in-order";
import { partAfter, partIn, rewrite, without, writeBack } from "../composer/part";
import { pcQuoteBack, pcQuoteDrop, pcQuoteTake } from "../composer/quote-chip";
import { chatFailKind } from "../composer/send-failures";
import {
  chatImgClear,
  chatImgDrop,
  chatImgHolds,
  chatImgSnapshot,
  fillTray,
  type TrayItem,
  trayOf,
} from "../composer/tray";
import { findFirstMessages, isAskedFor } from "../conversation/new-conversations";
import { redrawConversation, refreshConversation } from "../conversation/view";
import { agentOf, chatDraftKey, isNameOf, partnerOf } from "../people/conversations";
import { isOut, mayBeThere, placesIn, reaches } from "./arrivals";
import {
  followPages,
  type KeptMessage,
  keep,
  keptElsewhere,
  takeOver,
  takeOverEarlier,
} from "./outbox-store";
import { refusalWords, Shut } from "./refusals";

type State = KeptMessage["state"];

export interface Message extends KeptMessage {
  /** Empty after a reload, which loses them. */
  files: readonly TrayItem[];
  /** What its composer keeps them in. */
  readonly tray: string;
  /** Ends its request. */
  readonly stop: AbortController;
  /** The other files of the same message, where each goes out by itself. */
  rest?: Message;
  /** Joins the messages of one send. */
  batch?: string;
  /** What was said in one go, before its files went apart. */
  whole?: Message | undefined;
  /** When the daemon has taken it. */
  takenAt?: number;
  /** From when on it is lost if the history doesn't hold it. */
  due: number;
  /** It goes out once more, and its row says so. */
  isAgain?: boolean;
  /** Its conversation wasn't open, and perhaps nobody can write there. */
  isUnseen?: boolean;
  /** Its conversation is still to be begun: the key that stands for it until then. */
  waitsFor?: string | undefined;
  answer?: unknown;
  /** What its request ended with, when that was no answer. */
  failure?: unknown;
  /** Its page is gone, and with it its request. */
  isLeftOver?: boolean;
  /** Its conversation is gone, and another one has taken its place. */
  isMoved?: boolean;
  /** Its owner knows why it was refused: its row goes for as long as its composer has it back. */
  isTold?: boolean;
}

/** Where a message may go from each state. Its history, or its owner, takes it out of any. */
const NEXT: Readonly<Record<State, readonly State[]>> = {
  waiting: ["leaving", "refused"],
  leaving: ["taken", "unsure", "refused"],
  unsure: ["taken", "refused"],
  taken: ["refused"],
  refused: ["back", "waiting"],
  back: ["refused", "waiting"],
};

/** All that a kind of conversation says. */
export interface Channel {
  /** One request, which the daemon takes or refuses as a whole. */
  post(message: Message, stop: AbortSignal): Promise<unknown>;
  /** Has it heard there, whichever other one was opened since anybody has looked. */
  hearsThere?(to: string): Promise<unknown>;
  /** What was said there last, so many messages, to find out about a lost answer. */
  history(to: string, limit?: number): Promise<History>;
  /** It was taken. */
  taken?(answer: unknown, to: string): void;
  /** Each file is a message of its own. */
  readonly apart?: boolean;
  /** The conversation shows those of one send as one message. */
  readonly joins?: boolean;
  /** What is said there is shown elsewhere: nobody reads it under this name. */
  readonly isAside?: boolean;
  /** 重试 stands below it also while its composer has it back. */
  readonly again?: boolean;
  /** What was refused stays where it was said. */
  stays?(failure: unknown): boolean;
  /** Says why it was refused, in place of a row. */
  says?(failure: unknown): string | undefined;
  /** The history shows whatever was taken, word for word and within this time, or it is lost. */
  readonly showsWithin?: number;
  /** Says that it is. */
  lost?(isBack: boolean): string;
  /** Stands below it in place of the reason. */
  hint?(why: string): Markup | undefined;
}

const channels = new Map<string, Channel>();
const channelOf = (to: string) => channels.get(to.split(":", 1)[0]!);

const awaited = new Set<() => void>();

/** Its folder is still on its way. */
async function channelLoads(to: string): Promise<Channel> {
  while (!channelOf(to)) await new Promise<void>((goOn) => awaited.add(goOn));
  return channelOf(to)!;
}

/** For conversations whose names begin like this. */
export function channel(kind: string, how: Channel): void {
  channels.set(kind, how);
  for (const goOn of awaited) goOn();
  for (const message of messages) if (channelOf(message.to) === how) findOut(message);
}

let messages: readonly Message[] = [];

let sentAt = 0;
/** When the owner last sent anything: the next seconds are read more often. */
export const lastSentAt = (): number => sentAt;

/** What was said in a conversation and isn't in its history yet, in its order. */
export const sentTo = (to: string): readonly Message[] => messages.filter((message) => message.to === to);

/** What other pages were sending there. One that has crashed may have sent it, and a second window may be at it. */
export const sentElsewhere = (to: string): readonly KeptMessage[] => {
  const theirs = keptElsewhere().filter((message) => message.to === to);
  const history = historyIn(to);
  return history ? theirs.filter((one) => !placesIn(history, [one], channelOf(to)).has(one)) : theirs;
};

// Nothing was said in a conversation until its first message has arrived.
findFirstMessages(() => messages.filter(({ isFirst }) => isFirst).map(({ to }) => to));

function changed(): void {
  keep(messages);
  // The conversation may be in the middle of being drawn.
  queueMicrotask(redrawConversation);
}

function enter(message: Message, state: State): boolean {
  if (!messages.includes(message) || !NEXT[message.state].includes(state)) return false;
  message.state = state;
  changed();
  return true;
}

/** It is in the history, in the composer, or not wanted any more. */
function forget(...gone: readonly Message[]): void {
  messages = messages.filter((message) => !gone.includes(message));
  changed();
}

/** From then on a message no longer looks as if it had arrived. */
export const SLOW_MS = 3000;

const newId = () => Date.now().toString(36) + Math.random().toString(36).slice(2, 8).padEnd(6, "0");

interface Taking {
  /** Stands in front of the words; without it the quote of the composer. */
  readonly before?: string;
  /** What of it comes back with them. */
  readonly back?: string;
  readonly about?: object;
}

/** Takes what a composer holds, all of it at once. Null when there is nothing to say. */
export function take(
  input: HTMLTextAreaElement,
  { before, back = before, about }: Taking = {},
): Message | null {
  endWord(input);
  const typed = input.value;
  const tray = trayOf(input);
  const files = chatImgSnapshot(tray);
  if (!typed.trim() && files.length === 0) return null;
  const to = input.dataset.draftKey ?? "";
  const quote = before ?? pcQuoteTake(input);
  // Words that go without their composer leave it as it is (`aside`).
  const isComposer = input.isConnected;
  const had = isComposer ? sentTo(to).find(({ state }) => state === "back") : undefined;
  const message = made(
    {
      to,
      body: quote + typed.trim(),
      words: (back ?? quote) + typed,
      names: namesOf(files),
      about: about ?? (had?.isQuoted ? undefined : had?.about),
    },
    files,
    tray,
  );
  sentAt = message.since;
  // What its composer had back goes along.
  if (isComposer) {
    messages = messages.filter((one) => one !== had);
    chatDraftTaken(to);
  }
  messages = [...messages, message];
  changed();
  input.value = "";
  chatAutoGrow(input);
  chatImgClear(tray);
  putBack();
  // Whatever the composer holds next is another message, for which the same button is pressed again.
  beginAnother();
  return message;
}

const namesOf = (files: readonly TrayItem[]) => files.map(({ name }) => name || t("附件"));

function made(
  said: Pick<KeptMessage, "to" | "body" | "words" | "names"> & Partial<KeptMessage>,
  files: readonly TrayItem[],
  tray: string,
): Message {
  // While nothing can be read, nothing else draws its row again, or that of its conversation in the lists.
  setTimeout(() => {
    redrawConversation();
    byName.mRenderChat?.();
    byName.a2aRenderList?.();
  }, SLOW_MS + 100);
  return {
    id: newId(),
    since: Date.now(),
    state: "waiting",
    isFirst: nothingSaidIn(said.to) || undefined,
    ...said,
    files,
    tray,
    stop: new AbortController(),
    due: Number.POSITIVE_INFINITY,
  };
}

/** Sends what the composer on the screen holds. */
export async function chatSend(): Promise<void> {
  const input = inputOnScreen();
  const message = input && take(input);
  if (message) await send(message);
}

/** Words for a conversation that go without its composer, and leave that as it is. */
export function aside(to: string, words: string): HTMLTextAreaElement {
  const input = document.createElement("textarea");
  input.value = words;
  input.dataset.draftKey = to;
  return input;
}

/** Says something in a conversation that isn't open yet. With `waits` it is still to be begun. */
export function sayUnseen(to: string, words: string, waits: boolean): void {
  const message = take(aside(to, words))!;
  message.isUnseen = true;
  if (waits) message.waitsFor = to;
  else send(message);
}

/** A conversation has begun, and `to` is its key; or it hasn't: then what was said there is a draft. */
export function release(unnamed: string, to?: string): void {
  for (const message of messages.filter((one) => one.waitsFor === unnamed && one.state === "waiting")) {
    message.waitsFor = undefined;
    // Another conversation may have been taken for it meanwhile.
    if (to) send(Object.assign(message, { to }));
    else refuse(Object.assign(message, { isMoved: true }));
  }
}

/** How long the next message waits for an answer that doesn't come. An upload takes as long as it takes. */
const HANGS_MS = 3000;
const UPLOAD_HANGS_MS = 60_000;

/**
 * What leaves in one order. An agent hears its owner only in its current conversation, so this is one for all of them, also for
 * the wish to make another one the current one (switching.ts).
 */
const lineOf = (to: string): string => (agentOf(partnerOf(to)) ? partnerOf(to) : to);

/** Whether files for an agent hold up its other conversations. */
export const takesFiles = (partner: string): boolean =>
  agentOf(partner) !== "" &&
  messages.some(
    ({ to, files, state }) =>
      files.length > 0 && partnerOf(to) === partner && /^(waiting|leaving)$/.test(state),
  );

/** What the daemon has answered; null when it hasn't taken the message. */
export type Answer = { readonly answer: unknown } | null;

/** Sends a message when those before it have arrived. If it doesn't arrive, its owner knows why by then. */
export async function send(message: Message): Promise<Answer> {
  const { to, files } = message;
  // An answer to a reminder or to a post leaves the conversation where its owner reads it.
  redrawConversation(!channelOf(to)?.isAside);
  const how = channelOf(to) ?? (await channelLoads(to));
  const hangsMs = files.length > 0 || message.isUnseen ? UPLOAD_HANGS_MS : HANGS_MS;
  const last = await inOrder(lineOf(to), () => leave(message, how), hangsMs);
  if (last.state === "unsure") await findOut(last);
  if (isOnScreen(last.to)) await refreshConversation();
  return isOut(last) ? { answer: last.answer } : null;
}

/** Returns what has left last: all of it, or the part that broke off. */
async function leave(message: Message, how: Channel): Promise<Message> {
  await Promise.all(message.files.map(({ read }) => read));
  if (how.apart && message.files.length > 1) {
    message.batch ??= `b${newId()}-${message.files.length}`;
    if (how.joins) message.whole = { ...message };
  }
  for (let part = message; ; part = part.rest) {
    if (how.apart) cutOff(part);
    await request(part, how);
    // What is behind it in the same message waits until that is clear.
    if (part.rest && part.state === "unsure") await findOut(part);
    if (!part.rest) return part;
  }
}

/** Leaves the first file in a message, and the others in one behind it, which waits. */
function cutOff(message: Message): void {
  const [first, ...others] = message.files;
  if (!first || others.length === 0) return;
  const { to, tray, isAgain, batch, whole } = message;
  const rest = made({ to, body: "", words: "", names: namesOf(others) }, others, tray);
  message.rest = Object.assign(rest, { isAgain, batch, whole });
  Object.assign(message, { files: [first], names: namesOf([first]) });
  messages = messages.flatMap((one) => (one === message ? [one, rest] : one));
  changed();
}

/** The first files of a message are being recalled: those that still wait don't follow. */
export function callOff(batch: string): void {
  const parts = messages.filter(({ whole }) => whole?.batch === batch);
  for (const part of parts) if (part.rest?.state === "waiting") part.rest = undefined;
  forget(...parts.filter(({ state }) => state === "waiting"));
}

/** They are one message again. */
function joinRest(message: Message): void {
  const { rest, files, names } = message;
  if (!rest) return;
  Object.assign(message, {
    files: [...files, ...rest.files],
    names: [...names, ...rest.names],
    rest: undefined,
  });
  forget(rest);
}

/**
 * What was there before is no proof, so it has to be known. Where nobody has looked yet it also has to be clear that the owner
 * may write there; returns why not.
 */
async function getToKnow({ to, isUnseen }: Message, how: Channel): Promise<unknown> {
  const read = async () => {
    const history = await how.history(to);
    noteHistory(to, history);
    return isUnseen && history.isShut ? new Shut() : undefined;
  };
  if (!isUnseen) {
    try {
      await how.hearsThere?.(to);
    } catch (failure) {
      return failure;
    }
    // A page that closes breaks its connections first, and nothing may follow then.
    return Promise.race([read().catch(() => wait(0)), wait(HANGS_MS)]);
  }
  for (let looks = 1; ; looks++) {
    try {
      return await read();
    } catch (failure) {
      if (looks === LOOKS) return failure;
      await untilBack(LOOKS_EVERY_MS);
    }
  }
}

const LOOKS = 3;

async function request(message: Message, how: Channel): Promise<void> {
  // Nobody reads it under this name, so the same words may have been said there since.
  if (how.isAside) forgetHistory(message.to);
  const isKnown = historyIn(message.to) && !message.isUnseen;
  const why = isKnown ? undefined : await getToKnow(message, how);
  if (why) return refuse(message, why);
  message.from = historyIn(message.to)?.end;
  if (!enter(message, "leaving")) return;
  const isDue = () => {
    message.due = Date.now() + (how.showsWithin ?? LOST_AFTER_MS);
  };
  // Only once its files are there can the history be expected to hold it.
  if (how.showsWithin && message.files.length === 0) {
    isDue();
    findOut(message);
  }
  try {
    message.answer = await how.post(message, message.stop.signal);
    isDue();
    isTaken(message);
    how.taken?.(message.answer, message.to);
    if (how.showsWithin) findOut(message);
  } catch (failure) {
    if (isDefinite(failure)) return refuse(message, failure);
    isDue();
    message.failure = failure;
    enter(message, "unsure");
    // A page that closes breaks its connections first, and nothing may follow then.
    await untilBack();
  }
}

function isTaken(message: Message): void {
  message.takenAt = performance.now();
  if (enter(message, "taken")) chatDraftSaid(message.to, message.words);
  if (channelOf(message.to)?.isAside) forget(message);
}

/** How long a message that got no answer may be missing from the history. The daemon may be busy with it for a moment. */
const LOST_AFTER_MS = 4000;
const LOOKS_EVERY_MS = 2000;
/** Where the history has to show all that was taken, reads of the conversation usually come first. */
const LOOKS_SELDOM_MS = 5000;

const wait = (ms: number) => new Promise<void>((over) => setTimeout(over, ms));

/** Only the history can tell what has become of it. */
const findOut = onceEach(lookFor);

const MORE = 50;

/** What was said last, as far back as the message can stand. */
async function historyFor(message: Message, how: Channel): Promise<History> {
  const history = await how.history(message.to);
  return reaches(history, message) ? history : how.history(message.to, history.end - message.from! + MORE);
}

const isInDoubt = (message: Message) => messages.includes(message) && isOut(message);

/** A conversation that isn't there any more holds nothing. Any other read that fails proves nothing. */
const whenUnread = (failure: unknown): History | undefined =>
  isMissing(failure) ? { end: 0, said: [] } : undefined;

async function lookFor(message: Message): Promise<void> {
  const how = channelOf(message.to) ?? (await channelLoads(message.to));
  if (how.showsWithin) await wait(LOOKS_SELDOM_MS);
  while (isInDoubt(message)) {
    await untilBack();
    const history = await historyFor(message, how).catch(whenUnread);
    if (!isInDoubt(message)) return;
    if (history && placesIn(history, sentTo(message.to), how).has(message)) return isTaken(message);
    const lateMs = Date.now() - message.due;
    const isLost = history && (message.isLeftOver || (lateMs > 0 && !history.isBusy));
    if (isLost) refuse(message, message.failure);
    else if (!history && lateMs > PATIENCE_MS) refuse(message, message.failure, "unread");
    else await wait(how.showsWithin ? LOOKS_SELDOM_MS : LOOKS_EVERY_MS);
  }
}

/** What was written before anybody knew which conversation with somebody is the current one goes on in that. */
function nameWaiting(to: string): void {
  const unnamed = chatDraftKey(partnerOf(to));
  const isWaiting = chatDraftGet(unnamed) !== "" || sentTo(unnamed).length > 0;
  if (isWaiting && isNameOf(to, unnamed) && !isAskedFor(unnamed) && composersOf(unnamed).length === 0)
    chatDraftMove(unnamed, to);
}

/** The history was read, and shows by itself what it holds. */
onHistory((to, history, asked) => {
  adopt();
  nameWaiting(to);
  const sent = sentTo(to).filter(mayBeThere);
  const places = placesIn(history, sent, channelOf(to));
  for (const message of sent) {
    const { state, takenAt = 0, isLeftOver } = message;
    const isLater = takenAt < asked && !channelOf(to)?.showsWithin;
    const isShown = state === "taken" && (isLater || !reaches(history, message));
    if (places.has(message) || isShown) hasArrived(message);
    else if (!reaches(history, message)) continue;
    else if (isLeftOver && isInDoubt(message)) refuse(message);
    message.from = history.end;
  }
  if (sent.length === 0) return;
  keep(messages);
  putBack();
});

function hasArrived(message: Message): void {
  if (takeOut(message)) toast("刚才那句其实送到了，已经从输入框里拿掉");
  if (message.state !== "taken") chatDraftSaid(message.to, message.words);
  forget(message);
  // Those behind it needn't wait for an answer that doesn't come.
  setTimeout(() => message.stop.abort(), HANGS_MS);
}

/** Takes out of its composer what came back and was left as it was. Says whether there was any. */
function takeOut({ state, to, words, files, part, isQuoted }: Message): boolean {
  if (state !== "back") return false;
  chatImgDrop(files);
  if (isQuoted) pcQuoteDrop(to);
  if (part?.text !== words) return files.length > 0;
  const [input] = fieldsOf(to);
  const value = input?.value ?? chatDraftGet(to);
  const rest = without(partIn(part, value), value);
  if (input) rewrite(input, rest);
  else chatDraftPut(to, rest);
  return true;
}

/** It won't leave any more: its words are back in the composer as soon as that is free, or stay where they were said. */
function refuse(message: Message, failure?: unknown, kind: string = chatFailKind(failure)): void {
  const { isAgain, isMoved, isLeftOver, isTold } = message;
  if (!enter(message, "refused")) return;
  message.stop.abort();
  joinRest(message);
  const how = channelOf(message.to);
  const says = kind === "unread" ? undefined : how?.says?.(failure);
  const whole = message.files.filter(({ b64 }) => b64);
  Object.assign(message, {
    why: { kind, text: failure && kind === "other" ? messageOf(failure) : "" },
    mayArrive: !failure || !isDefinite(failure),
    stays: !isLeftOver && !(failure instanceof Shut) && how?.stays?.(failure) === true,
    isTold: says !== undefined || isMoved || isTold || failure instanceof Shut,
    isAgain: false,
    isLeftOver: false,
    whole: undefined,
    ...(message.files.length > whole.length && { files: whole, names: namesOf(whole) }),
  });
  putBack();
  changed();
  if (isMoved || isLeftOver) return;
  const words = refusalWords(message, how ?? {}, failure, says, isAgain);
  if (words) toast(words, "error");
}

/** Whether it goes back into its composer by itself. */
export const willBeBack = ({ state, stays, words, files }: Message): boolean =>
  state === "refused" && !stays && (words !== "" || files.length > 0);

/** Called whenever a composer may have become free. The words and the files of a message go back together, or not yet. */
export function putBack(): void {
  for (const message of messages.filter(willBeBack)) {
    const { to } = message;
    // What its page had sent before comes back first, or has arrived.
    const first = messages.find((one) => one.to === to && one.isLeftOver);
    if (first || !isFree(to)) continue;
    // Nothing else may happen there for a while.
    if (isWriting(to)) setTimeout(putBack, WRITES_MS);
    else if (enter(message, "back")) fillIn(message);
  }
}

function fillIn(message: Message): void {
  const { to, words, files, tray } = message;
  const text = pcQuoteBack(to, words, message.about);
  Object.assign(message, { words: text, isQuoted: text !== words, part: { whole: text, at: 0, text } });
  if (files.length > 0) fillTray({ key: tray, conversation: to }, files);
  const [input] = fieldsOf(to);
  if (text && input) writeBack(input, text);
  else if (text) chatDraftPut(to, text);
  keep(messages);
}

/** What a composer has back is the same message for as long as anything of it is left there. */
function follow(input: HTMLTextAreaElement, partNow: typeof partAfter): void {
  for (const message of sentTo(input.dataset.draftKey ?? "")) {
    const { state, words, files, part } = message;
    if (state !== "back" || !part) continue;
    message.part = partNow(part, input);
    const isLeft = words ? message.part.text !== "" : files.some(chatImgHolds);
    if (isLeft) continue;
    chatImgDrop(files);
    if (message.isQuoted) pcQuoteDrop(message.to);
    message.stays = true;
    // Nobody would see it again where there is no conversation.
    if (channelOf(message.to)?.isAside) forget(message);
    else enter(message, "refused");
  }
}

document.addEventListener("input", ({ target }) => {
  if (target instanceof HTMLTextAreaElement) follow(target, partAfter);
  putBack();
});

onComposer({
  serves(input) {
    if (!input.disabled) follow(input, (part, { value }) => partIn(part, value));
    putBack();
  },
  saidElsewhere(to, isIt) {
    forget(...sentTo(to).filter(({ state, words }) => state === "back" && isIt(words)));
  },
  moved(from, to) {
    const isName = to.startsWith(`${from}:`);
    for (const message of sentTo(from)) {
      message.to = to;
      if (isName) continue;
      // It can't be found in the conversation that takes its place, and the reason was that of the one before.
      Object.assign(message, { from: undefined, isTold: true, isMoved: true });
      if (message.state === "waiting") refuse(message);
      if (message.why) message.why = { kind: "other", text: "" };
    }
    for (const input of composersOf(to)) follow(input, (part, { value }) => partIn(part, value));
    changed();
  },
});

/** 重试 stands below whatever its composer hasn't back, and where its kind says so below that, too. */
export function canGoAgain({ to, state, body, files, isAgain }: Message): boolean {
  const isOffered = state === "refused" || isAgain || channelOf(to)?.again;
  return !!isOffered && (body !== "" || files.length > 0);
}

export const hintFor = ({ to, why }: Message): Markup | undefined => channelOf(to)?.hint?.(why?.text ?? "");

/** A refused message goes out once more, exactly as it stands in the conversation. */
async function chatSendAgain(id: string): Promise<void> {
  const message = messages.find((one) => one.id === id);
  if (!message || !NEXT[message.state].includes("waiting")) return;
  takeOut(message);
  enter(message, "waiting");
  Object.assign(message, {
    stop: new AbortController(),
    due: Number.POSITIVE_INFINITY,
    isAgain: true,
    isUnseen: false,
    isMoved: false,
    mayArrive: false,
    stays: false,
    isTold: false,
    failure: undefined,
  });
  await send(message);
}

/** Its row goes. What its composer has back stays there. */
function chatSendDismiss(id: string): void {
  const message = messages.find((one) => one.id === id);
  if (message?.state === "refused") forget(message);
  else if (message) message.isTold = true;
  changed();
}

export const on = expose({ chatSend, chatSendAgain, chatSendDismiss });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

/** What pages that are gone had on their way. Whatever has left them may have arrived. */
function adopt(left = takeOver()): void {
  const isNews = ({ id }: KeptMessage) => !messages.some((message) => message.id === id);
  const adopted = left.filter(isNews).map((kept) => {
    const { state } = kept;
    const isLeftOver = state === "leaving" || state === "unsure";
    return Object.assign(made(kept, [], ""), {
      due: Date.now(),
      state: state === "leaving" ? "unsure" : state === "waiting" ? "refused" : state,
      isLeftOver,
      // The words come back, the files don't.
      isTold: state !== "refused" && kept.names.length === 0,
    });
  });
  if (adopted.length === 0) return;
  messages = [...messages, ...adopted].sort((a, b) => a.since - b.since);
  changed();
  for (const message of adopted) if (message.isLeftOver) findOut(message);
  putBack();
}
adopt([...takeOverEarlier(), ...takeOver()]);

followPages(
  () => {
    adopt();
    redrawConversation();
  },
  () => {
    messages = [];
    changed();
  },
);

// Unlike words, files are gone with the page.
askBeforeReload(() => messages.some(({ files, state }) => files.length > 0 && state !== "taken"));
