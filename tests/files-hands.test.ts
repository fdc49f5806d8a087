// Hands on what the viewer shows: looking closer, moving about, paging through pictures, playing.

import type { Page } from "@playwright/test";
import { png } from "../daemon/files/pictures-and-sound";
import type { Named } from "../web/core/by-name";
import type {} from "../web/files/viewer/viewer";
import { addressOf, openFile, openMadeUp } from "./files-open";
import { expect, phone, test } from "./panel";

/**
 * The fields that the wheel test varies; the pointer's position is fixed by its helper.
 */
type Wheel = Pick<WheelEventInit, "deltaX" | "deltaY" | "deltaMode" | "ctrlKey">;

/**
 * Found by its title, since its text is the current zoom. A click on it goes back to 100%.
 */
const percent = (page: Page) => page.getByTitle("回到原大（⌘/Ctrl 0）");
const picture = (page: Page) => page.locator(".fv-body img");

/**
 * `naturalWidth` is 0 until the picture has loaded. Zooming and dragging before that would work
 * with sizes that aren't final.
 */
async function openPicture(page: Page): Promise<void> {
  await page.goto("/#/changelog");
  await openFile(page, "图/光谱.png");
  await expect.poll(() => picture(page).evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(1200);
}

/** Opens the first of three pictures of one message. */
async function openGallery(page: Page): Promise<void> {
  await page.goto("/#/changelog");
  const paths = ["图/光谱.png", "图/标志.svg", "图/外滩 傍晚.jpg"];
  // `slice(2)` takes off the folder: "图/光谱.png" becomes "光谱.png".
  const items = paths.map((path) => ({ url: addressOf(path), name: path.slice(2) }));
  // The function runs in the browser and can't see variables of the test, so the list is handed
  // over as an argument.
  await page.evaluate(
    (items) => (window as unknown as Named).openFile(items[0]!.url, items[0]!.name, { items, index: 0 }),
    items,
  );
}

test("pictures and pages zoom in steps, by the buttons, the keys and a double click", async ({ page }) => {
  // The same steps must hold for a picture and for a PDF, whose pages are drawn on canvases.
  for (const path of ["图/光谱.png", "文档/租房合同.pdf"]) {
    await page.goto("/#/changelog");
    if (path.endsWith("png")) await openPicture(page);
    else await openFile(page, "/api/matters/m1/files/稳达搬家-报价单.pdf");
    await expect(page.locator(".fv-body :is(img, canvas)").first()).toBeVisible();
    const closer = page.getByTitle(/^放大/);
    const further = page.getByTitle(/^缩小/);
    // 300% stands twice because another click at the top must change nothing; the same goes for
    // 50% below.
    for (const shown of ["150%", "200%", "300%", "300%"]) {
      await closer.click();
      await expect(percent(page)).toHaveText(shown);
    }
    await page.keyboard.press("ControlOrMeta+0");
    await expect(percent(page)).toHaveText("100%");
    for (const shown of ["75%", "50%", "50%"]) {
      await further.click();
      await expect(percent(page)).toHaveText(shown);
    }
    await page.keyboard.press("ControlOrMeta+=");
    await expect(percent(page)).toHaveText("75%");
    await percent(page).click();
  }
  await openPicture(page);
  // The second half of a double click that has opened it.
  await picture(page).hover();
  // A press with a click count of 2 and no first click before it: the first one went to whatever
  // opened the viewer. It mustn't zoom, while the whole `dblclick` below does.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await expect(percent(page)).toHaveText("100%");
  await picture(page).dblclick();
  await expect(percent(page)).toHaveText("200%");
  await picture(page).dblclick();
  await expect(percent(page)).toHaveText("100%");
});

test("a long screenshot can be read, and closer never makes a picture smaller", async ({ page }) => {
  await page.goto("/#/changelog");
  // The shade grows with the row, up to 8999 / 40 = 224, which still fits into a byte.
  await openMadeUp(
    page,
    "a.png",
    png(200, 9000, (_, y) => [y / 40, 120, 90]),
  );
  await expect.poll(() => picture(page).evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(200);
  const width = () => picture(page).evaluate((img) => img.clientWidth);
  // Fitted to the height it is a thin strip: even the full 800 pixels of the window would give 200
  // × 800 / 9000, about 18.
  expect(await width()).toBeLessThan(30);
  await picture(page).dblclick();
  // A double click goes to the true width here, as twice the fitted size would still be
  // unreadable.
  expect(await width()).toBe(200);
  await picture(page).dblclick();
  await expect(percent(page)).toHaveText("100%");
  // Every step is compared with the one before. A zoom that jumped to the true size and then went
  // on from the fitted one would shrink the picture and fail here. Nine steps are enough to end at
  // its own 200 pixels.
  for (let i = 0, before = 0; i < 9; i++) {
    await page.getByTitle(/^放大/).click();
    expect(await width()).toBeGreaterThanOrEqual(before);
    before = await width();
  }
  expect(await width()).toBe(200);
});

test("a wheel and a pinch zoom, two fingers on a trackpad move, and a drag holds the picture", async ({
  page,
}) => {
  await openPicture(page);
  const body = page.locator(".fv-body");
  // Sends a wheel event to the picture, 200 pixels across and 150 down in the viewer's body, and
  // tells whether the viewer took it for itself. Without `cancelable` nothing could be prevented
  // and the answer would be false each time.
  const wheel = (init: Wheel) =>
    body.evaluate((element, init) => {
      const { left, top } = element.getBoundingClientRect();
      const event = new WheelEvent("wheel", {
        bubbles: true,
        cancelable: true,
        clientX: left + 200,
        clientY: top + 150,
        ...init,
      });
      element.querySelector("img")!.dispatchEvent(event);
      return event.defaultPrevented;
    }, init);
  /** Where in the picture the pointer is, as a share of its width. */
  const under = () =>
    body.evaluate((element) => {
      // Uses the same 200 pixels as `wheel`; change one and the other has to follow.
      const picture = element.querySelector("img")!.getBoundingClientRect();
      return (element.getBoundingClientRect().left + 200 - picture.left) / picture.width;
    });

  // Movements that look like two fingers on a trackpad: with a sideways part, small, or in
  // fractions of a pixel. They are left to the browser, which scrolls, so the zoom stays at 100%.
  const moves: [what: string, event: Wheel][] = [
    ["across", { deltaX: 3, deltaY: 0 }],
    ["a little", { deltaY: 12 }],
    ["half pixels", { deltaY: 60.5 }],
  ];
  for (const [what, event] of moves) expect(await wheel(event), what).toBe(false);
  await expect(percent(page)).toHaveText("100%");

  const before = await under();
  // Each row goes on from the zoom of the row before, so their order matters. The figures fit a
  // factor of e^(0.0015 × pixels): 400 pixels give e^0.6, about 1.82. Three lines count like 100
  // pixels, 1.82 × e^0.15 = 2.12. A pinch is stronger, 2.12 × e^-0.12 = 1.88. The last two run
  // into the limits of 800% and 25%.
  const zooms: [what: string, event: Wheel, shown: string][] = [
    ["a notch", { deltaY: -400 }, "182%"],
    ["lines", { deltaY: -3, deltaMode: 1 }, "212%"],
    ["a pinch on a trackpad", { deltaY: 12, ctrlKey: true }, "188%"],
    ["as far as it goes", { deltaY: -4000 }, "800%"],
    ["and back", { deltaY: 9000 }, "25%"],
  ];
  for (const [what, event, shown] of zooms) {
    expect(await wheel(event), what).toBe(true);
    await expect(percent(page), what).toHaveText(shown);
    // Checked before the limits are reached. The share of the picture left of the pointer must be
    // what it was before zooming.
    if (what === "lines") expect(await under(), "the spot under the pointer").toBeCloseTo(before, 2);
  }
  // Slowly out of 100 %, which holds fast at first.
  await percent(page).click();
  // Ten pinches of 1 add up to e^0.1 = 1.105, shown as 111%. None of the tiny steps may be lost,
  // though each alone hardly moves the zoom.
  for (let i = 0; i < 10; i++) await wheel({ deltaY: -1, ctrlKey: true });
  await expect(percent(page)).toHaveText("111%");

  // Makes the picture larger than the body, so that there is something to scroll in both
  // directions.
  await wheel({ deltaY: -1200 });
  const box = (await body.boundingBox())!;
  const place = () => body.evaluate(({ scrollLeft, scrollTop }) => [scrollLeft, scrollTop] as const);
  const [x, y] = await place();
  await page.mouse.move(box.x + 300, box.y + 300);
  await page.mouse.down();
  await page.mouse.move(box.x + 250, box.y + 280, { steps: 5 });
  await page.mouse.up();
  // The pointer went 50 to the left and 20 up, so the scroll position grows by as much: the
  // picture sticks to the pointer.
  expect(await place()).toEqual([x + 50, y + 20]);
  await page.mouse.move(box.x + 100, box.y + 100);
  // Once the button is up, moving the pointer no longer drags.
  expect(await place()).toEqual([x + 50, y + 20]);
});

test("the pictures of a message follow one another, and the ends are ends", async ({ page }) => {
  await openGallery(page);
  const next = page.getByRole("button", { name: "下一张" });
  const previous = page.getByRole("button", { name: "上一张" });
  const count = page.locator(".fv-head small");
  await expect(count).toHaveText("1 / 3");
  await expect(previous).toBeDisabled();
  // The key has to respect the end just like the disabled button, and doesn't wrap round to the
  // last picture.
  await page.keyboard.press("ArrowLeft");
  await expect(count).toHaveText("1 / 3");
  await next.click();
  await expect(count).toHaveText("2 / 3");
  // The focus stays on the button when the picture changes, so it can be pressed again from the
  // keyboard.
  await expect(next).toBeFocused();
  await page.keyboard.press("ArrowRight");
  await expect(count).toHaveText("3 / 3");
  await expect(next).toBeDisabled();
  await page.keyboard.press("ArrowRight");
  await expect(page.getByRole("dialog", { name: "外滩 傍晚.jpg" })).toBeVisible();
  // However many there were, one step back closes the viewer.
  await page.goBack();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(page).toHaveURL(/#\/changelog$/);
});

test.describe("fingers", () => {
  test.use(phone);

  test("two zoom, one moves what is zoomed, and a swipe leads on", async ({ page }) => {
    await openGallery(page);
    await expect(picture(page)).toBeVisible();
    // Playwright's own touchscreen can tap but not drag or pinch, so the touches go through the
    // DevTools protocol, which ties this test to Chromium.
    const devtools = await page.context().newCDPSession(page);
    /** Moves fingers from the first points to the last. */
    const touch = async (...steps: [x: number, y: number][][]) => {
      // Each step lists all fingers at one moment. The first step puts them down, later ones move
      // them, and the empty list at the end lifts them.
      for (const [i, points] of steps.entries()) {
        const touchPoints = points.map(([x, y]) => ({ x, y }));
        await devtools.send("Input.dispatchTouchEvent", {
          type: i ? "touchMove" : "touchStart",
          touchPoints,
        });
      }
      await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
    };
    const count = page.locator(".fv-head small");

    // 45 pixels across are too few to turn the page. The next try goes 100 across but 80 down, and
    // fails for its slope; 100 across and 5 down counts.
    await touch([[300, 400]], [[270, 402]], [[255, 405]]);
    await expect(count, "too short").toHaveText("1 / 3");
    await touch([[300, 300]], [[200, 380]]);
    await expect(count, "too steep").toHaveText("1 / 3");
    await touch([[300, 400]], [[250, 402]], [[200, 405]]);
    await expect(count).toHaveText("2 / 3");
    await touch([[100, 400]], [[150, 402]], [[200, 405]]);
    await expect(count).toHaveText("1 / 3");

    await expect(picture(page)).toBeVisible();
    // The fingers start 40 pixels apart and end 120 apart, and 120 / 40 gives 300%. Their middle
    // stays at 200 throughout.
    await touch(
      [
        [180, 400],
        [220, 400],
      ],
      [
        [150, 400],
        [250, 400],
      ],
      [
        [140, 400],
        [260, 400],
      ],
    );
    await expect(percent(page)).toHaveText("300%");
    const left = () => page.locator(".fv-body").evaluate(({ scrollLeft }) => scrollLeft);
    const before = await left();
    // The same 100 pixels to the left that turned the page above now scroll by 100, because the
    // picture is zoomed.
    await touch([[300, 400]], [[250, 400]], [[200, 400]]);
    await expect(count, "a zoomed picture stays").toHaveText("1 / 3");
    expect((await left()) - before).toBe(100);
  });
});

test("a film waits for its owner, and its bar goes away while they watch", async ({ page }) => {
  await page.goto("/#/changelog");
  await openFile(page, "影音/落日.webm");
  const video = page.locator("video");
  const time = () => video.evaluate((video: HTMLVideoElement) => video.currentTime);
  const bar = page.getByRole("group", { name: "播放控制" });
  await expect(bar).toContainText("-0:24");
  await expect(video).toHaveJSProperty("paused", true);

  // An arrow key moves 5 seconds, a button 15. From 20 the next jump would reach 35 and stops at
  // the end, 24; backwards it goes to 9 and then stops at 0.
  await page.keyboard.press("ArrowRight");
  await expect.poll(time).toBe(5);
  await page.getByTitle("前进 15 秒").click();
  await expect.poll(time).toBe(20);
  await page.getByTitle("前进 15 秒").click();
  await expect.poll(time).toBe(24);
  for (const expected of [9, 0]) {
    await page.getByTitle("后退 15 秒").click();
    await expect.poll(time).toBe(expected);
  }
  // The slider runs in thousandths of the film: 500 is half of 24 seconds, 12.
  await page.getByRole("slider", { name: "进度" }).fill("500");
  await expect.poll(time).toBe(12);
  await expect(bar).toContainText("0:12");
  // Dragged away and back, it hasn't changed, and follows the film again.
  const slider = page.getByRole("slider", { name: "进度" });
  const { x, y, width, height } = (await slider.boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  for (const to of [0.8, 0.5]) await page.mouse.move(x + width * to, y + height / 2);
  await page.mouse.up();
  // Moves the film without the slider. 18 of 24 seconds is 750, so the slider shows that only if
  // it has let go of the drag.
  await video.evaluate((film: HTMLVideoElement) => {
    film.currentTime = 18;
  });
  await expect(slider).toHaveValue("750");
  // Back to the middle, which leaves 12 seconds to play during the checks that follow.
  await slider.fill("500");
  // "取消静音" contains "静音", hence `exact`.
  await page.getByTitle("静音", { exact: true }).click();
  await expect(page.getByTitle("取消静音")).toBeVisible();
  await expect(video).toHaveJSProperty("muted", true);

  await page.locator(".fv-qt-big").click();
  await expect(page.locator(".fv-qt-big")).toBeHidden();
  await expect(video).toHaveJSProperty("paused", false);
  // The bar fades instead of being removed, so its opacity is what tells.
  await expect(bar).toHaveCSS("opacity", "0");
  await page.mouse.move(600, 300);
  await expect(bar).toHaveCSS("opacity", "1");
  await page.keyboard.press("k");
  await expect(video).toHaveJSProperty("paused", true);

  await page.getByRole("button", { name: "全屏" }).first().click();
  await expect(page.getByTitle("退出全屏")).toBeVisible();
  await page.getByTitle("退出全屏").click();
  // A browser that refuses gives it the whole window instead.
  await page.evaluate(() => {
    // Replaces the method for all elements of the page, so the next click on 全屏 is refused and has
    // to fall back on filling the window of 1280 × 800.
    Element.prototype.requestFullscreen = () => Promise.reject(new Error("no"));
  });
  await page.getByRole("button", { name: "全屏" }).first().click();
  await expect.poll(() => page.locator(".fv-box").boundingBox()).toMatchObject({ width: 1280, height: 800 });
  // The handle keeps hold of the element after the viewer has taken it out of the page, where a
  // locator would no longer find it.
  const stopped = await video.evaluateHandle((video: HTMLVideoElement) => video);
  await page.keyboard.press("Escape");
  // Without its source the film can't go on playing or loading unseen.
  expect(await stopped.evaluate((video) => (video as HTMLVideoElement).getAttribute("src"))).toBeNull();
});

test("a film whose length isn't known yet doesn't say that it is over", async ({ page }) => {
  await page.goto("/#/changelog");
  await openFile(page, "影音/落日.webm");
  const left = page.locator(".fv-qt-left");
  await expect(left).toHaveText("-0:24");
  // From here the page's timers move when the test says so, which makes the wait below exact.
  await page.clock.install();
  // As Firefox does with a film that doesn't name its length.
  const grow = (duration: number) =>
    page.locator("video").evaluate((video, value) => {
      // A property on the element itself hides the browser's own `duration`. It has to be
      // configurable, or the second call would throw. The event is sent by hand, because the
      // browser knows nothing of the change.
      Object.defineProperty(video, "duration", { value, configurable: true });
      video.dispatchEvent(new Event("durationchange"));
    }, duration);
  // While the length keeps changing, the time left stays blank instead of showing a wrong end.
  for (const duration of [30, 31, 32]) {
    await grow(duration);
    await expect(left).toHaveText("");
  }
  // After 1.1 seconds without another change the length counts as known: 32 seconds, none of them
  // played.
  await page.clock.runFor(1100);
  await expect(left).toHaveText("-0:32");
});
