// Who a conversation segment is with. The plus button in the composer shows it and opens the choice. Once the
// conversation has begun its partner can't change any more; choosing another one before that begins a new segment.

import { byName, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { element, html, type Markup, replace } from "../../core/markup";
import { moveInMenu } from "../../core/surfaces/menu";
import { openPopover, type Popover } from "../../core/surfaces/popover";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { myAgentsRefresh } from "../list/agent-fold";
import { face } from "../people/avatars";
import { agentKey, sessAgentName } from "../people/conversations";
import type { OwnerMsg } from "../records";
import { chat, VOZUD } from "../state";
import { sessNew } from "./session-window";

/** What the panel says by itself doesn't begin a conversation. */
export const sessLockedVozud = (messages: readonly OwnerMsg[]): boolean =>
  messages.some(({ kind }) => kind !== "system" && kind !== "ob-guide");

/**
 * Stricter than the check for the Vozud: here a message of whatever kind locks the partner, so one
 * system message gives true, where `sessLockedVozud` would still give false. An empty list leaves
 * the choice open.
 */
export const sessLockedAgent = (messages: readonly unknown[]): boolean => messages.length > 0;

/**
 * The button itself carries the state: `data-agent` and `data-locked` are what `sessPickSync`,
 * `sessPickToggle` and `sessPickChoose` read back, so both must be written each time it is drawn.
 */
export function sessPickBtnHTML(agent: string, locked: boolean): Markup {
  const hint = locked ? "对象已锁定（本会话已开聊）" : "选择这个会话和谁聊";
  return html`<button type="button" class="icon-btn pick-btn ${locked && "locked"}" id="sess-pickbtn" data-agent="${agent}" data-locked="${String(locked)}" title="${hint}"
    onclick="${on.sessPickToggle()}">${icon("plus")}${face(agent, "")}</button>`;
}

/** Brings the button up to date; the composer around it is never drawn again. */
export function sessPickSync(agent: string, locked: boolean): void {
  const button = document.getElementById("sess-pickbtn");
  // Dataset values are strings, hence `String(locked)`. Without a change the element stays, and
  // with it its focus and the popover anchored to it.
  if (!button || (button.dataset.agent === agent && button.dataset.locked === String(locked))) return;
  replace(button, sessPickBtnHTML(agent, locked));
}

/**
 * Still holds the last popover after that has closed, so whether one is open is told by its
 * `signal`, not by this being set.
 */
let open: Popover | undefined;

async function sessPickToggle(): Promise<void> {
  if (open && !open.signal.aborted) return open.close();
  // Only a list that was never asked for is waited for; otherwise the menu opens at once with the
  // agents already known. The button is looked up after this wait, because `sessPickSync` may have
  // replaced it meanwhile.
  if (chat._askedAt.agents === 0) await myAgentsRefresh();
  const button = document.getElementById("sess-pickbtn");
  const composer = button?.closest(".composer")?.getBoundingClientRect();
  if (!button || !composer) return;
  const agent = button.dataset.agent || VOZUD;
  const locked = button.dataset.locked === "true";
  const surface = element(choiceHTML(agent, locked));
  surface.style.left = `${composer.left}px`;
  surface.style.maxWidth = `${composer.width}px`;
  // Measured from the bottom of the window, so the menu grows upwards from 6px above the composer:
  // with a window 800 high and the composer's top at 700, this gives 106px.
  surface.style.bottom = `${innerHeight - composer.top + 6}px`;
  open = openPopover(surface, (pressed) => moveInMenu(surface, pressed), button);
  // When locked, the partners are disabled and the button for a new agent is left out, so nothing
  // enabled is found and the surface takes the focus itself, which its `tabindex="-1"` allows.
  (surface.querySelector<HTMLElement>("button:enabled") ?? surface).focus();
  if (locked) {
    const name = sessAgentName(agent);
    toast(t("本会话已和 {name} 开聊，对象不能换；要换请点侧栏「会话」旁的 ＋", { name }));
  }
}

function choiceHTML(agent: string, locked: boolean): Markup {
  const partner = html`<b data-no-i18n>${sessAgentName(agent)}</b>`;
  return html`<div class="pick-pop" id="sess-pickpop" tabindex="-1">
    <p>${locked ? html`${icon("lock")}<span>本会话已和 ${partner} 开聊，对象不能换</span>` : html`<span>这个会话和谁聊 · <b>默认我的分身</b></span>`}</p>
    ${partners().map((one) => partnerHTML(one, one.key === agent, locked))}
    <hr>${
      locked
        ? html`<p><span>要换对象，点侧栏「会话」旁的 <b>＋</b> 另开一个。</span></p>`
        : html`<button type="button" onclick="${on.sessPickCreateAgent()}">${icon("plus")}<span>创建新 Agent…</span></button>`
    }</div>`;
}

interface Partner {
  readonly key: string;
  readonly line: Markup;
  readonly chip: string;
}

/**
 * The Vozud comes first and is there even when no agents are known. Keys have the same form as
 * `data-agent`, which is how `choiceHTML` finds the chosen one.
 */
function partners(): Partner[] {
  const agents = chat._myAgents.map(({ name, workdir }) => ({
    key: agentKey(name),
    line: workdir
      ? html`工作目录 <span data-no-i18n>${workdir}</span>`
      : html`在自己的工作目录里干活、在这里汇报`,
    chip: "Agent",
  }));
  return [{ key: VOZUD, line: html`默认 · 共享你的全部记忆 · 会主动开口`, chip: "默认" }, ...agents];
}

function partnerHTML({ key, line, chip }: Partner, chosen: boolean, locked: boolean): Markup {
  return html`<button type="button" ${locked && "disabled"} ${chosen && html`aria-current="true"`} onclick="${on.sessPickChoose(key)}">
    ${face(key, "")}<span><b data-no-i18n>${sessAgentName(key)}</b> <span class="chip plain">${chip}</span><small class="cut">${line}</small></span>${chosen && icon("check")}</button>`;
}

/**
 * Looks at the button again, since the conversation may have begun while the menu was open.
 * Choosing the present partner only closes the menu.
 */
async function sessPickChoose(agent: string): Promise<void> {
  open?.close();
  const button = document.getElementById("sess-pickbtn");
  if (button?.dataset.locked === "true" || button?.dataset.agent === agent) return;
  // The draft key goes along so that `sessNew` can move what was typed to the new segment; without
  // a textarea it is undefined and no draft moves.
  const typed = button?.closest(".composer")?.querySelector("textarea");
  await sessNew(agent, typed?.dataset.draftKey);
}

function sessPickCreateAgent(): void {
  open?.close();
  byName.myAgentCreateDrawer?.();
}

export const on = expose({ sessPickToggle, sessPickChoose, sessPickCreateAgent });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
