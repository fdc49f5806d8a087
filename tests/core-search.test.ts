// The search palette: what it lists and finds, how keys and mouse choose, its filters, and answers that come late or
// not at all.

import type { Page, Request } from "@playwright/test";
import type { Daemon } from "./daemon";
import { onScreenKeyboard } from "./keyboard";
import { expect, laterAnswer, phone, spell, test } from "./panel";
import { chineseTexts, scriptThatRuns } from "./walk-looks";

const palette = (page: Page) => page.getByRole("dialog", { name: "搜索" });
const field = (page: Page) => page.getByPlaceholder("搜索会话 / 事项 / Wiki / 分身…");
const rows = (page: Page) => palette(page).getByRole("option");
const selected = (page: Page) => palette(page).getByRole("option", { selected: true });
const message = (page: Page) => palette(page).getByRole("status");
const tab = (page: Page, name: string) => palette(page).getByRole("button", { name, exact: true });

/** What the palette has asked for, each time. */
async function asked(daemon: Daemon): Promise<Record<string, string>[]> {
  const requests = await daemon.requests("/api/search");
  return requests.map(({ query }) => Object.fromEntries(new URLSearchParams(query)));
}

async function open(page: Page, address = "/#/matters"): Promise<void> {
  await page.goto(address);
  await expect(page.locator("#sess-list")).toContainText("周报怎么写得短一点");
  await page.keyboard.press("Control+k");
  await expect(field(page)).toBeFocused();
}

/** An answer with one group. */
const group = (type: string, items: object[], total = items.length) => ({
  groups: [{ type, label: type, total, items }],
});

test("opens and closes in every way it should, on the desktop only", async ({ page }) => {
  await page.goto("/#/matters");
  const search = page.getByTitle("搜索（Ctrl+K）");
  await search.click();
  await expect(field(page)).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(palette(page)).toHaveCount(0);
  await expect(search).toBeFocused();
  // The button has the focus again by the time that the key presses something.
  await search.click();
  await expect(rows(page).first()).toBeVisible();
  await page.keyboard.press("Enter");
  await expect(page).not.toHaveURL(/matters/);
  await expect(palette(page)).toHaveCount(0);
  await page.keyboard.press("Control+Shift+K");
  await expect(palette(page)).toHaveCount(0);

  // It opens also where something keeps its keys to itself, as a terminal does.
  await page.evaluate(() => document.body.addEventListener("keydown", (event) => event.stopPropagation()));
  const ways = [
    () => page.keyboard.press("Meta+k"),
    () => page.goBack(),
    () => page.getByTitle("关闭（Esc）").click(),
    () => page.mouse.click(5, 5),
  ];
  for (const close of ways) {
    await page.keyboard.press("Control+K");
    await expect(palette(page)).toBeVisible();
    await close();
    await expect(palette(page)).toHaveCount(0);
  }

  await page.setViewportSize(phone.viewport);
  await page.keyboard.press("Control+k");
  await page.evaluate("gsOpen()");
  await expect(palette(page)).toHaveCount(0);
});

test("empty, it lists the latest conversations without waiting for the daemon", async ({ page, daemon }) => {
  await page.goto("/#/matters");
  await expect(page.locator("#sess-list .sess-row").nth(7)).toBeVisible();
  await daemon.overrule({ path: "/api/chat/sessions", hang: true });
  await page.keyboard.press("Control+k");
  await expect(rows(page)).toHaveCount(7);
  await expect(rows(page).first()).toContainText("帮我看看今天的安排");

  await page.keyboard.press("ArrowUp");
  await expect(selected(page)).toHaveText(/新会话/);
  await page.keyboard.press("Enter");
  await expect(page).toHaveURL(/#\/s\/vozud/);
});

test("what is typed while it still loads is for the search", async ({ page, daemon }) => {
  let arrive = () => {};
  const late = new Promise<void>((done) => {
    arrive = done;
  });
  await page.route("**/chunks/palette-*.js*", async (route) => {
    await late;
    await route.continue();
  });
  await page.goto("/#/chat/__vozud__");
  const composer = page.locator("#vozud-input");
  await composer.click();
  await page.keyboard.press("Control+k");
  await expect(composer).not.toBeFocused();
  await page.keyboard.type("搬家 ok");
  await page.keyboard.press("Enter");
  await expect(composer).toHaveValue("");
  arrive();
  await expect(field(page)).toBeFocused();
  await expect(field(page)).toHaveValue("搬家 ok");
  await expect.poll(async () => (await asked(daemon)).at(-1)).toMatchObject({ q: "搬家 ok" });
  await page.keyboard.press("Escape");
  await expect(composer, "the owner writes on").toBeFocused();
});

test("an owner who has never talked to anybody can begin", async ({ page, daemon }) => {
  await daemon.play("blank");
  await page.goto("/#/matters");
  await page.keyboard.press("Control+k");
  await expect(rows(page)).toHaveText([/新会话/]);
});

test("leads to what the address names already, whatever lies over it by now", async ({ page, daemon }) => {
  const item = { id: "internal/worldview.md", title: "世界观" };
  await daemon.overrule({ path: "/api/search", body: group("wiki", [item]) });
  await open(page, `/#/wiki/${encodeURIComponent(item.id)}`);
  await page.keyboard.press("Escape");
  const document = page.locator("#wk-doc").getByRole("heading", { name: "worldview.md" });
  await expect(document).toBeVisible();
  await page.getByRole("button", { name: "动态" }).click();
  await expect(document).toBeHidden();
  await page.keyboard.press("Control+k");
  await field(page).fill("世界");
  await rows(page).filter({ hasText: "世界观" }).click();
  await expect(document).toBeVisible();
});

test("finds while the owner types, and leads to the very message", async ({ page, daemon }) => {
  await page.clock.install();
  await open(page);
  // However slowly the machine types, it is one word.
  await page.clock.pauseAt(Date.now() + 3000);
  await page.keyboard.type("清单.MD");
  await page.clock.resume();
  await expect(selected(page)).toContainText("搬家清单.md");
  await expect(selected(page).locator("mark")).toHaveText("清单.md");
  expect(await asked(daemon)).toEqual([{ q: "清单.MD" }]);
  await page.keyboard.press("Enter");
  await expect(palette(page)).toHaveCount(0);
  // Conversations open at their end, far below it.
  await expect(page.locator("#msg-__vozud__-11")).toBeInViewport();
  await expect(page.locator("#msg-__vozud__-11")).toContainText("搬家清单.md");
});

const PLACES = [
  ["session", { id: "vozud:shanghai", agent: "__vozud__" }, "#/s/vozud%3Ashanghai"],
  ["matter", { id: "m/1" }, "#/matters/m%2F1"],
  ["wiki", { id: "external/林晚.md" }, "#/wiki/external%2F%E6%9E%97%E6%99%9A.md"],
  ["vozud", { agent: "ag_译者", name: "译者" }, "#/chat/ag_%E8%AF%91%E8%80%85"],
  ["file", { id: "vozud:shanghai", agent: "__vozud__", title: "a.pdf" }, "#/s/vozud%3Ashanghai"],
  ["media", { id: "vozud:shanghai", agent: "__vozud__", title: "a.mp4" }, "#/s/vozud%3Ashanghai"],
  ["connector", { title: "日历", sub: "connected" }, "#/collectors/connectors"],
] as const;

test("each kind of thing opens on its own page", async ({ page, daemon }) => {
  await open(page);
  for (const [kind, item, address] of PLACES) {
    await daemon.overrule({ path: "/api/search", body: group(kind, [item]) });
    await field(page).fill(kind);
    await expect(palette(page).getByRole("heading", { name: `${kind} 1` })).toBeVisible();
    await rows(page).click();
    await expect.poll(() => page.evaluate(() => location.hash), kind).toBe(address);
    await page.keyboard.press("Control+k");
  }
});

test("Enter right after the last letter opens the first row as soon as it is there", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/search", held: true });
  await open(page);
  await page.keyboard.type("周报");
  await page.keyboard.press("Enter");
  await page.keyboard.type("怎么");
  await daemon.release();
  await expect(selected(page), "who types on isn't there yet").toContainText("周报怎么写得短一点");
  await page.keyboard.type("写");
  await page.keyboard.press("Enter");
  await daemon.release();
  await expect(page).toHaveURL(/#\/s\/vozud%3Aweekly/);
  await expect(palette(page)).toHaveCount(0);
});

for (const [kind, item, said] of [
  ["session", { id: "vozud:weekly", agent: "__vozud__" }, "三句话说完"],
  ["vozud", { agent: "chenyu0000000000000000", name: "陈屿" }, "这条会不会太晒"],
] as const)
  test(`what is typed right after Enter on a row of "${kind}" is for the conversation that opens`, async ({
    page,
    daemon,
  }) => {
    await daemon.overrule({ path: "/api/search", body: group(kind, [item]) });
    await open(page, "/#/chat/__vozud__");
    await field(page).fill("谁");
    await expect(palette(page).getByRole("heading", { name: `${kind} 1` })).toBeVisible();
    // On a slow machine the keys overtake it.
    await page.evaluate(() => {
      const hold = (event: HashChangeEvent) => {
        event.stopImmediatePropagation();
        setTimeout(() => dispatchEvent(new HashChangeEvent("hashchange", event)), 500);
      };
      addEventListener("hashchange", hold, { capture: true, once: true });
    });
    await page.keyboard.press("Enter");
    await page.keyboard.type("到了吗");
    await page.keyboard.press("Enter");
    await expect(page.locator("#wx-main .wx-convb", { hasText: said })).toContainText("到了吗");
  });

test("shows what it knows of a daemon's answer, and how much there is", async ({ page, daemon }) => {
  const hit = { dir: "in", snippet: "<i>口径</i>", index: 3, ts: 0 };
  const { groups } = group("session", [{ id: "s", agent: "ag_译者", name: "译者", hit, hit_count: 4 }], 37);
  const others = [group("hologram", [{ id: "h", title: "h" }]), group("wiki", [])].flatMap((g) => g.groups);
  await daemon.overrule({ path: "/api/search", body: { groups: [...others, ...groups] } });
  await open(page);
  await field(page).fill("口径");
  await expect(palette(page).getByRole("heading")).toHaveText(["session 37 · 只列前 1 个"]);
  await expect(rows(page)).toHaveText([/新会话\s*译者\s*我：<i>口径<\/i>\s*等 4 处/]);
});

test("arrows go round, the mouse selects too, and an input method keeps its Enter", async ({ page }) => {
  await open(page);
  await field(page).fill("的");
  await expect(palette(page).getByRole("heading").first()).toContainText("会话");
  const count = await rows(page).count();
  await page.keyboard.press("ArrowUp");
  await expect(selected(page)).toHaveId(`gs-row-${count - 1}`);
  await expect(selected(page)).toBeInViewport();
  await page.keyboard.press("ArrowDown");
  await expect(selected(page)).toHaveId("gs-row-0");
  await rows(page).nth(2).hover();
  await expect(selected(page)).toHaveId("gs-row-2");
  // Rows that pass below the resting pointer don't take the selection away.
  for (let i = 0; i < 8; i++) await page.keyboard.press("ArrowDown");
  // The browser notices with one of the next frames what lies below the pointer now.
  await page.evaluate(async () => {
    for (let i = 0; i < 10; i++) await new Promise(requestAnimationFrame);
  });
  await expect(selected(page)).toHaveId("gs-row-10");

  await field(page).evaluate((input) => {
    for (const how of [{ isComposing: true }, { keyCode: 229 }]) {
      input.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...how }));
    }
  });
  await expect(palette(page)).toBeVisible();
});

for (const [where, address, placeholder, path] of [
  ["the palette", "/#/matters", "搜索会话 / 事项 / Wiki / 分身…", "/api/search"],
  ["the wiki", "/#/wiki", "搜索 Wiki", "/api/wiki/search"],
  ["the list of conversations", "/#/chat", "搜索", "/api/a2a/search"],
] as const) {
  test(`nothing is looked for in ${where} while a word is still being chosen`, async ({ page, daemon }) => {
    await page.clock.install();
    await page.goto(address);
    if (where === "the palette") await page.getByTitle("搜索（Ctrl+K）").click();
    await page.getByPlaceholder(placeholder, { exact: true }).click();
    const word = await spell(page, "gong zuo");
    await page.clock.runFor(1000);
    // As dictation ends whatever it hears.
    await word.choose("工作。");
    await page.clock.runFor(1000);
    const asked = async () =>
      (await daemon.requests(path)).map(({ query }) => new URLSearchParams(query).get("q"));
    await expect.poll(asked).toEqual(["工作"]);
  });
}

test.describe("with the phone's keyboard", () => {
  test.use(phone);

  test("a search finds before the word is finished, and lets it be finished", async ({ page }) => {
    await page.goto("/#/chat");
    const keyboard = await onScreenKeyboard(page);
    const search = page.getByPlaceholder("搜索聊天记录");
    const names = page.locator("#wx-rows").getByRole("button", { name: /^(林晚|陈屿)$/ });
    await expect(names).toHaveCount(2);
    await search.tap();
    await keyboard.type("林");
    await expect(names).toHaveText(["林晚"]);
    await keyboard.type("晚");
    await expect(search).toHaveValue("林晚");
    await names.tap();
    await expect(page).toHaveURL(/linwan/);
  });

  test("a tap counts that ends the word, and only then the list follows", async ({ page }) => {
    await page.clock.install();
    await page.goto("/#/chat");
    await page.evaluate("mCreateGroupSheet()");
    const list = page.locator("#grp-new-list");
    await expect(list).toContainText("林晚");
    const keyboard = await onScreenKeyboard(page);
    await page.getByPlaceholder("搜备注或指纹").tap();
    // However slow the machine is, the keyboard hasn't come to rest.
    await page.clock.pauseAt(Date.now() + 3000);
    await keyboard.type("林");
    await list.getByText("林晚").tap();
    await expect(page.locator("#grp-new-chips")).toContainText("林晚");
    await page.clock.resume();
    await expect(list.getByRole("checkbox")).toHaveCount(1);
  });
});

test("a late answer never replaces a newer one", async ({ page, daemon }) => {
  await daemon.overrule({
    path: "/api/search?q=slow",
    held: true,
    body: group("matter", [{ id: "1", title: "slow" }]),
  });
  const underWay = new Set<Request>();
  page.on("request", (request) => request.url().includes("/api/search") && underWay.add(request));
  for (const end of ["requestfinished", "requestfailed"] as const)
    page.on(end as "requestfinished", (request) => underWay.delete(request));
  const slowComes = async () => {
    const left = async () => {
      await daemon.release();
      return underWay.size;
    };
    await expect.poll(left).toBe(0);
    await laterAnswer(page);
  };
  await open(page);
  const askSlow = async () => {
    await expect.poll(() => underWay.size).toBe(0);
    await field(page).fill("slow");
    // What stands there belongs to another question.
    await page.keyboard.press("Enter");
    await expect.poll(() => underWay.size).toBeGreaterThan(0);
  };
  await askSlow();
  await field(page).fill("口径");
  await expect(rows(page).first()).toContainText("帮我看看今天的安排");
  await slowComes();
  await expect(rows(page).filter({ hasText: "slow" })).toHaveCount(0);

  await askSlow();
  await field(page).fill("");
  await expect(rows(page)).toHaveCount(7);
  await slowComes();
  await expect(rows(page)).toHaveCount(7);

  // Another kind, chosen meanwhile, is asked for what the field says.
  await field(page).fill("口径");
  await expect(tab(page, "Wiki")).toBeVisible();
  await askSlow();
  await tab(page, "Wiki").click();
  await expect.poll(async () => (await asked(daemon)).at(-1)).toEqual({ q: "slow", types: "wiki" });
  await expect(message(page)).toContainText("没有找到包含 「slow」 的内容");
  await expect(message(page)).toContainText("搜索范围：Wiki");
});

test("a failed search says so and leaves the filters in reach", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/search", status: 500, body: { error: "索引坏了" } });
  await open(page);
  await field(page).fill("口径");
  await expect(message(page)).toContainText("搜索失败：索引坏了");
  await page.keyboard.press("Enter");
  // What couldn't be read isn't said to be nothing, in whichever part one looks.
  await tab(page, "事项").click();
  await expect.poll(async () => (await asked(daemon)).at(-1)).toEqual({ q: "口径", types: "matter" });
  await expect(message(page)).toContainText("搜索失败：索引坏了");
  await daemon.clear();
  await page.getByRole("button", { name: "重试" }).click();
  await expect(rows(page)).toHaveText([/补上方案第 4 页的数据/]);
  await expect(field(page)).toBeFocused();
});

test("dates are whole days of the owner's clock; what has no time stands aside", async ({ page, daemon }) => {
  await open(page);
  await field(page).fill("译");
  await expect(rows(page).first()).toBeVisible();
  await tab(page, "分身").click();
  await expect.poll(async () => (await asked(daemon)).at(-1)).toEqual({ q: "译", types: "vozud" });

  const last = () => asked(daemon).then((all) => all.at(-1));
  const at = (time: string) => String(Date.parse(`${time}+08:00`));
  await page.getByLabel("日期", { exact: true }).fill("2026-03-05");
  const [since, until] = [at("2026-03-05T00:00:00.000"), at("2026-03-05T23:59:59.999")];
  await expect.poll(last).toEqual({ q: "译", since, until });
  await expect(tab(page, "全部")).toHaveAttribute("aria-pressed", "true");
  for (const name of ["分身", "连接"]) await expect(tab(page, name)).toBeDisabled();

  await tab(page, "清除").click();
  await expect.poll(last).toEqual({ q: "译" });
  await expect(tab(page, "分身")).toBeEnabled();
  await tab(page, "区间").click();
  await page.getByLabel("开始日期").fill("2026-03-05");
  await expect.poll(last).toEqual({ q: "译", since });
  await page.getByLabel("结束日期").fill("2026-03-05");
  await expect.poll(last).toEqual({ q: "译", since, until });
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog"), "nothing is lost by that").toHaveCount(0);
});

test.describe("in English", () => {
  test.use({ daemonOptions: ["--latin"] });
  test("nothing Chinese is left", async ({ page }) => {
    await page.goto("/?lang=en#/matters");
    await page.keyboard.press("Control+k");
    await expect(page.getByRole("option").nth(6)).toBeVisible();
    expect(await page.evaluate(chineseTexts)).toEqual([]);
    for (const [text, shown] of [
      ["a", "listbox"],
      ["nowhere to be found", "status"],
    ] as const) {
      await page.getByRole("combobox", { name: "Search" }).fill(text);
      await expect(page.getByRole("dialog").getByRole(shown)).toBeVisible();
      await expect(page.locator("#gs-body")).toHaveAttribute("aria-busy", "false");
      expect(await page.evaluate(chineseTexts)).toEqual([]);
    }
  });
});

test.describe("every text an attack", () => {
  test.use({ daemonOptions: ["--hostile"] });
  test("no text from outside runs as script", async ({ page }) => {
    await page.goto("/#/matters");
    await page.keyboard.press("Control+k");
    await field(page).fill("日");
    // The filters come with the first answer.
    await expect(tab(page, "全部")).toBeVisible();
    expect(await rows(page).count()).toBeGreaterThan(3);
    expect(await page.evaluate(scriptThatRuns)).toEqual([]);
  });
});
