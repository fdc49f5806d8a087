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
  if (key.startsWith("ag_")) return ["late:friends/pages", `a2a/agents/${key.slice(3)}/messages?limit=15`];
  if (!key.startsWith("g_") || key.length === FINGERPRINT_LENGTH)
    return ["late:friends/pages", `a2a/conversations/${key}?limit=15`];
  const group = `a2a/groups/${key.slice(2)}`;
  return ["late:groups/pages", `${group}?members=30`, `${group}/messages?limit=15`];
}

function needs(): string[] {
  // The window of an organization's office has none of these pages, and an address with a query leads to something of its own.
  const address = /^(?:#(?:\/([\w-]*)(?:\/([\w%-]*))?)?)?$/.exec(location.hash);
  if (!address || location.search.includes("org_office=")) return [];
  const [, page = "", key = ""] = address;
  if (page === "" || page === "chat") return conversation(key);
  if (page === "matters") return ["late:matters/pages", key ? `matters/${key}` : "matters/list"];
  if (key) return [];
  if (page === "apps") return ["late:apps/list/pages", "apps-ui", "overview"];
  if (page === "wiki") return ["late:wiki/pages", "wiki/tree", "wiki/pins", "wiki/updates?limit=10"];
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
  const turn = others.length < AT_ONCE ? undefined : Promise.race(others.map(([, { answer }]) => answer));
  const answer = Promise.resolve(turn)
    .then(() => ask(need, stop.signal))
    .catch(() => null);
  asked.set(`/api/${need}`, { answer, stop: () => stop.abort() });
}
Object.assign(window, { askedAhead: asked });
