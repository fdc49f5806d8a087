// How one tells that a matter is done: its criteria, the verdict on each, and who said so.

import { icon } from "../core/drawing/icons";
import { html, type Markup, type Part } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { progress } from "../core/page-parts/pieces";
import { timeOf } from "../core/words/format";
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

/** While the owner changes the conditions, the field in which they do stands in their place. */
export function acceptanceOf(
  m: Matter,
  isEdited: boolean,
): {
  readonly head: Markup;
  readonly body: Part;
  readonly any: boolean;
} {
  const criteria = criteriaOf(m);
  const met = criteria.filter(({ ok }) => ok).length;
  const name = html`title="改验收条件" aria-label="改验收条件"`;
  const edit = m.can_change && btn("改", act.matterAsk("acceptance", m.id, false), "quiet", undefined, name);
  const any = criteria.length > 0;
  const percent = Math.round((met / criteria.length) * 1000) / 10;
  return {
    any,
    head: html`${edit}${any && html`<span class="matter-met">${met} / ${criteria.length}</span>`}`,
    body:
      any &&
      !isEdited &&
      html`${progress(percent)}<ul class="matter-criteria">${criteria.map(criterionHTML)}</ul>`,
  };
}

function criterionHTML({ criterion, ok, proof = "", at = "", state, notes = [] }: Criterion): Markup {
  // Newer daemons say in the sentence itself when that was.
  const time = !state && ok && timeOf(at) && ` · ${mtpWhen(at)}`;
  const look = ok ? "ok" : state === "unsure" ? "no unsure" : "no";
  return html`<li class="${look}"><i>${ok && icon("check")}</i><div><span data-no-i18n>${criterion}</span>${
    !!proof && html`<p class="matter-verdict" data-no-i18n>${proof}${time}</p>`
  }${notesHTML(notes)}</div></li>`;
}

/** What counts, then what doesn't, then what came over from before. */
const RANKS: readonly (readonly string[])[] = [["", "owner", "program"], ["relay", "unknown"], ["migration"]];
const rankOf = ({ kind }: ProofNote): number => RANKS.findIndex((kinds) => kinds.includes(kind));

/** The latest word on a criterion; the others unfold below it. */
function notesHTML(notes: readonly ProofNote[]): Part {
  const [latest, ...others] = notes
    .filter((note) => rankOf(note) >= 0)
    .sort((a, b) => rankOf(a) - rankOf(b) || (timeOf(b.at)?.getTime() ?? 0) - (timeOf(a.at)?.getTime() ?? 0))
    .map(noteHTML);
  if (others.length === 0) return latest;
  return html`<details class="matter-notes"><summary>${latest}<span class="link-btn">还有 ${others.length} 条${icon("down")}</span></summary>${others}</details>`;
}

function noteHTML(note: ProofNote): Markup {
  const { source, text, at } = note;
  const says = text.startsWith(source) ? text.slice(source.length) : text;
  return html`<p class="matter-note"><b data-no-i18n>${source}</b> <span data-no-i18n>${says}</span>${rankOf(note) === 1 && html` · <span>不算数</span>`}${!!timeOf(at) && html` · <span>${mtpWhen(at)}</span>`}</p>`;
}
