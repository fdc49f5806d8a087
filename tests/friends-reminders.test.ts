// The card about friends who wait for a word of the owner's own, and the dialog that answers them from there.

import { desktop, expect, phone, test } from "./panel";

const LIN = "linwan0000000000000000";
const CHEN = "chenyu0000000000000000";

// Every test below is registered twice, once for each layout, so its locators have to hold on
// both.
for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("an answer in the owner's own words outlives a slip, and reaches its friend once", async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/chat/__vozud__?conv=everything");
      const card = page.locator(`.dmr-one[data-peer="${LIN}"]`);
      const answer = card.getByRole("button", { name: "一键回复" });
      const field = page.getByRole("textbox", { name: "回复 林晚" });
      await answer.click();
      // Some text must be in the field before it is written over, which shows that the dialog has
      // finished filling it.
      await expect(field).toHaveValue(/./);
      await field.fill("三点见，我带伞");
      await page.keyboard.press("Escape");
      await expect(field).toHaveCount(0);
      await answer.click();
      await expect(field).toHaveValue("三点见，我带伞");
      // The height is taken before sending. A card that vanished or shrank above this one would
      // move it, and the comparison below would fail.
      const place = (await card.boundingBox())!.y;
      // The second click must not send the answer again.
      await page.locator("#dmr-send").dblclick();
      await expect(card.getByText("已回复")).toBeVisible();
      await expect(answer).toBeHidden();
      expect((await card.boundingBox())!.y, "the others are where they were").toBe(place);
      // The requests are picked by the end of their path and not by friend, so an answer sent to
      // somebody else would show as well. The list must match in length too.
      const sent = (await daemon.requests()).filter(({ path }) => path.endsWith("/send"));
      expect(sent).toMatchObject([
        { path: `/api/a2a/conversations/${LIN}/send`, body: { body: "三点见，我带伞" } },
      ]);
    });

    test("whoever has answered elsewhere hears of it before they answer again", async ({ page }) => {
      await page.goto("/#/chat/__vozud__?conv=everything");
      const card = page.locator(`.dmr-one[data-peer="${LIN}"]`);
      const answer = card.getByRole("button", { name: "一键回复" });
      await expect(answer).toBeVisible();
      await page.clock.install();
      // The answer goes straight to the daemon, so the page still offers the button and has to
      // find out when it is pressed.
      await page.request.post(`/api/a2a/conversations/${LIN}/send`, { data: { body: "三点见" } });
      await page.clock.fastForward(10_000);
      await answer.click();
      await expect(page.getByText("你已经在别处回过 TA 了")).toBeVisible();
      await expect(card.getByText("已回复")).toBeVisible();
    });

    test("also when their answer is open already", async ({ page }) => {
      await page.goto("/#/chat/__vozud__?conv=everything");
      await page.locator(`.dmr-one[data-peer="${LIN}"]`).getByRole("button", { name: "一键回复" }).click();
      await expect(page.getByRole("textbox", { name: "回复 林晚" })).toHaveValue(/./);
      await page.clock.install();
      await page.request.post(`/api/a2a/conversations/${LIN}/send`, { data: { body: "三点见" } });
      // The page was in sight all the time, with nobody there.
      await page.clock.fastForward(150_000);
      // Shift types nothing. It only shows that somebody is there again, and the open answer stays
      // as it was.
      await page.keyboard.press("Shift");
      await expect(page.getByText("你已经在别处回过 TA 了")).toBeVisible();
    });

    test("a second answer doesn't leave before they have heard of the first", async ({ page, daemon }) => {
      const path = `/api/a2a/conversations/${LIN}/send`;
      await page.goto("/#/chat/__vozud__?conv=everything");
      await page.locator(`.dmr-one[data-peer="${LIN}"]`).getByRole("button", { name: "一键回复" }).click();
      const field = page.getByRole("textbox", { name: "回复 林晚" });
      await expect(field).toHaveValue(/./);
      await field.fill("四点见");
      await page.clock.install();
      await page.request.post(path, { data: { body: "三点见" } });
      await page.clock.fastForward(10_000);
      await page.locator("#dmr-send").click();
      await expect(page.getByRole("dialog").getByText("你已经在别处回过 TA 了")).toBeVisible();
      await expect(field).toHaveValue("四点见");
      // This one is the test's own 三点见. The owner's 四点见 was kept in the field, and only a second
      // press, made after the notice, sends it.
      expect(await daemon.requests(path)).toHaveLength(1);
      await page.locator("#dmr-send").click();
      await expect(field).toHaveCount(0);
      expect(await daemon.requests(path)).toHaveLength(2);
    });

    test("it is certain when a conversation is handed back, also without an answer", async ({
      page,
      daemon,
    }) => {
      await page.goto(`/#/chat/${CHEN}`);
      // The button is found by its accessible name, which begins with the question, while its
      // visible text begins with the time chosen. So the same locator still holds after the choice
      // has changed.
      const chosen = page.getByRole("button", { name: /^多久没说话自动交回分身/ });
      await chosen.click();
      // With after, the daemon stores the choice before the connection is cut. The page gets no
      // answer and must still come to show 24 小时.
      await daemon.overrule({ path: "/api/a2a/friends/local", cut: true, after: true, times: 1 });
      await page.getByText("24 小时", { exact: true }).click();
      await expect(chosen).toHaveText(/^24 小时/);
      // Here the request is cut without being carried out, and not just once. The page has to say
      // that saving failed and go back to 24 小时, which is what is stored.
      await daemon.overrule({ path: "/api/a2a/friends/local", cut: true });
      await chosen.click();
      await page.getByText("2 小时", { exact: true }).click();
      await expect(page.getByText("保存失败：连不上澄枢")).toBeVisible();
      await expect(chosen).toHaveText(/^24 小时/);
    });

    test("a reply whose dialog and connection are gone has still been sent, and nobody sends another", async ({
      page,
      daemon,
    }) => {
      const path = `/api/a2a/conversations/${LIN}/send`;
      // The reply is carried out first, its answer is held, and on release the connection breaks
      // instead of answering. In between, the test closes the dialog and opens it again.
      await daemon.overrule({ path, after: true, held: true, cut: true });
      await page.goto("/#/chat/__vozud__?conv=everything");
      const answer = page.locator(`.dmr-one[data-peer="${LIN}"]`).getByRole("button", { name: "一键回复" });
      const field = page.getByRole("textbox", { name: "回复 林晚" });
      await answer.click();
      await field.fill("三点见，我带伞");
      await page.locator("#dmr-send").click();
      await page.keyboard.press("Escape");
      await expect(field).toHaveCount(0);
      await answer.click();
      await expect(field).toHaveValue("三点见，我带伞");
      // The reopened dialog knows of the reply under way. A button that could be pressed here
      // would send the same words twice.
      await expect(page.getByRole("button", { name: "发送中…" })).toBeDisabled();
      await daemon.release();
      await expect(page.getByText("已发给 林晚")).toBeVisible();
      await expect(field).toHaveCount(0);
      await expect(answer).toBeHidden();
      // The page must have learned in some other way than by sending again that the reply had
      // arrived.
      expect(await daemon.requests(path)).toHaveLength(1);
    });
  });
}
