// The owner on the network: joining it, the card that others add them by, requests to others, and what the owner keeps
// about each friend.
//
//   friends.outside   the owner hasn't joined yet

import type { A2aCard } from "../../web/friends/records";
import { owner } from "../cast";
import { after, ago } from "../clock";
import { onPlay } from "../controls";
import { bytes, fields, get, post, refuse } from "../http";
import { qrCode } from "../qr";
import { documents } from "../wiki/documents";
import { network, newFriend, personOf } from "./people";

/** Forwards what Vozuds say to each other. */
export const RELAY = "https://relay.example";

/** Whether the wiki has a page about a friend, who may have remarks behind their name. */
export const hasDocument = (note: string): boolean =>
  documents.some(({ path }) => {
    const name = /^external\/people\/(.+)\.md$/.exec(path)?.[1];
    return name !== undefined && note.trim().startsWith(name);
  });

post("/api/a2a/register", ({ body }) => {
  const { name } = fields(body, { name: "" });
  if (!name.trim()) throw refuse(400, "名字不能为空");
  network.joined = true;
  owner.name = name;
});

const cardOf = (fingerprint: string, name: string): string =>
  `quazel://card?${new URLSearchParams({ v: "2", pk: fingerprint, name, relay: RELAY })}`;
const ownCard = () => cardOf(owner.fingerprint, owner.name);

get("/api/a2a/card", (): A2aCard => ({ uri: ownCard(), card: { name: owner.name, proxy: [RELAY] } }));
get("/api/a2a/card/qr.svg", () => bytes(qrCode(ownCard()), { name: "card.svg" }));

const ACCEPTS_AFTER_MS = 8000;

post("/api/a2a/friends/add", ({ body }) => {
  const { card_uri } = fields(body, { card_uri: "", note: "" });
  const card = /^quazel:\/\/card\?(.+)$/i.exec(card_uri.trim());
  const said = new URLSearchParams(card?.[1]);
  const fingerprint = said.get("pk") ?? "";
  if (!/^[\w-]{22}$/.test(fingerprint)) throw refuse(400, "这不是一张名片");
  if (fingerprint === owner.fingerprint) throw refuse(400, "这是你自己的名片");
  if (network.people.some((friend) => friend.fingerprint === fingerprint))
    throw refuse(409, "已经加过这位好友了");
  askToBeFriends(fingerprint, said.get("name") || fingerprint.slice(0, 8));
});

/** They accept after a while. */
export function askToBeFriends(fingerprint: string, name: string): void {
  const friend = newFriend(fingerprint, name, { pending_confirm: true, added_at: ago({}) });
  network.people.push(friend);
  // Both have asked.
  network.requests = network.requests.filter(({ from }) => from !== fingerprint);
  after(ACCEPTS_AFTER_MS, () => Object.assign(friend, { pending_confirm: false, online: true }));
}

post("/api/a2a/friends/set", ({ body }) => {
  const { fingerprint, note, protocol } = fields(body, { fingerprint: "", note: "", protocol: "" });
  Object.assign(personOf(fingerprint), { note, protocol });
});

onPlay("friends.outside", () => {
  Object.assign(network, { joined: false, people: [], requests: [] });
  owner.name = "我";
});
