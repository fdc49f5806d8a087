// The phone's scanner: the camera fills the screen, and several times a second something tries to read a code in it. What
// was read leads on to its own sheet (codes.ts).

import { type Exposed, expose, theElement } from "../../core/by-name";
import { dataAddressOf } from "../../core/device/data-address";
import { icon } from "../../core/drawing/icons";
import { addSheet } from "../../core/look/sheets";
import { element, html } from "../../core/markup";
import { every, type Stop } from "../../core/page";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { mCloseSheet } from "../../core/surfaces/phone-sheets";
import {
  letGo,
  listCameras,
  mainCamera,
  mScanGetStream,
  mScanPickCamera,
  openInTime,
  openMainCamera,
} from "./camera";
import { leadOn, mScanKind } from "./codes";
import { type BarcodeDetector, cutOut, mQRDecode, mScanNativeDetector } from "./reading";
import sheet from "./scanner.css" with { type: "text" };
import {
  type Crop,
  mScanAutoZoom,
  mScanClamp,
  mScanCropRect,
  mScanCropZoom,
  mScanHwRange,
  mScanZoomMax,
  type ZoomRange,
} from "./zoom";

addSheet("scanner", sheet);

const TICK_MS = 250;
/**
 * Counted from `since`, like the automatic zoom, so the time a camera takes to open isn't part of
 * it.
 */
const M_SCAN_HINT_AFTER = 8000;
/**
 * Longest sides in pixels for the pictures that are cut out; cutOut makes larger ones smaller and
 * leaves the rest as they are.
 */
const FOR_THE_DETECTOR = 1600;
const FOR_THE_DAEMON = 1000;
/** While the browser reads by itself, the daemon gets one picture of so many. */
const DAEMON_EVERY = 3;
const NO_CAMERA = "打不开摄像头（没给相机权限？）——可以点「从相册选」认截图里的二维码";

/**
 * One opening of the scanner, from mScanQR to mScanStop. The camera may change in between, and
 * then mScanUseStream replaces stream, track, zoom, torch and hw together.
 */
interface Scan {
  readonly overlay: HTMLElement;
  readonly video: HTMLVideoElement;
  readonly layer: Layer;
  stream?: MediaStream;
  track?: MediaStreamTrack;
  stopTicks: Stop;
  detector: BarcodeDetector | null;
  /**
   * What the owner sees, from 1 up. With a camera that zooms by itself, the camera's own value is
   * `hw.base` times this.
   */
  zoom: number;
  /** The camera's own zoom. */
  hw: ZoomRange | null;
  /** The owner has zoomed, so nothing else does. */
  manual: boolean;
  since: number;
  /** How many pictures were looked at. */
  n: number;
  hinted: boolean;
  torch: boolean;
}

/**
 * At most one scan is on: mScanQR sets it and mScanStop clears it.
 */
let _mScan: Scan | null = null;

/** Whatever takes its time looks here before it touches anything: the owner may have left, or begun anew. */
const isOn = (scan: Scan): boolean => scan === _mScan;

async function mScanQR(): Promise<void> {
  mCloseSheet();
  mScanStop();
  const overlay = element(html`<div class="mqr-scan" aria-label="扫一扫"><video playsinline muted></video>
    <div class="mqr-frame"><i></i><i></i><i></i><i></i><b></b></div>
    <span class="mqr-zoom hidden" data-no-i18n></span><p class="mqr-tip" role="status">把二维码放进框里</p>
    <div class="mqr-foot"><button type="button" onclick="${on.mScanStop()}">${icon("back")}返回</button>
      <button type="button" class="mqr-torch hidden" aria-pressed="false" onclick="${on.mScanTorch(theElement)}">${icon("bolt")}手电筒</button>
      <label>${icon("image")}从相册选<input type="file" class="sr" accept="image/*" onchange="${on.mScanFromAlbum(theElement)}"></label></div></div>`);
  document.body.append(overlay);
  const scan: Scan = {
    overlay,
    video: overlay.querySelector("video")!,
    layer: openLayer({ element: overlay, close: mScanStop }),
    // The owner may leave while the camera is still opening, and mScanStop needs something to call
    // by then.
    stopTicks: () => {},
    detector: mScanNativeDetector(),
    zoom: 1,
    hw: null,
    manual: false,
    since: Date.now(),
    n: 0,
    hinted: false,
    torch: false,
  };
  _mScan = scan;
  followFingers(scan);
  try {
    const known = await openMainCamera();
    const stream = known ?? (await mScanGetStream());
    // The stream isn't in `scan` yet, so mScanStop couldn't have stopped it, and the camera would
    // stay on.
    if (!isOn(scan)) return letGo(stream);
    await mScanUseStream(scan, stream);
    if (!isOn(scan)) return;
    scan.since = Date.now();
    scan.stopTicks = every(TICK_MS, mScanTick);
    // Only for a camera that the browser chose; a remembered one is the main one already. It isn't
    // waited for, so reading goes on with the first camera meanwhile.
    if (!known) mScanPreferMainCamera(scan);
  } catch {
    // The scanner stays open, since pictures from the album can be read without a camera.
    say(scan, NO_CAMERA);
  }
}

function mScanStop(): void {
  const scan = _mScan;
  if (!scan) return;
  // Cleared before the rest, so that work still under way finds isOn false, and a further call,
  // should closing the layer lead back here, returns at once.
  _mScan = null;
  scan.stopTicks();
  letGo(scan.stream);
  scan.overlay.remove();
  scan.layer.close();
}

function say(scan: Scan, tip: string): void {
  if (isOn(scan)) scan.overlay.querySelector(".mqr-tip")!.textContent = tip;
}

/** What cameras can do that the browser's own types don't know. */
interface Abilities {
  readonly zoom?: { min?: number; max?: number };
  readonly focusMode?: readonly string[];
  readonly torch?: boolean;
}

/** Asks something of the camera; rejects when it refuses. */
const set = (track: MediaStreamTrack | undefined, wish: object) =>
  track?.applyConstraints({ advanced: [wish as MediaTrackConstraintSet] });

async function mScanUseStream(scan: Scan, stream: MediaStream): Promise<void> {
  const [track] = stream.getVideoTracks();
  // Without getCapabilities a camera counts as one that can do nothing: `hw` is null, zooming
  // enlarges on screen, and the light's button stays hidden.
  const can = (track?.getCapabilities?.() ?? {}) as Abilities;
  Object.assign(scan, { stream, track, zoom: 1, torch: false, hw: mScanHwRange(can.zoom) });
  scan.video.style.transform = "";
  scan.video.srcObject = stream;
  const torch = scan.overlay.querySelector(".mqr-torch")!;
  torch.classList.toggle("hidden", !can.torch);
  torch.setAttribute("aria-pressed", "false");
  showZoom(scan);
  const { zoom } = (track?.getSettings?.() ?? {}) as { zoom?: number };
  // A camera that refuses still shows its picture.
  if (scan.hw && zoom !== scan.hw.base) await set(track, { zoom: scan.hw.base })?.catch(() => {});
  if (can.focusMode?.includes("continuous")) await set(track, { focusMode: "continuous" })?.catch(() => {});
  await scan.video.play().catch(() => {});
}

/** Changes over to the main camera once the first picture is there. */
async function mScanPreferMainCamera(scan: Scan): Promise<void> {
  try {
    // Browsers give the names of cameras only once one may be used, so this comes after the first
    // stream.
    const pick = mScanPickCamera(await listCameras(), scan.track?.getSettings().deviceId);
    if (!pick || !isOn(scan)) return;
    // Many phones open only one camera at a time.
    letGo(scan.stream);
    const main = await openInTime(pick.deviceId);
    if (main) mainCamera.set(pick.label);
    // The first camera has been let go by now, so when the main one doesn't open, the browser's
    // choice is opened again.
    const stream = main ?? (await mScanGetStream());
    if (isOn(scan)) await mScanUseStream(scan, stream);
    else letGo(stream);
  } catch {
    // If listing the cameras failed, the first one is still live and nothing needs saying. After
    // letGo its track has ended, and the screen has no picture.
    if (scan.track?.readyState !== "live") say(scan, NO_CAMERA);
  }
}

async function mScanTick(): Promise<void> {
  const scan = _mScan;
  if (!scan || scan.video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return;
  const elapsed = Date.now() - scan.since;
  if (scan.hw && !scan.manual) mScanSetZoom(mScanAutoZoom(elapsed, mScanZoomMax(scan.hw)), false);
  if (elapsed > M_SCAN_HINT_AFTER && !scan.hinted) {
    scan.hinted = true;
    say(scan, "前后挪一挪，拿稳一点");
  }
  // A camera's own zoom is in the picture already, hence 1. An enlarged screen leaves the picture
  // as it was, so its zoom counts here: at 2× the attempts look 2, 3.6, 2 and 5.6 times nearer.
  const nearer = mScanCropZoom(scan.n++, scan.hw ? 1 : scan.zoom);
  const { videoWidth, videoHeight, clientWidth, clientHeight } = scan.video;
  // A picture of 1080 × 1920 in an area of 400 × 800, looked at 1.8 times nearer, gives 533 × 1067
  // pixels from 273, 273.
  const crop = mScanCropRect(videoWidth, videoHeight, clientWidth, clientHeight, nearer);
  const text = await read(scan, crop, nearer).catch(() => "");
  // An answer may come after the scanner has closed or another one has opened, and is dropped
  // then.
  if (text && isOn(scan)) mScanGot(text);
}

async function read(scan: Scan, crop: Crop, nearer: number): Promise<string> {
  const { detector, video, n } = scan;
  const picture = nearer > 1 ? cutOut(video, crop, FOR_THE_DETECTOR) : video;
  const found = detector && (await detect(detector, picture, scan));
  // `n` has been counted up already, so the daemon gets the 3rd, 6th, 9th and 12th picture, whose
  // crops are 1, 1.8, 1 and 2.8: in time it sees all of them. `scan.detector` is looked at afresh,
  // because detect may just have cleared it; this very picture then goes to the daemon.
  if (found || (scan.detector && n % DAEMON_EVERY !== 0)) return found || "";
  return mQRDecode(cutOut(video, crop, FOR_THE_DAEMON).toDataURL("image/jpeg", 0.82));
}

/** A reader that fails once is not asked again. */
async function detect(detector: BarcodeDetector, picture: CanvasImageSource, scan: Scan): Promise<string> {
  try {
    const [code] = await detector.detect(picture);
    return code?.rawValue ?? "";
  } catch {
    scan.detector = null;
    return "";
  }
}

async function mScanFromAlbum(input: HTMLInputElement): Promise<void> {
  const scan = _mScan;
  // Taken out before the field is emptied, which empties its list of files too.
  const [file] = input.files ?? [];
  // The same picture can then be chosen again.
  input.value = "";
  if (!scan || !file) return;
  say(scan, "正在识别…");
  const text = await readFile(file).catch(() => "");
  // The camera goes on reading meanwhile and may have found a code first.
  if (!isOn(scan)) return;
  if (text) mScanGot(text);
  else say(scan, "这张图里没认出二维码，换一张试试");
}

/**
 * Tries the cheapest way first: the browser's reader, then the daemon with a smaller picture (4000
 * × 3000 goes as 1600 × 1200), then the daemon with the file as it is. A file the browser can't
 * draw goes straight to the last.
 */
async function readFile(file: File): Promise<string> {
  const picture = await createImageBitmap(file).catch(() => null);
  if (picture) {
    const codes = await mScanNativeDetector()
      ?.detect(picture)
      .catch(() => []);
    const { width, height } = picture;
    const smaller = cutOut(picture, { left: 0, top: 0, width, height }, FOR_THE_DETECTOR);
    const text = codes?.[0]?.rawValue || (await mQRDecode(smaller.toDataURL("image/jpeg", 0.82)));
    if (text) return text;
  }
  // Whole, a photo takes half a minute on a slow line.
  return mQRDecode(await dataAddressOf(file));
}

/** A code that isn't known leaves the scanner on. */
function mScanGot(text: string): void {
  const code = text.trim();
  if (!mScanKind(code)) {
    if (_mScan) say(_mScan, "澄枢不认识这个二维码");
    return;
  }
  navigator.vibrate?.(30);
  // Before leadOn, so that the camera is off and the overlay gone when the code's own sheet opens.
  mScanStop();
  leadOn(code);
}

async function mScanTorch(button: HTMLElement): Promise<void> {
  const scan = _mScan;
  if (!scan?.track) return;
  const torch = !scan.torch;
  try {
    await set(scan.track, { torch });
    // Only after the camera has agreed, so that `torch` and the button keep to what the light
    // does. One that refuses loses its button.
    scan.torch = torch;
    button.setAttribute("aria-pressed", String(torch));
  } catch {
    button.classList.add("hidden");
  }
}

function mScanSetZoom(wish: number, manual: boolean): void {
  const scan = _mScan;
  if (!scan) return;
  const zoom = mScanClamp(wish, mScanZoomMax(scan.hw));
  // Set even when the zoom stays the same: pinching at the limit also ends the automatic zoom.
  scan.manual ||= manual;
  if (zoom === scan.zoom) return;
  scan.zoom = zoom;
  const { hw, track } = scan;
  if (hw) {
    // The refusal comes later, when another camera may be in use; that one keeps its `hw`.
    // Otherwise the screen enlarges from now on, at whatever zoom is current by then.
    set(track, { zoom: hw.base * zoom })?.catch(() => {
      if (scan.track !== track) return;
      scan.hw = null;
      enlarge(scan);
    });
  } else enlarge(scan);
  showZoom(scan);
}

function enlarge({ video, zoom }: Scan): void {
  video.style.transform = zoom > 1 ? `scale(${zoom})` : "";
}

function showZoom({ overlay, zoom }: Scan): void {
  const label = overlay.querySelector(".mqr-zoom")!;
  label.classList.toggle("hidden", zoom === 1);
  label.textContent = `${zoom.toFixed(1)}×`;
}

const SECOND_TAP_MS = 320;
const TAPPED_ZOOM = 2.5;

/** Two fingers zoom, and two taps go near and back. */
function followFingers(scan: Scan): void {
  const { overlay } = scan;
  let pinch: { apart: number; zoom: number } | null = null;
  let tappedAt = 0;
  const apart = ([one, other]: TouchList | readonly Touch[]) =>
    Math.hypot(one!.clientX - other!.clientX, one!.clientY - other!.clientY);
  overlay.addEventListener("touchstart", ({ touches }) => {
    // Remembers where the pinch began, so it goes on from the current zoom: fingers 100 pixels
    // apart at 1.5× that spread to 200 make 3×.
    if (touches.length === 2) pinch = { apart: apart(touches), zoom: scan.zoom };
  });
  overlay.addEventListener(
    "touchmove",
    (event) => {
      if (!pinch || event.touches.length !== 2) return;
      // Keeps the browser from zooming the page; it has an effect only because the listener isn't
      // passive.
      event.preventDefault();
      mScanSetZoom((pinch.zoom * apart(event.touches)) / pinch.apart, true);
    },
    { passive: false },
  );
  overlay.addEventListener("touchend", ({ target, touches }) => {
    const pinched = pinch !== null;
    pinch = null;
    if (pinched || touches.length > 0 || (target as Element).closest("button, label, input")) return;
    const now = Date.now();
    const second = now - tappedAt < SECOND_TAP_MS;
    // A pair is used up, so a third quick tap begins a new one instead of zooming back.
    tappedAt = second ? 0 : now;
    // At 1.1× two taps still go near, at 1.3× they go back to 1. mScanSetZoom lowers 2.5 for a
    // camera that can't go so far.
    if (second) mScanSetZoom(scan.zoom > 1.2 ? 1 : TAPPED_ZOOM, true);
  });
}

const on = expose({ mScanQR, mScanStop, mScanFromAlbum, mScanTorch });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
