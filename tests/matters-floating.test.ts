// The floating window as its host shells meet it: what it asks them for, and what the owner can do in it.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, expect, laterAnswer, pressAt, test } from "./panel";

/** Stands in for a host shell, and keeps what it was asked for. */
const openWindow = async (page: Page, { node = false, query = "" } = {}) => {
  // The daemon lets a browser in that opens the panel.
  await page.goto("/#/changelog");
  // A script added this way runs in documents that load afterwards. It has to stand between the
  // two visits: the panel's own page is then left alone, and float.html finds qzDesktop before its
  // first line runs. The flag goes in as an argument because the function runs in the browser and
  // can't see the test's variables.
  await page.addInitScript((isNode) => {
    const asked: string[] = [];
    Object.assign(globalThis, {
      asked,
      __qzFloatNode: isNode,
      qzDesktop: (action: string) => asked.push(action),
    });
  }, node);
  await page.goto(`/float.html${query}`);
};

/** What was asked for since the last time, beside the shape. */
const asked = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    (globalThis as unknown as { asked: string[] }).asked
      .splice(0)
      .filter((one) => !one.startsWith("float-shape")),
  );

/**
 * Reads without taking away, so the whole history of shapes can be counted. asked, by contrast,
 * empties the shared list, shapes included. A test that counts shapes must therefore not call
 * asked in between.
 */
const shapes = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    (globalThis as unknown as { asked: string[] }).asked.filter((one) => one.startsWith("float-shape")),
  );

const STATE = "/api/float/state?from=float";
/** The window has asked again how things stand, and taken the answer before. */
async function readAgain(daemon: Daemon): Promise<void> {
  // Two further requests are needed. The first may have been sent before things changed, and the
  // second shows that the window went on after it. With 3 requests at the start, the poll ends at
  // 5.
  const reads = async () => (await daemon.requests("/api/float/state")).length;
  const before = await reads();
  await expect.poll(reads).toBeGreaterThan(before + 1);
}

const item = (id: string, title: string) => ({ id, title, line: "", active: true });

test("a window that is switched off is hidden, and a request for the screen brings it back", async ({
  page,
  daemon,
}) => {
  await openWindow(page);
  // asked empties the list at each try, so an empty try is simply repeated, and the first one that
  // finds something must find exactly this. Nothing is overruled yet, so the window hides on the
  // daemon's own answer.
  await expect.poll(() => asked(page)).toEqual(["float-hide"]);
  const screen = {
    id: "s1",
    state: "asking",
    title: "给妈妈约体检",
    what: `打开 /home/${"体检".repeat(9)}/${"A".repeat(60)}`,
  };
  // enabled stays false here: the request for the screen alone must bring the window back.
  await daemon.overrule({ path: STATE, body: { enabled: false, screen } });
  await expect(page.locator(".ask")).toContainText("10 秒后开始");
  // The width of the content beyond the visible box. The sixty letters without a gap would stick
  // out if long words weren't broken, and the owner would then decide on something they can't read
  // in full.
  const hidden = await page.locator(".ask").evaluate((it) => it.scrollWidth - it.clientWidth);
  expect(hidden, "what it wants to do can be read").toBe(0);
  // The report that the card was shown is awaited first. After it a single look at the host's list
  // is enough, and that look also proves the order: show, then state.
  await expect.poll(() => daemon.requests("/api/float/screen")).toHaveLength(1);
  expect(await asked(page)).toEqual(["float-show", "screen-state:asking"]);
  // Two more rounds with the same request must not report it again. That is why the list below
  // holds "shown" once, before the owner's own choice.
  await readAgain(daemon);
  await page.getByRole("button", { name: "终止" }).click();
  await expect
    .poll(async () => (await daemon.requests("/api/float/screen")).map(({ body }) => body))
    .toEqual([
      { id: "s1", choice: "shown" },
      { id: "s1", choice: "terminate" },
    ]);
});

test("a window that its owner has hidden comes back with each request for the screen", async ({
  page,
  daemon,
}) => {
  const running = [item("m7", "车票")];
  await daemon.overrule({ path: STATE, body: { enabled: true, running } });
  await openWindow(page);
  await expect(page.locator(".pill")).toContainText("车票");
  // Throws away what was asked for while the window opened, so that a "float-show" found below
  // belongs to the new request.
  await asked(page);
  for (const id of ["s1", "s2"]) {
    const screen = { id, state: "asking", title: id, what: "打开微信" };
    await daemon.overrule({ path: STATE, body: { enabled: true, running, screen } });
    await expect(page.locator(".ask")).toContainText(id);
    expect(await asked(page)).toContain("float-show");
  }
  // s2 is still being answered in each round, yet the host isn't asked again. A window that its
  // owner hides a second time would otherwise pop up at the next read.
  await readAgain(daemon);
  expect(await asked(page)).toEqual([]);
});

test("a press that takes longer than a second of the countdown counts", async ({ page, daemon }) => {
  const until = new Date(Date.now() + 60_000).toISOString();
  const screen = { id: "s1", state: "asking", title: "给妈妈约体检", what: "打开微信", shown: true, until };
  await daemon.overrule({ path: STATE, body: { enabled: true, screen } });
  await openWindow(page);
  const clock = page.locator("time");
  await page.getByRole("button", { name: "终止" }).hover();
  // The text of the clock is noted before the button goes down, and the button is let go only when
  // that text has changed. A browser gives a click when press and release meet the same element,
  // so a countdown that rebuilt the button would swallow this one.
  const before = await clock.textContent();
  await page.mouse.down();
  await expect(clock).not.toHaveText(before!);
  await page.mouse.up();
  // The request is marked as shown already, so the window has nothing to report, and the one
  // request counted here is the press.
  await expect.poll(() => daemon.requests("/api/float/screen")).toHaveLength(1);
});

for (const choice of ["稍后", "终止"])
  test(`「${choice}」 that is refused says so on the card`, async ({ page, daemon }) => {
    const screen = { id: "s1", state: "asking", title: "给妈妈约体检", what: "打开微信" };
    await daemon.overrule({ path: STATE, body: { enabled: true, screen } });
    await openWindow(page);
    const path = "/api/float/screen";
    // The report goes to the same address as the choice. If the failure were laid down before the
    // report had gone out, the report would use it up, as it holds for one request, and the press
    // would succeed.
    await expect.poll(() => daemon.requests(path), "it has reported the card").toHaveLength(1);
    await daemon.overrule({ path, status: 500, body: { error: "屏幕被占着" }, times: 1 });
    await page.getByRole("button", { name: choice }).click();
    await expect(page.getByRole("alert")).toHaveText("你的决定没送到：屏幕被占着");
  });

test("a request that has only just come is allowed by no press, and refused by the first", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  const request = (id: string) => ({
    id,
    state: "asking",
    title: "给妈妈约体检",
    what: "打开微信",
    shown: true,
  });
  // Lays down a request and moves the page's clock in steps of 100 ms until the card shows it. The
  // short timeout inside matters: while the clock is paused, waiting longer brings nothing, and
  // only the next step can. Passing a title with a known id gives the same request with new
  // content.
  const comes = async (id: string, title = id) => {
    await daemon.overrule({ path: STATE, body: { enabled: true, screen: { ...request(id), title } } });
    await expect(async () => {
      await page.clock.runFor(100);
      await expect(page.locator("dd").first()).toHaveText(title, { timeout: 200 });
    }).toPass();
  };
  await daemon.overrule({ path: STATE, body: { enabled: true, screen: request("s1") } });
  await openWindow(page);
  const allow = page.getByRole("button", { name: "允许" });
  await allow.waitFor();
  // From here the page's timers move only with runFor, so the age of a request when it is pressed
  // depends on the test and not on the speed of the machine.
  await page.clock.pauseAt(Date.now() + 3000);
  const choices = async () => (await daemon.requests("/api/float/screen")).map(({ body }) => body);
  await comes("s2");
  // The three presses come at about 0, 400 and 1100 ms after the card has changed. The first two
  // send nothing and the third counts, so the limit lies between the last two. "shown" doesn't
  // turn up among the choices because the request carries shown: true.
  await pressAt(page, allow);
  await page.clock.runFor(400);
  await pressAt(page, allow);
  expect(await choices()).toEqual([]);
  await page.clock.runFor(700);
  await pressAt(page, allow);
  await expect.poll(choices).toEqual([{ id: "s2", choice: "allow" }]);
  // The id is the one already allowed, but the title now names a sum, and that starts the wait
  // afresh. The press right after it adds nothing. For s3 the early "allow" is passed over as
  // well, while the refusal straight after it goes out at once.
  await comes("s2", "付 8,000 元");
  await pressAt(page, allow);
  await comes("s3");
  await pressAt(page, allow);
  await pressAt(page, page.getByRole("button", { name: "终止" }));
  await expect.poll(choices).toEqual([
    { id: "s2", choice: "allow" },
    { id: "s3", choice: "terminate" },
  ]);
});

test("the second half of a double click on the question doesn't stop what it has allowed", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  const screen = { id: "s1", state: "asking", title: "给妈妈约体检", what: "打开微信", shown: true };
  await daemon.overrule({ path: STATE, body: { enabled: true, screen } });
  await openWindow(page);
  await page.getByRole("button", { name: "允许" }).waitFor();
  // From here on time passes only as the test lets it.
  await page.clock.pauseAt(Date.now() + 3000);
  await page.getByRole("button", { name: "允许" }).click();
  const choices = async () =>
    (await daemon.requests("/api/float/screen")).map(({ body }) => (body as { choice: string }).choice);
  await expect.poll(choices).toEqual(["allow"]);
  await daemon.overrule({ path: STATE, body: { enabled: true, screen: { ...screen, state: "operating" } } });
  const stop = page.getByRole("button", { name: "停", exact: true });
  await expect(async () => {
    await page.clock.runFor(100);
    await expect(stop).toBeVisible({ timeout: 2000 });
  }).toPass();
  // clickCount 2 makes the browser report this as the second press of a double click. It lands on
  // the stop button that has taken the place of the question and must do nothing. The plain click
  // below, on the same button, has to count.
  await stop.hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await choices()).toEqual(["allow"]);
  await stop.click();
  await expect.poll(choices).toEqual(["allow", "stop"]);
});

test("the host learns where there is something to see", async ({ page, daemon }) => {
  await daemon.overrule({ path: STATE, body: { enabled: true } });
  await openWindow(page);
  await expect(page.locator(".idle")).toBeVisible();
  await expect
    .poll(async () => (await shapes(page)).at(-1))
    .toBe('float-shape:{"w":70,"h":54,"cw":70,"ch":54,"rects":[[10,10,46,30,15]]}');
  // Two more reads of an unchanged state must add no shape, so the host is told when the outline
  // changes and not at every read.
  const before = (await shapes(page)).length;
  await readAgain(daemon);
  expect(await shapes(page)).toHaveLength(before);
});

test("what pops up is cut out where it will stand", async ({ page }) => {
  await openWindow(page, { query: "?demo=asks" });
  const bubble = page.locator(".bubble");
  await expect(bubble).toBeVisible();
  // The box is measured after its animations have finished, because while they run it is still on
  // its way. The shape sent to the host has to name the final place, and its first number is the
  // left edge, rounded to whole pixels.
  const { x } = await bubble.evaluate(async (it) => {
    await Promise.all(it.getAnimations().map(({ finished }) => finished));
    return it.getBoundingClientRect();
  });
  const [shape] = (await shapes(page)).slice(-1);
  expect(JSON.parse(shape!.replace("float-shape:", "")).rects[0][0]).toBe(Math.round(x));
});

test("a press opens, a pull carries, and a stop stops once", async ({ page, daemon }) => {
  const running = [item("m7", "车票"), item("m3", "宽带")];
  await daemon.overrule({ path: STATE, body: { enabled: true, running } });
  await openWindow(page);
  const pill = page.locator(".pill");
  await expect(pill).toContainText("在办：车票");
  await asked(page);
  await pill.getByText("车票").click();
  expect(await asked(page)).toEqual(["float-open:#/matters/m7"]);
  // The press begins on the very text that opened the matter a moment ago. Because the pointer
  // moves before it is let go, the host hears of a drag and of nothing else: no "float-open" may
  // follow the release.
  await pill.getByText("车票").hover();
  await page.mouse.down();
  await page.mouse.move(0, 0, { steps: 4 });
  await page.mouse.up();
  expect(await asked(page)).toEqual(["float-drag"]);
  await page.getByRole("button", { name: "共 2 件" }).click();
  const second = page.locator(".list > div").nth(1);
  // Both halves of the double click hit the stop button of the second matter, and one request may
  // come of them.
  await second.getByRole("button").dblclick();
  await expect(second).toContainText("正在停：宽带…");
  await expect.poll(() => daemon.requests("/api/matters/m3/change")).toHaveLength(1);
  await daemon.overrule({ path: "/api/matters/m7/change", status: 500, body: { error: "磁盘满了" } });
  await pill.getByRole("button", { name: "停下这件事" }).click();
  await expect(page.getByRole("alert").first()).toHaveText("没停下：磁盘满了");
});

test("nobody says that a matter goes on when the answer to its stop got lost", async ({ page, daemon }) => {
  await page.clock.install();
  await daemon.overrule({ path: STATE, body: { enabled: true, running: [item("m7", "车票")] } });
  // A gateway's page instead of JSON: the answer doesn't tell whether the daemon has stopped the
  // matter. The window can only go by the next states it reads, and these still list the matter as
  // running.
  await daemon.overrule({ path: "/api/matters/m7/change", status: 504, text: "<html>" });
  await openWindow(page);
  const pill = page.locator(".pill");
  // The wait is set up before the press, since an answer that came earlier than the wait would be
  // missed.
  const isAnswered = page.waitForResponse("**/api/matters/m7/change");
  await pill.getByRole("button", { name: "停下这件事" }).click();
  await isAnswered;
  await laterAnswer(page);
  await expect(pill).toContainText("正在停：车票…");
  // First the window holds on to "stopping", then time passes and it returns to what the state
  // says. There is no alert, because nothing has shown that the stop failed.
  await asTimePasses(page, () => pill.textContent()).toContain("在办：车票");
  await expect(page.getByRole("alert")).toHaveCount(0);
});

test("only what is new pops up, and goes by itself when nothing waits", async ({ page, daemon }) => {
  await page.clock.install();
  await daemon.overrule({ path: STATE, body: { enabled: true } });
  const waiting = (...ids: string[]) => ({
    items: ids.map((id) => ({ id, title: "搬家", ask: "选 哪\n一家？", question_id: id })),
  });
  // Served once, at the opening: q1 is waiting already and so pops up nothing. The next list has
  // q1 and q2, and the bubble is for q2, the one that wasn't there before.
  await daemon.overrule({ path: "/api/matters/you", body: waiting("q1"), times: 1 });
  await openWindow(page);
  await expect(page.locator(".idle")).toBeVisible();
  await expect(page.locator(".bubble")).toHaveCount(0);
  await daemon.overrule({ path: "/api/matters/you", body: waiting("q1", "q2"), times: 1 });
  // 15 seconds are enough for the list to be read again, and the 9 seconds after that for the
  // bubble to go without a press.
  await page.clock.runFor(15_000);
  await expect(page.locator(".bubble")).toHaveText("搬家：选 哪 一家？");
  await page.clock.runFor(9000);
  await expect(page.locator(".bubble")).toHaveCount(0);
});

test("on a phone whose Vozud lives elsewhere, the centre's matters are stopped there", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  // A matter of this machine is laid down beside the one of the centre. With node set, the pill
  // has to show the centre's, and its stop goes to the host as "float-stop:c1" instead of to the
  // daemon here.
  await daemon.overrule({ path: STATE, body: { enabled: true, running: [item("x", "不是这里的")] } });
  await daemon.overrule({ path: "/api/float/state?scope=center", body: { running: [item("c1", "订餐")] } });
  await openWindow(page, { node: true });
  await expect(page.locator(".pill")).toContainText("订餐");
  await asked(page);
  const stop = page.getByTitle("停下这件事（暂停，不删）");
  await stop.click();
  expect(await asked(page)).toEqual(["float-stop:c1"]);
  // While the stop is under way the button takes no second press. The state goes on listing c1, so
  // after ten seconds the button is open again, and the same request goes to the host once more.
  await expect(stop).toBeDisabled();
  // It didn't get there.
  await page.clock.runFor(10_000);
  await stop.click();
  expect(await asked(page)).toEqual(["float-stop:c1"]);
  // Matters of this machine are only read.
  const changed = (await daemon.requests("/api/matters/*")).filter(({ method }) => method !== "GET");
  expect(changed).toEqual([]);
});
