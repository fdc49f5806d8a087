// Work that can wait until the page the owner asked for is there: badges, marks, what other pages will need.

const AT_THE_LATEST_MS = 500;

export function whenIdle(run: () => void): void {
  if ("requestIdleCallback" in globalThis) requestIdleCallback(run, { timeout: AT_THE_LATEST_MS });
  else setTimeout(run, 50);
}

/** Work for right after the next frame, which so needn't wait for it. Returns the way to call it off. */
export function afterFrame(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(run);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
