// Tags: giving them to an app, filtering by them, and on the desktop the menu that renames and deletes them.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { uiConfirm, uiPrompt } from "../../core/surfaces/dialogs";
import { openMenu } from "../../core/surfaces/menu";
import { t } from "../../core/words/labels";
import { appsRepaintAll, titleKnownOf } from "../state";
import { stillWaits } from "../still-waits";
import { appsAllTags, appsTagsOf, appsView } from "./arrange";
import { appsRenameTag, appsSaveTags, appsSetView, loadAppsUI } from "./preferences";

/**
 * Turns tags from the text of a dialog into lists and back, and passes changes on to
 * `./preferences`. `split` reads both comma forms, trims each part and drops empty ones, but keeps
 * duplicates: "a， ,b,a" gives a, b, a. The editor saves the tags of one app, the two prompts of
 * the menu change a tag everywhere, and the filter is a part of the view, set through
 * `appsSetView`. `unsaved` outlives a dialog and carries text to the next one. The markup names
 * its handlers through `on`, which is set at the end of the module, so it may be used inside
 * functions but not while the module loads.
 */
const split = (text: string): string[] =>
  text
    .split(/[，,]/)
    .map((tag) => tag.trim())
    .filter(Boolean);

/** What was typed and couldn't be saved, by app: it stands there again at the next try. */
const unsaved = new Map<string, string>();

/**
 * Loads the preferences first, then asks, then saves. The typed text is kept in `unsaved` for as
 * long as the save is under way, and longer if it fails.
 */
async function appsTagEditor(name: string): Promise<void> {
  const waits = stillWaits();
  // They may have been changed on another device.
  await loadAppsUI();
  appsRepaintAll();
  // The check was made before the load and is asked after it. On a no the dialog stays shut,
  // though the list has already been repainted with the fresh tags.
  if (!waits()) return;
  // `before` is read after the load, so the save gets the tags that the owner really started from,
  // next to the new ones.
  const [known, before] = [appsAllTags(), appsTagsOf(name)];
  const suggestions =
    known.length > 0
      ? html`<p>已有标签（点一下加进去）：</p><div class="apps-tags">${known.map((tag) => pressable(on.appsTagSuggest(theElement, tag), "chip over", tag, html`data-no-i18n`))}</div>`
      : html`<p class="soft">还没有别的标签——你打的第一个会成为以后的备选。</p>`;
  const stored = before.join("，");
  // `??` and not `||`: an emptied box that wasn't saved is "" and has to come back empty, not
  // filled with the stored tags.
  const typed = unsaved.get(name) ?? stored;
  const answer = await uiPrompt({
    title: t("给「{name}」打标签", { name: titleKnownOf(name) }),
    body: html`<p>多个标签用逗号分隔，最多 8 个。标签只存在这台机器上，不会随应用分享出去。</p>${suggestions}${typed !== stored && html`<small class="unsaved">还没保存</small>`}`,
    value: typed,
    placeholder: "如：工作，每日",
  });
  // Leaving the dialog with null also gives up what was kept from an earlier failed try.
  unsaved.delete(name);
  if (answer === null) return;
  // They are there again for whoever opens the dialog before it is known that they are saved.
  unsaved.set(name, answer);
  // An empty answer splits into an empty list, which takes all tags off the app. While the save
  // runs, the dialog may be answered again with other text; the comparison keeps that newer entry
  // from being deleted by the older save.
  if ((await appsSaveTags(name, before, split(answer))) && unsaved.get(name) === answer) unsaved.delete(name);
}

/** Adds a tag to what stands in the dialog of the chip. */
function appsTagSuggest(chip: HTMLElement, tag: string): void {
  const input = chip.closest(".ui-modal")?.querySelector<HTMLInputElement>(".ui-modal-input");
  if (!input) return;
  const tags = split(input.value);
  // It counts like a word that was typed.
  input.dispatchEvent(new InputEvent("beforeinput", { bubbles: true }));
  // "工作" with the chip 每日 becomes "工作，每日". A tag that is already there isn't added twice, and
  // pressing its chip again doesn't remove it; the text is only joined anew with the full-width
  // comma.
  input.value = (tags.includes(tag) ? tags : [...tags, tag]).join("，");
  input.focus();
}

function appsToggleTagFilter(tag: string, wanted: boolean): void {
  const { tags } = appsView();
  // `wanted` is the state to reach, not a flip. A second press on a button drawn before the change
  // does nothing, and a tag can't get into the filter twice.
  if (tags.includes(tag) === wanted) return;
  appsSetView({ tags: wanted ? [...tags, tag] : tags.filter((other) => other !== tag) });
}

/**
 * Each row has three buttons: the tick, rename and delete. The tick's handler carries the opposite
 * of the state at the time of drawing.
 */
function appsToggleTagMenu(button: HTMLElement): void {
  const { tags: chosen } = appsView();
  const row = (tag: string): Markup => {
    const ticked = chosen.includes(tag);
    const check = html`role="menuitemcheckbox" aria-checked="${String(ticked)}" data-no-i18n`;
    return html`<div>${pressable(on.appsToggleTagFilter(tag, !ticked), "", html`<i class="tick">${ticked && icon("check")}</i>${tag}`, check)}${pressable(on.appsPromptRenameTag(tag), "icon-btn", icon("edit"), html`title="改名" aria-label="改名"`)}${pressable(on.appsPromptDeleteTag(tag), "icon-btn", icon("x"), html`title="删除" aria-label="删除"`)}</div>`;
  };
  const tags = appsAllTags();
  const none = html`<p role="none">还没有标签——在应用卡片上点「＋标签」给它归归类</p>`;
  openMenu(button, tags.length > 0 ? html`${tags.map(row)}` : none, {
    id: "apps-tagmenu",
    look: "apps-tagmenu",
  });
}

async function appsPromptRenameTag(tag: string): Promise<void> {
  const answer = await uiPrompt({
    title: "标签改名",
    body: html`<p data-no-i18n>${t("改名后，所有打了「{tag}」的应用会一起改。", { tag })}</p>`,
    value: tag,
  });
  const name = answer?.trim();
  // A cancelled prompt gives undefined and a blank one "". Both have to stop here, because
  // `appsRenameTag` with an empty name is how a tag is deleted.
  if (name && name !== tag) await appsRenameTag(tag, name);
}

async function appsPromptDeleteTag(tag: string): Promise<void> {
  const question = t("删除标签「{tag}」？所有打了它的应用都会去掉这个标签，应用本身不受影响。", { tag });
  const sure = await uiConfirm({
    title: "删除标签",
    body: html`<p data-no-i18n>${question}</p>`,
    okText: "删除",
    danger: true,
  });
  // The empty new name stands for removal, so deleting takes the same path as renaming.
  if (sure) await appsRenameTag(tag, "");
}

export const on = expose({
  appsTagEditor,
  appsTagSuggest,
  appsToggleTagFilter,
  appsToggleTagMenu,
  appsPromptRenameTag,
  appsPromptDeleteTag,
});
/**
 * Adds the handlers to the shared `Named` interface by declaration merging. This exists for the
 * type checker alone.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
