// A page whose reads the daemon refuses, from the first one on: it says why, doesn't pretend to know, and offers another try,
// which then brings the page.

import { click, goTo, isShown, middleOf, RESTING_PLACE } from "./walk-press";
import { settle } from "./walk-settle";
import { traffic } from "./walk-traffic";

const REASON = "磁盘读不出来";

/** From now on nothing can be read. */
export function refuseReads(): void {
  traffic.refuses = REASON;
}

const WHY = new RegExp(`${REASON}|失败|不可用|HTTP`);
const WAITS = /(载入|加载|读取|打开)中|正在(载入|加载|读|打开)/;
const EMPTY = /还没有|暂无|没有(任何|找到)|空空/;
const AGAIN = /重试|再试|刷新|重新(载入|加载|读取|连接)/;
/** Those of the page itself; what was read may have tabs of its own. */
const TABS = ":is(.page-tabs, .page-lead) > .tab-bar > *";

const view = () => document.getElementById("view")!;
const shown = (selector: string) => [...view().querySelectorAll<HTMLElement>(selector)].filter(isShown);

/** The texts of the page, without their numbers, which are others at the next look. */
function texts(): string[] {
  const all = new Set<string>();
  const nodes = document.createTreeWalker(view(), NodeFilter.SHOW_TEXT);
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    const text = (node as Text).data.replace(/[\d\s]+/g, "");
    if (/\p{L}/u.test(text) && isShown(node.parentElement!)) all.add(text);
  }
  return [...all];
}

const labelsOf = (controls: Element[]) =>
  controls.map((one) => `${one.textContent} ${one.getAttribute("title") ?? ""}`.replace(/\d+/g, "").trim());

/** What an owner needs on the page, whatever could be read. */
const framework = () => ({
  title: shown("h1").some(({ textContent }) => textContent?.trim()),
  tabs: labelsOf(shown(TABS)),
  back: labelsOf(shown("a, button")).some((label) => /返回|^←/.test(label)),
});

/** Presses each button that offers another try, until the reason is gone. */
async function tryAgain(): Promise<void> {
  const tried = new Set<Element>();
  for (let i = 0; i < 6; i++) {
    const button = shown("button, a").find((one) => !tried.has(one) && AGAIN.test(labelsOf([one])[0]!));
    if (!button || (tried.size > 0 && !view().textContent!.includes(REASON))) return;
    tried.add(button);
    click(button, middleOf(button));
    await settle();
  }
}

const without = (all: readonly string[], others: readonly string[]) =>
  all.filter((one) => !others.includes(one));

/** On a busy machine a page within the page takes its time. */
const FOR_EVER_MS = 10_000;

async function waitForThePage(): Promise<void> {
  await settle(true);
  const end = performance.now() + FOR_EVER_MS;
  while (texts().some((text) => WAITS.test(text)) && performance.now() < end)
    await new Promise((next) => setTimeout(next, 100));
}

export async function failing(): Promise<string[]> {
  const address = location.hash;
  await waitForThePage();
  const failed = { texts: texts(), ...framework() };
  const offers = shown("button, a").some((one) => AGAIN.test(labelsOf([one])[0]!));
  const hadFrame = view().querySelector("iframe") !== null;
  traffic.refuses = "";
  await tryAgain();
  const again = texts();
  await goTo(RESTING_PLACE);
  await goTo(address);
  const healthy = { texts: texts(), ...framework() };

  // A page within the page comes when it likes, and has its own say.
  if (hadFrame || view().querySelector("iframe")) return [];
  const faults: string[] = [];
  const only = without(failed.texts, healthy.texts);
  const pretends = only.find((text) => EMPTY.test(text));
  if (pretends) faults.push(`says “${pretends}” though it couldn't be read`);
  const waits = only.find((text) => WAITS.test(text));
  if (waits) faults.push(`says “${waits}” for ever`);
  if (healthy.title && !failed.title) faults.push("has lost its title");
  const tabs = without(healthy.tabs, failed.tabs);
  if (tabs.length > 0) faults.push(`has lost its tabs (${tabs.join(", ")})`);
  if (healthy.back && !failed.back) faults.push("has lost its way back");
  // A page that lacks only a word here and there has nothing to explain.
  if (without(healthy.texts, failed.texts).length < healthy.texts.length / 2) return faults;
  if (!only.some((text) => WHY.test(text))) faults.push("doesn't say why it couldn't be read");
  if (!offers) return [...faults, "offers no other try"];
  const missing = without(healthy.texts, again);
  if (missing.length > Math.max(1, healthy.texts.length / 10))
    faults.push(
      `lacks ${missing.length} of ${healthy.texts.length} texts after another try, such as “${missing[0]}”`,
    );
  return faults;
}
