// What this browser remembers about organizations: the one that was open last, and requests to join or leave whose outcome
// nobody knows yet. Those are repeated as they were, also after a reload, so that joining and leaving happen once.

import { dict, optional, type Shaped } from "../core/shape";
import { perTab, stored } from "../core/stored";

const PENDING = {
  /** All of it but the organization's name is sent. */
  join: optional({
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
export type PendingJoin = NonNullable<PendingOrgRequests["join"]>;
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

export function rememberJoin(join: PendingJoin): void {
  pending.set({ ...organizationPending(), join });
}

/** Only this very request: the owner may have begun another one in the meantime. */
export function forgetJoin({ request_id }: PendingJoin): void {
  const { join, leaves } = organizationPending();
  if (join?.request_id === request_id) pending.set({ join: undefined, leaves });
}

export function rememberLeave(id: string, leave: PendingLeave): void {
  const { join, leaves } = organizationPending();
  pending.set({ join, leaves: { ...leaves, [id]: leave } });
}

export function forgetLeave(id: string): void {
  const { join, leaves } = organizationPending();
  delete leaves[id];
  pending.set({ join, leaves });
}
