// Which of its two layouts the panel has follows from the window's width alone.

import { ORGANIZATION_POPOUT_ID } from "./office-window";

export const PHONE_QUERY = "(max-width:768px)";

/** What is open needs the room of the rail: a desktop page that has become narrow, or a tablet held upright. */
export const FOLDED_QUERY = "(max-width:768px), (max-width:900px) and (hover:none)";

/** The organization whose office this window is; "" for the ordinary panel. */
export const organizationPopoutID = (): string => ORGANIZATION_POPOUT_ID;

/** The phone layout applies; never in an organization's office window, however narrow that is. */
export function isMobileMode(): boolean {
  return matchMedia(PHONE_QUERY).matches && !organizationPopoutID();
}

/** The page on screen has the phone's layout, which it keeps when the window becomes wide. */
export const isPhonePage = (): boolean => document.documentElement.classList.contains("m");

/** Half of a computer's screen is as narrow as a phone, and has a keyboard and a right mouse button. */
export const hasMouse = (): boolean => matchMedia("(hover: hover) and (pointer: fine)").matches;

/** The owner's talk about an organization; at a phone's width that is their Vozud's conversation. */
export const organizationChatURL = (id: string, phone = isMobileMode()): string =>
  `${phone ? "#/chat/__vozud__" : "#/chat"}?org_id=${encodeURIComponent(id)}`;
