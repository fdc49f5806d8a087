// The switch for the floating window, which shows running work in a corner of this device's screen. A device that can say
// and keep it itself is asked; the daemon answers only for a browser on its own machine.

import { lastWish, latest } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { host } from "../core/device/host";
import { draw, html, type Markup } from "../core/markup";
import { pressable } from "../core/page-parts/buttons";
import { theTick } from "../core/page-parts/forms";
import { mChip } from "../core/page-parts/phone-frame";
import { listRow } from "../core/page-parts/pieces";
import { api } from "../core/requests/daemon";
import { deed, hasBegun } from "../core/requests/deed";
import { fit } from "../core/shape";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";

const SHELL_ANSWERS_IN_MS = 3000;

/** As it is stored; null until it was read. */
let _floatOn: boolean | null = null;
/** It couldn't be read. The switch works all the same. */
let isUnread = false;

interface Bridge {
  get(): Promise<boolean>;
  set(on: boolean): Promise<void>;
}

function floatPrefSub(on: boolean | null): string {
  if (on === null) return "载入中…";
  return on
    ? "开着 · 后台在办的事显示在屏幕一角，随时能停"
    : "关着 · 平时不显示；分身要动手机屏幕时仍会弹出来问你";
}

const subHTML = (): Markup =>
  isUnread
    ? html`<span>没读到现在是开是关</span> ${pressable(on.floatPrefLoad(), "link-btn", "重试")}`
    : html`${floatPrefSub(_floatOn)}`;

export function floatPrefRow(phone: boolean): Markup {
  const sub = html`<span id="${phone ? "m-float-sub" : "me-float-sub"}">${subHTML()}</span>`;
  const controls = html`<input type="checkbox" role="switch" class="sw" data-float-toggle aria-label="悬浮窗" ${_floatOn && "checked"} ${_floatOn === null && "disabled"} onchange="${on.floatPrefSet(theTick)}">`;
  const look = phone ? { face: mChip("monitor", "teal") } : { icon: "monitor" as const };
  return listRow({ name: "悬浮窗", ...look, soft: sub, controls });
}

/** Brings every such row on the page in line with what is known. */
function floatPrefPaint(): void {
  for (const sub of document.querySelectorAll("#me-float-sub, #m-float-sub")) draw(sub, subHTML());
  for (const input of document.querySelectorAll<HTMLInputElement>("[data-float-toggle]")) {
    input.checked = _floatOn === true;
    input.disabled = _floatOn === null;
  }
}

function floatLocalBridge(): Bridge | null {
  const { QuazelLocal: app, qzDesktop: shell } = host;
  if (app?.floatPref && app.setFloatPref) {
    return {
      get: async () => String(app.floatPref!()) === "1",
      async set(on) {
        if (!app.setFloatPref!(on)) throw new Error(t("手机上的设置没写进去"));
      },
    };
  }
  if (typeof shell !== "function" || !shell.localFloat) return null;
  return {
    get: () => askShell("float-pref:get"),
    async set(on) {
      if ((await askShell(on ? "float-pref:on" : "float-pref:off")) !== on)
        throw new Error(t("电脑上的设置没写进去"));
    },
  };
}

let answered: Promise<unknown> = Promise.resolve();

/** One question at a time: the shell doesn't say which one it answers. */
function askShell(action: string): Promise<boolean> {
  const answer = answered.then(() => askNow(action));
  answered = answer.catch(() => {});
  return answer;
}

function askNow(action: string): Promise<boolean> {
  return new Promise((answer, failed) => {
    const end = new AbortController();
    const done = () => {
      clearTimeout(timer);
      end.abort();
      answer(host.__qzDesktopFloat === true);
    };
    const timer = setTimeout(() => {
      end.abort();
      failed(new Error(t("电脑上的设置没读到")));
    }, SHELL_ANSWERS_IN_MS);
    addEventListener("qz-desktop-float", done, { signal: end.signal });
    try {
      host.qzDesktop!(action);
    } catch {
      done();
    }
  });
}

const ask = latest();

const readDaemon = async (): Promise<boolean> =>
  fit({ enabled: false }, await api("/api/float/state")).enabled;

export async function floatPrefLoad(): Promise<void> {
  if (!document.querySelector("[data-float-toggle]")) return;
  const isLatest = ask();
  const on = await (floatLocalBridge()?.get() ?? readDaemon()).catch(() => undefined);
  if (!isLatest()) return;
  isUnread = on === undefined;
  _floatOn = on ?? false;
  floatPrefPaint();
}

const floatPrefSet = lastWish(async (want: boolean, isLast) => {
  // What was read before the change no longer counts.
  ask();
  const bridge = floatLocalBridge();
  const done = await deed(
    "没改成：{message}",
    async (send) => {
      if (!bridge) return send("/api/float/enabled", "POST", { on: want });
      await bridge.set(want);
      return true;
    },
    { sets: "/api/float/enabled", look: hasBegun(async () => (await readDaemon()) === want) },
  );
  ask();
  if (done) {
    // On the phone it also takes the system's permission, for which the app has just asked.
    _floatOn = bridge && host.QuazelLocal?.floatPref ? await bridge.get() : want;
    isUnread = false;
  }
  if (!isLast()) return;
  floatPrefPaint();
  if (done && _floatOn === want) toast(want ? "悬浮窗已打开" : "悬浮窗已关闭");
});

addEventListener("qz-float-state", floatPrefLoad);

export const on = expose({ floatPrefLoad, floatPrefSet });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
