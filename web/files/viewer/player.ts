// The video player: one bar over the picture, which goes away while the owner watches.

import { draw, html, type Markup } from "../../core/markup";
import { fmtDur } from "../../core/words/format";
import { toggleMax } from "./maximise";
import { playerIcon } from "./player-icons";
import type { FvState } from "./state";

const SKIP_S = 15;
const KEY_SKIP_S = 5;
const IDLE_MS = 2500;
/** A length that hasn't grown for so long is the film's. */
const SURE_MS = 1000;
/** The slider's steps, from the beginning to the end. */
const STEPS = 1000;

const button = (cls: string, sign: Parameters<typeof playerIcon>[0], name: string) =>
  html`<button type="button" class="fv-qt-${cls}" title="${name}" aria-label="${name}">${playerIcon(sign)}</button>`;

export const playerHTML = (url: string): Markup =>
  html`<div class="fv-qt" tabindex="-1"><video src="${url}" playsinline preload="metadata"></video>
    ${button("big", "play", "播放")}<p class="fv-qt-lack"></p>
    <div class="fv-qt-bar" role="group" aria-label="播放控制">
      <div>${button("vol", "vol", "静音")}<span>${button("back", "back", "后退 15 秒")}${button("play", "play", "播放")}${button("fwd", "fwd", "前进 15 秒")}</span>${button("full", "full", "全屏")}</div>
      <div><time class="fv-qt-cur">0:00</time><input type="range" class="fv-qt-range" min="0" max="${STEPS}" step="1" value="0" aria-label="进度"><time class="fv-qt-left">-0:00</time></div>
    </div></div>`;

/** "1:15", from one hour on "1:02:05". */
const timeText = (seconds: number): string =>
  fmtDur(Number.isFinite(seconds) ? seconds : 0).replace(/^0/, "");

export function wirePlayer(file: FvState, box: HTMLElement): void {
  const part = <E extends HTMLElement = HTMLButtonElement>(name: string) => box.querySelector<E>(name)!;
  const video = part<HTMLVideoElement>("video");
  const bar = part<HTMLElement>(".fv-qt-bar");
  const range = part<HTMLInputElement>(".fv-qt-range");
  const elapsed = part<HTMLElement>(".fv-qt-cur");
  let idle: ReturnType<typeof setTimeout> | undefined;
  const isPlaying = () => !video.paused && !video.ended;
  /** 0 for a stream, which has no end. */
  const length = () => (Number.isFinite(video.duration) ? video.duration : 0);

  /** Some browsers find out the length of a film while it plays: it then always seems to end right now. */
  let grows: ReturnType<typeof setTimeout> | undefined;
  let known = 0;
  const followLength = () => {
    if (known > 0 && length() > known) {
      clearTimeout(grows);
      grows = setTimeout(() => {
        grows = undefined;
        paint();
      }, SURE_MS);
    }
    known = length();
  };

  const label = (name: string, sign: Parameters<typeof playerIcon>[0], words: string) => {
    const control = part(name);
    control.title = words;
    control.setAttribute("aria-label", words);
    draw(control, playerIcon(sign));
  };
  const fill = () => range.style.setProperty("--p", `${Number(range.value) / 10}%`);
  const toggle = () => {
    // The browser may refuse; then nothing plays, and the button says so.
    if (isPlaying()) video.pause();
    else video.play().catch(() => {});
  };
  const skip = (seconds: number) => {
    if (length()) video.currentTime = Math.min(length(), Math.max(0, video.currentTime + seconds));
  };
  const paint = () => {
    elapsed.textContent = timeText(video.currentTime);
    part<HTMLElement>(".fv-qt-left").textContent = grows ? "" : `-${timeText(length() - video.currentTime)}`;
    // It belongs to the hand that drags it.
    if (range.matches(":active")) return;
    range.value = String(length() && Math.round((video.currentTime / length()) * STEPS));
    fill();
  };
  const wake = () => {
    box.classList.remove("idle");
    clearTimeout(idle);
    if (isPlaying()) idle = setTimeout(() => box.classList.toggle("idle", !bar.matches(":hover")), IDLE_MS);
  };
  const showState = () => {
    const playing = isPlaying();
    label(".fv-qt-play", playing ? "pause" : "play", playing ? "暂停" : "播放");
    box.classList.toggle("playing", playing);
    if (playing) part(".fv-qt-big").classList.add("gone");
    wake();
  };
  const full = () => fullScreen(box) || toggleMax();
  const showLack = () => {
    const waits = isPlaying() && video.readyState < HTMLMediaElement.HAVE_FUTURE_DATA;
    // Many browsers play what iPhones film as sound over black, and report no error: the film has no width then.
    const hasOnlySound = video.readyState > 0 && !video.videoWidth;
    const sound = hasOnlySound ? "这里只有声音；如果有画面，下载后用播放器看" : "";
    part<HTMLElement>(".fv-qt-lack").textContent = waits ? "载入中…" : sound;
  };

  for (const event of ["play", "pause", "ended"]) video.addEventListener(event, showState);
  for (const event of ["loadedmetadata", "waiting", "playing", "pause"])
    video.addEventListener(event, showLack);
  video.addEventListener("durationchange", followLength);
  for (const event of ["timeupdate", "durationchange", "loadedmetadata"])
    video.addEventListener(event, paint);
  video.addEventListener("volumechange", () =>
    label(".fv-qt-vol", video.muted ? "mute" : "vol", video.muted ? "取消静音" : "静音"),
  );
  video.onclick = part(".fv-qt-play").onclick = toggle;
  part(".fv-qt-big").onclick = () => {
    toggle();
    // It goes away, and the keys with it.
    box.focus({ preventScroll: true });
  };
  video.ondblclick = part(".fv-qt-full").onclick = full;
  part(".fv-qt-back").onclick = () => skip(-SKIP_S);
  part(".fv-qt-fwd").onclick = () => skip(SKIP_S);
  part(".fv-qt-vol").onclick = () => {
    video.muted = !video.muted;
  };

  range.oninput = () => {
    fill();
    if (!length()) return;
    video.currentTime = (Number(range.value) / STEPS) * length();
    elapsed.textContent = timeText(video.currentTime);
  };

  box.addEventListener("mousemove", wake);
  box.addEventListener("touchstart", wake, { passive: true });
  box.addEventListener("keydown", (event) => {
    wake();
    const keys: Record<string, () => void> = { k: toggle };
    // On a button the space bar presses it, and on the slider the arrows move that.
    if (!(event.target as Element).matches("button")) keys[" "] = toggle;
    if (event.target !== range) {
      keys.ArrowLeft = () => skip(-KEY_SKIP_S);
      keys.ArrowRight = () => skip(KEY_SKIP_S);
    }
    const act = keys[event.key];
    if (!act || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    act();
  });

  const fullScreenChanged = () => {
    const isFull = fullScreenElement() === box;
    label(".fv-qt-full", isFull ? "exit" : "full", isFull ? "退出全屏" : "全屏");
    box.classList.toggle("fs", isFull);
  };
  for (const event of ["fullscreenchange", "webkitfullscreenchange"]) {
    document.addEventListener(event, fullScreenChanged, { signal: file.ended });
  }
  file.onEnd(() => {
    clearTimeout(idle);
    clearTimeout(grows);
  });
  box.focus({ preventScroll: true });
  paint();
}

/** Older Safari has all of this under names of its own, and its phones only the last of them. */
interface WebKitDocument {
  webkitFullscreenElement?: Element | null;
  webkitExitFullscreen?(): void;
}
interface WebKitElement {
  webkitRequestFullscreen?(): void;
  webkitEnterFullscreen?(): void;
}

const fullScreenElement = () =>
  document.fullscreenElement ?? (document as WebKitDocument).webkitFullscreenElement;

/** Into full screen with the bar, or out of it; false where the browser has no full screen. */
export function fullScreen(box: HTMLElement): boolean {
  const page: Document & WebKitDocument = document;
  if (fullScreenElement() === box) {
    if (page.exitFullscreen) page.exitFullscreen();
    else page.webkitExitFullscreen?.();
    return true;
  }
  const player: HTMLElement & WebKitElement = box;
  const video: HTMLVideoElement & WebKitElement = box.querySelector("video")!;
  try {
    if (player.requestFullscreen) {
      player.requestFullscreen().catch(toggleMax);
      return true;
    }
    if (player.webkitRequestFullscreen) {
      player.webkitRequestFullscreen();
      return true;
    }
  } catch {
    // Perhaps the system's own player can do it.
  }
  try {
    video.webkitEnterFullscreen?.();
    return Boolean(video.webkitEnterFullscreen);
  } catch {
    return false;
  }
}
