// Coming into a group by its link, and what the form of a new group says about what is missing in it.

import type { Page } from "@playwright/test";
import { desktop, expect, phone, test } from "./panel";

/**
 * The id is filled with zeros to 32 characters: the part up to "id=" is 18 long, so the whole is
 * padded to 50, which is "public1" and 25 zeros.
 */
const OPEN = "quazel://group?id=public1".padEnd("quazel://group?id=".length + 32, "0");

async function begin(page: Page, what: string): Promise<void> {
  await page.goto("/#/chat");
  await page
    .getByTitle(/发起群聊|加好友/)
    .first()
    .click();
  await page.getByText(what, { exact: true }).click();
}

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("friends are ticked one after the other where they stand", async ({ page }) => {
      await begin(page, "发起群聊");
      const friends = page.locator(".grp-pick");
      // A trial click does all the waiting of a real one without clicking, so the places measured
      // next belong to a list that has come to rest.
      await friends.nth(3).click({ trial: true });
      // Those that can be seen.
      const places = await friends.evaluateAll((all) =>
        all.flatMap((one) => {
          const { left, top, height } = one.getBoundingClientRect();
          // A point outside the window or under something else yields null or a foreign element,
          // and that friend is left out.
          const [x, y] = [left + 60, top + height / 2];
          return one.contains(document.elementFromPoint(x, y)) ? [[x, y] as const] : [];
        }),
      );
      expect(places.length).toBeGreaterThan(2);
      // Bare mouse clicks neither scroll nor look the row up again. If a tick moved the list, a
      // later click would hit another friend and the count would be wrong.
      for (const [x, y] of places) await page.mouse.click(x, y);
      await expect(friends.locator(":checked")).toHaveCount(places.length);
    });

    test("whoever has applied isn't told that it failed because the answer got lost", async ({
      page,
      daemon,
    }) => {
      await begin(page, "加入群");
      const form = page.locator(".grp-form");
      await form.getByLabel("群链接").fill(`进来吧（${OPEN}），群里见`);
      await form.getByRole("button", { name: "解析群卡" }).click();
      await daemon.overrule({ path: "/api/a2a/groups/apply", after: true, cut: true, times: 1 });
      await form.getByRole("button", { name: "加入（该群自动通过）" }).click();
      await expect(page.getByText(/^已申请加入/)).toBeVisible();
      await expect(form).toHaveCount(0);
      // One request in all, so the lost answer didn't make the page apply again.
      expect(await daemon.requests("/api/a2a/groups/apply")).toHaveLength(1);
    });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  for (const [what, name, missing, submits] of [
    ["发起群聊", "群名", "群名不能为空", "建群并发出邀请"],
    ["创建 Agent", "名字（即 @点名词，创建后不可改）", "名字不能为空", "创建"],
  ] as const)
    test(`the button says “${missing}” until a name stands there`, async ({ page }) => {
      await begin(page, what);
      const sheet = page.locator(".m-sheet");
      await sheet.getByRole("button", { name: submits, exact: true }).click();
      await expect(sheet.getByRole("button", { name: missing })).toBeVisible();
      const field = sheet.getByLabel(name, { exact: true });
      // The phone has to bring the field into sight after the refused click, not just rename the
      // button.
      await expect(field).toBeInViewport();
      await field.fill("周三夜跑");
      await expect(sheet.getByRole("button", { name: submits, exact: true })).toBeVisible();
      await expect(sheet).not.toContainText(missing);
    });
});
