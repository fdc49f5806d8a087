// The office window: a window of the desktop shell in which the panel shows one organization's page and nothing else.

import { type Exposed, expose } from "../../core/by-name";
import { organizationPopoutID } from "../../core/layout";
import { draw, html } from "../../core/markup";
import { $view } from "../../core/page";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { t } from "../../core/words/labels";
import { organizationDispose } from "../dispose";
import { organizationShowFailure } from "../failure";
import { stateHTML, workingHTML } from "../look";
import { ORG_CONNECTION, organizationPath } from "../records";
import { newOrganizationView, organizationIsActive, organizationTakeSnapshot } from "../state";
import { organizationMountFrame } from "./mount";

const OFFICE = "3D 办公室";

/** The whole start of such a window, in place of the panel's own. */
async function organizationPopoutBoot(): Promise<void> {
  const id = organizationPopoutID();
  document.documentElement.classList.remove("m");
  document.documentElement.classList.add("org-popout");
  document.title = t(OFFICE);
  organizationDispose();
  // `popout` decides much further on: the page is told it is in the office view, closing reloads
  // the window, and a failure offers nothing but to connect again.
  const view = newOrganizationView(id, $view(), { popout: true });
  draw(
    view.host,
    html`<section class="org-page org-detail org-popout-page"><div id="org-content">${workingHTML("正在打开 3D 办公室…")}</div></section>`,
  );
  const content = document.getElementById("org-content")!;
  try {
    const connection = fit(ORG_CONNECTION, await api(organizationPath(id, "connection")));
    // The view may have ended during the wait. Then nothing more is drawn, and the `catch` below
    // stays silent too.
    if (!organizationIsActive(view)) return;
    if (connection.organization.id !== id) throw new Error("组织身份与连接记录不一致");
    // Set before the snapshot is asked for, because `organizationShowFailure` reads it: an
    // `ApiError` with status 500 gets the plain retry card before this line, but counts as the
    // organization's trouble after it, unless the daemon is offline.
    view.connection = connection;
    const snapshot = await api(organizationPath(id, "snapshot"));
    if (!organizationIsActive(view)) return;
    organizationTakeSnapshot(view, snapshot);
    const { name, page } = view.connection.organization;
    document.title = t("{name} · 3D 办公室", { name: name || t("组织") });
    // An empty page would resolve to the root of the node and pass the check of its origin, so it
    // has to be caught here.
    if (!page) {
      draw(
        content,
        stateHTML({
          label: "没有组织页面",
          title: "这个组织没有提供页面",
          text: "3D 办公室由组织页面提供；这个组织目前只通过 Agent 协作。",
        }),
      );
      return;
    }
    // `organizationMountFrame` looks up the first two of these elements without checking that they
    // exist, so they must be drawn before it runs.
    draw(
      content,
      html`<div id="org-frame-status" role="status"></div><div id="org-node-page"></div><div id="org-leave-slot"></div>`,
    );
    // Throws when the page belongs to another origin than the node; the `catch` then shows that in
    // place of the page.
    organizationMountFrame(view);
  } catch (failure) {
    if (organizationIsActive(view)) organizationShowFailure(view, failure);
  }
}

export const on = expose({ organizationPopoutBoot });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
