// What the owner changes things with. A field is described in a few words, or is markup where it is more than a field:
//
//   formLine("每天的上限", { id: "limit", kind: "number", value: "500", change: on.setLimit(theValue) }, { hint: "单位是 K" })
//   settingRow("夜里也提醒", { id: "night", checked: true, change: on.setNight(theTick) })

import { Script } from "../by-name";
import { html, Markup, type Part } from "../markup";
import { type Choice, options } from "./pages";

/** Whether the switch that carries the handler is on. */
export const theTick = new Script<boolean>("this.checked");

interface FieldOptions {
  /** Unique on the page. */
  readonly id: string;
  /** `area` is a text of several lines; `code` is read by machines, such as an address, and `secret` shows dots. */
  readonly kind?: "text" | "number" | "code" | "secret" | "url" | "email" | "area";
  /** How many lines an area shows. */
  readonly rows?: number;
  readonly value?: string;
  readonly placeholder?: string;
  /** Makes it a list to choose from. */
  readonly choices?: readonly Choice[];
  /** Makes it a switch. */
  readonly checked?: boolean;
  /** Called when the owner is through with it. A list or a switch without it waits for a button (unsaved.ts). */
  readonly change?: Markup;
  /** Called at each letter or choice: the page follows. */
  readonly input?: Markup;
  readonly off?: boolean;
}

interface LineOptions {
  readonly hint?: Part;
  /** What is wrong with what stands in the field. */
  readonly error?: Part;
  /** Beside the field: a button, a state. */
  readonly beside?: Part;
}

const AS_TYPED = html`autocapitalize="none" autocorrect="off" spellcheck="false"`;

/**
 * Firefox offers to keep whatever stands in a password field as the panel's own, and whoever agrees is locked out. There a text
 * field shows dots (base.css) and keeps input methods out. Other browsers can't, but leave a code alone that is used once.
 */
const DRAWS_DOTS = CSS.supports("ime-mode: disabled") && CSS.supports("-webkit-text-security: disc");

/** A key, a code, an invitation: what is secret, but not the panel's password. */
export const SECRET = html`data-secret type="${DRAWS_DOTS ? "text" : "password"}" autocomplete="${DRAWS_DOTS ? "off" : "one-time-code"}" ${AS_TYPED}`;

export function showSecret(field: HTMLInputElement, shows: boolean): void {
  field.toggleAttribute("data-secret", !shows);
  field.type = shows || DRAWS_DOTS ? "text" : "password";
}

function fieldHTML(field: FieldOptions, { hint, error }: LineOptions): Markup {
  const { id, kind = "text", value = "", placeholder, choices, checked, change, input, off } = field;
  const more = html`id="${id}" ${change && html`onchange="${change}"`} ${input && html`oninput="${input}"`} ${off && "disabled"} ${!!(hint || error) && html`aria-describedby="${id}-hint"`} ${!!error && html`aria-invalid="true"`}`;
  if (checked !== undefined)
    return html`<input type="checkbox" role="switch" class="sw" ${more} ${checked && "checked"}>`;
  if (choices) return html`<select class="inp" ${more}>${options(choices, value)}</select>`;
  if (kind === "area")
    return html`<textarea class="inp" rows="${field.rows ?? 4}" placeholder="${placeholder}" ${more}>${value}</textarea>`;
  const isCode = kind === "code";
  const type = html`type="${isCode ? "text" : kind}" autocomplete="off" ${isCode && AS_TYPED}`;
  return html`<input class="inp" ${kind === "secret" ? SECRET : type} value="${value}" placeholder="${placeholder}" ${more}>`;
}

function line(look: string, label: Part, field: FieldOptions | Markup, texts: LineOptions): Markup {
  const { hint, error, beside } = texts;
  const own = field instanceof Markup;
  const name = own ? html`<span>${label}</span>` : html`<label for="${field.id}">${label}</label>`;
  const below =
    !!(error || hint) &&
    html`<small ${!own && html`id="${field.id}-hint"`} class="${error && "err"}">${error || hint}</small>`;
  return html`<div class="${look}">${name}<div>${own ? field : fieldHTML(field, texts)}${beside}</div>${below}</div>`;
}

/** Label, field, hint. Saving is the last line: `formLine("", btn("保存", on.save(), "main"))`. */
export const formLine = (label: Part, field: FieldOptions | Markup, texts: LineOptions = {}): Markup =>
  line("form-line", label, field, texts);

/** Label left, switch or list right, help below. */
export const settingRow = (label: Part, field: FieldOptions | Markup, texts: LineOptions = {}): Markup =>
  line("setting-row", label, field, texts);

export interface Option extends Choice {
  readonly soft?: Part;
  readonly pills?: Part;
  /** Shows below the option while it is the chosen one: its form. */
  readonly form?: Part;
  /** Stands above it, when a group of options begins with it. */
  readonly group?: Part;
}

function radios(
  look: string,
  name: string,
  label: string,
  chosen: string,
  all: readonly Option[],
  change?: (id: string) => Markup,
): Markup {
  const one = ({ id, label, soft, pills, form, group }: Option) =>
    html`${!!group && html`<p>${group}</p>`}<div class="option"><label><input type="radio" class="radio" name="${name}" value="${id}" ${id === chosen && "checked"} ${change ? html`onchange="${change(id)}"` : html`id="${name}-${id}"`}><b>${label}</b>${pills}<small>${soft}</small></label>${!!form && html`<div class="option-form">${form}</div>`}</div>`;
  return html`<div class="${look}" role="radiogroup" aria-label="${label}">${all.map(one)}</div>`;
}

/**
 * A choice that opens: rows in one frame, of which the chosen one unfolds its form. `name` is unique on the page, `label` is
 * read out.
 */
export const openingChoice = (
  name: string,
  label: string,
  chosen: string,
  all: readonly Option[],
  change?: (id: string) => Markup,
): Markup => radios("opening-choice", name, label, chosen, all, change);

/** Two short choices side by side. */
export const choicePair = (
  name: string,
  label: string,
  chosen: string,
  all: readonly Option[],
  change?: (id: string) => Markup,
): Markup => radios("choice-pair", name, label, chosen, all, change);

/** Where the owner is on a way of several steps, at the head of a dialog; the first one is 0. */
export function stepsBar(words: readonly string[], at: number): Markup {
  return html`<ol class="steps-bar">${words.map((word, i) => html`<li class="${i < at && "done"}" ${i === at && html`aria-current="step"`}>${word}</li>`)}</ol>`;
}
