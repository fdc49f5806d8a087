// The connection breaks just as the daemon has done what its owner asked for. The page shows how things stand then, and
// nothing is done twice.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, desktop, expect, laterAnswer, phone, test } from "./panel";

/**
 * The daemon carries the request out and the connection breaks before the answer, so the page sees
 * an error for something that was done. It holds for one POST: reads of the same path still work,
 * which is how the page finds out, and a second POST would get through and be counted.
 */
const lose = (daemon: Daemon, path: string) =>
  daemon.overrule({ method: "POST", path, after: true, cut: true, times: 1 });
/**
 * Reads of the same address are left out, so the number tells how often something was asked to be
 * done.
 */
const sent = async (daemon: Daemon, path: string) =>
  (await daemon.requests(path)).filter(({ method }) => method === "POST").length;
const item = (page: Page, name: string) => page.getByRole("group", { name, exact: true });
const chosen = (page: Page, name: string) => item(page, name).locator("[aria-current]");
const toast = (page: Page) => page.locator(".toast");

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    // The same section is a link on the phone and a button on the desktop, hence the role that
    // depends on the layout.
    const openSettings = async (page: Page) => {
      await page.goto("/#/me/settings/vozud");
      await page.getByRole(layout === "phone" ? "link" : "button", { name: "办事方式" }).click();
      await page.getByRole("button", { name: "动作", exact: true }).click();
    };
    const choose = (page: Page, name: string, choice: string) =>
      item(page, name).getByRole("button", { name: choice }).click();

    test("how much the Vozud may do is shown as it holds", async ({ page, daemon }) => {
      await openSettings(page);
      await lose(daemon, "/api/agency/item");
      await choose(page, "删除文件", "直接办");
      await expect(chosen(page, "删除文件")).toHaveText("直接办");
      await lose(daemon, "/api/agency");
      await choose(page, "办事方式", "都先问我");
      // With "ask me about everything" the list of single actions has no say, and inert takes it
      // out of reach. Going back to the list must make it usable again.
      await expect(page.locator("[data-dim=act]")).toHaveAttribute("inert", "");
      // The broken answer was used up by the choice before, so this one goes through as usual.
      await choose(page, "办事方式", "按清单问");
      await expect(page.locator("[data-dim=act]")).not.toHaveAttribute("inert", "");
      await expect(toast(page)).toHaveCount(0);

      // Changed on another device: what is shown holds no more, and can be chosen again.
      await page.request.post("/api/agency/item", { data: { id: "delete", decide: "deny" } });
      await choose(page, "删除文件", "直接办");
      // Three requests: the first choice, the one from the other device, and the second choice.
      // The last shows that pressing what the page already marks as chosen is still sent, since it
      // may no longer be what the daemon holds.
      await expect.poll(() => sent(daemon, "/api/agency/item")).toBe(3);
      await page.reload();
      // On the desktop the section has to be opened again after a reload, while the phone comes
      // back to it by its address.
      if (layout === "desktop") await page.getByRole("button", { name: "办事方式" }).click();
      await page.getByRole("button", { name: "动作", exact: true }).click();
      await expect(chosen(page, "删除文件")).toHaveText("直接办");
    });

    test("leave that was taken back on another device stays away", async ({ page, daemon }) => {
      await openSettings(page);
      await daemon.overrule({
        method: "POST",
        path: "/api/agency/item",
        after: true,
        held: true,
        cut: true,
        times: 1,
      });
      // The daemon has carried this out, but its answer is held and will then break off. That
      // leaves time for the other device to forbid the same thing before the page learns that
      // anything went wrong.
      await choose(page, "花钱", "直接办");
      await expect.poll(() => sent(daemon, "/api/agency/item")).toBe(1);
      // What the other device sends.
      await page.request.post("/api/agency/item", { data: { id: "spend", decide: "deny" } });
      await daemon.release();
      await expect(toast(page)).toContainText("没改成");
      await expect(chosen(page, "花钱")).toHaveText("不许");
      // One request from the page and one from the other device. A third would be the page sending
      // its choice again, which would overwrite the newer "deny".
      expect(await sent(daemon, "/api/agency/item")).toBe(2);
    });

    test("of two answers to a suggestion the last one holds", async ({ page, daemon }) => {
      const path = "/api/matters/m10";
      await page.goto("/#/matters/m10");
      const answer = (name: string) => page.locator(".matter").getByRole("button", { name, exact: true });
      await answer("不要").waitFor();
      const read = async () => (await daemon.requests(path)).length;
      const before = await read();
      // How things stand is read before anything is sent.
      await daemon.overrule({ method: "GET", path, held: true });
      // This answer begins with a read, and the read is held, so nothing has been sent yet when
      // the second answer is given. Once the read goes on, the second is the one that is sent.
      await answer("不要").click();
      await expect.poll(read).toBeGreaterThan(before);
      await answer("转正").click();
      await daemon.clear();
      const sent = async () => (await daemon.requests(`${path}/change`)).map(({ body }) => body);
      await expect.poll(sent).toEqual([{ intent: "promote" }]);
      await expect(answer("转正")).toHaveCount(0);
      // Counted again after the button has gone, so that a first answer sent late would show up
      // here.
      expect(await sent()).toHaveLength(1);
    });

    test("nothing is shown that nobody can vouch for", async ({ page, daemon }) => {
      await openSettings(page);
      // Here the broken answer has no limit, and the read fails as well. The page knows neither
      // from the answer nor from a look at the settings what holds, so it marks no choice at all
      // instead of the old or the new one.
      await daemon.overrule({ method: "POST", path: "/api/agency/item", after: true, cut: true });
      await daemon.overrule({ method: "GET", path: "/api/agency", status: 500, body: { error: "读不到" } });
      await choose(page, "删除文件", "直接办");
      await expect(toast(page)).toContainText("不知道办成没有");
      await expect(chosen(page, "删除文件")).toHaveCount(0);
      // Afterwards the retry only has to read: the choice was carried out the first time, and the
      // page now shows it.
      await daemon.clear();
      await page.getByRole("button", { name: "重试" }).click();
      await expect(chosen(page, "删除文件")).toHaveText("直接办");
    });

    test("an exception is there once, and is gone once", async ({ page, daemon }) => {
      await openSettings(page);
      await lose(daemon, "/api/agency/exception");
      await page.getByRole("button", { name: "加例外" }).click();
      const text = page.getByLabel("例外", { exact: true });
      await text.fill("给老客户报价直接发");
      await text.press("Enter");
      const rule = page.locator("[data-dim=object] p", { hasText: "给老客户报价直接发" });
      await expect(rule).toHaveCount(1);
      await expect(text, "its form is closed").toHaveCount(0);
      expect(await sent(daemon, "/api/agency/exception")).toBe(1);
      // The star stands for the id of the exception, which the daemon has given and the test
      // doesn't know. Taking it away is lost on its way back just like adding it.
      await lose(daemon, "/api/agency/exception/*");
      await rule.getByRole("button", { name: "去掉" }).click();
      await expect(rule).toHaveCount(0);
      await expect(toast(page)).toHaveCount(0);
    });

    test("a matter is steered once, with what its owner wrote", async ({ page, daemon }) => {
      await page.goto("/#/matters/m7");
      const matter = page.locator(".matter");
      await expect(matter.getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
      for (const [action, note, says] of [
        ["改要求", "改坐下午的车", "改要求：改坐下午的车"],
        ["暂停", "等陈屿回来", "已暂停：等陈屿回来"],
      ]) {
        await page.getByTitle("更多").last().click();
        await page.getByRole("menuitem", { name: action }).click();
        await page.locator("#mtp-note").fill(note!);
        // Laid down anew for each action, since each use takes one. The POSTs to this matter add
        // up to three at the end: the new requirement, the pause and the deletion, none of them
        // repeated.
        await lose(daemon, "/api/matters/m7/change");
        await matter.getByRole("button", { name: action === "暂停" ? "确定" : "发送" }).click();
        await expect(matter).toContainText(says!);
        await expect(page.locator("#mtp-note")).toHaveCount(0);
      }
      await lose(daemon, "/api/matters/m7/delete");
      await page.getByTitle("更多").last().click();
      await page.getByRole("menuitem", { name: "删除" }).click();
      await matter.getByRole("button", { name: "确定" }).click();
      await expect(matter.getByRole("heading", { name: "周六徒步的车票" })).toHaveCount(0);
      await expect(toast(page)).toHaveCount(0);
      expect(await sent(daemon, "/api/matters/m7/*")).toBe(3);
    });

    test("a stop goes out again while the first one hangs", async ({ page, daemon }) => {
      await page.clock.install();
      await page.goto("/#/wiki");
      await daemon.play("screen.ask", { title: "给妈妈约体检", what: "打开挂号页" });
      const bar = page.locator("#ab-screen");
      await bar.getByRole("button", { name: "允许" }).click();
      const stop = bar.getByRole("button", { name: "停" });
      await expect(stop).toBeVisible();
      // The first stop gets no answer at all, which is different from a failure: nothing tells the
      // page to let go. After 1.5 seconds the button has to work again all the same, and the
      // second stop is the one that empties the bar.
      await daemon.overrule({ path: "/api/screen/decide", hang: true, times: 1 });
      await stop.click();
      // "Allow" goes to the same address, so the requests are told apart by their choice.
      const stops = async () =>
        (await daemon.requests("/api/screen/decide")).filter(
          ({ body }) => (body as { choice: string }).choice === "stop",
        );
      await expect.poll(stops).toHaveLength(1);
      await page.clock.fastForward(1500);
      await stop.click();
      await expect(bar).toHaveText("");
    });
  });
}

test("what needs no word is decided once", async ({ page, daemon }) => {
  await page.goto("/#/matters/m5");
  // Three kinds of decision that go out at one press, without a note: on a matter, on a suggestion
  // and on a group. Each loses its answer, and each must still make its button go after a single
  // POST.
  const decisions = [
    { button: page.locator(".matter").getByRole("button", { name: "确认" }), path: "/api/matters/m5/change" },
    { button: page.getByRole("button", { name: "转正" }), path: "/api/matters/m10/change" },
    { button: page.getByRole("button", { name: "归组" }), path: "/api/matter-groups/g1" },
  ];
  for (const { button, path } of decisions) {
    await lose(daemon, path);
    await button.click();
    await expect(button).toHaveCount(0);
    expect(await sent(daemon, path)).toBe(1);
  }
  await expect(page.locator(".matter-failed, .toast")).toHaveCount(0);
});

test("a rule that comes of an approval is kept once", async ({ page, daemon }) => {
  await page.goto("/#/s/vozud:everything");
  const letter = page.locator("[data-ask-slot] .question-card");
  await lose(daemon, "/api/agency/learn");
  await letter.getByRole("button", { name: "直接办" }).click();
  await expect(letter).toContainText("已记成例外：给物业回信");
  await expect(toast(page)).toHaveCount(0);
  // Counted at the daemon and not on the page: a page that shows the sentence once proves nothing
  // about a rule that was stored twice.
  const { exceptions } = await (await page.request.get("/api/agency")).json();
  const rules = (exceptions as { text: string }[]).filter(({ text }) => text === "给物业回信");
  expect(rules).toHaveLength(1);
});

test("a pause that takes its time is no failure", async ({ page, daemon }) => {
  const path = "/api/matters/m7";
  await page.clock.install();
  await page.goto("/#/matters/m7");
  const matter = page.locator(".matter");
  await matter.getByTitle("更多").click();
  await page.getByRole("menuitem", { name: "暂停" }).click();
  // How the matter stood before the pause. Served again below, it makes the daemon look as if it
  // hadn't paused yet, although the request was carried out and only its answer got lost.
  const before = await (await page.request.get(path)).json();
  await lose(daemon, `${path}/change`);
  await daemon.overrule({ method: "GET", path, body: before });
  await matter.getByRole("button", { name: "确定" }).click();
  await expect.poll(() => sent(daemon, `${path}/change`)).toBe(1);
  // Seven seconds go by one at a time, and after each the page can take in what it has read. A
  // single leap of seven seconds wouldn't give it those separate looks. Through all of them the
  // old state must be shown as a pause under way and not as a failure.
  for (let seconds = 0; seconds < 7; seconds++) {
    await page.clock.runFor(1000);
    await laterAnswer(page);
  }
  await expect(matter).toContainText("正在暂停，停下手上这一轮…");
  await daemon.clear();
  await asTimePasses(page, () => matter.getByText("已暂停").count()).toBeGreaterThan(0);
  await expect(page.locator(".matter-failed, .toast")).toHaveCount(0);
});

test("nobody claims to know about a letter that belongs to no matter", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/s/vozud:everything");
  const letter = page.locator("[data-ask-slot] .question-card");
  await letter.getByRole("button", { name: "改了再发" }).click();
  await letter.getByLabel("改了再发").fill("水表读数是 1186。");
  // The answer gets lost as in the tests above, but there is no matter whose history could tell
  // what became of it. So the page has to say that it doesn't know, and to keep the text for its
  // owner.
  await lose(daemon, "/api/asks/q4/approve");
  await letter.getByRole("button", { name: "发", exact: true }).click();
  await asTimePasses(page, () => letter.innerText()).toContain("不知道你写的发出去没有");
  await expect(letter.getByLabel("你写的")).toHaveValue("水表读数是 1186。");
});

test("the floating window stops again what goes on", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  const screen = { id: "s1", state: "operating", title: "给妈妈约体检", what: "打开微信", shown: true };
  await daemon.overrule({ path: "/api/float/state?from=float", body: { enabled: true, screen } });
  // No limit is given, so the second stop hangs like the first. The screen is marked as shown,
  // which means that the requests counted below are stops.
  await daemon.overrule({ path: "/api/float/screen", hang: true });
  await page.clock.install();
  await page.goto("/float.html");
  const stop = page.getByRole("button", { name: "停", exact: true });
  // Each stop must go out although the one before is still unanswered, so the count grows from 1
  // to 2. The 1.5 seconds in between are what the button needs to take another press.
  for (const times of [1, 2]) {
    await stop.click();
    await expect.poll(() => daemon.requests("/api/float/screen")).toHaveLength(times);
    await page.clock.fastForward(1500);
  }
});
