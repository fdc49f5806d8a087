// What has just come or changed its place.

const SETTLES_MS = 600;

/**
 * A press that was meant for what stood here a moment ago does nothing. Only pointers are held back: whoever is typing
 * keeps the cursor, and goes on.
 */
export function settle(place: Element): void {
  // An animation ends by itself, and leaves nothing behind in the document.
  place.animate({ pointerEvents: ["none", "none"] }, SETTLES_MS);
}
