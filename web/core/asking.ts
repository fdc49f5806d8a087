// When the same is asked or done several times: only the latest answer counts, a second call joins the first, and of quick
// wishes the last one wins.

/**
 * Of several requests for the same place only the latest may draw, whatever order the answers come in:
 *
 *   const ask = latest();
 *   const isLatest = ask();
 *   const reply = await api("/api/…");
 *   if (isLatest()) draw(…);
 */
export function latest(): () => () => boolean {
  let turn = 0;
  return () => {
    const mine = ++turn;
    return () => mine === turn;
  };
}

/** While the action is under way, another call joins it instead of beginning a second one. */
export function once<P extends unknown[], R>(action: (...args: P) => Promise<R>): (...args: P) => Promise<R> {
  let underWay: Promise<R> | undefined;
  return (...args) => {
    underWay ??= action(...args).finally(() => {
      underWay = undefined;
    });
    return underWay;
  };
}

/** The same for each of many things by itself, told apart by the first argument. */
export function onceEach<K, P extends unknown[], R>(
  action: (key: K, ...args: P) => Promise<R>,
): (key: K, ...args: P) => Promise<R> {
  const underWay = new Map<K, Promise<R>>();
  return (key, ...args) => {
    const begun = underWay.get(key) ?? action(key, ...args).finally(() => underWay.delete(key));
    underWay.set(key, begun);
    return begun;
  };
}

/**
 * For what is saved as soon as the owner presses it. While one answer is out only the latest wish waits, so quick
 * presses end in the last one. `save` learns whether its own is still the last, and then shows how it went:
 *
 *   const show = lastWish(async (on: boolean, isLast) => { … });
 */
export function lastWish<W>(
  save: (wish: W, isLast: () => boolean) => Promise<void>,
): (wish: W) => Promise<void> {
  let underWay: { readonly wish: string; readonly end: Promise<void> } | undefined;
  let waiting: (() => Promise<void>) | undefined;
  const begin = (wish: W): Promise<void> => {
    const end = save(wish, () => waiting === undefined).finally(() => {
      const next = waiting;
      underWay = waiting = undefined;
      return next?.();
    });
    underWay = { wish: JSON.stringify(wish), end };
    return end;
  };
  return (wish) => {
    if (!underWay) return begin(wish);
    waiting = JSON.stringify(wish) === underWay.wish ? undefined : () => begin(wish);
    return underWay.end;
  };
}
