// Skills: found, installed, shared between agents, and got from elsewhere.

import type { Page } from "@playwright/test";
import { expect, follow, test } from "./panel";

/**
 * The text is looked for in the whole row, so a name mentioned in another row matches too; where
 * several can match, the tests take the first.
 */
const row = (page: Page, name: string) => page.locator("#sk-card .list-row", { hasText: name });

test("a skill is installed from a catalogue, and what failed says so at its place", async ({
  page,
  errors,
}) => {
  await page.goto("/#/skills");
  await page.getByRole("button", { name: "装技能" }).click();
  await expect(page).toHaveURL(/#\/skills\/discover$/);
  await row(page, "菜谱盒").first().getByRole("button", { name: "安装" }).click();
  await expect(page.getByRole("alert")).toContainText("先在技能的说明里领一个 Key");
  // The refused install is expected to leave one 400 in the error list; splice takes it out as it
  // is checked.
  expect(errors.splice(0)).toEqual([expect.stringContaining("400")]);
  // The second click of the double click must not upset the install; the button ends as "已装" and
  // can't be pressed again.
  await row(page, "路况雷达").first().getByRole("button", { name: "安装" }).dblclick();
  await expect(row(page, "路况雷达").first().getByRole("button", { name: "已装" })).toBeDisabled();
  await page.getByPlaceholder("搜索技能").fill("听鸟");
  await page.keyboard.press("Enter");
  await expect(page.locator(".sk-item")).toHaveCount(5);
  await page.getByRole("button", { name: /^已安装/ }).click();
  await row(page, "路况雷达").getByRole("button", { name: "路况雷达" }).click();
  // Only facts that are visible count, as the page may keep others hidden. The skill is listed for
  // all four agents after a single install.
  await expect(page.locator(".sk-facts:visible")).toContainText("澄枢分身、Claude Code、Codex、Hermes");
});

test("a skill that says much about itself shows the beginning, and the rest when it is opened", async ({
  page,
}) => {
  // How much of the text fits depends on the width, so the window has a fixed size.
  await page.setViewportSize({ width: 900, height: 800 });
  await page.goto("/#/skills");
  const about = row(page, "山路笔记").locator("small");
  // The difference between the full height of the text and the height shown is what is cut off, in
  // pixels; 0 means that all of it can be read.
  const hidden = () => about.evaluate((it) => it.scrollHeight - it.clientHeight);
  expect(await hidden()).toBeGreaterThan(0);
  await row(page, "山路笔记").getByRole("button", { name: "山路笔记" }).click();
  expect(await hidden()).toBe(0);
});

test("how it went with a skill is told wherever the owner is by then", async ({ page, daemon }) => {
  // Each pair gives the answer to the install and the message it leads to; the empty object lets
  // the daemon answer by itself. The failure comes first, because after a success the button to
  // install would be gone.
  const ends: [answer: object, says: string][] = [
    [{ status: 500, body: { error: "磁盘满了" } }, "技能 · 「路况雷达」没装上：磁盘满了"],
    [{}, "「路况雷达」装好了"],
  ];
  for (const [i, [answer, says]] of ends.entries()) {
    await page.goto("/#/skills/discover");
    await daemon.overrule({ path: "/api/skills/install", held: true, times: 1, ...answer });
    await row(page, "路况雷达").first().getByRole("button", { name: "安装" }).click();
    // The requests add up over both rounds, so one is expected in the first and two in the second.
    // The page is left only once the request is out.
    await expect.poll(() => daemon.requests("/api/skills/install")).toHaveLength(i + 1);
    await page.goto("/#/changelog");
    await daemon.release();
    // The message of the first round may still be on show in the second, so the newest is read.
    await expect(page.locator(".toast").last()).toHaveText(says);
  }
});

test("what was done unheard counts as done, and isn't done twice", async ({ page, daemon }) => {
  // Lets the daemon do the work and then cuts the connection, once, so the page has to find out
  // from the lists whether it was done.
  const unheard = (path: string) =>
    daemon.overrule({ path, method: "POST", after: true, cut: true, times: 1 });
  await page.goto("/#/skills/discover");
  await unheard("/api/skills/install");
  const radar = row(page, "路况雷达").first();
  await radar.getByRole("button", { name: "安装" }).click();
  await expect(page.getByText("「路况雷达」装好了")).toBeVisible();
  await expect(radar.getByRole("button", { name: "已装" })).toBeDisabled();

  await page.getByRole("button", { name: /^来源/ }).click();
  await unheard("/api/skills/sources");
  await page.getByPlaceholder(/^地址/).fill("https://one.example");
  await page.getByRole("button", { name: "添加来源" }).click();
  await expect(page.getByText("已添加")).toBeVisible();
  // One match shows that the page found the source in the list and didn't add it a second time.
  await expect(page.getByText("https://one.example")).toHaveCount(1);
  await expect(page.getByPlaceholder(/^地址/)).toHaveValue("");

  // What isn't there afterwards never got there.
  await daemon.overrule({ path: "/api/skills/sources", method: "POST", status: 502, text: "", times: 1 });
  await page.getByPlaceholder(/^地址/).fill("https://two.example");
  await page.getByRole("button", { name: "添加来源" }).click();
  // An empty 502 doesn't tell whether the source was added. The list doesn't have it, so it is
  // reported as failed and its address stays for another try.
  await expect(page.getByText(/^来源没添加/)).toBeVisible();
  await expect(page.getByPlaceholder(/^地址/)).toHaveValue("https://two.example");
});

test("a skill that is there isn't being installed any more, though the list can't be read again", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/skills/discover");
  const radar = row(page, "路况雷达").first();
  // The skills have to be read once before that read is made to fail; otherwise the page would
  // have nothing to offer.
  await radar.getByRole("button", { name: "安装" }).waitFor();
  // Reading the installed skills fails from here on, while the install has its own path and still
  // succeeds. The button must follow the install and not wait for the list.
  await daemon.overrule({ path: "/api/skills", status: 500 });
  await radar.getByRole("button", { name: "安装" }).click();
  await expect(page.getByText("「路况雷达」装好了")).toBeVisible();
  await expect(radar.getByRole("button", { name: "已装" })).toBeDisabled();
});

test("the owner can look for something while an input method is at work", async ({ page }) => {
  await page.goto("/#/skills");
  const field = page.getByPlaceholder("搜索", { exact: true });
  await field.focus();
  const keyboard = await page.context().newCDPSession(page);
  // Puts "ji" into the field as an unfinished composition, as an input method does before a word
  // is chosen. The list must not be filtered by these letters yet.
  await keyboard.send("Input.imeSetComposition", { text: "ji", selectionStart: 2, selectionEnd: 2 });
  await expect(row(page, "滴答清单")).toBeVisible();
  // Committing the word ends the composition, and now the list is filtered.
  await keyboard.send("Input.insertText", { text: "记账" });
  await expect(row(page, "滴答清单")).toHaveCount(0);
  await expect(row(page, "记账")).toBeVisible();
  await expect(field).toHaveValue("记账");
  // Redrawing the list must not replace the field, or the owner would lose the focus in the middle
  // of typing.
  await expect(field).toBeFocused();
});

test("Enter asks once for what its owner looks for", async ({ page, daemon }) => {
  await page.goto("/#/skills/discover");
  await expect(row(page, "路况雷达").first()).toBeVisible();
  const asked = async () => (await daemon.requests("/api/skills/catalog")).length;
  // Counted after the first results are in, so that the request of the page itself isn't taken for
  // one of the search.
  const before = await asked();
  // Typing key by key gives the field an input event for each character, and Enter follows at
  // once. Together they may lead to one request only.
  await page.getByPlaceholder("搜索技能").pressSequentially("听鸟");
  await page.keyboard.press("Enter");
  await expect(page.locator(".sk-item")).toHaveCount(5);
  expect(await asked()).toBe(before + 1);
});

test("a source that is refused stays in the form, and one that is off offers nothing", async ({
  page,
  errors,
}) => {
  await page.goto("/#/skills/sources");
  const address = page.getByPlaceholder(/^地址/);
  await address.fill("market.example");
  await page.getByRole("button", { name: "添加来源" }).click();
  await expect(page.getByText("地址要以 https:// 开头")).toBeVisible();
  await expect(address).toHaveValue("market.example");
  expect(errors.splice(0)).toEqual([expect.stringContaining("400")]);
  // Both sources have to be off, since the message below is about having none left to offer.
  for (const name of ["澄枢技能中心", "每周精选"])
    await row(page, name).getByRole("button", { name: "关掉" }).click();
  await page.getByRole("button", { name: "发现", exact: true }).click();
  await expect(page.getByText("来源都关了")).toBeVisible();
  // The changed query loads the page afresh, so the switches found off below come from what the
  // daemon has stored.
  await page.goto("/?lang=en#/skills/sources");
  await expect(page.getByRole("button", { name: "Sources" })).toBeVisible();
  // By keyboard, one stays at the switch.
  await row(page, "澄枢技能中心").getByRole("button", { name: "Turn on" }).press("Enter");
  // The button has changed its name from "Turn on" to "Turn off", and the focus has to survive
  // that change.
  await expect(row(page, "澄枢技能中心").getByRole("button", { name: "Turn off" })).toBeFocused();
});

test("what kind of source it is stays with its address while its owner looks elsewhere", async ({ page }) => {
  await page.goto("/#/skills/sources");
  const [address, kind] = [page.getByPlaceholder(/^地址/), page.getByLabel("类型")];
  await address.fill("https://one.example");
  await kind.selectOption("索引 JSON");
  // One way leads to another page, the other to another tab of the same page; the half-filled form
  // must outlast both.
  for (const elsewhere of ["#/changelog", "#/skills/installed"]) {
    await follow(page, elsewhere);
    await follow(page, "#/skills/sources");
    await expect(address).toHaveValue("https://one.example");
    // The option is chosen by its label, while the field holds its value, "index".
    await expect(kind).toHaveValue("index");
  }
  await page.getByRole("button", { name: "添加来源" }).click();
  // Once added, both fields are empty again and the note about unsaved input is gone, so nothing
  // of the draft is left behind.
  await expect(address).toHaveValue("");
  await expect(kind).toHaveValue("");
  await expect(page.getByText("还没保存")).toHaveCount(0);
});

test("a double click adds a source once, and what is typed meanwhile stays", async ({ page, daemon }) => {
  await page.goto("/#/skills/sources");
  const address = page.getByPlaceholder(/^地址/);
  await address.fill("https://one.example");
  await daemon.overrule({ path: "/api/skills/sources", method: "POST", held: true, times: 1 });
  await page.getByRole("button", { name: "添加来源" }).dblclick();
  // The first address is still being added. When its answer comes, only that address is done with,
  // and the new text in the field must not be cleared.
  await address.fill("https://two.example");
  await daemon.release();
  await expect(page.getByText("https://one.example")).toHaveCount(1);
  // Also where another tab was open for a moment.
  await page.getByRole("button", { name: "发现", exact: true }).click();
  await page.getByRole("button", { name: /^来源/ }).click();
  await expect(address).toHaveValue("https://two.example");
  // The second address was typed but never added, so it is still marked as unsaved.
  await expect(page.getByText("还没保存")).toBeVisible();
  const added = (await daemon.requests("/api/skills/sources")).filter(({ method }) => method === "POST");
  // The second click of the double click came while the first request was held, and must not have
  // sent another.
  expect(added).toHaveLength(1);
});
