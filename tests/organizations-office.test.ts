// The office window: the desktop shell shows one organization's page in a window of its own, and brings the owner from
// there to a place in the main window.

import type { Page } from "@playwright/test";
import { insideDesktopShell } from "./host-shells";
import { GARDEN, OrganizationPage, READERS } from "./organizations-page";
import { expect, test } from "./panel";

const ADDRESS = `/#/organizations/${READERS}`;
/**
 * The id stands in the query and not behind the "#", which makes the office a document of its own
 * and no view of the panel.
 */
const office = (id: string) => `/?org_office=${id}`;

/** The files and answers that a page has asked for, without their queries. */
function asked(page: Page): string[] {
  // Returned at once and filled while the page goes on asking, so `asked` has to be called before
  // the page is opened.
  const paths: string[] = [];
  page.on("request", (request) => {
    // What the organization's own page asks for inside its frame is left out; the checks are about
    // the panel around it.
    if (request.frame() === page.mainFrame()) paths.push(new URL(request.url()).pathname);
  });
  return paths;
}

test("the office opens beside the main window and leads back to it", async ({ page, context }) => {
  const shell = await insideDesktopShell(page);
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  // The main window grants `office_window`, and the office below doesn't, so an office can't open
  // a further one.
  expect(club.parameters.get("qz_org_caps")).toBe("chat,clipboard,fullscreen,office_window");
  // Begun before the clicks and awaited after them. A wait that starts later could miss the new
  // window.
  const opened = context.waitForEvent("page");
  await club.locator("button", { hasText: "办公室" }).click();
  await club.locator("button", { hasText: "独立窗口" }).click();
  const window = await opened;
  const rooms = await OrganizationPage.in(window);
  await expect(window).toHaveTitle("云上读书会 · 3D 办公室");
  expect(new URL(window.url()).search).toBe(`?org_office=${READERS}`);
  expect(Object.fromEntries(rooms.parameters)).toMatchObject({
    qz_org_view: "office",
    qz_org_caps: "chat,clipboard",
  });

  // The main window's page is open and talks: it goes there by itself.
  const where = club.address.href;
  await rooms.locator("button", { hasText: "晚晚" }).click();
  await expect(club.locator("li.here")).toContainText("晚晚");
  expect(club.address.href).toBe(where);
  // The place travels as text, so the order of `org`, `tab` and `id` counts in this comparison.
  expect(shell.calls).toContainEqual([
    "qzDesktop",
    `open-main:${JSON.stringify({ org: READERS, tab: "members", id: "lin-agent" })}`,
  ]);

  // Elsewhere in the panel the organization is opened at that place.
  await page.goto("/#/matters");
  await window.bringToFront();
  await rooms.locator("button", { hasText: "一一" }).click();
  // The old `club` belongs to a frame that went away with the organization's view, so the page has
  // to be taken hold of again. This time the place comes in the frame's address.
  const again = await OrganizationPage.in(page);
  expect(again.parameters.get("qz_org_target")).toBe("qiao-agent");
  await expect(again.locator("li.here")).toContainText("一一");
});

test("the window holds that page and nothing else, however long it is open", async ({ page }) => {
  const paths = asked(page);
  // Installed before the page is opened, so that the page's timers are made on this clock and
  // follow it.
  await page.clock.install();
  await page.setViewportSize({ width: 600, height: 500 });
  await page.goto(office(READERS));
  const rooms = await OrganizationPage.in(page);
  // Twenty seconds of the page's time, enough for anything that asks every few seconds to show
  // itself in `paths`.
  for (let i = 0; i < 10; i++) await page.clock.runFor(2000);
  const own = `/api/organizations/${READERS}`;
  // Whatever belongs to this organization is allowed. A read for the rest of the panel, such as
  // the chats or the settings, would remain in the list and fail the test.
  expect(paths.filter((path) => path.startsWith("/api/") && !path.startsWith(own))).toEqual([]);
  const scripts = await page.evaluate(
    () => performance.getEntriesByType("resource").filter(({ name }) => /\/chunks\/.*\.js/.test(name)).length,
  );
  // What everything stands on, what such pages share, and the organizations.
  expect(scripts).toBeLessThanOrEqual(3);
  await expect(page.locator("html")).not.toHaveClass(/\bm\b/);
  await expect(page.locator(".wrap > header")).toBeHidden();
  const box = await page.locator(".org-node-frame").boundingBox();
  expect(box).toMatchObject({ x: 0, width: 600 });
  // The window is 600 by 500. The frame fills its whole width and leaves less than 20 pixels of
  // its height to anything else.
  expect(box!.height).toBeGreaterThan(480);

  // The refusal arrives as an ordinary answer with `ok: false`, so there is nothing to catch. Both
  // match what is missing from `qz_org_caps` in this window.
  expect(await rooms.ask("shell.fullscreen", { on: true })).toMatchObject({ error: { code: "unsupported" } });
  expect(await rooms.ask("office.window")).toMatchObject({ error: { code: "unsupported" } });
  const shellOpen = (place: unknown) =>
    page.evaluate((one) => (globalThis as never as ShellOpen).organizationShellOpen(one), place);
  // The same kind of place is accepted in the main window. The office has nowhere to show it and
  // says so with false.
  expect(await shellOpen({ org: READERS, tab: "tasks" })).toBe(false);
});
type ShellOpen = { organizationShellOpen: (place: unknown) => boolean };

test("without a page it says so and asks for nothing more", async ({ page }) => {
  const paths = asked(page);
  await page.goto(office(GARDEN));
  await expect(page.getByRole("heading", { name: "这个组织没有提供页面" })).toBeVisible();
  // Compared in full: the connection comes first, then the snapshot, each once, and the work isn't
  // read.
  expect(paths.filter((path) => path.startsWith("/api/"))).toEqual([
    `/api/organizations/${GARDEN}/connection`,
    `/api/organizations/${GARDEN}/snapshot`,
  ]);
});

test("closing the page, and connecting again, begin anew", async ({ page, daemon }) => {
  await page.goto(office(READERS));
  const rooms = await OrganizationPage.in(page);
  const reloaded = page.waitForEvent("load");
  // The reload takes away the frame in which this call is still waiting, so it may end in an
  // error. The load event is what counts.
  await rooms.ask("close").catch(() => {});
  await reloaded;
  await OrganizationPage.in(page);

  await daemon.overrule({
    path: `/api/organizations/${READERS}/connection`,
    status: 401,
    body: { error: "请先登录", code: "authentication_required" },
  });
  await page.reload();
  await expect(page.getByText("请先在澄枢主窗口登录")).toBeVisible();
  // Lifted before the button is pressed, or connecting again would meet the same 401.
  await daemon.clear();
  await page.getByRole("button", { name: "重新连接" }).click();
  await OrganizationPage.in(page);
});

test("an id that can't be one opens the ordinary panel", async ({ page }) => {
  // The samples are a way out of the path, a slash, an encoded space and an id that is too long.
  // The header tells the two apart: it is hidden in an office and visible in the panel.
  for (const id of ["..", "a/b", "%20", "x".repeat(257)]) {
    await page.goto(office(id));
    await expect(page.locator(".wrap > header")).toBeVisible();
  }
});

test("the shell's places are checked", async ({ page }) => {
  await page.goto("/#/matters");
  // All places are tried in one call within the page, and the results keep their order. A place
  // that threw an error would fail the whole call, so even undefined has to be answered with
  // false.
  const taken = await page.evaluate(
    (org) =>
      [
        undefined,
        { org: "a b", tab: "tasks" },
        { org: "..", tab: "tasks" },
        { org, tab: "Tasks" },
        { org, tab: "t2" },
        { org, tab: "members", id: "x".repeat(257) },
      ].map((place) => (globalThis as never as ShellOpen).organizationShellOpen(place)),
    READERS,
  );
  // Just the last one is taken. Its organization and tab are good, and the id of 257 characters is
  // left out without spoiling the rest, as the missing `qz_org_target` shows below.
  expect(taken).toEqual([false, false, false, false, false, true]);
  const club = await OrganizationPage.in(page);
  expect(Object.fromEntries(club.parameters)).toMatchObject({ qz_org_tab: "members" });
  expect(club.parameters.has("qz_org_target")).toBe(false);
});
