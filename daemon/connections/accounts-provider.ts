// The pages of the providers, on which the owner lets the Vozud into an account, or doesn't.

import { xml } from "../files/office";
import { get, page, post } from "../http";
import { accountOf, letIn, nextPage, turnAway } from "./accounts";

/**
 * Both arguments go into the markup as they are, so a caller has to escape what it didn't write
 * itself. The form has no action of its own: each button names the address that it posts to.
 */
const wholePage = (text: string, buttons = ""): string =>
  `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><link rel="icon" href="data:,"><title>授权</title><style>body{max-width:24em;margin:15vh auto;padding:0 1em;font:16px/1.6 system-ui}button{margin-right:1em;padding:.5em 1.5em;font:inherit}</style><h1>授权</h1><p>${text}</p><form method="post">${buttons}</form></html>`;

const button = (does: string, word: string) => `<button formaction="${does}">${word}</button>`;

// Looking at the page changes nothing; the two buttons do. The id is encoded for the path and the
// account's name escaped for the markup, since neither is fixed here.
get("/provider/:id", ({ params: { id } }) => {
  const account = accountOf(id);
  if (!account) return page(wholePage("这个授权已经失效了。"));
  const path = `/provider/${encodeURIComponent(id)}`;
  const buttons = button(`${path}/allow`, "允许") + button(`${path}/refuse`, "拒绝");
  return page(wholePage(`让分身进入你的「${xml(account.name)}」？`, buttons));
});

get("/provider/:id/register", ({ params: { id } }) =>
  page(
    wholePage("先建一个只归你自己的应用。", button(`/provider/${encodeURIComponent(id)}/registered`, "创建")),
  ),
);

const BACK = "可以回到澄枢了。";

// The link is built from the host that the browser asked for, so the second page is reached at the
// same address as the first.
post("/provider/:id/registered", ({ params: { id }, request }) => {
  nextPage(id, `http://${request.headers.host}/provider/${encodeURIComponent(id)}`);
  return page(wholePage(BACK));
});

post("/provider/:id/allow", ({ params: { id } }) => {
  letIn(id);
  return page(wholePage(BACK));
});

// A refusal is remembered by `turnAway`: a refresh won't connect the account until `letIn` has
// cleared it.
post("/provider/:id/refuse", ({ params: { id } }) => {
  turnAway(id, "你在授权页上点了拒绝");
  return page(wholePage(BACK));
});
