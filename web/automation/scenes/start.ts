// Starting a scene. One that the daemon has picked becomes a run, which the conversation shows; one that everybody has
// becomes an ordinary sentence to the Vozud.

import { a2aRenderVozudConv, a2aSendVozud } from "../../chat/pages/desktop-vozud";
import { mRenderVozudConv, mSendVozud } from "../../chat/pages/phone-vozud";
import { chatDraftKey, sessIdFor } from "../../chat/people/conversations";
import { mConvNew } from "../../chat/sidebar/phone-drawer";
import { sessNew } from "../../chat/sidebar/session-window";
import { currentOwn } from "../../chat/sidebar/switching";
import { chat, VOZUD } from "../../chat/state";
import { conversationKept, keepTo } from "../../chat/vozud/read";
import { currentAddress } from "../../core/address";
import { mGo } from "../../core/back-stack";
import { isMobileMode, isPhonePage } from "../../core/layout";
import { api, quietly } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { LANG, t } from "../../core/words/labels";
import { scnDrop, scnFetch, scnRefetchNow, scnRefetchSoon } from "./catalogue";
import { SCENE_KINDS } from "./kinds";
import { scnCronName, scnFind, scnTr } from "./pool";
import { SCENE_CHECK, SCENE_RUN, type SceneCheck } from "./records";
import { runs } from "./runs";
import type { SceneCard } from "./templates";

const MAIN_CHAT = `#/chat/${VOZUD}`;
const LOOK_MS = 80;
const PATIENCE_MS = 8000;

export const readCheck = async (id: string): Promise<SceneCheck> =>
  fit(SCENE_CHECK, await api(`/api/scenes/check?id=${encodeURIComponent(id)}`));

/** Whether a run has begun since `before` was read. What runs once has left the pool by then. */
function hasBegun({ id, freq }: SceneCard, before?: SceneCheck) {
  const read = async (): Promise<SceneCheck> => {
    await scnFetch();
    return freq === "一次" && !scnFind(id) ? { ...fit(SCENE_CHECK, {}), busy: true } : readCheck(id);
  };
  return hasBecome(
    before ?? read(),
    read,
    ({ busy, runs }, was) =>
      (busy && !was.busy) || runs.some(({ started }) => !was.runs.some((run) => run.started === started)),
  );
}

/** Begins a run, unless one is under way; true when there is one. `before` is what was found when the owner pressed. */
export async function scnRunStart(
  card: SceneCard,
  off: readonly number[],
  mk_app: boolean,
  before?: SceneCheck,
): Promise<boolean> {
  const begun = await deed(
    `「${scnTr(card, card.t)}」没开始`,
    async (send) => {
      // Another device may have begun it since.
      if ((await readCheck(card.id)).busy) return true;
      const run = fit(SCENE_RUN, await send("/api/scenes/run", "POST", { id: card.id, off, mk_app }));
      // Its message is then drawn complete the moment it arrives.
      runs.set(run.id, run);
      return true;
    },
    { look: hasBegun(card, before) },
  );
  if (!begun) return false;
  if (card.freq === "一次") scnDrop(card.id);
  else if (card.pinned) scnRefetchNow();
  else scnRefetchSoon();
  return true;
}

/** Whether the daemon's current conversation, in which runs begin, is the one that is open here. */
export const isCurrentOpen = async (): Promise<boolean> =>
  (await currentOwn().catch(() => "")) === sessIdFor(VOZUD, conversationKept());

/** Opens the current conversation. */
export function goToChat(): void {
  if (currentAddress() !== MAIN_CHAT) return mGo(MAIN_CHAT);
  keepTo();
  const draw = isMobileMode() ? mRenderVozudConv : a2aRenderVozudConv;
  draw(false);
}

/** What is asked of the Vozud, with what the owner has left out. */
function scnMessage(card: SceneCard, sel: ReadonlySet<number>): string {
  const en = LANG === "en";
  const say = (text: string) => scnTr(card, text);
  const left = card.uses
    .filter(([, , optional], i) => optional && !sel.has(i))
    .map(([kind, text]) => {
      const name = t(SCENE_KINDS[kind]!.name);
      return en ? `${name} (${say(text)})` : `${name}（${text}）`;
    });
  const task = say(scnCronName(card));
  const parts = en
    ? [
        card.how && `do it the way the scene card says: ${say(card.how)}`,
        left.length > 0 && `skip these: ${left.join(", ")}`,
        task && `if you set up a scheduled task, name it "${task}"`,
      ]
    : [
        card.how && `照场景卡上说的办：${card.how}`,
        left.length > 0 && `这些不用：${left.join("、")}`,
        task && `要建定时任务的话，名字就叫「${task}」`,
      ];
  const rest = parts.filter(Boolean).join(en ? "; " : "；");
  return rest ? `${say(card.t)}\n\n${en ? `(${rest})` : `（${rest}）`}` : say(card.t);
}

async function scnWaitFor(there: () => boolean): Promise<boolean> {
  const until = Date.now() + PATIENCE_MS;
  while (!there()) {
    if (Date.now() > until) return false;
    await new Promise((done) => setTimeout(done, LOOK_MS));
  }
  return true;
}

const composer = (): HTMLElement | null =>
  document.getElementById(isPhonePage() ? "m-vozud-input" : "vozud-input");

/** Makes a conversation for it and waits until one can write there; false when its owner has gone elsewhere, too. */
async function freshConversation(): Promise<boolean> {
  if (isMobileMode()) {
    if (currentAddress() !== MAIN_CHAT) goToChat();
    await scnWaitFor(() => composer() !== null && chat._vozudConvId !== "");
    // Elsewhere another one may be open by now, and would make way for it.
    if (currentAddress() !== MAIN_CHAT) return false;
  }
  if (!(await (isMobileMode() ? mConvNew() : sessNew()))) return false;
  const made = chatDraftKey(VOZUD, conversationKept());
  return scnWaitFor(() => composer()?.dataset.draftKey === made);
}

/** What the owner was writing stays in the composer. */
export async function startTemplate(
  card: SceneCard,
  sel: ReadonlySet<number>,
  fromEmpty: boolean,
): Promise<void> {
  const message = scnMessage(card, sel);
  const isThere = await (fromEmpty ? scnWaitFor(() => composer() !== null) : freshConversation());
  if (!isThere) return toast("没打开聊天，稍后再试", "error");
  const { id, t: title, cat } = card;
  quietly("/api/scenes/start", { id, title, cat });
  await (isPhonePage() ? mSendVozud(message) : a2aSendVozud(message));
}
