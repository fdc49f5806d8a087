// A report that was fixed waits until whoever filed it says that the fix works. The owner says so on the list or on the
// report.

import { type Exposed, expose } from "../../core/by-name";
import { html, type Markup, nothing } from "../../core/markup";
import { reread } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { statusPill } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { deed, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";

export const confirmButton = (id: string): Markup =>
  btn("确认已解决", on.fbConfirmFixed(id), "plain", undefined, "data-for-good");

export const fbWaitLine = (id: string, status: string, mine: boolean): Markup =>
  status === "fixed" ? html`${statusPill("soon", "待确认")}${mine && confirmButton(id)}` : nothing;

async function fbConfirmFixed(id: string): Promise<void> {
  const address = `/api/feedback/${encodeURIComponent(id)}`;
  const done = await deed("确认失败：{message}", (send) => send(`${address}/confirm`, "POST", {}), {
    // A report that is confirmed leaves the list, which then no longer tells.
    look: hasEnded(async () => fit({ status: "fixed" }, await api(address)).status === "fixed"),
  });
  if (!done) return;
  toast("已确认，这条反馈已归档");
  await reread();
}

const on = expose({ fbConfirmFixed });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
