// What the walks look for beside the fit (walk-fit.ts). These looks run inside the page.

import type axe from "axe-core";
import type { Fault } from "./walk-page";

/** Script that came with a text: what has run, and what would run at a click. */
export function scriptThatRuns(): string[] {
  const faults: string[] = [];
  const page = window as unknown as { __ran?: string };
  if (page.__ran) faults.push(`the text “${page.__ran}” ran`);
  page.__ran = undefined;

  // Handlers are tried out where every name stands for a thing that does nothing when it is called or changed.
  let attacked = false;
  const nothing: object = new Proxy(() => {}, {
    has: () => true,
    get: (_target, name) => {
      if (name === Symbol.toPrimitive) return () => "";
      return name === Symbol.unscopables || name === Symbol.iterator ? undefined : nothing;
    },
    set: (_target, name) => {
      attacked ||= name === "__ran";
      return true;
    },
    apply: () => nothing,
    construct: () => nothing,
  });
  for (const element of document.querySelectorAll("*")) {
    for (const { name, value } of element.attributes) {
      if (/^(href|src|action|formaction|data)$/.test(name) && /^\s*javascript:/i.test(value)) {
        faults.push(`${element.localName} leads to ${value}`);
      }
      if (!name.startsWith("on")) continue;
      attacked = false;
      try {
        new Function("nothing", `with (nothing) { ${value} }`)(nothing);
      } catch (failure) {
        faults.push(`${name} of ${element.localName} is broken (${failure}): ${value}`);
      }
      if (attacked) faults.push(`${name} of ${element.localName} would run ${value}`);
    }
  }
  return faults;
}

/**
 * Texts in Chinese while the panel speaks English: its own without a translation, or with one but inside a place for
 * the owner's content. What is Chinese on purpose says so with `lang="zh"`.
 *
 * And the other way round, whatever the sample data has in disguise (daemon/disguise.ts) where the panel translates: the
 * words of people, which need `data-no-i18n`, or the daemon's own, which are a `phrase` and need their English.
 */
export function chineseTexts(): Fault[] {
  const chinese = /[\u3000-\u303f\u3400-\u9fff\uff01-\uff5e]/;
  const disguised = /^[^a-z]*[\u0100-\u01ff][^a-z]*$/i;
  const untouched = "code, pre, textarea, [contenteditable], [data-no-i18n]";
  const found = new Map<string, Element>();
  const unclaimed = new Map<string, Element>();
  const read = (element: Element, text: string | null) => {
    if (text && chinese.test(text) && !found.has(text.trim())) found.set(text.trim(), element);
    if (text && disguised.test(text) && !element.closest(`${untouched}, [data-i18n]`)?.matches(untouched))
      unclaimed.set(text.trim(), element);
  };
  read(document.documentElement, document.title);
  for (const element of document.querySelectorAll("body, body *")) {
    if (element.closest("script, style, [lang|=zh]")) continue;
    for (const node of element.childNodes) if (node instanceof Text) read(element, node.data);
    for (const name of ["title", "placeholder", "aria-label", "alt"])
      read(element, element.getAttribute(name));
    for (const part of ["::before", "::after"]) read(element, getComputedStyle(element, part).content);
  }
  return [
    ...[...found].map(([text, element]): Fault => [element, `says “${text}” in Chinese`]),
    ...[...unclaimed].map(
      ([text, element]): Fault => [element, `may translate “${text}”: whose words are these?`],
    ),
  ];
}

/** A page that shows nothing, or only that it is still loading. */
export function blankPage(): string[] {
  const page = document.querySelector("#m-screen") ?? document.querySelector("#view");
  if (!page) return ["there is no page"];
  const shown = [page, ...page.querySelectorAll("*:not(.spin, .spin *)")].some(
    (element) =>
      element.checkVisibility() &&
      (element.matches("iframe, canvas, img") ||
        [...element.childNodes].some((node) => node instanceof Text && node.data.trim() !== "")),
  );
  if (shown) return [];
  return [page.querySelector(".spin") ? "the page never stops loading" : "the page is blank"];
}

/** What can be clicked but not reached with the keyboard, and controls that don't say what they are. */
export function silentControls(): Fault[] {
  const controls = "a[href], button, input, select, textarea, summary, [tabindex], [contenteditable]";
  const words = ["aria-label", "aria-labelledby", "title", "placeholder", "alt"];
  const hasName = (control: Element) =>
    control.textContent?.trim() ||
    (control as HTMLInputElement).labels?.length ||
    [control, ...control.querySelectorAll("*")].some((part) => words.some((word) => part.getAttribute(word)));

  const faults: Fault[] = [];
  for (const element of document.body.querySelectorAll(`${controls}, [onclick]`)) {
    if (!element.checkVisibility({ visibilityProperty: true }) || element.closest("[inert]")) continue;
    if (element.matches(controls)) {
      if (!hasName(element)) faults.push([element, "has no name"]);
    } else if (!element.querySelector(controls)) {
      faults.push([element, "can be clicked, but the keyboard doesn't reach it"]);
    }
  }
  return faults;
}

let looked = false;

/** Everything serious that axe-core finds: names, contrast, roles, order. The rail is the same on every page. */
export async function barriers(): Promise<Fault[]> {
  const { axe: checker } = window as unknown as { axe: typeof axe };
  const where = looked ? { exclude: [".wrap > header"] } : document;
  looked = true;
  const check = () => checker.run(where, { resultTypes: ["violations"], preload: false });
  let { violations } = await check();
  // It notes the colours of words before those of their ground. Where both have changed in between, only a new look tells.
  if (violations.length > 0) ({ violations } = await check());
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, help, nodes }) =>
      nodes.map(({ target, any }): Fault => {
        const element = document.querySelector(String(target[0])) ?? document.body;
        return [element, `${id}: ${id === "color-contrast" ? any[0]?.message : help}`];
      }),
    );
}
