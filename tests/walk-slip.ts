// A slip of the hand: a word is typed into what a button has opened, and then a click goes beside it, or a key or the back
// button is hit. The word has to be there afterwards, or the panel has to ask first.

import {
  click,
  fieldsIn,
  follow,
  goTo,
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
  const form = [nameOf(layer), ...fields.map(({ id, name, placeholder }) => id || name || placeholder)].join(
    " ",
  );
  if (fields.length === 0 || tried.has(form)) return [];
  tried.add(form);
  const lost = await slipsThatLose(address, steps);
  return lost.length > 0
    ? [`${steps.join(" › ")} opens “${nameOf(layer)}”, which loses words by ${lost.join(", ")}`]
    : [];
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
    await slip(layer);
    await settle();
    // A question lies over the layer; whoever leaves it is back with the words.
    if (layer.isConnected && top() !== layer && top().contains(document.activeElement) && !isThere()) {
      SLIPS.Escape!(top());
      await settle();
    }
    if (isThere()) continue;
    await openOnceMore(address, steps);
    if (!isThere()) lost.push(name);
    if (top() === document.body) break;
  }
  return lost;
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
