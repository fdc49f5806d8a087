// What the owner types while a conversation is on its way. Its composer isn't there yet, so a field out of sight takes the
// words, also those of an input method, and hands them over together with the cursor. Enter sends them then, unless something
// older waits in that composer: it would go along unseen.

import { byName } from "../../core/by-name";
import { toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { element, html } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { chatAutoGrow, chatEnterSends, chatWireComposition, isComposing } from "../../core/typing";
import {
  chatDraftBeside,
  chatDraftBind,
  chatDraftMove,
  chatDraftPartner,
  chatDraftPut,
  chatRestoreDraft,
  composersOf,
  onComposer,
} from "../composer/drafts";
import { partnerName } from "../people/session-ids";
import { VOZUD } from "../state";
import { sayUnseen } from "../vozud/send";

const ID = "type-ahead";
const standIn = () => document.getElementById(ID) as HTMLTextAreaElement | null;

/** What was there when the owner pressed Enter. */
let sent = "";

/** Takes whatever is typed from now on, as the draft of this conversation. */
export function typeAhead(draftKey: string): void {
  if (standIn()?.dataset.draftKey !== draftKey) {
    endTypeAhead();
    const made = html`<textarea id="${ID}" data-draft-key="${draftKey}" aria-label="载入中…" tabindex="-1"></textarea>`;
    const field = element(made) as HTMLTextAreaElement;
    document.body.append(field);
    chatRestoreDraft(ID, null);
    field.defaultValue = field.value;
    chatWireComposition(ID);
    sent = "";
    field.addEventListener("keydown", enter);
  }
  standIn()!.focus({ preventScroll: true });
}

/** Whoever opens a conversation begins to type at once, unless they are busy with something else. */
export function takeWords(draftKey: string): void {
  if (document.activeElement?.closest(`input, textarea:not(#${ID}), [role=dialog]`)) return;
  const composer = composersOf(draftKey).find((input) => input.id !== ID && !input.closest("[inert]"));
  if (composer) return composer.focus({ preventScroll: true });
  typeAhead(draftKey);
  onPageEnd(() => endTypeAhead(draftKey));
}

/** A new conversation has got its name. */
export function nameTypeAhead(unnamed: string, draftKey: string): void {
  if (standIn()?.dataset.draftKey === unnamed) chatDraftBind(ID, draftKey);
  else chatDraftMove(unnamed, draftKey);
}

/** No composer takes over. The words stay a draft, unless the owner has pressed Enter: then they go out all the same. */
export function endTypeAhead(draftKey = standIn()?.dataset.draftKey): void {
  const field = standIn();
  if (!field || field.dataset.draftKey !== draftKey) return;
  field.remove();
  if (isSent(field)) sendUnseen(draftKey!, field);
}

/** What can't go, such as to a friend whom the Vozud answers, stays there as a draft. */
async function sendUnseen(
  draftKey: string,
  { value, defaultValue: before }: HTMLTextAreaElement,
): Promise<void> {
  const partner = chatDraftPartner(draftKey);
  const ways = { ag_: byName.myAgentSayUnseen, g_: byName.groupSayUnseen };
  const way = Object.entries(ways).find(([kind]) => partner.startsWith(kind))?.[1] ?? byName.a2aSayUnseen;
  const say = partner === VOZUD ? sayUnseen : way;
  const isAlone = !before.trim() && chatDraftBeside(draftKey).length === 0;
  const words = sent.trim();
  const since = value.slice(sent.length);
  if (isAlone && (await say?.(draftKey, words).catch(() => false))) return chatDraftPut(draftKey, since);
  toast(t("给「{name}」的这句还没发出去，留在那边的草稿里了", { name: partnerName(partner) }), "error");
}

const isSent = ({ value }: HTMLTextAreaElement) => sent !== "" && value.startsWith(sent);

function enter(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  const field = event.currentTarget as HTMLTextAreaElement;
  const { defaultValue: before } = field;
  const typed = typedIn(field).trim();
  if (!typed) return;
  sent = `${[before.trimEnd(), typed].filter(Boolean).join("\n")}\n`;
  write(field, sent);
}

/** Without the draft that was there before. */
const typedIn = ({ value, defaultValue: before }: HTMLTextAreaElement) =>
  value.startsWith(before) ? value.slice(before.length) : value;

/** As if the owner had typed it. */
function write(field: HTMLTextAreaElement, text: string): void {
  field.value = text;
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

function handOver(field: HTMLTextAreaElement, composer: HTMLTextAreaElement): void {
  if (!field.isConnected || !composer.isConnected) return;
  if (isComposing(field)) {
    field.addEventListener("compositionend", () => setTimeout(handOver, 0, field, composer), { once: true });
    return;
  }
  const { value, defaultValue: before } = field;
  const draftKey = field.dataset.draftKey!;
  const isExpected = composer.dataset.draftKey === draftKey;
  const older = [isExpected ? before : composer.value, ...chatDraftBeside(composer.dataset.draftKey!)];
  if (value !== before && isExpected) {
    composer.value = value;
    chatAutoGrow(composer);
  } else if (value !== before) {
    // Another conversation was the current one. The draft of the one that was expected stays there.
    write(composer, composer.value + typedIn(field));
    chatDraftPut(draftKey, before);
  }
  if (field === document.activeElement) {
    composer.focus({ preventScroll: true });
    composer.setSelectionRange(composer.value.length, composer.value.length);
  }
  field.remove();
  if (!isSent(field)) return;
  if (older.some((text) => text.trim())) toast("这里还有没发的，和刚写的放在一起了，看过再发");
  // The conversation is still being drawn.
  else queueMicrotask(() => send(composer, value.slice(sent.length)));
}

/** Sends what the composer holds, but for what was typed after Enter. */
function send(composer: HTMLTextAreaElement, since: string): void {
  composer.value = composer.value.slice(0, composer.value.length - since.length);
  composer.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
  if (since) write(composer, composer.value + since);
}

/**
 * The conversation has been drawn, perhaps with the composer that was there before. If nobody can write in it, the focus goes
 * to its row.
 */
export function landTypeAhead(pane: Element, row: HTMLElement | null): void {
  const field = standIn();
  const composer = pane.querySelector<HTMLTextAreaElement>("textarea[data-draft-key]:not([inert] *)");
  if (!field || !composer) return;
  if (composer.matches(":read-write")) return handOver(field, composer);
  if (field === document.activeElement) row?.focus({ preventScroll: true });
  endTypeAhead();
}

onComposer({
  serves(input) {
    const field = standIn();
    if (
      field &&
      field !== input &&
      input.matches(":read-write") &&
      field.dataset.draftKey === input.dataset.draftKey
    )
      handOver(field, input);
  },
  moved(from, to) {
    // The owner is writing in a conversation that is gone.
    if (composersOf(from).some((input) => input === document.activeElement)) typeAhead(to);
  },
});
