// What a conversation segment is called: `vozud:<conv>` for one with the owner's Vozud, `ag:<hex name>:<conv>` for
// one with a named agent, whose name travels in hexadecimal digits so that no character of it meets the separators.
// The same ids stand in addresses and in the daemon's interface.

import { t } from "../../core/labels";
import { chat, VOZUD } from "../state";

export function sessIdFor(agent: string, conv: string): string {
  if (agent === VOZUD) return `vozud:${conv}`;
  const bytes = new TextEncoder().encode(agentName(agent));
  return `ag:${[...bytes].map((byte) => byte.toString(16).padStart(2, "0")).join("")}:${conv}`;
}

/** Whose segment it is, and the daemon's name for it; null for any other text. */
export function sessParseId(id: string): { agent: string; conv: string } | null {
  const [, own] = /^vozud:(.+)$/s.exec(id) ?? [];
  if (own) return { agent: VOZUD, conv: own };
  const [, hex, conv] = /^ag:((?:[\da-f]{2})+):(.+)$/s.exec(id) ?? [];
  if (!hex || !conv) return null;
  const bytes = Uint8Array.from(hex.match(/../g)!, (pair) => Number.parseInt(pair, 16));
  try {
    const name = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
    return { agent: `ag_${name}`, conv };
  } catch {
    return null;
  }
}

const agentName = (agent: string) => agent.replace(/^ag_/, "");

/** What the panel calls the Vozud or a named agent. */
export const sessAgentName = (agent: string): string => (agent === VOZUD ? t("我的分身") : agentName(agent));

/** What somebody without a name is known by: the beginning of their fingerprint. */
export const namelessName = (fingerprint: string): string => fingerprint.slice(0, 8);

/** What their own conversations call friends and groups. One can be open before the lists are known. */
const readNames = new Map<string, string>();

export function isCalled(key: string, name: string): void {
  readNames.set(key, name);
}

/** What the lists call whoever a conversation is with. */
export function partnerName(key: string): string {
  const { friends = [], groups = [] } = chat._a2aData ?? {};
  if (key === VOZUD || key.startsWith("ag_")) return sessAgentName(key);
  const read = readNames.get(key);
  if (key.startsWith("g_")) return groups.find(({ gid }) => `g_${gid}` === key)?.name || read || t("群聊");
  const note = friends.find(({ fingerprint }) => fingerprint === key)?.note || read;
  return note || (chat._askedAt.people > 0 ? namelessName(key) : t("好友"));
}

const TITLE_LENGTH = 18;

/** A title as short as those that the daemon makes. */
function sessTrunc(body: string): string {
  const characters = [...body.replaceAll("\n", " ").trim()];
  return characters.length > TITLE_LENGTH
    ? `${characters.slice(0, TITLE_LENGTH).join("")}…`
    : characters.join("");
}

/** A message of either kind of conversation. */
interface Said {
  readonly body: string;
  readonly dir?: string;
  readonly kind?: string;
  readonly role?: string;
}

const byOwner = ({ dir, kind, role }: Said) =>
  dir === "in" ? kind !== "system" && kind !== "ob-guide" : role === "owner";

/** The title over an open conversation: the sidebar's, else the first thing that the owner said in it. */
export function sessTitleFor(agent: string, conv: string, messages: readonly Said[]): string {
  const listed = conv && chat._sessList.find(({ id }) => id === sessIdFor(agent, conv))?.title;
  return listed || sessTrunc(messages.find((m) => byOwner(m) && m.body)?.body ?? "") || t("新会话");
}
