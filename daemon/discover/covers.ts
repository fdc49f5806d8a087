// Covers of the apps on the market: what their screens look like with sample data, in three ways.

export type Look = "list" | "bars" | "week";

/**
 * In each row the background comes first, then the colour of the text, then that of the marks.
 */
const GROUNDS = [
  ["#fbf6ee", "#6b4f1d", "#c9a56a"],
  ["#f0f6f4", "#23574f", "#5fae9b"],
  ["#f1f3fa", "#39446b", "#8094cf"],
  ["#faf1ee", "#7a3b2a", "#cf8468"],
  ["#f4f1f8", "#54447a", "#9c8cc4"],
] as const;

/** A picture of 1280 × 780. `seed` picks its colours and figures. */
export function coverSVG(look: Look, title: string, rows: readonly string[], seed: number): string {
  // `seed` has to be a whole number from 0 up; 7 takes the third row, as 7 % 5 = 2.
  const [ground, ink, mark] = GROUNDS[seed % GROUNDS.length]!;
  const text = (x: number, y: number, size: number, words: string, more = "") =>
    `<text x="${x}" y="${y}" font-size="${size}" ${more}>${words}</text>`;
  // From 20 to 99: seed 2 and row 1 give 20 + 109 % 80 = 49. The bars multiply it by 7.4, so that
  // even 99 stays within their track of 740.
  const figure = (i: number) => 20 + ((seed * 31 + i * 47) % 80);
  // Functions, so that only the look that was asked for gets drawn.
  const drawings: Record<Look, () => string[]> = {
    list: () =>
      rows.map((row, i) => {
        // Four rows fit: the fourth ends at 580 + 106 = 686, and a fifth would run past the height
        // of 780.
        const y = 190 + i * 130;
        return `<rect x="70" y="${y}" width="1140" height="106" rx="16" fill="#fff"/><circle cx="132" cy="${y + 53}" r="20" fill="${i === 3 ? mark : "none"}" stroke="${mark}" stroke-width="5"/>${text(190, y + 67, 40, row)}`;
      }),
    bars: () =>
      rows.map((row, i) => {
        const y = 220 + i * 130;
        return `${text(80, y + 40, 38, row)}<rect x="460" y="${y + 10}" width="740" height="36" rx="18" fill="#fff"/><rect x="460" y="${y + 10}" width="${7.4 * figure(i)}" height="36" rx="18" fill="${mark}"/>`;
      }),
    week: () =>
      rows.flatMap((row, i) => {
        const y = 190 + i * 130;
        const days = Array.from({ length: 7 }, (_, day) => {
          // One of four strengths, 0.15, 0.4, 0.65 or 0.9; seed 1 on row 0 and day 1 gives 6 % 4 =
          // 2, so 0.65.
          const shade = 0.15 + ((seed + i * 3 + day * 5) % 4) * 0.25;
          return `<rect x="${400 + day * 116}" y="${y}" width="100" height="100" rx="16" fill="${mark}" opacity="${shade}"/>`;
        });
        return [text(80, y + 64, 38, row), ...days];
      }),
  };
  // SVG paints in order, so the background has to come first. Texts take their colour from the
  // `fill` of the root.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1280 780" font-family="sans-serif" fill="${ink}"><rect width="1280" height="780" fill="${ground}"/>${text(70, 120, 60, title, 'font-weight="700"')}${drawings[look]().join("")}</svg>`;
}
