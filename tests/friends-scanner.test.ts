// The phone's scanner. The browser's camera shows a film that each test writes; whatever a code says, nothing is opened or
// sent before the owner has agreed.

import { rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { encodeQR } from "qr";
import { withModules } from "./modules";
import { expect, test as panelTest, phone } from "./panel";

/**
 * A test holds up a code by rewriting a film file that the browser plays as its camera. `film`
 * names the file, `launchOptions` tells the browser to play it, and `camera` hands the test
 * `shows`, which draws the code with `filmOf`.
 */
interface Camera {
  /** Holds a code before the camera. */
  shows(text: string): void;
}

/**
 * `film` and `launchOptions` live as long as the worker, because the path must be known when the
 * browser starts. `camera` is made anew for each test that asks for it, so no code is left over
 * from the test before.
 */
const test = panelTest.extend<{ camera: Camera }, { film: string }>({
  film: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner wants to see what a fixture asks for
    async ({}, use, { workerIndex }) => {
      // The process id and worker index keep workers that run side by side from writing over each
      // other's film.
      const film = join(tmpdir(), `quazel-film-${process.pid}-${workerIndex}.y4m`);
      await use(film);
      // `force` matters when no test of this worker asked for `camera`: the file was then never
      // written, and removing it would fail.
      rmSync(film, { force: true });
    },
    { scope: "worker" },
  ],
  launchOptions: [
    async ({ launchOptions, film }, use) => {
      // The first flag answers the permission prompt, the second puts a fake device in place of a
      // real camera, and the third makes that device play the film.
      const camera = [
        "--use-fake-ui-for-media-stream",
        "--use-fake-device-for-media-stream",
        `--use-file-for-fake-video-capture=${film}`,
      ];
      // Since `args` comes after the spread, this list replaces one that the launch options may
      // already hold; it isn't added to it.
      await use({ ...launchOptions, args: camera });
    },
    { scope: "worker" },
  ],
  camera: async ({ film, context }, use) => {
    await context.grantPermissions(["camera"]);
    const shows = (text: string) => writeFileSync(film, filmOf(text));
    // An empty picture is written before the test begins, so that the browser finds a film even if
    // the test opens the camera before it has shown a code.
    shows("");
    await use({ shows });
  },
});
test.use(phone);

/**
 * Width and height of the film in pixels, and the side of one square of the code. A code and its
 * border have to fit into 480 pixels, which at 5 each is 96 squares.
 */
const [WIDTH, HEIGHT, DOT] = [640, 480, 5];

/** One still picture as a film, in grey, with a code in its middle. */
function filmOf(text: string): Buffer {
  const light = Buffer.alloc(WIDTH * HEIGHT, 170);
  // The raw form is a list of rows with one truthy or falsy entry per square, its border of 3
  // included. Without text the list is empty, so the loops below draw nothing and the picture
  // stays evenly grey.
  const code = text ? encodeQR(text, "raw", { border: 3 }) : [];
  // Rounded because it becomes an index into the buffer. A code of 25 squares is 31 with its
  // border, or 155 pixels: left is 242.5, rounded to 243, and top is 162.5, rounded to 163.
  const left = Math.round((WIDTH - code.length * DOT) / 2);
  const top = Math.round((HEIGHT - code.length * DOT) / 2);
  for (let y = 0; y < code.length * DOT; y++) {
    for (let x = 0; x < code.length * DOT; x++) {
      // Dividing by DOT repeats each square over 5 by 5 pixels: x from 0 to 4 reads column 0, x
      // from 5 to 9 column 1.
      const dark = code[Math.floor(y / DOT)]![Math.floor(x / DOT)];
      light[(top + y) * WIDTH + left + x] = dark ? 16 : 235;
    }
  }
  const head = `YUV4MPEG2 W${WIDTH} H${HEIGHT} F20:1 Ip A1:1 C420jpeg\n`;
  // In 4:2:0 the brightness of all pixels comes first, then two colour planes of a quarter of that
  // size each, hence half as many bytes again. 128 is neutral in both, which leaves the picture
  // grey. The header's size must agree with these lengths.
  const picture = Buffer.concat([Buffer.from("FRAME\n"), light, Buffer.alloc((WIDTH * HEIGHT) / 2, 128)]);
  return Buffer.concat([Buffer.from(head), picture, picture]);
}

const scanner = (page: Page) => page.getByRole("dialog", { name: "扫一扫" });
const sheet = (page: Page) => page.locator(".m-sheet");
/**
 * Names match by substring unless they are exact. "文件" would otherwise also fit a button whose
 * name merely contains it.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/**
 * Opens the scanner from the chat list. Between two scans only the part after "#" changes, so the
 * page isn't loaded anew; tests that scan twice count on what they put into `window` still being
 * there.
 */
async function scan(page: Page): Promise<void> {
  await page.goto("/#/chat");
  await page.getByTitle("加好友 / 发起群聊 / 加入群 / 创建 Agent").click();
  await press(page, "扫一扫");
}

test("a friend's card fills in the request", async ({ page, daemon, camera }) => {
  const card = "QUAZEL://card?v=2&pk=shenmo0000000000000000&name=Mo";
  camera.shows(card);
  await scan(page);
  await expect(page.getByLabel("扫到的名片（确认后发送申请）")).toHaveValue(card);
  // Asked once the card is in its field and before the button is pressed, so a request sent by the
  // scan itself would show here.
  expect(await daemon.requests("/api/a2a/friends/add")).toEqual([]);
  await press(page, "发送好友申请");
  await expect(sheet(page)).toHaveCount(0);
  expect(await daemon.requests("/api/a2a/friends/add")).toHaveLength(1);
});

test("a web page opens only when the owner has seen whose it is, and gets no hold of the panel", async ({
  page,
  context,
  camera,
}) => {
  const address = "https://shop.example:8443/menu?table=3";
  // The route belongs to the context because the popup is a page of its own, which a route on
  // `page` wouldn't cover. Answering here also keeps the test off the network.
  await context.route(address, (route) => route.fulfill({ contentType: "text/html", body: "Soup" }));
  camera.shows(address);
  await scan(page);
  // The host with its port stands directly before the whole address, so the expected text is the
  // two joined without a space.
  await expect(sheet(page)).toContainText(`shop.example:8443${address}`);
  // The wait begins before the press; a popup that opened sooner than the listener would be
  // missed.
  const opened = page.waitForEvent("popup");
  await press(page, "打开");
  const popup = await opened;
  await expect(popup).toHaveURL(address);
  // With `opener` null, the opened page has no handle by which it could steer the panel's window.
  expect(await popup.evaluate(() => opener)).toBeNull();
  await expect(sheet(page)).toHaveCount(0);
});

test("instructions for the Vozud are sent alone, and only when the owner agrees", async ({
  page,
  daemon,
  camera,
}) => {
  // The "&" and the "%20" test the decoding. Encoded, they travel as "%26" and "%2520", and one
  // decoding gives the address back. A second one would turn "%20" into a space, and the request
  // expected below would no longer match.
  const skill = "https://tasks.example/order.md?table=7&note=a%20b";
  camera.shows(`quazel://agent?skill=${encodeURIComponent(skill)}`);
  await page.goto("/#/chat/__vozud__");
  const composer = page.locator("#m-vozud-input");
  // A half-written sentence and a chosen file wait in the composer from here on. Sending the
  // scanned instructions must neither take them along nor clear them.
  await composer.fill("还没写完");
  const chosen = page.waitForEvent("filechooser");
  await page.getByTitle("图片 / 文件").click();
  await press(page, "文件");
  await (await chosen).setFiles([{ name: "清单.txt", mimeType: "", buffer: Buffer.from("水") }]);
  await expect(page.locator(".cimg-item")).toHaveCount(1);

  // Filtered by method, so that other calls to the same path don't count as something sent.
  const asked = async () => (await daemon.requests("/api/autonomy/chat")).filter((r) => r.method === "POST");
  await scan(page);
  await expect(sheet(page)).toContainText("tasks.example");
  await press(page, "不交给它");
  await scan(page);
  // Checked after one refusal and a second scan: neither the scans nor the "no" may have posted
  // anything.
  expect(await asked()).toEqual([]);
  await press(page, "交给分身");
  const request = `我用扫一扫扫了一个交给分身办的码，请按这份说明去办：${skill}`;
  await expect.poll(asked).toHaveLength(1);
  expect((await asked())[0]!.body).toMatchObject({ body: request });
  // The file that waits in the composer would show up here if the request were put together from
  // the composer.
  expect((await asked())[0]!.body).not.toHaveProperty("files");
  await expect(page.locator(".wx-convb")).toContainText(request);
  await expect(composer).toHaveValue("还没写完");
  await expect(page.locator(".cimg-item")).toHaveCount(1);
});

test("an unknown code leaves the scanner on, and a picture from the album is read as well", async ({
  page,
  camera,
}) => {
  camera.shows("WIFI:S:home;;");
  await scan(page);
  await expect(scanner(page)).toContainText("澄枢不认识这个二维码");
  // Has the daemon draw a code and the browser turn it into a PNG, since the album needs a picture
  // of pixels and the daemon's is an SVG. The canvas starts transparent, so it is painted white
  // first.
  const picture = async (text: string) => {
    await page.evaluate(
      async (address) => {
        const image = new Image();
        image.src = address;
        await image.decode();
        const canvas = document.createElement("canvas");
        canvas.width = canvas.height = 300;
        const pen = canvas.getContext("2d")!;
        pen.fillStyle = "white";
        pen.fillRect(0, 0, 300, 300);
        pen.drawImage(image, 0, 0, 300, 300);
        Object.assign(window, { drawn: canvas.toDataURL("image/png") });
      },
      `/api/qr.svg?text=${encodeURIComponent(text)}`,
    );
    const drawn = await page.evaluate(() => (window as unknown as { drawn: string }).drawn);
    // The data URL is a head, a comma and the base64 text. Base64 has no comma, so the second part
    // is the whole picture.
    return { name: "code.png", mimeType: "image/png", buffer: Buffer.from(drawn.split(",")[1]!, "base64") };
  };
  const album = page.locator(".mqr-scan input");
  // The camera shows nothing from here on, so that what is found next can be put down to the
  // album.
  camera.shows("");
  // A picture by name and type only: its bytes are plain text, which no decoder can read. The
  // scanner must say so and stay open for the next try.
  await album.setInputFiles({ name: "tree.png", mimeType: "image/png", buffer: Buffer.from("a tree") });
  await expect(scanner(page)).toContainText("这张图里没认出二维码，换一张试试");
  await album.setInputFiles(await picture("https://shop.example/menu"));
  await expect(sheet(page)).toContainText("shop.example");
});

test("of a large photo only as much travels as a code needs", async ({ page, daemon }) => {
  await scan(page);
  const size = await page.evaluate(async () => {
    const code = new Image();
    code.src = "/api/qr.svg?text=https://shop.example/menu";
    await code.decode();
    const canvas = document.createElement("canvas");
    [canvas.width, canvas.height] = [4000, 3000];
    const pen = canvas.getContext("2d")!;
    // The squares make the photo hard to compress, so that its file is large. Their places and
    // colours follow from `i` alone, which gives the same picture in every run: square 1 lies at
    // 3919, 2729.
    for (let i = 0; i < 40_000; i++) {
      pen.fillStyle = `hsl(${i * 7} 60% ${30 + (i % 40)}%)`;
      pen.fillRect((i * 7919) % 4000, (i * 104_729) % 3000, 40, 40);
    }
    pen.fillStyle = "white";
    pen.fillRect(1600, 1100, 800, 800);
    pen.drawImage(code, 1600, 1100, 800, 800);
    const photo = await new Promise<Blob | null>((drawn) => canvas.toBlob(drawn, "image/jpeg", 0.95));
    const chosen = new DataTransfer();
    // A script can't put files into an input directly, but it can assign the list of a
    // DataTransfer. That fires no event, so `change` is dispatched by hand below.
    chosen.items.add(new File([photo!], "photo.jpg", { type: "image/jpeg" }));
    const album = document.querySelector<HTMLInputElement>(".mqr-scan input")!;
    album.files = chosen.files;
    album.dispatchEvent(new Event("change"));
    return photo!.size;
  });
  await expect(sheet(page)).toContainText("shop.example");
  const sent = (await daemon.requests("/api/qr/decode")).at(-1)!.body as { image: string };
  // Compares the length of the text that was sent with the bytes of the photo itself. A photo
  // passed on in full would be well over a third.
  expect(sent.image.length).toBeLessThan(size / 3);
});

test("without a camera there is still the album, and leaving stops a camera that comes late", async ({
  page,
  camera,
}) => {
  camera.shows("");
  // Runs in the page before its own scripts, so the panel finds the changed `getUserMedia` from
  // the start.
  await page.addInitScript(() => {
    const devices = navigator.mediaDevices;
    const open = devices.getUserMedia.bind(devices);
    const streams: MediaStream[] = [];
    Object.assign(window, { streams });
    let asked = 0;
    devices.getUserMedia = async (wish) => {
      // The first request is refused as if the owner had said no. Later ones get a real stream
      // from the fake camera, but only once the test lets them.
      if (asked++ === 0) throw new DOMException("no", "NotAllowedError");
      const stream = await open(wish);
      // The stream is already open here, yet the panel doesn't have it. `opens` appearing in
      // `window` tells the test that this point is reached, and calling it hands the stream over.
      await new Promise((done) => Object.assign(window, { opens: done }));
      streams.push(stream);
      return stream;
    };
  });
  await scan(page);
  await expect(scanner(page)).toContainText("打不开摄像头");
  await press(page, "返回");
  await scan(page);
  await page.waitForFunction(() => "opens" in window);
  // The scanner is left while its request for the camera is still pending, so there is no stream
  // yet that closing could stop.
  await page.keyboard.press("Escape");
  await expect(scanner(page)).toHaveCount(0);
  await page.evaluate(() => (window as unknown as { opens: () => void }).opens());
  const states = () =>
    page.evaluate(() =>
      (window as unknown as { streams: MediaStream[] }).streams.map((s) => s.getTracks()[0]!.readyState),
    );
  // Polled because the panel gets the stream only after `opens` has run. The single entry also
  // shows that the second visit opened the camera once.
  await expect.poll(states).toEqual(["ended"]);
});

/** Lets the camera have a zoom and a lamp, and the phone several lenses; `wishes` then lists what was asked of them. */
async function betterCamera(
  page: Page,
  can: object,
  lenses: readonly string[] = [],
): Promise<() => Promise<unknown[]>> {
  // Must be called before the page loads, as the script changes the browser's classes for
  // documents that come later. The abilities and labels go in as arguments, since the script can't
  // see this function's variables.
  await page.addInitScript(
    ([abilities, labels]) => {
      const wishes: unknown[] = [];
      Object.assign(window, { wishes });
      const track = MediaStreamTrack.prototype;
      track.getCapabilities = () => abilities;
      // Nothing is applied to the fake camera. The first advanced wish is noted down, which is
      // enough to tell what the scanner asked for and in which order.
      track.applyConstraints = async (wish) => {
        wishes.push(wish?.advanced?.[0]);
      };
      // Without labels the browser's own list of devices stays in place, and `wishes` holds
      // constraints only.
      if (labels.length === 0) return;
      const devices = navigator.mediaDevices;
      const open = devices.getUserMedia.bind(devices);
      const all = labels.map((label, i) => ({ kind: "videoinput", label, deviceId: `lens-${i}` }));
      devices.enumerateDevices = async () => all as MediaDeviceInfo[];
      let current = "lens-0";
      track.getSettings = () => ({ deviceId: current });
      // Notes the lens that is asked for, lens-0 if none is named, and lets `getSettings` report
      // it as current. The stream itself comes from the fake camera, which knows none of these
      // ids, so they aren't passed on.
      devices.getUserMedia = (wish) => {
        const { deviceId } = wish!.video as { deviceId?: { exact: string } };
        current = deviceId?.exact ?? "lens-0";
        wishes.push(current);
        return open({ video: true });
      };
    },
    [can, lenses] as const,
  );
  return () => page.evaluate(() => (window as unknown as { wishes: unknown[] }).wishes);
}

test("the main lens is chosen and remembered", async ({ page, camera }) => {
  camera.shows("");
  const lenses = ["camera2 2, facing back (ultra wide)", "camera2 1, facing front", "camera2 0, facing back"];
  const wishes = await betterCamera(page, {}, lenses);
  await scan(page);
  // The first request names no lens and gets the ultra wide one. Once the labels are known, the
  // scanner changes to lens-2, the other one that faces back.
  await expect.poll(wishes).toEqual(["lens-0", "lens-2"]);
  await press(page, "返回");
  await scan(page);
  // The second visit adds a single entry: it goes to lens-2 at once, without the detour over
  // lens-0.
  await expect.poll(wishes).toEqual(["lens-0", "lens-2", "lens-2"]);
});

test("the camera's own zoom searches by itself until the owner takes over", async ({ page, camera }) => {
  camera.shows("");
  await page.clock.install();
  const wishes = await betterCamera(page, {
    zoom: { min: 0.5, max: 10 },
    focusMode: ["continuous"],
    torch: true,
  });
  await scan(page);
  // From here on only the test lets time pass; two taps are no double tap when the machine is busy between them.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000));
  await press(page, "手电筒");
  await expect(page.getByRole("button", { name: "手电筒" })).toHaveAttribute("aria-pressed", "true");
  // The zoom starts at 1 although the camera could go down to 0.5. These wishes come in this
  // order, with the lamp last because the test pressed it.
  const start = [{ zoom: 1 }, { focusMode: "continuous" }, { torch: true }];
  await expect.poll(wishes).toEqual(start);
  // A tick waits for the answer to the one before it.
  const after = async (ms: number) => {
    for (let passed = 0; passed < ms; passed += 250) await page.clock.runFor(250);
  };
  // Each try lets a quarter of a second pass and then reads the text once, so the clock moves no
  // further than the step that brought it.
  const passUntil = (text: string) =>
    expect(async () => {
      await after(250);
      expect(await scanner(page).textContent()).toContain(text);
    }).toPass();
  await passUntil("2.0×");
  await passUntil("1.0×");
  await passUntil("前后挪一挪，拿稳一点");
  // Two taps on the same spot, with no time let through between them, count as a double tap and
  // set the zoom to 2.5.
  await scanner(page).tap({ position: { x: 100, y: 150 } });
  await scanner(page).tap({ position: { x: 100, y: 150 } });
  await expect(scanner(page)).toContainText("2.5×");
  // Long enough for a search that still ran to have changed the zoom again; its steps in the table
  // of times below are shorter than this.
  await after(10_000);
  await expect(scanner(page)).toContainText("2.5×");
  // The list is compared in full, so a zoom that was asked for but never shown in the text would
  // be noticed as well.
  expect(await wishes()).toEqual([...start, { zoom: 2 }, { zoom: 1 }, { zoom: 2.5 }]);
});

/**
 * For the type checker only. The value exists in the page, where `withModules` has been given
 * these same two modules.
 */
declare const modules: typeof import("../web/friends/scanner/codes") &
  typeof import("../web/friends/scanner/zoom");

const READERS = {
  browser: "Mozilla/5.0 (Linux; Android 14) Chrome/130",
  // An app's web view.
  daemon: "Mozilla/5.0 (Linux; Android 14; wv) Chrome/130",
};

for (const [reader, userAgent] of Object.entries(READERS)) {
  test.describe(userAgent, () => {
    test.use({ userAgent });

    test(`the ${reader} reads the code`, async ({ page, daemon, camera }) => {
      camera.shows("https://daemon.example/");
      await page.addInitScript(() => {
        // This detector answers with browser.example whatever it is given, while the film shows
        // daemon.example. The host in the sheet therefore tells who has read the code.
        Object.assign(window, {
          BarcodeDetector: class {
            detect = async () => [{ rawValue: "https://browser.example/" }];
          },
        });
      });
      await scan(page);
      await expect(sheet(page)).toContainText(`${reader}.example`);
      // Works both ways: the daemon must have been asked in the web view, and must not have been
      // asked in the browser.
      expect((await daemon.requests("/api/qr/decode")).length > 0).toBe(reader === "daemon");
    });
  });
}

test("codes are told apart, and those that could deceive are none", async ({ page }) => {
  await withModules(page, "friends/scanner/codes", "friends/scanner/zoom");
  await page.goto("/");
  const agent = (skill: string) => `quazel://agent?skill=${encodeURIComponent(skill)}`;
  const kinds: Record<string, string> = {
    " quazel://card?v=2 ": "card",
    "QUAZEL://GROUP?x": "group",
    [agent("https://a.example/do.md?x=1")]: "agent",
    [agent("http://a.example/do.md")]: "",
    [agent("https://bank.example@a.example/")]: "",
    [agent("https://a.example/a b")]: "",
    [agent(`https://a.example/${"x".repeat(2048)}`)]: "",
    "quazel://other?x": "",
    "HTTPS://a.example": "link",
    [`https://a.example/${"x".repeat(2048 - 18)}`]: "link",
    [`https://a.example/${"x".repeat(2048 - 17)}`]: "",
    "https://localhost/a.b": "",
    "https://a.example/a b": "",
    "javascript:alert(1)//a.b": "",
    "file:///etc/passwd": "",
  };
  // Keys and values of an object come in the same order, so the two lists can be compared place by
  // place.
  const told = await page.evaluate((codes) => codes.map(modules.mScanKind), Object.keys(kinds));
  expect(told).toEqual(Object.values(kinds));
});

test("small codes are looked for around the viewfinder", async ({ page }) => {
  await withModules(page, "friends/scanner/codes", "friends/scanner/zoom");
  await page.goto("/");
  const found = await page.evaluate(() => ({
    far: [0, 1, 2, 3, 4].map((n) => modules.mScanCropZoom(n, 1)),
    near: [0, 1, 2, 3].map((n) => modules.mScanCropZoom(n, 2)),
    whole: modules.mScanCropRect(1920, 1080, 390, 844, 1),
    part: modules.mScanCropRect(1920, 1080, 390, 844, 2),
    ranges: [{ min: 0.5, max: 10 }, { min: 2, max: 2.2 }, { min: 0, max: 9 }, undefined].map((can) =>
      modules.mScanZoomMax(modules.mScanHwRange(can)),
    ),
    times: [5999, 6000, 8499, 8500, 12_500, 14_999, 15_000, 19_000].map((ms) => modules.mScanAutoZoom(ms, 8)),
  }));
  // Every other try looks closer, by 1.8 and 2.8 in turn, times the zoom: 3.6 and 5.6 at 2. The
  // view of 390 by 844 shows 499 of the video's 1920 columns, so the cut starts at 710. At zoom 2
  // it starts at row 184, above the 270 that would centre it. The times lie on both sides of each
  // change: 5999 still gives 1, 6000 gives 2.
  expect(found).toEqual({
    far: [1, 1.8, 1, 2.8, 1],
    near: [2, 3.6, 2, 5.6],
    whole: { left: 710, top: 0, width: 499, height: 1080 },
    part: { left: 835, top: 184, width: 250, height: 540 },
    ranges: [8, 4, 4, 4],
    times: [1, 2, 2, 1, 3, 3, 1, 2],
  });
});
