// The file centre: every folder and file of the data directory opens, whatever it is called, in whichever order things
// happen, and however many there are.

import type { Page } from "@playwright/test";
import type {} from "../web/chat/people/badges";
import type { Named } from "../web/core/by-name";
import type { Daemon } from "./daemon";
import { desktop, expect, phone, readIsOver, test } from "./panel";

const rows = (page: Page) => page.locator(".list-row-name");
const crumbs = (page: Page) => page.locator(".crumbs");

/**
 * `rel` equals the name, so these entries lie directly in the root. The time is ready-made text,
 * which the size test expects back unchanged.
 */
const file = (name: string, size = 1) => ({ name, rel: name, is_dir: false, size, mtime: "12-20 09:00" });

/** What every folder holds from now on. */
const fill = (daemon: Daemon, entries: object[], more = {}) =>
  daemon.overrule({ path: "/api/files", body: { entries }, ...more });

// Every test in this block runs twice, once for each layout, so it has to find things by roles and
// texts that both have.
for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("the owner goes down to a file and back up, through names with every kind of character", async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/data");
      await page.getByRole("link", { name: "AI 工作区" }).click();
      await rows(page).getByText("起名", { exact: true }).click();
      // The names hold characters that mean something in an address or in markup: %, #, ?, &, +
      // and quotes.
      const long = "100% 完成 #3 “终稿”，是给妈妈看的那一版，字要大一点，别再改了.md";
      for (const [file, says] of [
        [long, "这一版不再改了"],
        [`R&D 'alpha' "beta" a+b=c?.txt`, "什么都能当名字"],
      ] as const) {
        await page.getByRole("button", { name: file }).click();
        const viewer = page.getByRole("dialog", { name: file });
        await expect(viewer.getByText(says)).toBeVisible();
        // The viewer has to be closed before the next name in the list can be clicked.
        await page.keyboard.press("Escape");
      }
      await page.getByRole("link", { name: "陈屿's 50% #文件夹?" }).click();
      await expect(crumbs(page)).toHaveText("数据目录 › agent-workspace › 起名 › 陈屿's 50% #文件夹?");
      // After a reload the address is all that is left of the way here, so the name with its %, #
      // and ? must survive being written into it and read back.
      await page.reload();
      await page.getByRole("button", { name: "里面.txt" }).click();
      await expect(page.getByRole("dialog").getByText("找到了")).toBeVisible();
      await page.keyboard.press("Escape");

      await page.getByRole("button", { name: "返回" }).click();
      // Three rows are the two files opened above and the folder just left.
      await expect(rows(page)).toHaveCount(3);
      await crumbs(page).getByText("数据目录").click();
      await expect(page.getByRole("link", { name: "知识库" })).toBeVisible();
      // The root is asked for with an empty `dir`, not with a slash or a dot.
      expect((await daemon.requests("/api/files")).at(-1)).toMatchObject({ query: "root=data&dir=" });
    });

    test("a folder that can't be read says why, and an empty one that it is empty", async ({
      page,
      daemon,
    }) => {
      daemon.troubled = true;
      await page.goto("/#/data");
      await page.getByRole("link", { name: "secrets" }).click();
      await expect(page.getByText("载入失败: 这个文件夹放着密钥，只有分身自己能看")).toBeVisible();
      // `times: 1` covers just the retry. If it stayed in force, the folder 待整理 further down would
      // show this file too instead of being empty.
      await fill(daemon, [file("钥匙.txt")], { times: 1 });
      await page.getByRole("button", { name: "重试" }).click();
      await expect(rows(page)).toHaveText(["钥匙.txt"]);
      await page.goto("/#/data/agent-workspace/待整理");
      await expect(page.getByText("空文件夹")).toBeVisible();
      await fill(daemon, []);
      await page.goto("/#/data");
      await expect(page.getByText("空文件夹")).toBeVisible();
      // In an empty root the chips go as well.
      await expect(page.locator(".choice-chips")).toHaveCount(0);
    });

    test("back from a folder among thousands leads to where it stood, however late the answer", async ({
      page,
      daemon,
    }) => {
      const folders = Array.from({ length: 3000 }, (_, i) => ({ ...file(`第 ${i} 箱`), is_dir: true }));
      await fill(daemon, folders);
      await page.goto("/#/data");
      const opened = page.getByText("第 1500 箱", { exact: true });
      // Rows get their true heights as they come into sight; this waits until it stands still.
      await opened.click({ trial: true });
      // Measured before the click, as the row is gone afterwards.
      const stood = (await opened.boundingBox())!.y;
      await opened.click();
      await expect(crumbs(page)).toContainText("第 1500 箱");
      // The list comes a second late on the way back, so the old position can't be restored until
      // the rows are there.
      await fill(daemon, folders, { delay: 1000 });
      await page.getByRole("button", { name: "返回" }).click();
      await expect(opened).toBeInViewport();
      // Polled because the rows may still settle; less than three pixels off counts as the same
      // place.
      await expect.poll(async () => Math.abs((await opened.boundingBox())!.y - stood)).toBeLessThan(3);
    });
  });
}

test("a double click opens a folder, and nothing in it", async ({ page }) => {
  await page.goto("/#/data");
  // The spot is taken beforehand, since the link disappears with the first click.
  const { x, y } = (await page.getByRole("link", { name: "agent-workspace" }).boundingBox())!;
  await page.mouse.click(x + 9, y + 9);
  await expect(page.getByRole("link", { name: "待整理" })).toBeVisible();
  // The second half of the double click is sent by hand, after the new list has appeared under the
  // pointer. `dblclick` wouldn't wait for that in between, and the case could slip by.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await expect(page).toHaveURL(/agent-workspace$/);
});

test("old addresses lead to the same folders, and on from there by the new ones", async ({ page }) => {
  // Each case is an address, the trail it must show, and where 返回 leads from there. Addresses
  // under `#/files` start in agent-workspace, and doubled or trailing slashes are ignored.
  const cases = [
    ["#/files", "数据目录 › agent-workspace", "#/data"],
    [
      "#/files/起名/陈屿's 50%25 %23文件夹%3F",
      "数据目录 › agent-workspace › 起名 › 陈屿's 50% #文件夹?",
      "#/data/agent-workspace/起名",
    ],
    ["#/data//wiki/", "数据目录 › wiki", "#/data"],
  ] as const;
  for (const [address, trail, up] of cases) {
    // A fresh tab has no earlier folder in its history, so 返回 has to work out the parent from the
    // address.
    const tab = await page.context().newPage();
    await tab.goto(`/${address}`);
    await expect(crumbs(tab)).toHaveText(trail);
    await expect(rows(tab).first()).toBeVisible();
    await tab.getByRole("button", { name: "返回" }).click();
    await expect.poll(() => decodeURIComponent(new URL(tab.url()).hash)).toBe(up);
    await tab.close();
  }
  await page.goto("/#/files/起名");
  await rows(page).first().click();
  // The apostrophe is checked as %27, which `encodeURIComponent` alone would leave as it is.
  await expect(page).toHaveURL(/#\/data\/agent-workspace\/%E8%B5%B7%E5%90%8D\/%E9%99%88%E5%B1%BF%27s/);
});

test("sizes are in the unit that fits", async ({ page, daemon }) => {
  // The values sit on the edges: 1023 is still bytes, 1024 the first KB. 5368709120 / 1048576 =
  // 5120, so nothing larger than MB is used. Keys that are whole numbers come in ascending order,
  // which keeps files and expected texts in step.
  const sizes = { 0: "0 B", 1023: "1023 B", 1024: "1.0 KB", 1572864: "1.5 MB", 5368709120: "5120.0 MB" };
  await fill(
    daemon,
    Object.keys(sizes).map((size) => file(`${size}.txt`, Number(size))),
  );
  await page.goto("/#/data");
  const shown = Object.values(sizes).map((size) => `${size} · 12-20 09:00`);
  await expect(page.locator(".list-row-value")).toHaveText(shown);
});

test("a folder of thousands is all there, and stays where the owner reads when it is read again", async ({
  page,
  daemon,
}) => {
  const names = Array.from({ length: 5000 }, (_, i) => file(`IMG_${i}.jpg`));
  await fill(daemon, names);
  await page.goto("/#/data");
  // All rows are in the document, even those out of sight; scrolling and the search for a text
  // rely on that.
  await expect(rows(page)).toHaveCount(5000);
  const pane = page.locator(".page-scroll");
  await pane.press("End");
  await expect(page.getByText("IMG_4999.jpg")).toBeInViewport();

  const read = page.getByText("IMG_2500.jpg");
  await read.scrollIntoViewIfNeeded();
  await fill(daemon, [...names, file("新来的.txt")]);
  // Going offline and back makes the page read the folder again without a reload. The badge
  // refresh lets it notice, and the notice has to be seen before the connection returns, or there
  // may be nothing to recover from.
  await daemon.offline(true);
  await page.evaluate(() => (window as unknown as Named).refreshChatBadge());
  await expect(page.getByText("你的电脑当前离线")).toBeVisible();
  await daemon.offline(false);
  // Cheap to ask for: looking for a text among thousands again and again would keep the page from reading.
  await expect(rows(page)).toHaveCount(5001);
  await expect(page.getByText("新来的.txt")).toBeAttached();
  // The new row makes the list longer, yet the row being read must stay in view.
  await expect(read).toBeInViewport();
});

test("an answer that comes late leaves the next page alone, and the page itself where it is", async ({
  page,
  daemon,
}) => {
  // Held answers wait for `release`, so the heading can be checked while the list is still on its
  // way.
  await fill(daemon, [file("晚到的.txt")], { held: true });
  await page.goto("/#/data");
  await expect(page.getByRole("heading", { name: "文件中心" })).toBeVisible();
  await daemon.release();
  await expect(page.getByText("晚到的.txt")).toBeVisible();
  await page.goto("/#/data/wiki");
  await expect(page.getByText("载入中…")).toBeVisible();
  await page.goto("/#/changelog");
  // Set up before the release, so that the end of the read can't be missed. Without this wait the
  // last check would pass simply because nothing had arrived yet.
  const late = readIsOver(page, "/api/files");
  await daemon.release();
  await late;
  await expect(page.getByText("晚到的.txt")).toHaveCount(0);
});
