// The part of a walk that runs inside the page: it goes to an address, waits until the page has settled, and looks.

import { deadControls } from "./walk-alive";
import { behind } from "./walk-behind";
import { failing, refuseReads } from "./walk-failing";
import * as fit from "./walk-fit";
import { hurry } from "./walk-hurry";
import * as looks from "./walk-looks";
import { lost, unheard } from "./walk-lost";
import { settle, timers, watch } from "./walk-settle";
import { traffic } from "./walk-traffic";

/** What a look has found: a sentence, and the element that it is about if there is one. */
export type Fault = string | [Element, string];
const everyLook = { ...looks, ...fit, hurry, failing, behind, lost, unheard, deadControls };
export type Look = keyof typeof everyLook;

/** What the test hears of a fault, with the words by which its element is found again. */
export interface Finding {
  readonly fault: string;
  readonly example: string;
}

/** A name by which a developer finds the element: its own classes, or those of what it is in. */
function nameOf(element: Element): string {
  if (!element.parentElement) return element.localName;
  const own = [element.localName + (element.id && `#${element.id}`), ...element.classList].join(".");
  return element.id || element.classList.length ? own : `${nameOf(element.parentElement)} > ${own}`;
}

function finding(fault: Fault): Finding {
  if (typeof fault === "string") return { fault, example: "" };
  const [element, sentence] = fault;
  const text = element.parentElement ? element.textContent?.trim() : "";
  const words = text || element.getAttribute("aria-label") || element.getAttribute("title") || "";
  return { fault: `${nameOf(element)} ${sentence}`, example: words.replace(/\s+/g, " ").slice(0, 40) };
}

const walk = {
  timers,
  traffic,
  refuseReads,
  async look(wanted: readonly Look[]): Promise<Finding[]> {
    return (await Promise.all(wanted.map((look) => everyLook[look]()))).flat().map(finding);
  },
  async visit(address: string, wanted: readonly Look[] = []): Promise<Finding[]> {
    location.hash = address;
    await settle(true);
    return walk.look(wanted);
  },
};
export type Walk = typeof walk;
Object.assign(window, { __walk: walk });
watch();
