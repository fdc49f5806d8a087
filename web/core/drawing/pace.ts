// What changes with every word that arrives is drawn as often as the device can take it: with the next frame where that is
// little work, and less often where it is much.

/** Behind each drawing the page is free for so many times as long as that took, and answers whoever taps. */
const FREE = 4;
/** Whatever the device: what stands still for longer seems to have stopped. */
const FREE_MAX_MS = 300;

/** Returns a function that lets `draw` run soon. However often it is called meanwhile, `draw` runs once more. */
export function paced(draw: () => void): () => void {
  let isFree = true;
  let isDue = false;
  const soon = () => {
    isDue = true;
    if (!isFree) return;
    isFree = false;
    requestAnimationFrame(() => {
      const began = performance.now();
      isDue = false;
      draw();
      // By then the frame is on screen.
      setTimeout(() => {
        const rest = Math.min(FREE * (performance.now() - began), FREE_MAX_MS);
        setTimeout(() => {
          isFree = true;
          if (isDue) soon();
        }, rest);
      });
    });
  };
  return soon;
}
