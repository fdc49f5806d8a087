// The request bridge: the only way from an organization's page to the panel. The page is a stranger in a frame without an
// origin. What doesn't come from that very frame, in the agreed form, gets no answer; what does gets exactly one.
// stays Chinese: what the page is told

import { ApiError } from "../../core/requests/daemon";
import { isRecord } from "../../core/shape";
import { organizationError } from "../records";
import { type OrgView, organizationIsActive } from "../state";
import { type BridgeMethod, ORGANIZATION_BRIDGE_METHODS, organizationBridgeDispatch } from "./methods";
import { mountGuard } from "./stop";

export interface BridgeRequest {
  readonly request_id: string;
  readonly method: BridgeMethod;
  readonly payload?: unknown;
}

interface BridgeError {
  readonly status: number;
  readonly code: string;
  readonly message: string;
}
export type BridgeResponse =
  { readonly ok: true; readonly data: unknown } | { readonly ok: false; readonly error: BridgeError };

const LONGEST_ID = 160;
const AT_ONCE = 12;
const REMEMBERED = 64;
const LARGEST_UPLOAD = 25 * 1024 * 1024;

const refusal = (status: number, code: string, message: string): BridgeResponse => ({
  ok: false,
  error: { status, code, message },
});
const INVALID = refusal(400, "invalid", "无效的组织请求");
const CHANGED = refusal(409, "request_conflict", "同一请求编号不能更改内容");
const TOO_MANY = refusal(429, "too_many_requests", "请求过多，请稍后重试");

function organizationBridgeAccepts(view: OrgView, { data, origin, source }: MessageEvent): boolean {
  return (
    organizationIsActive(view) &&
    !!view.frame &&
    source === view.frame.contentWindow &&
    // What a sandboxed document has for an origin. Pages of the panel itself never pass.
    origin === "null" &&
    isRecord(data) &&
    data.type === "quazel-org:request" &&
    data.version === 1 &&
    data.organization_id === view.id &&
    data.channel === view.channel &&
    isText(data.request_id, LONGEST_ID) &&
    data.request_id !== "" &&
    ORGANIZATION_BRIDGE_METHODS.includes(data.method as BridgeMethod)
  );
}

const isText = (value: unknown, longest: number): value is string =>
  typeof value === "string" && value.length <= longest;

/** What a request asks for, in one text: the same id may come again, but never with something else. */
function signatureOf({ method, payload }: BridgeRequest): string {
  if (method !== "resource.upload") return JSON.stringify([method, payload]);
  const { bytes, name, relative_path } = isRecord(payload) ? payload : {};
  const isFine =
    bytes instanceof ArrayBuffer &&
    bytes.byteLength <= LARGEST_UPLOAD &&
    isText(name, 255) &&
    isText(relative_path, 1000);
  if (!isFine) throw new Error("not an upload");
  return JSON.stringify([method, name, relative_path, bytes.byteLength, checksum(bytes)]);
}

/**
 * Tells apart what a page mixes up, in place of the bytes, which may be many. A page that forges it only fools itself: its new
 * file isn't sent.
 */
function checksum(bytes: ArrayBuffer): number {
  const all = new Uint8Array(bytes);
  let sum = 0x811c9dc5;
  // An iterator takes several times as long, and meanwhile the panel stands still.
  for (let i = 0; i < all.length; i++) sum = Math.imul(sum ^ all[i]!, 0x01000193);
  return sum;
}

interface BridgeHooks {
  /** Each accepted request: the page is there. */
  readonly heard: () => void;
  /** Runs after the answer to a request that wasn't a repeated one. */
  readonly answered: (request: BridgeRequest, response: BridgeResponse) => void;
}

/** Listens for one mount of a page. Nothing of it, what it remembers included, passes to the next. */
export function bridgeFor(view: OrgView, { heard, answered }: BridgeHooks): (event: MessageEvent) => void {
  const { frame, channel } = view;
  const isMounted = mountGuard(view);
  const known = new Map<string, { signature: string; response: Promise<BridgeResponse> }>();
  let running = 0;

  const reply = ({ request_id }: BridgeRequest, response: BridgeResponse): void => {
    if (!isMounted()) return;
    const head = { type: "quazel-org:response", version: 1, organization_id: view.id, channel, request_id };
    // The frame has no origin that could be named; its window itself is the addressee.
    frame!.contentWindow?.postMessage({ ...head, ...response }, "*");
  };

  const run = async (request: BridgeRequest): Promise<BridgeResponse> => {
    running++;
    try {
      return { ok: true, data: await organizationBridgeDispatch(view, request) };
    } catch (failure) {
      const { status, code, message } = organizationError(failure);
      return { ok: false, error: { status, code, message } };
    } finally {
      running--;
    }
  };

  return async (event) => {
    if (!organizationBridgeAccepts(view, event)) return;
    heard();
    const request = event.data as BridgeRequest;
    let signature: string;
    try {
      signature = signatureOf(request);
    } catch {
      return reply(request, INVALID);
    }

    const earlier = known.get(request.request_id);
    if (earlier) return reply(request, earlier.signature === signature ? await earlier.response : CHANGED);
    if (running >= AT_ONCE) return reply(request, TOO_MANY);

    const response = run(request);
    known.set(request.request_id, { signature, response });
    const settled = await response;
    reply(request, settled);
    if (isMounted()) answered(request, settled);
    if (known.size > REMEMBERED) known.delete(known.keys().next().value!);
  };
}

/** An answer's failure, for the panel's own view of it. */
export const failureOf = ({ status, code, message }: BridgeError): ApiError =>
  Object.assign(new ApiError(message), { status, data: { code, message } });
