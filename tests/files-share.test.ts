// A document as one long picture: what the owner sees in the preview is what others get, and their phones read the code
// on it.

import { readFileSync } from "node:fs";
import type { Download, Page } from "@playwright/test";
import decodeQR from "qr/decode.js";
import { openFile, openMadeUp } from "./files-open";
import { type FakeHost, insideAndroidApp } from "./host-shells";
import { expect, phone, test } from "./panel";

const TRIP = "行程/上海三日行程.md";

const preview = (page: Page) => page.getByRole("dialog", { name: "分享长图" });
const sheet = (page: Page) => preview(page).getByRole("article");
const signature = (page: Page) => sheet(page).getByText("阿澄的澄枢分身");
/**
 * Without `exact`, the name would match as a substring, so a longer label containing these two
 * characters would also fit.
 */
const shareButton = (page: Page) => preview(page).getByRole("button", { name: "分享", exact: true });

/**
 * Returns only once the sheet is visible, so callers can measure or photograph it straight away.
 */
async function openPreview(page: Page): Promise<void> {
  await page.getByRole("button", { name: "分享长图" }).click();
  await expect(sheet(page)).toBeVisible();
}

async function share(page: Page): Promise<Download> {
  // The wait for the download starts before the click; the other way round, a quick download could
  // be over before anyone listens.
  const [download] = await Promise.all([page.waitForEvent("download"), shareButton(page).click()]);
  return download;
}

interface Pixels {
  readonly width: number;
  readonly height: number;
  /** Red, green, blue and opacity of each, row by row. */
  readonly data: Uint8Array;
}

/** What a PNG shows; `width` shrinks it. */
async function pixelsOf(page: Page, png: Buffer, width = 0): Promise<Pixels> {
  // The browser does the decoding, so the function runs inside the page and can use only what is
  // passed in as its argument. The rest pattern splits the encoded bytes from width and height.
  const { data, ...size } = await page.evaluate(
    async ([address, wanted]) => {
      const image = new Image();
      image.src = address;
      await image.decode();
      // Zero means the picture's own width. The height follows in proportion: 780 by 4000 shrunk
      // to 90 gives 4000 * 90 / 780 = 461.5, rounded to 462.
      const width = wanted || image.width;
      const height = Math.round((image.height * width) / image.width);
      const pen = new OffscreenCanvas(width, height).getContext("2d")!;
      pen.drawImage(image, 0, 0, width, height);
      const bytes = pen.getImageData(0, 0, width, height).data;
      // The pixels travel back to the test as one base64 string instead of a huge list of numbers.
      const reader = new FileReader();
      reader.readAsDataURL(new Blob([bytes]));
      // Setting `onload` after the read has begun is early enough, because the event can't fire
      // before this script yields.
      await new Promise((done) => (reader.onload = done));
      return { width, height, data: reader.result as string };
    },
    [`data:image/png;base64,${png.toString("base64")}`, width] as const,
  );
  // Cuts the data URL's header up to its first comma; base64 itself holds no commas.
  return { ...size, data: Buffer.from(data.replace(/^[^,]*,/, ""), "base64") };
}

for (const [name, layout] of Object.entries({
  desktop: { viewport: { width: 1280, height: 2000 } },
  phone,
})) {
  test.describe(name, () => {
    // The later `viewport` wins over the spread one: each layout keeps its width, but both get the
    // same height and two device pixels per CSS pixel.
    test.use({ ...layout, viewport: { ...layout.viewport, height: 2000 }, deviceScaleFactor: 2 });

    test("the picture is what the preview shows, and its code leads to the installation", async ({
      page,
    }) => {
      await page.goto("/#/changelog");
      await openFile(page, TRIP);
      await openPreview(page);
      await expect(signature(page)).toBeVisible();
      // Taken before sharing, because a successful share closes the preview.
      const seen = await sheet(page).screenshot();
      const download = await share(page);
      expect(download.suggestedFilename()).toBe("上海三日行程-澄枢分享.png");
      await expect(page.getByText("已下载 上海三日行程-澄枢分享.png")).toBeVisible();
      await expect(preview(page)).toHaveCount(0);

      const png = readFileSync(await download.path());
      const made = await pixelsOf(page, png);
      // The sheet is at most 720 CSS pixels wide, drawn at double scale: 1280 gives 2 * 720 =
      // 1440, and a phone 390 wide gives 780.
      expect(made.width).toBe(2 * Math.min(720, layout.viewport.width));
      expect(decodeQR(made)).toBe("https://quazel.invalid/install?from=mdshare&ref=acheng0000000000000000");
      // Small, so that the edges of letters don't count.
      const [a, b] = [await pixelsOf(page, seen, 90), await pixelsOf(page, png, 90)];
      expect(b.height).toBe(a.height);
      // Counts single channel values, four to a pixel, not pixels. At 90 by 400 there are 144,000
      // of them, and fewer than 1,440 may differ by more than 40.
      const off = a.data.filter((value, i) => Math.abs(value - b.data[i]!) > 40).length;
      expect(off / a.data.length).toBeLessThan(0.01);
    });
  });
}

test("whatever a document holds, there is a picture; what can't be had is missing from it", async ({
  page,
  daemon,
}) => {
  daemon.troubled = true;
  const dot =
    '<svg xmlns="http://www.w3.org/2000/svg" width="600" height="900"><rect width="600" height="900"/></svg>';
  // It lets its picture be seen, but not be had.
  await page.route("https://elsewhere.test/**", (route) =>
    route.request().resourceType() === "fetch"
      ? route.abort()
      : route.fulfill({ contentType: "image/svg+xml", body: dot }),
  );
  // The control characters and U+FFFE are forbidden in XML, and `]]>` may not stand in its text,
  // so this would break a picture built from unescaped markup. The last image doesn't exist.
  const text =
    "a\u0000\u000b\u001b\ufffe]]></style><b>&nbsp;&amp;`]]>` 😀\n\n![](https://elsewhere.test/a.svg)\n\n![](gone.png)";
  await page.goto("/#/changelog");
  await openMadeUp(page, "a.md", text);
  await openPreview(page);
  // The dot is 900 high, so a taller sheet means that the preview has loaded it. Sharing earlier
  // would prove nothing about leaving it out.
  await expect.poll(() => sheet(page).evaluate((all) => all.scrollHeight)).toBeGreaterThan(900);
  const png = await pixelsOf(page, readFileSync(await (await share(page)).path()));
  // At double scale the dot alone would take 1800 pixels, so a lower picture can't contain it.
  expect(png.height).toBeLessThan(2 * 900);
  expect(decodeQR(png)).toContain("quazel.invalid");
});

test("long lines of code are all on the picture", async ({ page }) => {
  await page.goto("/#/changelog");
  // Two hundred characters that can break at spaces, then two hundred with no place to break: both
  // kinds of line must wrap.
  await openMadeUp(page, "a.md", `\`\`\`\n${"abc ".repeat(50)}${"x".repeat(200)}\n\`\`\`\n`);
  await openPreview(page);
  const code = sheet(page).locator("pre");
  expect(await code.evaluate((pre) => pre.scrollWidth - pre.clientWidth)).toBe(0);
});

test("a picture that can't be made says why, and the next try works", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  await openFile(page, TRIP);
  await openPreview(page);
  daemon.troubled = true;
  // Set up after the page has loaded, so the failure hits what is requested for the picture.
  await page.route("**/style.css*", (route) => route.fulfill({ status: 500 }));
  await shareButton(page).click();
  await expect(page.getByText("没生成出来：样式取不到")).toBeVisible();
  await page.unrouteAll();
  // The second click of an impatient owner makes no second picture.
  const downloads: Download[] = [];
  page.on("download", (download) => downloads.push(download));
  await shareButton(page).dblclick();
  // The count below is read once, without polling, so the closing of the preview serves as the
  // sign that sharing is over.
  await expect(preview(page)).toHaveCount(0);
  expect(downloads.length).toBe(1);
});

test("the owner signs or doesn't, and this device remembers it", async ({ page }) => {
  await page.goto("/#/changelog");
  await openFile(page, TRIP);
  await openPreview(page);
  const sign = preview(page).getByRole("button", { name: "署名" });
  await expect(sign).toHaveAttribute("aria-pressed", "true");
  await sign.press("Enter");
  await expect(signature(page)).toBeHidden();
  // Reloading drops whatever the page held in memory, so the choice must have been stored.
  await page.reload();
  await openFile(page, TRIP);
  await openPreview(page);
  await expect(signature(page)).toBeHidden();
  await sign.click();
  await expect(signature(page)).toBeVisible();
});

test("without a name nobody can sign, and a wrong fingerprint is left out", async ({ page, daemon }) => {
  const guide = "text=https%3A%2F%2Fquazel.invalid%2Finstall%3Ffrom%3Dmdshare";
  const none = "还没设置名字，长图上署不了名";
  // A fingerprint counts only with 22 characters from the URL-safe alphabet. The first is one
  // short at 21, the second has 22 but ends in a slash, and the third, 20 plus `-_`, passes and is
  // added as `ref` even without a name.
  const cases: [status: object, code: string, why: string][] = [
    [{ body: { name: "我", name_placeholder: true, fingerprint: "a".repeat(21) } }, guide, none],
    [{ body: { name: "", fingerprint: `${"a".repeat(21)}/` } }, guide, none],
    [{ body: { fingerprint: `${"a".repeat(20)}-_` } }, `${guide}%26ref%3D${"a".repeat(20)}-_`, none],
    [{ status: 500 }, guide, "没能读到你的名字，这次署不了名"],
  ];
  for (const [status, code, why] of cases) {
    await daemon.overrule({ path: "/api/a2a/status", ...status });
    await page.goto("/#/changelog");
    // Going to an address that differs only after the `#` keeps the loaded page, so the reload is
    // what makes each case start afresh.
    await page.reload();
    await openFile(page, TRIP);
    await openPreview(page);
    const sign = preview(page).getByRole("button", { name: "署名" });
    await expect(sign).toBeDisabled();
    await expect(sign).toHaveAttribute("title", why);
    await expect(sheet(page).getByText("的澄枢分身")).toHaveCount(0);
    // Requests of earlier cases are still on the list, so only the latest counts, and it may
    // arrive after the sheet is visible.
    await expect.poll(async () => (await daemon.requests("/api/qr.svg")).at(-1)?.query).toBe(code);
  }
  // The next picture asks again, and so does one after the owner has taken another name.
  for (const name of ["阿橙", "小满"]) {
    // There is no reload here: the first name must replace a failed answer and the second a
    // successful one, so neither may be kept between previews.
    await daemon.overrule({ path: "/api/a2a/status", body: { name } });
    await page.keyboard.press("Escape");
    await openPreview(page);
    await expect(sheet(page).getByText(`${name}的澄枢分身`)).toBeVisible();
  }
});

test("it closes by itself alone, and with the document that it shows", async ({ page }) => {
  await page.goto("/#/changelog");
  await openFile(page, TRIP);
  const ways = [
    () => preview(page).getByRole("button", { name: "关闭" }).click(),
    () => page.keyboard.press("Escape"),
    () => page.goBack(),
  ];
  const viewer = page.getByRole("dialog", { name: "上海三日行程.md" });
  for (const close of ways) {
    await openPreview(page);
    await close();
    await expect(preview(page)).toHaveCount(0);
    await expect(viewer).toBeVisible();
  }
  await openPreview(page);
  await openFile(page, "文档/便条.txt");
  await expect(preview(page)).toHaveCount(0);
  // One step back must reach the changelog, so an entry left in the history by the closed preview
  // would show up here.
  await page.goBack();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(page).toHaveURL(/#\/changelog$/);
});

test.describe("in the Android app", () => {
  test.use(phone);

  const captures = ({ calls }: FakeHost) => calls.filter(([name]) => name === "shareLongImage");

  test("the app finds nothing on the page but the picture, and says how it went", async ({ page }) => {
    const app = await insideAndroidApp(page);
    await page.goto("/#/changelog");
    await openFile(page, TRIP);
    await openPreview(page);
    // Measured before the click, as the height that the bare page must have during the capture.
    const height = await sheet(page).evaluate((all) => all.scrollHeight);
    await shareButton(page).click();
    await expect.poll(() => captures(app)).toEqual([["shareLongImage", "上海三日行程"]]);
    await expect(shareButton(page)).toBeHidden();
    // `scale: "css"` gives one pixel per CSS pixel whatever the phone's density, so the size
    // compares directly with the layout.
    const photo = await pixelsOf(page, await page.screenshot({ fullPage: true, scale: "css" }));
    expect(photo).toMatchObject({ width: 390, height });
    // `innerText` leaves out hidden text, and the anchors at both ends rule out anything visible
    // before the signature or after the last line.
    await expect(page.locator("body")).toHaveText(/^\s*阿澄的澄枢分身.*扫码下载澄枢\s*$/s, {
      useInnerText: true,
    });

    // A failed capture shows the app's own words and keeps the preview open for another try; a
    // successful one closes the preview but not the document beneath.
    await app.callPage("__qzShareDone", false, "相册满了");
    await expect(page.getByText("相册满了")).toBeVisible();
    await shareButton(page).click();
    await expect.poll(() => captures(app).length).toBe(2);
    await app.callPage("__qzShareDone", true, "分成了两张");
    await expect(page.getByText("分成了两张")).toBeVisible();
    await expect(preview(page)).toHaveCount(0);
    await expect(page.getByRole("dialog")).toBeVisible();
  });

  test("an app that never answers gives the page back after half a minute", async ({ page }) => {
    const app = await insideAndroidApp(page);
    // Installed before the page loads, so that the page's timers run on the fake clock.
    await page.clock.install();
    await page.goto("/#/changelog");
    await openFile(page, TRIP);
    await openPreview(page);
    await shareButton(page).click();
    // Time may move only after the app has been called; otherwise the half minute could pass
    // before the page starts waiting.
    await expect.poll(() => captures(app).length).toBe(1);
    await page.clock.runFor(30_000);
    await expect(page.getByText("没截成")).toBeVisible();
    await expect(shareButton(page)).toBeVisible();
  });
});
