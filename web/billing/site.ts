// Addresses that whoever ships the panel sets.

/** Where the account's models are reached, unless the daemon names another place. */
export const BV_UPSTREAM = "gw.brivora.example";
/** Where the owner's own key leads by itself. */
export const OWN_KEY_HOST = "api.deepseek.example";
/** An example of a relay that takes the owner's key. */
export const RELAY_EXAMPLE = "https://relay.example/v1";
/** Where WorkBuddy hands out keys. */
export const WORKBUDDY_KEYS = "https://workbuddy.example/keys";
/** What keys of the usual vendor begin with. */
export const KEY_PREFIX = "sk-…";
