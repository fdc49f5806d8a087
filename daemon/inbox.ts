// What waits for the owner outside the conversations.

import { fields, get, post } from "./http";

const unreadNotices = new Set(["n1", "n2", "n3"]);

get("/api/inbox", () => ({ unread_notice: unreadNotices.size }));

post("/api/notices/read", ({ body }) => {
  unreadNotices.delete(fields(body, {}, { id: "" }).id);
  return {};
});
