// How this computer's sources and the owner's accounts are connected. Files need only a word to the daemon; accounts are
// let in on a page of their provider.

import { CONNECTOR_ADD_RESULT } from "../../connections/accounts/records";
import { isWebAddress } from "../../core/address";
import { expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import type { DeviceCard, WizardCard } from "./records";
import { tell } from "./requests";
import { go, say } from "./screens";
import {
  armFiles,
  awaitSignIn,
  changed,
  chosenCards,
  marks,
  reach,
  reloadSources,
  SIGN_IN_MS,
  startPoll,
  wizard,
} from "./sources";

const COMPUTER_MS = 180_000;
const ACCOUNT_MS = 30_000;

const add = ({ id }: WizardCard, ms: number): Promise<unknown> =>
  tell("/api/connectors/add", { id, fields: {} }, ms);

/** Files are read from then on; another program's conversations connect the way accounts do. */
async function connectCard(card: DeviceCard): Promise<void> {
  marks.set(card.id, "run");
  changed();
  const isConnector = card.action === "connector";
  const done = isConnector
    ? await reach(card, () => add(card, COMPUTER_MS))
    : await armFiles(card, "filesystem");
  if (done === false) marks.delete(card.id);
  else marks.set(card.id, "wait");
}

/** Has the chosen files read, and goes on without waiting for the first of them. */
export async function readChosen(): Promise<void> {
  const chosen = chosenCards();
  if (chosen.length > 0) {
    wizard.phase = "auth";
    await Promise.all(chosen.map(connectCard));
    reloadSources();
    startPoll();
  }
  wizard.phase = "done";
  changed();
  go("s2");
}

async function connLocal(id: string): Promise<void> {
  const card = wizard.sources.local.find((one) => one.id === id);
  if (!card || marks.get(id) === "run") return;
  await connectCard(card);
  changed();
  await reloadSources();
  startPoll(SIGN_IN_MS);
}

async function conn(id: string): Promise<void> {
  const card = wizard.sources.account.find((one) => one.id === id);
  if (!card || marks.get(id) === "run") return;
  marks.set(id, "run");
  changed();
  const isElsewhere = await reach(card, async () => openProvider(await add(card, ACCOUNT_MS)));
  marks.delete(id);
  await reloadSources();
  changed();
  if (isElsewhere) awaitSignIn(card);
}

/** False when there is nothing to do there: the account is connected already. */
function openProvider(reply: unknown): boolean {
  const { authorize_url, authorize_app_url } = fit(CONNECTOR_ADD_RESULT, reply);
  if (!authorize_url) return false;
  if (host.QuazelLocal?.openUrl) host.QuazelLocal.openUrl(authorize_app_url || authorize_url);
  else if (isWebAddress(authorize_url)) {
    const page = open(authorize_url);
    if (page) page.opener = null;
    else location.assign(authorize_url);
  }
  return true;
}

async function openFix(pane: string): Promise<void> {
  try {
    await tell("/api/system/open-settings", { pane });
    say("s1", "已打开系统设置：把澄枢打开后回来点「重试」");
  } catch (failure) {
    const byHand = "打不开系统设置，请手动到 隐私与安全性 → 完全磁盘访问 里打开澄枢";
    say("s1", messageOf(failure) || byHand, true);
  }
}

export const on = expose({ connLocal, conn, openFix });
