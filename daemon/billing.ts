// The account that pays for the models.

import { fields, get, post, refuse } from "./http";

export const modelAccount = { state: "ready", source: "brivora", has_own_key: false };

get("/api/brivora/status", () => modelAccount);

post("/api/brivora/source", ({ body }) => {
  const { source } = fields(body, { source: "" });
  if (source === "own_key" && !modelAccount.has_own_key) throw refuse(400, "还没有填自己的 key");
  return Object.assign(modelAccount, { source });
});
