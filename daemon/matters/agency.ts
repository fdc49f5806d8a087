// How much the Vozud may do alone.

import { ago, stamp } from "../clock";
import { onBlank } from "../controls";
import { fields, get, phrase, post } from "../http";
import { known, newId } from "../lists";

const CHOICES = ["auto", "ask", "deny"];

const item = (id: string, dim: string, label: string, value: string, { sub = "", short = "" } = {}) => ({
  id,
  dim,
  label: phrase(label),
  value,
  sub: phrase(sub),
  short: phrase(short),
});

const agency = {
  mode: "list",
  checklist: [
    item("send", "act", "替我发消息", "ask", { sub: "邮件、短信和别的软件里的消息", short: "发消息" }),
    item("spend", "act", "花钱", "ask", { sub: "付款、订阅和充值" }),
    item("book", "act", "预约和改期", "auto"),
    item("delete", "act", "删除文件", "deny"),
    item("promise", "content", "替我答应事情", "ask"),
    item("private", "content", "提到家里人", "ask", { sub: "名字、住址和身体情况" }),
    item("client", "object", "客户", "ask"),
    item("friend", "object", "朋友", "auto"),
  ],
  exceptions: [
    {
      ref: "e1",
      text: "给陈屿发路线直接发",
      on: "send",
      decide: "auto",
      source: "owner_said",
      at: ago({ days: 49 }),
    },
    {
      ref: "e2",
      text: "二十元以内的停车费直接付",
      on: "spend",
      decide: "auto",
      source: "owner_confirmed",
      at: ago({ days: 12 }),
    },
    { ref: "e3", text: "周末少打扰", on: "friend", decide: "ask", source: "inferred", at: ago({ days: 3 }) },
  ],
};

onBlank(() => {
  agency.exceptions = [];
});

get("/api/agency", () => agency);
post("/api/agency", ({ body }) => {
  agency.mode = fields(body, { mode: "" }).mode;
  return { mode: agency.mode };
});

post("/api/agency/item", ({ body }) => {
  const { id, decide } = fields(body, { id: "", decide: "" });
  const found = known(
    agency.checklist.find((one) => one.id === id),
    "清单上没有这一项",
  );
  if (CHOICES.includes(decide)) found.value = decide;
  return { value: found.value };
});

/** A rule of the owner's. */
export function except(text: string, on: string, decide: string, source: string): void {
  agency.exceptions.push({ ref: newId("e"), text, on, decide, source, at: stamp() });
}

post("/api/agency/exception", ({ body }) => {
  const { text, on, decide } = fields(body, { text: "", on: "", decide: "" });
  except(text, on, decide, "settings");
});

post("/api/agency/exception/:ref/remove", ({ params }) => {
  const at = agency.exceptions.findIndex(({ ref }) => ref === params.ref);
  known(agency.exceptions[at], "这条例外已经没有了");
  agency.exceptions.splice(at, 1);
});
