// Scheduled tasks: when they come round, how the owner writes one down, and how they follow and steer them.

import type { Page } from "@playwright/test";
import { planOf, upcoming } from "../daemon/automation/schedule";
import { desktop, expect, phone, readIsOver, test } from "./panel";

// No page is opened here: planOf turns a schedule into a plan, and upcoming lists the next dates
// of that plan after a given moment. Each case fixes that moment, so the result doesn't depend on
// the day the test runs.
test("a schedule keeps to the owner's clock, also when that is changed", () => {
  // TZ belongs to the whole process, so its value is kept and put back for whatever else runs in
  // it.
  const before = process.env.TZ;
  process.env.TZ = "Europe/Berlin";
  // The start is written without a zone and is therefore read as local time, so next must be
  // called after TZ is set. Date.toString gives "Sat Mar 27 2027 02:30:00 GMT…"; characters 4 to
  // 20 leave "Mar 27 2027 02:30", without weekday, seconds and zone.
  const next = (schedule: Parameters<typeof planOf>[0], from: string, count = 3) =>
    upcoming(planOf(schedule), new Date(from).getTime(), count).map((date) => date.toString().slice(4, 21));
  try {
    // Summer time begins on 28 March 2027 at 02:00, and ends on 31 October at 03:00.
    expect(next({ cron: "30 2 * * *" }, "2027-03-26T12:00")).toEqual([
      "Mar 27 2027 02:30",
      "Mar 28 2027 03:30",
      "Mar 29 2027 02:30",
    ]);
    // On 31 October the clock shows 02:30 twice. The task may run at one of them only, so the
    // second date is already 1 November.
    expect(next({ cron: "30 2 * * *" }, "2027-10-30T12:00", 2)).toEqual([
      "Oct 31 2027 02:30",
      "Nov 01 2027 02:30",
    ]);
    // Six-hour steps give 08:00, 14:00 and 20:00; the next, 02:00, is outside the window and drops
    // out. The night is an hour short here, and yet the morning run stays at 08:00 on the clock
    // instead of moving to 09:00.
    expect(next({ every: "6h", window: "08:00-22:00" }, "2027-03-27T15:00")).toEqual([
      "Mar 27 2027 20:00",
      "Mar 28 2027 08:00",
      "Mar 28 2027 14:00",
    ]);
    // On 31 January 09:00 is past by 10:00, and February and April have no 31st. Those months are
    // skipped, not moved to their last day.
    expect(next({ cron: "0 9 31 * *" }, "2027-01-31T10:00", 2)).toEqual([
      "Mar 31 2027 09:00",
      "May 31 2027 09:00",
    ]);
    // 1 January 2027 is a Friday, and its 09:00 is over at 10:00, so the weekend is passed over
    // and Monday the 4th comes next.
    expect(next({ cron: "0 9 * * 1-5" }, "2027-01-01T10:00", 1)).toEqual(["Jan 04 2027 09:00"]);
    // A single time yields one date though three are asked for, and an empty list once it is over.
    expect(next({ at: "2027-02-28 23:59" }, "2027-02-28T23:58")).toEqual(["Feb 28 2027 23:59"]);
    expect(next({ at: "2027-02-28 23:59" }, "2027-03-01T00:00")).toEqual([]);
  } finally {
    // Assigning undefined to an environment variable would store the text "undefined", so a TZ
    // that wasn't set has to be deleted.
    if (before === undefined) delete process.env.TZ;
    else process.env.TZ = before;
  }
});

/**
 * hasText matches any part of the card's text, so a short name also finds a card with a longer
 * name that contains it. Some counts below rely on that.
 */
const card = (page: Page, name: string) => page.locator(".cron-card", { hasText: name });
const drawer = (page: Page) => page.locator("#drawer");
/**
 * The name must match exactly, because the form also has a button "保存并立即运行一次", which would match
 * as well.
 */
const save = (page: Page) => drawer(page).getByRole("button", { name: "保存", exact: true });

test("a task for every Monday is written once, and shows when it will run", async ({
  page,
  daemon,
  errors,
}) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  // A new form starts with the five-minute preset pressed. A later test tells a restored form from
  // a fresh one by this.
  await expect(drawer(page).getByRole("button", { name: "每 5 分钟" })).toHaveAttribute(
    "aria-pressed",
    "true",
  );
  await drawer(page).getByLabel("名字").fill("浇花");
  await drawer(page).getByRole("button", { name: "自定义 cron" }).click();
  // Cron counts weekdays from 0 to 7, so 8 is out of range. The preview has to name the field that
  // is wrong while the owner is still typing.
  await drawer(page).getByLabel("cron 表达式").fill("15 7 * * 8");
  await expect(page.locator("#cron-preview")).toContainText("cron 的“周”不对");
  await drawer(page).getByLabel("cron 表达式").fill("15 7 * * 1");
  // The pattern leaves the dates and hours of the three runs open and holds only their minute, 15,
  // and the rate of once a week.
  await expect(page.locator("#cron-preview")).toContainText(
    /每周一 07:15 · 接下来 3 次：.*:15 · .*:15 · .*:15约 1 次\/周/,
  );

  // The task still lacks its prompt. This press is refused, and accounts for the first of the two
  // POSTs and for the 400 checked at the end.
  await save(page).click();
  await expect(page.getByText("还没写做什么")).toBeVisible();
  await drawer(page).getByLabel("做什么").fill("看看哪盆土干了");
  // The delay keeps the first answer away for 300 ms, so the second click of the double click
  // falls into a save that is still going on.
  await daemon.overrule({ method: "POST", path: "/api/cron/tasks", delay: 300, times: 1 });
  await save(page).dblclick();
  await expect(drawer(page)).toHaveCount(0);
  await expect(card(page, "浇花")).toHaveCount(1);
  await expect(card(page, "浇花")).toContainText("每周一 07:15");
  await expect(card(page, "浇花"), "the new one stands last, and is in sight").toBeInViewport({ ratio: 1 });
  const made = (await daemon.requests("/api/cron/tasks")).filter(({ method }) => method === "POST");
  expect(made.at(-1)!.body).toMatchObject({ name: "浇花", schedule: { cron: "15 7 * * 1" } });
  // One refused POST and one for the double click; a third would mean that the second click had
  // been sent too.
  expect(made).toHaveLength(2);
  // splice empties the list while it hands over the entries, so the expected 400 is no longer
  // among the errors afterwards.
  expect(errors.splice(0)).toEqual([expect.stringContaining("400")]);
});

test("a form is left alone while the cards behind it change", async ({ page, daemon }) => {
  // With the page's clock installed, the test can move its timers on by itself and needn't wait
  // for the next refresh in real time.
  await page.clock.install();
  await page.goto("/#/cron");
  const edit = card(page, "早间简报").getByRole("button", { name: "编辑" });
  const beside = page.locator("#scrim");
  await edit.click();
  // Nothing has been written yet, so a click beside the form closes it without a question. The
  // same click further down, after typing, must ask first.
  await beside.click({ position: { x: 5, y: 5 } });
  await expect(drawer(page)).toHaveCount(0);
  await edit.click();
  await drawer(page).getByText("高级").click();
  await drawer(page).getByLabel("单次超时").selectOption("3m");
  await drawer(page).getByLabel("名字").fill("早安");
  // This changes s1, the task on another card, while the form for s2 is open. The list behind has
  // to be redrawn without touching the form.
  await daemon.play("cron.task", { id: "s1", schedule: { cron: "0 6 * * *" } });
  await expect
    .poll(async () => {
      // Each round moves the page's timers on by 11 seconds to bring about a refresh. It is polled
      // because the answer itself still arrives in real time.
      await page.clock.runFor(11_000);
      return card(page, "每天理账单").textContent();
    })
    .toContain("每天 06:00");
  // A slip of the hand beside it.
  await beside.click({ position: { x: 5, y: 5 } });
  await page.getByRole("button", { name: "接着写" }).click();
  // Nothing is clicked before typing, so this works only if the focus is back in the name field
  // with the caret at its end: "早安" and "60" make "早安60".
  await page.keyboard.type("60");
  await expect(drawer(page).getByLabel("名字")).toHaveValue("早安60");
  await expect(drawer(page).getByLabel("单次超时")).toHaveValue("3m");
  await save(page).click();
  await expect(card(page, "早安60")).toBeVisible();
});

test("what another device has changed meanwhile stays, where the owner hasn't touched it", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/cron");
  await card(page, "早间简报").getByRole("button", { name: "编辑" }).click();
  await drawer(page).getByLabel("名字").fill("早安");
  // The open form still holds the old prompt. If saving sent that back as the owner's own change,
  // the new prompt would be lost.
  await daemon.play("cron.task", { id: "s2", prompt: "只报天气" });
  await save(page).click();
  // The new name appears on the card only once the save is through, so finding this card also
  // waits for it. The form opened here shows what was really stored.
  await card(page, "早安").getByRole("button", { name: "编辑" }).click();
  await expect(drawer(page).getByLabel("做什么")).toHaveValue("只报天气");
});

test("what its owner leaves alone is saved as the form shows it", async ({ page, daemon }) => {
  const path = "/api/cron/tasks/s2";
  await page.goto("/#/cron");
  const { task } = await (await page.request.get(path)).json();
  // Taking memory and notify out leaves a task that doesn't know these fields. The form then has
  // to fall back on its own defaults.
  const { memory, notify, ...older } = task;
  // There is no limit on times, so the form gets this reduced task whenever it reads it.
  await daemon.overrule({ method: "GET", path, body: { task: { ...older, timeout: "5m" } } });
  await card(page, "早间简报").getByRole("button", { name: "编辑" }).click();
  await drawer(page).getByText("高级").click();
  await expect(drawer(page).getByLabel("单次超时").locator("option:checked")).toHaveText("5 分钟");
  await expect(drawer(page).getByLabel("记住上次结果")).toBeChecked();
  await drawer(page).getByLabel("名字").fill("早安");
  await save(page).click();
  await expect(drawer(page)).toHaveCount(0);
  const sent = (await daemon.requests(path)).find(({ method }) => method === "PUT");
  // Only the name was touched, but memory and notify must be sent with the values the form showed
  // for them, here true and "on_output", since the task that was read had neither.
  expect(sent!.body).toMatchObject({ name: "早安", timeout: "5m", memory: true, notify: "on_output" });
});

test("a slow answer disturbs neither the next form nor another page", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  await card(page, "早间简报").waitFor();
  // The read of the single task is held back, so its form can be closed and a new one opened
  // before the answer comes.
  await daemon.overrule({ path: "/api/cron/tasks/*", held: true });
  await card(page, "早间简报").getByRole("button", { name: "编辑" }).click();
  await drawer(page).getByRole("button", { name: "关闭" }).click();
  await page.getByRole("button", { name: "新建任务" }).click();
  await drawer(page).getByLabel("名字").fill("浇花");
  // The wait for the answer is set up before the release and awaited after it; the other way round
  // a quick answer could be missed.
  const late = readIsOver(page, "/api/cron/tasks/s2");
  await daemon.release();
  await late;
  await expect(drawer(page).getByLabel("名字")).toHaveValue("浇花");
  await drawer(page).getByRole("button", { name: "取消" }).click();

  // Counts all requests to the list so far, so the poll below can tell that a new one has gone
  // out.
  const reads = async () => (await daemon.requests("/api/cron/tasks")).length;
  const before = await reads();
  await page.goto("/#/changelog");
  await daemon.overrule({ path: "/api/cron/tasks", held: true });
  const list = readIsOver(page, "/api/cron/tasks");
  await page.goto("/#/cron/s1");
  // The page must have asked for the list before it is left. Otherwise no late answer would be on
  // its way and the last check would prove nothing.
  await expect.poll(reads).toBeGreaterThan(before);
  await page.goto("/#/wiki");
  await daemon.release();
  // A count of 0 is true at once, so the late answer has to be in before the test looks for a
  // dialog. The address with s1 would have opened one.
  await list;
  await expect(page.getByRole("dialog")).toHaveCount(0);
});

test("what is written while a task is being saved stays, and belongs to that task", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  await drawer(page).getByLabel("名字").fill("浇花");
  await drawer(page).getByLabel("做什么").fill("看看哪盆土干了");
  await daemon.overrule({ method: "POST", path: "/api/cron/tasks", held: true, times: 1 });
  await save(page).click();
  // The name may be changed only after the POST has left, since the test is about words the first
  // save no longer carries.
  await expect.poll(async () => (await daemon.requests("/api/cron/tasks")).at(-1)!.method).toBe("POST");
  await drawer(page).getByLabel("名字").fill("浇花和松土");
  await daemon.release();
  await expect(page.getByText("已创建")).toBeVisible();
  // By now the form knows which task it has made, so this second press must change that one and
  // not create another.
  await save(page).click();
  await expect(drawer(page)).toHaveCount(0);
  await expect(card(page, "浇花和松土")).toHaveCount(1);
  // "浇花" is also part of "浇花和松土", so one match here means that the longer name is the only card
  // and no copy with the old name remains.
  await expect(card(page, "浇花")).toHaveCount(1);
});

test("a new form with the words that are still on their way makes no second task", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/cron");
  const begin = page.getByRole("button", { name: "新建任务" });
  await begin.click();
  await drawer(page).getByLabel("名字").fill("浇花");
  await drawer(page).getByLabel("做什么").fill("看看哪盆土干了");
  // While the answer is held, the form is closed and begun again; times: 1 lets a later POST pass,
  // so a second task would really show up.
  await daemon.overrule({ method: "POST", path: "/api/cron/tasks", held: true, times: 1 });
  await save(page).click();
  await drawer(page).getByRole("button", { name: "关闭" }).click();
  await begin.click();
  // The new form brings back the words of the pending save. When that save succeeds, they are done
  // with, so the form closes by itself.
  await expect(drawer(page).getByLabel("名字")).toHaveValue("浇花");
  await daemon.release();
  await expect(page.getByText("已创建「浇花」")).toBeVisible();
  await expect(drawer(page)).toHaveCount(0);
  await expect(card(page, "浇花")).toHaveCount(1);
});

test("a task that was refused behind the owner's back is begun again as it was", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  await drawer(page).getByLabel("名字").pressSequentially("浇花");
  await drawer(page).getByLabel("做什么").pressSequentially("看看哪盆土干了");
  const weekdays = drawer(page).getByRole("button", { name: "工作日 9:00" });
  await weekdays.click();
  const path = "/api/cron/tasks";
  // The refusal is held until the owner is on another page, where no form is left to show it. It
  // has to appear as a message there.
  await daemon.overrule({ method: "POST", path, held: true, status: 500, body: { error: "磁盘满了" } });
  await save(page).click();
  await page.goto("/#/changelog");
  await daemon.release();
  await expect(page.getByText("定时任务没保存：磁盘满了")).toBeVisible();
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  await expect(drawer(page).getByLabel("名字")).toHaveValue("浇花");
  // A fresh form would have the five-minute preset pressed, so this shows that the chosen schedule
  // came back along with the text.
  await expect(weekdays).toHaveAttribute("aria-pressed", "true");
});

test("a task whose answer got lost is looked for before it is made again", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  await drawer(page).getByLabel("名字").fill("浇花");
  await drawer(page).getByLabel("做什么").fill("看看哪盆土干了");
  // The daemon carries out the POST, but the connection is cut before its answer arrives.
  await daemon.overrule({ method: "POST", path: "/api/cron/tasks", after: true, cut: true, times: 1 });
  // The list can't be read either, so the page has no way to find out whether the task exists and
  // must say that it doesn't know.
  await daemon.overrule({ method: "GET", path: "/api/cron/tasks", cut: true });
  await save(page).click();
  await expect(page.getByText("不知道办成没有")).toBeVisible();
  await daemon.clear();
  // The prompt is changed before the second try, so the task already made has to be recognised
  // although it no longer matches the form in every word.
  await drawer(page).getByLabel("做什么").fill("看看哪盆土干了，只报名字");
  await save(page).click();
  await expect(page.getByText("已创建「浇花」")).toBeVisible();
  await expect(card(page, "浇花")).toHaveCount(1);
  const made = (await daemon.requests("/api/cron/tasks")).filter(({ method }) => method === "POST");
  // One POST in all: the second press found the existing task in the list, which can be read again
  // after clear.
  expect(made).toHaveLength(1);
});

test("a task whose only time is over isn't saved, unless it has run by then or does so now", async ({
  page,
}) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  await drawer(page).getByLabel("名字").fill("拜年");
  await drawer(page).getByLabel("做什么").fill("给阿棠拜个年");
  await drawer(page).getByRole("button", { name: "只跑一次" }).click();
  // The label may belong to more than the field, so the match is narrowed to the input. The
  // locator is looked up anew at each use and serves the later forms too.
  const time = drawer(page).getByLabel("什么时候", { exact: true }).and(page.locator("input"));
  await time.fill("2025-01-01 09:00");
  await save(page).click();
  await expect(page.getByText("定时任务没保存：这个时间已经过了")).toBeVisible();
  await expect(time).toHaveValue("2025-01-01 09:00");
  // The time is still over, but the task runs at once, so it isn't one that could never run.
  await drawer(page).getByRole("button", { name: "保存并立即运行一次" }).click();
  await expect(page.getByText("已创建「拜年」")).toBeVisible();

  await card(page, "拜年").getByRole("button", { name: "编辑" }).click();
  // The past time is left as it was and the task has already run, so a new name alone may be
  // saved. Changing the time to another past one, as below, is refused again.
  await drawer(page).getByLabel("名字").fill("拜个早年");
  await save(page).click();
  await expect(page.getByText("已保存「拜个早年」")).toBeVisible();

  await card(page, "拜个早年").getByRole("button", { name: "编辑" }).click();
  await time.fill("2025-02-01 09:00");
  await save(page).click();
  await expect(page.getByText("定时任务没保存：这个时间已经过了")).toBeVisible();
});

test("a trigger that is tried says what it found, or that its result got lost", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  await page.getByLabel("先用脚本判断").fill("python check.py");
  const attempt = page.getByRole("button", { name: "试运行触发器" });
  await attempt.click();
  await expect(page.locator("#cron-tried")).toContainText("试运行结果：");
  // The command is run, but its result is lost. The page can't repeat it quietly, as it may have
  // effects, and has to say that it may have run.
  await daemon.overrule({ path: "/api/cron/trigger-test", after: true, cut: true, times: 1 });
  await attempt.click();
  // toHaveText compares the whole text, so the result of the first attempt must be gone.
  await expect(page.locator("#cron-tried")).toHaveText("连接断了，没等到结果。这条命令可能已经跑过一遍。");
});

test("chips that were chosen are asked about, and saved with the next press", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  const edit = card(page, "早间简报").getByRole("button", { name: "编辑" });
  const skill = drawer(page).getByRole("button", { name: "ledger-book" });
  await edit.click();
  await skill.click();
  await drawer(page).getByRole("button", { name: "关闭" }).click();
  // The question comes although no text was typed: a pressed chip counts as a change.
  await page.getByRole("button", { name: "接着写" }).click();
  await daemon.overrule({ method: "PUT", path: "/api/cron/tasks/s2", held: true, times: 1 });
  await save(page).click();
  await expect.poll(async () => (await daemon.requests("/api/cron/tasks/s2")).at(-1)!.method).toBe("PUT");
  const other = drawer(page).getByRole("button", { name: "ticktick" });
  // This chip is pressed while the first PUT is held, so that PUT doesn't contain it. The second
  // press of save has to bring it along once the first is through.
  await other.click();
  await save(page).click();
  await daemon.release();
  await expect(drawer(page)).toHaveCount(0);
  // The labels of the chips run together because text content has no gaps between elements. The
  // last two stand in the list's order, not in the order they were pressed.
  await expect(card(page, "早间简报")).toContainText("quazelticktickledger-book");
});

test("a skill that is added by its name stands first, and one that is there stays as it was", async ({
  page,
}) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  const chips = drawer(page).locator("#cron-skills > button");
  const [first = ""] = await chips.allTextContents();
  // The first name is there already and must not be added or pressed. The second has capitals and
  // spaces around it, and is expected as "wechat-renmai".
  for (const name of [first, " WeChat-Renmai "]) {
    await drawer(page).getByRole("button", { name: "+ 其他" }).click();
    await page.getByPlaceholder("skill 名").fill(name);
    await page.keyboard.press("Enter");
  }
  await expect(chips.first()).toHaveText("wechat-renmai · 未装");
  // One pressed chip: the added one. Typing the name of an existing chip hasn't switched that one
  // on.
  await expect(drawer(page).locator("#cron-skills [aria-pressed=true]")).toHaveCount(1);
});

test("the line on how often a task runs never speaks of the choice before", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  await page.getByRole("button", { name: "新建任务" }).click();
  const line = page.locator("#cron-preview");
  await expect(line).toContainText("次/天");
  const costly = page.getByText("一小时以内就跑一次");
  await expect(costly).toBeVisible();
  // Both previews are held, one for each of the two choices, so neither can be answered before the
  // other is made.
  await daemon.overrule({ path: "/api/cron/preview", held: true, times: 2 });
  await drawer(page).getByRole("button", { name: "每天 9:00" }).click();
  // Until the answer is in, the line shows a placeholder, and the warning that fits the
  // five-minute choice must go at once.
  await expect(line).toHaveText("接下来 3 次：…");
  await expect(costly).toBeHidden();
  await drawer(page).getByRole("button", { name: "每小时" }).click();
  await daemon.clear();
  // With both answers let go, the one for the hourly choice must win: 24 runs a day, not the one a
  // day of the choice before.
  await expect(line).toContainText("约 24 次/天");
  // As Pinyin writes it.
  await drawer(page).getByLabel(/时段/).fill("08：30-22：00");
  // The full-width colons are taken as ordinary ones, so the window is understood as typed.
  await expect(line).toContainText("08:30-22:00");
});

test("quick presses of a switch end in the last one", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  const toggle = card(page, "早间简报").getByRole("switch");
  // Only the first request is slow. If the second were sent beside it, the older wish could arrive
  // last and win.
  await daemon.overrule({ path: "/api/cron/tasks/s2/enabled", delay: 400, times: 1 });
  await toggle.uncheck();
  await toggle.check();
  await expect(page.getByText("已启用")).toBeVisible();
  const sent = (await daemon.requests("/api/cron/tasks/s2/enabled")).map(({ body }) => body);
  // Both wishes are sent, in the order they were pressed, so the daemon ends with the last one.
  expect(sent).toEqual([{ enabled: false }, { enabled: true }]);
  await expect(toggle).toBeChecked();
});

// The keys of the object become the layout names in the titles, and the same test is registered
// once for each layout.
for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("a switch shows its owner's wish, and then what another device has made of it", async ({
      page,
      daemon,
    }) => {
      await page.clock.install();
      await page.goto("/#/cron");
      const toggle = page.getByRole("switch", { name: "早间简报" });
      const path = "/api/cron/tasks/s2/enabled";
      // The daemon switches the task off at once, but the page doesn't hear of it until the
      // release.
      await daemon.overrule({ path, after: true, held: true, times: 1 });
      await toggle.uncheck();
      await expect.poll(() => daemon.requests(path)).toHaveLength(1);
      // This request goes past the page's own code and so stands for another device. The rule
      // above is used up by the first request, so this one isn't held.
      await page.request.post(path, { data: { enabled: true } });
      const read = readIsOver(page, "/api/cron/tasks");
      await page.clock.runFor(11_000);
      await read;
      // The list just read says that the task is on, but the owner's own press is still unanswered
      // and takes precedence for now.
      await expect(toggle).not.toBeChecked();
      await daemon.release();
      // Once that press is answered, nothing is pending, and the switch shows the state the other
      // device left.
      await expect(toggle).toBeChecked();
    });
  });

test("a run can be started, stopped and read, and a refused switch goes back", async ({ page, daemon }) => {
  await page.goto("/#/cron");
  const brief = card(page, "早间简报");
  await brief.getByRole("button", { name: "立即运行" }).click();
  await expect(brief).toContainText("运行中");
  await brief.getByRole("button", { name: "停止" }).click();
  await expect(brief).toContainText("被打断：你停的");

  await brief.getByRole("button", { name: "立即运行" }).click();
  await expect(brief).toContainText("运行中");
  // Lets 30 seconds pass for the daemon, enough for this second run to end by itself, unlike the
  // first, which was stopped.
  await daemon.wait(30_000);
  await brief.getByRole("button", { name: "历史" }).click();
  const newest = drawer(page).locator("button.cron-run").first();
  await expect(newest).toContainText("手动");
  await newest.click();
  await expect(drawer(page)).toContainText("完整输出 · 8200 in / 640 out · qz-large");
  await expect(drawer(page)).toContainText('{"path": "notes.md", "lines": 40}');
  // The output contains a table; a cell with a solid border shows that it was drawn as one, with
  // its styles applied.
  await expect(drawer(page).getByRole("cell", { name: "取件码" })).toHaveCSS("border-top-style", "solid");
  await drawer(page).getByRole("button", { name: "关闭" }).click();

  await daemon.overrule({ path: "/api/cron/tasks/s2/enabled", status: 500, body: { error: "存不下" } });
  await brief.getByRole("switch").click();
  await expect(page.getByText("操作失败: 存不下")).toBeVisible();
  // The switch was on before the click as well, so this check means something only after the
  // message of the refusal has appeared.
  await expect(brief.getByRole("switch")).toBeChecked();
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a run that has ended says so by itself", async ({ page, daemon }) => {
    await page.clock.install();
    await page.goto("/#/cron");
    const row = page.locator(".m-cron", { hasText: "早间简报" });
    await row.getByRole("button", { name: "立即运行" }).click();
    await expect
      .poll(async () => {
        // Small steps of half a second, so that the running state is seen before larger ones move
        // on to the end of the run.
        await page.clock.runFor(500);
        return row.textContent();
      })
      .toContain("运行中");
    await daemon.wait(30_000);
    await expect
      .poll(async () => {
        // Nothing is pressed in the meantime: the row has to learn of the end through the page's
        // own timed refresh.
        await page.clock.runFor(11_000);
        return row.textContent();
      })
      .not.toContain("运行中");
  });

  test("a task is steered from its sheet; its notes stay when it is deleted", async ({ page, daemon }) => {
    // The address alone opens the sheet of s1, without a press on its row.
    await page.goto("/#/cron/s1");
    const sheet = page.locator(".m-cron-sheet");
    await sheet.getByRole("button", { name: /燃气公司/ }).click();
    await expect(sheet).toContainText("调用过程");
    await sheet.getByRole("button", { name: "停用" }).click();
    await expect(sheet).toHaveCount(0);
    const row = page.locator(".m-cron", { hasText: "每天理账单" });
    await expect(row.getByRole("switch")).not.toBeChecked();
    await row.getByRole("button", { name: "最近运行" }).click();
    await sheet.getByRole("button", { name: "删除" }).click();
    await page.getByRole("button", { name: "确定" }).click();
    await expect(row).toHaveCount(0);
    const [gone] = (await daemon.requests("/api/cron/tasks/s1")).filter(({ method }) => method === "DELETE");
    // The query is empty, so the request asks for nothing beyond deleting the task itself.
    expect(gone!.query).toBe("");
  });
});
