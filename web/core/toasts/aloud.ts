// Tells whoever only hears the page what has come there by itself.

/** By then it is in the panel's language. */
const WAIT_MS = 100;
/** On a busy machine it is read late. */
const STAYS_MS = 20_000;

/** What marks or counts, and what is still being done. */
const UNSAID = "[data-unsaid], .proc-head, time";

let spoken = "";

/** Speaks what stands in `place`. Only a style shows the words once more (base.css), so nobody finds or copies them. */
export function speak(place: Element): void {
  const line = document.createElement("p");
  setTimeout(() => {
    const words = wordsIn(place);
    // Screen readers take the very same words for an echo.
    spoken = words === spoken ? `${words}\u00a0` : words;
    line.dataset.says = spoken;
    document.getElementById("aloud")?.append(line);
  }, WAIT_MS);
  setTimeout(() => line.remove(), STAYS_MS);
}

function wordsIn(place: Element): string {
  const words: string[] = [];
  const parts = document.createTreeWalker(place, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (part) =>
    part instanceof Element && part.matches(UNSAID) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  );
  while (parts.nextNode()) {
    const part = parts.currentNode;
    words.push(part instanceof HTMLImageElement ? part.alt : (part.nodeValue?.trim() ?? ""));
  }
  return words.filter(Boolean).join(" ");
}
