// How an organization's page talks to the panel that shows it in a frame. The panel says in the address what it can do.

const parameters = new URLSearchParams(
  location.hash.slice(Math.max(1, location.hash.indexOf("qz_org_embed"))),
);
export const panel = {
  organization: parameters.get("org_id"),
  channel: parameters.get("channel"),
  origin: parameters.get("parent_origin"),
  can: (parameters.get("qz_org_caps") ?? "").split(","),
  isOffice: parameters.get("qz_org_view") === "office",
  place: { tab: parameters.get("qz_org_tab") ?? "", id: parameters.get("qz_org_target") ?? "" },
};

const waiting = new Map();
let asked = 0;

/** Sends a request and resolves to the whole answer. `changes` are other fields of the message. */
export function send(method, payload, changes = {}) {
  const message = {
    type: "quazel-org:request",
    version: 1,
    organization_id: panel.organization,
    channel: panel.channel,
    request_id: `${Date.now()}-${++asked}`,
    method,
    payload,
    ...changes,
  };
  const answer = new Promise((resolve) => {
    const others = waiting.get(message.request_id) ?? [];
    waiting.set(message.request_id, [...others, resolve]);
  });
  parent.postMessage(message, "*");
  return answer;
}

/** The result alone; a refusal is thrown. */
export async function ask(method, payload) {
  const { ok, data, error } = await send(method, payload);
  if (ok) return data;
  throw Object.assign(new Error(error.message), error);
}

addEventListener("message", ({ source, origin, data }) => {
  if (source !== parent || origin !== panel.origin || data.channel !== panel.channel) return;
  if (data.type === "quazel-org:navigate") dispatchEvent(new CustomEvent("place", { detail: data.target }));
  const [resolve, ...others] = waiting.get(data.request_id) ?? [];
  waiting.set(data.request_id, others);
  resolve?.(data);
});

// Whoever has the page in front of them can ask by hand.
Object.assign(globalThis, { send });
