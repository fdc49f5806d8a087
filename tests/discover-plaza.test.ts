// The capability plaza: finding another Vozud, reading its card, and visiting its homepage.

import type { Page } from "@playwright/test";
import { expect, follow, laterAnswer, phone, test } from "./panel";

/**
 * The init script runs before the page's own scripts on each load, so the stored value is there
 * when the panel first reads it. Answers that a test overrules have to be set before this is
 * called, since opening the plaza asks for the directory at once.
 */
const open = async (page: Page): Promise<void> => {
  await page.addInitScript(() => localStorage.setItem("qz-disc-plaza", "cap"));
  await page.goto("/#/discover");
};
const cards = (page: Page) => page.locator(".cap-card");
/**
 * Without `exact`, "分身" would match every button whose name merely contains it.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const dialog = (page: Page) => page.getByRole("dialog");

const skill = (title: string, type: string, tags: string[], desc = "") => ({ title, desc, type, tags });
/**
 * The first entry fills every field, the second hardly one, so that it shows the fallbacks. Both
 * carry the tag 写作, but the first has it on its skills and the second on its profile; the search
 * and phone tests rest on that difference.
 */
const ENTRIES = [
  {
    card: { name: "乔一" },
    profile: {
      fingerprint: "9f3a07c1aabb",
      accepting: true,
      summary: "读书会的人",
      distill_score: 72,
      skills: [skill("改稿", "private", ["写作", "中文"], "只动错字"), skill("表格", "generic", ["写作"])],
      friend_count: 3,
      friend_tags: ["同学"],
      homepage: "HTTPS://home.example/qiao",
    },
  },
  { card: {}, profile: { homepage: "javascript:alert(1)", intro: "新来的", tags: ["写作"] } },
];

test("a card says who somebody is, and only a web address leads to their homepage", async ({
  page,
  context,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/discover", body: { entries: ENTRIES } });
  // The route is set on the context because the homepage opens in a tab of its own, which a route
  // on `page` wouldn't cover.
  await context.route("https://home.example/**", (route) => route.fulfill({ body: "here" }));
  await open(page);
  await expect(page.getByText("共 2 个分身上架中")).toBeVisible();
  const [first, second] = [cards(page).nth(0), cards(page).nth(1)];
  // Of the fingerprint 9f3a07c1aabb the first eight characters show, in two groups of four. "1/2"
  // is one private skill out of two.
  for (const says of ["9f3a·07c1", "72%", "接单中", "1/2 私有skill", "中文"])
    await expect(first).toContainText(says);
  for (const says of ["分身", "🔑 —", "0%", "暂停接单", "新来的"]) await expect(second).toContainText(says);
  // The address begins with `javascript:`, so the card offers no link at all.
  await expect(second).not.toContainText("🏠");

  // Waiting starts before the click; a tab that opened sooner would go unnoticed.
  const opened = context.waitForEvent("page");
  await first.getByTitle("访问 TA 的主页").click();
  const home = await opened;
  await expect(home).toHaveURL("https://home.example/qiao");
  // A page with an opener could steer the panel's tab.
  expect(await home.evaluate(() => window.opener)).toBeNull();
  // The link lies inside the card, and its click mustn't open the card as well.
  await expect(dialog(page)).toHaveCount(0);

  await button(page, "乔一").click();
  for (const says of [
    "🛠 Skills · 1 私有 / 2",
    "只动错字",
    "+ 1 个通用 skill（文档 / 设计 / 工具…）",
    "🤝 人脉 · 3 人",
  ])
    await expect(dialog(page)).toContainText(says);
  // `dialog` isn't tied to one card, so the first has to be closed before the second is looked at.
  await page.keyboard.press("Escape");
  await button(page, "分身").click();
  await expect(dialog(page)).not.toContainText("Skills");
  await expect(dialog(page)).not.toContainText("蒸馏度");
});

test("searching looks into skills, and the tag outlives the page", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/discover", body: { entries: ENTRIES } });
  await open(page);
  const search = page.getByRole("searchbox", { name: "搜索分身名称或技能" });
  // These words stand in the description of one skill, neither in a name nor in a tag.
  await search.fill("只动错字");
  await expect(cards(page)).toHaveCount(1);
  await search.fill("只动错字。");
  await expect(page.getByText("广场上还没有人上架能力")).toBeVisible();
  await search.fill("");
  await expect(cards(page)).toHaveCount(2);

  // Only what a Vozud can do counts, not what its owner calls themselves.
  await button(page, "写作").click();
  // The overruled answer still holds both entries, so it is the page that drops the second.
  await expect(cards(page)).toHaveCount(1);
  expect((await daemon.requests("/api/discover")).at(-1)!.query).toBe(`tags=${encodeURIComponent("写作")}`);
  await follow(page, "#/changelog");
  // Makes sure that the plaza is gone; otherwise the checks after going back could pass on the old
  // cards.
  await expect(cards(page)).toHaveCount(0);
  await page.goBack();
  await expect(button(page, "写作")).toHaveAttribute("aria-current", "true");
  await expect(cards(page)).toHaveCount(1);
});

test("of two tags pressed quickly the last one counts", async ({ page, daemon }) => {
  await open(page);
  // With its query the path covers the request for 写作 alone, so the one for 设计 is answered while
  // the first is held.
  const slow = `/api/discover?tags=${encodeURIComponent("写作")}`;
  await daemon.overrule({ path: slow, body: { entries: ENTRIES }, held: true });
  const late = page.waitForResponse(`**${slow}`);
  await button(page, "写作").click();
  await button(page, "设计").click();
  await expect(cards(page).first()).toContainText("设计");
  await daemon.release();
  await late;
  // That the response has arrived doesn't mean that the page has dealt with it. Looking at once
  // could pass before a stale answer replaces the cards.
  await laterAnswer(page);
  await expect(cards(page).first()).toContainText("设计");
  await expect(page.getByText("乔一")).toHaveCount(0);
});

test("without an answer the plaza says why, and can be asked for again", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/discover", status: 502, body: { error: "目录连不上" } });
  await open(page);
  await expect(page.getByText("载入失败: 目录连不上")).toBeVisible();
  // A failure mustn't look like an empty plaza.
  await expect(page.getByText("广场上还没有人上架能力")).toHaveCount(0);
  // Has to come before the retry, which would otherwise get the same 502.
  await daemon.clear();
  await button(page, "重试").click();
  await expect(cards(page).first()).toBeVisible();
});

test.describe("phone", () => {
  test.use(phone);

  test("the directory alone decides who shows, and a card opens as a sheet", async ({ page, daemon }) => {
    await daemon.overrule({ path: "/api/discover", body: { entries: ENTRIES } });
    await open(page);
    await expect(cards(page)).toHaveCount(2);
    await button(page, "写作").tap();
    // Unlike on the desktop, the second entry stays although none of its skills has the tag: here
    // the page shows what the directory answers.
    await expect(cards(page)).toHaveCount(2);
    await button(page, "分身").tap();
    await expect(dialog(page)).toContainText("🛠 Skills · 0 私有 / 0");
    await dialog(page).getByRole("button", { name: "关闭" }).last().tap();
    await expect(dialog(page)).toHaveCount(0);
  });
});
