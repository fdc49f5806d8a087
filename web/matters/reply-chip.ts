// The owner answers a matter from the main chat: a chip above the text shows which, and the next sentence carries it
// along, quoted, so that the Vozud knows what it is about.

import { chatQuotePrefix } from "../chat/composer/quotes";
import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { element, html } from "../core/markup";
import { t } from "../core/words/labels";

/** The question of a matter that the next sentence answers. */
interface Answered {
  readonly qid: string;
  readonly mid?: string;
  readonly title?: string;
  readonly ask?: string;
}

let _matterReply: Answered | null = null;

function matterReplySet(question: Answered | null): void {
  _matterReply = question?.qid ? question : null;
  matterReplyChipSync();
}

/** Hands the answered question to the sentence that is being sent. */
function matterReplyTake(): { qid: string; mid: string; prefix: string; raw: Answered } | null {
  const raw = _matterReply;
  matterReplySet(null);
  return raw && { qid: raw.qid, mid: raw.mid ?? "", prefix: chatQuotePrefix(about(raw), raw.ask ?? ""), raw };
}

// stays Chinese: the Vozud reads it
const about = ({ title }: Answered) => `回「${title || "事项"}」`;

/** Shows the chip in the desktop's composer, the only one whose sentences take the question along. */
function matterReplyChipSync(): void {
  document.querySelector(".matter-reply")?.remove();
  if (!_matterReply) return;
  const chip = html`<div class="pc-quote matter-reply"><span class="pc-quote-text cut" data-no-i18n>${t(`${about(_matterReply)}：${_matterReply.ask}`)}</span><button type="button" class="icon-btn" title="不引用了" onclick="${on.matterReplySet(null)}">${icon("x")}</button></div>`;
  document.getElementById("vozud-input")?.before(element(chip));
}

const on = expose({ matterReplySet, matterReplyTake, matterReplyChipSync });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
