// The address at which an organization's own page opens inside the panel. Whatever the page must know to talk to the
// panel stands behind the "#", so its node never sees it.

import { type DesktopShell, host } from "../../core/device/host";
import type { OrgConnection } from "../records";
import { type OrgView, organizations } from "../state";

const ELSEWHERE = "组织页面必须与已验证的节点地址同源";

/** Refuses a page that the verified node doesn't serve itself. */
export function organizationFrameURL(
  { endpoint, organization }: OrgConnection,
  channel: string,
  extra: Readonly<Record<string, string>>,
): string {
  const address = pageOf(endpoint, organization.page);
  if (!address) throw new Error(ELSEWHERE);
  const parameters = new URLSearchParams({
    qz_org_embed: "1",
    org_id: organization.id,
    channel,
    parent_origin: location.origin,
  });
  for (const [name, value] of Object.entries(extra)) if (value) parameters.append(name, value);
  const own = address.hash.slice(1);
  address.hash = `${own}${own && "&"}${parameters}`;
  return address.href;
}

/** The page's address, which counts from the root of its node; nothing when it leads anywhere else. */
function pageOf(endpoint: string, page: string): URL | undefined {
  try {
    const { origin } = new URL(endpoint);
    const address = new URL(page, `${origin}/`);
    const { protocol, username, password } = address;
    const isWeb = protocol === "http:" || protocol === "https:";
    return isWeb && address.origin === origin && !username && !password ? address : undefined;
  } catch {
    return undefined;
  }
}

/** What the page can use in this window, and where it opens; a place that waited for this organization is then used up. */
export function organizationFrameExtras({ id, popout }: OrgView): Record<string, string> {
  const target = organizations._organizationOpenTarget;
  if (target?.org === id) organizations._organizationOpenTarget = null;
  if (popout) return { qz_org_view: "office", qz_org_caps: "chat,clipboard" };
  const abilities = ["chat", "clipboard", "fullscreen"];
  if (organizationDesktop()) abilities.push("office_window");
  const extras = { qz_org_caps: abilities.join() };
  return target?.org === id ? { ...extras, qz_org_tab: target.tab, qz_org_target: target.id } : extras;
}

/** The desktop shell, when it can open office windows. */
export function organizationDesktop(): DesktopShell | undefined {
  const { qzDesktop } = host;
  return typeof qzDesktop === "function" && qzDesktop.officeWindow === true ? qzDesktop : undefined;
}
