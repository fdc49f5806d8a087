// What the pages about one app and about one collector share.

import { type Exposed, expose, theElement } from "../by-name";
import { icon } from "../drawing/icons";
import { html, type Markup, type Part } from "../markup";
import { toast } from "../toasts/toast";

interface RunOptions {
  readonly name: Part;
  /** When it was, and how long it took. */
  readonly soft: Part;
  /** How it ended: a `statusPill`. */
  readonly pill: Markup;
  readonly body: Part;
  readonly open: boolean;
  /** A class of its own. */
  readonly look?: string;
}

/** One run of an app or a collector: a line that unfolds to what came of it. */
export function runCard({ name, soft, pill, body, open, look }: RunOptions): Markup {
  return html`<article class="run-card ${look} ${!open && "collapsed"}">
    <button type="button" class="run-head" aria-expanded="${String(open)}" onclick="${on.toggleCard(theElement)}">${icon("chev", "turns")}<b>${name}</b><small>${soft}</small>${pill}</button>
    <div class="run-body">${body}</div></article>`;
}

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
