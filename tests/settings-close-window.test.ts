// What happens when the desktop window is closed: the question, and the choice for all further times.

import { insideDesktopShell } from "./host-shells";
import { expect, test } from "./panel";

/**
 * Two entries are no button names: the loop turns "Escape" into a key press and "beside" into a
 * click at the page's corner. Escape comes with the box ticked and still tells a plain
 * "close:cancel", so a cancelled question remembers nothing.
 */
const ANSWERS = [
  { says: "最小化到托盘", remember: false, tells: "close:minimize" },
  { says: "退出澄枢", remember: true, tells: "close:quit:remember" },
  { says: "Escape", remember: true, tells: "close:cancel" },
  { says: "beside", remember: false, tells: "close:cancel" },
];

test("closing the window asks once, and the shell gets every answer", async ({ page }) => {
  const shell = await insideDesktopShell(page);
  await page.goto("/#/matters");
  const question = page.getByRole("dialog", { name: "关闭澄枢窗口" });
  for (const { says, remember, tells } of ANSWERS) {
    // The second ask arrives while the first question is open and must not stack another dialog.
    await shell.callPage("qzCloseAsk");
    await shell.callPage("qzCloseAsk");
    await expect(question).toHaveCount(1);
    // Clicks inside the dialog are no answer. If one closed it, the button below would be missing.
    await question.getByRole("heading").click();
    await question.getByRole("img", { name: "澄枢" }).click();
    if (remember) await question.getByLabel("记住我的选择，不再提示").check();
    if (says === "Escape") await page.keyboard.press("Escape");
    else if (says === "beside") await page.mouse.click(5, 5);
    else await question.getByRole("button", { name: says }).click();
    await expect(question).toHaveCount(0);
    await expect.poll(() => shell.calls).toEqual([["qzDesktop", tells]]);
    // Emptied in place, because each round expects exactly one call.
    shell.calls.length = 0;
  }
});

test("the settings show what the shell does, and tell it another choice", async ({ page }) => {
  const shell = await insideDesktopShell(page, { injected: { __qzCloseAction: "minimize" } });
  await page.goto("/#/me/settings/about");
  const row = page.locator("#me-close-sub");
  await expect(row).toHaveText("最小化到托盘");

  const choice = page.getByRole("dialog", { name: "关闭窗口时" });
  const open = () => page.getByRole("button", { name: "关闭窗口时" }).click();
  await open();
  await expect(choice.getByLabel("最小化到托盘")).toBeChecked();
  await choice.getByLabel("退出澄枢").check();
  await choice.getByRole("button", { name: "取消" }).click();
  // Cancelling drops the ticked choice. The shell isn't told either, since the list of calls below
  // holds the later save alone.
  await expect(row).toHaveText("最小化到托盘");

  await open();
  await choice.getByLabel("退出澄枢").check();
  await choice.getByRole("button", { name: "确定" }).click();
  await expect(row).toHaveText("退出澄枢");
  await expect.poll(() => shell.calls).toEqual([["qzDesktop", "setclose:quit"]]);

  // The shell has the last word; it may know more than the panel.
  await shell.event("qz-desktop-float", { __qzCloseAction: "sleep" });
  // "sleep" is neither minimize nor quit, so the row falls back to asking each time, although quit
  // was saved just before.
  await shell.callPage("qzCloseActionSync");
  await expect(row).toHaveText("每次询问");
});

test("a browser has nothing of it", async ({ page }) => {
  await page.goto("/#/me/settings/about");
  // Waits for the page to be drawn, as a count of zero would also pass on an empty one.
  await expect(page.getByRole("button", { name: "检查更新" })).toBeVisible();
  await expect(page.getByText("关闭窗口时")).toHaveCount(0);
  await page.evaluate("qzCloseAsk()");
  await expect(page.getByRole("dialog")).toHaveCount(0);
});
