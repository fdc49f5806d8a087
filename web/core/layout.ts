// Which of its two layouts the panel has follows from the window's width alone.

import { byName, type Exposed, expose } from "./by-name";

export const PHONE_QUERY = "(max-width:768px)";

/** The phone layout applies; never in an organization's office window, however narrow that is. */
export function isMobileMode(): boolean {
  return matchMedia(PHONE_QUERY).matches && !byName.organizationPopoutID?.();
}

const on = expose({ isMobileMode });
declare module "./by-name" {
  interface Named extends Exposed<typeof on> {}
}
