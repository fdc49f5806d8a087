// "Why does my button do nothing?" Wherever the panel lets a press come to nothing on purpose, it tells the console why.

const LONG = 40;

export function nothingHappens(why: string, control?: Element | null): void {
  const name = control?.getAttribute("aria-label") ?? control?.textContent?.trim().slice(0, LONG);
  console.info(name ? `Nothing happens on “${name}”: ${why}` : `Nothing happens: ${why}`);
}
