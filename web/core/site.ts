// Addresses that belong to whoever ships the panel, in one place.

/** Where the installer can be had. */
export const DOWNLOAD_PAGE = "https://quazel.invalid/download";

/** How to install the Vozud. The code on shared pictures leads there. */
export const FVS_GUIDE = "https://quazel.invalid/install?from=mdshare";
