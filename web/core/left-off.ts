// Coming back to a list, by whatever way, leads to where the owner was when they opened one of its items.
//
//   backWhereLeft(show(body, readNotices, noticesHTML), body.closest(".page-scroll"));

import { currentAddress } from "./address";

const left = new Map<string, number>();

/** `drawn` is a page that shows its list once it has read it; a picture of the last time may be there before. */
export async function backWhereLeft(drawn: Promise<void>, scroller: Element | null): Promise<void> {
  if (!scroller) return;
  const address = currentAddress();
  const place = left.get(address) ?? 0;
  left.delete(address);
  const open = ({ target }: Event) => {
    if ((target as Element).closest('a[href^="#"]')) left.set(address, scroller.scrollTop);
  };
  scroller.addEventListener("click", open, true);
  if (place) scroller.scrollTop = place;
  await drawn;
  if (place && scroller.isConnected) scroller.scrollTop = place;
}
