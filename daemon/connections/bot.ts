// The Vozud's contact in the owner's WeChat. Nobody holds a phone to the sample data: a code is scanned by itself after a
// while, and the phone then wants every number but 0000.
//
// Tests play
//   weixin         {bound?, state?, …}     what has become of the contact
//   weixin.login   {status, error?, …}     how far the login under way has come; it then stays there

import type { WeixinStatus } from "../../web/connections/bot/row";
import { after, ago, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { newId } from "../lists";

const UNBOUND: WeixinStatus = { bound: false, state: "unbound", account: { bound_at: "" }, last_msg_at: "" };
let contact = UNBOUND;
onBlank(() => {
  contact = UNBOUND;
});
onPlay("weixin", (news: Partial<WeixinStatus>) => {
  const bound = {
    bound: true,
    state: "running",
    account: { bound_at: ago({ days: 12 }) },
    last_msg_at: ago({ hours: 2 }),
  };
  contact = { ...bound, ...news };
});
get("/api/weixin", (): WeixinStatus => contact);

const idle = { status: "", content: "", error: "", retry: false };
let login = idle;
let callOff = () => {};

const SCANNED_MS = 9000;
const ASKS_MS = 2500;
const BOUND_MS = 1000;
const OVER = ["", "expired", "failed", "confirmed"];

function become(status: string, more: Partial<typeof login> = {}): void {
  login = { ...login, error: "", retry: false, status, ...more };
}

function next(ms: number, run: () => void): void {
  callOff();
  callOff = after(ms, run);
}

post("/api/weixin/login", () => {
  if (OVER.includes(login.status)) {
    become("wait", { content: `https://weixin.example/login/${newId("code")}` });
    next(SCANNED_MS, () => {
      become("scaned");
      next(ASKS_MS, () => become("need_verifycode"));
    });
  }
  return login;
});

get("/api/weixin/login", () => login);

post("/api/weixin/login/verify", ({ body }) => {
  const { code } = fields(body, { code: "" });
  if (login.status !== "need_verifycode") throw refuse(409, "这会儿不用填数字");
  if (/^0+$/.test(code)) return become("need_verifycode", { retry: true });
  next(BOUND_MS, () => {
    contact = { bound: true, state: "running", account: { bound_at: stamp() }, last_msg_at: "" };
    become("confirmed");
  });
});

post("/api/weixin/unbind", () => {
  contact = UNBOUND;
  login = idle;
});

onPlay("weixin.login", ({ status, ...more }: typeof login) => {
  callOff();
  become(status, more);
});
