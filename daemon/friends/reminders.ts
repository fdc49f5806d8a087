// Friends who wait for a word of the owner's own: who has had it since, and drafts for those who haven't.

import { reminder } from "../chat/cards";
import { now, pause } from "../clock";
import { fields, get, post } from "../http";
import { known } from "../lists";
import { personOf } from "./people";

interface Reminder {
  readonly id: string;
  readonly items: readonly { readonly peer: string; readonly name: string }[];
}

const waiting = reminder.dm_remind as Reminder;
/**
 * Taken once, when the module loads: a reply written before then doesn't count, however recent it
 * is.
 */
const since = now();

const reminderOf = (id: string): Reminder => known(waiting.id === id ? waiting : undefined, "没有这条提醒");

/**
 * Messages marked auto are passed over, because an answer that the owner's Vozud gave is not the
 * owner's own word.
 */
const hasAnswer = (peer: string): boolean =>
  personOf(peer).messages.some(({ dir, auto, ts }) => dir === "out" && !auto && Date.parse(ts) > since);

get("/api/a2a/dm-remind/:id", ({ params }) => ({
  items: reminderOf(params.id).items.map(({ peer }) => ({ peer, replied: hasAnswer(peer) })),
}));

const DRAFTS_MS = 1000;
const DRAFTS = ["好的，我晚点给你准话。", "看到了，谢谢你惦记。我晚上回你。", "行，就按你说的来。"];
/**
 * One counter serves all peers and reminders: each request takes the next text, and the fourth
 * starts again with the first.
 */
let drafts = 0;

post("/api/a2a/dm-remind/:id/draft", async ({ params, body }) => {
  reminderOf(params.id);
  fields(body, { peer: "" }, { fresh: false });
  await pause(DRAFTS_MS);
  return { draft: DRAFTS[drafts++ % DRAFTS.length] };
});
