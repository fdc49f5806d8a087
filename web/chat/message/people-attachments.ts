// Attachments in conversations with friends and groups, where each message carries one at most. What a member sends to
// a group in one go is drawn as one bubble (group-batches.ts).

import type { Markup } from "../../core/markup";
import { chatAttIsImageName } from "../composer/limits";
import { type AttachmentItem, type BubbleInner, chatAttsBubbleInner, type Progress } from "./attachments";

interface ArtifactMessage {
  readonly id: string;
  readonly artifact_name?: string;
  /** Names an attachment that is sent in parts; a small one travels inside its message. */
  readonly artifact_id?: string;
  readonly artifact_size?: number;
}

/** The attachment of a message; `peer` is the friend's fingerprint or what the group's reply names. */
export function chatAttOfGroupMsg(
  m: ArtifactMessage,
  peer: string,
  pending: ReadonlySet<string>,
  progress: Readonly<Record<string, Progress>>,
): AttachmentItem | null {
  if (!m.artifact_name) return null;
  const query = { peer, msg: m.artifact_id || m.id, name: m.artifact_name };
  const encoded = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return {
    url: `/api/a2a/artifact?${encoded.join("&")}`,
    name: m.artifact_name,
    size: m.artifact_size,
    image: chatAttIsImageName(m.artifact_name),
    pending: pending.has(m.id),
    prog: progress[m.id] ?? null,
  };
}

export const chatAttBubbleInner = (att: AttachmentItem | null, text: Markup): BubbleInner =>
  chatAttsBubbleInner([att], text);
