// A bar at the top of the window for as long as this device has no network.

import { toast } from "../feedback";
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
