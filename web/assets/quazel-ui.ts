// The interface kit for the pages of apps that the Vozud builds. It runs in pages that aren't ours and needs nothing of
// the panel: a page includes this one script and gets its style sheet with it.
//
// Every select of the page gets a list in the kit's look. The select itself stays where it is, out of sight, and goes on
// carrying value, events and form, so page code that was written for plain selects works unchanged.

export {};

declare global {
  interface HTMLSelectElement {
    _cfSelect?: CfSelect;
  }
  var QuazelUI:
    | { enhance(root?: Node): void; refresh(select: HTMLSelectElement): void; version: 1 }
    | undefined;
}

const CSS_FILE = "quazel-ui.css";
const CSS_HREF = `/assets/${CSS_FILE}`;
const SHEET_QUERY = "(max-width: 600px)";
const CHEVRON = "6,9.5 12,15.5 18,9.5";
const CHECK = "4.5,12.5 9.5,17.5 20,6.5";

const NBSP = "\u00a0";
/** How long letters belong to one word that the owner types to find an option. */
const WORD_MS = 600;
/** Some browsers send a click after a key press that has acted already. */
const LATE_CLICK_MS = 500;
const PAGE = 8;
const GAP = 4;
const EDGE = 8;
const LOWEST = 120;

/** The browser's own accessors; the page sees the select's, which keep the trigger up to date. */
const type = globalThis.HTMLSelectElement?.prototype;
const VALUE = type && Object.getOwnPropertyDescriptor(type, "value")!;
const INDEX = type && Object.getOwnPropertyDescriptor(type, "selectedIndex")!;

let seq = 0;
/** At most one list is open in a page. */
let current: CfSelect | null = null;

const squeezed = (text: string | null): string => (text ?? "").replace(/\s+/g, " ").trim();
const optionText = (option: HTMLOptionElement): string => squeezed(option.label || option.text);
const groupOf = (option: HTMLOptionElement): HTMLOptGroupElement | null => option.closest("optgroup");
const isDisabled = (option: HTMLOptionElement): boolean => option.disabled || !!groupOf(option)?.disabled;
const isSelectable = (option: HTMLOptionElement): boolean => !isDisabled(option) && !option.hidden;

function make<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  name: string,
  attributes: Readonly<Record<string, string>> = {},
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  element.className = name;
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
  return element;
}

function svg(points: string, name: string, width: string): SVGSVGElement {
  const space = "http://www.w3.org/2000/svg";
  const image = document.createElementNS(space, "svg");
  const line = document.createElementNS(space, "polyline");
  line.setAttribute("points", points);
  const look = {
    class: name,
    viewBox: "0 0 24 24",
    fill: "none",
    stroke: "currentColor",
    "stroke-width": width,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
    "aria-hidden": "true",
  };
  for (const [key, value] of Object.entries(look)) image.setAttribute(key, value);
  image.append(line);
  return image;
}

function labelFor(select: HTMLSelectElement): HTMLLabelElement | null {
  const named =
    select.id && document.querySelector<HTMLLabelElement>(`label[for="${CSS.escape(select.id)}"]`);
  if (named) return named;
  const before = select.previousElementSibling;
  return select.closest("label") ?? (before instanceof HTMLLabelElement && !before.htmlFor ? before : null);
}

/** The label's own words, without the texts of the options that stand inside it. */
function labelText(label: HTMLLabelElement | null): string {
  if (!label) return "";
  const copy = label.cloneNode(true) as HTMLLabelElement;
  for (const part of copy.querySelectorAll("select, .cf-select")) part.remove();
  return squeezed(copy.textContent);
}

/** The trigger takes the place of the select in the page's layout. */
function takePlace(wrap: HTMLElement, select: HTMLSelectElement): void {
  const look = getComputedStyle(select);
  const { width } = select.getBoundingClientRect();
  const parent = select.parentElement;
  if (select.style.width) {
    wrap.style.width = select.style.width;
  } else if (width > 0) {
    const around = parent && getComputedStyle(parent);
    const room = around
      ? parent.clientWidth - Number.parseFloat(around.paddingLeft) - Number.parseFloat(around.paddingRight)
      : 0;
    if (room > 0 && width >= room - 2) wrap.classList.add("is-block");
    else wrap.style.minWidth = `min(${Math.max(80, width)}px, 100%)`;
  }
  const kept = ["margin-top", "margin-right", "margin-bottom", "margin-left"];
  for (const name of [...kept, "flex-grow", "flex-shrink", "flex-basis", "align-self"]) {
    const value = look.getPropertyValue(name);
    if (!["", "0px", "auto", "normal"].includes(value)) wrap.style.setProperty(name, value);
  }
  if (select.style.maxWidth) wrap.style.maxWidth = select.style.maxWidth;
}

class CfSelect {
  private readonly id = `cf-sel-${++seq}`;
  readonly wrap = make("span", "cf-select");
  private readonly btn = make("button", "cf-select-btn", {
    type: "button",
    "aria-haspopup": "listbox",
    "aria-expanded": "false",
    "aria-controls": `${this.id}-list`,
  });
  private readonly val = make("span", "cf-select-val");
  private readonly labelTxt: string;
  /** The page's own, which comes back when the select leaves the page. */
  private readonly tabindex: string | null;
  private active = -1;
  private typed = "";
  private typedAt = 0;
  private keyAt = 0;
  private sheet = false;
  private pop: HTMLElement | null = null;
  private mask: HTMLElement | null = null;
  /** By the index of their options; hidden options have none. */
  private items: (HTMLElement | undefined)[] = [];
  private mo: MutationObserver | undefined;
  private readonly hooks = new AbortController();

  constructor(private readonly sel: HTMLSelectElement) {
    sel._cfSelect = this;
    this.labelTxt = labelText(labelFor(sel)) || sel.getAttribute("aria-label") || sel.title;
    this.tabindex = sel.getAttribute("tabindex");
    this.build();
    this.hook();
    this.sync();
  }

  private build(): void {
    const { sel, wrap, btn, val, tabindex } = this;
    if (tabindex !== null) btn.setAttribute("tabindex", tabindex);
    btn.append(val, svg(CHEVRON, "cf-select-chev", "1.7"));
    wrap.append(btn);
    takePlace(wrap, sel);
    sel.classList.add("cf-select-native");
    sel.tabIndex = -1;
    sel.setAttribute("aria-hidden", "true");
    sel.after(wrap);
  }

  private hook(): void {
    const { sel, btn } = this;
    btn.addEventListener("click", (event) => {
      if (event.detail === 0 && Date.now() - this.keyAt < LATE_CLICK_MS) return;
      if (this.pop) this.close(true);
      else this.open();
    });
    btn.addEventListener("keydown", (event) => this.onKey(event));
    const { signal } = this.hooks;
    sel.addEventListener("focus", () => btn.disabled || btn.focus(), { signal });
    sel.addEventListener("change", this.sync, { signal });
    // The form tells of its reset before the select has its old value again.
    sel.form?.addEventListener("reset", () => void setTimeout(this.sync, 0), { signal });
    this.intercept("value", VALUE);
    this.intercept("selectedIndex", INDEX);
    if (typeof MutationObserver === "undefined") return;
    this.mo = new MutationObserver(() => {
      this.sync();
      if (this.pop) this.renderList();
    });
    this.mo.observe(sel, {
      childList: true,
      subtree: true,
      characterData: true,
      attributeFilter: ["disabled", "hidden", "style", "class", "label", "selected", "value"],
    });
  }

  /** Page code that sets the value is followed at once. */
  private intercept(name: "value" | "selectedIndex", own: PropertyDescriptor): void {
    const { sel, sync } = this;
    try {
      Object.defineProperty(sel, name, {
        configurable: true,
        get: () => own.get!.call(sel),
        set: (value) => {
          own.set!.call(sel, value);
          sync();
        },
      });
    } catch {
      // Then the trigger follows at the next change, reset or refresh.
    }
  }

  private get nativeIndex(): number {
    return INDEX.get!.call(this.sel);
  }

  /** Shows on the trigger what the select holds. */
  readonly sync = (): void => {
    const { sel, wrap, btn, val, labelTxt } = this;
    const option = sel.options[this.nativeIndex];
    const text = option ? optionText(option) : (sel.dataset.placeholder ?? "");
    val.textContent = text || NBSP;
    if (labelTxt) btn.setAttribute("aria-label", `${labelTxt}：${text}`);
    else btn.removeAttribute("aria-label");
    val.classList.toggle("is-empty", !option || (!option.value && !text));
    btn.disabled = sel.disabled || sel.matches(":disabled");
    wrap.hidden = sel.hidden || getComputedStyle(sel).display === "none";
    if (btn.disabled) this.close(false);
  };

  private open(): void {
    const { sel, wrap, btn, id, labelTxt } = this;
    if (btn.disabled || this.pop || sel.options.length === 0) return;
    current?.close(false);
    current = this;
    this.sheet = typeof matchMedia === "function" && matchMedia(SHEET_QUERY).matches;
    this.pop = make("div", `cf-select-pop${this.sheet ? " is-sheet" : ""}`, {
      id: `${id}-list`,
      role: "listbox",
    });
    if (labelTxt) this.pop.setAttribute("aria-label", labelTxt);
    // The focus stays on the trigger all the while.
    this.pop.addEventListener("mousedown", (event) => event.preventDefault());
    if (this.sheet) {
      this.mask = make("div", "cf-select-mask");
      this.mask.addEventListener("click", () => this.close(false));
      this.layOver(this.mask);
    }
    const chosen = sel.options[this.nativeIndex];
    this.active =
      chosen && !chosen.disabled ? this.nativeIndex : [...sel.options].findIndex((o) => !isDisabled(o));
    this.renderList();
    this.layOver(this.pop);
    this.place();
    this.setActive(this.active, true);
    wrap.classList.add("is-open");
    btn.setAttribute("aria-expanded", "true");
    document.addEventListener("mousedown", this.onDoc, true);
    document.addEventListener("touchstart", this.onDoc, { capture: true, passive: true });
    addEventListener("scroll", this.onScroll, true);
    addEventListener("resize", this.onResize);
  }

  /** Nothing outside of a modal dialog can be seen above it or pressed, and the dialog may cut off what it holds. */
  private layOver(surface: HTMLElement): void {
    const dialog = this.sel.closest("dialog");
    (dialog ?? document.body).append(surface);
    if (!dialog) return;
    surface.popover = "manual";
    // Older browsers show it as it is.
    surface.showPopover?.();
  }

  private close(refocus: boolean): void {
    const { btn } = this;
    if (!this.pop) return;
    current = null;
    document.removeEventListener("mousedown", this.onDoc, true);
    document.removeEventListener("touchstart", this.onDoc, true);
    removeEventListener("scroll", this.onScroll, true);
    removeEventListener("resize", this.onResize);
    this.pop.remove();
    this.mask?.remove();
    this.pop = this.mask = null;
    this.items = [];
    this.wrap.classList.remove("is-open");
    btn.setAttribute("aria-expanded", "false");
    btn.removeAttribute("aria-activedescendant");
    if (refocus && btn.isConnected) btn.focus();
  }

  private readonly onDoc = ({ target }: Event): void => {
    // The mask closes at its click: gone earlier, it would let the tap through to the page.
    if (target === this.mask) return;
    if (!this.wrap.contains(target as Node) && !this.pop?.contains(target as Node)) this.close(false);
  };

  private readonly onScroll = ({ target }: Event): void => {
    if (this.sheet || this.pop?.contains(target as Node)) return;
    if (this.btn.getBoundingClientRect().height === 0) this.close(false);
    else this.place();
  };

  /** On phones the address bar comes and goes; a sheet doesn't mind. */
  private readonly onResize = (): void => {
    if (!this.sheet) this.place();
  };

  private renderList(): void {
    const { sel, id, labelTxt } = this;
    const pop = this.pop!;
    const chosen = this.nativeIndex;
    pop.replaceChildren();
    if (this.sheet && labelTxt)
      pop.append(Object.assign(make("div", "cf-select-head"), { textContent: labelTxt }));
    let latest: HTMLOptGroupElement | null = null;
    this.items = [...sel.options].map((option, i) => {
      const group = groupOf(option);
      if (group && group !== latest) {
        const head = make("div", "cf-select-grp", { role: "presentation" });
        head.textContent = group.label;
        pop.append(head);
      }
      latest = group;
      if (option.hidden) return undefined;
      const item = make("div", `cf-select-opt${group ? " in-grp" : ""}`, {
        id: `${id}-opt-${i}`,
        role: "option",
        "aria-selected": String(i === chosen),
      });
      if (isDisabled(option)) item.setAttribute("aria-disabled", "true");
      const text = make("span", "cf-select-txt");
      text.textContent = optionText(option) || NBSP;
      item.append(text, svg(CHECK, "cf-select-ok", "1.9"));
      item.addEventListener("mousemove", () => this.setActive(i, false));
      item.addEventListener("click", (event) => {
        event.stopPropagation();
        if (!isDisabled(option)) this.choose(i);
      });
      pop.append(item);
      return item;
    });
    this.setActive(this.active, true);
  }

  private setActive(i: number, scroll: boolean): void {
    const { btn, pop } = this;
    this.items[this.active]?.classList.remove("is-active");
    this.active = i;
    const item = this.items[i];
    if (!item || !pop) return btn.removeAttribute("aria-activedescendant");
    item.classList.add("is-active");
    btn.setAttribute("aria-activedescendant", item.id);
    if (!scroll) return;
    const top = item.offsetTop;
    const bottom = top + item.offsetHeight;
    if (top < pop.scrollTop) pop.scrollTop = top - GAP;
    else if (bottom > pop.scrollTop + pop.clientHeight) pop.scrollTop = bottom - pop.clientHeight + GAP;
  }

  /** Below the trigger, or above it where there is more room. */
  private place(): void {
    const { pop } = this;
    if (!pop || this.sheet) return;
    const r = this.btn.getBoundingClientRect();
    const { clientWidth: vw, clientHeight: vh } = document.documentElement;
    pop.style.minWidth = `${r.width}px`;
    pop.style.maxWidth = `${Math.max(r.width, vw - 2 * EDGE)}px`;
    const h = pop.offsetHeight;
    const below = vh - r.bottom - EDGE;
    const above = r.top - EDGE;
    const down = h <= below || below >= above;
    const room = down ? below : above;
    const top = down ? r.bottom + GAP : r.top - GAP - Math.min(h, above);
    if (h > room) pop.style.maxHeight = `${Math.max(LOWEST, room - GAP)}px`;
    pop.style.left = `${Math.max(EDGE, Math.min(r.left, vw - pop.offsetWidth - EDGE))}px`;
    pop.style.top = `${Math.max(GAP, top)}px`;
  }

  private choose(i: number): void {
    this.select(i);
    this.close(true);
  }

  /** As if the person had changed the select itself. */
  private select(i: number): void {
    if (i !== this.nativeIndex) {
      INDEX.set!.call(this.sel, i);
      for (const name of ["input", "change"]) this.sel.dispatchEvent(new Event(name, { bubbles: true }));
    }
    this.sync();
  }

  private onKey(event: KeyboardEvent): void {
    const { key } = event;
    const acts = key === "Enter" || key === " ";
    if (acts) this.keyAt = Date.now();
    const letter = key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (!this.pop) {
      if (acts || ["ArrowDown", "ArrowUp", "F4"].includes(key)) {
        event.preventDefault();
        this.open();
      } else if (letter) this.typeahead(key);
      return;
    }
    if (key === "Tab") return this.close(false);
    const last = this.sel.options.length - 1;
    const moves: Record<string, () => void> = {
      ArrowDown: () => this.move(this.active + 1, 1),
      ArrowUp: () => this.move(this.active - 1, -1),
      Home: () => this.move(0, 1),
      End: () => this.move(last, -1),
      PageDown: () => this.move(Math.min(this.active + PAGE, last), -1),
      PageUp: () => this.move(Math.max(this.active - PAGE, 0), 1),
      Escape: () => this.close(true),
    };
    const inWord = key === " " && this.typed !== "" && Date.now() - this.typedAt < WORD_MS;
    if (moves[key]) moves[key]();
    else if (acts && !inWord) this.take();
    else if (letter) this.typeahead(key);
    if (moves[key] || acts) event.preventDefault();
  }

  /** Highlights the first option that can be chosen, seen from `from` in one direction. */
  private move(from: number, step: 1 | -1): void {
    const { options } = this.sel;
    for (let i = from; i >= 0 && i < options.length; i += step)
      if (isSelectable(options[i]!)) return this.setActive(i, true);
  }

  private take(): void {
    const option = this.sel.options[this.active];
    if (option && !isDisabled(option)) this.choose(this.active);
    else this.close(true);
  }

  /** Finds the next option that begins with what is being typed. */
  private typeahead(letter: string): void {
    const at = Date.now();
    if (at - this.typedAt > WORD_MS) this.typed = "";
    this.typed += letter.toLowerCase();
    this.typedAt = at;
    const options = [...this.sel.options];
    const from = (this.pop ? this.active : this.nativeIndex) + (this.typed.length === 1 ? 1 : 0);
    const start = Math.max(0, from);
    for (let n = 0; n < options.length; n++) {
      const i = (start + n) % options.length;
      const option = options[i]!;
      if (!isSelectable(option) || !optionText(option).toLowerCase().startsWith(this.typed)) continue;
      if (this.pop) this.setActive(i, true);
      else this.select(i);
      return;
    }
  }

  destroy(): void {
    const { sel } = this;
    this.close(false);
    this.mo?.disconnect();
    this.wrap.remove();
    // Its form may stay on the page.
    this.hooks.abort();
    delete (sel as Partial<HTMLSelectElement>).value;
    delete (sel as Partial<HTMLSelectElement>).selectedIndex;
    sel._cfSelect = undefined;
    unmark(sel, this.tabindex);
  }
}

/** Takes the kit's traces off a select, so that it can be measured and reached as the page made it. */
function unmark(select: HTMLSelectElement, tabindex: string | null): void {
  select.classList.remove("cf-select-native");
  select.removeAttribute("aria-hidden");
  if (tabindex === null) select.removeAttribute("tabindex");
  else select.setAttribute("tabindex", tabindex);
}

const skip = (select: HTMLSelectElement): boolean =>
  select.multiple || select.size > 1 || select.hasAttribute("data-cf-native") || !!select._cfSelect;

function enhanceOne(select: HTMLSelectElement): void {
  if (!type || !select.parentNode) return;
  const wrap = select._cfSelect?.wrap;
  // The page has moved the select.
  if (wrap && select.nextSibling !== wrap) select.after(wrap);
  if (skip(select)) return;
  if (select.classList.contains("cf-select-native")) {
    // The page has copied a row: the copy of the trigger is dead.
    if (select.nextElementSibling?.matches(".cf-select")) select.nextElementSibling.remove();
    unmark(select, null);
  }
  new CfSelect(select);
}

const selectsIn = (node: Node): HTMLSelectElement[] => {
  if (type && node instanceof HTMLSelectElement) return [node];
  return "querySelectorAll" in node ? [...(node as ParentNode).querySelectorAll("select")] : [];
};

const enhance = (root: Node = document): void => selectsIn(root).forEach(enhanceOne);

function dropRemoved(node: Node): void {
  for (const select of selectsIn(node)) if (!select.isConnected) select._cfSelect?.destroy();
}

function ensureCSS(): void {
  const linked = [...document.querySelectorAll<HTMLLinkElement>('link[rel~="stylesheet" i]')];
  if (linked.some((link) => link.getAttribute("href")?.includes(CSS_FILE))) return;
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href: CSS_HREF });
  (document.head ?? document.documentElement).append(link);
}

function start(): void {
  ensureCSS();
  enhance();
  if (typeof MutationObserver === "undefined") return;
  new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes } of changes) {
      addedNodes.forEach(enhance);
      removedNodes.forEach(dropRemoved);
    }
  }).observe(document.documentElement, { childList: true, subtree: true });
}

// A page that includes the script twice has one kit.
if (!globalThis.QuazelUI) {
  globalThis.QuazelUI = { enhance, refresh: (select) => select._cfSelect?.sync(), version: 1 };
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", start);
  else start();
}
