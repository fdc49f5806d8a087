// The bars at the top of the window: this device has no network; the owner's computer, which the panel comes from, is offline;
// or the model account is still being set up.

import { type Exposed, expose } from "../by-name";
import { icon } from "../drawing/icons";
import { whenLineIsBack } from "../line";
import { element, html } from "../markup";
import { api, TUNNEL_OFFLINE_TEXT } from "../requests/daemon";
import { holdStill } from "../scrolling/hold-still";
import { fit } from "../shape";
import { toast } from "../toasts/toast";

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
whenLineIsBack(() => chatNetBar(false));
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

const CONNECT_CHECK_MS = 3000;
let _bvConnTimer: ReturnType<typeof setTimeout> | undefined;

/** Shows while the model account is still being set up, and goes by itself. Without an answer all stays as it is. */
export async function refreshBvConnectBanner(): Promise<void> {
  const reply = await api("/api/brivora/status").catch(() => null);
  const shown = document.getElementById("bv-connect-banner");
  const { state, source } = fit({ state: "", source: "" }, reply);
  const isConnecting = reply ? state === "connecting" && source !== "own_key" : shown !== null;
  clearTimeout(_bvConnTimer);
  if (isConnecting) _bvConnTimer = setTimeout(refreshBvConnectBanner, CONNECT_CHECK_MS);
  if (!isConnecting && shown) holdStill(() => shown.remove());
  if (!isConnecting || shown) return;
  const says = "正在连接澄枢账户…　不影响使用；就绪后这条自动消失。";
  const banner = element(html`<div id="bv-connect-banner" role="status">${says}</div>`);
  holdStill(() => document.querySelector(".wrap")!.before(banner));
}

const on = expose({ showTunnelOfflineBanner });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
