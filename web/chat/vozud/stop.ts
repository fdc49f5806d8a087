// Ending the turn that the Vozud is working on, from any of the buttons that offer it.

import { type Exposed, expose } from "../../core/by-name";
import { api, hangs } from "../../core/requests/daemon";
import { deed, hasBecome, type Send, whenOver } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { vozudOrganizationID } from "../conversation/paging";
import { redrawConversation, refreshConversation } from "../conversation/view";
import type { MainChatState } from "../records";
import { chat } from "../state";
import { readConversation } from "./read";

const NONE = "当前没有进行中的处理";
const DESKTOP_WORDS = { done: "已终止当前处理", failed: "终止失败：{message}", none: NONE };
const PHONE_WORDS = { done: "已停止当前处理", failed: "停止失败：{message}", none: NONE };

/** The owner's own turn that runs, by its beginning; "" while there is none. */
let running = "";
/** The turns that the owner has stopped, and that may still run: the next one can be stopped as well. */
export const stoppedTurns = new Set<string>();

export function turnRuns({ processing, processing_since }: MainChatState): void {
  if (!processing) stoppedTurns.delete(running);
  running = processing ? turnOf("", processing_since) : "";
}

const turnOf = (friend: string, since: number): string => `${friend} ${since}`;

export const isWorking = (): boolean => running !== "";

/** The owner has stopped the turn that the daemon still reports: their own, or the answer to a friend. */
export const isStopping = (friend = "", since = 0): boolean =>
  stoppedTurns.has(friend ? turnOf(friend, since) : running);

/**
 * How long nobody can press again while no answer comes. On a dead line nobody can: a second stop would arrive behind the first,
 * and end the next turn.
 */
const STOP_PATIENCE_MS = 5000;

interface Answer {
  readonly stopped: boolean;
  /** It was seen to end. */
  readonly isOver?: boolean;
}

interface Stopping {
  readonly turn: string;
  readonly ask: (send: Send) => Promise<Answer>;
  readonly isRunning: () => Promise<boolean>;
  readonly words: { readonly done?: string; readonly failed: string; readonly none: string };
}

/** Whatever offers to stop this turn says meanwhile that it is being stopped. */
export async function endTurn({ turn, ask, isRunning, words }: Stopping): Promise<void> {
  if (stoppedTurns.has(turn)) return;
  stoppedTurns.add(turn);
  redrawConversation();
  const again = () => {
    stoppedTurns.delete(turn);
    redrawConversation();
  };
  const asked = deed(words.failed, ask, {
    stops: true,
    look: hasBecome(true, isRunning, (is) => !is && { stopped: true, isOver: true }),
  });
  hangs(asked, STOP_PATIENCE_MS).then((does) => does && again());
  const reply = await asked;
  if (!reply?.stopped) again();
  const says = reply && (reply.stopped ? words.done : words.none);
  if (says) toast(says);
  await refreshConversation();
  if (reply?.isOver) stoppedTurns.delete(turn);
}

/** Without its conversation the daemon decides which turn it stops. */
async function askToStop(send: Send, isRunning: () => Promise<boolean>, conv = ""): Promise<Answer> {
  const query = conv && `?conv=${encodeURIComponent(conv)}`;
  const reply = fit({ stopped: false }, await send(`/api/autonomy/chat/stop${query}`, "POST"));
  if (!conv) await seeItEnd(isRunning, reply.stopped);
  return { ...reply, isOver: !conv };
}

/** The daemon may have stopped another turn, and this one may take a moment to end. */
async function seeItEnd(isRunning: () => Promise<boolean>, mayTakeTime: boolean): Promise<void> {
  if (mayTakeTime) await whenOver(async () => !(await isRunning()) || undefined, STOP_PATIENCE_MS);
  if (await isRunning()) throw new Error(t("分身还在处理"));
}

/** Each window stops only the conversation it shows. The turn after the one that has begun `since` is stopped by itself. */
function stopOwn(since: number, words: typeof DESKTOP_WORDS): Promise<void> {
  const [turn, organization, conv] = [turnOf("", since), vozudOrganizationID(), chat._vozudConvId];
  const isRunning = async () => {
    const { processing, processing_since } = await readConversation(organization, conv, 1);
    return processing && turnOf("", processing_since) === turn;
  };
  return endTurn({ turn, ask: (send) => askToStop(send, isRunning, conv), isRunning, words });
}

const ANSWERING = { self_processing: false, self_processing_since: 0 };

/** Ends the answer to a friend that has begun `since`. */
function stopAnswer(friend: string, since: number): Promise<void> {
  const isRunning = async () => {
    const path = `/api/a2a/conversations/${encodeURIComponent(friend)}?limit=1`;
    const { self_processing, self_processing_since } = fit(ANSWERING, await api(path));
    return self_processing && self_processing_since === since;
  };
  const ask = (send: Send) => askToStop(send, isRunning);
  return endTurn({ turn: turnOf(friend, since), ask, isRunning, words: DESKTOP_WORDS });
}

const a2aStopProcessing = (friend = "", since = 0): Promise<void> =>
  friend ? stopAnswer(friend, since) : stopOwn(since, DESKTOP_WORDS);
const mVozudStop = (since: number): Promise<void> => stopOwn(since, PHONE_WORDS);

export const on = expose({ a2aStopProcessing, mVozudStop });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
