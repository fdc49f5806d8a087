// The organizations in which the owner's agent holds a post. Loaded with the first of their pages.

import { on as nav } from "../core/back-stack";
import { isMobileMode } from "../core/layout";
import { addSheet } from "../core/look/sheets";
import { draw } from "../core/markup";
import { $view, onPageEnd, onReread } from "../core/page";
import { mBackButton, mShell } from "../core/page-parts/phone-frame";
import { redrawPage } from "../core/redraw";
import { organizationTakeHashTarget } from "./addresses";
import { openDetail } from "./detail";
import { organizationDispose } from "./dispose";
import { organizationShowFailure } from "./failure";
import "./frame/pages";
import { openList } from "./launcher";
import { ABOUT, detailPage, listPage, workingHTML } from "./look";
import sheet from "./organizations.css" with { type: "text" };
import { ORGANIZATION_ID_RE } from "./records";
import { newOrganizationView, organizationIsActive, organizations } from "./state";
import { organizationLoadWork } from "./work";

addSheet("organizations", sheet);

/** One organization, or all of them without an id. */
export async function viewOrganizations(id: string): Promise<void> {
  organizationDispose();
  organizationTakeHashTarget(id);
  // The step before is often the organization that led here.
  const leftHTML = mBackButton(nav.mLeave("#/me"));
  const host = isMobileMode() ? mShell({ title: "组织", leftHTML, noTop: id !== "" }) : $view();
  const view = newOrganizationView(id, host);
  onPageEnd(organizationDispose);
  onReread(readAgain);
  const opening = id
    ? detailPage(undefined, workingHTML("正在验证组织连接…"))
    : listPage(ABOUT, workingHTML("正在读取组织列表…"));
  draw(host, opening);
  try {
    if (id === "") {
      const only = await openList(view);
      if (only) await viewOrganizations(only);
      return;
    }
    if (!ORGANIZATION_ID_RE.test(id)) throw new Error("组织身份与连接记录不一致");
    await openDetail(view);
  } catch (failure) {
    if (organizationIsActive(view)) organizationShowFailure(view, failure);
  }
}

/** The connection is back. An organization's page, and whatever is being written there, stays as it is. */
function readAgain(): void {
  if (organizations._organizationView?.host.querySelector(".org-state.failed, [data-failed]")) redrawPage();
  else organizationLoadWork();
}
