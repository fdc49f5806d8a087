// Terminal sessions: whatever is typed or said arrives, a broken line is told, and leaving isn't ending.

import { request } from "node:http";
import type { FrameLocator, Page } from "@playwright/test";
import { asTimePasses, expect, follow, laterAnswer, phone, spell, test } from "./panel";

/** What stands in the terminal, which draws its text itself. */
const screen = (page: Page | FrameLocator) => page.locator(".xterm-rows");
/** The page opens only for who is signed in, which the first visit does. */
async function openTerminal(page: Page): Promise<void> {
  // The terminal page is a page of its own, so the second visit loads anew and brings nothing
  // along but what the first left in the browser, such as its cookie.
  await page.goto("/#/changelog");
  await page.goto("/terminal.html?id=t-trails");
  // Waiting for the greeting matters: it shows that the line is up. Letters typed before that
  // could get lost, as they do while a line is broken.
  await expect(screen(page)).toContainText("试试 help");
}

test("what is typed arrives letter for letter, also wide ones and while it floods", async ({
  page,
  daemon,
}) => {
  await openTerminal(page);
  // The two wide characters have no key on the keyboard that Playwright imitates, so they arrive
  // as bare input events, while the other letters come with key events. One line thus tries both
  // ways in.
  await page.keyboard.type("echo 山路 ok");
  await page.keyboard.press("Enter");
  await expect(screen(page)).toContainText(/\n?山路 ok/);
  await page.keyboard.type("flood");
  await page.keyboard.press("Enter");
  // Nothing waits for the flood to end, so these letters go out while output is still coming in.
  // The long limit below leaves time to draw it all.
  await page.keyboard.type("echo after");
  await page.keyboard.press("Enter");
  await expect(screen(page)).toContainText("after", { timeout: 60_000 });

  // Ctrl holds for one letter.
  await page.getByRole("button", { name: "Ctrl" }).click();
  // The button applies to the first c, which becomes ^C. The letters after it are typed without
  // Ctrl.
  await page.keyboard.type("cecho x");
  const typed = (await daemon.requests("/api/agent/term")).map(({ body }) => body);
  // The first text on the line must be the size of the terminal, before any typed letter. The
  // numbers depend on the window and the font, so just their form is checked.
  expect(typed.filter((body) => typeof body === "string")[0]).toMatch(
    /^\{"t":"resize","rows":\d+,"cols":\d+\}$/,
  );
  await expect(screen(page)).toContainText("^C");
});

test("copying from an answer doesn't interrupt the work, and what was copied is pasted, also a picture", async ({
  page,
  context,
}) => {
  await context.grantPermissions(["clipboard-write"]);
  const typed: string[] = [];
  // This has to listen before the terminal opens, because the event comes when the socket is made.
  // From then on the last entry of typed is the last frame that the page sent.
  page.on("websocket", (line) => line.on("framesent", ({ payload }) => typed.push(String(payload))));
  await openTerminal(page);
  await page.keyboard.type("echo notes/plan.md");
  await page.keyboard.press("Enter");
  // The pattern is anchored, so it finds the row with the answer and not the row with the command,
  // where a prompt and echo come before the same words.
  const answer = page.locator(".xterm-rows > div").filter({ hasText: /^notes/ });
  const { x, y } = (await answer.boundingBox())!;
  // The point lies inside the first word of the row, and a double click selects the word. The
  // paste further down expects the whole notes/plan.md, so slash and dot must count as parts of
  // it.
  await page.mouse.dblclick(x + 20, y + 5);
  // Control is held by itself so that c can go down twice. Playwright marks the second press as a
  // repeat, and that one must not pass for an interrupt after the first has copied.
  await page.keyboard.down("Control");
  // A slow hand: the key repeats itself.
  for (const way of ["down", "down", "up"] as const) await page.keyboard[way]("c");
  await page.keyboard.up("Control");
  await (await spell(page, "kan")).choose("看");
  await expect(screen(page)).toContainText("$ 看");
  await page.keyboard.press("Control+v");
  // The pasted text has to follow the chosen character on the same prompt. That shows that the
  // copy reached the clipboard and that the line still takes input afterwards.
  await expect(screen(page)).toContainText("$ 看notes/plan.md");
  await expect(screen(page)).not.toContainText("^C");
  // Now that nothing is selected, the same keys interrupt. This is the counterpart to the check
  // just before, where no ^C may have appeared.
  await page.keyboard.press("Control+c");
  await expect(screen(page)).toContainText("^C");

  // Programs fetch it from there by themselves, once they get the key.
  await page.evaluate(async () => {
    const blob = await (await fetch("logo.png")).blob();
    await navigator.clipboard.write([new ClipboardItem({ "image/png": blob })]);
  });
  await page.keyboard.press("Control+v");
  // The clipboard holds a picture and no text, so the page sends the key itself: \x16 is the
  // control character of Ctrl+V. Frames arrive a little later, hence the poll.
  await expect.poll(() => typed.at(-1)).toBe("\x16");

  // Beside the words there is nothing to copy.
  await page.mouse.dblclick(x + 400, y + 5);
  await page.keyboard.press("Control+c");
  // The second double click lands 400 pixels to the right, past the 13 characters of the answer.
  // Without selected words Ctrl+C must go out as \x03.
  await expect.poll(() => typed.at(-1)).toBe("\x03");
});

test("what is typed while the line is broken is dropped, and the page says that it reconnects", async ({
  page,
  daemon,
}) => {
  await openTerminal(page);
  // Both orders to the daemon have a fixed sequence: the refusal must be in place before the line
  // drops. It makes the first new attempt fail, so the broken state lasts long enough to type
  // into. The attempt after that gets through.
  await daemon.overrule({ path: "/api/agent/term", status: 503, times: 1 });
  await daemon.play("terminals.drop", { id: "t-trails" });
  await expect(page.getByRole("status")).toHaveText(/重连中…\(\d\)/);
  await page.keyboard.type("lost");
  // An empty status means that the line is up again. Typing "kept" any earlier would have it
  // dropped like "lost".
  await expect(page.getByRole("status")).toHaveText("");
  await page.keyboard.type("kept");
  await expect(screen(page)).toContainText("kept");
  // "kept" is already on the screen here, so "lost", typed earlier, would have to be there too if
  // it had been stored and sent later.
  await expect(screen(page)).not.toContainText("lost");
  // What was said before stands there once.
  expect((await screen(page).textContent())!.split("试试 help")).toHaveLength(2);
});

test("a line that breaks at once, again and again, is given up, and can be tried again", async ({ page }) => {
  // The fake clock must be there before the page loads, so that the pauses between attempts run on
  // it and needn't be sat through.
  await page.clock.install();
  await page.goto("/#/changelog");
  let isBroken = true;
  let lines = 0;
  await page.routeWebSocket("**/api/agent/term*", (line) => {
    lines++;
    const daemon = line.connectToServer();
    // While isBroken holds, the daemon's first message closes the line instead of being passed on.
    // Without this handler Playwright forwards both directions by itself, so the later attempt
    // works as usual.
    if (isBroken) daemon.onMessage(() => line.close());
  });
  await page.goto("/terminal.html?id=t-trails");
  const again = page.getByRole("button", { name: "重试" });
  await asTimePasses(page, () => again.isVisible()).toBe(true);
  await expect(page.getByRole("status")).toHaveText("会话已结束或不可达");
  // Nine lines are the first one and eight further attempts. After that the page waits for the
  // button.
  expect(lines).toBe(9);
  // The flag is read anew for each line, so it has to change before the click that opens the next
  // one.
  isBroken = false;
  await again.click();
  await expect(screen(page)).toContainText("试试 help");
});

test("no other site reaches a session", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  // Both requests below carry this same cookie. The Origin is all that differs, so it alone
  // decides between the two answers. Node sends them because a script in a browser may not set
  // these headers.
  const [cookie] = await page.context().cookies();
  const answers = ["https://evil.example", daemon.url].map(
    (Origin) =>
      new Promise((answered) => {
        const headers = {
          Origin,
          Cookie: `${cookie!.name}=${cookie!.value}`,
          Connection: "Upgrade",
          Upgrade: "websocket",
          "Sec-WebSocket-Version": "13",
          "Sec-WebSocket-Key": "dGhlIHNhbXBsZSBub25jZQ==",
        };
        const asked = request(`${daemon.url}/api/agent/term?id=t-trails`, { headers });
        // A refused handshake comes back as an ordinary response, an accepted one as an upgrade
        // with status 101. Whichever happens settles the promise with its status.
        asked.on("response", ({ statusCode }) => answered(statusCode));
        asked.on("upgrade", ({ statusCode }, line) => {
          // After an upgrade the socket belongs to the caller and would stay open, so it is
          // destroyed here.
          line.destroy();
          answered(statusCode);
        });
        asked.end();
      }),
  );
  // Promise.all keeps the order of the origins: the foreign one gets 403, the daemon's own gets
  // 101.
  expect(await Promise.all(answers)).toEqual([403, 101]);
});

test("sessions are opened, gone on with and ended beside the conversations", async ({ page }) => {
  await page.goto("/#/agent");
  const list = page.locator("#wx-list");
  await list.getByRole("button", { name: /账本的月末小结/ }).click();
  const terminal = page.frameLocator(".term-frame");
  await expect(screen(terminal)).toContainText("ledger");
  await expect(list.locator(".term-row.on")).toContainText("运行中");
  await page.goto("/#/wiki");
  // Going away and back must show the same session again without another click in the list.
  await page.goBack();
  await expect(screen(page.frameLocator(".term-frame"))).toContainText("ledger");
  await list.locator(".term-row.on").getByRole("button", { name: "结束" }).click();
  await page.getByRole("button", { name: "结束会话" }).click();
  await expect(page.locator("#wx-main")).toHaveText("会话已结束。选择左侧会话或新建一个。");
  await list.getByRole("button", { name: "+ 新建" }).click();
  await page.getByRole("button", { name: "trails" }).click();
  await expect(screen(page.frameLocator(".term-frame"))).toContainText("trails $");
});

test("a session that ends when its owner has gone on leaves the conversation there alone", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/agent");
  const list = page.locator("#wx-list");
  await list.getByRole("button", { name: /账本的月末小结/ }).click();
  await expect(list.locator(".term-row.on")).toContainText("运行中");
  const path = "/api/agent/sessions/*";
  // Holding the answer to the ending lets the page move on to the chats first. Both views use the
  // same #wx-list and #wx-main, so a late answer could overwrite what stands there now.
  await daemon.overrule({ path, method: "POST", held: true, times: 1 });
  await list.locator(".term-row.on").getByRole("button", { name: "结束" }).click();
  await page.getByRole("button", { name: "结束会话" }).click();
  await follow(page, "#/chat");
  await expect(list).toContainText("林晚");
  // The wait is set up before the release, otherwise the response could pass unnoticed.
  const ended = page.waitForResponse("**/close");
  await daemon.release();
  await ended;
  await laterAnswer(page);
  await expect(list).toContainText("林晚");
  await expect(page.locator("#wx-main")).not.toContainText("会话已结束");
});

test("double clicks begin one session, and one that was ended inside isn't opened again", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/agent");
  // The delay keeps the first request under way when the second click of each pair comes, which is
  // when a second session could begin.
  await daemon.overrule({ path: "/api/agent/*", delay: 300, times: 4 });
  await page.getByRole("button", { name: "+ 新建" }).dblclick();
  await page.getByRole("button", { name: "trails" }).dblclick();
  const terminal = page.frameLocator(".term-frame");
  await expect(screen(terminal)).toContainText("trails $");
  expect(await daemon.requests("/api/agent/sessions/new")).toHaveLength(1);

  await terminal.getByRole("button", { name: "结束" }).click();
  await terminal.getByRole("dialog").getByRole("button", { name: "结束" }).click();
  await expect(terminal.getByRole("status")).toHaveText("会话已结束");
  await expect(terminal.getByRole("button", { name: "结束" })).toHaveCount(0);
  // The session was ended inside the frame, yet the list outside has to follow: no row stays
  // selected, and a later visit opens nothing.
  await expect(page.locator(".term-row.on")).toHaveCount(0);
  await page.goto("/#/wiki");
  await page.goto("/#/agent");
  await expect(page.locator("#wx-main")).toHaveText("选择左侧会话，或点「+ 新建」开始");
});

test("a session that didn't begin isn't taken for one that another device has begun", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/agent");
  const old = page.locator("#wx-list").getByRole("button", { name: /账本的月末小结/ });
  // The list must be read before the other session begins. Then that session is new to the page,
  // and could be mistaken for the result of its own failed request.
  await expect(old).toBeVisible();
  await page.request.post("/api/agent/sessions/new", { data: { cwd: "/home/acheng/notes" } });
  // This comes after the direct request, which goes to the same path and would otherwise use up
  // the single cut.
  await daemon.overrule({ path: "/api/agent/sessions/new", cut: true, times: 1 });
  await old.click();
  await expect(page.getByText("续聊失败: 连不上澄枢")).toBeVisible();
  await expect(page.locator(".term-frame")).toHaveCount(0);
});

test("a session begins in the usual folder when the others can't be read", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/agent/dirs", status: 500 });
  await page.goto("/#/agent");
  await page.getByRole("button", { name: "+ 新建" }).click();
  await expect(screen(page.frameLocator(".term-frame"))).toContainText("notes $");
});

test("a session is over when the daemon no longer lists any", async ({ page, daemon }) => {
  await openTerminal(page);
  // This answer has no list of sessions at all. It and the 410 must be in place before the line
  // drops, because the page meets them when it tries to reconnect.
  await daemon.overrule({ path: "/api/agent/sessions", body: { runner: "claude-code" } });
  await daemon.overrule({ path: "/api/agent/term", status: 410 });
  await daemon.play("terminals.drop", { id: "t-trails" });
  await expect(page.getByRole("status")).toHaveText("会话已结束");
});

test("a session that ended elsewhere says so, and one that can't be ended goes on", async ({
  page,
  daemon,
}) => {
  await openTerminal(page);
  await daemon.overrule({ path: "/api/agent/sessions/t-trails/close", status: 500, times: 1 });
  const end = async () => {
    await page.getByRole("button", { name: "结束" }).first().click();
    await page.getByRole("dialog").getByRole("button", { name: "结束" }).click();
  };
  await end();
  await expect(page.getByRole("status")).toHaveText("没结束成，会话还在运行");
  // This request goes past the page, as if from another device. The overruled failure held for one
  // time only, so it succeeds, and the page must learn of the end by itself.
  await page.request.post("/api/agent/sessions/t-trails/close");
  await expect(page.getByRole("status")).toHaveText("会话已结束");
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a session takes the window; going back leaves it running, ending it doesn't", async ({ page }) => {
    await page.goto("/#/agents");
    const running = page.getByRole("button", { name: "给周五看路况的脚本加上积雪" });
    await expect(page.getByText("还没有会话")).toHaveCount(0);
    await running.click();
    await expect(screen(page)).toContainText("试试 help");
    await expect(page.getByRole("banner")).toContainText("终端给周五看路况的脚本加上积雪");
    // Back and in again finds the same button and the same greeting, so the session went on
    // meanwhile. After the ending below, nothing is marked as running.
    await page.getByRole("button", { name: "‹ 返回" }).click();
    await running.click();
    await expect(screen(page)).toContainText("试试 help");
    await page.getByRole("button", { name: "结束" }).first().click();
    await page.getByRole("dialog").getByRole("button", { name: "结束" }).click();
    await expect(page.getByRole("button", { name: "新建 Agent 会话" })).toBeVisible();
    await expect(page.getByText("运行中")).toHaveCount(0);
  });

  test("of two sessions the one that was tapped last opens", async ({ page, daemon }) => {
    await page.goto("/#/agents");
    await daemon.overrule({ path: "/api/agent/sessions/new", held: true, times: 1 });
    await page.getByRole("button", { name: /账本的月末小结/ }).tap();
    // The second tap waits until the first request has reached the daemon. Otherwise it wouldn't
    // be sure that an older answer is still to come.
    await expect.poll(() => daemon.requests("/api/agent/sessions/new")).toHaveLength(1);
    await page.getByRole("button", { name: /把海边的照片/ }).tap();
    await expect(screen(page)).toContainText("photos $");
    await daemon.release();
    await laterAnswer(page);
    // The held answer has arrived by now, and the title must still be that of the session tapped
    // last.
    await expect(page.getByRole("banner")).toContainText("把海边的照片按日期改名");
  });

  test("a session that its owner didn't wait for says that it runs", async ({ page, daemon }) => {
    await page.goto("/#/agents");
    await daemon.overrule({ path: "/api/agent/sessions/new", held: true, times: 1 });
    await page.getByRole("button", { name: "新建 Agent 会话" }).tap();
    await page.getByRole("button", { name: "trails" }).tap();
    await expect.poll(() => daemon.requests("/api/agent/sessions/new")).toHaveLength(1);
    // The owner leaves while the request is held, so the answer finds another view. It must not
    // pull them back, but offer a way there.
    await page.goto("/#/wiki");
    await daemon.release();
    await expect(page.getByText("会话已经在运行")).toBeVisible();
    await page.getByRole("button", { name: "去看看" }).tap();
    await expect(screen(page)).toContainText("trails $");
  });
});
