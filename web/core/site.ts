// Addresses that belong to whoever ships the panel, in one place.

/** Where the installer can be had. */
export const DOWNLOAD_PAGE = "https://quazel.invalid/download";

/** How to install the Vozud. The code on shared pictures leads there. */
export const FVS_GUIDE = "https://quazel.invalid/install?from=mdshare";

/** Where the account's models are reached, unless the daemon names another place. */
export const BV_UPSTREAM = "gw.brivora.example";

/** Where the owner's own key leads by itself. */
export const OWN_KEY_HOST = "api.deepseek.example";

/** An example of a relay that takes the owner's key. */
export const RELAY_EXAMPLE = "https://relay.example/v1";

/** Where WorkBuddy hands out keys. */
export const WORKBUDDY_KEYS = "https://workbuddy.example/keys";
