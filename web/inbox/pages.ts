// The message centre, what its notices lead to, and the log of what the Vozud has done. Loaded with the first of them.

export { viewActivity } from "./activity";
export { viewNotificationCenter } from "./centre";
export { viewMobileNotificationApp, viewNotificationComments, viewNotificationDetail } from "./targets";
