// The office window: the desktop shell opens the panel's page at `?org_office=<id>`, and it then shows that
// organization's own page and nothing else. The head script reads this before the first paint, the panel when it starts.

/** What organizations may be called in addresses. "." and ".." would lead elsewhere there. */
export const ORGANIZATION_ID_RE = /^(?!\.\.?$)[\w.:-]{1,256}$/;

// Tests read this where there is no page.
const wanted = new URLSearchParams(globalThis.location?.search).get("org_office") ?? "";

/** The organization whose office this window is; "" for the ordinary panel. */
export const ORGANIZATION_POPOUT_ID = ORGANIZATION_ID_RE.test(wanted) ? wanted : "";
