// Sending to friends and groups. Each request carries one attachment at most, so a message with several becomes a row
// of requests, and one that breaks off can go on where it stopped.

import { say } from "../../core/daemon";
import { inOrder } from "./in-order";
import { type TrayItem, uploadOf } from "./tray";

interface Posted {
  /** How many requests went through; the first one carries the text. */
  readonly sent: number;
  /** What ended the row early, or null. */
  readonly error: unknown;
}

export function chatPeerPost(fingerprint: string, body: string, items: readonly TrayItem[]): Promise<Posted> {
  return postEach(`/api/a2a/conversations/${encodeURIComponent(fingerprint)}/send`, body, items);
}

export function chatGroupPost(gid: string, body: string, items: readonly TrayItem[]): Promise<Posted> {
  const batch = items.length > 1 && { batch: batchId(items.length) };
  return postEach(`/api/a2a/groups/${encodeURIComponent(gid)}/send`, body, items, batch);
}

/** Joins the messages of one send. The count at its end tells Vozuds to wait for the rest before they answer. */
const batchId = (count: number) => `b${Date.now().toString(36)}${randomText(6)}-${count}`;

/** Letters and digits that tell two ids of the same millisecond apart. */
export const randomText = (length: number): string =>
  Math.random()
    .toString(36)
    .slice(2, 2 + length)
    .padEnd(length, "0");

/** How long the next message waits for an answer that doesn't come. */
const HANGS_MS = 60_000;

async function postEach(
  path: string,
  body: string,
  items: readonly TrayItem[],
  batch: { batch: string } | false = false,
): Promise<Posted> {
  let sent = 0;
  const post = async () => {
    if (items.length === 0) await say(path, { body });
    for (const item of items) {
      await item.read;
      await say(path, { body: sent === 0 ? body : "", attachment: uploadOf(item), ...batch });
      sent++;
    }
  };
  try {
    await inOrder(path, post, HANGS_MS);
    return { sent: Math.max(sent, 1), error: null };
  } catch (error) {
    return { sent, error };
  }
}
