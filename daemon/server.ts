// A stand-in for the daemon, the program that owns all of the panel's data: it serves the panel and answers its
// interface with sample data that changes as the owner acts. It can be reached from this machine only.
//
//   node build/daemon.mjs [--port 8420] [--password …] [--host panel.test] [--controls] [--new] [--many] [--hostile | --latin]
//
// To add endpoints, see http.ts for how they are registered and features.ts for where.

import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { parseArgs } from "node:util";
import { parentPort } from "node:worker_threads";
import { DEFAULT_PASSWORD } from "./account/default-password";
import { answersFirstRun, beginFirstRun, firstRunAddress } from "./account/first-run";
import { restarting } from "./account/restart";
import {
  access,
  needsSession,
  passwordInPage,
  refuseStrangers,
  signedIn,
  welcomeFirst,
} from "./account/session";
import { answerOf, Refusal, refuse, reply } from "./answers";
import { homeAddress } from "./apps/home";
import { control, controls, overruled, record } from "./controls";
import { undisguised, wear } from "./disguise";
import "./features";
import { findEndpoint } from "./http";
import { panelFile } from "./panel-files";
import { acceptSockets } from "./websocket";

const PORT = 8420;
/** Attachments travel inside JSON. */
const LARGEST_BODY = 200 * 1024 * 1024;

const { values: options } = parseArgs({
  options: {
    port: { type: "string", default: String(PORT) },
    password: { type: "string", default: process.env.QZ_PASSWORD },
    host: { type: "string", multiple: true, default: [] },
    controls: { type: "boolean", default: false },
    new: { type: "boolean", default: false },
    // cast.ts reads it, before anything here happens.
    many: { type: "boolean", default: false },
    hostile: { type: "boolean", default: false },
    latin: { type: "boolean", default: false },
  },
});
if (options.password) access.password = options.password;
for (const host of options.host) access.hosts.add(host);
controls.on = options.controls;
if (options.new) beginFirstRun();
wear(options.hostile ? "hostile" : options.latin ? "latin" : undefined);

async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
  try {
    answerOf(await answer(request, response)).write(request, response);
  } catch (failure) {
    if (response.destroyed) return;
    if (!(failure instanceof Refusal)) console.error(`${request.method} ${request.url}:`, failure);
    if (response.headersSent) return void response.destroy();
    const { status, more, message } = failure instanceof Refusal ? failure : refuse(500, String(failure));
    reply(status, { error: message, ...more }).write(request, response);
  }
}

async function answer(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
  const { method = "GET", url: address = "/" } = request;
  const path = address.split("?")[0]!;
  refuseStrangers(request);
  const body = method === "GET" || method === "HEAD" ? undefined : await bodyOf(request);
  if (controls.on && path.startsWith("/__control")) return control(path, body);
  record(method, address, body);
  if (controls.offline && path.startsWith("/api/")) {
    return reply(503, { error: "offline" }, { "X-Quazel-Tunnel": "offline" });
  }
  if (restarting.now && path.startsWith("/api/")) throw refuse(503, "澄枢正在重启");
  return overruled(method, address, async () => {
    // What a test holds up on its way is lost with the page that has sent it.
    if (response.destroyed) return undefined;
    const endpoint = findEndpoint(method, path);
    if (!endpoint && !path.startsWith("/api/")) return file(path, request, response);
    if (needsSession(path) && !signedIn(request) && !answersFirstRun(path, request))
      throw refuse(401, "请先登录");
    if (!endpoint) throw refuse(404, `没有这个接口：${method} ${path}`);
    const query = new URLSearchParams(undisguised([...new URLSearchParams(address.slice(path.length))]));
    return endpoint.answer({ params: undisguised(endpoint.params), query, body: undisguised(body), request });
  });
}

const PANEL = ["/", "/index.html"];
const SIGN_IN = "/login.html";
/** Pages that know the default password as long as it holds. */
const WITH_PASSWORD = [SIGN_IN, "/onboarding.html"];

/** A file of the panel; the panel itself shows only to who is signed in. */
async function file(path: string, request: IncomingMessage, response: ServerResponse): Promise<unknown> {
  const encodings = String(request.headers["accept-encoding"] ?? "");
  const withPassword = (page: string) => panelFile(page, encodings, passwordInPage(request));
  if (WITH_PASSWORD.includes(path)) return withPassword(path);
  if (!PANEL.includes(path)) return panelFile(path, encodings);
  const firstRun = path === "/" && firstRunAddress(request);
  if (firstRun) return reply(302, {}, { Location: firstRun });
  const cookie = signedIn(request) ? undefined : welcomeFirst(request);
  if (cookie) response.setHeader("Set-Cookie", cookie);
  if (!cookie && !signedIn(request)) return withPassword(SIGN_IN);
  const home = path === "/" && homeAddress();
  return home ? reply(302, {}, { Location: home }) : panelFile("/index.html", encodings);
}

async function bodyOf(request: IncomingMessage): Promise<unknown> {
  if (Number(request.headers["content-length"]) > LARGEST_BODY) throw refuse(413, "太大了");
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part);
  const whole = Buffer.concat(parts);
  if (whole.length === 0) return undefined;
  if (!request.headers["content-type"]?.includes("json")) return whole;
  try {
    return JSON.parse(whole.toString());
  } catch {
    throw refuse(400, "这不是 JSON");
  }
}

const server = createServer(serve);
// Browsers keep connections for later; closing one just as it is used again would lose a request.
server.keepAliveTimeout = 0;

acceptSockets(server, serve);

let port = Number(options.port);
const listen = () => server.listen(port, "127.0.0.1");
server.on("error", (failure: NodeJS.ErrnoException) => {
  if (failure.code !== "EADDRINUSE") throw failure;
  port++;
  listen();
});
server.on("listening", () => {
  const password = access.password === DEFAULT_PASSWORD ? DEFAULT_PASSWORD : "the one that you chose";
  console.log(`Quazel panel: http://127.0.0.1:${(server.address() as AddressInfo).port}/

The first browser that opens it is let in. Any other asks for the password: ${password}`);
});
listen();

// In a test it is a thread. Ended from outside, it could be in the middle of what Node can't leave off.
parentPort?.once("message", () => process.exit());
