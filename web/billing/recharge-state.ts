// How a recharge stands, from choosing a package to the money in the account. Only an order that is credited counts as
// money; one that exists is never made again.

import { messageOf } from "../core/toasts/toast";
import type { BrivoraPackage, OrderStatus, RechargeOrder } from "./records";

/** How long the order is followed at a stretch. */
const BV_RC_TIMEOUT_MS = 5 * 60 * 1000;

type ErrorKind =
  "session_expired" | "owner_mismatch" | "pay_unavailable" | "other" | "expired" | "failed" | "poll";

export interface RechargeState {
  readonly step: "pick" | "qr" | "done" | "timeout" | "failed";
  /** Null until they are read. */
  readonly packages: readonly BrivoraPackage[] | null;
  readonly picked: string;
  readonly order: RechargeOrder | null;
  readonly started: number;
  readonly poll: Partial<OrderStatus> | null;
  readonly error: {
    readonly kind: ErrorKind;
    readonly message?: string;
    /** The session has run out: packages are to be read again, or have been. */
    readonly refetch?: true;
    readonly refetched?: true;
  } | null;
  readonly tradeState: string;
}

export type RechargeEvent =
  | { readonly type: "packages"; readonly packages: readonly BrivoraPackage[] }
  | { readonly type: "pick"; readonly price_key: string }
  | { readonly type: "checkout_ok"; readonly order: RechargeOrder; readonly now?: number }
  | { readonly type: "checkout_err"; readonly error: unknown; readonly kind?: ErrorKind }
  | { readonly type: "order"; readonly order: Partial<OrderStatus> }
  | { readonly type: "order_err"; readonly error: unknown; readonly kind?: ErrorKind }
  | { readonly type: "tick"; readonly now?: number }
  | { readonly type: "recheck"; readonly now?: number };

export const bvRechargeInit = (): RechargeState => ({
  step: "pick",
  packages: null,
  picked: "",
  order: null,
  started: 0,
  poll: null,
  error: null,
  tradeState: "",
});

/** An order that the account doesn't know since another device has made a new key. It may be paid all the same. */
export const disownedOrder = ({ order, error }: RechargeState): RechargeOrder | null =>
  error?.kind === "owner_mismatch" ? order : null;

/** What a failure means for the owner; the service tells by a code, a text, or only a status. */
export function bvRcErrorKind(error: unknown): ErrorKind {
  const { data, code } = (error ?? {}) as { data?: { code?: string; error_code?: string }; code?: string };
  const text = `${data?.code || data?.error_code || code || ""} ${messageOf(error)}`.toUpperCase();
  if (/SESSION_EXPIRED|RECHARGE_SESSION|会话.*过期|过期.*会话/s.test(text)) return "session_expired";
  if (/OWNER_MISMATCH|不属于当前|归属/.test(text)) return "owner_mismatch";
  return /NOT_CONFIGURED|PAY_UNAVAILABLE|支付服务|上游支付|\b50[23]\b/.test(text)
    ? "pay_unavailable"
    : "other";
}

export function bvRechargeReduce(s: RechargeState, event: RechargeEvent): RechargeState {
  switch (event.type) {
    case "packages": {
      const { packages } = event;
      const kept = packages.some(({ price_key }) => price_key === s.picked);
      const picked = kept ? s.picked : ((packages[1] ?? packages[0])?.price_key ?? "");
      return { ...s, step: "pick", packages, picked, error: null };
    }
    case "pick":
      return { ...s, picked: event.price_key };
    case "checkout_ok": {
      const { order, now = Date.now() } = event;
      return { ...s, step: "qr", order, poll: order, started: now, error: null, tradeState: "" };
    }
    case "checkout_err": {
      const kind = event.kind ?? bvRcErrorKind(event.error);
      // Its packages go with the session.
      if (kind === "session_expired")
        return { ...s, step: "pick", packages: null, error: { kind, refetch: true } };
      return { ...s, step: "failed", error: { kind, message: messageOf(event.error) } };
    }
    case "order":
      return orderTold(s, event.order);
    case "order_err": {
      const kind = event.kind ?? bvRcErrorKind(event.error);
      const message = messageOf(event.error);
      if (kind === "owner_mismatch") return { ...s, step: "failed", error: { kind, message } };
      return { ...s, error: { kind: "poll", message } };
    }
    case "tick": {
      const { now = Date.now() } = event;
      const isOver = s.step === "qr" && s.started > 0 && now - s.started >= BV_RC_TIMEOUT_MS;
      return isOver ? { ...s, step: "timeout" } : { ...s };
    }
    case "recheck": {
      const isOpen = s.step === "timeout" || disownedOrder(s);
      return isOpen ? { ...s, step: "qr", started: event.now ?? Date.now(), error: null } : { ...s };
    }
    default:
      return { ...s };
  }
}

function orderTold(s: RechargeState, poll: Partial<OrderStatus>): RechargeState {
  const told = { ...s, poll, tradeState: poll.trade_state || s.tradeState, error: null };
  const { credited, state, error = "" } = poll;
  if (credited || state === "credited") return { ...told, step: "done" };
  if (state === "expired" || state === "failed")
    return { ...told, step: "failed", error: { kind: state, message: error } };
  return told;
}
