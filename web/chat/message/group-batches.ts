// A message to a group carries one attachment at most, so what a member sends in one go arrives as several messages,
// a batch. Here they become one message again.

interface BatchedMessage {
  readonly batch?: string;
  readonly from: string;
  readonly dir: string;
  readonly status?: string;
  readonly recalled?: boolean;
  readonly body?: string;
}

const isPlain = ({ status }: BatchedMessage) => !status || status === "sent";

/** Joins the messages of a batch: the later ones stand in the `_batch` of a copy of the first. */
export function groupMergeBatches<M extends BatchedMessage>(
  messages: readonly M[],
): (M & { _batch?: M[] })[] {
  const merged: (M & { _batch?: M[] })[] = [];
  for (const m of messages) {
    const first = merged.at(-1);
    const joins =
      first &&
      m.batch &&
      m.batch === first.batch &&
      m.from === first.from &&
      m.dir === first.dir &&
      isPlain(m) &&
      isPlain(first) &&
      !m.recalled === !first.recalled;
    if (!joins) merged.push(m);
    else {
      const body = [first.body, m.body].filter(Boolean).join("\n\n");
      merged[merged.length - 1] = { ...first, body, _batch: [...(first._batch ?? []), m] };
    }
  }
  return merged;
}
