// Ending the turn that the Vozud is working on, from any of the buttons that offer it, and the stopwatch beside
// them.

import { byName, type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { fmtDur } from "../core/format";
import { pageEvery, type Stop } from "../core/page";
import { fit } from "../core/shape";
import { stopping } from "./main-face";
import { chat, VOZUD } from "./state";

const DESKTOP_WORDS = { done: "已终止当前处理", failed: "终止失败：{message}" };
const PHONE_WORDS = { done: "已停止当前处理", failed: "停止失败：{message}" };

/**
 * The flag goes up before the request, so a second press returns at once and the redraw already
 * shows the turn as stopping. The set of words also tells the layout: it is compared by identity
 * at the end to choose which conversation to render.
 */
async function stopTurn(words: typeof DESKTOP_WORDS): Promise<void> {
  if (stopping.on) return;
  stopping.on = true;
  byName.redrawMainChat?.();
  // Each window stops only the conversation it shows.
  const query = chat._vozudConvId && `?conv=${encodeURIComponent(chat._vozudConvId)}`;
  try {
    const { stopped } = fit({ stopped: false }, await api(`/api/autonomy/chat/stop${query}`, "POST"));
    // When true, the flag outlives the answer, and `renderMainChat` lowers it once a read says the
    // turn no longer runs. When false, there was nothing to wait for.
    stopping.on = stopped;
    toast(stopped ? words.done : "当前没有进行中的处理");
  } catch (failure) {
    stopping.on = false;
    toast(words.failed.replace("{message}", messageOf(failure)), "error");
    return byName.redrawMainChat?.();
  }
  byName.redrawMainChat?.();
  if (words === PHONE_WORDS) byName.mRenderVozudConv?.(true);
  else if (chat._a2aPeer === VOZUD) byName.a2aRenderVozudConv?.(false);
  else byName.a2aRenderConv?.(chat._a2aPeer, false);
}

const a2aStopProcessing = (): Promise<void> => stopTurn(DESKTOP_WORDS);
const mVozudStop = (): Promise<void> => stopTurn(PHONE_WORDS);

let watch: Stop = () => {};

/** Counts in every element of class `wx-elapsed`, until none is left. */
export function a2aStartProcTimer(since: number): void {
  // One stopwatch runs at a time; a `since` of 0 only ends the one before.
  watch();
  if (!since) return;
  const tick = () => {
    const marks = document.querySelectorAll(".wx-elapsed");
    const text = `已处理 ${fmtDur((Date.now() - since) / 1000)}`;
    for (const mark of marks) mark.textContent = text;
    if (marks.length === 0) watch();
  };
  // Assigned before the first tick: a tick that finds no marks calls `watch`, which has to end
  // this timer and not the previous one.
  watch = pageEvery(1000, tick);
  tick();
}

export const a2aStopProcTimer = (): void => watch();

export const on = expose({ a2aStopProcessing, mVozudStop });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
