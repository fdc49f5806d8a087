// An owner on a shaky line: whatever they ask for is done, and every answer is lost. Nobody may call it a failure then, since
// everything can still be read, and with it how things stand.

import { click, leaveLayers, middleOf, openAgain, pressAll } from "./walk-press";
import { settle } from "./walk-settle";
import { traffic } from "./walk-traffic";

/** How the panel names the reason when it takes a lost answer for a failure. */
const LIE = /连不上澄枢|澄枢没有回答/;

/** With the words around it. */
function liesIn(node: Node): string[] {
  if (node instanceof Text) return LIE.test(node.data) ? [node.parentElement?.textContent?.trim() ?? ""] : [];
  return [...node.childNodes].flatMap(liesIn);
}

/** What was said since the last page, and after which press. Whoever looks up how it went may say so on the next page. */
const lies = new Map<string, string>();
let latest = "";
const watcher = new MutationObserver((changes) => {
  for (const { type, target, addedNodes } of changes)
    for (const sentence of (type === "childList" ? [...addedNodes] : [target]).flatMap(liesIn))
      if (!lies.has(sentence)) lies.set(sentence, latest);
});

export async function lost(): Promise<string[]> {
  const address = location.hash;
  watcher.observe(document, { childList: true, characterData: true, subtree: true });
  traffic.loses = true;
  await pressAll(async (control, steps) => {
    latest = `${address}: ${steps.join(" › ")}`;
    click(control, middleOf(control));
    await settle();
  });
  traffic.loses = false;
  await leaveLayers();
  await openAgain(address);
  const faults = [...lies].map(([text, after]) => `“${text}” is a lie, after ${after}`);
  lies.clear();
  return faults;
}
