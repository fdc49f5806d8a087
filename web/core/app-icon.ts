// The picture of an app: its own, or a sign on a colour that always belongs to its name. Data sources have such pictures
// too.

import { html, type Markup, type Part } from "./markup";

/** From, to, and what is written on it. */
const GROUNDS = [
  ["#3aa087", "#2f8a78", "--cf-teal-dark"],
  ["#5b8db8", "#41689a", "--blue-ink"],
  ["#c99b4e", "#b0813a", "--gold-ink"],
  ["#8a7bb8", "#6c5b9e", "--violet-ink"],
  ["#c97b6a", "#b05a48", "--warn"],
  ["#4ba3ad", "#35848f", "--cf-teal-dark"],
] as const;
/** How much of the colours shows, in hexadecimal. */
const PALE = "30";

/** `cls` is the caller's class for size and place; `sign`, a letter or an icon, stands where there is no logo. */
export function appIconHTML(app: { name: string; logo?: string }, cls: string, sign: Part): Markup {
  if (app.logo) return html`<span class="app-tile ${cls} has-logo"><img src="${app.logo}" alt=""></span>`;
  let hash = 0;
  for (let i = 0; i < app.name.length; i++) hash = (Math.imul(hash, 31) + app.name.charCodeAt(i)) >>> 0;
  const [from, to, ink] = GROUNDS[hash % GROUNDS.length]!;
  const look = `background:linear-gradient(135deg,${from}${PALE},${to}${PALE}) var(--white);color:var(${ink})`;
  return html`<span class="app-tile ${cls}" style="${look}" aria-hidden="true" data-no-i18n>${sign}</span>`;
}
