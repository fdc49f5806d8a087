// An owner on a shaky line: whatever they ask for is done, and every answer is lost. Nobody may call it a failure then, since
// everything can still be read, and with it how things stand.

import { click, leaveLayers, middleOf, openAgain, pressAll } from "./walk-press";
import { settle } from "./walk-settle";
import { traffic } from "./walk-traffic";

/** How the panel names the reason when it takes a lost answer for a failure. */
const LIE = /连不上澄枢|澄枢没有回答/;

/** A page that looks up how it went may look again. */
const LOOKS_MS = 5000;

/** With the words around it. */
function liesIn(node: Node): string[] {
  if (node instanceof Text) return LIE.test(node.data) ? [node.parentElement?.textContent?.trim() ?? ""] : [];
  return [...node.childNodes].flatMap(liesIn);
}

export async function lost(): Promise<string[]> {
  const address = location.hash;
  const lies = new Map<string, string>();
  let latest = "";
  const watcher = new MutationObserver((changes) => {
    for (const { target, addedNodes } of changes)
      for (const sentence of [target, ...addedNodes].flatMap(liesIn))
        if (!lies.has(sentence)) lies.set(sentence, latest);
  });
  watcher.observe(document, { childList: true, characterData: true, subtree: true });
  traffic.loses = true;
  await pressAll(async (control, steps) => {
    latest = steps.join(" › ");
    click(control, middleOf(control));
    await settle();
  });
  await new Promise((over) => setTimeout(over, LOOKS_MS));
  traffic.loses = false;
  watcher.disconnect();
  await leaveLayers();
  await openAgain(address);
  return [...lies].map(([text, steps]) => `“${text}” is a lie, after ${steps}`);
}
