// The work of the owner's agent for an organization: how it stands, pausing it, and taking up what was interrupted.

import type { Page } from "@playwright/test";
import { GARDEN } from "./organizations-page";
import { expect, test } from "./panel";

const ADDRESS = `/#/organizations/${GARDEN}`;
const WORK = `/api/organizations/${GARDEN}/work`;
const panel = (page: Page) => page.locator("#org-work");
const title = (page: Page) => panel(page).getByRole("status");

/**
 * A test that uses `nextRead` installs the clock before it calls this; timers made earlier would
 * not follow it.
 */
async function open(page: Page): Promise<void> {
  await page.goto(ADDRESS);
  await page.getByText("我的 Agent ·").click();
}

/** The work goes on by the page's own clock: five seconds to the next read. */
const nextRead = (page: Page) => page.clock.runFor(5000);

/**
 * The rows also settle what goes first: being paused outweighs a failed run, and a running one
 * outweighs `recovery_required`. "toString" is a name that every plain object inherits, so looking
 * up the words carelessly would find a function; it has to count as an unknown error.
 */
const STATES: [status: object, title: string, recovers: boolean][] = [
  [{ enabled: true }, "已开启组织工作", false],
  [{ enabled: false, error: "execution_failed" }, "组织工作已暂停", true],
  [{ enabled: true, error: "agent_busy" }, "组织里已有一轮工作在进行中", false],
  [{ enabled: true, error: "execution_failed" }, "本次组织工作未完成", true],
  [{ enabled: true, state: "interrupted" }, "有工作需要恢复", true],
  [{ enabled: true, running: true, state: "recovery_required" }, "我的 Agent 正在处理组织工作", false],
  [{ enabled: true, state: "stopped" }, "本机组织工作服务未启动", false],
  [{ enabled: true, error: "toString" }, "组织工作暂时不可用", true],
];

test("each state has its words, and only what was interrupted can be taken up", async ({ page, daemon }) => {
  await page.clock.install();
  await open(page);
  for (const [status, says, recovers] of STATES) {
    // The 7 among the ids is not a string and is dropped, which leaves "run-1" and "run-2". The
    // ids are sent in every state, so an empty list of options comes from the state and not from
    // missing runs.
    await daemon.overrule({ path: WORK, body: { status, run_ids: ["run-1", 7, "run-2"] } });
    // The page isn't loaded again between the states. Each one has to replace the words of the one
    // before by the regular read alone.
    await nextRead(page);
    await expect(title(page)).toHaveText(says);
    await expect(page.locator("#org-work-summary")).toHaveText(says);
    // A list demands exactly these options in this order, and an empty one demands that there are
    // none.
    await expect(panel(page).locator("option")).toHaveText(recovers ? ["run-1", "run-2"] : []);
  }
  await daemon.overrule({ path: WORK, body: { status: { enabled: "true" } } });
  await nextRead(page);
  // A status whose `enabled` is text is refused as a whole. The last good state doesn't stay on
  // the screen either: the title and the summary both change.
  await expect(panel(page).getByRole("alert")).toHaveText("本机服务返回了无效的组织工作状态");
  await expect(title(page)).toHaveText("组织工作暂时不可用");
  await expect(page.locator("#org-work-summary")).toHaveText("工作状态需检查");
});

test("what the owner has chosen stays while the same state is read again", async ({ page, daemon }) => {
  await page.clock.install();
  await open(page);
  await page.getByText("恢复中断的工作").click();
  const runs = panel(page).getByLabel("工作编号");
  await runs.selectOption("run-1214-1930");
  await runs.focus();
  // The mark is an attribute of the panel itself, and attributes aren't observed, so setting it
  // doesn't set off the observer again. Any node added or removed inside leaves the mark for good,
  // even if the result looks the same.
  await panel(page).evaluate((slot) =>
    new MutationObserver(() => slot.setAttribute("data-written", "")).observe(slot, {
      childList: true,
      subtree: true,
    }),
  );
  // Two reads bring the same state. Drawing it again would close the open list of choices or take
  // the focus away from it.
  await nextRead(page);
  await nextRead(page);
  await expect(runs).toBeFocused();
  await expect(panel(page)).not.toHaveAttribute("data-written");

  await panel(page).getByRole("button", { name: "重试所选工作" }).click();
  await expect(title(page)).toHaveText("我的 Agent 正在处理组织工作");
  // One request in all, with the run that was chosen and not the one that is preselected.
  expect((await daemon.requests(`${WORK}/retry`)).map(({ body }) => body)).toEqual([
    { run_id: "run-1214-1930" },
  ]);
  await daemon.wait(60_000);
  await nextRead(page);
  // The chosen run has been taken up in the meantime, so the choice moves on to the other one.
  await expect(runs).toHaveValue("run-1221-1930");

  await daemon.overrule({ method: "PUT", path: WORK, status: 500, body: { message: "写不进去" } });
  await panel(page).getByRole("button", { name: "暂停组织工作" }).click();
  await expect(panel(page).getByRole("alert")).toHaveText("写不进去");
  // The rule covers PUT alone, so this read succeeds. It may not wipe away the message that the
  // pause was not saved.
  await nextRead(page);
  await expect(panel(page).getByRole("alert"), "it can still be read").toHaveText("写不进去");
});

test("work is paused and resumed, and a change that fails says so", async ({ page, daemon }) => {
  await open(page);
  await expect(title(page)).toHaveText("有工作需要恢复");
  // A pause whose request hangs is pressed again.
  await daemon.overrule({ method: "PUT", path: WORK, hang: true, times: 1 });
  const pause = panel(page).getByRole("button", { name: "暂停组织工作" });
  // Reading and changing share one path, so the requests are told apart by their method.
  const sent = async () => (await daemon.requests(WORK)).filter(({ method }) => method === "PUT").length;
  await pause.press("Enter");
  await expect.poll(sent).toBe(1);
  // While the change is on its way the button has another name, and `pause` finds nothing. The
  // recovery below it is locked for the same time.
  await expect(panel(page).getByRole("button", { name: "正在保存…" })).toBeDisabled();
  await expect(panel(page).locator("details button")).toBeDisabled();
  // The first request never gets an answer, and the rule is then used up. Each round presses again
  // if the button has come back, and looks for just 300 ms so that the next round follows soon.
  await expect(async () => {
    if (await pause.isVisible()) await pause.press("Enter");
    await expect(title(page)).toHaveText("组织工作已暂停", { timeout: 300 });
  }).toPass();
  // The button that was pressed has been replaced by its opposite. The focus has to move there, or
  // whoever works by keyboard would lose their place.
  await expect(panel(page).getByRole("button", { name: "恢复组织工作" })).toBeFocused();

  await daemon.overrule({ method: "PUT", path: WORK, status: 500, body: { message: "写不进去" } });
  await panel(page).getByRole("button", { name: "恢复组织工作" }).click();
  await expect(panel(page).getByRole("alert")).toHaveText("写不进去");
  // The failed change leaves the work paused, so the button still offers to resume it and can be
  // pressed again.
  await expect(panel(page).getByRole("button", { name: "恢复组织工作" })).toBeEnabled();
});

test("withdrawn, the organization closes, and the question about leaving it stays open", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await open(page);
  await expect(title(page)).toBeVisible();
  await daemon.overrule({ path: WORK, status: 403, body: { message: "你的 Agent 已不在这个组织里" } });
  // The organization is open and verified at this point. The refusal comes with a regular read of
  // the work, and that is enough to close it.
  await nextRead(page);
  await expect(page.getByRole("heading", { name: "暂时无法访问组织" })).toBeVisible();
  await expect(page.getByText("这个组织通过 Agent 协作")).toHaveCount(0);
  await page.getByRole("button", { name: "退出组织" }).click();
  // Two more refusals arrive while the question stands. Each wait is set before the clock moves,
  // so that its answer has really come before the question is looked for.
  for (let i = 0; i < 2; i++) {
    const answered = page.waitForResponse(`**${WORK}`);
    await nextRead(page);
    await answered;
  }
  await expect(page.getByRole("alertdialog")).toBeVisible();

  await daemon.clear();
  await nextRead(page);
  // The reads have gone on behind the closed view, so the organization opens by itself once it is
  // allowed again.
  await expect(title(page)).toHaveText("有工作需要恢复");
});

test("a change that the organization denies closes it as well", async ({ page, daemon }) => {
  await open(page);
  await daemon.overrule({
    method: "PUT",
    path: WORK,
    status: 403,
    body: { message: "你的 Agent 已不在这个组织里" },
  });
  // The reads are still answered well here; the refused change alone has to close the
  // organization.
  await panel(page).getByRole("button", { name: "暂停组织工作" }).click();
  await expect(page.getByRole("heading", { name: "暂时无法访问组织" })).toBeVisible();
  await expect(page.getByText("你的 Agent 已不在这个组织里")).toBeVisible();
  await expect(page.getByText("这个组织通过 Agent 协作")).toHaveCount(0);
  // The controls for the work outlive the organization's view, and the button is free again
  // instead of staying in its saving state.
  await expect(panel(page).getByRole("button", { name: "暂停组织工作" })).toBeEnabled();
});
