// The desktop's rail: which page it marks, and how it is used without a mouse. And whether every route is within reach.

import { withModules } from "./modules";
import { expect, follow, test } from "./panel";

/**
 * Exists for the type checker alone: the test process has no such value. `modules` is read only
 * inside `page.evaluate`, in the browser, after `withModules` has been given the same two paths.
 */
declare const modules: typeof import("../web/core/address") & typeof import("../web/routes");

test("Tab goes through the rail in its order, shows where it is, and isn't held up by conversations", async ({
  page,
}) => {
  await page.goto("/#/changelog");
  const conversations = page.locator("#sess-list").getByRole("button");
  // The rail is counted further down, so the list has to be filled first; a count taken too early
  // would miss the conversations.
  await expect(conversations.nth(5)).toBeVisible();
  const controls = page
    .locator(".wrap > header")
    .locator("a[href], button, input")
    .filter({ visible: true })
    .and(page.locator(":not([tabindex='-1'])"));
  // However many conversations there are, exactly one of them may be a Tab stop. The others are
  // expected to carry tabindex -1 and so drop out of `controls`.
  await expect(controls.and(conversations)).toHaveCount(1);
  const count = await controls.count();
  expect(count).toBeGreaterThan(10);
  for (let i = 0; i < count; i++) {
    const control = controls.nth(i);
    // Takes the outline, or the shadow where there is no outline. It is read before and after the
    // focus arrives, so a shadow that is there all the time doesn't pass as a ring.
    const ring = () =>
      control.evaluate((it) => {
        const { outline, outlineStyle, boxShadow } = getComputedStyle(it);
        return outlineStyle === "none" ? boxShadow : outline;
      });
    const before = await ring();
    await page.keyboard.press("Tab");
    await expect(control).toBeFocused();
    expect(await ring(), `a ring around “${await control.getAttribute("title")}”`).not.toBe(before);
  }
});

test("the arrow keys lead from conversation to conversation", async ({ page }) => {
  const names = page.locator("#wx-rows").getByRole("button").and(page.locator(".cut"));
  for (const [address, entries] of [
    ["/#/changelog", page.locator("#sess-list").getByRole("button")],
    ["/#/chat", names],
  ] as const) {
    await page.goto(address);
    await expect(entries.nth(5)).toBeVisible();
    await entries.first().focus();
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("ArrowDown");
    // From entry 0, two presses down lead to 2, and one up leads back to 1.
    await expect(entries.nth(2)).toBeFocused();
    await page.keyboard.press("ArrowUp");
    await expect(entries.nth(1)).toBeFocused();
    // Gone through by Tab, the list is one step in both directions.
    await page.keyboard.press("Tab");
    // Coming back has to land on entry 1, where the focus was last, and not on the first entry.
    await page.keyboard.press("Shift+Tab");
    await expect(entries.nth(1)).toBeFocused();
    await page.keyboard.press("Home");
    await expect(entries.first()).toBeFocused();
  }
});

test("a double click on 新聊天 begins one conversation", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await page.getByTitle("新聊天").dblclick();
  await expect(page).toHaveURL(/#\/s\/vozud/);
  await expect(page.locator("#vozud-input")).toBeVisible();
  // The address and the input would look the same after two conversations, so the requests are
  // counted.
  expect(await daemon.requests("/api/chat/sessions/new")).toHaveLength(1);
});

test("the rail marks the page that is open, and 更多 when its entry stands in there", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/a2a/conversations/100%25", body: {} });
  await page.goto("/");
  const marked = page.locator(".wrap > header .active .rail-label");
  for (const [address, entries] of Object.entries({
    "#/chat/100%": ["聊天"],
    "#/appui/agenda": ["应用"],
    "#/friendapp/linwan/agenda?from=chat": ["应用"],
    "#/collector/calendar": ["更多", "连接"],
    "#/mcollectors": ["更多", "连接"],
    "#/me/settings/usage": [/^我的/],
    "#/cron/1": [/^我的/],
    "#/nowhere": [],
  })) {
    await follow(page, address);
    // A list asks for exactly these labels in this order: `#/collector/calendar` needs both marks,
    // and the empty list for `#/nowhere` means that nothing may be marked.
    await expect(marked, address).toHaveText(entries);
  }
});

test("no route hides another: each address that one names leads to it in one layout at least", async ({
  page,
}) => {
  await withModules(page, "core/address", "routes");
  await page.goto("/");
  const hidden = await page.evaluate(() => {
    const { findRoute, routes } = modules;
    return routes.flatMap((route) =>
      route.visit.flatMap((address) => {
        const found = (["desktop", "phone"] as const).map(
          (layout) => findRoute(routes, layout, address)?.route,
        );
        // Compares the route objects themselves. A route passes if either layout finds it;
        // otherwise the message names what the desktop found instead.
        return found.includes(route) ? [] : `${address} leads to ${found[0]?.at}, not to ${route.at}`;
      }),
    );
  });
  expect(hidden).toEqual([]);
});
