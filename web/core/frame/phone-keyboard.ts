// The phone's keyboard lies over the page instead of making it smaller, and may push it up to show the field that has
// the focus. The layout is told how much is hidden at its upper and its lower edge and keeps within what can be seen.

const seen = window.visualViewport;

function follow(): void {
  const { offsetTop, height, scale } = seen!;
  // Zoomed in, the owner has chosen to see only a part.
  const zoomed = scale > 1.01;
  const above = zoomed ? 0 : Math.round(offsetTop);
  const below = zoomed ? 0 : Math.max(0, Math.round(innerHeight - offsetTop - height));
  const { style, classList } = document.documentElement;
  style.setProperty("--hidden-above", `${above}px`);
  style.setProperty("--hidden-below", `${below}px`);
  classList.toggle("keyboard", below > 0);
}

seen?.addEventListener("resize", follow);
seen?.addEventListener("scroll", follow);
