// Who may talk to the daemon: the owner's browser, signed in with the panel password, on one of this machine's own
// names. The first browser that opens the panel is let in without being asked.
//
// Tests play
//   standing   {frozen?, pinned?, sync?, removed?, cloud_restore?, center_here?}   what sign-in is told of the Vozud's
//              place from now on, whatever the devices say

import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { AuthStatus } from "../../web/account/sign-in/records";
import type { Answer } from "../answers";
import { owner } from "../cast";
import { controls, onPlay } from "../controls";
import { fields, get, post, refuse, reply } from "../http";
import { VERSION } from "../version";
import { DEFAULT_PASSWORD } from "./default-password";

export const access = {
  password: DEFAULT_PASSWORD,
  /** Host names besides those of the machine itself. */
  hosts: new Set<string>(),
};

const JOINS = "/api/account/join/";

/** What a browser may ask before it has signed in. */
const WITHOUT_SESSION = [
  "/api/health",
  "/api/auth/status",
  "/api/auth/login",
  "/api/auth/biometric/webauthn/login/",
  "/api/auth/biometric/device-token/login",
  JOINS,
  "/api/update/check",
  "/u",
  "/u/avatar",
];

export function needsSession(path: string): boolean {
  // As long as there is no Vozud here, there is nobody to sign in as.
  if (path === "/api/account/status" && owner.name === "") return false;
  return !WITHOUT_SESSION.some((open) => (open.endsWith("/") ? path.startsWith(open) : path === open));
}

const LOOPBACK = /^(localhost|127\.0\.0\.1|\[::1\])$/;
const READS = ["GET", "HEAD"];

const hostName = (request: IncomingMessage) => (request.headers.host ?? "").replace(/:\d+$/, "");

/** Whether the panel was opened under one of the machine's own names; others lead here through a relay. */
export const fromThisMachine = (request: IncomingMessage): boolean => LOOPBACK.test(hostName(request));

/**
 * Refuses what another site could have sent, by a name that only points here, or a change that no own page asked for; and from
 * outside whoever would put another Vozud in the place of the one that lives here.
 */
export function refuseStrangers(request: IncomingMessage): void {
  const { headers, method = "", url = "" } = request;
  const name = hostName(request);
  if (!LOOPBACK.test(name) && !access.hosts.has(name)) throw refuse(403, `这里不认识“${name}”这个地址`);
  const harmless = READS.includes(method) && !headers.upgrade;
  if (!harmless && headers.origin && headers.origin.replace(/^https?:\/\//, "") !== headers.host) {
    throw refuse(403, "别的网站不能替你操作");
  }
  if (url.startsWith(JOINS) && owner.name !== "" && !fromThisMachine(request) && !signedIn(request))
    throw refuse(401, "这台设备上已经有分身，从外面要先登录才能换掉它");
}

const sessions = new Set<string>();
const MONTH = 30 * 24 * 3600;

/** Cookies don't know ports, and several daemons may run side by side. */
const cookieName = (request: IncomingMessage) => `qz_session_${request.socket.localPort}`;

function sessionOf(request: IncomingMessage): string | undefined {
  const cookies = (request.headers.cookie ?? "").split("; ");
  const name = `${cookieName(request)}=`;
  return cookies.find((cookie) => cookie.startsWith(name))?.slice(name.length);
}

export function signedIn(request: IncomingMessage): boolean {
  return sessions.has(sessionOf(request) ?? "");
}

/** Begins a session; the answer hands it to the browser as a cookie. */
export function signIn(request: IncomingMessage): string {
  const session = randomBytes(24).toString("base64url");
  sessions.add(session);
  return `${cookieName(request)}=${session}; Path=/; HttpOnly; SameSite=Strict; Max-Age=${MONTH}`;
}

let welcome = true;

/** Signs in the browser that opens the panel first. Tests open it in as many as they like, until they sign out. */
export function welcomeFirst(request: IncomingMessage): string | undefined {
  if (!welcome || !(controls.on || fromThisMachine(request))) return undefined;
  if (!request.headers.accept?.includes("text/html")) return undefined;
  welcome = controls.on;
  return signIn(request);
}

/** Where the Vozud is, as far as it matters to whoever wants to sign in here. */
export type Standing = Pick<
  AuthStatus,
  "frozen" | "pinned" | "sync" | "removed" | "cloud_restore" | "center_here"
>;

/** What other features know about signing in. */
export const account = {
  standing: (): Partial<Standing> => ({}),
  hasPasskey: (_request: IncomingMessage): boolean => false,
};
onPlay("standing", ({ name: _, ...standing }: Partial<Standing> & { name?: string }) => {
  account.standing = () => standing;
});

const isDefault = () => access.password === DEFAULT_PASSWORD;

/** Everybody knows the default password, so it opens nothing from outside. */
const blockedFromOutside = (request: IncomingMessage): string =>
  isDefault() && !fromThisMachine(request) ? "还在用默认密码，不能从外面登录。先在本机改一个" : "";

/** What a page begins with that tells the owner the default password, or signs them in with it. */
export const passwordInPage = (request: IncomingMessage): string =>
  isDefault() && fromThisMachine(request)
    ? `<script>window.QZ_DEFAULT_PASSWORD=${JSON.stringify(DEFAULT_PASSWORD)}</script>`
    : "";

get(
  "/api/auth/status",
  ({ request }): AuthStatus => ({
    authed: signedIn(request),
    default_password: isDefault(),
    remote_login_blocked: blockedFromOutside(request),
    removed: "",
    biometric: account.hasPasskey(request),
    vozud_name: owner.name,
    version: VERSION,
    center_here: true,
    ...account.standing(),
  }),
);

/** Lets in who has proved to be the owner, unless the Vozud can't be reached here now. */
export function letIn(request: IncomingMessage): Answer {
  const { sync, removed } = account.standing();
  if (sync?.active) throw refuse(409, sync.message || "正在同步数据，完成后才能登录", { sync });
  if (removed) throw refuse(403, removed);
  return reply(200, {}, { "Set-Cookie": signIn(request) });
}

post("/api/auth/login", ({ request, body }) => {
  const { password, name } = fields(body, { password: "" }, { name: "" });
  const blocked = blockedFromOutside(request);
  if (blocked) throw refuse(403, blocked);
  if (password !== access.password) throw refuse(401, "密码不对");
  const answer = letIn(request);
  // Only a Vozud that has no name yet is given one here.
  owner.name ||= name.trim();
  return answer;
});

post("/api/auth/password", ({ request, body }) => {
  const { old, new: wanted } = fields(body, { old: "", new: "" });
  if (old !== access.password) throw refuse(403, "当前密码不对");
  if (wanted.length < 6) throw refuse(400, "新密码至少 6 位");
  access.password = wanted;
  // Whoever got in with the old one is out.
  const own = sessionOf(request);
  for (const session of sessions) if (session !== own) sessions.delete(session);
});

post("/api/auth/logout", ({ request }) => {
  sessions.delete(sessionOf(request) ?? "");
  welcome = false;
});

/** Signs every browser out. */
export function endSessions(): void {
  sessions.clear();
  welcome = false;
}
