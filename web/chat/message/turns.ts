// The steps behind the turns of the owner's side, in every kind of conversation: under a finished message, where they
// are read when the owner first opens them, and in a group's running rows.

import { type Exposed, expose } from "../../core/by-name";
import { whenLineIsBack } from "../../core/line";
import { html, type Markup, nothing } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { fit, type Shaped } from "../../core/shape";
import { timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { face, SELF } from "../people/avatars";
import { type AgentTurn, type LiveTrace, type MsgTrace, SESSION_RECORDS, STEP } from "../records";
import { metaHTML, type PanelMeta } from "../steps/footer";
import { ProcessPanel } from "../steps/panel";
import {
  PP_PRIVACY,
  type ProcConversation,
  procHeadHTML,
  procLiveKey,
  procMeta,
  procQuery,
  procSinceOf,
  procVoiceTag,
} from "../steps/wiring";
import { waitingDots } from "./streaming";

/**
 * The line under a finished message: an entry to its steps, or what is known of the turn. `conversation` is null in
 * the owner's own one, whose messages have no id; their turn is found by its session.
 */
export function msgTraceHTML(
  conversation: ProcConversation | null,
  mid: string,
  summary: MsgTrace | null | undefined,
  sid = "",
  durMs = 0,
): Markup {
  const meta = procMeta(summary, durMs);
  if (!summary?.steps && !sid) return footerOnly(meta);
  const key = mid || `s:${sid}`;
  return ProcessPanel.render({
    id: key,
    meta,
    pending: toBeRead(key),
    privacyNote: conversation ? PP_PRIVACY : "",
    onToggle: on.msgTraceToggle(key, conversation && mid ? procQuery(conversation) : "", sid),
  });
}

/** The line under a message of a named agent: an entry to its steps, or what is known of the turn. */
export function agentTurnProcHTML(name: string, m: AgentTurn, conv = m.conv_id ?? ""): Markup {
  const meta = procMeta(m);
  if (!m.trace_steps) return footerOnly(meta);
  const key = `ag:${name}:${m.ts}`;
  const onToggle = on.agentTraceToggle(name, conv, timeOf(m.ts)?.getTime() ?? 0, key);
  return ProcessPanel.render({ id: key, meta, pending: toBeRead(key), onToggle });
}

/** Not a panel, which would be known by a key: there is nothing to open. */
function footerOnly(meta: PanelMeta | undefined): Markup {
  const footer = metaHTML(meta);
  return footer.text ? html`<div class="pp" data-unsaid>${footer}</div>` : nothing;
}

interface Found {
  readonly steps?: readonly unknown[];
  readonly rawLines?: readonly unknown[];
}

type Read = () => Promise<Found | null>;

/** Panels whose steps are here for the life of the page, and the reads that have failed for others. */
const _procFetched = new Set<string>();
const failed = new Map<string, Read>();

const toBeRead = (key: string) => !_procFetched.has(key) && !failed.has(key);

/** Opens or closes a panel at each press; its steps are read once, and again after a read that failed. */
function toggle(key: string, read: Read): Promise<void> {
  ProcessPanel.update(key, { toggle: true });
  return readSteps(key, read);
}

whenLineIsBack(() => {
  for (const [key, read] of [...failed]) readSteps(key, read);
});

async function readSteps(key: string, read: Read): Promise<void> {
  if (_procFetched.has(key) || !ProcessPanel.isOpen(key)) return;
  if (failed.delete(key)) ProcessPanel.update(key, { pending: true });
  const found = await read();
  // Opened twice while it was being read: the other answer is here already.
  if (_procFetched.has(key)) return;
  if (found) _procFetched.add(key);
  else failed.set(key, read);
  ProcessPanel.update(key, { steps: [], rawLines: [], ...found, pending: false, unread: !found });
}

function msgTraceToggle(key: string, query: string, sid: string): void {
  toggle(key, () => procFetch(key, query, sid));
}

function agentTraceToggle(name: string, conv: string, ts: number, key: string): void {
  const address = `/api/a2a/agents/${encodeURIComponent(name)}/trace?ts=${ts}`;
  toggle(key, () => read(TRACE, conv ? `${address}&conv=${encodeURIComponent(conv)}` : address));
}

const TRACE = { steps: [STEP] };

const read = <S>(shape: S, address: string): Promise<Shaped<S> | null> =>
  api(address).then(
    (reply) => fit(shape, reply),
    () => null,
  );

/** The recorded steps of a message, else the raw lines of its session; null when a read failed and nothing was found. */
async function procFetch(mid: string, query: string, sid: string): Promise<Found | null> {
  const trace = query
    ? await read(TRACE, `/api/a2a/trace?mid=${encodeURIComponent(mid)}&${query}`)
    : { steps: [] };
  if (trace?.steps.length) return trace;
  const list = sid ? await read(SESSION_RECORDS, "/api/autonomy/sessions?limit=80") : { sessions: [] };
  const lines = list?.sessions.find((session) => session.id === sid)?.lines;
  if (lines?.length) return { rawLines: lines };
  return trace && list && {};
}

/**
 * A row for each running turn of the owner's side. `controls` gives what stands beside a turn's steps, such as its
 * stop button.
 */
export function liveTracesHTML(
  traces: readonly LiveTrace[],
  conversation: string,
  mobile: boolean,
  who: string,
  controls?: (voice: string) => Markup,
): Markup[] {
  const owner = who || t("我");
  return traces.map(({ voice, steps, since }) => {
    const head = procHeadHTML({
      who: owner,
      tag: procVoiceTag(voice),
      since: timeOf(since)?.getTime() ?? procSinceOf(steps),
      mobile,
    });
    const panel = ProcessPanel.render({
      id: procLiveKey(conversation, voice),
      live: true,
      steps,
      privacyNote: PP_PRIVACY,
      controls: controls?.(voice),
    });
    // On the phone a long press on the avatar mentions the agent.
    const mention = mobile && voice !== "" && conversation.startsWith("g:");
    const who = face(SELF, owner);
    return html`<div class="${mobile ? "mb-row" : "wx-row"} them">${
      mention ? html`<span class="m-grp-ava" data-at="${voice}">${who}</span>` : who
    }<div class="msg-col">${head}<div class="${mobile ? "mb-typing" : "wx-typing"}">${waitingDots} ${t(
      `${voice || "我的分身"}正在干活…`,
    )}</div>${panel}</div></div>`;
  });
}

export const on = expose({ msgTraceToggle, agentTraceToggle });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
