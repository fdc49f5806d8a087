// The owner's conversations as the daemon keeps them: who said what, in order, and how much of it is unread.
// A read returns the latest messages only, so a conversation of thousands costs what a short one does.

import type { OwnerMsg } from "../../web/chat/records";
import { newId } from "../lists";

export interface Conversation {
  readonly id: string;
  /** A conversation about an organization stands apart from the owner's own. */
  readonly organization?: { id: string; name: string };
  readonly messages: OwnerMsg[];
  unread: number;
}

export const history = {
  /** The owner's own conversations; one without messages is in no list yet. */
  own: [] as Conversation[],
  /** What a read without a conversation id shows. */
  current: "",
  organizations: [] as Conversation[],
};

export function newConversation(): Conversation {
  const conversation = { id: newId("c"), messages: [], unread: 0 };
  history.own.push(conversation);
  history.current = conversation.id;
  return conversation;
}

/** The conversation that the owner opened last; there always is one. */
export const current = (): Conversation =>
  history.own.find(({ id }) => id === history.current) ?? newConversation();

/** The conversation of that id; without one the current. */
export const conversationOf = (id: string | null | undefined): Conversation | undefined =>
  id ? history.own.find((conversation) => conversation.id === id) : current();

/** The owner's own conversations that have a message, the last used first. */
export function listed(): Conversation[] {
  return history.own.filter(({ messages }) => messages.length > 0).sort(byLastUse);
}

export function byLastUse(a: Conversation, b: Conversation): number {
  return updatedAt(b).localeCompare(updatedAt(a));
}

export const updatedAt = ({ messages }: Conversation): string => messages.at(-1)?.ts ?? "";

export const vozudUnread = (): number => history.own.reduce((sum, { unread }) => sum + unread, 0);

const TITLE_LENGTH = 18;

/** A conversation is called by the first thing the owner said in it. */
export function titleOf({ messages }: Conversation): string {
  const first = messages.find(({ dir, kind, body }) => dir === "in" && kind !== "system" && body !== "");
  return cut(withoutQuote(first?.body ?? "").replaceAll("\n", " "), TITLE_LENGTH);
}

/** What stands under the title of a conversation in a list. */
export function previewOf({ messages }: Conversation): string {
  const last = messages.at(-1);
  if (!last) return "";
  const attachment = last.images?.length
    ? "[图片]"
    : last.files?.length
      ? `[附件 ${last.files[0]!.name}]`
      : "";
  return (
    cut(
      withoutQuote(last.body)
        .replace(/[*#`>|]+/g, "")
        .replace(/\s+/g, " "),
      60,
    ) || attachment
  );
}

/** The text after the quote that it may begin with. */
export const withoutQuote = (body: string): string => body.replace(/^(?:>.*\n)+\n*/, "").trim();

export function cut(text: string, length: number): string {
  const characters = [...text.trim()];
  return characters.length > length ? characters.slice(0, length).join("") + "…" : characters.join("");
}
