// What the daemon answers about the organizations in which the owner's agent holds a post, and the few rules that all files
// about them share.

import { type ApiError, api } from "../core/requests/daemon";
import { fit, isRecord, optional, type Shaped } from "../core/shape";
import { messageOf } from "../core/toasts/toast";

export { ORGANIZATION_ID_RE } from "../core/layout";
/** A part of an organization's own page: "tasks", "office". */
export const ORGANIZATION_TAB_RE = /^[a-z]{1,32}$/;
/** The id of what is to open there. */
export const LONGEST_TARGET = 256;

/** `id` is the organization's fingerprint; `page` is empty when it has no page of its own. */
const ORG_DESCRIPTOR = { id: "", name: "", public_key: "", page: "" };
export type OrgDescriptor = Shaped<typeof ORG_DESCRIPTOR>;

/** What the daemon has kept since the agent joined, with the key that the organization had then. */
export const ORG_CONNECTION = { endpoint: "", organization: ORG_DESCRIPTOR };
export type OrgConnection = Shaped<typeof ORG_CONNECTION>;

/** `identity` is the owner's own agent as others know it; `identity_error` says why there is none yet. */
const ORG_LIST = {
  organizations: [ORG_CONNECTION],
  identity: optional({ name: "" }),
  identity_error: optional({ message: "" }),
};
export type OrgList = Shaped<typeof ORG_LIST>;

export const readOrganizations = async (): Promise<OrgList> => fit(ORG_LIST, await api("/api/organizations"));

/** The connection to one of them, as far as the owner's agent is in it. */
export const connectionTo = async (id: string): Promise<OrgConnection | undefined> =>
  (await readOrganizations()).organizations.find(({ organization }) => organization.id === id);

/** What the organization lets the owner's agent, its `viewer`, see. */
export const ORG_SNAPSHOT = {
  organization: ORG_DESCRIPTOR,
  viewer: { id: "", role_ids: [""] },
  roles: [{ id: "", name: "", responsibilities: "" }],
  documents: [{ title: "", path: "" }],
  members: [{ id: "", name: "", owner_name: "" }],
};
export type OrgSnapshot = Shaped<typeof ORG_SNAPSHOT>;

/** What the owner's agent does for an organization on this machine. `run_ids` are the runs that it has kept a record of. */
export const ORG_WORK = {
  status: { enabled: false, running: false, state: "", run_id: "", runner: "", model: "", error: "" },
  run_ids: [""],
};
export type OrgWorkState = Shaped<typeof ORG_WORK>;

export const organizationPath = (id: string, action: string): string =>
  `/api/organizations/${encodeURIComponent(id)}/${action}`;

export interface OrgFailure {
  /** 0 when there was no answer. */
  readonly status: number;
  readonly code: string;
  readonly message: string;
}

/** Reads any failure; what it leaves out gets the words for a node that doesn't answer. */
export function organizationError(failure: unknown): OrgFailure {
  const { status = 0, data } = (failure ?? {}) as Partial<ApiError>;
  const { code, message, error } = fit({ code: "", message: "", error: "" }, isRecord(data) ? data : {});
  return {
    status,
    code: code || "organization_unavailable",
    message: message || error || (failure instanceof Error && messageOf(failure)) || "暂时无法连接组织节点",
  };
}

/** What the organization shared closes then. */
export const isDenied = ({ status }: OrgFailure): boolean => status === 401 || status === 403;

/** The failure itself, in the words that the organization has for it. */
export const worded = (failure: unknown): Error =>
  Object.assign(failure as Error, { message: organizationError(failure).message });
export const failWorded = (failure: unknown): never => {
  throw worded(failure);
};

/** A random version-4 UUID, also where the browser has none to give: in an app's web view, on a local address. */
export function organizationRequestID(): string {
  try {
    return crypto.randomUUID();
  } catch {
    const bytes = crypto.getRandomValues(new Uint8Array(16));
    bytes[6] = (bytes[6]! & 0x0f) | 0x40;
    bytes[8] = (bytes[8]! & 0x3f) | 0x80;
    const digits = [...bytes].map((byte) => byte.toString(16).padStart(2, "0")).join("");
    return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
  }
}
