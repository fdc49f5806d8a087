// What the floating window asks for: the matters under way, and those that wait for the owner.

import { stamp } from "../clock";
import { fields, get, post } from "../http";
import { openAsks } from "./asks";
import { screenNow } from "./screen";
import { groupOf, items } from "./store";

const settings = { enabled: false };

post("/api/float/enabled", ({ body }) => {
  settings.enabled = fields(body, { on: false }).on;
});

get("/api/float/state", () => ({
  at: stamp(),
  enabled: settings.enabled,
  running: items
    .filter(({ status }) => status === "running")
    .map(({ id, title, line }) => ({
      id,
      title,
      line: line.replace(/^正在办：/, ""),
      active: true,
    })),
  screen: screenNow(),
}));

get("/api/matters/you", () => {
  const waiting = items.filter((item) => groupOf(item) === "you");
  const asked = waiting.map(({ id, title, line }) => {
    const asks = openAsks(id).map((ask) => ({ ask: ask.say, question_id: ask.id }));
    const [first = { ask: line, question_id: "" }] = asks;
    return { id, title, ...first, asks };
  });
  return { items: asked, open: asked.length };
});
