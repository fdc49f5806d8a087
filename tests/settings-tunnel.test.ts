// Remote access: claiming a name, switching it on and off, and what the card says about it.

import type { Page } from "@playwright/test";
import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import { expect, phone, readIsOver, spell, test } from "./panel";

const toggle = (page: Page) => page.getByRole("switch", { name: "开启远程访问" });
const handle = (page: Page) => page.getByLabel("你的网址名称（handle）");
const address = (page: Page) => page.locator("#tunnel-address");
const verdict = (page: Page) => page.locator("#tunnel-check");
const saved = (page: Page) => page.locator("#tunnel-saved");
/**
 * An exact name keeps a short word such as 保存 or 关闭 from matching longer button names that contain
 * it.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
/** Saves what ends the address that others have links to, and says yes to that. */
async function saveAnyway(page: Page): Promise<void> {
  await press(page, "保存");
  const question = page.getByRole("dialog");
  await expect(question).toContainText("已经发给别人的链接会一起失效：分享的应用、你的主页。");
  // The button that agrees is the last one. Its wording isn't needed here, because the question
  // was checked just before.
  await question.getByRole("button").last().click();
}

/**
 * Waiting for the stored name means the state has arrived. Text typed earlier could be overwritten
 * by it.
 */
async function open(page: Page): Promise<void> {
  await page.goto("/#/me/settings/account");
  await expect(handle(page)).toHaveValue("acheng");
}

// The empty layout overrides nothing, so the desktop round runs with the settings the tests have
// anyway.
for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a free name is claimed, and the tunnel finds its relay", async ({ page, daemon }) => {
      await open(page);
      await expect(address(page)).toContainText("● 已连接");
      await handle(page).fill("Xiao Cheng_2");
      // Capitals become small, and the space and the underscore are dropped: "Xiao Cheng_2" turns
      // into "xiaocheng2" in the field itself, before anything is checked or saved.
      await expect(handle(page)).toHaveValue("xiaocheng2");
      await press(page, "检查可用");
      await expect(verdict(page)).toHaveText("✓ 可用");

      await saveAnyway(page);
      await expect(saved(page)).toHaveText("已保存，正在连接…");
      await expect(address(page)).toContainText("● 连接中…");
      // What the owner types meanwhile stays when the state is read again.
      await handle(page).fill("next");
      await daemon.wait(2000);
      await expect(address(page)).toContainText("● 已连接");
      // The link shows the saved name and not "next", which has only been typed.
      await expect(page.getByRole("link", { name: "https://xiaocheng2.relay.example" })).toBeVisible();
      await expect(handle(page)).toHaveValue("next");
    });

    test("access that was shut on another device stays shut", async ({ page }) => {
      await open(page);
      // This request goes past the open page, which therefore still shows the switch as on.
      await page.request.post("/api/tunnel", { data: { enabled: false, handle: "acheng" } });
      await handle(page).fill("next");
      await saveAnyway(page);
      await expect(saved(page)).toHaveText("已保存（已关闭）");
      await expect(toggle(page)).not.toBeChecked();
      const stored = await (await page.request.get("/api/tunnel")).json();
      // Only the name was changed here, so saving it must not send the outdated switch along and
      // open the access again.
      expect(stored).toMatchObject({ enabled: false, handle: "next" });
    });

    test("switched off, nobody else gets in, and the address is gone", async ({ page, daemon }) => {
      await open(page);
      await toggle(page).uncheck();
      const unsaved = page.locator(".setting-row", { has: toggle(page) }).getByText("还没保存");
      await expect(unsaved).toBeVisible();
      await page.goto("/#/me");
      await expect(page.locator(".toast")).toHaveText("远程访问还开着：关了没保存");
      await open(page);
      // The change was never saved, so coming back shows the stored state, and the switch has to
      // be flipped a second time.
      await expect(toggle(page)).toBeChecked();
      await toggle(page).uncheck();
      // Reads of the same path are allowed. What must be missing is a POST, since neither flipping
      // the switch nor leaving the page may save anything.
      expect(await daemon.requests("/api/tunnel")).not.toContainEqual(
        expect.objectContaining({ method: "POST" }),
      );
      await saveAnyway(page);
      await expect(unsaved).toHaveCount(0);
      await expect(saved(page)).toHaveText("已保存（已关闭）");
      await expect(address(page)).toBeEmpty();
      await page.reload();
      await expect(toggle(page)).not.toBeChecked();
    });
  });
}

test("the name is checked as it stands, whatever is typed meanwhile", async ({ page, daemon }) => {
  await open(page);
  // Taken, malformed, already the owner's and empty: each gets its own answer, and the one before
  // it has to be replaced.
  for (const [name, says] of [
    ["linwan", "✗ 已被别人占用，换一个吧"],
    ["-", "✗ 名称格式不对"],
    ["acheng", "✓ 这个已经是你的"],
    ["", "请先填名称"],
  ] as const) {
    await handle(page).fill(name);
    await press(page, "检查可用");
    await expect(verdict(page)).toHaveText(says);
  }
  await daemon.overrule({ path: "/api/tunnel/check", body: { state: "free" }, held: true });
  await handle(page).fill("free");
  const answered = readIsOver(page, "/api/tunnel/check");
  await press(page, "检查可用");
  // The answer for "free" is still held while the field moves on to "other". Shown now, it would
  // vouch for a name that was never checked.
  await handle(page).fill("other");
  await daemon.release();
  await answered;
  await expect(verdict(page)).toBeEmpty();
});

test("typing in the middle of the name leaves the caret there", async ({ page }) => {
  await open(page);
  await handle(page).press("Home");
  await page.keyboard.type("My ");
  // "My " becomes "my" at the front, and the next letter has to follow it: "myxacheng". If
  // cleaning the text sent the caret to the end, the result would be "myachengx".
  await page.keyboard.type("x");
  await expect(handle(page)).toHaveValue("myxacheng");
});

test("the name can be typed while an input method is on", async ({ page }) => {
  await open(page);
  await handle(page).selectText();
  // The spelling contains a space, which the field otherwise drops. Rewriting the text before a
  // word is chosen would disturb the input method.
  const word = await spell(page, "xiao lin");
  await word.choose("xiaolin");
  await expect(handle(page)).toHaveValue("xiaolin");
  // Of "二 B" only the letter is allowed in a name, and it is made small, so "xiaolin" grows by a
  // single "b".
  await (await spell(page, "er")).choose("二 B");
  await expect(handle(page)).toHaveValue("xiaolinb");
});

test("quick saves end in the last one", async ({ page, daemon }) => {
  await open(page);
  // The delay leaves time to flip the switch back and save again while the first save may still be
  // unanswered.
  await daemon.overrule({ path: "/api/tunnel", method: "POST", delay: 200 });
  await toggle(page).uncheck();
  await saveAnyway(page);
  await toggle(page).check();
  await expect(address(page)).toBeEmpty();
  // Turning access on with the same name breaks no links, so no question is expected here and
  // `saveAnyway` would wait for one in vain.
  await press(page, "保存");
  await expect(saved(page)).toHaveText("已保存，正在连接…");
  await expect(toggle(page)).toBeChecked();
  await page.reload();
  await expect(toggle(page)).toBeChecked();
});

test("a save that fails shows what is stored", async ({ page, daemon }) => {
  await open(page);
  await daemon.overrule({ path: "/api/tunnel", method: "POST", status: 500, body: { error: "中继忙" } });
  await toggle(page).uncheck();
  await saveAnyway(page);
  await expect(saved(page)).toHaveText("保存失败：中继忙");
  // The switch was part of the failed save, so it returns to what the daemon still has: on.
  await expect(toggle(page)).toBeChecked();
});

test("a switch that is flipped while a save fails stays flipped, and says so", async ({ page, daemon }) => {
  await open(page);
  const failing = { status: 500, body: { error: "中继忙" }, held: true };
  await daemon.overrule({ path: "/api/tunnel", method: "POST", ...failing });
  await handle(page).fill("xiaocheng");
  await saveAnyway(page);
  // The flip has to come after the save has gone out. It then isn't part of what failed, and the
  // failure must not take it back.
  await expect(saved(page)).toHaveText("保存中…");
  await toggle(page).uncheck();
  await daemon.release();
  await expect(saved(page)).toHaveText("保存失败：中继忙");
  await expect(toggle(page)).not.toBeChecked();
  await expect(page.locator(".tunnel")).toContainText("还没保存");
});

test("a save whose answer got lost counts as what became of it", async ({ page, daemon }) => {
  await open(page);
  // The daemon carries out the save, but the page gets no answer. It has to find out the stored
  // state instead of reporting a failure.
  await daemon.overrule({ path: "/api/tunnel", method: "POST", after: true, cut: true });
  await toggle(page).uncheck();
  await saveAnyway(page);
  await expect(saved(page)).toHaveText("已保存（已关闭）");
});

test("nobody cuts off the branch they sit on without being asked", async ({ page, daemon }) => {
  // The tunnel gets the very address the page is opened from, so to the page its owner seems to
  // come in through it.
  await daemon.play("tunnel", { url: `${daemon.url}/` });
  await open(page);
  // As a function this asks for the list afresh each time, so it can be used before and after the
  // real save.
  const sent = async () => (await daemon.requests("/api/tunnel")).filter(({ method }) => method === "POST");
  await toggle(page).uncheck();
  await press(page, "保存");
  await expect(page.getByRole("dialog")).toContainText("只能回到那台电脑上重新开启");
  await press(page, "取消");
  // Cancelling doesn't reset the switch, so it is turned on by hand before the change of name is
  // tried alone.
  await toggle(page).check();
  await handle(page).fill("xiaocheng");
  await press(page, "保存");
  await expect(page.getByRole("dialog")).toContainText("要用新网址重新登录");
  await press(page, "取消");
  expect(await sent()).toEqual([]);
  await toggle(page).uncheck();
  await press(page, "保存");
  await press(page, "关闭");
  await expect(saved(page)).toHaveText("已保存（已关闭）");
  // Three questions were asked and two were declined, so exactly one save may have been sent.
  expect(await sent()).toHaveLength(1);
});

test("a conflict says whose fault it is, and only the owner's own web address is a link", async ({
  page,
  daemon,
}) => {
  // An address with this scheme would run as script when pressed, so the card may show the
  // connection but no link.
  await daemon.play("tunnel", { url: "javascript:alert(1)" });
  await open(page);
  await expect(address(page)).toContainText("● 已连接");
  await expect(address(page).getByRole("link")).toHaveCount(0);

  await daemon.play("tunnel", { state: "conflict", error: "别人先到", url: "https://acheng.relay.example" });
  await page.reload();
  await expect(address(page)).toContainText("● 名称冲突");
  await expect(address(page)).toContainText("别人先到");
  // Even a proper web address gets no link during a conflict, since somebody else may be behind
  // that name.
  await expect(address(page).getByRole("link")).toHaveCount(0);
  await page.getByRole("button", { name: "主页", exact: true }).click();
  await expect(page.locator("#drawer")).toContainText("你的网址名称被别人占用了");
  await expect(page.getByLabel("公开链接")).toHaveCount(0);
});

test("without an identity, or without an answer, the card says so", async ({ page, daemon }) => {
  await daemon.play("tunnel", { identity_ready: false });
  await page.goto("/#/me/settings/account");
  await expect(page.getByRole("link", { name: "好友页" })).toBeVisible();
  await expect(toggle(page)).toHaveCount(0);

  await daemon.overrule({ path: "/api/tunnel", status: 500, body: { error: "坏了" } });
  await page.reload();
  await expect(page.getByText("现在的状态没读到：坏了")).toBeVisible();
  // A failed read mustn't be mistaken for a missing identity, which would send the owner to
  // another page for nothing.
  await expect(page.getByText("请先到")).toHaveCount(0);
  await daemon.clear();
  // The identity is made ready before the retry, so a successful read can bring up the whole form.
  await daemon.play("tunnel", { identity_ready: true });
  await press(page, "重试");
  await expect(handle(page)).toHaveValue("acheng");
});

test("while everybody knows the password, the card says what lets its owner in from elsewhere", async ({
  page,
}) => {
  await open(page);
  const card = page.locator(".tunnel");
  await expect(card).toContainText("设一个自己的面板密码，才能从别处登录。");
  await card.getByRole("button", { name: "现在就设" }).click();
  await page.getByLabel("当前密码").fill(DEFAULT_PASSWORD);
  await page.getByLabel("新密码").fill("月亮湖边12");
  await page.getByLabel("新密码").press("Enter");
  // Nothing is reloaded after the password changes, so the card has to pick up the new state by
  // itself.
  await expect(card).toContainText("过面板密码就能访问这台电脑的澄枢");
});
