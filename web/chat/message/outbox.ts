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
// and its composer sends with `chatSend`.

import { beginAnother, type Exposed, expose } from "../../core/by-name";
import { chatSendErrorIsDefinite, untilBack } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import type { Markup } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { chatAutoGrow } from "../../core/typing";
import { keepsWords } from "../../core/unsaved";
import { inputOnScreen } from "../composer/composer";
import {
  chatDraftBeside,
  chatDraftGet,
  chatDraftPut,
  chatDraftSaid,
  chatDraftTaken,
  composersOf,
  onComposer,
} from "../composer/drafts";
import { type History, historyIn, isNew, noteHistory, onHistory, type Said } from "../composer/history";
import { inOrder } from "../composer/in-order";
import { partAfter, partIn, rewrite, without, writeBack } from "../composer/part";
import { pcQuoteTake } from "../composer/quote-chip";
import { chatFailKind, chatFailToast, reasonOf } from "../composer/send-failures";
import {
  chatImgClear,
  chatImgDrop,
  chatImgHolds,
  chatImgPutBack,
  chatImgSnapshot,
  type TrayItem,
  trayOf,
} from "../composer/tray";
import { redrawConversation, refreshConversation } from "../conversation/view";
import { partnerName, partnerOf } from "../people/conversations";
import { followPages, type KeptMessage, keep, keptElsewhere, takeOver } from "./outbox-store";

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
  /** When the daemon has taken it. */
  takenAt?: number;
  /** From when on it is lost if the history doesn't hold it. */
  due: number;
  /** It goes out once more, and its row says so. */
  isAgain?: boolean;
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
interface Channel {
  /** One request, which the daemon takes or refuses as a whole. */
  post(message: Message, stop: AbortSignal): Promise<unknown>;
  /** What was said there lately, to find out about a lost answer. */
  history(to: string): Promise<History>;
  /** It was taken. */
  taken?(answer: unknown, to: string): void;
  /** Each file is a message of its own. */
  readonly apart?: boolean;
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

/** For conversations whose names begin like this. */
export function channel(kind: string, how: Channel): void {
  channels.set(kind, how);
  for (const message of messages) if (channelOf(message.to) === how) findOut(message);
}

let messages: readonly Message[] = [];

export const outbox = {
  /** When the owner last sent anything: the next seconds are read more often. */
  sentAt: 0,
};

/** What was said in a conversation and isn't in its history yet, in its order. */
export const sentTo = (to: string): readonly Message[] => messages.filter((message) => message.to === to);

/** The same from other pages. One that has crashed may have sent it, and a second window may be at it. */
export const sentElsewhere = (to: string): readonly KeptMessage[] => {
  const theirs = keptElsewhere().filter((message) => message.to === to && message.state !== "back");
  const history = historyIn(to);
  return history ? theirs.filter((message) => !placesIn(history, [message]).has(message)) : theirs;
};

/** Where something was begun that nobody has an answer to yet. */
export const begunIn = (): string[] => messages.filter(({ isFirst }) => isFirst).map(({ to }) => to);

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

const newId = () => Date.now().toString(36) + Math.random().toString(36).slice(2, 8).padEnd(6, "0");

interface Taking {
  /** Stands in front of the words; without it the quote of the composer. */
  readonly before?: string;
  /** What stands in front doesn't come back with them. */
  readonly wordsOnly?: boolean;
  readonly about?: object;
}

/** Takes what a composer holds, all of it at once. Null when there is nothing to say. */
export function take(input: HTMLTextAreaElement, { before, wordsOnly, about }: Taking = {}): Message | null {
  const typed = input.value;
  const tray = trayOf(input);
  const files = chatImgSnapshot(tray);
  if (!typed.trim() && files.length === 0) return null;
  const to = input.dataset.draftKey ?? "";
  const body = (before ?? pcQuoteTake(input)) + typed.trim();
  const message = made(
    { to, body, words: wordsOnly ? typed : body, names: namesOf(files), about },
    files,
    tray,
  );
  outbox.sentAt = message.since;
  // What its composer had back goes along.
  if (input.isConnected) {
    messages = messages.filter((one) => one.to !== to || one.state !== "back");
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
  return {
    id: newId(),
    since: Date.now(),
    state: "waiting",
    isFirst: isNew(said.to) || undefined,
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

/** Says each of these sentences by itself. */
export function sayIn(to: string, sentences: readonly string[]): void {
  for (const words of sentences) send(take(aside(to, words))!);
}

/** The same where its owner has gone on before the conversation was open. False when nobody can write there. */
export async function sayUnseen(to: string, sentences: readonly string[]): Promise<boolean> {
  const history = await channelOf(to)?.history(to);
  if (!history || history.isShut || isOnScreen(to)) return false;
  noteHistory(to, history);
  sayIn(to, sentences);
  return true;
}

/** How long the next message waits for an answer that doesn't come. An upload takes as long as it takes. */
const HANGS_MS = 3000;
const UPLOAD_HANGS_MS = 60_000;

/** Sends a message when those before it have arrived. Null when it hasn't; its owner knows why by then. */
export async function send(message: Message): Promise<Answer> {
  const { to, files } = message;
  const how = channelOf(to)!;
  redrawConversation(true);
  const answer = await inOrder(
    to,
    () => leave(message, how),
    files.length > 0 || how.apart ? UPLOAD_HANGS_MS : HANGS_MS,
  );
  if (isOnScreen(message.to)) await refreshConversation();
  return answer;
}

async function leave(message: Message, how: Channel): Promise<Answer> {
  await Promise.all(message.files.map(({ read }) => read));
  if (how.apart && message.files.length > 1) message.batch = `b${newId()}-${message.files.length}`;
  for (let part = message; ; part = part.rest) {
    if (how.apart) cutOff(part);
    const answer = await request(part, how);
    if (!answer || !part.rest) return answer;
  }
}

/** Leaves the first file in a message, and the others in one behind it, which waits. */
function cutOff(message: Message): void {
  const [first, ...others] = message.files;
  if (!first || others.length === 0) return;
  const { to, tray, isAgain, batch } = message;
  const rest = made({ to, body: "", words: "", names: namesOf(others) }, others, tray);
  message.rest = Object.assign(rest, { isAgain, batch });
  Object.assign(message, { files: [first], names: namesOf([first]) });
  messages = messages.flatMap((one) => (one === message ? [one, rest] : one));
  changed();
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

/** What the daemon has answered; null when it hasn't taken the message. */
export type Answer = { readonly answer: unknown } | null;

async function request(message: Message, how: Channel): Promise<Answer> {
  // What was there before is no proof, so it has to be known.
  if (!historyIn(message.to)) {
    const read = how.history(message.to).then((history) => noteHistory(message.to, history));
    await Promise.race([read.catch(() => {}), wait(HANGS_MS)]);
  }
  message.from = historyIn(message.to)?.end;
  if (!enter(message, "leaving")) return null;
  const isDue = () => {
    message.due = Date.now() + (how.showsWithin ?? LOST_AFTER_MS);
  };
  // Only once its files are there can the history be expected to hold it.
  if (how.showsWithin && message.files.length === 0) {
    isDue();
    findOut(message);
  }
  try {
    const answer = await how.post(message, message.stop.signal);
    isDue();
    isTaken(message);
    how.taken?.(answer, message.to);
    if (how.showsWithin) findOut(message);
    return { answer };
  } catch (failure) {
    if (chatSendErrorIsDefinite(failure)) refuse(message, failure);
    else {
      isDue();
      message.failure = failure;
      if (enter(message, "unsure")) await findOut(message);
    }
    return messages.includes(message) && message.state !== "taken" ? null : { answer: undefined };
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

const looking = new Map<Message, Promise<void>>();

/** Only the history can tell what has become of it. */
function findOut(message: Message): Promise<void> {
  const begun = looking.get(message) ?? lookFor(message).finally(() => looking.delete(message));
  looking.set(message, begun);
  return begun;
}

const isInDoubt = (message: Message) =>
  messages.includes(message) && ["leaving", "unsure", "taken"].includes(message.state);

async function lookFor(message: Message): Promise<void> {
  const how = channelOf(message.to);
  if (!how) return;
  if (how.showsWithin) await wait(LOOKS_SELDOM_MS);
  while (isInDoubt(message)) {
    await untilBack();
    const history = await how.history(message.to).catch(() => undefined);
    if (!isInDoubt(message)) return;
    if (history && placesIn(history, sentTo(message.to)).has(message)) return isTaken(message);
    const isLate = Date.now() > message.due && !history?.isBusy;
    if (message.isLeftOver ? history : isLate) refuse(message, message.failure);
    else await wait(how.showsWithin ? LOOKS_SELDOM_MS : LOOKS_EVERY_MS);
  }
}

const hasLeft = ({ state, mayArrive }: KeptMessage) =>
  mayArrive || state === "leaving" || state === "unsure" || state === "taken";

/** Where a history holds messages. An answer is the better proof: what was taken is there before what got none. */
function placesIn<M extends KeptMessage>({ said }: History, sent: readonly M[]): Map<M, number> {
  const left = [...said];
  const places = new Map<M, number>();
  const taken = sent.filter(({ state }) => state === "taken");
  for (const message of new Set([...taken, ...sent.filter(hasLeft)])) {
    const { from, state, body, names, to } = message;
    const isIt = ({ at, body: words, files }: Said) =>
      at >= (from ?? 0) &&
      words.trim() === body.trim() &&
      files.length > 0 === names.length > 0 &&
      (!channelOf(to)?.apart || names.length === 0 || files.includes(names[0]!));
    // What was there before is no proof.
    const isKnown = from !== undefined || state === "taken";
    const place = isKnown ? (from === undefined ? left.findLastIndex(isIt) : left.findIndex(isIt)) : -1;
    if (place >= 0) places.set(message, left.splice(place, 1)[0]!.at);
  }
  return places;
}

/** The history was read, and shows by itself what it holds. */
onHistory((to, history, asked) => {
  adopt();
  const sent = sentTo(to).filter(hasLeft);
  const places = placesIn(history, sent);
  for (const message of sent) {
    const { state, takenAt = 0, isLeftOver } = message;
    const isShown = state === "taken" && takenAt < asked && !channelOf(to)?.showsWithin;
    if (places.has(message) || isShown) hasArrived(message);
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
}

/** Takes out of its composer what came back and was left as it was. Says whether there was any. */
function takeOut({ state, to, words, files, part }: Message): boolean {
  if (state !== "back") return false;
  chatImgDrop(files);
  if (part?.text !== words) return files.length > 0;
  const [input] = fieldsOf(to);
  const value = input?.value ?? chatDraftGet(to);
  const rest = without(partIn(part, value), value);
  if (input) rewrite(input, rest);
  else chatDraftPut(to, rest);
  return true;
}

/** It won't leave any more: its words are back in the composer as soon as that is free, or stay where they were said. */
function refuse(message: Message, failure?: unknown): void {
  const { to, isAgain, isMoved, isLeftOver } = message;
  if (!enter(message, "refused")) return;
  message.stop.abort();
  joinRest(message);
  const how = channelOf(to);
  const kind = chatFailKind(failure);
  const says = how?.says?.(failure);
  const whole = message.files.filter(({ b64 }) => b64);
  Object.assign(message, {
    why: { kind, text: failure && kind === "other" ? messageOf(failure) : "" },
    mayArrive: !failure || !chatSendErrorIsDefinite(failure),
    stays: !isLeftOver && how?.stays?.(failure) === true,
    isTold: says !== undefined || isMoved || isLeftOver,
    isAgain: false,
    isLeftOver: false,
    ...(message.files.length > whole.length && { files: whole, names: namesOf(whole) }),
  });
  putBack();
  changed();
  if (isMoved || isLeftOver) return;
  if (how?.lost && message.mayArrive) toast(how.lost(message.state === "back"), "error");
  else if (!isOnScreen(to)) tellElsewhere(message, failure);
  else if (says !== undefined) toast(says, "error");
  else if (isAgain) chatFailToast(failure);
}

/** Holds for a composer until its owner opens another page, which may take a moment to come. */
const isOpen = new WeakMap<Element, () => boolean>();
const isOnScreen = (to: string): boolean => composersOf(to).some((input) => isOpen.get(input)?.());

/** Who has gone on to another page sees neither the words nor the reason, nor whom they were for. */
function tellElsewhere({ to, state, stays }: Message, failure: unknown): void {
  const message = reasonOf(chatFailKind(failure)) || messageOf(failure);
  const words = stays
    ? "给「{name}」的消息发送失败：{message}，这句留在会话里了，好了点「重试」"
    : state === "back"
      ? "给「{name}」的这句没发出去，放回输入框了：{message}"
      : "给「{name}」的这句没发出去，留在会话里了：{message}";
  toast(t(words, { name: partnerName(partnerOf(to)), message }), "error");
}

/** What is typed while a conversation opens isn't in its composer yet, which can't be reached by the Tab key either. */
const fieldsOf = (to: string) => composersOf(to).filter(({ tabIndex }) => tabIndex >= 0);

function isFree(to: string): boolean {
  const inputs = composersOf(to);
  const isEmpty = inputs.length > 0 ? inputs.every(({ value }) => !value.trim()) : !chatDraftGet(to).trim();
  const isOpening = inputs.length > 0 && fieldsOf(to).length === 0;
  return isEmpty && !isOpening && chatDraftBeside(to).length === 0;
}

/** Whether it goes back into its composer by itself. */
export const willBeBack = ({ state, stays, words, files }: Message): boolean =>
  state === "refused" && !stays && (words !== "" || files.length > 0);

/** Called whenever a composer may have become free. The words and the files of a message go back together, or not yet. */
function putBack(): void {
  for (const message of messages.filter(willBeBack)) {
    const { to, words, files, tray } = message;
    // What its page had sent before comes back first, or has arrived.
    const first = messages.find((one) => one.to === to && one.isLeftOver);
    if (first || !isFree(to) || !enter(message, "back")) continue;
    message.part = { whole: words, at: 0, text: words };
    if (files.length > 0) chatImgPutBack({ key: tray, conversation: to }, files);
    const [input] = fieldsOf(to);
    if (words && input) writeBack(input, words);
    else if (words) chatDraftPut(to, words);
  }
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
    message.stays = true;
    enter(message, "refused");
  }
}

document.addEventListener("input", ({ target }) => {
  if (target instanceof HTMLTextAreaElement) follow(target, partAfter);
  putBack();
});

onComposer({
  serves(input) {
    isOpen.set(input, viewGuard());
    if (!input.disabled) follow(input, (part, { value }) => partIn(part, value));
    putBack();
  },
  saidElsewhere(to) {
    forget(...sentTo(to).filter(({ state }) => state === "back"));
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
function adopt(): void {
  const adopted = takeOver().map((kept) => {
    const { state } = kept;
    const isLeftOver = state === "leaving" || state === "unsure" || state === "taken";
    return Object.assign(made(kept, [], ""), {
      state: state === "leaving" ? "unsure" : state === "waiting" ? "refused" : state,
      isLeftOver,
      isTold: state !== "refused",
    });
  });
  if (adopted.length === 0) return;
  messages = [...messages, ...adopted].sort((a, b) => a.since - b.since);
  changed();
  for (const message of adopted) if (message.isLeftOver) findOut(message);
  putBack();
}
adopt();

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
keepsWords(() => messages.some(({ files, state }) => files.length > 0 && state !== "taken"));
