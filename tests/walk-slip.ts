// A slip of the hand: a word is typed into what a button has opened, or something is chosen there, and then a click goes beside
// it, or a key or the back button is hit. Both have to be there afterwards, or the panel has to ask first.

import { contentOf, type Field, fill, storedIn } from "../web/core/requests/fields";
import {
  click,
  fieldsIn,
  follow,
  goTo,
  isShown,
  leaveLayers,
  middleOf,
  openAgain,
  SLIPS,
  type Steps,
  top,
  typeInto,
} from "./walk-press";
import { settle } from "./walk-settle";

/** Composers keep their drafts by themselves, and what only looks for something is quickly typed again. */
export const wordFieldsIn = (layer: Element) =>
  fieldsIn(layer).filter((field) => !field.matches("[data-draft-key], [data-passing]"));

/** Layers by what can be typed in them: the same one is tried once, wherever it opens. */
const tried = new Set<string>();

/** Tries the layer that has just been opened, and leaves it open; says when it loses what was typed in it. */
export async function slip(address: string, steps: Steps): Promise<string[]> {
  const layer = top();
  const fields = layer === document.body ? [] : wordFieldsIn(layer);
  const choices = layer === document.body ? [] : choicesIn(layer);
  const names = [
    ...fields.map(({ id, name, placeholder }) => id || name || placeholder),
    ...choices.map(nameOfChoice),
  ];
  const form = [nameOf(layer), ...names].join(" ");
  if (names.length === 0 || tried.has(form)) return [];
  tried.add(form);
  const opens = `${steps.join(" › ")} opens “${nameOf(layer)}”, which loses`;
  const lost = fields.length > 0 ? await slipsThatLose(address, steps) : [];
  const chosen = choices.length > 0 && top() !== document.body ? await choicesThatSlip(address, steps) : [];
  return [
    ...(chosen.length > 0 ? [`${opens} what was chosen in ${chosen.join(", ")}`] : []),
    ...(lost.length > 0 ? [`${opens} words by ${lost.join(", ")}`] : []),
  ];
}

/** Lists and switches that wait for a button; ticks are quickly ticked again. */
const choicesIn = (layer: Element): Field[] =>
  [...layer.querySelectorAll<Field>(":is(select, .sw):enabled:not([onchange])")].filter(isShown);
const nameOfChoice = (choice: Field) => choice.id || choice.getAttribute("aria-label") || choice.className;

/** Something else than what is stored, or that again. */
function choose(choice: Field): void {
  const stored = storedIn(choice);
  const others =
    choice instanceof HTMLSelectElement
      ? [...choice.options].flatMap((one) => (one.disabled ? [] : one.value))
      : ["true", "false"];
  const other = others.find((value) => value !== stored) ?? stored;
  fill(choice, contentOf(choice) === stored ? other : stored);
  for (const type of ["input", "change"]) choice.dispatchEvent(new Event(type, { bubbles: true }));
}

async function choicesThatSlip(address: string, steps: Steps): Promise<string[]> {
  const lost: string[] = [];
  // Words would be asked about, whatever was chosen beside them.
  for (const field of top().querySelectorAll<HTMLInputElement>("textarea, input:not([type=checkbox])")) {
    if (field.value === field.defaultValue) continue;
    field.value = field.defaultValue;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  for (let i = 0; i < choicesIn(top()).length; i++) {
    const choice = choicesIn(top())[i]!;
    choose(choice);
    const wanted = contentOf(choice);
    const now = () => choicesIn(top()).find((one) => nameOfChoice(one) === nameOfChoice(choice));
    const isThere = () => now() !== undefined && contentOf(now()!) === wanted;
    if (await loses(SLIPS["a click beside it"]!, isThere, address, steps)) lost.push(nameOfChoice(choice));
    else choose(now()!);
    if (top() === document.body) break;
  }
  return lost;
}

function nameOf(layer: Element): string {
  const title = document.getElementById(layer.getAttribute("aria-labelledby") ?? "");
  return layer.getAttribute("aria-label") || title?.textContent || layer.className;
}

async function slipsThatLose(address: string, steps: Steps): Promise<string[]> {
  const lost: string[] = [];
  for (const [name, slip] of Object.entries(SLIPS)) {
    const layer = top();
    const words = wordFieldsIn(layer).map((field) => {
      typeInto(field);
      return field.value;
    });
    const isThere = () => {
      const now = wordFieldsIn(top()).map(({ value }) => value);
      return words.every((word) => now.includes(word));
    };
    if (await loses(slip, isThere, address, steps)) lost.push(name);
    if (top() === document.body) break;
  }
  return lost;
}

/** Whether what was written or chosen is neither there after the slip nor in the layer when that is opened again. */
async function loses(
  slip: (layer: Element) => unknown,
  isThere: () => boolean,
  address: string,
  steps: Steps,
): Promise<boolean> {
  const layer = top();
  await slip(layer);
  await settle();
  // A question lies over the layer; whoever leaves it is back with the words.
  if (layer.isConnected && top() !== layer && top().contains(document.activeElement) && !isThere()) {
    SLIPS.Escape!(top());
    await settle();
  }
  if (isThere()) return false;
  await openOnceMore(address, steps);
  return !isThere();
}

/** Opens the layer again, where the words may be as well. */
export async function openOnceMore(address: string, steps: Steps): Promise<void> {
  if (location.hash !== address) await goTo(address);
  await leaveLayers();
  let control = await follow(steps);
  if (!control) {
    await openAgain(address);
    control = await follow(steps);
  }
  if (control) click(control, middleOf(control));
  await settle();
}
