// Ending the turn that the Vozud is working on, from any of the buttons that offer it.

import { type Exposed, expose } from "../../core/by-name";
import { say } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { fit } from "../../core/shape";
import { redrawConversation, refreshConversation } from "../conversation/view";
import type { MainChatState } from "../records";
import { chat } from "../state";

const DESKTOP_WORDS = { done: "已终止当前处理", failed: "终止失败：{message}" };
const PHONE_WORDS = { done: "已停止当前处理", failed: "停止失败：{message}" };

/** The turn that runs, and the one that was stopped, each by its beginning: the next one can be stopped as well. */
const turns = { running: 0, stopped: 0 };

export function turnRuns({ processing, processing_since }: MainChatState): void {
  turns.running = processing ? processing_since || 1 : 0;
}

/** The owner has stopped the turn that the daemon still reports. */
export const isStopping = (): boolean => turns.running !== 0 && turns.running === turns.stopped;

async function stopTurn(words: typeof DESKTOP_WORDS): Promise<void> {
  if (isStopping()) return;
  turns.stopped = turns.running;
  redrawConversation();
  // Each window stops only the conversation it shows. The next turn is stopped by itself, whatever became of this.
  const query = chat._vozudConvId && `?conv=${encodeURIComponent(chat._vozudConvId)}`;
  try {
    const { stopped } = fit({ stopped: false }, await say(`/api/autonomy/chat/stop${query}`, undefined));
    if (!stopped) turns.stopped = 0;
    toast(stopped ? words.done : "当前没有进行中的处理");
  } catch (failure) {
    turns.stopped = 0;
    toast(words.failed.replace("{message}", messageOf(failure)), "error");
  }
  redrawConversation();
  await refreshConversation();
}

const a2aStopProcessing = (): Promise<void> => stopTurn(DESKTOP_WORDS);
const mVozudStop = (): Promise<void> => stopTurn(PHONE_WORDS);

export const on = expose({ a2aStopProcessing, mVozudStop });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
