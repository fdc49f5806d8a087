// The viewer's two sizes: a box over the page, and the whole window.

export function toggleMax(): void {
  const overlay = document.getElementById("fv");
  if (!overlay) return;
  const isMax = overlay.classList.toggle("fv-max");
  const label = overlay.querySelector(".fv-size span");
  if (label && !overlay.classList.contains("fv-k-video")) label.textContent = isMax ? "还原" : "最大化";
}
