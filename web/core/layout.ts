// Which of its two layouts the panel has follows from the window's width alone, but for an office window: the desktop shell
// opens the panel's page at `?org_office=<id>`, and it then shows that organization's own page and nothing else.

/** What organizations may be called in addresses. "." and ".." would lead elsewhere there. */
export const ORGANIZATION_ID_RE = /^(?!\.\.?$)[\w.:-]{1,256}$/;

// Tests read this where there is no page.
const office = new URLSearchParams(globalThis.location?.search).get("org_office") ?? "";

/** The organization whose office this window is; "" for the ordinary panel. */
export const organizationPopoutID = (): string => (ORGANIZATION_ID_RE.test(office) ? office : "");

export const PHONE_QUERY = "(max-width:768px)";

/** What is open needs the room of the rail: a desktop page that has become narrow, or a tablet held upright. */
export const FOLDED_QUERY = "(max-width:768px), (max-width:900px) and (hover:none)";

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
