// Which of its two layouts the panel has follows from the window's width alone.

import { ORGANIZATION_POPOUT_ID } from "./office-window";

export const PHONE_QUERY = "(max-width:768px)";

/** The organization whose office this window is; "" for the ordinary panel. */
export const organizationPopoutID = (): string => ORGANIZATION_POPOUT_ID;

/** The phone layout applies; never in an organization's office window, however narrow that is. */
export function isMobileMode(): boolean {
  return matchMedia(PHONE_QUERY).matches && !organizationPopoutID();
}
