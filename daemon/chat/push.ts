// Tells the panels that look at a conversation what happens in it: the words while they are written, and for
// everything else that it is time to read. Who follows "" follows whatever conversation is current.

import { after } from "../clock";
import type { Emit, Follow } from "../http";
import { type Conversation, history } from "./history";

/** A panel notices at the next event that its owner has gone elsewhere, so there is one now and then. */
const PING_MS = 20_000;

interface Follower {
  readonly conversation: string;
  readonly emit: Emit;
}

const followers = new Set<Follower>();
let stopPings: (() => void) | undefined;

/** `greet` tells a new follower where things stand. */
export const follow =
  (conversation: string, greet: (emit: Emit) => void): Follow =>
  (emit) => {
    const follower = { conversation, emit };
    followers.add(follower);
    stopPings ??= after(PING_MS, ping);
    emit("hello");
    greet(emit);
    return () => {
      followers.delete(follower);
      if (followers.size > 0) return;
      stopPings?.();
      stopPings = undefined;
    };
  };

function ping(): void {
  stopPings = after(PING_MS, ping);
  for (const { emit } of followers) emit("ping");
}

export function tell(conversation: Conversation, type: string, fields?: object): void {
  for (const follower of followers)
    if ((follower.conversation || history.current) === conversation.id) follower.emit(type, fields);
}
