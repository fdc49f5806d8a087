// Settings of the device that the daemon runs on, and what it says about itself.

import { ago } from "../clock";
import { fields, get, phrase, post } from "../http";
import { VERSION } from "../version";

/** A public key as browsers want it: 65 bytes, of which the first is 4. */
const KEY = Buffer.from([4, ...Array.from({ length: 64 }, (_, i) => (i * 37 + 11) % 256)]).toString(
  "base64url",
);
const subscriptions = new Set<string>();

get("/api/push/key", () => ({ key: KEY }));
post("/api/push/subscribe", ({ body }) => {
  subscriptions.add(fields(body, { endpoint: "" }).endpoint);
});

get("/api/changelog", () => ({
  current: VERSION,
  releases: [
    {
      version: VERSION,
      date: ago({ days: 8 }).slice(0, 10),
      groups: [
        {
          kind: "feature",
          label: phrase("新功能"),
          items: ["任何文件都能在面板里打开", "对话里的每句话都不会丢，断网也不会"],
        },
        { kind: "fix", label: phrase("修复"), items: ["长对话跳到旧消息时不再卡住"] },
        { kind: "perf", label: phrase("优化"), items: ["打开面板快了三成"] },
      ],
    },
    {
      version: "0.9.4",
      date: ago({ days: 24 }).slice(0, 10),
      groups: [{ kind: "fix", label: "修复", items: ["手机键盘打开时，最后一条消息不再被挡住"] }],
    },
    { version: "0.9.3", date: ago({ days: 36 }).slice(0, 10), groups: [] },
  ],
}));
