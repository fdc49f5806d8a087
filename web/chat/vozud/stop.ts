// Ending the turn that the Vozud is working on, from any of the buttons that offer it.

import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { deed, hasBecome, type Send, whenOver } from "../../core/deed";
import { toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { fit } from "../../core/shape";
import { vozudOrganizationID } from "../conversation/paging";
import { redrawConversation, refreshConversation } from "../conversation/view";
import type { MainChatState } from "../records";
import { chat } from "../state";
import { readConversation } from "./read";

const DESKTOP_WORDS = { done: "已终止当前处理", failed: "终止失败：{message}" };
const PHONE_WORDS = { done: "已停止当前处理", failed: "停止失败：{message}" };

/** The owner's own turn that runs, by its beginning; "" while there is none. */
let running = "";
/** The turns that the owner has stopped, and that may still run: the next one can be stopped as well. */
const stopped = new Set<string>();

export function turnRuns({ processing, processing_since }: MainChatState): void {
  if (!processing) stopped.delete(running);
  running = processing ? turnOf("", processing_since) : "";
}

const turnOf = (friend: string, since: number): string => `${friend} ${since}`;

export const isWorking = (): boolean => running !== "";

/** The owner has stopped the turn that the daemon still reports: their own, or the answer to a friend. */
export const isStopping = (friend = "", since = 0): boolean =>
  stopped.has(friend ? turnOf(friend, since) : running);

/** How long nobody can press again while no answer comes. */
export const STOP_PATIENCE_MS = 5000;

interface Stopping {
  readonly turn: string;
  /** Its conversation. Without one the daemon decides what it stops. */
  readonly conv?: string;
  readonly isRunning: () => Promise<boolean>;
  readonly words?: typeof DESKTOP_WORDS;
}

async function stopTurn({ turn, conv = "", isRunning, words = DESKTOP_WORDS }: Stopping): Promise<void> {
  if (stopped.has(turn)) return;
  stopped.add(turn);
  redrawConversation();
  const again = () => {
    stopped.delete(turn);
    redrawConversation();
  };
  const timer = setTimeout(again, STOP_PATIENCE_MS);
  const query = conv && `?conv=${encodeURIComponent(conv)}`;
  const work = async (send: Send) => {
    const reply = fit({ stopped: false }, await send(`/api/autonomy/chat/stop${query}`, "POST"));
    if (!conv) await seeItEnd(isRunning, reply.stopped);
    return reply;
  };
  const reply = await deed(words.failed, work, {
    stops: true,
    look: hasBecome(true, isRunning, (is) => !is && { stopped: true }),
  });
  clearTimeout(timer);
  if (!reply?.stopped) again();
  if (reply) toast(reply.stopped ? words.done : "当前没有进行中的处理");
  await refreshConversation();
  if (!conv) stopped.delete(turn);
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
  return stopTurn({ turn, conv, isRunning, words });
}

const ANSWERING = { self_processing: false, self_processing_since: 0 };

/** Ends the answer to a friend that has begun `since`. */
function stopAnswer(friend: string, since: number): Promise<void> {
  const isRunning = async () => {
    const path = `/api/a2a/conversations/${encodeURIComponent(friend)}?limit=1`;
    const { self_processing, self_processing_since } = fit(ANSWERING, await api(path));
    return self_processing && self_processing_since === since;
  };
  return stopTurn({ turn: turnOf(friend, since), isRunning });
}

const a2aStopProcessing = (friend = "", since = 0): Promise<void> =>
  friend ? stopAnswer(friend, since) : stopOwn(since, DESKTOP_WORDS);
const mVozudStop = (since: number): Promise<void> => stopOwn(since, PHONE_WORDS);

export const on = expose({ a2aStopProcessing, mVozudStop });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
