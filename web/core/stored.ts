// Choices that this device remembers: a view, a fold, a width. Storage may be full, forbidden or hold anything; a
// choice is then as good as new, and lasts as long as the page.
//
//   const folded = stored("sidebar.collapsed", oneOf("0", "1"));
//   folded.get();  folded.set("1");

import { fit, type Shaped } from "./shape";

interface Stored<T> {
  get(): T;
  set(value: T): void;
  clear(): void;
}

/** `shape` is an example, as for the daemon's answers, and the value before anything was chosen. */
export function stored<S>(
  key: string,
  shape: S,
  store: () => Storage = () => localStorage,
): Stored<Shaped<S>> {
  // Texts stand as they are, so that other programs and older versions read them; everything else is JSON.
  const isText = typeof fit(shape, undefined) === "string";
  let unstored: Shaped<S> | undefined;
  return {
    get() {
      if (unstored !== undefined) return unstored;
      try {
        const text = store().getItem(key);
        return fit(shape, text === null || isText ? text : JSON.parse(text));
      } catch {
        return fit(shape, undefined);
      }
    },
    set(value) {
      unstored = undefined;
      try {
        store().setItem(key, isText ? String(value) : JSON.stringify(value));
      } catch {
        unstored = value;
      }
    },
    clear() {
      unstored = undefined;
      try {
        store().removeItem(key);
      } catch {
        unstored = fit(shape, undefined);
      }
    },
  };
}

/** For what a tab remembers, and not the device. */
export const perTab = (): Storage => sessionStorage;
