// How much of a conversation is read, and which of the owner's conversations it is. Conversations open with their
// newest messages; scrolling to the top reads further back.

import { addressQuery } from "../../core/address";
import { chatScrollSnap } from "../../core/scrolling/follow";
import { isDrawing } from "./latest-first";

/** The window of one conversation that is loaded: its newest `limit` messages. */
interface PageState {
  limit: number;
  /** The friend, group or agent that the window belongs to. */
  key: string | null;
  /** Place of the first loaded message in the whole conversation. */
  offset: number;
  total: number;
}

const CONV_PAGE = 15;
const NEAR_TOP_PX = 120;

export function chatPageState(): PageState {
  return { limit: CONV_PAGE, key: null, offset: 0, total: 0 };
}

/** Friend and group conversations; desktop and phone share the windows. */
export const _frPage = chatPageState();
export const _grPage = chatPageState();

/** How many messages to ask for; another conversation begins with one page again. */
export function chatPageLimit(page: PageState, key: string): number {
  if (page.key !== key) Object.assign(page, { key, limit: CONV_PAGE, offset: 0, total: 0 });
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

/** How the view of a conversation (view.ts) reads it piece by piece. */
export interface Paging<D> {
  /** How many messages the next read asks for. */
  limit(key: string): number;
  /** Takes over a read; true when the message to jump to lies before it, and the next one reaches back to that. */
  apply(d: D): boolean;
  /** Reads further back when the owner scrolls to the top. */
  wire(area: HTMLElement, rerender: () => Promise<void>): void;
}

/** A page at first, and another with each scroll to the top: friends, groups and agents. */
export function pagesOf(page: PageState): Paging<Parameters<typeof chatPageApply>[1]> {
  return {
    limit: (key) => chatPageLimit(page, key),
    apply(d) {
      const { offset, total } = page;
      chatPageApply(page, d);
      // New messages have pushed out earlier ones, and the owner may be reading there.
      const slid = total > 0 && page.offset > offset && !followsEnd();
      page.limit = Math.max(page.limit, page.total - (slid ? offset : page.offset));
      return slid;
    },
    wire: (area, rerender) =>
      readBackAtTop(
        area,
        () => NEAR_TOP_PX,
        async () => {
          const { offset, total } = page;
          if (offset === 0) return false;
          page.limit = Math.max(page.limit, total - offset) + CONV_PAGE;
          await rerender();
          // As many new ones may have come meanwhile.
          return page.offset < offset || page.total > total;
        },
      ),
  };
}

const followsEnd = (): boolean => chatScrollSnap(document.querySelector(".wx-convb"), true).stick;

const wired = new WeakSet<Element>();

/**
 * Reads earlier messages for as long as the top of the conversation is no further away than `near`: when the owner
 * scrolls there, and when the messages don't fill a large window, in which nothing can be scrolled. `readOn` says
 * whether it brought any.
 */
export function readBackAtTop(area: HTMLElement, near: () => number, readOn: () => Promise<boolean>): void {
  if (wired.has(area)) return;
  wired.add(area);
  let busy = false;
  const isNear = () => area.scrollTop <= near() && area.clientHeight > 0;
  const check = async () => {
    if (busy || !isNear()) return;
    busy = true;
    // What was read before is still coming in above.
    while (isDrawing() && area.isConnected) await new Promise(requestAnimationFrame);
    const more = isNear() && (await readOn().catch(() => false));
    busy = false;
    if (more) check();
  };
  area.addEventListener("scroll", check, { passive: true });
  new ResizeObserver(check).observe(area);
}

/** The organization whose conversation the address names; "" for the owner's personal one. */
export function vozudOrganizationID(): string {
  const id = addressQuery().get("org_id") ?? "";
  return /^[\w-]{22}$/.test(id) ? id : "";
}
