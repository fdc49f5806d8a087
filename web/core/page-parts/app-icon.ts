// The tile that stands for an app, a data source or a skill: its own picture, or a sign on a colour.

import { html, type Markup, type Part } from "../markup";

/** `look` names a soft ground ("gold", "violet") or is the caller's class for size and place. */
export const tile = (look: string, sign: Part, more?: Part): Markup =>
  html`<span class="app-tile ${look}" aria-hidden="true" data-no-i18n ${more}>${sign}</span>`;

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

/** Without a logo, `sign`, a letter or an icon, stands on the colour that always belongs to the name. */
export function appIconHTML(app: { name: string; logo?: string }, cls: string, sign: Part): Markup {
  if (app.logo) return tile(`${cls} has-logo`, html`<img src="${app.logo}" alt="">`);
  let hash = 0;
  for (let i = 0; i < app.name.length; i++) hash = (Math.imul(hash, 31) + app.name.charCodeAt(i)) >>> 0;
  const [from, to, ink] = GROUNDS[hash % GROUNDS.length]!;
  const look = `background:linear-gradient(135deg,${from}${PALE},${to}${PALE}) var(--white);color:var(${ink})`;
  return tile(cls, sign, html`style="${look}"`);
}
