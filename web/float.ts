// The Vozud's small window over everything else on the screen: what it is working on, what waits for the owner, and its
// requests to use the screen. A page of its own that loads nothing of the panel; the host shells put it into a window without
// a frame.

import { expose } from "./core/by-name";
import { every } from "./core/page";
import { useHands } from "./matters/floating/hands";
import { demoTick, draw } from "./matters/floating/look";
import { drawnBy, float, poll, pollAsks } from "./matters/floating/state";

const SECOND = 1000;
const ASKS_MS = 15_000;
const REDRAW_MS = 250;

drawnBy(draw);
useHands();
if (float.demo === "request") every(SECOND, demoTick);
draw();
poll();
every(SECOND, poll);
pollAsks();
every(ASKS_MS, pollAsks);
every(REDRAW_MS, () => {
  const { bubbleUntil, screen } = float;
  const isOver = bubbleUntil > 0 && Date.now() >= bubbleUntil;
  if (isOver) float.bubbleUntil = 0;
  if (isOver || screen?.state === "asking" || screen?.state === "snoozed") draw();
});

// The phone's overlay calls it as well.
expose({ poll });
