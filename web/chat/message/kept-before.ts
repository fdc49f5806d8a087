// What the panel kept of messages before they had an outbox: those to friends that were refused, and drafts that were on
// their way when their page was closed. It is taken over once.

import { dict, fit, optional } from "../../core/shape";
import { stored } from "../../core/stored";
import { chatDraftKey } from "../people/conversations";

const refused = stored(
  "qz.chat.peerFailed",
  dict([{ id: "", ts: "", body: "", names: [""], kind: "", msg: "", from: optional(0) }]),
);
const drafts = stored(
  "chat.drafts",
  dict({ v: "", way: optional([{ text: "", body: "", from: optional(0) }]) }),
);

export function keptBefore(): object[] {
  const toFriends = Object.entries(refused.get()).flatMap(([fingerprint, records]) =>
    records.map(({ id, ts, body, names, kind, msg, from }) => {
      const message = { id, to: chatDraftKey(fingerprint), body, words: body, names, from };
      const why = { kind, text: msg };
      const since = Date.parse(ts) || Date.now();
      return { ...message, since, why, state: "refused", stays: true, mayArrive: from !== undefined };
    }),
  );
  const onTheirWay = Object.entries(drafts.get()).flatMap(([to, { v, way = [] }]) =>
    way.map(({ text, body, from }, i) => {
      const part = { whole: v, at: Math.max(0, v.indexOf(text)), text };
      return {
        id: `${to} ${i}`,
        to,
        body,
        words: text,
        from,
        since: Date.now(),
        state: "back",
        part,
        mayArrive: true,
      };
    }),
  );
  refused.clear();
  if (onTheirWay.length > 0)
    drafts.set(
      Object.fromEntries(
        Object.entries(drafts.get()).map(([key, { way, ...draft }]) => [key, fit({ v: "" }, draft)]),
      ),
    );
  return [...toFriends, ...onTheirWay];
}
