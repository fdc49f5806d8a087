// Mounts an organization's own page: a frame that can run scripts and forms and nothing else, the request bridge to it, and
// a regular check whether the owner's agent may still see it.

import { byName, type Exposed, expose } from "../../core/by-name";
import { draw, element, html } from "../../core/markup";
import { every } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { api } from "../../core/requests/daemon";
import { t } from "../../core/words/labels";
import { organizationNavigate } from "../addresses";
import { organizationDispose } from "../dispose";
import { organizationShowFailure } from "../failure";
import { organizationPath, organizationRequestID } from "../records";
import { type OrgView, organizationIsActive, organizations, organizationValidateSnapshot } from "../state";
import { organizationFrameExtras, organizationFrameURL } from "./address";
import { type BridgeRequest, type BridgeResponse, bridgeFor, failureOf } from "./bridge";
import { mountGuard, organizationStopFrame } from "./stop";

const HANDSHAKE_MS = 15_000;
const CHECK_MS = 30_000;
/** The last answer needs a moment to reach a page whose frame then goes. */
const FAREWELL_MS = 200;

/** Throws, with the view as it was, when the organization's page isn't its node's own. */
export function organizationMountFrame(view: OrgView): void {
  const channel = organizationRequestID();
  const address = organizationFrameURL(view.connection!, channel, organizationFrameExtras(view));
  const title = t("{name} · 组织页面", { name: view.connection!.organization.name });
  const frame = element<HTMLIFrameElement>(
    html`<iframe class="org-node-frame" title="${title}" sandbox="allow-scripts allow-forms" allow="clipboard-write" referrerpolicy="no-referrer"></iframe>`,
  );
  Object.assign(view, { frame, channel });
  const status = view.host.querySelector("#org-frame-status")!;
  status.className = "org-bridge-loading";
  status.textContent = "正在打开组织页面…";

  view.listener = bridgeFor(view, {
    heard() {
      if (view.bridgeSeen) return;
      view.bridgeSeen = true;
      clearTimeout(view.bridgeTimer);
      status.removeAttribute("class");
      status.replaceChildren();
    },
    answered: (request, response) => followUp(view, request, response),
  });
  addEventListener("message", view.listener);
  view.host.querySelector("#org-node-page")!.append(frame);
  // Only now, so that not even its first word is missed.
  frame.src = address;

  view.bridgeTimer = setTimeout(() => {
    if (!organizationIsActive(view)) return;
    organizationStopFrame(view);
    status.className = "org-notice";
    draw(
      status,
      html`<b>组织页面未能建立连接</b><p>请检查节点是否支持在个人澄枢内打开，然后重试。</p>${btn("重新打开", on.organizationReopen(view.id))}`,
    );
  }, HANDSHAKE_MS);
  organizationMonitorAuthorization(view);
}

/** Closing, and an authorisation that has ended, take the page away once it has its answer. */
function followUp(view: OrgView, { method }: BridgeRequest, response: BridgeResponse): void {
  const denied = !response.ok && [401, 403].includes(response.error.status) && response.error;
  if (!denied && !(response.ok && method === "close")) return;
  const isMounted = mountGuard(view);
  setTimeout(() => {
    if (!isMounted()) return;
    if (denied) {
      organizationShowFailure(view, failureOf(denied));
    } else if (view.popout) {
      location.reload();
    } else {
      organizationDispose();
      organizationNavigate("");
    }
  }, FAREWELL_MS);
}

/** An office window has no addresses: it starts again as a whole. */
function organizationReopen(id: string): void {
  if (organizations._organizationView?.popout) location.reload();
  else organizationNavigate(id);
}

/** Until the frame is stopped, or the view that does without one. What it finds wrong closes all that was shared. */
export function organizationMonitorAuthorization(view: OrgView): void {
  const stop = every(CHECK_MS, async () => {
    if (!organizationIsActive(view)) return;
    const isWatched = () => organizationIsActive(view) && view.authTimer === stop;
    try {
      const snapshot = await api(organizationPath(view.id, "snapshot"));
      if (!isWatched()) return;
      const fresh = organizationValidateSnapshot(view, snapshot);
      if (view.frame || !view.snapshot) return;
      view.snapshot = fresh;
      byName.organizationRenderHeadless?.(view);
    } catch (failure) {
      if (isWatched()) organizationShowFailure(view, failure);
    }
  });
  view.authTimer = stop;
}

const on = expose({ organizationReopen });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
