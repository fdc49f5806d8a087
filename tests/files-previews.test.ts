// Previews of office documents and PDF files: what they keep of a document, and what they do with large ones.

import type { Page } from "@playwright/test";
import { docx, pptx, xlsx } from "../daemon/files/office";
import { openFile, openMadeUp } from "./files-open";
import { expect, phone, test } from "./panel";

const body = (page: Page) => page.locator(".fv-body");

test.beforeEach(({ page }) => page.goto("/#/changelog"));

test("slides keep their order, with their tables and pictures", async ({ page, daemon }) => {
  await openFile(page, "文档/读书会.pptx");
  const slides = body(page).locator("section");
  await expect(slides).toHaveText([
    /1 \/ 3\s*没读完的那几本\s*每人带一本\s*说说停在了哪一页/,
    /2 \/ 3\s*上次到场\s*谁\s*哪一本\s*陈屿\s*《夜航船》/,
    /3 \/ 3\s*地点\s*江边，靠窗那张桌子/,
  ]);
  const picture = slides.nth(2).locator("img");
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(1200);
  const address = await picture.getAttribute("src");
  await page.keyboard.press("Escape");
  daemon.troubled = true;
  const isGone = (url: string) => fetch(url).then(...[() => false, () => true]);
  expect(await page.evaluate(isGone, address!), "its picture is let go").toBe(true);

  const many = Array.from({ length: 301 }, (_, i) => ({
    title: `S${i + 1}`,
    lines: i ? [] : ["a", "      b"],
  }));
  await openMadeUp(page, "many.pptx", pptx(many));
  await expect(slides).toHaveCount(300);
  await expect(body(page)).toContainText("只显示前 300 页");
  const [first, deepest] = await slides
    .locator("p")
    .evaluateAll((all) => all.map((p) => p.getBoundingClientRect().left));
  expect(deepest! - first!).toBe(64);
  await openMadeUp(page, "none.pptx", pptx([]));
  await expect(body(page)).toHaveText("没有幻灯片");
});

test("sheets show their cells under their letters, and say when there are more", async ({ page }) => {
  const rows = (count: number, width: number) =>
    Array.from({ length: count }, (_, i) => Array.from({ length: width }, (_, j) => (j ? "" : i + 1)));
  await openMadeUp(
    page,
    "a.xlsx",
    xlsx({
      够长: rows(2000, 1),
      够宽: rows(1, 100),
      太长: rows(2001, 1),
      太宽: rows(1, 101),
      空的: [],
      数: [[], ["", 1.5]],
    }),
  );
  const table = body(page).getByRole("table");
  const more = body(page).getByText("只显示前 2000 行、100 列");
  await expect(table.getByRole("row")).toHaveCount(2001);
  await expect(more).toHaveCount(0);
  await page.getByRole("button", { name: "够宽" }).click();
  await expect(table.getByRole("columnheader").last()).toHaveText("CV");
  await expect(more).toHaveCount(0);
  for (const name of ["太长", "太宽"]) {
    await page.getByRole("button", { name }).click();
    await expect(page.getByRole("button", { name }), "keeps the focus").toBeFocused();
    await expect(more).toBeVisible();
  }
  await page.getByRole("button", { name: "空的" }).click();
  await expect(body(page)).toContainText("这一页是空的");
  await page.getByRole("button", { name: "数" }).click();
  await expect(table.getByRole("row")).toHaveText([/^\s*A\s*B$/, /^1$/, /^2\s*1.5$/]);
});

test("a table in a text keeps commas, quotes and line ends inside its cells", async ({ page }) => {
  const text = '\ufeffa,"b, ""c""\r\nd"\r\n1\r2,3,4\n';
  await openMadeUp(page, "a.csv", text);
  const rows = body(page).locator("tr");
  await expect(rows).toHaveCount(3);
  expect(
    await rows.evaluateAll((all) => all.map((row) => [...row.children].map((cell) => cell.textContent))),
  ).toEqual([["a", 'b, "c"\nd'], ["1"], ["2", "3", "4"]]);
  await openMadeUp(page, "b.tsv", "a,b\tc\n".repeat(5000));
  await expect(rows).toHaveCount(2000);
  await expect(rows.last()).toHaveText("a,bc");
});

test("a Word document jumps inside itself, and only its web links lead out", async ({ page }) => {
  await openFile(page, "文档/租房合同.docx");
  await page.getByRole("link", { name: "第七条在第二页" }).click();
  await expect(page.getByText("第七条　提前退租")).toBeInViewport();
  await expect(page).toHaveURL(/#\/changelog$/);
  await expect(page.getByRole("link", { name: "房屋租赁条例" })).toHaveAttribute("target", "_blank");
  await openMadeUp(
    page,
    "a.docx",
    docx([
      { link: "server", to: "/api/auth/logout" },
      { link: "mail", to: "mailto:a@b.c" },
    ]),
  );
  await expect(body(page).getByText("server")).toBeVisible();
  await expect(body(page).getByRole("link")).toHaveText(["mail"]);
});

test("a Word document covers nothing but its own place, whatever its styles say", async ({ page }) => {
  const cover = "red;}:host{contain:none!important;position:fixed!important;inset:0;z-index:9999999";
  const office = "http://schemas.openxmlformats.org";
  const related = `Type="${office}/officeDocument/2006/relationships/styles" Target="styles.xml"`;
  const word = docx(["请登录"], {
    "_rels/document.xml.rels": `<Relationships xmlns="${office}/package/2006/relationships"><Relationship Id="rId1" ${related}/></Relationships>`,
    "styles.xml": `<w:styles xmlns:w="${office}/wordprocessingml/2006/main"><w:style w:type="paragraph" w:styleId="a"><w:rPr><w:color w:val="${cover}"/></w:rPr></w:style></w:styles>`,
  });
  await openMadeUp(page, "a.docx", word);
  await expect(body(page).getByText("请登录")).toBeVisible();
  await expect(page.locator(".fv-docx")).toHaveCSS("position", "fixed");
  await page.getByRole("button", { name: "关闭" }).click();
  await expect(page.locator(".fv-docx")).toHaveCount(0);
});

test("a document that is too large for a phone isn't taken apart, nor fetched to its end", async ({
  page,
}) => {
  const leftOff = page.waitForEvent("requestfailed");
  await openFile(page, "日志/收集器.log", "a.docx");
  await expect(body(page)).toContainText("文件较大（200.0 MB），下载后查看");
  expect((await leftOff).url()).toContain("/api/files/dl");
});

test("a reader that can't be loaded is asked for again with the next file", async ({ page, daemon }) => {
  await page.clock.install();
  await page.reload();
  for (const [reader, path, shown] of [
    ["/vendor/office/*", "文档/读书会.pptx", "h2"],
    ["/vendor/pdf/*", "行程/稳达搬家-报价单.pdf", "canvas"],
  ] as const) {
    await daemon.overrule({ path: reader, status: 503 });
    await openFile(page, path);
    await expect(body(page)).toContainText("打不开");
    await daemon.overrule({ path: reader, hang: true });
    await openFile(page, path);
    await expect.poll(() => daemon.requests(reader).then((all) => all.length)).toBe(2);
    await page.clock.runFor(60_000);
    await expect(body(page)).toContainText("打不开");
    await daemon.clear();
    await openFile(page, path);
    await expect(body(page).locator(shown).first()).toBeVisible();
  }
});

test("a PDF of 500 pages has them all at once, but draws only those that are near", async ({ page }) => {
  await openFile(page, "文档/家电手册.pdf");
  const pages = body(page).locator("canvas");
  await expect(pages).toHaveCount(500);
  /** The numbers of the pages that hold a picture. */
  const drawn = () =>
    pages.evaluateAll((all) => all.flatMap((page, i) => ((page as HTMLCanvasElement).width ? i + 1 : [])));
  await expect.poll(drawn).toEqual([1]);
  const [width, height] = await pages.first().evaluate((page) => [page.clientWidth, page.clientHeight]);

  await pages.nth(249).scrollIntoViewIfNeeded();
  await expect.poll(drawn).toContain(250);
  await expect.poll(drawn).not.toContain(1);
  expect(await pages.first().evaluate((page) => [page.clientWidth, page.clientHeight])).toEqual([
    width,
    height,
  ]);

  // Looking closer keeps the place.
  for (let i = 0; i < 3; i++) await page.getByTitle(/^放大/).click();
  await expect(pages.nth(249)).toBeInViewport();
  const sharp = () => pages.nth(249).evaluate((page: HTMLCanvasElement) => page.width / page.clientWidth);
  await expect.poll(sharp).toBeCloseTo(1, 1);

  const workers = page.workers().length;
  expect(workers).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => page.workers().length, "and its reader is gone with it").toBe(0);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("pages are as wide as the screen", async ({ page }) => {
    for (const path of ["文档/租房合同.docx", "行程/稳达搬家-报价单.pdf"]) {
      await openFile(page, path);
      const sheet = body(page).locator("section, canvas").first();
      await expect(sheet, path).toBeVisible();
      await expect.poll(async () => (await sheet.boundingBox())!.width, path).toBeLessThan(390);
      expect((await sheet.boundingBox())!.width, path).toBeGreaterThan(360);
      expect(await body(page).evaluate((b) => b.scrollWidth - b.clientWidth), path).toBe(0);
    }
  });
});
