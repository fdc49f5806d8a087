// What the owner's choice changes: the conversations that are collected from now on, and those that no longer are. Then
// the daemon is told, first who goes and then who comes.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { drawManyRows } from "../../core/drawing/long-list";
import { drawChanged, html, type Markup } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { deed, hasBecome, hasBegun } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { IMPORT_JOB, type ImportJob } from "../accounts/records";
import { type Changes, type Conversation, Conversations, readSessions } from "./conversations";
import { wxiAvHTML } from "./faces";
import { readImport, wxiImpBackground, wxiImpOpen } from "./progress";
import { wxiSinceHTML } from "./since";
import { type ImportPicker, type ListName, picker, ROWS_AT_ONCE, wxiSinceOf } from "./state";

const LAYERS = {
  a: { title: "新增", says: "本次新加采集", none: "勾选未采集的联系人 / 群，就落到这里" },
  r: { title: "删除", says: "停采 · 从采集里移除", none: "没有要停采的" },
} as const;

const layerHTML = (which: "a" | "r"): Markup => {
  const { title, says } = LAYERS[which];
  return html`<section class="wxi-layer ${which === "r" && "removed"}" aria-label="${title}"><header><h3>${title}</h3><small>${says}</small><b id="wxi-n-${which}"></b></header>
    <div class="wxi-scroll" id="wxi-scroll-${which}" tabindex="0"><div class="wxi-rows" id="wxi-${which}"></div><footer id="wxi-end-${which}"></footer></div></section>`;
};
export const changesHTML = (): Markup => html`${layerHTML("a")}${layerHTML("r")}`;

/** Draws both layers; returns whom they show. */
export function drawChanges(state: ImportPicker, { added, removed }: Changes): Conversation[] {
  const clear = added.length > 0 && pressable(on.wxiClearAdd(), "link-btn", "清空");
  return [
    ...drawLayer(state, "a", added, clear, ({ key, name }) => {
      const since = wxiSinceOf(state, key);
      const drop = html`<button type="button" class="icon-btn" title="${t("去掉")}" aria-label="${t("去掉")} · ${name}" data-no-i18n>${icon("x")}</button>`;
      return {
        made: since.quick ?? since.date,
        controls: () => html`${wxiSinceHTML(key, name, since)}${drop}`,
      };
    }),
    ...drawLayer(state, "r", removed, false, () => ({ made: "", controls: () => UNDO })),
  ];
}

const UNDO = html`<button type="button" class="link-btn">撤销</button>`;

function drawLayer(
  { drawn }: ImportPicker,
  which: "a" | "r",
  all: readonly Conversation[],
  more: Markup | false,
  beside: (one: Conversation) => { readonly made: string; readonly controls: () => Markup },
): readonly Conversation[] {
  const shown = all.slice(0, drawn[which]);
  const rest = all.length - shown.length;
  const row = (one: Conversation): Row => {
    const { made, controls } = beside(one);
    const markup = () =>
      html`<div class="wxi-change" data-key="${one.key}">${wxiAvHTML(one)}<span class="cut" data-no-i18n>${one.name}</span>${controls()}</div>`;
    return { key: one.key, made, markup };
  };
  drawChanged($(`wxi-n-${which}`), html`${all.length} 个`);
  drawManyRows($(`wxi-${which}`), shown.map(row), ROWS_AT_ONCE);
  drawChanged(
    $(`wxi-end-${which}`),
    html`${all.length === 0 && html`<p>${LAYERS[which].none}</p>`}${rest > 0 && moreBtn(which, rest)}${more}`,
  );
  return shown;
}

const $ = (id: string) => document.getElementById(id)!;

/** Draws the next rows of a list; scrolling to its end does the same. */
export const moreBtn = (which: ListName, rest: number): Markup =>
  html`<button type="button" class="link-btn" data-wxi-more="${which}">还有 ${rest} 个</button>`;

/** A press anywhere on a row takes the change back: who was chosen no longer is, and the other way round. */
export function takeBack(row: HTMLElement): void {
  const { all, wxiRender } = picker._wxi!;
  const next = row.nextElementSibling ?? row.previousElementSibling;
  const one = all!.byKey.get(row.dataset.key!)!;
  all!.choose([one], !one.chosen);
  wxiRender();
  // Whoever goes through them by keyboard stays in the list.
  if (document.activeElement === document.body)
    next?.querySelector<HTMLElement>(":scope > button")?.focus({ preventScroll: true });
}

/** Those who are collected already stay so. */
function wxiClearAdd(): void {
  const state = picker._wxi!;
  state.all!.choose(state.all!.changes().added, false);
  state.wxiRender();
}

/** Contacts and groups travel apart. */
const apart = (some: readonly Conversation[]) => ({
  friends: some.filter(({ isGroup }) => !isGroup).map(({ key }) => key),
  groups: some.filter(({ isGroup }) => isGroup).map(({ key }) => key),
});

/** Tells the daemon; `close` closes the window once it knows. */
export async function wxiStartImport(close: () => void): Promise<void> {
  const state = picker._wxi!;
  const isOpen = () => picker._wxi === state;
  const { added, removed } = state.all!.changes();
  if (removed.length > 0) {
    const gone = await deed(
      "停采失败",
      (send) => send("/api/connectors/wechat/remove", "POST", apart(removed)),
      {
        look: hasBegun(() => areCollected(removed, false)),
      },
    );
    if (!gone) return;
    // Should the rest fail, the next try doesn't remove them again.
    state.all!.wereRemoved(removed);
    if (isOpen()) state.wxiRender();
  }
  if (added.length === 0) {
    if (removed.length === 0) return;
    if (isOpen()) close();
    return toast("已停采，分身以后不再采集他们", "success");
  }

  const names = Object.fromEntries(added.map(({ key, name }) => [key, name]));
  const dates = added
    .map(({ key }) => [key, wxiSinceOf(state, key).date] as const)
    .filter(([, date]) => date);
  const since = dates.length > 0 && { since: Object.fromEntries(dates) };
  const wanted = { ...apart(added), names, ...since };
  const job = await deed(
    "采集没登记上",
    async (send) => fit(IMPORT_JOB, await send("/api/connectors/wechat/import", "POST", wanted)),
    {
      look: hasBecome<ImportJob | false, ImportJob>(
        false,
        async () => (await areCollected(added, true)) && readImport(),
        (job) => job,
      ),
    },
  );
  if (!job) return;
  // Whoever has closed the picker meanwhile does something else by now.
  if (!isOpen()) return wxiImpBackground();
  close();
  wxiImpOpen(job, names);
}

/** Whether the daemon says that all of them are collected, or that none is. */
async function areCollected(some: readonly Conversation[], are: boolean): Promise<boolean> {
  const { byKey } = new Conversations(await readSessions());
  return some.every(({ key }) => (byKey.get(key)?.imported ?? false) === are);
}

const on = expose({ wxiClearAdd });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
