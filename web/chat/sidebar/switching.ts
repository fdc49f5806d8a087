// Which of the owner's conversations is the current one everywhere: the one that they have opened last.

import { say } from "../../core/daemon";

let underWay: { readonly id: string; readonly answer: Promise<unknown> } | undefined;

/** Tells the daemon. Opened once more after another one, a conversation has to be told of again. */
export function switchTo(id: string): Promise<unknown> {
  if (underWay?.id === id) return underWay.answer;
  const mine = { id, answer: say(`/api/chat/sessions/${encodeURIComponent(id)}/switch`, undefined) };
  underWay = mine;
  const end = () => {
    if (underWay === mine) underWay = undefined;
  };
  mine.answer.then(end, end);
  return mine.answer;
}
