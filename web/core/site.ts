// Addresses that belong to whoever ships the panel, in one place.

/** Where the installer can be had. */
export const DOWNLOAD_PAGE = "https://quazel.invalid/download";
