// Which organizations the owner's agent is in, and how it joins and leaves them. Whoever types in the address of no node that
// stands here finds the choir, so that joining can be tried without knowing a port.

import type { OrgConnection, OrgList } from "../../web/organizations/records";
import type { JoinRequest } from "../../web/organizations/remembered";
import { refuse } from "../answers";
import { takeBack } from "../apps/sharing";
import { history } from "../chat/history";
import { fields, get, post } from "../http";
import { connectionOf, endpointOf, joined, nodeOf, nodes, trouble } from "./node";

get(
  "/api/organizations",
  (): OrgList => ({
    organizations: [...joined.keys()].map(connectionOf),
    identity: { name: "小橙" },
  }),
);

get("/api/organizations/:id/connection", ({ params }): OrgConnection => {
  if (!joined.has(params.id)) throw refuse(404, "没有加入这个组织", { code: "not_joined" });
  return connectionOf(params.id);
});

post("/api/organizations/discover", ({ body }): OrgConnection => {
  const { url } = fields(body, { url: "" });
  if (trouble.gone || !URL.canParse(url)) throw refuse(502, "这个地址没有组织节点应答");
  const ids = Object.values(nodes).map(({ organization }) => organization.id);
  const found = ids.find((id) => endpointOf(id) === url);
  return found ? connectionOf(found) : { ...connectionOf(nodes.choir.organization.id), endpoint: url };
});

/** By the number of the request: one that comes again was answered already, and isn't carried out twice. */
const settled = new Set<string>();
const usedInvitations = new Set<string>();

const JOIN: JoinRequest = {
  url: "",
  organization_id: "",
  public_key: "",
  invite: "",
  name: "",
  owner_name: "",
  request_id: "",
};

post("/api/organizations/join", ({ body }) => {
  const { organization_id, public_key, invite, name, owner_name, request_id } = fields(body, JOIN);
  const { organization, viewer, members } = nodeOf(organization_id);
  if (settled.has(request_id)) return { organization };
  if (public_key !== organization.public_key) throw refuse(409, "组织的身份和发现时不一样");
  if (usedInvitations.has(invite))
    throw refuse(409, "这份邀请已经用过了，请组织再发一份", { code: "invite_used" });
  usedInvitations.add(invite);
  settled.add(request_id);
  joined.set(organization_id, public_key);
  if (!history.organizations.some(({ id }) => id === organization_id))
    history.organizations.push({ id: organization_id, organization, messages: [], unread: 0 });
  Object.assign(members.find(({ id }) => id === viewer.id)!, { name, owner_name });
  return { organization };
});

post("/api/organizations/:id/leave", ({ params, body }) => {
  const { request_id } = fields(body, { request_id: "" });
  if (settled.has(request_id)) return;
  if (trouble.gone) throw refuse(502, "组织节点没有应答");
  if (!joined.delete(params.id)) throw refuse(404, "没有加入这个组织", { code: "not_joined" });
  history.organizations = history.organizations.filter(({ id }) => id !== params.id);
  takeBack(params.id);
  settled.add(request_id);
});
