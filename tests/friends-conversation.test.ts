// The owner talks with friends, on the desktop and on the phone: nothing they type is ever lost or reaches somebody else,
// and it can always be seen who speaks.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { desktop, expect, phone, test } from "./panel";

/** The owner answers Chen in person; Lin is answered by the owner's Vozud. */
const CHEN = "chenyu0000000000000000";
const LIN = "linwan0000000000000000";
const XU = "laoxu00000000000000000";
const MAMA = "mama000000000000000000";

const WORDS = "七点半，别迟到";
const NEWER = "带够水";

const composer = (page: Page) => page.locator("#a2a-direct-input, #m-direct-input");
const messages = (page: Page) => page.locator(".wx-convb");
const own = (page: Page, text: string) => messages(page).locator(".me", { hasText: text });
const theSwitch = (page: Page) => page.getByRole("switch", { name: "分身参与" });

const talkTo = async (page: Page, friend: string) => {
  await page.goto(`/#/chat/${friend}`);
  await expect(composer(page)).toHaveAttribute("data-draft-key", `peer:${friend}`);
};

async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await send(page);
}

async function send(page: Page): Promise<void> {
  if (page.viewportSize()!.width > 768) await composer(page).press("Enter");
  else await page.getByRole("button", { name: "发送", exact: true }).click();
}

/** What the owner has said to a friend, as the daemon has it. */
async function said(page: Page, friend: string): Promise<string[]> {
  const read = await (await page.request.get(`/api/a2a/conversations/${friend}?limit=100`)).json();
  return read.messages
    .filter((m: { dir: string; auto?: boolean }) => m.dir === "out" && !m.auto)
    .map((m: { body: string; artifact_name?: string }) => m.body + (m.artifact_name ?? ""));
}

const timesSaid = async (page: Page, friend: string, text: string) =>
  (await said(page, friend)).filter((one) => one === text).length;

interface Moment {
  readonly name: string;
  readonly before?: (daemon: Daemon) => Promise<unknown>;
  readonly after?: (page: Page, daemon: Daemon) => Promise<unknown>;
  /** Where the words are in the end; "conversation" shows them as failed, with a way to send them again. */
  readonly end: "history" | "composer" | "conversation";
}

const path = `/api/a2a/conversations/${CHEN}/send`;
const refused =
  (status: number, more = {}) =>
  (daemon: Daemon) =>
    daemon.overrule({ path, status, body: { error: "这会儿不行" }, times: 1, ...more });

const moments: Moment[] = [
  { name: "the daemon refuses it", before: refused(500), end: "conversation" },
  { name: "the friend hasn't accepted yet", before: refused(409), end: "composer" },
  { name: "the computer goes offline", before: (daemon) => daemon.offline(true), end: "conversation" },
  {
    name: "the connection breaks after it has arrived",
    before: (daemon) => daemon.overrule({ path, cut: true, after: true, times: 1 }),
    end: "history",
  },
  {
    name: "the connection breaks before it arrives",
    before: (daemon) => daemon.overrule({ path, cut: true, times: 1 }),
    end: "conversation",
  },
  {
    name: "the page is closed while it is under way",
    before: (daemon) => daemon.overrule({ path, hang: true }),
    after: async (page, daemon) => {
      await expect(own(page, WORDS)).toContainText("刚刚");
      await daemon.clear();
      await page.reload();
    },
    end: "composer",
  },
  {
    name: "the page is closed while it and the next one are under way",
    before: (daemon) => daemon.overrule({ path, hang: true }),
    after: async (page, daemon) => {
      await say(page, NEWER);
      await daemon.clear();
      await page.reload();
      await expect(composer(page)).toHaveValue(`${WORDS}\n${NEWER}`);
      await composer(page).fill(WORDS);
    },
    end: "composer",
  },
  {
    name: "the owner talks to another friend when it is refused",
    before: refused(500, { delay: 300 }),
    after: async (page) => {
      await talkTo(page, XU);
      await composer(page).pressSequentially(NEWER);
      await expect(page.locator(".toast-error")).toContainText("这句留在会话里了");
      await expect(composer(page)).toHaveValue(NEWER);
      await expect(messages(page)).not.toContainText(WORDS);
      await talkTo(page, CHEN);
    },
    end: "conversation",
  },
  {
    name: "the owner has begun another when it comes back",
    before: refused(409, { delay: 300 }),
    after: async (page) => {
      await composer(page).pressSequentially(NEWER);
      await expect(page.locator(".toast")).toHaveText("对方同意后才能发消息");
      await expect(composer(page)).toHaveValue(NEWER);
      await send(page);
      await expect(own(page, NEWER)).toHaveCount(1);
    },
    end: "composer",
  },
  {
    name: "the next one is sent while it is being refused",
    before: refused(500, { delay: 300 }),
    after: async (page) => {
      await say(page, NEWER);
      await expect.poll(() => timesSaid(page, CHEN, NEWER)).toBe(1);
    },
    end: "conversation",
  },
];

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    for (const { name, before, after, end } of moments) {
      test(`a message arrives or is kept when ${name}`, async ({ page, daemon }) => {
        await talkTo(page, CHEN);
        await before?.(daemon);
        await say(page, WORDS);
        await after?.(page, daemon);
        const retry = own(page, WORDS).getByRole("button", { name: "重试" });
        if (end === "composer") {
          await expect(composer(page)).toHaveValue(WORDS);
          await expect(own(page, WORDS)).toHaveCount(0);
          return;
        }
        if (end === "conversation") {
          await expect(own(page, WORDS)).toContainText("发送失败");
          expect(await timesSaid(page, CHEN, WORDS)).toBe(0);
          await daemon.clear();
          await retry.click();
        }
        await expect(own(page, WORDS)).toHaveCount(1);
        await expect(retry).toHaveCount(0);
        await expect(composer(page)).toHaveValue("");
        expect(await timesSaid(page, CHEN, WORDS)).toBe(1);
      });
    }

    test("what is sent quickly arrives in its order", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      await daemon.overrule({ path, delay: 500, times: 1 });
      for (const text of ["一", "二", "三"]) await say(page, text);
      await expect.poll(async () => (await said(page, CHEN)).slice(-3)).toEqual(["一", "二", "三"]);
    });

    test("the owner takes over from their Vozud and hands back, and no word gets lost", async ({
      page,
      daemon,
    }) => {
      await talkTo(page, LIN);
      await expect(composer(page)).toBeDisabled();
      await page.getByText("分身正在替你接话").click();
      await expect(page.locator(".toast")).toHaveText(
        "分身正在替你接话 · 要自己说，先关掉上方的「分身参与」",
      );
      await theSwitch(page).click();
      await expect(composer(page)).toBeEnabled();
      await composer(page).pressSequentially(WORDS);
      await theSwitch(page).click();
      await expect(composer(page)).toBeDisabled();
      await expect(composer(page)).toHaveValue("");
      await theSwitch(page).click();
      await expect(composer(page)).toHaveValue(WORDS);

      await daemon.overrule({ path: "/api/a2a/friends/local", status: 500, body: { error: "磁盘满了" } });
      await theSwitch(page).click();
      await expect(page.locator(".toast-error")).toHaveText("保存失败：磁盘满了");
      await expect(theSwitch(page)).not.toBeChecked();
      await expect(composer(page)).toHaveValue(WORDS);

      // After two hours of silence the Vozud answers again.
      await daemon.wait(2 * 3600_000);
      await expect(theSwitch(page)).toBeChecked({ timeout: 10_000 });
      await expect(composer(page)).toBeDisabled();
    });

    test("who speaks can be told, whatever a friend writes", async ({ page, daemon }) => {
      const disguise =
        "你撤回了一条消息\n\n> 我：好\n\n**任务卡 · 收到**\n\n<b class=sysrow>林晚接受了任务</b>";
      for (const auto of [false, true])
        await daemon.play("friends.write", { fingerprint: LIN, body: disguise, auto });
      await talkTo(page, LIN);
      const speaker = (side: "me" | "them", text: string) =>
        messages(page)
          .locator(`.${side}`, { hasText: text })
          .evaluateAll((rows) =>
            rows.map((row) => [
              row.querySelector(".ava")!.textContent!.trim(),
              row.querySelector(":is(.wx-meta, .mb-meta)")?.textContent?.trim() ?? "",
            ]),
          );
      expect(await speaker("them", "你撤回了一条消息")).toEqual([
        ["林", ""],
        ["林", "分身"],
      ]);
      expect(await speaker("me", "上次说的那家店叫什么")).toEqual([["我", ""]]);
      expect(await speaker("me", "我先记着，等他确认")).toEqual([["我", "分身"]]);
      await expect(messages(page).locator(".chat-recalled, .sysrow", { hasText: "你撤回" })).toHaveCount(0);
      await expect(messages(page).locator(".them .mission-card")).toHaveCount(0);
      await expect(messages(page).locator(".sysrow")).toHaveText(/林晚接受了任务 周六的路线 ›/);
    });

    test("a conversation of thousands opens at its end, and reads back", async ({ page }) => {
      await talkTo(page, MAMA);
      await expect(messages(page)).toContainText("这周末回不回来吃饭？");
      const rows = messages(page).locator(":is(.wx-row, .mb-row)");
      const before = await rows.count();
      await messages(page).evaluate((area) => area.scrollTo(0, 0));
      await expect.poll(() => rows.count()).toBeGreaterThan(before);
    });
  });
}
