// How the phone's own sources are connected. Android asks the owner for each permission, all that were chosen in one go, and
// only then, by itself, for the place: its dialogs never lie over each other.

import { host } from "../../core/device/host";
import { answerOf } from "../../core/device/host-answers";
import { dict, fit } from "../../core/shape";
import type { DeviceCard } from "./records";
import { go } from "./screens";
import {
  armFiles,
  changed,
  chosenCards,
  isFiles,
  isPhoneConnected,
  marks,
  reloadSources,
  selected,
  startPoll,
  wizard,
} from "./sources";

const app = () => host.QuazelLocal;

/** How often the owner has said no to each card. Android soon stops asking, and its settings are the only way left. */
const refusals = new Map<string, number>();
const ASKS = 2;

let isPlaceNext = false;

const phoneCards = (): readonly DeviceCard[] => wizard.sources.phone;
const isAsking = ({ id }: DeviceCard): boolean => marks.get(id) === "run";

const namesOf = (cards: readonly DeviceCard[]): string =>
  JSON.stringify([...new Set(cards.flatMap(({ permissions }) => permissions))]);

const isGranted = ({ permissions }: DeviceCard, granted: Readonly<Record<string, boolean>> = {}): boolean =>
  permissions.length > 0 && permissions.every((name) => granted[name]);

function ask(cards: readonly DeviceCard[]): void {
  try {
    app()!.requestPermissions!(namesOf(cards));
  } catch {
    takePermissions({});
  }
}

/** Asks for everything that the owner has chosen, and goes on. */
export function askForChosen(): void {
  const chosen = chosenCards();
  if (chosen.length === 0 || !app()?.requestPermissions) {
    wizard.phase = "done";
    return go("s2");
  }
  wizard.phase = "auth";
  for (const { id } of chosen) marks.set(id, "run");
  isPlaceNext = chosen.some(({ app_state }) => app_state);
  changed();
  const ordinary = chosen.filter(({ app_state }) => !app_state);
  if (ordinary.some(({ permissions }) => permissions.length > 0)) ask(ordinary);
  else takePermissions({});
}

/** Android has one answer for whatever was asked, so it holds for every card that waits for one. */
export async function takePermissions(result: unknown): Promise<void> {
  const granted = fit(dict(false), result);
  const asked = phoneCards().filter((card) => isAsking(card) && !card.app_state);
  const arming = asked.map((card) => {
    const yes = isGranted(card, granted);
    marks.set(card.id, yes ? "wait" : "deny");
    if (!yes) refusals.set(card.id, (refusals.get(card.id) ?? 0) + 1);
    return yes && isFiles(card) && armFiles(card, "android-files");
  });
  changed();
  await Promise.all(arming);
  try {
    app()?.ingestNow?.();
  } catch {
    // The app sends by itself in a while.
  }
  if (!isPlaceNext) return endAsking();
  isPlaceNext = false;
  const place = phoneCards().find(({ app_state }) => app_state);
  if (!place || !askForPlace(place)) endWithPlace();
}

async function endAsking(): Promise<void> {
  wizard.phase = "done";
  changed();
  await reloadSources();
  startPoll();
}

/** False when the app can't; its answer is an event. */
function askForPlace({ id }: DeviceCard): boolean {
  try {
    app()!.setLocationAllowed!(true);
    return true;
  } catch {
    marks.set(id, "deny");
    changed();
    return false;
  }
}

function endWithPlace(): void {
  if (wizard.phase === "auth" && !phoneCards().some(isAsking)) endAsking();
}

addEventListener("qz-location-state", () => {
  for (const card of phoneCards()) if (card.app_state && isAsking(card)) marks.delete(card.id);
  endWithPlace();
  changed();
});

/** Asks for one card. What Android won't ask again, or has granted already, is settled in the app's own settings. */
export function askForOne(id: string): void {
  const card = phoneCards().find((one) => one.id === id);
  if (!card || isPhoneConnected(card) || isAsking(card)) return;
  if (!app()?.requestPermissions) {
    selected.add(id);
    return changed();
  }
  const hasRefused = marks.get(id) === "deny" && (refusals.get(id) ?? 0) >= ASKS;
  if ((hasRefused || (card.state === "need" && isGranted(card, permissionState([card])))) && openSettings())
    return;
  marks.set(id, "run");
  changed();
  if (card.app_state) askForPlace(card);
  else ask([card]);
}

function openSettings(): boolean {
  try {
    app()!.openAppSettings!();
    return true;
  } catch {
    return false;
  }
}

const permissionState = (cards: readonly DeviceCard[]) =>
  answerOf(dict(false), () => app()!.permissionState!(namesOf(cards)));

/** The owner may have granted in the settings what they refused before; cards that they never touched stay as they are. */
function lookAgain(): void {
  if (document.hidden) return;
  const touched = phoneCards().filter((card) => {
    const mark = marks.get(card.id);
    const waits = card.state === "need" && mark !== undefined && !isPhoneConnected(card);
    return !card.app_state && card.permissions.length > 0 && (mark === "deny" || mark === "run" || waits);
  });
  if (touched.length === 0) return;
  const granted = permissionState(touched);
  const now = touched.filter((card) => marks.get(card.id) !== "wait" && isGranted(card, granted));
  for (const { id } of now) marks.set(id, "run");
  if (now.length > 0) takePermissions(granted);
}
document.addEventListener("visibilitychange", lookAgain);
addEventListener("focus", lookAgain);
