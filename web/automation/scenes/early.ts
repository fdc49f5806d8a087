// Scenes as far as they show from the start, in the owner's conversation with the Vozud: four of them where nothing has
// been said yet, the owner's "开始", and the place where a run is drawn. The rest loads when one of these is on screen.

import type { OwnerMsg } from "../../chat/records";
import { on as nav } from "../../core/back-stack";
import { byName, callUp, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { whenIdle } from "../../core/idle";
import { html, type Markup } from "../../core/markup";

/** Until it is known what the daemon has picked. */
const FIRST = [
  ["c-wxreply", "帮我回复微信消息", "有事就办"],
  ["c-brief", "每天早上 8 点，把今天的日程和没回的消息理给我", "每天 08:00"],
  ["c-promise", "每晚 9 点，告诉我今天答应了别人什么", "每天 21:00"],
  ["c-unreplied", "客户的微信过一天没回，每天上午提醒我", "每天 10:00"],
] as const;

function scnEmptyHTML(): Markup {
  whenIdle(() => byName.scnFillEmpty?.());
  const card = ([id, title, freq]: (typeof FIRST)[number]) =>
    html`<article class="scn-card" data-scene="${id}"><button type="button" class="scn-open" onclick="${callUp("scnOpen", id)}">${title}</button><footer><span>${icon("clock")}<span>${freq}</span></span></footer></article>`;
  return html`<div id="scn-empty"><div class="scn-grid">${FIRST.map(card)}</div><button type="button" class="link-btn" onclick="${nav.mGo("#/scenes")}">更多场景 ›</button></div>`;
}

/** The owner has started a scene; `cls` is the look of their bubbles. */
function scnOwnerHTML({ scene_quote, scene_id, body }: OwnerMsg, cls: string): Markup {
  const quote = scene_quote || body;
  return html`<div class="scn-started"><small>↩ <span>引用了场景</span></small>${
    !!quote &&
    html`<button type="button" class="scn-quote cut" data-no-i18n onclick="${callUp("scnGoCard", scene_id ?? "")}">${quote}</button>`
  }<div class="${cls}" data-i18n>开始</div></div>`;
}

/** A run, whose markup never changes: what happens in it is drawn into it, and what the owner is choosing there stays. */
function scnRunBubbleHTML({ scene_run, body }: OwnerMsg): Markup {
  const id = typeof scene_run === "string" ? scene_run : "";
  if (id) queueMicrotask(() => byName.scnRunWatch?.(id));
  return html`<div class="scn-run" data-i18n data-scene-run="${id}"><span data-no-i18n>${body}</span></div>`;
}

const on = expose({ scnEmptyHTML, scnOwnerHTML, scnRunBubbleHTML });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
