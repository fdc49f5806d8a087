// What messages among friends and in groups have in common: an attachment each, and two minutes to take them back.

import { isPicture, keep, type Sent, samplePhoto } from "../chat/attachments";
import { type ago, now, stamp } from "../clock";
import { refuse } from "../http";
import { known } from "../lists";

export interface Message {
  id: string;
  ts: string;
  /** "out" from the owner's side. */
  dir: "in" | "out";
  body: string;
  /** What the attachment is kept under. */
  artifact_id?: string;
  artifact_name?: string;
  artifact_size?: number;
  recalled?: boolean;
}

/** A message of the sample data, with whatever else it carries. */
export type Said<Message, From = string> = readonly [
  when: Parameters<typeof ago>[0],
  from: From,
  body: string,
  more?: Partial<Message>,
];

export const sampleFile = (id: string, name: string, size: number) => ({
  artifact_id: `file-${id}`,
  artifact_name: name,
  artifact_size: size,
});

export const samplePicture = (w: number, h: number, scene: number) => {
  const { id, name } = samplePhoto(w, h, scene);
  return { artifact_id: id, artifact_name: name, artifact_size: 240_000 + scene * 9_100 };
};

export const RECALL_SECONDS = 120;

let messages = 0;
export const messageId = (): string => `m${++messages}`;

/** A message as the owner sends it. */
export function written(body: string, attachment: Sent): Message {
  const message: Message = { id: messageId(), ts: stamp(), dir: "out", body };
  if (!attachment.name) return message;
  const { id, name, size } = keep(attachment);
  return { ...message, artifact_id: id, artifact_name: name, artifact_size: size };
}

export const NO_ATTACHMENT: Sent = { name: "", data: "" };

export function recall(messages: readonly Message[], id: string): void {
  const message = known(
    messages.find((one) => one.id === id && one.dir === "out"),
    "没有这条消息",
  );
  if (now() - Date.parse(message.ts) > RECALL_SECONDS * 1000) throw refuse(409, "超过 2 分钟，撤不回来了");
  message.recalled = true;
}

/** On the owner's side only; the others keep it. */
export function discard(messages: Message[], id: string): void {
  const at = messages.findIndex((message) => message.id === id);
  if (at < 0) throw refuse(404, "没有这条消息");
  messages.splice(at, 1);
}

/** What a list shows of a message. */
export function lineOf({ body, artifact_name: name }: Message): string {
  if (body || !name) return body;
  return isPicture(name) ? "[图片]" : `[附件 ${name}]`;
}
