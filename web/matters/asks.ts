// The questions that the Vozud has put to the owner, as far as they are on this page: what the owner has begun to answer,
// and what came of those that are answered. A question can stand in two places; both show the same.

import { byName } from "../core/by-name";
import { html } from "../core/markup";
import { refreshBells } from "../core/page-parts/counts";
import { asRead } from "../core/requests/as-read";
import { api } from "../core/requests/daemon";
import { attempt, deed, hasBecome } from "../core/requests/deed";
import { askBeforeReload } from "../core/requests/unsaved";
import { fit } from "../core/shape";
import { asked } from "../core/surfaces/confirmed";
import { ASKS, type Ask } from "./records";
import { countIn, matterGet } from "./state";
import { fieldsOf, writeOnAgain } from "./write-on";

/** What the owner has begun. Words are kept here from the first letter: the card may be drawn again at any time. */
interface Begun {
  /** The text that will go out is being changed; `draft` is what it is now. */
  edit?: boolean;
  draft?: string;
  /** What it was when they began. */
  from?: string;
  /** The row for a no is open, with the reason so far. */
  drop?: boolean;
  reason?: string;
  /** The row for an answer beside the options, and the answer so far. */
  other?: boolean;
  otext?: string;
  say?: string;
  /** The answer is under way. */
  busy?: boolean;
  /** The connection broke, so it may have arrived. */
  unsure?: boolean;
}

export interface AskOutcome {
  readonly a: Ask;
  readonly result: "answered" | "sent" | "granted" | "edited" | "dropped" | "over";
  readonly reason: string;
  /** The Vozud wants to know whether this kind needs asking at all, in the words of `cell`. */
  readonly askLearn: boolean;
  readonly cell: string;
  learnDone: boolean;
}

export const _ab = {
  open: new Map<string, Ask>(),
  begun: new Map<string, Begun>(),
  /** What was answered here, until the daemon asks it once more. */
  done: new Map<string, AskOutcome>(),
  /** Answered elsewhere, or passed, while the owner was writing. */
  missed: new Map<string, Ask>(),
  /** Answered since the last read, so that what came of them is still news. */
  fresh: new Set<string>(),
  /** The rules that came of a question, by its id. */
  learned: new Map<string, { readonly decide: string; readonly text: string }>(),
};

export const begunOf = (id: string): Begun => _ab.begun.get(id) ?? {};

const FIELDS = ["say", "otext", "reason", "draft"] as const;
type Field = (typeof FIELDS)[number];

export const fieldId = (id: string, field: Field): string => `ab-${field}-${id}`;

/** The fields that the owner has written in. */
export const writtenIn = (id: string): Field[] => FIELDS.filter((field) => begunOf(id)[field]);

askBeforeReload(() => [..._ab.begun.keys()].some((id) => writtenIn(id).length > 0));

const listeners = new Set<() => void>();
/** Called whenever a card has to be drawn again. */
export const onAsks = (listener: () => void): void => void listeners.add(listener);

function changed(): void {
  for (const listener of listeners) listener();
}

export function begin(id: string, more: Begun): void {
  _ab.begun.set(id, { ...begunOf(id), ...more });
  changed();
}

/** Notes what is typed. Its card shows it already, and two messages may ask about the same letter. */
export function typed(id: string, field: Field, text: string): void {
  _ab.begun.set(id, { ...begunOf(id), [field]: text });
  for (const other of fieldsOf(fieldId(id, field))) if (other.value !== text) other.value = text;
}

/** The open questions that `query` names: only these can be answered. `isAsked` says which the daemon would have named. */
export async function readAsks(query: string, isAsked: (ask: Ask) => boolean): Promise<Ask[]> {
  const before = new Map(_ab.done);
  const { items } = fit(ASKS, await api(`/api/asks?status=open&${query}`));
  // What was answered since the read was asked for is over. What had been answered by then is asked once more.
  const isOver = (id: string) => _ab.done.get(id) !== before.get(id);
  const open = items.filter(({ id, status }) => id && (!status || status === "open") && !isOver(id));
  for (const { id } of open) _ab.done.delete(id);
  const ids = new Set(open.map(({ id }) => id));
  const gone = [..._ab.open.values()].filter((ask) => isAsked(ask) && !ids.has(ask.id));
  const isNews = gone.length > 0 || open.some((ask) => isOther(_ab.open.get(ask.id), ask));
  for (const ask of gone) miss(ask);
  for (const ask of open) {
    _ab.open.set(ask.id, ask);
    _ab.missed.delete(ask.id);
  }
  // Whatever else the page can read: a card always shows what its answer would be to.
  if (isNews) changed();
  return open;
}

/** The Vozud may change what it asks for, such as a sum. */
const isOther = (before: Ask | undefined, now: Ask | undefined): boolean =>
  !!before && !!now && JSON.stringify(before) !== JSON.stringify(now);

/** What the Vozud asks for by now. An answer to what is over the daemon refuses in its own words. */
async function askNow(ask: Ask): Promise<Ask> {
  const [now] = await readAsks(`ids=${encodeURIComponent(ask.id)}`, ({ id }) => id === ask.id);
  return now ?? ask;
}

/** What the owner was writing stays in sight. */
function miss(ask: Ask): void {
  const { id } = ask;
  if (begunOf(id).busy) return;
  _ab.open.delete(id);
  if (writtenIn(id).length > 0) _ab.missed.set(id, ask);
  else _ab.begun.delete(id);
}

/** The owner needs the words no more. */
export function dismiss(id: string): void {
  _ab.missed.delete(id);
  _ab.begun.delete(id);
  changed();
}

/** What was answered before is no news any more. */
export function askNewsRead(): void {
  const isAnswering = [..._ab.begun.values()].some(({ busy }) => busy);
  if (!isAnswering) _ab.fresh.clear();
}

export const matterOfAsk = ({ source, matter_id }: Ask): string => source.matter_id || matter_id;

/** What came of the questions of a matter, as long as it is news or may become a rule. */
export const decidedIn = (matter: string): AskOutcome[] =>
  [..._ab.done.values()].filter(
    ({ a, askLearn, learnDone }) =>
      ((askLearn && !learnDone) || _ab.fresh.has(a.id)) && matterOfAsk(a) === matter,
  );

const REPLY = { ask_learn: false, cell: "" };

interface Answer {
  readonly path: "answer" | "approve" | "reject";
  readonly body: Record<string, string>;
  readonly result: AskOutcome["result"];
  readonly reason?: string;
  /** The field whose words go out with it. */
  readonly field?: Field;
}

/** An answer ends the question, and with it whatever else the owner has written there. */
async function losesNothing(id: string, sent?: Field): Promise<boolean> {
  const words = writtenIn(id).filter((field) => field !== sent && begunOf(id)[field]!.trim());
  if (words.length === 0) return true;
  const quotes = words.map((field) => html`<blockquote data-no-i18n>${begunOf(id)[field]}</blockquote>`);
  const title = "你写的还没发出去";
  const body = html`<p>这样答，不会带上你写的：</p>${quotes}`;
  return asked(title, body, { okText: "就这样答" });
}

/** Whether the daemon still waits for an answer. */
async function isOpen(id: string): Promise<boolean> {
  const { items } = fit(ASKS, await api(`/api/asks?status=open&ids=${encodeURIComponent(id)}`));
  return items.some((ask) => ask.id === id);
}

/** No answer has come, and the question is over: perhaps because another device has answered it otherwise. */
const OVER = Symbol();
const isOver = (id: string) =>
  hasBecome<boolean, unknown>(
    true,
    () => isOpen(id),
    (is) => !is && OVER,
  );

/**
 * A question may be withdrawn just then: what the owner has written to it has arrived when its matter holds it. Without a matter
 * nobody can know.
 */
function hasArrived(ask: Ask, words: string) {
  const matter = matterOfAsk(ask);
  const read = async () => {
    const [isAsked, now] = await Promise.all([isOpen(ask.id), matter ? matterGet(matter) : undefined]);
    return { isAsked, count: countIn(now, words) };
  };
  return hasBecome(read(), read, (now, before) => !now.isAsked && (now.count > before.count || undefined));
}

/**
 * Sends one answer, to `ask` as its owner has read it. Whatever is pressed until it has arrived changes nothing: an approval goes
 * out once.
 */
export async function settle(ask: Ask, { path, body, result, reason = "", field }: Answer): Promise<void> {
  const { id } = ask;
  if (!(await losesNothing(id, field))) return;
  // It may have been answered elsewhere while the owner was asked.
  if (!_ab.open.has(id) || begunOf(id).busy) return;
  begin(id, { busy: true });
  const { source, say, title, to } = ask;
  const written = Object.values(body).join();
  const { done: reply, arrived } = await attempt<unknown>(
    `给「${source.matter_title || say || title || to}」的答复没送到：{message}`,
    async (send) => {
      if (path !== "reject") await asRead(ask, () => askNow(ask));
      return send(`/api/asks/${encodeURIComponent(id)}/${path}`, "POST", body);
    },
    { look: field && written ? hasArrived(ask, written) : isOver(id) },
  );
  if (reply === undefined) {
    begin(id, { busy: false, unsure: begunOf(id).unsure || arrived });
    if (field) writeOnAgain(fieldId(id, field));
    // It may have been answered elsewhere.
    return showElsewhere();
  }
  const { ask_learn, cell } = fit(REPLY, path === "reject" ? null : reply);
  _ab.done.set(id, {
    a: ask,
    ...(reply === OVER ? { result: "over", reason: "" } : { result, reason }),
    askLearn: ask_learn,
    cell: cell || ask.cell,
    learnDone: false,
  });
  _ab.fresh.add(id);
  _ab.open.delete(id);
  _ab.begun.delete(id);
  changed();
  showElsewhere();
}

/** Whatever else counts or shows open questions. */
function showElsewhere(): void {
  refreshBells();
  byName.matterCardsHydrate?.();
  byName.refreshMattersBadge?.(true);
  byName.matterAsksChanged?.();
}

const RULES = { exceptions: [{ ref: "", text: "", decide: "", source: "" }] };
const readRules = async () => fit(RULES, await api("/api/agency")).exceptions;

/** Makes a rule for this kind of action. */
export async function learn(ask: Ask, decide: string): Promise<void> {
  const { id, pending_id } = ask;
  if (!pending_id) return;
  const reply = await deed<unknown>(
    "这条规矩没记下",
    async (send) => {
      await asRead(ask, () => askNow(ask));
      return send("/api/agency/learn", "POST", { id: pending_id, pending_id, decide });
    },
    {
      sets: `rule ${pending_id}`,
      look: hasBecome(
        readRules(),
        readRules,
        (now, before) =>
          now.find(
            (rule) =>
              rule.source === "owner_confirmed" &&
              rule.decide === decide &&
              !before.some(({ ref }) => ref === rule.ref),
          ) ?? false,
      ),
    },
  );
  if (reply === undefined) return;
  const outcome = _ab.done.get(id);
  if (outcome) outcome.learnDone = true;
  _ab.fresh.add(id);
  _ab.learned.set(id, { decide, text: fit({ text: "" }, reply).text || outcome?.cell || ask.cell });
  changed();
  byName.abSetInvalidate?.();
}
