// New conversations with the Vozud or with an agent. The daemon doesn't list them before something was said there, so what the
// panel knows of them stands here. Each goes the same way, and behind each step stand the functions below that belong to it:
//
// 1. Its owner presses 新聊天 in the rail, or 新会话 in the phone's drawer. `sessNew` (sidebar/session-window.ts) or `mConvNew`
//    (sidebar/phone-drawer.ts) asks the daemon for it. What is typed and sent for it before the answer waits under the draft key
//    of its partner alone (sidebar/type-ahead.ts): `whileAskedFor`, `isAskedFor`.
// 2. The daemon answers with its id. What was typed moves there, and what was sent goes out: `noteNewConversation`.
// 3. It opens as soon as its owner isn't busy with something else: `keepUntilOpened`, `noteOpened`.
// 4. It is on screen, with nothing in it: `skipFirstRead`, `needsRead`. If it fills the window, its id is `chat._sessDraft`.
// 5. Its owner goes elsewhere. The lists show it for as long as a draft or a file waits there: `newConversations`.
// 6. Something is said there. The daemon lists it, and it is like any other.

import { chatFirstDrafts } from "../composer/drafts";
import { noteHistory } from "../composer/history";
import { chatImgNames } from "../composer/tray";
import { conversationOf, draftKeyOf, sessIdFor } from "../people/conversations";

/** Draft keys of partners, each as often as a conversation with them is being asked for. */
const askedFor: string[] = [];

export async function whileAskedFor<T>(unnamed: string, answer: Promise<T>): Promise<T> {
  askedFor.push(unnamed);
  try {
    return await answer;
  } finally {
    askedFor.splice(askedFor.indexOf(unnamed), 1);
  }
}

/** As long as this is so, what waits under that draft key is for the new conversation, and for none that is read meanwhile. */
export const isAskedFor = (unnamed: string): boolean => askedFor.includes(unnamed);

/** The ids of all that were new since the panel was opened, the latest first. None changes its place in the lists. */
const known: string[] = [];

export function noteNewConversation(id: string): void {
  // What is typed there before anybody has read it is known to be the first.
  noteHistory(draftKeyOf(id), { end: 0, said: [] });
  if (!known.includes(id)) known.unshift(id);
}

const unopened = new Set<string>();

/** Its owner may have gone elsewhere by now. Until they open it the lists show it, even with nothing in it. */
export function keepUntilOpened(id: string): void {
  unopened.add(id);
}

export function noteOpened(id: string): void {
  unopened.delete(id);
}

let opensUnread = "";

/** The Vozud's conversation `conv` opens at once: the daemon has only just begun it, so nobody needs to ask what is in it. */
export function skipFirstRead(conv: string): void {
  opensUnread = conv;
}

/** False only the first time: something may have been said there since. */
export function needsRead(conv: string): boolean {
  if (conv !== opensUnread) return true;
  opensUnread = "";
  return false;
}

let firstMessages = (): readonly string[] => [];

/** The outbox stands above this file, so it hands over how to find the conversations whose first message is on its way. */
export function findFirstMessages(find: () => readonly string[]): void {
  firstMessages = find;
}

/** Those with a draft, a file or a first message on its way, and those that wait to be opened. Some may be listed by now. */
export function newConversations(): string[] {
  const withWords = [...new Set([...firstMessages(), ...chatFirstDrafts()])]
    .map(conversationOf)
    .filter(({ conv }) => conv && !conv.startsWith("org:"))
    .map(({ partner, conv }) => sessIdFor(partner, conv));
  // Some are from before a reload, or from another tab.
  known.unshift(...withWords.filter((id) => !known.includes(id)));
  return known.filter(
    (id) => unopened.has(id) || withWords.includes(id) || chatImgNames(draftKeyOf(id)).length > 0,
  );
}
