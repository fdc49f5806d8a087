// The signs of the video player.

import { html, type Markup, trusted } from "../../core/markup";

/**
 * The number is part of the drawing: it has to agree with SKIP_S in player.ts and with the words
 * on both buttons. It sets its own fill and stroke, as the svg around it fills nothing and
 * outlines everything.
 */
const turning = (arrow: string) =>
  `${arrow}<text x="12" y="15.6" text-anchor="middle" font-size="7.4" font-weight="700" fill="currentColor" stroke="none">15</text>`;

/**
 * Coordinates count in the 24 by 24 viewBox of playerIcon, which puts these strings in as markup,
 * unescaped. The keys are the names it accepts, so renaming one breaks its callers in player.ts.
 */
const SHAPES = {
  play: '<path fill="currentColor" stroke-width="2.4" d="M8 5.4v13.2L18.6 12z"/>',
  pause:
    '<g fill="currentColor" stroke="none"><rect x="6" y="4.5" width="4.2" height="15" rx="1.4"/><rect x="13.8" y="4.5" width="4.2" height="15" rx="1.4"/></g>',
  back: turning('<path d="M8.4 4.7A9 9 0 1 1 3.6 9M8.9 1.8 8.2 4.8l3.1.8"/>'),
  fwd: turning('<path d="M15.6 4.7A9 9 0 1 0 20.4 9M15.1 1.8l.7 3-3.1.8"/>'),
  vol: '<path fill="currentColor" d="M11 5 6.6 8.8H3.5v6.4h3.1L11 19z"/><path d="M15 9.2a4 4 0 0 1 0 5.6M17.9 6.4a8 8 0 0 1 0 11.2"/>',
  mute: '<path fill="currentColor" d="M11 5 6.6 8.8H3.5v6.4h3.1L11 19z"/><path d="m15.5 9.5 5 5M20.5 9.5l-5 5"/>',
  full: '<path d="M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5"/>',
  exit: '<path d="M9 4v5H4M20 9h-5V4M15 20v-5h5M4 15h5v5"/>',
};

/** The shapes are our own constants. */
export const playerIcon = (name: keyof typeof SHAPES): Markup =>
  html`<svg class="ic" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${trusted(SHAPES[name])}</svg>`;
