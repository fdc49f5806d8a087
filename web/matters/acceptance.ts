// How one tells that a matter is done: its criteria, the verdict on each, and who said so.

import { btn } from "../core/buttons";
import { timeOf } from "../core/format";
import { icon } from "../core/icons";
import { html, type Markup, type Part } from "../core/markup";
import { progress } from "../core/pieces";
import { on as act } from "./actions";
import { mtpWhen } from "./pills";
import type { AcceptanceProof, Matter, ProofNote } from "./records";

type Criterion = Partial<AcceptanceProof> & { readonly criterion: string };

/** A verdict belongs to the criterion it names. One that names none, or one that has gone, goes by its place. */
function criteriaOf({ acceptance, acceptance_proof, status }: Matter): Criterion[] {
  return acceptance.flatMap((criterion, i) => {
    if (!criterion) return [];
    const placed = acceptance_proof[i];
    const proof =
      acceptance_proof.find(({ text }) => text === criterion) ??
      (placed && !acceptance.includes(placed.text) ? placed : undefined);
    return [{ ok: status === "done", ...proof, criterion }];
  });
}

export function acceptanceOf(m: Matter): {
  readonly head: Markup;
  readonly body: Markup;
  readonly any: boolean;
} {
  const criteria = criteriaOf(m);
  const met = criteria.filter(({ ok }) => ok).length;
  const edit = m.can_change && btn("改", act.matterAsk("acceptance", m.id, false), "quiet");
  const any = criteria.length > 0;
  const percent = Math.round((met / criteria.length) * 1000) / 10;
  return {
    any,
    head: html`${edit}${any && html`<span class="matter-met">${met} / ${criteria.length}</span>`}`,
    body: html`${any && progress(percent)}${any && html`<ul class="matter-criteria">${criteria.map(criterionHTML)}</ul>`}`,
  };
}

function criterionHTML({ criterion, ok, proof = "", at = "", state, notes = [] }: Criterion): Markup {
  // Newer daemons say in the sentence itself when that was.
  const time = !state && ok && timeOf(at) && ` · ${mtpWhen(at)}`;
  const look = ok ? "ok" : state === "unsure" ? "no unsure" : "no";
  return html`<li class="${look}"><i>${ok && icon("check")}</i><div><span data-no-i18n>${criterion}</span>${
    !!proof && html`<small data-no-i18n>${proof}${time}</small>`
  }${notesHTML(notes)}</div></li>`;
}

/** What counts, then what doesn't, then what came over from before. */
function notesHTML(notes: readonly ProofNote[]): Part {
  const of = (...kinds: string[]) => notes.filter(({ kind }) => kinds.includes(kind || "owner"));
  const void_ = of("relay", "unknown");
  return [
    of("owner", "program").map(noteHTML),
    void_.length > 0 && html`<small class="matter-void">不算数</small>`,
    void_.map(noteHTML),
    of("migration").map(noteHTML),
  ];
}

function noteHTML({ source, text, kind, at }: ProofNote): Markup {
  const says = text.startsWith(source) ? text.slice(source.length) : text;
  return html`<p class="matter-note ${kind || "owner"}"><b data-no-i18n>${source}</b><span data-no-i18n>${says}</span>${!!timeOf(at) && html`<small> · ${mtpWhen(at)}</small>`}</p>`;
}
