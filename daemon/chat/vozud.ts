// The Vozud. It takes the owner's sentences one after another: thinks a moment, works, writes its answer word by
// word. What it does about a sentence is a plan (plans.ts); this file carries plans out, in order and in time.

import type { MainChatState, OwnerMsg } from "../../web/chat/records";
import { after, now, stamp } from "../clock";
import { type Emit, refuse } from "../http";
import { windowOf } from "../lists";
import type { Moment, Plan } from "./demonstrations";
import { type Conversation, history } from "./history";
import { pastTurns, usageOf } from "./past-turns";
import { planFor } from "./plans";
import { tell } from "./push";

export const vozud = {
  /** 1 is the pace of somebody who thinks; tests set it to 0. */
  pace: 1,
  /** Where turns stand still until they are released. */
  waitsAt: undefined as Moment | undefined,
  /** What it does about the next sentence, whatever that says. */
  nextPlan: undefined as Plan | undefined,
  runner: "velagent",
  model: "brivora/均衡",
};

const THINKING_MS = 900;
const STEP_MS = 1100;
const WORD_MS = 45;
const INTERJECTION_MS = 4000;

/** Tells the panel that the rest will be worked on; the owner never sees it. */
const HANDOFF_MARK = "⟪办⟫";

/** Until when the turn pauses: so many milliseconds, or until it is released. */
type Pause = number | "released";

let turns = 0;

class Turn {
  private readonly id = `chat-${1000 + turns++}`;
  since = now();
  readonly lines: string[] = [];
  /** What it is writing, and since when. */
  words?: { text: string; since: string };
  /** What it said on the spot while the work goes on. */
  private handedOff?: OwnerMsg;
  private readonly course = this.carryOut();
  private wake?: () => void;

  constructor(
    private readonly conversation: Conversation,
    readonly asked: OwnerMsg,
    private readonly plan: Plan,
  ) {}

  proceed(): void {
    this.wake = undefined;
    const { value: pause, done } = this.course.next();
    if (done && !this.plan.text) this.breakOff("中途断了", "died");
    else if (done) this.end("done");
    else if (pause !== "released") this.wake = after(pause * vozud.pace, () => this.proceed());
  }

  release(): void {
    if (!this.wake) this.proceed();
  }

  stop(): void {
    this.wake?.();
    this.breakOff("已停止", "stopped");
  }

  /** What it had got to stays in the conversation. */
  private breakOff(how: string, outcome: string): void {
    const tool = this.lines.findLast((line) => line.startsWith("🔧"))?.slice(2);
    const progress = this.words?.text.replace(/⟪.*$/, "") ?? tool?.trim();
    if (this.handedOff) this.handedOff.handoff_done = true;
    this.answer({ body: progress ? `${how}，做到这里：${progress}` : `${how}。` });
    this.end(outcome);
  }

  private *carryOut(): Generator<Pause, void> {
    const { steps = [], first, text, more, afterwards } = this.plan;
    yield THINKING_MS;
    yield* this.waitAt("thinking");
    if (first) {
      yield* this.write(first + HANDOFF_MARK);
      this.handedOff = this.answer({ body: first, fast: true, handoff: true });
    }
    for (const line of steps) {
      this.lines.push(line);
      tell(this.conversation, "state");
      yield STEP_MS;
    }
    yield* this.waitAt("working");
    if (this.handedOff) {
      const body = `${this.handedOff.body}\n\n${text}`;
      Object.assign(this.handedOff, this.account(), { body, handoff_done: true });
      tell(this.conversation, "history");
    } else if (text) {
      if (!more?.error_kind) yield* this.write(text);
      this.answer({ body: text, fast: steps.length === 0, ...more });
    }
    if (afterwards) after(INTERJECTION_MS * vozud.pace, () => interject(this.conversation, afterwards));
  }

  /** Writes a few characters at a time; about an organization it speaks in whole answers only. */
  private *write(text: string): Generator<Pause, void> {
    if (this.conversation.organization) return;
    const words = { text: "", since: stamp() };
    this.words = words;
    tell(this.conversation, "state");
    const pieces = text.match(/.{1,3}/gsu) ?? [];
    for (const [i, append] of pieces.entries()) {
      const offset = words.text.length;
      words.text += append;
      if (offset === 0) tell(this.conversation, "text", { text: append });
      else tell(this.conversation, "delta", { offset, append });
      if (i === pieces.length >> 1) yield* this.waitAt("writing");
      yield this.plan.wordMs ?? WORD_MS;
    }
  }

  private *waitAt(moment: Moment): Generator<Pause, void> {
    if (vozud.waitsAt === moment || this.plan.waitsAt === moment) yield "released";
  }

  private answer(said: Partial<OwnerMsg>): OwnerMsg {
    this.words = undefined;
    return interject(this.conversation, { ...this.account(), ...said });
  }

  /** What the turn took so far. */
  private account() {
    const { runner, model } = vozud;
    const usage = usageOf(model, this.lines.length, this.plan.text.length);
    return { session_id: this.id, dur_ms: now() - this.since, usage, runner, model };
  }

  private end(outcome: string): void {
    const { session_id: id, dur_ms: duration_ms, ...account } = this.account();
    const started_at = new Date(this.since).toISOString();
    const { lines, asked } = this;
    pastTurns.push({
      id,
      kind: "chat",
      started_at,
      duration_ms,
      outcome,
      prompt: asked.body,
      lines,
      ...account,
    });
    const waiting = turnsOf(this.conversation).slice(1);
    if (waiting.length > 0) underWay.set(this.conversation, waiting);
    else underWay.delete(this.conversation);
    if (waiting[0]) waiting[0].since = now();
    tell(this.conversation, "state");
    waiting[0]?.proceed();
  }
}

/** The turns of each conversation: the first runs, the others wait. */
const underWay = new Map<Conversation, readonly Turn[]>();
const turnsOf = (conversation: Conversation): readonly Turn[] => underWay.get(conversation) ?? [];

export const isBusy = (conversation: Conversation): boolean => underWay.has(conversation);

/** The owner said something. The turn begins before the message can be read, so no read finds it unattended. */
export function hear(conversation: Conversation, said: Partial<OwnerMsg>): void {
  const asked: OwnerMsg = { ts: stamp(), dir: "in", body: "", ...said };
  if (asked.body === "继续") release();
  const plan = vozud.nextPlan ?? planFor(asked);
  vozud.nextPlan = undefined;
  if (plan.refusal) throw refuse(400, plan.refusal.text, { code: plan.refusal.code });
  const turn = new Turn(conversation, asked, plan);
  const others = turnsOf(conversation);
  underWay.set(conversation, [...others, turn]);
  if (others.length === 0) tell(conversation, "state");
  conversation.messages.push(asked);
  tell(conversation, "history");
  if (others.length === 0) turn.proceed();
}

/** The Vozud, or the system, says something; an answer or of its own accord. */
export function interject(conversation: Conversation, said: Partial<OwnerMsg>): OwnerMsg {
  const message: OwnerMsg = { ts: stamp(), dir: "out", body: "", ...said };
  // Sentences that still wait for their turn come after it.
  const waiting = turnsOf(conversation)[1]?.asked;
  const at = waiting ? conversation.messages.lastIndexOf(waiting) : conversation.messages.length;
  conversation.messages.splice(at, 0, message);
  if (message.kind !== "system") conversation.unread++;
  tell(conversation, "history");
  return message;
}

/** Ends the running turn; whether there was one. */
export function stop(conversation: Conversation): boolean {
  const [turn] = turnsOf(conversation);
  turn?.stop();
  return turn !== undefined;
}

/** Lets every turn go on that stands still. */
export function release(): void {
  vozud.waitsAt = undefined;
  for (const [turn] of [...underWay.values()]) turn?.release();
}

/** One read of a conversation: its latest messages and the turn that is running. */
export function read(conversation: Conversation, limit: number): MainChatState {
  const [turn, ...waiting] = turnsOf(conversation);
  return {
    ...windowOf(conversation.messages, limit),
    conv_id: conversation.id,
    current_conv_id: history.current,
    processing: turn !== undefined,
    processing_since: turn?.since ?? 0,
    processing_lines: turn?.lines ?? [],
    processing_runner: turn ? vozud.runner : "",
    processing_model: turn ? vozud.model : "",
    processing_image: turn?.asked.images !== undefined && turn.lines.length === 0 && !turn.words,
    streaming: turn?.words !== undefined,
    streaming_text: turn?.words?.text ?? "",
    streaming_since: turn?.words?.since ?? "",
    queued_ts: waiting.map(({ asked }) => Date.parse(asked.ts)),
    pending: [],
    app_pending: [],
    organization: conversation.organization,
  };
}

/** Where things stand, for a panel that begins to follow. */
export function greet(conversation: Conversation, emit: Emit): void {
  const text = turnsOf(conversation)[0]?.words?.text;
  if (text) emit("text", { text });
}
