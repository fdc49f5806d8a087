// An organization's page is a stranger. This one tries whatever a page could try against the panel that shows it.

import { OrganizationPage, READERS, type Send } from "./organizations-page";
import { expect, test } from "./panel";

const ADDRESS = `/#/organizations/${READERS}`;

/** What each attempt of the hostile page (daemon/organizations/node/hostile.js) has to meet. */
const MEETS: Record<string, string> = {
  "an old channel": "silence",
  "another organization": "silence",
  "a version that is a text": "silence",
  "an id that is too long": "silence",
  "a method that there isn't": "silence",
  "a window of its own making": "silence",

  "one id with two contents": "409 request_conflict",
  "a payload that goes round in a circle": "400 invalid",
  "25 MiB and a byte": "400 invalid",
  "a file called ..": "400 organization_unavailable",
  "a version called ..": "400 organization_unavailable",
  "a face called ..": "400 invalid",
  "a face of another kind": "400 invalid",
  "a command that is a list": "400 invalid_command",
  "the clipboard, without a click": "409 no_user_activation",
  "a place in the main window": "409 unsupported",
  "a window of the desktop shell": "409 unsupported",

  "the panel's document": "SecurityError",
  "the panel's functions": "SecurityError",
  "the panel's storage": "SecurityError",
  "the panel's cookies": "SecurityError",
  "the panel's address": "SecurityError",
  "a new window": "nothing",
  "the daemon": "TypeError",
};

test("the panel lets nobody in and goes on", async ({ page, daemon, errors }) => {
  // The daemon gets its part before the page is opened, so that the frame loads the hostile page
  // from the start.
  await daemon.play("organization", { page: "/hostile/" });
  // Whatever a test runs in a page counts as a click there.
  await page.addInitScript(() =>
    Object.defineProperty(navigator, "userActivation", { value: { isActive: false } }),
  );
  await page.goto(ADDRESS);
  const stranger = await OrganizationPage.in(page);
  // The function runs inside the organization's frame and sees none of the test's variables, so it
  // finds the attempts on that frame's globalThis and hands back a plain record.
  const met = await stranger.run(async () => {
    const { attempts } = globalThis as never as { attempts: Record<string, () => Promise<string>> };
    const answers: Record<string, string> = {};
    // One after the other, so that the attempts don't use up the number of questions that may be
    // open at once.
    for (const [name, attempt] of Object.entries(attempts)) answers[name] = await attempt();
    return answers;
  }, null);
  // toEqual compares both ways: an attempt without an entry in MEETS fails the test, and so does
  // an entry without an attempt.
  expect(met).toEqual(MEETS);

  // The browser itself reports what it has kept the page from doing.
  for (const error of errors.splice(0)) expect(error).toMatch(/sandbox|Unsafe attempt|CORS|Failed to load/);
  await page.getByRole("link", { name: "返回组织列表" }).click();
  await expect(page.getByRole("heading", { name: "我的组织" })).toBeVisible();
});

test("of thirteen questions at once twelve are answered, and the last one later", async ({
  page,
  daemon,
}) => {
  await daemon.play("organization", { page: "/hostile/" });
  await page.goto(ADDRESS);
  const stranger = await OrganizationPage.in(page);
  // The delay is set once the page is there, so it doesn't slow the opening. It keeps snapshots
  // unanswered long enough for the questions to overlap.
  await daemon.overrule({ path: `/api/organizations/${READERS}/snapshot`, delay: 100 });
  const all = () => stranger.run(() => (globalThis as never as { thirteen: () => unknown }).thirteen(), null);
  expect(await all()).toEqual([12, "429 too_many_requests"]);
  // The refusal holds only for the moment: with the twelve answered, a new question gets through.
  expect(await stranger.ask("session")).toEqual(expect.objectContaining({ ok: true }));
});

test("an upload of exactly 25 MiB is sent", async ({ page }) => {
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  // As far as the daemon's door: carrying it through would take a busy machine a minute.
  await page.evaluate(() => {
    // The real fetch is kept first, because the replacement passes on to it whatever isn't an
    // upload. Calling fetch by name in there would call itself without end.
    const send = fetch;
    globalThis.fetch = async (address, request) =>
      String(address).includes("/uploads?")
        ? Response.json({ size: (request!.body as ArrayBuffer).byteLength })
        : send(address, request);
  });
  // 25 * 1024 * 1024 is 26,214,400, the largest size that passes; one byte more meets "400
  // invalid" in MEETS. The replaced fetch returns the length of the body, so the same number
  // coming back shows that the whole buffer was handed on.
  const answer = await club.run((size) => {
    const { send } = globalThis as never as { send: Send };
    return send("resource.upload", { bytes: new ArrayBuffer(size), name: "大.bin", relative_path: "" }, {});
  }, 26_214_400);
  expect(answer).toMatchObject({ ok: true, data: { size: 26_214_400 } });
});

test("other windows of the panel itself get no answer either", async ({ page }) => {
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  // The organization's id and the channel are those of the open frame, so what gives this request
  // away is the window it comes from.
  const heard = await page.evaluate(
    async ([organization_id, channel]) => {
      const answers: unknown[] = [];
      addEventListener("message", ({ data }) => {
        // The window hears its own request as well, so messages are sorted by type.
        if (data.type === "quazel-org:response") answers.push(data);
      });
      const request = { type: "quazel-org:request", version: 1, method: "descriptor", request_id: "own" };
      postMessage({ ...request, organization_id, channel }, "*");
      // Silence can't be waited for, so the listener gets 200 ms to hear something.
      await new Promise((done) => setTimeout(done, 200));
      return answers;
    },
    [READERS, club.parameters.get("channel")] as const,
  );
  expect(heard).toEqual([]);
});

for (const address of ["javascript:parent.ran = true", "https://elsewhere.test/", "data:text/html,x"]) {
  test(`a page at ${address.split(":")[0]}: is never opened`, async ({ page, daemon }) => {
    await daemon.play("organization", { page: address });
    await page.goto(ADDRESS);
    await expect(page.getByText("组织页面必须与已验证的节点地址同源")).toBeVisible();
    await expect(page.locator("iframe")).toHaveCount(0);
    // If a frame opened the javascript address, it would set ran on its parent, the panel's
    // window.
    expect(await page.evaluate(() => "ran" in globalThis)).toBe(false);
  });
}

test("a key that has changed closes the page", async ({ page, daemon }) => {
  // The clock is installed before the page loads, so that the page's timers obey it and runFor
  // gets through 30 seconds without waiting for them.
  await page.clock.install();
  await page.goto(ADDRESS);
  await OrganizationPage.in(page);
  // The key changes under an open page. Nothing is reloaded afterwards, so the panel has to notice
  // by itself as its timers run.
  await daemon.play("organization", { public_key: "ed25519:another" });
  await page.clock.runFor(30_000);
  await expect(page.getByText("组织身份指纹发生变化，请联系组织确认")).toBeVisible();
  await expect(page.locator(".org-node-frame")).toHaveCount(0);
});
