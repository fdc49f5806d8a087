// The sources that the first run offers and how each of them stands. The daemon's list is replaced with every answer;
// what only this page knows is kept beside it, by the cards' ids.

import { locationState } from "../../core/device/host-answers";
import { every, type Stop } from "../../core/page";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { type DeviceCard, ONBOARDING_SOURCES, type WizardCard } from "./records";
import { read, tell } from "./requests";

/** `run`: a dialog of the system, or the connection, is under way. `wait`: granted, and the daemon begins to read. */
type Mark = "run" | "deny" | "wait";

export const wizard = {
  sources: fit(ONBOARDING_SOURCES, null),
  /** The owner chooses, the system asks them, and from then on each card goes by itself. */
  phase: "pick" as "pick" | "auth" | "done",
};
export const selected = new Set<string>();
export const marks = new Map<string, Mark>();
/** Why a connection failed: the daemon's next answer knows nothing of it. */
const failures = new Map<string, string>();
/** Accounts whose owner is on the provider's page, with the state that they had before. */
const awaiting = new Map<string, string>();

let redraw = (): void => {};
/** Names the drawing that follows every change. */
export function drawnBy(draw: () => void): void {
  redraw = draw;
}
export const changed = (): void => redraw();

export const isFiles = ({ id, collector }: DeviceCard): boolean =>
  id === "android-files" || collector === "filesystem";

export const isAccountConnected = ({ state }: WizardCard): boolean =>
  state === "reading" || state === "ready";

export function isPhoneConnected(card: DeviceCard): boolean {
  if (card.app_state) return locationState().granted;
  const mark = marks.get(card.id);
  return (
    isAccountConnected(card) || mark === "wait" || (isFiles(card) && card.state === "need" && mark !== "deny")
  );
}

export const isLocalConnected = (card: DeviceCard): boolean =>
  isAccountConnected(card) || marks.get(card.id) === "wait";

/** What the owner has chosen on this device and the screen's button connects; a connector has a button of its own. */
export function chosenCards(): readonly DeviceCard[] {
  const { android, phone, local } = wizard.sources;
  const open = android
    ? phone.filter((card) => !isPhoneConnected(card))
    : local.filter((card) => card.action !== "connector" && !isLocalConnected(card));
  return open.filter(({ id }) => selected.has(id));
}

/** How many sources are connected, on this device and elsewhere. */
export function connectedCount(): number {
  const { android, phone, local, account } = wizard.sources;
  const own = android ? phone.filter(isPhoneConnected) : local.filter(isLocalConnected);
  return own.length + account.filter(isAccountConnected).length;
}

/** The sources of any device, but for the place, of which nothing is read. */
const readableCards = ({ phone, local } = wizard.sources): readonly DeviceCard[] =>
  [...phone, ...local].filter(({ app_state }) => !app_state);

/** Everything on offer, as what was read refers to it. */
export const allCards = (
  { phone, local, account } = wizard.sources,
): (WizardCard & Partial<DeviceCard>)[] => [...phone, ...local, ...account];

/** Whether there is anything by which the Vozud could recognise its owner; a place alone says nothing. */
export function isAnythingConnected(): boolean {
  const { phone, local, account } = wizard.sources;
  return (
    phone.some((card) => !card.app_state && isPhoneConnected(card)) ||
    local.some(isLocalConnected) ||
    account.some(isAccountConnected)
  );
}

async function loadSources(): Promise<void> {
  const reply = await read("/api/onboarding/sources");
  if (reply === null) throw new Error(t("连不上澄枢"));
  const sources = fit(ONBOARDING_SOURCES, reply);
  for (const card of allCards(sources)) {
    if (card.state !== "reading" && card.state !== awaiting.get(card.id)) awaiting.delete(card.id);
    if (card.state === "unconnected") showFailure(card);
    else failures.delete(card.id);
  }
  wizard.sources = sources;
  changed();
}

/** Reads them again; without an answer the last ones stay. */
export const reloadSources = (): Promise<void> => loadSources().catch(() => {});

function showFailure(card: WizardCard): void {
  const need = failures.get(card.id);
  if (need !== undefined) Object.assign(card, { state: "need", need });
}

/** Connects a card, or has its files read; false when that failed, which the card then says. */
export async function reach<T>(card: WizardCard, work: () => Promise<T>): Promise<T | false> {
  failures.delete(card.id);
  try {
    return await work();
  } catch (failure) {
    failures.set(card.id, messageOf(failure));
    for (const one of allCards()) if (one.id === card.id) showFailure(one);
    return false;
  }
}

/** The collector goes over the recent files of the whole device; nobody has to choose folders on the first evening. */
export const armFiles = (card: DeviceCard, usual: string): Promise<unknown> =>
  reach(card, () =>
    tell("/api/onboarding/source-folders", { collector: card.collector || usual, extra_roots: [] }),
  );

const POLL_MS = 2000;
const FIRST_DATA_MS = 90_000;
/** An owner who signs in elsewhere needs longer. */
export const SIGN_IN_MS = 180_000;

let pollUntil = 0;
let stopPoll: Stop | undefined;

/** Follows the cards until their first data is there, at most for so long. */
export function startPoll(ms = FIRST_DATA_MS): void {
  pollUntil = Date.now() + ms;
  stopPoll ??= every(POLL_MS, async () => {
    await reloadSources();
    const cards = readableCards();
    for (const { id, state } of cards)
      if (marks.get(id) === "wait" && state !== "unconnected") marks.delete(id);
    changed();
    const isPending = cards.some(({ id, state }) => state === "reading" || marks.get(id) === "wait");
    if ((isPending || awaiting.size > 0) && Date.now() < pollUntil) return;
    stopPoll?.();
    stopPoll = undefined;
    awaiting.clear();
  });
}

/** The owner has gone to the provider's page; the card tells when they are back. */
export function awaitSignIn({ id }: WizardCard): void {
  const card = wizard.sources.account.find((one) => one.id === id);
  if (card && !isAccountConnected(card)) awaiting.set(id, card.state);
  startPoll(SIGN_IN_MS);
}

/** The first reading also chooses what is usual. */
export async function beginWithSources(): Promise<void> {
  await loadSources();
  for (const { id, checked } of allCards()) if (checked) selected.add(id);
  changed();
}

/** What the daemon was already reading when the page opened goes on. */
export function followWhatIsRead(): void {
  if (readableCards().some(({ state }) => state === "reading")) startPoll();
}
