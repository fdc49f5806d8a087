// The panel's service worker. It keeps nothing and answers no request: the panel is only worth something with
// the daemon behind it. It is there so that a browser can install the panel and deliver its messages.
self.addEventListener("install", () => self.skipWaiting());
self.addEventListener("activate", (event) => event.waitUntil(self.clients.claim()));
