// How much of a conversation is read, and which of the owner's conversations it is. Conversations open with their
// newest messages; scrolling to the top reads further back.

import { addressQuery } from "../core/address";
import { setOwnScroll } from "../core/follow";

/** The window of one conversation that is loaded: its newest `limit` messages. */
export interface PageState {
  limit: number;
  /** The friend, group or agent that the window belongs to. */
  key: string | null;
  /** Place of the first loaded message in the whole conversation. */
  offset: number;
  total: number;
  /** An earlier page is being read. */
  busy: boolean;
}

const CONV_PAGE = 15;
const NEAR_TOP_PX = 120;

export function chatPageState(): PageState {
  return { limit: CONV_PAGE, key: null, offset: 0, total: 0, busy: false };
}

/** Friend and group conversations; desktop and phone share the windows. */
export const _frPage = chatPageState();
export const _grPage = chatPageState();

/** How many messages to ask for; another conversation begins with one page again. */
export function chatPageLimit(page: PageState, key: string): number {
  if (page.key !== key) {
    page.key = key;
    page.limit = CONV_PAGE;
  }
  return page.limit;
}

/** Takes over the window that a read returned. */
export function chatPageApply(
  page: PageState,
  reply: { offset?: number; total?: number; messages?: readonly unknown[] },
): void {
  page.offset = Math.max(0, reply.offset || 0);
  page.total = reply.total || reply.messages?.length || 0;
}

const wired = new WeakSet<Element>();

/** Reads an earlier page when the owner scrolls to the top; the message they look at stays where it is. */
export function chatPageWireMore(page: PageState, area: HTMLElement, rerender: () => Promise<void>): void {
  if (wired.has(area)) return;
  wired.add(area);
  const readOn = async () => {
    if (page.busy || page.offset === 0 || area.scrollTop > NEAR_TOP_PX) return;
    page.busy = true;
    const fromBottom = area.scrollHeight - area.scrollTop;
    page.limit = Math.max(page.limit, page.total - page.offset) + CONV_PAGE;
    await rerender().catch(() => {});
    const stay = () => setOwnScroll(area, area.scrollHeight - fromBottom);
    stay();
    requestAnimationFrame(stay);
    page.busy = false;
  };
  area.addEventListener("scroll", readOn, { passive: true });
}

/** The organization whose conversation the address names; "" for the owner's personal one. */
export function vozudOrganizationID(): string {
  const id = addressQuery().get("org_id") ?? "";
  return /^[\w-]{22}$/.test(id) ? id : "";
}
