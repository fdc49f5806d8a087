// An owner who presses something and goes on to another page. When the daemon then refuses, they are told there, and not only
// why, but what it was about.

import { click, leaveLayers, middleOf, openAgain, pressAll, RESTING_PLACE } from "./walk-press";
import { settle } from "./walk-settle";
import { release, traffic } from "./walk-traffic";

const REASON = "磁盘满了";

/** What only looks something up, marks it as seen or remembers a view isn't missed by who has gone on. */
const QUIET =
  /\/(read|switch|sessions\/new|open|view|preview|discover|resolve|check|checkout|login|logout|clipboard|trigger-test)\b|"mode":"(list|dry)/;

const toasts = () => [...document.querySelectorAll(".toast")];
const forgetToasts = () => {
  for (const toast of toasts()) toast.remove();
};

export async function behind(): Promise<string[]> {
  const address = location.hash;
  const faults: string[] = [];
  await pressAll(async (control, steps) => {
    traffic.holds = "changes";
    click(control, middleOf(control));
    await settle();
    const deeds = traffic.waiting.filter(({ deed }) => !QUIET.test(deed));
    if (deeds.length > 0) {
      await openAgain(RESTING_PLACE);
      forgetToasts();
      traffic.forbids = REASON;
    }
    traffic.holds = "nothing";
    release();
    if (deeds.length === 0) return;
    await settle();
    traffic.forbids = "";
    const told = toasts().map(({ textContent }) => textContent!.replace(REASON, ""));
    if (!told.some((text) => /\p{L}/u.test(text)))
      faults.push(
        `${steps.join(" › ")} fails behind its owner's back, who hears ${told.length > 0 ? "only why" : "nothing"}`,
      );
    forgetToasts();
    await leaveLayers();
    await openAgain(address);
  });
  return faults;
}
