// Joining from outside, through the panel's public address: whoever knows it mustn't put another Vozud in the place of the
// one that lives here.

import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import { expect, test } from "./panel";

test.use({
  daemonOptions: ["--host", "panel.test"],
  // The page uses the outer name while `daemon.url` stays the machine's own address, with the same
  // port. The tests rely on both. The mapping in the launch arguments holds for the browser alone,
  // so requests from the test process use `daemon.url`.
  baseURL: async ({ daemon }, use) => use(daemon.url.replace("127.0.0.1", "panel.test")),
  launchOptions: {
    executablePath: process.env.QZ_CHROMIUM,
    args: ["--host-resolver-rules=MAP panel.test 127.0.0.1"],
  },
});

// Browsers report what is refused.
test.beforeEach(({ daemon }) => {
  daemon.troubled = true;
});

const START = "/api/account/join/start";

test("only its owner may replace the Vozud that lives here", async ({ page, daemon }) => {
  await page.goto("/join.html");
  await expect(page.getByText("要先登录，才能把它换掉")).toBeVisible();
  await expect(page.getByLabel("6 位配对码")).toBeHidden();
  // Fetches inside the page, so that the request goes through the outer address with whatever
  // session the page has. The same request gives 401 before signing in and 200 after it.
  const start = async () => {
    const headers = { "Content-Type": "application/json" };
    return page.evaluate(
      async ([path, headers]) =>
        (await fetch(path, { method: "POST", headers, body: '{"code":"482091"}' })).status,
      [START, headers] as const,
    );
  };
  expect(await start()).toBe(401);
  expect((await (await fetch(`${daemon.url}/api/account/join/status`)).json()).state).toBe("idle");

  // On the machine itself the owner chooses a password of their own, which then opens it from outside as well.
  const onTheMachine = await fetch(`${daemon.url}/api/auth/login`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ password: DEFAULT_PASSWORD }),
  });
  // `fetch` in the test process keeps no cookies. The part before the first semicolon is the name
  // with its value; the attributes after it don't belong in a request.
  const cookie = onTheMachine.headers.get("set-cookie")!.split(";")[0]!;
  await fetch(`${daemon.url}/api/auth/password`, {
    method: "POST",
    headers: { "Content-Type": "application/json", cookie },
    body: JSON.stringify({ old: DEFAULT_PASSWORD, new: "月亮湖边12" }),
  });
  await page.getByRole("link", { name: "去登录" }).click();
  await page.getByLabel("密码", { exact: true }).fill("月亮湖边12");
  await page.keyboard.press("Enter");
  await expect(page).toHaveURL(/#\/devices$/);
  await page.getByRole("link", { name: "加入已有分身" }).click();
  await expect(page.getByLabel("6 位配对码")).toBeFocused();
  expect(await start()).toBe(200);
});

test("an app that a friend shares can't have the owner press in the panel unseen", async ({
  page,
  daemon,
  baseURL,
}) => {
  const framing = (path: string, address: string) =>
    daemon.overrule({
      path,
      text: `<iframe src="${address}"></iframe>`,
      headers: { "Content-Type": "text/html" },
    });
  // Two frames deep: the outer address shows a page of the machine's own address, which in turn
  // shows the panel at the outer address. So the innermost and the outermost page share an origin,
  // with a foreign one between them.
  await framing("/panel", `${daemon.url}/app`);
  await framing("/app", `${baseURL}/#/me/agency`);
  await page.goto("/panel");
  const inside = page.frameLocator("iframe").frameLocator("iframe").locator("body");
  await expect(inside).toHaveText(/Quazel doesn't open inside other pages/);
  // Plain text and no element at all, so there is nothing left to press.
  await expect(inside.locator("*")).toHaveCount(0);
});

test.describe("where no Vozud lives yet", () => {
  // This list takes the place of the one at the top, so the host has to be named again.
  test.use({ daemonOptions: ["--host", "panel.test", "--new"] });

  test("one can be brought from outside", async ({ page }) => {
    await page.goto("/join.html");
    await page.getByLabel("6 位配对码").fill("482091");
    await expect(page.getByText("正在同步数据…", { exact: true })).toBeVisible();
  });
});
