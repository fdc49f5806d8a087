// Ending the turn that the Vozud is working on, from any of the buttons that offer it.

import { type Exposed, expose } from "../../core/by-name";
import { deed, hasBecome } from "../../core/deed";
import { toast } from "../../core/feedback";
import { fit } from "../../core/shape";
import { vozudOrganizationID } from "../conversation/paging";
import { redrawConversation, refreshConversation } from "../conversation/view";
import type { MainChatState } from "../records";
import { chat } from "../state";
import { readConversation } from "./read";

const DESKTOP_WORDS = { done: "已终止当前处理", failed: "终止失败：{message}" };
const PHONE_WORDS = { done: "已停止当前处理", failed: "停止失败：{message}" };

/** The turn that runs, and the one that was stopped, each by its beginning: the next one can be stopped as well. */
const turns = { running: 0, stopped: 0 };

export function turnRuns({ processing, processing_since }: MainChatState): void {
  turns.running = processing ? processing_since || 1 : 0;
}

export const isWorking = (): boolean => turns.running !== 0;

/** The owner has stopped the turn that the daemon still reports. */
export const isStopping = (): boolean => turns.running !== 0 && turns.running === turns.stopped;

/** How long nobody can press again while no answer comes. */
export const STOP_PATIENCE_MS = 5000;

async function stopTurn(words: typeof DESKTOP_WORDS): Promise<void> {
  if (isStopping()) return;
  const mine = turns.running;
  turns.stopped = mine;
  redrawConversation();
  const end = () => {
    if (turns.stopped === mine) turns.stopped = 0;
    redrawConversation();
  };
  const timer = setTimeout(end, STOP_PATIENCE_MS);
  // Each window stops only the conversation it shows. The next turn is stopped by itself, whatever became of this.
  const [organization, conv] = [vozudOrganizationID(), chat._vozudConvId];
  const query = conv && `?conv=${encodeURIComponent(conv)}`;
  const isRunning = async () => {
    const { processing, processing_since } = await readConversation(organization, conv, 1);
    return processing && processing_since === mine;
  };
  const reply = await deed(
    words.failed,
    async (send) => fit({ stopped: false }, await send(`/api/autonomy/chat/stop${query}`, "POST")),
    { stops: true, look: hasBecome(true, isRunning, (is) => !is && { stopped: true }) },
  );
  clearTimeout(timer);
  if (!reply?.stopped) end();
  if (reply) toast(reply.stopped ? words.done : "当前没有进行中的处理");
  await refreshConversation();
}

const a2aStopProcessing = (): Promise<void> => stopTurn(DESKTOP_WORDS);
const mVozudStop = (): Promise<void> => stopTurn(PHONE_WORDS);

export const on = expose({ a2aStopProcessing, mVozudStop });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
