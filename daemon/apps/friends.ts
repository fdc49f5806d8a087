// Apps that friends share with the owner. Each stands on the friend's own machine, here a second server on a port of its
// own, and opens with a ticket.

import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { IncomingShare } from "../../web/apps/sharing/records";
import { friendApps } from "../cast";
import { onBlank } from "../controls";
import { get, refuse } from "../http";

let shared = Object.values(friendApps);

onBlank(() => {
  shared = [];
});

get("/api/friendshare/incoming", (): { shares: IncomingShare[] } => ({
  shares: shared.map(({ from, name, title }) => ({
    fingerprint: from.fingerprint,
    app: name,
    app_title: title,
    from_note: from.name,
  })),
}));

get("/api/friendshare/open", async ({ query }) => {
  const [friend, name] = [query.get("friend"), query.get("app")];
  const app = shared.find(({ from, name: its }) => from.fingerprint === friend && its === name);
  if (!app) return {};
  if (app === friendApps.rent) throw refuse(502, "老许的电脑没有开机");
  return { url: `${await theirPlace()}/${encodeURIComponent(app.name)}?ticket=${tickets++}` };
});

let tickets = 1;

let place: Promise<string> | undefined;

/** Where the friends' machine can be reached, once somebody asks for it. */
function theirPlace(): Promise<string> {
  place ??= new Promise((ready) => {
    const server = createServer((request, response) => {
      response.writeHead(200, { "Content-Type": "text/html; charset=utf-8", "Cache-Control": "no-store" });
      response.end(pageOf(request.url!.split("?")[0]!));
    });
    server.listen(0, "127.0.0.1", () => ready(`http://127.0.0.1:${(server.address() as AddressInfo).port}`));
    server.unref();
  });
  return place;
}

/** Says to whoever has framed the page that this visitor isn't let in. */
const REFUSES = `<script>parent.postMessage({ type: "quazel-friendshare-forbidden" }, "*")</script>`;

function pageOf(path: string): string {
  const app = Object.values(friendApps).find(({ name }) => path === `/${encodeURIComponent(name)}`);
  const title = app?.title || "共享的应用";
  const refuses = app === friendApps.garden;
  const lines = refuses ? ["没有认出你的访问凭据。"] : (app?.shows ?? []);
  return `<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><title>${title}</title>
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <style>body { max-width: 640px; margin: 0 auto; padding: 32px 24px; background: #fdfcf8; color: #333; font: 15px/1.8 sans-serif; } h1 { font-size: 22px; }</style></head>
    <body><main><h1>${title}</h1><ul>${lines.map((line) => `<li>${line}</li>`).join("")}</ul></main>${refuses ? REFUSES : ""}</body></html>`;
}
