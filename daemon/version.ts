/** The version that this daemon says it is. */
export const VERSION = "1.0.0";
