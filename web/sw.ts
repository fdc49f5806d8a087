// The panel's service worker. It keeps nothing and answers no request: the panel is only worth something with the daemon
// behind it. It is there so that a browser can install the panel, and it shows what the daemon pushes and leads to what
// that speaks of.

import { PANEL_PAGE, parsed } from "./core/address";

interface Page {
  /** As it was opened; a panel may show something else by now. */
  readonly url: string;
  /** "nested" for pages inside others, such as an app's own. */
  readonly frameType?: string;
  navigate?(address: string): Promise<Page | null>;
  focus?(): Promise<unknown>;
  postMessage(address: string): void;
}
interface Events {
  install: Event;
  activate: ExtendableEvent;
  push: ExtendableEvent & { readonly data: { json(): unknown; text(): string } | null };
  notificationclick: ExtendableEvent & { readonly notification: Notification };
}
interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
declare const self: {
  readonly location: Location;
  readonly registration: ServiceWorkerRegistration;
  readonly clients: {
    claim(): Promise<void>;
    matchAll(options: { type: "window"; includeUncontrolled: true }): Promise<readonly Page[]>;
    openWindow(address: string): Promise<unknown>;
  };
  skipWaiting(): Promise<void>;
  addEventListener<K extends keyof Events>(type: K, listener: (event: Events[K]) => void): void;
};

/** "/" may lead into an app, so whatever means the panel goes to its own page. */
function panelURL(address: string): string {
  if (!address || address === "/") return PANEL_PAGE;
  return address.startsWith("/#") ? PANEL_PAGE + address.slice(1) : address;
}

/** Only this origin's pages are ours to open. */
function safeURL(address: string): string {
  return parsed(address, self.location.href)?.origin === self.location.origin ? address : PANEL_PAGE;
}

const texts = (value: unknown): value is string => typeof value === "string" && value !== "";

function payloadOf(data: Events["push"]["data"]): Record<string, unknown> {
  try {
    const payload = data?.json();
    if (typeof payload === "object" && payload !== null) return payload as Record<string, unknown>;
  } catch {
    // Then it is the text itself.
  }
  return { body: data?.text() ?? "" };
}

function notify(data: Events["push"]["data"]): Promise<void> {
  const { title, body, url, vibrate, tag } = payloadOf(data);
  const options = {
    body: texts(body) ? body : "",
    icon: "/favicon.png",
    badge: "/favicon.png",
    data: { url: panelURL(texts(url) ? url : "") },
    vibrate: Array.isArray(vibrate) && vibrate.length ? vibrate : [300, 150, 300, 150, 400],
    // Without a tag of its own none takes another's place.
    tag: texts(tag) ? tag : `qz-${Date.now()}`,
    requireInteraction: true,
    renotify: true,
    silent: false,
  };
  return self.registration.showNotification(texts(title) ? title : "澄枢", options);
}

/** Not another page, nor an organization's office. */
function isPanel({ url }: Page): boolean {
  const { pathname, searchParams } = new URL(url);
  return ["/", PANEL_PAGE].includes(pathname) && !searchParams.has("org_office");
}

/** The windows that can show an address, the panel's own before others. */
async function windows(): Promise<readonly Page[]> {
  const all = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  const usable = all.filter((page) => page.frameType !== "nested" && page.navigate && page.focus);
  return [...usable.filter(isPanel), ...usable.filter((page) => !isPanel(page))];
}

/** Where an open panel goes by itself (index.html): loaded anew, it would lose what is half typed. Empty for all else. */
function hashIn(page: Page, address: string): string {
  const { pathname, search, hash } = new URL(address, page.url);
  return isPanel(page) && pathname === PANEL_PAGE && !search ? hash || "#/" : "";
}

async function openAddress(address: string): Promise<void> {
  for (const page of await windows()) {
    const hash = hashIn(page, address);
    if (hash) page.postMessage(hash);
    const there = hash ? page : await page.navigate!(address).catch(() => null);
    if (there) return void (await there.focus?.());
  }
  await self.clients.openWindow(address);
}

self.addEventListener("install", () => self.skipWaiting());
self.addEventListener("activate", (event) => event.waitUntil(self.clients.claim()));
self.addEventListener("push", (event) => event.waitUntil(notify(event.data)));
self.addEventListener("notificationclick", (event) => {
  event.notification.close();
  event.waitUntil(openAddress(safeURL(panelURL(event.notification.data?.url ?? ""))));
});
