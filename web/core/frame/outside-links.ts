// Links to other sites. Inside the Android app they open outside the panel, which would otherwise be lost.

import { parsed } from "../address";
import { openByApp } from "../device/host";

const LOOPBACK = /^(localhost|127(\.\d{1,3}){3}|\[::1\])$/;

export function qzExtLinkClick(event: MouseEvent): void {
  if (event.defaultPrevented || event.button !== 0) return;
  if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return;
  const link = (event.target as Element | null)?.closest?.("a[href]");
  if (!link || link.hasAttribute("download")) return;
  const address = parsed(link.getAttribute("href")!, location.href);
  if (!address || !/^https?:$/.test(address.protocol)) return;
  if (address.origin === location.origin || LOOPBACK.test(address.hostname)) return;
  if (openByApp(address.href)) event.preventDefault();
}
