// An owner on a shaky line. Either all that they ask for is done, and every answer gets lost: nobody may call that a failure,
// since everything can still be read. Or nothing ever arrives: nobody may call that done, and what they have typed stays.

import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import {
  click,
  fieldsIn,
  isShown,
  leaveLayers,
  middleOf,
  openAgain,
  pressAll,
  type Steps,
  top,
} from "./walk-press";
import { settle } from "./walk-settle";
import { openOnceMore, wordFieldsIn } from "./walk-slip";
import { ask, traffic } from "./walk-traffic";

/** How the panel names the reason when it takes a lost answer for a failure. */
const FAILED = /连不上澄枢|澄枢没有回答|HTTP 504/;

/** How it says that something was done. */
const DONE = /^[^没未]*(已|✅|✓|成功|好了)/;
/** What was to be so and is so, as it was before. */
const HOLDS = /^(主页已公开|已启用)$/;

/** With the words around it. */
function liesIn(node: Node): string[] {
  if (!(node instanceof Text)) return [...node.childNodes].flatMap(liesIn);
  const place = node.parentElement;
  const isLie =
    traffic.loses === "answers"
      ? FAILED.test(node.data)
      : traffic.lost.length > 0 &&
        DONE.test(node.data) &&
        !HOLDS.test(node.data) &&
        place?.closest(".toast:not(.toast-error)");
  return isLie ? [place?.textContent?.trim() ?? ""] : [];
}

/** What was said since the last page, and after which press. Whoever looks up how it went may say so on the next page. */
const lies = new Map<string, string>();
let latest = "";
const watcher = new MutationObserver((changes) => {
  for (const { type, target, addedNodes } of changes)
    for (const sentence of (type === "childList" ? [...addedNodes] : [target]).flatMap(liesIn))
      if (!lies.has(sentence)) lies.set(sentence, latest);
});

async function press(control: Element): Promise<void> {
  traffic.lost = [];
  click(control, middleOf(control));
  await settle();
}

async function pressAndLose(what: "answers" | "requests", press: Parameters<typeof pressAll>[0]) {
  const address = location.hash;
  watcher.observe(document, { childList: true, characterData: true, subtree: true });
  // From here on: what is sent again later is to meet the same.
  traffic.loses = what;
  await pressAll(async (control, steps) => {
    latest = `${address}: ${steps.join(" › ")}`;
    await press(control, steps);
  });
  await leaveLayers();
  await openAgain(address);
  const faults = [...lies].map(([text, after]) => `“${text}” is a lie, after ${after}`);
  lies.clear();
  return faults;
}

export const lost = (): Promise<string[]> =>
  pressAndLose("answers", async (control) => {
    const address = location.hash;
    await press(control);
    if (traffic.lost.length > 0 && (await signInAgain())) await openAgain(address);
  });

/** What was done may have signed its owner out, who then sees no page any more. */
async function signInAgain(): Promise<boolean> {
  const { authed } = await (await ask("/api/auth/status")).json();
  if (authed) return false;
  const headers = { "Content-Type": "application/json" };
  const body = JSON.stringify({ password: DEFAULT_PASSWORD });
  const { ok } = await ask("/api/auth/login", { method: "POST", headers, body });
  if (!ok) throw new Error("Who was signed out can't sign in again.");
  return true;
}

/** What a row offers that still has what its owner wrote. */
const WAY_ON = /重试|放回去|重新选/;

/** The row around a text, as far as its first buttons. */
function hasWayOn({ parentElement }: Text): boolean {
  let row = parentElement;
  while (row && !row.querySelector("button")) row = row.parentElement;
  return row !== null && !row.closest(".toast") && WAY_ON.test(row.textContent!);
}

/** How often a word stands where its owner can take it up again: in a field, or in a row with a way on. */
function countOf(word: string): number {
  const texts = fieldsIn(document.body).map(({ value }) => value);
  const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = nodes.nextNode() as Text | null; node; node = nodes.nextNode() as Text | null)
    if (node.data.includes(word) && isShown(node.parentElement!) && hasWayOn(node)) texts.push(node.data);
  return texts.join(" ").split(word).length - 1;
}

export async function unheard(): Promise<string[]> {
  const address = location.hash;
  const gone: string[] = [];
  const lies = await pressAndLose("requests", async (control, steps) => {
    const typed = new Map(wordFieldsIn(top()).map(({ value }) => [value.trim(), countOf(value.trim())]));
    await press(control);
    const sent = [...typed].filter(([word]) => word && traffic.lost.some((body) => body.includes(word)));
    const areThere = () => sent.every(([word, count]) => countOf(word) >= count);
    if (areThere() || (await comeBack(areThere, address, steps))) return;
    const words = sent.map(([word]) => `“${word}”`).join(", ");
    gone.push(`${address}: ${steps.join(" › ")} loses ${words}, which never arrived`);
  });
  return [...lies, ...gone];
}

/** A window that closes at once has its words again when it is known that they didn't arrive. */
const KNOWN_MS = 8000;

async function comeBack(areThere: () => boolean, address: string, steps: Steps): Promise<boolean> {
  await new Promise((over) => setTimeout(over, KNOWN_MS));
  if (!areThere() && steps.length > 1) await openOnceMore(address, steps.slice(0, -1));
  return areThere();
}
