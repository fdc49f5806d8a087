// The bars at the top of the window: this device has no network, or the owner's computer, which the panel comes from, is
// offline.

import { type Exposed, expose } from "../by-name";
import { TUNNEL_OFFLINE_TEXT } from "../daemon";
import { toast } from "../feedback";
import { holdStill } from "../hold-still";
import { icon } from "../icons";
import { element, html } from "../markup";

function chatNetBar(offline: boolean): void {
  const bar = document.getElementById("net-off-bar");
  if (offline && !bar) {
    document.body.append(
      element(
        html`<div id="net-off-bar" role="status">${icon("warn")}网络断开了，消息暂时发不出去，恢复后会自动收起</div>`,
      ),
    );
  } else if (bar && !offline) {
    bar.remove();
    toast("网络恢复了");
  }
}

addEventListener("offline", () => chatNetBar(true));
addEventListener("online", () => chatNetBar(false));
chatNetBar(!navigator.onLine);

function showTunnelOfflineBanner(on: boolean): void {
  const shown = document.getElementById("tunnel-offline-banner");
  if (!on && shown) holdStill(() => shown.remove());
  if (!on || shown) return;
  const banner = element(
    html`<div id="tunnel-offline-banner" class="tunnel-offline-banner" role="status">${TUNNEL_OFFLINE_TEXT}</div>`,
  );
  // Above everything, which makes room: what a title bar holds is still needed.
  holdStill(() => document.body.prepend(banner));
}

const on = expose({ showTunnelOfflineBanner });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
