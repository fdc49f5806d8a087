// What can be done to the engine behind the matters: run one of its own duties by hand, from where it has last read on or
// from another time, and delete a matter.

import { signedIn } from "../../chat/steps/whole-trace";
import { html, type Markup } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { fmtClock, fmtDay, timeOf } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { DEBUG_SNAPSHOT, type DebugSnapshot, type Duty, type DutyRun, dutyResult } from "./records";

export const readEngine = async (): Promise<DebugSnapshot> =>
  fit(DEBUG_SNAPSHOT, await signedIn(api("/api/matters/debug")));

/** Says why it wasn't done, and whether that is seen. */
type Say = (why: string) => boolean;

/** The record of a duty tells what came of it, should the answer be lost; `lastAt` is when it had last been run by hand. */
export async function runByHand(duty: string, lastAt: string, at?: Say): Promise<DutyRun | undefined> {
  const since = mdDutySince(duty);
  const body = { duty, ...(since && { since }) };
  const reply = await deed<unknown>(
    "没有跑：{message}",
    (send) => signedIn(send("/api/matters/duties/run", "POST", body)),
    {
      at,
      look: hasBecome(
        { at: lastAt },
        async () => (await readEngine()).duties.find(({ name }) => name === duty)?.manual_run,
        (run) => run.at !== lastAt && run,
      ),
    },
  );
  return reply === undefined ? undefined : dutyResult(reply);
}

/** True when it is gone. */
export function deleteMatter(id: string, reason: string, at?: Say): Promise<unknown> {
  return deed<unknown>(
    "没有删除：{message}",
    (send) => signedIn(send(`/api/matters/${encodeURIComponent(id)}/delete`, "POST", { reason })),
    { at, look: hasEnded(async () => (await readEngine()).matters.some((one) => one.id === id)) },
  );
}

/** A time as its field holds it, to the second. */
export function mdLocalInput(wire: string): string {
  const time = timeOf(wire);
  return time ? `${fmtDay(time)}T${fmtClock(wire)}` : "";
}

/** The time in such a field as the daemon writes it; "" for what is no time. */
export function mdInputISO(value: string): string {
  const time = new Date(value);
  return value && !Number.isNaN(time.getTime()) ? time.toISOString() : "";
}

export function sinceField({ name, title, takes_since, input_mark }: Duty): Markup | false {
  if (!takes_since) return false;
  const value = mdLocalInput(input_mark);
  const label = `${title || name} · ${t("上次看到")}`;
  return html`<input type="datetime-local" class="inp" step="1" id="md-since-${name}" data-passing aria-label="${label}" value="${value}" data-drawn="${value}" data-mark="${input_mark}">${!value && html`<small>从启动时</small>`}`;
}

/** Where the owner wants it to begin; the mark itself when they left it alone. */
function mdDutySince(name: string): string {
  const field = document.getElementById(`md-since-${name}`) as HTMLInputElement | null;
  if (!field?.value) return "";
  const { drawn = "", mark } = field.dataset;
  const since = mdInputISO(field.value);
  // Browsers leave out seconds that are 00, so the texts may differ where the times don't.
  return mark && since === mdInputISO(drawn) ? mark : since;
}

const OUTCOMES: Readonly<Record<string, string>> = { fired: "已触发", skipped: "跳过", disabled: "已停用" };
export const outcomeWord = (outcome: string): string => OUTCOMES[outcome] ?? outcome;

const MARKS: Readonly<Record<string, string>> = {
  "（": " (",
  "）": ")",
  "：": ": ",
  "；": "; ",
  "，": ", ",
  "～": "–",
  "「": "“",
  "」": "” ",
};

/** What the engine says, with the marks of the panel's language between its parts. */
export const marked = (text: string): string =>
  LANG === "en" ? text.replace(/[（）：；，～「」]/g, (mark) => MARKS[mark]!) : text;
