// What the page that is opened needs first: its scripts and its data. Away from home each trip to the daemon and back takes a while,
// so all of it is asked for at once, before the panel's own script has come. The build writes this into the head of the panel's
// page, and names the files behind `late:` and a folder's first page. The panel takes the answers by the very words of the questions
// (core/requests/daemon.ts): a page that asks for something else says so here, too.

import type { Ahead } from "./core/requests/daemon";

const isPhone = matchMedia("(max-width:768px)").matches;
const LISTS = ["a2a/status", "a2a/friends", "a2a/groups", "a2a/agents"];
const VOZUD = "autonomy/chat?limit=100";
const FINGERPRINT_LENGTH = 22;

/** The keys are told apart as in chat/people/conversations.ts. Without one it is the first page. */
function conversation(key: string): string[] {
  if (!key) return [isPhone ? "chat/sessions/organizations" : VOZUD, ...LISTS];
  if (key === "__vozud__") return [VOZUD, ...(isPhone ? [] : LISTS)];
  if (key.startsWith("ag_")) return [`a2a/agents/${key.slice(3)}/messages?limit=15`, "late:friends/pages"];
  if (!key.startsWith("g_") || key.length === FINGERPRINT_LENGTH)
    return [`a2a/conversations/${key}?limit=15`, "late:friends/pages"];
  const group = `a2a/groups/${key.slice(2)}`;
  return [`${group}/messages?limit=15`, `${group}?members=30`, "late:groups/pages"];
}

/** In the order in which they leave: a browser has six connections, and scripts wait for the panel's own anyway. */
function needs(): string[] {
  // The window of an organization's office has none of these pages, and an address with a query leads to something of its own.
  const address = /^(?:#(?:\/([\w-]*)(?:\/([\w%-]*))?)?)?$/.exec(location.hash);
  if (!address || location.search.includes("org_office=")) return [];
  const [, page = "", key = ""] = address;
  if (page === "" || page === "chat") return conversation(key);
  if (page === "matters") return [key ? `matters/${key}` : "matters/list", "late:matters/pages"];
  if (key) return [];
  if (page === "apps") return ["overview", "apps-ui", "late:apps/list/pages"];
  if (page === "wiki") return ["wiki/tree", "wiki/pins", "wiki/updates?limit=10", "late:wiki/pages"];
  return page === "me" ? ["late:settings/pages"] : [];
}

async function ask(question: string, signal: AbortSignal): Promise<Response> {
  const answer = await fetch(`/api/${question}`, { cache: "no-store", signal });
  const text = await answer.text();
  // Whoever takes it has it at once, and the page is drawn in one go.
  return Object.assign(answer, { json: async () => JSON.parse(text) });
}

/** One part of the daemon takes so many connections (core/requests/reads.ts). */
const AT_ONCE = 3;

const asked = new Map<string, Ahead>();
for (const need of needs()) {
  if (need.endsWith(".js")) {
    document.head.append(Object.assign(document.createElement("link"), { rel: "modulepreload", href: need }));
    continue;
  }
  const stop = new AbortController();
  const others = [...asked].filter(([path]) => path.startsWith("/api/a2a/"));
  const leave = () => ask(need, stop.signal);
  const turn =
    others.length < AT_ONCE ? leave() : Promise.race(others.map(([, { answer }]) => answer)).then(leave);
  const answer = turn.catch(() => null);
  asked.set(`/api/${need}`, { answer, stop: () => stop.abort() });
}
Object.assign(window, { askedAhead: asked });
