// What the Android app lets its owner grant the Vozud on this phone: to know where it is, and to operate the screen. The
// rows are there only where the app offers it.

import { type Exposed, expose, theElement } from "../core/by-name";
import { host } from "../core/device/host";
import { html, type Markup } from "../core/markup";
import { mChev, mChip } from "../core/page-parts/phone-frame";
import { listRow } from "../core/page-parts/pieces";
import { deed } from "../core/requests/deed";
import { fit, optional, type Shaped } from "../core/shape";

/**
 * Asks the app for its state as JSON, words it in one line and draws it as a settings row. Both
 * rows go the same way: stateOf reads and checks the answer, a sub function words it, a row
 * function draws it, and a paint function later rewrites the text in place. The paint functions
 * run on the app's events, and for location also after the switch was used. The one thing
 * remembered here between calls is whose turn it is in mA11yOpen.
 */
const LOCATION = {
  allowed: false,
  fine: false,
  coarse: false,
  services: true,
  background: false,
  want_precise: optional(true),
  want_background: optional(true),
};
const A11Y = { enabled: false, running: false, sdk: 0 };

/** The app answers in JSON; anything else counts as no answer. */
function stateOf<S>(shape: S, read: (() => string) | undefined): Shaped<S> | null {
  try {
    // No answer becomes an empty string, which JSON.parse refuses, so it ends in the catch like
    // broken JSON or a method that the app lacks.
    const state: unknown = JSON.parse(read?.() ?? "");
    // `null` is an "object" too, hence the second test.
    return typeof state === "object" && state ? fit(shape, state) : null;
  } catch {
    return null;
  }
}

const app = () => host.QuazelLocal;
const mLocState = () => stateOf(LOCATION, () => app()!.locationState!());
const mA11yState = () => stateOf(A11Y, () => app()!.a11yState!());

function mLocSub(state: Shaped<typeof LOCATION> | null): string {
  // The first obstacle found is the one named, so the order matters: the owner's switch, the
  // permission, then the phone's location service.
  if (!state?.allowed) return "关着：分身问不到你的位置";
  if (!state.fine && !state.coarse) return "还没给定位权限：点开关重新授权，或去系统设置里给";
  if (!state.services) return "手机定位服务关着：分身问起时会取不到";
  // The owner's wish for a rough place wins over a granted `fine`. With `fine` false, `coarse`
  // true and no wish stored, the line says "只有大致位置".
  const accuracy = state.want_precise === false ? "大致位置" : state.fine ? "精确位置" : "只有大致位置";
  // Tested before `background`, so nobody who chose this is sent to the system settings.
  if (state.want_background === false)
    return `${accuracy} · 只在 App 打开时能取到 · 分身问起时当场取一次，不留历史`;
  if (!state.background) return `${accuracy} · 只在 App 打开时能取到（系统设置里改成「始终允许」后台也能取）`;
  return `${accuracy} · 分身问起时当场取一次，不留历史`;
}

export function mLocRowHTML(): Markup | false {
  if (!app()?.locationState || !app()?.setLocationAllowed) return false;
  const state = mLocState();
  const controls = html`<input type="checkbox" role="switch" class="sw" id="m-loc-en" aria-label="允许分身获取位置" ${state?.allowed ? "checked" : "data-for-good"} onchange="${on.mLocToggle(theElement)}">`;
  const soft = html`<span id="m-loc-sub">${mLocSub(state)}</span>`;
  return listRow({ name: "允许分身获取位置", face: mChip("target", "teal"), soft, controls });
}

export function mLocPaint(): void {
  // Without the row on the page the app isn't even asked.
  const state = document.getElementById("m-loc-en") && mLocState();
  if (!state) return;
  (document.getElementById("m-loc-en") as HTMLInputElement).checked = state.allowed;
  document.getElementById("m-loc-sub")!.textContent = mLocSub(state);
}

async function mLocToggle(input: HTMLInputElement): Promise<void> {
  await deed("改不了位置设置：{message}", async () => app()!.setLocationAllowed!(input.checked));
  // Sets the switch to what the app now reports, whatever was pressed.
  mLocPaint();
}

function mA11ySub(state: Shaped<typeof A11Y> | null): string {
  if (!state) return "";
  if (state.enabled)
    return state.running ? "已开启：分身能替你读界面、点按、输入" : "已开启，服务还没起来；稍等或重启澄枢";
  return `未开启：去系统设置里打开${state.sdk >= 33 ? "（先点「允许受限设置」）" : ""}`;
}

export function mA11yRowHTML(): Markup | false {
  if (!app()?.a11yState || !app()?.openA11ySettings) return false;
  const soft = html`<span id="m-a11y-sub">${mA11ySub(mA11yState())}</span>`;
  const face = mChip("phone", "teal");
  return listRow({ name: "让分身操作手机", face, soft, act: on.mA11yOpen(), controls: mChev() });
}

function mA11yPaint(): void {
  const sub = document.getElementById("m-a11y-sub");
  if (sub) sub.textContent = mA11ySub(mA11yState());
}

let _mA11yRestrictedTried = false;

/** From Android 13 on the app must first be allowed restricted settings: the two pages take turns. */
async function mA11yOpen(): Promise<void> {
  const state = mA11yState();
  const restricted = !state?.enabled && (state?.sdk ?? 0) >= 33 && !_mA11yRestrictedTried;
  // Storing the outcome, not just `true`, makes the pages alternate. With sdk 34 and the service
  // off, three presses pass true, false, true.
  _mA11yRestrictedTried = restricted;
  await deed("打不开系统设置：{message}", async () => app()!.openA11ySettings!(restricted));
}

// Both events can come while no such row is drawn; the paint functions then change nothing.
addEventListener("qz-location-state", mLocPaint);
addEventListener("qz-a11y-state", mA11yPaint);

export const on = expose({ mLocToggle, mA11yOpen });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
