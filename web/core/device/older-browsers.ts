// What the oldest browsers that the panel runs in lack (README.md names them). Phones whose browser isn't renewed any more
// keep it for years. The build puts this before the scripts of every page, and before those that read PDFs.

/** Like the browser's own, it isn't there for whoever goes through all that an object has. */
function lend(to: object, parts: object): void {
  for (const [name, value] of Object.entries(parts))
    if (!(name in to)) Object.defineProperty(to, name, { value, configurable: true, writable: true });
}

type Is = (one: unknown, i: number, all: unknown[]) => unknown;

for (const list of [String, Array, Object.getPrototypeOf(Uint8Array)])
  lend(list.prototype, {
    at(this: ArrayLike<unknown>, i: number): unknown {
      return this[i < 0 ? this.length + i : i];
    },
  });
lend(Array.prototype, {
  findLast(this: unknown[], is: Is): unknown {
    return this[this.findLastIndex(is)];
  },
  findLastIndex(this: unknown[], is: Is): number {
    let i = this.length - 1;
    while (i >= 0 && !is(this[i], i, this)) i--;
    return i;
  },
  toReversed(this: unknown[]): unknown[] {
    return [...this].reverse();
  },
  toSorted(this: unknown[], order?: (a: unknown, b: unknown) => number): unknown[] {
    return [...this].sort(order);
  },
});

lend(Object, {
  hasOwn: (it: object, key: PropertyKey) => Object.getOwnPropertyDescriptor(it, key) !== undefined,
});

if (!("reason" in AbortSignal.prototype)) {
  const { abort } = AbortController.prototype;
  AbortController.prototype.abort = function (reason: unknown = new DOMException("", "AbortError")) {
    lend(this.signal, { reason });
    abort.call(this);
  };
}
lend(AbortSignal.prototype, {
  throwIfAborted(this: AbortSignal): void {
    if (this.aborted) throw this.reason;
  },
});
lend(AbortSignal, {
  timeout(ms: number): AbortSignal {
    const stop = new AbortController();
    setTimeout(() => stop.abort(new DOMException("", "TimeoutError")), ms);
    return stop.signal;
  },
});

// Workers have none of these.
if (globalThis.document) {
  // Its look is in base.css.
  if (!("inert" in HTMLElement.prototype))
    Object.defineProperty(HTMLElement.prototype, "inert", {
      get(this: Element): boolean {
        return this.hasAttribute("inert");
      },
      set(this: Element, on: boolean) {
        this.toggleAttribute("inert", on);
      },
    });
  // The reader of Word documents gives every formula a style.
  if (!globalThis.MathMLElement) lend(Element.prototype, { style: {} });
}
