// What was read of a conversation, as far as it tells what has arrived there: everything that its owner has said in person,
// each in its place.

export interface History {
  /** The place of the first message that was read. */
  readonly begin?: number;
  /** The place behind its last message. */
  readonly end: number;
  readonly said: readonly Said[];
  /** What was just sent there may have to wait for its turn. */
  readonly isBusy?: boolean;
  /** Nobody can write there now. */
  readonly isShut?: boolean;
}

export interface Said {
  readonly at: number;
  readonly body: string;
  readonly files: readonly string[];
}

interface Message {
  readonly body: string;
  readonly images?: readonly { readonly name: string }[];
  readonly files?: readonly { readonly name: string }[];
  readonly artifact_name?: string;
}

/** Of messages of which the first has the place `offset`. */
export function historyOf<M extends Message>(
  messages: readonly M[],
  offset: number,
  isOwn: (message: M) => boolean,
): History {
  const said = messages.flatMap((m, i) => {
    const files = [...(m.images ?? []), ...(m.files ?? [])].map(({ name }) => name);
    if (m.artifact_name) files.push(m.artifact_name);
    return isOwn(m) ? [{ at: offset + i, body: m.body, files }] : [];
  });
  return { begin: offset, end: offset + messages.length, said };
}

/** By conversation, under the key of its drafts. */
const histories = new Map<string, History>();
export const historyIn = (key: string): History | undefined => histories.get(key);

/** Nothing was ever said there, as far as anybody knows. */
export const nothingSaidIn = (key: string): boolean => histories.get(key)?.said.length === 0;

type Hear = (key: string, history: History, asked: number) => void;
const hearers: Hear[] = [];

/** For whoever waits for something to be said. */
export function onHistory(hear: Hear): void {
  hearers.push(hear);
}

export function noteHistory(key: string, history: History): void {
  histories.set(key, history);
}

/** Something may have been said there since it was read. */
export const forgetHistory = (key: string): boolean => histories.delete(key);

/** It was read, and is about to be drawn. `asked` says when the read began. */
export function historyRead(key: string, history: History, asked: number): void {
  for (const hear of hearers) hear(key, history, asked);
  noteHistory(key, history);
}
