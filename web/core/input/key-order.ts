// Who gets a key, wherever the focus is. They are asked in this order, until one has a use for it and calls preventDefault().
// What takes a key from nobody, such as typing.ts, listens by itself.

import type { Stop } from "../page";

const ORDER = [
  // ⌘K or Ctrl+K, also where something has keys of its own, such as a terminal.
  "search",
  // A letter right behind words that came back into a composer begins a new line there.
  "words that came back",
  // A letter for nobody goes into the composer, and keys that this has no use for go to the messages.
  "next letter",
  // Shift+F10 on a message.
  "message menu",
  // Escape leaves it, while the menus and dialogs of the page stay open.
  "history of a conversation",
  // Composers, fields, lists and buttons: the browser asks them itself.
  "focus",
  // Escape closes the top one, Tab stays in it, and in a menu the arrows move.
  "what lies over the page",
  // The arrows lead from one message to the next.
  "messages",
  // They choose in the list beside what is read.
  "list",
  // What is left scrolls what is being read, or selects all of it.
  "reading",
] as const;
type Asked = Exclude<(typeof ORDER)[number], "focus">;

const FOCUS = ORDER.indexOf("focus");

let asked: readonly { readonly place: number; readonly hear: (event: KeyboardEvent) => void }[] = [];

/** Takes a place in the order, until the returned function is called. */
export function onKey(who: Asked, hear: (event: KeyboardEvent) => void): Stop {
  const one = { place: ORDER.indexOf(who), hear };
  asked = [...asked, one].sort((a, b) => a.place - b.place);
  return () => {
    asked = asked.filter((other) => other !== one);
  };
}

function ask(event: KeyboardEvent, isTheirs: (place: number) => boolean): void {
  for (const { place, hear } of asked) if (isTheirs(place) && !event.defaultPrevented) hear(event);
}

document.addEventListener(
  "keydown",
  (event) => {
    ask(event, (place) => place < FOCUS);
    if (event.defaultPrevented) event.stopPropagation();
  },
  true,
);
document.addEventListener("keydown", (event) => ask(event, (place) => place > FOCUS));
