// How near the scanner looks. Cameras that zoom by themselves do so now and then for codes that are far away; with all others
// the picture is only enlarged on screen. Either way some attempts read just the part around the viewfinder.

const M_SCAN_ZOOM_SOFT_MAX = 4;
const M_SCAN_ZOOM_HARD_MAX = 8;
const M_SCAN_HW_AUTO_MAX = 3;
const M_SCAN_HW_AUTO_WAIT = 6000;
const M_SCAN_HW_AUTO = [
  { zoom: 2, ms: 2500 },
  { zoom: 1, ms: 4000 },
  { zoom: 3, ms: 2500 },
  { zoom: 1, ms: 4000 },
];
const HW_AUTO_CYCLE_MS = M_SCAN_HW_AUTO.reduce((sum, { ms }) => sum + ms, 0);
/** What each attempt in turn reads: the whole picture, or a part of it so many times smaller. */
const M_SCAN_CROPS = [1, 1.8, 1, 2.8];
/** The middle of the viewfinder, as a part of the screen's height. */
const M_SCAN_FRAME_Y = 0.42;

/** What a camera's own zoom can do. `base` is its value for what the owner sees as 1×. */
export interface ZoomRange {
  readonly min: number;
  readonly max: number;
  readonly base: number;
}

/** Nothing for a camera whose zoom isn't worth having. */
export function mScanHwRange({ min = 0, max = 0 }: { min?: number; max?: number } = {}): ZoomRange | null {
  const base = min <= 1 && max >= 1 ? 1 : min;
  return min > 0 && max > min && max >= 1.2 * base ? { min, max, base } : null;
}

export const mScanZoomMax = (range: ZoomRange | null): number =>
  range ? Math.min(M_SCAN_ZOOM_HARD_MAX, range.max / range.base) : M_SCAN_ZOOM_SOFT_MAX;

export const mScanClamp = (zoom: number, max: number): number =>
  zoom > 1 ? Math.min(max, Math.round(zoom * 100) / 100) : 1;

/** How near to look after so many milliseconds without a result. */
export function mScanAutoZoom(elapsed: number, max: number): number {
  let left = (elapsed - M_SCAN_HW_AUTO_WAIT) % HW_AUTO_CYCLE_MS;
  if (left < 0) return 1;
  for (const { zoom, ms } of M_SCAN_HW_AUTO) {
    if (left < ms) return Math.min(zoom, max, M_SCAN_HW_AUTO_MAX);
    left -= ms;
  }
  return 1;
}

/** How much nearer than the whole picture an attempt looks; `shown` is how near the screen itself shows it. */
export function mScanCropZoom(attempt: number, shown: number): number {
  const base = Math.max(1, shown);
  return Math.min(4 * base, base * M_SCAN_CROPS[attempt % M_SCAN_CROPS.length]!);
}

export interface Crop {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The part of a picture of w × h that shows around the viewfinder, in its own pixels; it fills an area of vw × vh. */
export function mScanCropRect(w: number, h: number, vw: number, vh: number, zoom: number): Crop {
  if (Math.min(w, h, vw, vh) <= 0) return { left: 0, top: 0, width: w, height: h };
  const scale = Math.max(vw / w, vh / h);
  const nearer = Math.max(1, zoom);
  const width = Math.min(w, vw / scale / nearer);
  const height = Math.min(h, vh / scale / nearer);
  const middle = h / 2 + ((M_SCAN_FRAME_Y - 0.5) * vh) / scale;
  const left = within(w / 2 - width / 2, w - width);
  const top = within(middle - height / 2, h - height);
  return {
    left: Math.round(left),
    top: Math.round(top),
    width: Math.round(width),
    height: Math.round(height),
  };
}

const within = (value: number, max: number) => Math.max(0, Math.min(max, value));
