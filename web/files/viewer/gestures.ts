// Hands on a picture. A mouse wheel and a pinch zoom, two fingers on a trackpad, a drag and one finger move, and a swipe
// over a picture that is shown whole leads to the next one. Trackpads send the same events as wheels, so what tells
// them apart is how far each event moves.

import { byName } from "../../core/by-name";
import type { FvState } from "./state";
import { zoomFile } from "./zoom";

/** How much of its movement an event turns into zoom: pinches on a trackpad, wheels that count lines, other wheels. */
const PINCH = 0.01;
const LINES = 0.05;
const WHEEL = 0.0015;
/** The notches of a wheel move whole pixels, and at least so many. */
const SMALLEST_NOTCH = 40;

const SWIPE_ACROSS = 60;
const SWIPE_DOWN = 50;
/** A hand that moved no further has clicked. */
const STILL = 2;

interface Point {
  x: number;
  y: number;
}

/** WebKit's own events for a pinch on a trackpad. */
interface GestureEvent extends UIEvent {
  readonly scale?: number;
  readonly clientX: number;
  readonly clientY: number;
}

const isTrackpadScroll = ({ deltaMode, deltaX, deltaY }: WheelEvent): boolean =>
  deltaMode === 0 && (deltaX !== 0 || deltaY % 1 !== 0 || Math.abs(deltaY) < SMALLEST_NOTCH);

/** From the start, so that nobody has to wait for a slow picture to leave it. */
export function wireGestures(file: FvState, body: HTMLElement): void {
  wireWheel(file, body);
  wireMouse(body);
  wireTouch(file, body);
}

/** The picture's box; nothing while it loads, or when it can't be shown. */
const boxIn = (body: HTMLElement) => body.querySelector<HTMLElement>(".fv-pic");

function wireWheel(file: FvState, body: HTMLElement): void {
  const listen = <E extends Event>(type: string, listener: (event: E) => void) =>
    body.addEventListener(type, listener as (event: Event) => void, { passive: false });

  listen<WheelEvent>("wheel", (event) => {
    if (!boxIn(body) || (!event.ctrlKey && isTrackpadScroll(event))) return;
    event.preventDefault();
    const share = event.ctrlKey ? PINCH : event.deltaMode === 1 ? LINES : WHEEL;
    zoomFile(file, file.aim * Math.exp(-event.deltaY * share), { x: event.clientX, y: event.clientY });
  });

  let before = 0;
  listen<GestureEvent>("gesturestart", (event) => {
    if (!boxIn(body)) return;
    event.preventDefault();
    before = file.zoom;
  });
  listen<GestureEvent>("gesturechange", (event) => {
    if (!before) return;
    event.preventDefault();
    zoomFile(file, before * (event.scale ?? 1), { x: event.clientX, y: event.clientY });
  });
  listen<GestureEvent>("gestureend", (event) => {
    if (before) event.preventDefault();
    before = 0;
  });
}

function wireMouse(body: HTMLElement): void {
  let start: Point | null = null;
  let last: Point | null = null;
  let moved = false;
  const end = () => {
    last = null;
    boxIn(body)?.classList.remove("fv-grabbing");
  };
  body.addEventListener("mousedown", (event) => {
    moved = false;
    const overflows =
      body.scrollHeight > body.clientHeight + STILL || body.scrollWidth > body.clientWidth + STILL;
    if (event.button !== 0 || !overflows || !(event.target as Element).matches(".fv-pic > img")) return;
    // Neither drags a copy of the picture away nor selects it.
    event.preventDefault();
    start = last = { x: event.clientX, y: event.clientY };
    boxIn(body)!.classList.add("fv-grabbing");
  });
  body.addEventListener("mousemove", ({ clientX: x, clientY: y }) => {
    if (!start || !last) return;
    moved ||= Math.abs(x - start.x) > STILL || Math.abs(y - start.y) > STILL;
    body.scrollBy(last.x - x, last.y - y);
    last = { x, y };
  });
  body.addEventListener("mouseup", end);
  body.addEventListener("mouseleave", end);
  // A double click that began on the page below has opened the picture, and asks for nothing closer.
  let clicked = false;
  body.addEventListener("dblclick", (event) => clicked || event.stopPropagation(), true);
  // The end of a drag is no click.
  const swallow = (event: MouseEvent) => {
    clicked ||= event.detail < 2;
    if (!moved) return;
    event.preventDefault();
    event.stopPropagation();
  };
  body.addEventListener("click", swallow, true);
}

const pointOf = ({ clientX: x, clientY: y }: Touch): Point => ({ x, y });

function wireTouch(file: FvState, body: HTMLElement): void {
  let pinch: { apart: number; zoom: number } | null = null;
  let pan: Point | null = null;
  let swipe: Point | null = null;
  /** How far two fingers are apart, and the point between them. */
  const spread = ([a, b]: TouchList) => ({
    apart: Math.hypot(a!.clientX - b!.clientX, a!.clientY - b!.clientY) || 1,
    middle: { x: (a!.clientX + b!.clientX) / 2, y: (a!.clientY + b!.clientY) / 2 },
  });

  body.addEventListener(
    "touchstart",
    ({ touches }) => {
      const one = touches.length === 1 ? pointOf(touches[0]!) : null;
      const box = boxIn(body);
      const zoomed = box?.classList.contains("zoomed");
      pinch = touches.length === 2 && box ? { apart: spread(touches).apart, zoom: file.zoom } : null;
      pan = zoomed ? one : null;
      swipe = !zoomed && file.gallery && file.zoom === 1 ? one : null;
    },
    { passive: true },
  );
  body.addEventListener(
    "touchmove",
    (event) => {
      const { touches } = event;
      if (pinch && touches.length === 2) {
        event.preventDefault();
        const { apart, middle } = spread(touches);
        zoomFile(file, (pinch.zoom * apart) / pinch.apart, middle);
      } else if (pan && touches.length === 1) {
        event.preventDefault();
        const { x, y } = pointOf(touches[0]!);
        body.scrollBy(pan.x - x, pan.y - y);
        pan = { x, y };
      }
    },
    { passive: false },
  );
  body.addEventListener("touchend", ({ touches, changedTouches }) => {
    const lifted = changedTouches[0];
    if (swipe && lifted && touches.length === 0) {
      const { x, y } = pointOf(lifted);
      const across = x - swipe.x;
      if (Math.abs(across) > SWIPE_ACROSS && Math.abs(y - swipe.y) < SWIPE_DOWN)
        byName.fileViewerGo?.(across < 0 ? 1 : -1);
    }
    swipe = null;
    if (touches.length < 2) pinch = null;
    if (touches.length === 0) pan = null;
  });
}
