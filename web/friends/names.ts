// What people are called in words that go out. What the owner calls somebody is private, and may say more than a name.

import { personNameJs } from "../chat/people/contact-actions";
import { chat } from "../chat/state";

/** As their own card has it; where that isn't known, what the owner calls them, without the remarks behind it. */
export const nameOnCard = (fingerprint: string, note: string): string =>
  chat._a2aData?.friends.find((friend) => friend.fingerprint === fingerprint)?.name || personNameJs(note);
