// What the pages about one app and about one collector share.

import { type Exposed, expose } from "../by-name";
import { toast } from "../feedback";

/** Folds or unfolds the card whose head was pressed; of a `collapsed` card only the head shows. */
function toggleCard(head: HTMLElement): void {
  const folded = head.parentElement!.classList.toggle("collapsed");
  head.setAttribute("aria-expanded", String(!folded));
}

/** Stands behind a button for what only the Vozud can change. */
function agentHint(): void {
  toast("此操作请跟 Agent 对话完成");
}

export const on = expose({ toggleCard, agentHint });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
