// How conversations are named. Lists and addresses go by whom they are with, the partner. With the Vozud and with agents there
// are several, the segments, as the daemon lists them. What waits in a composer, or is on its way from there, has a draft key.
//
//              partner         segment                 draft key
//   Vozud      __vozud__       vozud:<conv>            vozud:<conv>
//   agent      ag_<name>       ag:<hex name>:<conv>    ag:<encoded name>:<conv>
//   group      g_<gid>                                 g:<gid>
//   friend     <fingerprint>                           peer:<fingerprint>
//
// No character of a name meets the separators.

import { t } from "../../core/words/labels";
import { chat, VOZUD } from "../state";

interface Conversation {
  readonly partner: string;
  /** Which one of several: "" where there is only one, or none yet, and `org:<id>` for that in an organization. */
  readonly conv: string;
}

const after = (prefix: string) => (key: string) => (key.startsWith(prefix) ? key.slice(prefix.length) : "");

export const groupKey = (gid: string): string => `g_${gid}`;
export const agentKey = (name: string): string => `ag_${name}`;
/** A friend's fingerprint may begin like the key of a group, which is longer. */
const FINGERPRINT_LENGTH = 22;
/** The id of a group; "" for anybody else. */
export const groupOf = (partner: string): string =>
  partner.length === FINGERPRINT_LENGTH ? "" : after(groupKey(""))(partner);
/** The name of an agent; "" for anybody else. */
export const agentOf = after(agentKey(""));
/** Friends have no prefix. */
export const isFriend = (partner: string): boolean =>
  partner !== VOZUD && !groupOf(partner) && !agentOf(partner);

/** The key of what waits in a conversation's composer, such as `peer:<fingerprint>`. */
export function chatDraftKey(partner: string, conv = ""): string {
  const agent = agentOf(partner);
  const parts =
    partner === VOZUD
      ? ["vozud", conv]
      : agent
        ? ["ag", encodeURIComponent(agent), conv]
        : groupOf(partner)
          ? ["g", groupOf(partner)]
          : ["peer", partner];
  return parts.filter(Boolean).join(":");
}

/** The conversation with such a key. Some fields speak to a friend from elsewhere: `home:<fingerprint>`. */
export function conversationOf(draftKey: string): Conversation {
  const [kind, id = "", ...rest] = draftKey.split(":");
  if (kind === "vozud") return { partner: VOZUD, conv: [id, ...rest].filter(Boolean).join(":") };
  if (kind === "ag") return { partner: agentKey(decodeURIComponent(id)), conv: rest.join(":") };
  return { partner: kind === "g" ? groupKey(id) : (rest.at(-1) ?? id), conv: "" };
}

export const partnerOf = (draftKey: string): string => conversationOf(draftKey).partner;

/**
 * Whether a draft key names the conversation that was `unnamed` before: the first one with a partner has no `<conv>` until
 * something was said there. The one in an organization is another.
 */
export const isNameOf = (key: string, unnamed: string): boolean =>
  unnamed !== "" && key.startsWith(`${unnamed}:`) && !key.startsWith("vozud:org:");

export function sessIdFor(partner: string, conv: string): string {
  if (partner === VOZUD) return `vozud:${conv}`;
  const bytes = new TextEncoder().encode(agentOf(partner));
  return `ag:${[...bytes].map((byte) => byte.toString(16).padStart(2, "0")).join("")}:${conv}`;
}

/** The conversation that the daemon calls so; null for any other text. */
export function sessParseId(id: string): Conversation | null {
  const [, own] = /^vozud:(.+)$/s.exec(id) ?? [];
  if (own) return { partner: VOZUD, conv: own };
  const [, hex, conv] = /^ag:((?:[\da-f]{2})+):(.+)$/s.exec(id) ?? [];
  if (!hex || !conv) return null;
  const bytes = Uint8Array.from(hex.match(/../g)!, (pair) => Number.parseInt(pair, 16));
  try {
    const name = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
    return { partner: agentKey(name), conv };
  } catch {
    return null;
  }
}

/** Under which key a segment keeps what is typed in it. */
export function draftKeyOf(id: string): string {
  const { partner = VOZUD, conv } = sessParseId(id) ?? {};
  return chatDraftKey(partner, conv);
}

/** What the panel calls the Vozud or a named agent. */
export const sessAgentName = (partner: string): string =>
  partner === VOZUD ? t("我的分身") : agentOf(partner) || partner;

/** What somebody without a name is known by: the beginning of their fingerprint. */
export const namelessName = (fingerprint: string): string => fingerprint.slice(0, 8);

/** What their own conversations call friends and groups, and the phone's drawer the owner's. The lists may not be known yet. */
const readNames = new Map<string, string>();

export function isCalled(key: string, name: string): void {
  readNames.set(key, name);
}

/** What the lists call whoever a conversation is with. */
export function partnerName(key: string): string {
  const { friends = [], groups = [] } = chat._a2aData ?? {};
  if (key === VOZUD || agentOf(key)) return sessAgentName(key);
  const read = readNames.get(key);
  const group = groupOf(key);
  if (group) return groups.find(({ gid }) => gid === group)?.name || read || t("群聊");
  const note = friends.find(({ fingerprint }) => fingerprint === key)?.note || read;
  return note || (chat._askedAt.people > 0 ? namelessName(key) : t("好友"));
}

/** Which of the owner's conversations something was said in, to stand before a sentence about it; "" for friends and groups. */
export function inConversation(draftKey: string): string {
  const { partner, conv } = conversationOf(draftKey);
  if (!conv) return "";
  const id = sessIdFor(partner, conv);
  const title =
    chat._sessOrgs.find((organization) => conv === `org:${organization.id}`)?.name ||
    chat._sessList.find((session) => session.id === id)?.title ||
    readNames.get(id) ||
    (partner === VOZUD && !conv.startsWith("org:") && t("新会话"));
  return title ? t("会话「{title}」里", { title }) : "";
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
