// A question of the Vozud as a card, answered where it arose: at the top of its matter's history, or under the message that
// raised it. What will go out stands on it word for word.

import { type Exposed, expose, theValue } from "../core/by-name";
import { type IconName, icon } from "../core/drawing/icons";
import type { Row } from "../core/drawing/keyed";
import { mdActivity } from "../core/drawing/markdown";
import { html, type Markup, nothing, type Part } from "../core/markup";
import { btn, pressable } from "../core/page-parts/buttons";
import { fit } from "../core/shape";
import { daysAgo, fmtDayHM, fmtHM, timeOf } from "../core/words/format";
import { t } from "../core/words/labels";
import { fileLink } from "../files/links";
import { fileTypeIconName } from "../files/names";
import {
  _ab,
  type AskOutcome,
  begin,
  begunOf,
  dismiss,
  fieldId,
  learn,
  settle,
  typed,
  writtenIn,
} from "./asks";
import type { Ask } from "./records";
import { writeOn } from "./write-on";

/**
 * A `said` that is left out means the card stands outside the conversation; the checks compare
 * with undefined, so even an empty message counts as a place in the chat.
 */
interface Place {
  /** What the message says under which it stands in the conversation. */
  readonly said?: string;
}

export const AB_LV: Readonly<Record<string, string>> = { auto: "直接办", ask: "问我", deny: "不许" };
/**
 * These are sent as the note word for word, and `outcomeHTML` looks a reason up here to tell the
 * panel's words from the owner's, which it marks `data-no-i18n`.
 */
const AB_REASONS = ["和钱相关的要我先审", "时机不对", "我自己发"];
/**
 * The type demands a label for each result, so a new one in `AskOutcome` doesn't compile until it
 * has its words here. For "dropped", `outcomeHTML` has other words unless the ask is an approval.
 */
const AB_RES: Readonly<Record<AskOutcome["result"], string>> = {
  answered: "已答",
  sent: "已发",
  granted: "已放行 · 分身去发",
  edited: "改了再发 · 已发",
  dropped: "没发",
  over: "已答过了",
};

/** Whatever isn't known can still be answered in words. */
const kindOf = ({ reply }: Ask) => (reply === "choose" || reply === "approve" ? reply : "say");

/** The card as a row; it keeps its element, and with it the focus, until it looks different. */
export function askRow(ask: Ask, place: Place = {}): Row {
  // The typed words are taken out, so that a letter typed doesn't count as a change and cost the
  // textarea its focus. `edit`, `drop`, `other`, `busy`, `unsure` and `from` stay in `state`.
  const { draft, reason, otext, say, ...state } = begunOf(ask.id);
  // The written time is part of it because it can change while the ask doesn't: today's "今天 09:05"
  // has to become a date after midnight.
  const made = JSON.stringify([ask, state, _ab.learned.get(ask.id), place, timeText(ask.at)]);
  // `askRow`, `doneRow` and `missedRow` share this key, so that one follows the other in the same
  // place. The markup is a function, so it reads the words typed up to the moment of drawing.
  return { key: `ask ${ask.id}`, made, markup: () => askHTML(ask, place) };
}

export function doneRow(outcome: AskOutcome): Row {
  const { a, learnDone } = outcome;
  // `learn` sets `learnDone` on the same outcome object, so the value is written into the string
  // here; comparing the objects would show no difference.
  const made = `${learnDone} ${JSON.stringify(_ab.learned.get(a.id))}`;
  return { key: `ask ${a.id}`, made, markup: () => outcomeHTML(outcome) };
}

/** In the place of its card, so that the owner can write on or take the words along. */
export const missedRow = (ask: Ask, place: Place = {}): Row => ({
  key: `ask ${ask.id}`,
  made: `missed ${JSON.stringify([ask, place])}`,
  markup: () => missedHTML(ask, place),
});

/**
 * Shows the fields with text in them and no way to send. Typing still goes to `typed`, so the
 * words survive another drawing, until `dismiss` deletes them.
 */
function missedHTML(ask: Ask, place: Place): Markup {
  const { id } = ask;
  // `settle` sets `unsure` when its request may have arrived, and a later failure doesn't take it
  // back. Then the card must not claim that nothing went out.
  const why = begunOf(id).unsure
    ? "这一问已经结了。连接断过，不知道你写的发出去没有："
    : "这一问已经在别处答了，或者过期了。你写的没发出去：";
  // Fields come in the order of `writtenIn`: with words in both `draft` and `otext`, the one for
  // `otext` stands first.
  const words = writtenIn(id).map(
    (field) =>
      html`<textarea class="inp" id="${fieldId(ask.id, field)}" rows="2" aria-label="你写的" oninput="${on.abTyped(id, field, theValue)}">${begunOf(id)[field]}</textarea>`,
  );
  return html`<section class="question-card ask over say" data-about="${id}" data-fold="0" data-i18n>${!isSaid(ask, place) && headHTML(ask, place)}<p>${icon("warn")}<span>${why}</span></p>${words}<div class="btns">${btn("知道了", on.abDismiss(id))}</div></section>`;
}

function askHTML(ask: Ask, place: Place): Markup {
  const kind = kindOf(ask);
  // `kindOf` yields exactly these three keys, so the lookup needs no fallback. A new kind needs
  // its entry here.
  const answers = { say: sayHTML, choose: chooseHTML, approve: approveHTML }[kind];
  // Without a head, `toHTML` still has to name who gets it. `inert` keeps the card from being
  // pressed while an answer is under way, and `settle` checks `busy` as well. The class `in-chat`
  // is more than looks: `refreshMattersBadge` searches for it to decide whether cards in the
  // conversation need another look.
  return html`<section class="question-card ask ${kind} ${place.said !== undefined && "in-chat"}" data-about="${ask.id}" data-fold="0" data-i18n data-for-good ${begunOf(ask.id).busy && "inert"}>${isSaid(ask, place) ? toHTML(ask) : headHTML(ask, place)}${textHTML(ask, place)}${filesHTML(ask)}${answers(ask)}</section>`;
}

/**
 * `say` goes before `title`. `outcomeHTML` relies on this when it shortens the head by replacing
 * `say` alone.
 */
const titleOf = ({ say, title }: Ask): string => say || title;

/**
 * Makes "a\n\n b" into "a b", so that `isSaid` finds a title in a message whose lines are broken
 * differently.
 */
const inOneLine = (text: string): string => text.replace(/\s+/g, " ").trim();
/** The message above is the head, unless the Vozud asks for something else by now. */
const isSaid = (ask: Ask, { said }: Place): boolean =>
  said !== undefined && inOneLine(said).includes(inOneLine(titleOf(ask)));

const CHANNELS: Readonly<Record<string, IconName>> = {
  group: "group",
  group_message: "group",
  wechat: "wechat",
  pay: "coin",
  settle: "coin",
};

/**
 * An approval shows its channel, and "send" when `CHANNELS` doesn't know it; the other kinds don't
 * look at the channel.
 */
function signOf(ask: Ask): IconName {
  const kind = kindOf(ask);
  if (kind === "approve") return CHANNELS[ask.channel] ?? "send";
  return kind === "say" ? "chat" : "ask";
}

/**
 * A time that `timeOf` can't read isn't compared with today; the raw string goes to `fmtDayHM`.
 */
function timeText(at: string): string {
  const time = timeOf(at);
  return time && daysAgo(time) === 0 ? `${t("今天")} ${fmtHM(time)}` : fmtDayHM(at);
}

/**
 * Gives false for an empty text, which lets `headHTML` fall back to the recipient with `||`.
 */
const wordsHTML = (text: string): Part =>
  !!text && html`<div class="md" data-no-i18n>${mdActivity(text)}</div>`;

/** The Vozud may ask at length, with a table: only the first words are a heading, what follows has the width of the card. */
const partsOf = (ask: Ask): string[] =>
  titleOf(ask)
    .trim()
    .split(/\n\s*\n/);

function headHTML(ask: Ask, { said }: Place = {}): Markup {
  // "A\n\nB\n\nC" gives "A" as the heading, and "B\n\nC" goes below it with its paragraphs intact.
  const [first = "", ...rest] = partsOf(ask);
  const name = wordsHTML(first) || (!!ask.to && html`发给 <span data-no-i18n>${ask.to}</span>`);
  // Without first words the heading already names `to`, so `!first` tells `toHTML` not to name it
  // again. The source is left out in the conversation.
  return html`<header>${icon(signOf(ask))}<h3>${name}</h3><time>${timeText(ask.at)}</time></header>${wordsHTML(rest.join("\n\n"))}${toHTML(ask, !first)}${said === undefined && sourceHTML(ask)}`;
}

/** Who gets what goes out. The Vozud's sentence needn't name them; a heading without one does (`isNamed`). */
function toHTML(ask: Ask, isNamed = false): Part {
  const { to, to_label } = ask;
  // `to` is dropped when the label contains it: "z3" with "Zhang (z3)" gives the label alone, "z3"
  // with "Zhang" gives "z3 · Zhang". An empty `to` is contained in any label, so it falls away
  // too.
  const names = [!isNamed && !to_label.includes(to) && to, to_label].filter(Boolean);
  return (
    kindOf(ask) === "approve" &&
    names.length > 0 &&
    html`<p>${!isNamed && "给："}<b data-no-i18n>${names.join(" · ")}</b></p>`
  );
}

/** Where it came from, unless the page is that very matter. */
function sourceHTML({ source }: Ask): Markup {
  if (source.matter_title) return nothing;
  if (!source.label) return html`<small>${icon("chat")}旧卡，没记来源</small>`;
  // Both "/#/me" and "#/me" become "#/me". Whatever doesn't start with "#" after that is handed on
  // as no address, and the label still stands.
  const address = source.url.replace(/^\/?#/, "#");
  const label = html`来源：<span data-no-i18n>${source.label}</span>`;
  return html`<small>${icon("chat")}${pressable(address.startsWith("#") ? address : undefined, "", label)}</small>`;
}

/**
 * `textHTML`, `approveHTML`, `abEdit` and `abSend` all take the text from here. They have to
 * agree, or an unchanged text would count as edited.
 */
const textOf = (ask: Ask): string => (kindOf(ask) === "approve" ? ask.body || ask.detail : ask.detail);

function textHTML(ask: Ask, place: Place): Part {
  const { edit, draft, from } = begunOf(ask.id);
  // `from` is the text at the moment editing began. If that was "付 100" and the ask now says "付
  // 120", a draft of "付 90" gets the 120 quoted above it. With nothing typed, the textarea shows
  // the new text itself.
  const text = textOf(ask);
  // What the Vozud has changed meanwhile would be hidden by the owner's own.
  const isOther = draft !== undefined && text !== from;
  // `??` and not `||`: an emptied draft has to stay empty when the card is drawn again, and not
  // fill up with the old text.
  if (edit)
    return html`${isOther && html`<blockquote data-no-i18n>${text}</blockquote>`}<textarea class="inp" id="${fieldId(ask.id, "draft")}" rows="4" aria-label="改了再发" oninput="${on.abTyped(ask.id, "draft", theValue)}">${draft ?? text}</textarea>`;
  // A text equal to the title is already in the head. Under a message that says it the card has no
  // head, so there the text is shown.
  if (!text || (text === titleOf(ask) && !isSaid(ask, place))) return nothing;
  // What goes out after an approval is quoted as it is; passed through markdown, its signs would
  // no longer be seen as they are sent.
  return kindOf(ask) === "approve" ? html`<blockquote data-no-i18n>${text}</blockquote>` : wordsHTML(text);
}

const FILE = { name: "", url: "" };
/**
 * Splits at both kinds of slash: "a\b/c.pdf" gives "c.pdf". A path that ends in a slash gives an
 * empty name.
 */
const lastPart = (path: string): string => path.split(/[\\/]/).at(-1) ?? "";

function filesHTML({ files: all }: Ask): Markup {
  const chips = all.map((file) => {
    // A file may be a bare path, which has a name but no address, or a record, which `fit` brings
    // into the shape of `FILE`.
    const { name, url } = typeof file === "string" ? { name: lastPart(file), url: "" } : fit(FILE, file);
    const shown = name || lastPart(url);
    const content = html`${icon(fileTypeIconName(shown))}<span class="cut">${shown}</span>`;
    return fileLink(url, shown, content, "ask-file");
  });
  return chips.length > 0 ? html`<div class="ask-files">${chips}</div>` : nothing;
}

/** The owner's own words take sentences, also where they only say why not. */
function answerHTML(ask: Ask, field: "otext" | "say" | "reason", placeholder: string, go: Markup): Markup {
  // The buttons read the words from `begunOf` and not from the textarea, so `oninput` has to note
  // each change. The same store fills the field when the card is drawn again.
  return html`<textarea class="inp" id="${fieldId(ask.id, field)}" rows="2" placeholder="${placeholder}" aria-label="${placeholder}" oninput="${on.abTyped(ask.id, field, theValue)}">${begunOf(ask.id)[field]}</textarea>
    <div class="btns">${go}</div>`;
}

/**
 * `abDrop` gets no reason here, which makes it take the one typed in this field.
 */
const reasonHTML = (ask: Ask, no: string): Markup =>
  answerHTML(ask, "reason", "说一句为什么（可空）", btn(no, on.abDrop(ask), "danger"));

function sayHTML(ask: Ask): Markup {
  const quick = ask.quick.map((text) => text.trim()).filter(Boolean);
  // A quick answer names no field, so `settle` first asks the owner if words are standing in one
  // of the fields.
  const chips = quick.map((text) => btn(text, on.abAnswer(ask, text), "plain", undefined, "data-no-i18n"));
  return html`${chips.length > 0 && html`<div class="btns">${chips}</div>`}${answerHTML(ask, "say", "直接回一句", btn("回复", on.abSayGo(ask, "say"), "main"))}`;
}

const OPTION = { id: "", label: "", text: "", title: "" };
const wordOf = (value: unknown): string => fit("", value);

/**
 * An option may be a string or a record. `{id: "A", label: "明天"}` shows "A" before "明天"; `{id:
 * "A"}` alone has "A" for its label and an empty key, so that it isn't shown twice. Options
 * without a word are dropped.
 */
function optionsOf({ options }: Ask): { readonly key: string; readonly label: string }[] {
  return options
    .map((option) => {
      if (typeof option === "string") return { key: "", label: option };
      const { id, label, text, title } = fit(OPTION, option);
      const shown = label || text || title || wordOf(id);
      return { key: id === shown ? "" : id, label: shown };
    })
    .filter(({ label }) => label);
}

function chooseHTML(ask: Ask): Markup {
  const { other, drop } = begunOf(ask.id);
  const { id } = ask;
  // What is sent is the label, "明天", and not its key "A".
  const answers = optionsOf(ask).map(({ key, label }) =>
    pressable(
      on.abAnswer(ask, label),
      "btn ghost",
      html`${!!key && html`<b>${key}</b>`}<span>${label}</span>`,
      "data-no-i18n",
    ),
  );
  const toggles = html`<div class="btns">${btn("其他（自己说）", on.abOther(id), "plain", undefined, pressed(other))}${btn("否决", on.abDropAsk(id), "danger", undefined, pressed(drop))}</div>`;
  const own =
    other && answerHTML(ask, "otext", "写下你自己的意思", btn("提交", on.abSayGo(ask, "otext"), "main"));
  const no = drop && html`<p>为什么否决？</p>${reasonHTML(ask, "否决")}`;
  return html`${answers}${toggles}${own}${no}`;
}

/**
 * The default turns an unset flag into "false"; without it the attribute would read "undefined".
 */
const pressed = (open = false): Markup => html`aria-expanded="${String(open)}"`;

function approveHTML(ask: Ask): Markup {
  const { id, because, to, channel } = ask;
  const { edit, drop } = begunOf(id);
  // With a text, a recipient or a channel something goes out, and the buttons speak of sending.
  // Otherwise it is a plain yes or no.
  const sends = !!(textOf(ask) || to || channel);
  const [yes, no] = sends ? ["发", "不发"] : ["批准", "否决"];
  const why = !!because && html`<p>${icon("shield")}因为：<span data-no-i18n>${because}</span></p>`;
  const go = btn(yes, on.abSend(ask), "main");
  // While the text is being edited, the button for a no gives way to the one that cancels, and
  // `refusal` is held back too.
  const buttons = edit
    ? html`${go}${btn("取消", on.abEdit(ask, false), "quiet")}`
    : html`${go}${!!textOf(ask) && btn("改了再发", on.abEdit(ask, true))}${btn(no, on.abDropAsk(id), "danger", undefined, pressed(drop))}`;
  // Pressing one of these refuses at once, with that reason; the field below is for other words.
  const reasons = AB_REASONS.map((reason) => btn(reason, on.abDrop(ask, reason), "quiet"));
  const refusal =
    drop && !edit && html`<p>为什么不发？</p><div class="btns">${reasons}</div>${reasonHTML(ask, no)}`;
  return html`${why}<div class="btns">${buttons}</div>${refusal}${ruleHTML(ask)}`;
}

/** What has become a rule, or the way to make it one. */
function ruleHTML(ask: Ask): Markup {
  const { id, cell, pending_id } = ask;
  const learned = _ab.learned.get(id);
  // A rule already made goes before the offer to make one, also on a card that is still open.
  if (learned) {
    const label = learned.decide === "ask" ? "继续问" : AB_LV[learned.decide];
    return html`<small><a href="#/me/agency">已记成例外：</a><span data-no-i18n>${learned.text}</span> · <span>${label}</span></small>`;
  }
  // `learn` does nothing without a `pending_id`, and without `cell` there are no words for the
  // kind, so nothing is offered.
  if (!cell || !pending_id) return nothing;
  return html`<small>以后这类 <b data-no-i18n>${cell}</b> ${pressable(on.abLearn(ask, "auto"), "link-btn", t("fromNowOn"))}</small>`;
}

function outcomeHTML(outcome: AskOutcome): Markup {
  const { a, result, reason, askLearn, learnDone, cell } = outcome;
  const dropped = result === "dropped";
  const says = dropped && kindOf(a) !== "approve" ? "否决了" : AB_RES[result];
  const prompt = html`<p>这类已连批 3 次。以后<span data-no-i18n>${cell}</span>：</p><div class="btns ask-rule" data-for-good>${btn("继续问", on.abLearn(a, "ask"), "quiet")}${btn(t("fromNowOn"), on.abLearn(a, "auto"))}</div>`;
  // The rule replaces the prompt as soon as it is learned, whichever of the two buttons was
  // pressed.
  const rule = _ab.learned.has(a.id) ? ruleHTML(a) : askLearn && !learnDone && prompt;
  // What the owner has compared, such as a table, has served.
  const [asked = ""] = partsOf(a);
  // Only the first paragraph of the question is kept, through `say`. No place is given, so the
  // head also says where the question came from.
  return html`<section class="question-card ask over ${dropped ? "approve" : "say"}" data-fold="0" data-i18n>${headHTML({ ...a, say: asked })}<p>${icon(dropped ? "x" : "check")}<span>${says}</span>${!!reason && html` <i ${!AB_REASONS.includes(reason) && "data-no-i18n"}>${reason}</i>`}</p>${rule}</section>`;
}

/**
 * Returns undefined for a blank answer, and nothing is sent. The trimmed text is both the answer
 * and the reason shown afterwards.
 */
function abAnswer(ask: Ask, text: string, field?: "say" | "otext"): Promise<void> | undefined {
  const answer = text.trim();
  if (!answer) return;
  return settle(ask, { path: "answer", body: { answer }, result: "answered", reason: answer, field });
}

/** Answers in the owner's words; without any, the field waits for them. */
function abSayGo(ask: Ask, field: "say" | "otext"): Promise<void> | undefined {
  const answer = begunOf(ask.id)[field] ?? "";
  // This only puts the owner into the field; it is `abAnswer` that stops at the blank text.
  if (!answer.trim()) writeOn(fieldId(ask.id, field));
  return abAnswer(ask, answer, field);
}

/** Opens a field on the card on which its owner has pressed. */
function open(id: string, field: "otext" | "reason" | "draft", more: Parameters<typeof begin>[1]): void {
  // Looked up before `begin`, which has the cards drawn again and may take the focused element
  // away. One question can stand in two places with the same field id, so the place decides which
  // field gets the focus.
  const place = document.activeElement?.closest("[data-ask-slot]");
  begin(id, more);
  writeOn(fieldId(id, field), { place });
}

/**
 * Opening this row closes the one for a no, and the other way round in `abDropAsk`. Words typed in
 * either are kept, because `begin` merges and these calls don't touch them.
 */
const abOther = (id: string): void => open(id, "otext", { other: !begunOf(id).other, drop: false });
const abDropAsk = (id: string): void => open(id, "reason", { drop: !begunOf(id).drop, other: false });
/**
 * Serves both to begin and to cancel. The explicit undefined overwrites an earlier draft, so
 * editing starts from the present text.
 */
const abEdit = (ask: Ask, edit: boolean): void =>
  open(ask.id, "draft", { edit, drop: false, draft: undefined, from: textOf(ask) });

function abSend(ask: Ask): Promise<void> | undefined {
  const { edit, draft } = begunOf(ask.id);
  // A text that was emptied is no text to send, and least of all the former one.
  if (edit && draft?.trim() === "") return void writeOn(fieldId(ask.id, "draft"));
  // Opening the editor isn't yet a change: an untouched draft, or one typed back to the same text,
  // sends an empty body and approves the text as it stands.
  const edited = edit && draft !== undefined && draft !== textOf(ask);
  // A grant is reported as granted even when its text was edited; the changed body goes along all
  // the same.
  const result = ask.grant ? "granted" : edited ? "edited" : "sent";
  return settle(ask, { path: "approve", body: edited ? { body: draft } : {}, result, field: "draft" });
}

/** Without a `reason` of the panel's, the owner's own goes along. */
function abDrop(ask: Ask, reason?: string): Promise<void> {
  const note = (reason ?? begunOf(ask.id).reason ?? "").trim();
  // With a reason of the panel's no field is named, so that `settle` asks before the owner's own
  // typed reason is lost.
  const field = reason === undefined ? "reason" : undefined;
  return settle(ask, { path: "reject", body: note ? { note } : {}, result: "dropped", reason: note, field });
}

/**
 * The functions above use `on` before this line, which works because they run only after the
 * module has been loaded.
 */
const on = expose({
  abTyped: typed,
  abDismiss: dismiss,
  abAnswer,
  abSayGo,
  abOther,
  abDropAsk,
  abEdit,
  abSend,
  abDrop,
  abLearn: learn,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
