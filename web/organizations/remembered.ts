// What this browser remembers about organizations: the one that was open last, and requests to join or leave whose outcome
// nobody knows yet. Those are repeated as they were, also after a reload, so that joining and leaving happen once.

import { dict, type Shaped } from "../core/shape";
import { perTab, stored } from "../core/stored";

const PENDING = {
  /** By the number of the request. All of it but the organization's name is sent. */
  joins: dict({
    url: "",
    organization_id: "",
    public_key: "",
    invite: "",
    name: "",
    owner_name: "",
    request_id: "",
    organization_name: "",
  }),
  /** By the organization's id. */
  leaves: dict({ request_id: "", name: "" }),
};
export type PendingOrgRequests = Shaped<typeof PENDING>;
export type PendingJoin = PendingOrgRequests["joins"][string];
export type JoinRequest = Omit<PendingJoin, "organization_name">;
type PendingLeave = PendingOrgRequests["leaves"][string];

const last = stored("quazel-last-organization-v1", "");
const pending = stored("quazel-organization-pending-v1", PENDING, perTab);

export const organizationLastVisited = (): string => last.get();
/** "" forgets it. */
export const organizationRemember = (id: string): void => last.set(id);

export const organizationPending = (): PendingOrgRequests => pending.get();

export function organizationPendingLeave(id: string): PendingLeave | undefined {
  const { leaves } = organizationPending();
  return Object.hasOwn(leaves, id) ? leaves[id] : undefined;
}

/** What is open already with the same invitation at the same address. Under another number it would count as used. */
export const organizationPendingJoin = ({ url, invite }: PendingJoin): PendingJoin | undefined =>
  Object.values(organizationPending().joins).find((join) => join.url === url && join.invite === invite);

export function rememberJoin(join: PendingJoin): void {
  const { joins, leaves } = organizationPending();
  pending.set({ joins: { ...joins, [join.request_id]: join }, leaves });
}

export function forgetJoin({ request_id }: PendingJoin): void {
  const { joins, leaves } = organizationPending();
  delete joins[request_id];
  pending.set({ joins, leaves });
}

export function rememberLeave(id: string, leave: PendingLeave): void {
  const { joins, leaves } = organizationPending();
  pending.set({ joins, leaves: { ...leaves, [id]: leave } });
}

export function forgetLeave(id: string): void {
  const { joins, leaves } = organizationPending();
  delete leaves[id];
  pending.set({ joins, leaves });
}
