// What the walks look for. These functions run inside the page, each by itself, and return a line for each fault.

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
 */
export function chineseTexts(): string[] {
  const chinese = /[\u3000-\u303f\u3400-\u9fff\uff01-\uff5e]/;
  const texts = [document.title];
  for (const element of document.querySelectorAll("body, body *")) {
    if (element.closest("script, style, [lang|=zh]")) continue;
    for (const node of element.childNodes) if (node instanceof Text) texts.push(node.data.trim());
    for (const name of ["title", "placeholder", "aria-label", "alt"])
      texts.push(element.getAttribute(name) ?? "");
    for (const part of ["::before", "::after"]) texts.push(getComputedStyle(element, part).content);
  }
  return [...new Set(texts)].filter((text) => chinese.test(text)).map((text) => `“${text}” is Chinese`);
}

/** What reaches beyond the sides of the window, and what scrolls down but turns out to scroll sideways as well. */
export function whatSticksOut(): string[] {
  const width = document.documentElement.clientWidth;
  const frame = document.querySelector("#m-screen") ?? document.querySelector("#view");

  /** Boxes inside a page may cut off or scroll what they hold; the page itself and what is around it may not. */
  const heldByBox = (element: Element): boolean => {
    for (let box = element.parentElement; box && !box.contains(frame); box = box.parentElement) {
      if (getComputedStyle(box).overflowX !== "visible") return true;
    }
    return false;
  };
  const sticksOut = (element: Element): boolean => {
    const { left, right, width: own } = element.getBoundingClientRect();
    const held = getComputedStyle(element).overflowX !== "visible" && !element.contains(frame);
    const end = held ? right : Math.max(right, left + element.scrollWidth);
    return own > 0 && (end > width + 1 || left < -1) && !heldByBox(element);
  };
  const scrollsBothWays = (element: Element): boolean =>
    /auto|scroll/.test(getComputedStyle(element).overflowX) &&
    element.scrollWidth > element.clientWidth + 1 &&
    element.scrollHeight > element.clientHeight + 1 &&
    element.localName !== "pre";

  const name = (element: Element) => {
    const text = element.textContent?.trim().slice(0, 30);
    return `${element.localName}${element.id && `#${element.id}`}${[...element.classList].map((c) => `.${c}`).join("")} “${text}”`;
  };
  const seen = [...document.body.querySelectorAll("*")].filter(
    (element) =>
      !element.closest("svg *, [inert], .sr") &&
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true }),
  );
  const out = seen.filter(sticksOut);
  return [
    ...out
      .filter((element) => !out.some((other) => other !== element && element.contains(other)))
      .map((e) => `${name(e)} sticks out`),
    ...seen.filter(scrollsBothWays).map((element) => `${name(element)} scrolls sideways`),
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
export function silentControls(): string[] {
  const controls = "a[href], button, input, select, textarea, summary, [tabindex], [contenteditable]";
  const words = ["aria-label", "aria-labelledby", "title", "placeholder", "alt"];
  const hasName = (control: Element) =>
    control.textContent?.trim() ||
    (control as HTMLInputElement).labels?.length ||
    [control, ...control.querySelectorAll("*")].some((part) => words.some((word) => part.getAttribute(word)));

  const faults: string[] = [];
  for (const element of document.body.querySelectorAll(`${controls}, [onclick]`)) {
    if (!element.checkVisibility({ visibilityProperty: true }) || element.closest("[inert]")) continue;
    const name = [element.localName, ...element.classList].join(".");
    if (element.matches(controls)) {
      if (!hasName(element)) faults.push(`${name} has no name`);
    } else if (!element.querySelector(controls)) {
      faults.push(`${name} can be clicked, but the keyboard doesn't reach it`);
    }
  }
  return faults;
}
