// How well the Vozud knows its owner, in the head of the desktop's wiki: one number, which opens into all dimensions.

import type { Scores } from "../chat/records";
import { type Exposed, expose } from "../core/by-name";
import { html, type Markup } from "../core/markup";
import { progress } from "../core/page-parts/pieces";
import { schemaDimensionsUnder } from "../core/requests/schema";
import { t } from "../core/words/labels";
import { unfold } from "./popovers";

/** What stands in `#wkd-distill`. */
export function distillHTML({ total, internal, external, dimensions }: Scores): Markup {
  const half = (group: string, score: number) => {
    const lines = schemaDimensionsUnder(group).map(({ id, name }) => {
      const own = dimensions[id] ?? 0;
      return html`<p><span class="cut" data-no-i18n>${name}</span>${progress(own)}<b>${own}%</b></p>`;
    });
    return html`<div><p class="half"><span>${t(group)}</span>${progress(score)}<b>${score}%</b></p>${lines}</div>`;
  };
  return html`<button type="button" aria-expanded="false" aria-controls="wkd-dims" onclick="${on.wikiToggleDims()}"><span>蒸馏度</span>${progress(total)}<b>${total}%</b></button>
    <div id="wkd-dims" class="wk-pop" hidden>${half("internal", internal)}${half("external", external)}</div>`;
}

/** Without a wish it flips them. */
const wikiToggleDims = (open?: boolean): void => unfold("wkd-dims", open);

const on = expose({ wikiToggleDims });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
