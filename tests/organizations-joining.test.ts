// Joining and leaving an organization: both happen once, whatever gets lost on the way.

import type { Page } from "@playwright/test";
import { GARDEN, READERS } from "./organizations-page";
import { expect, follow, phone, test } from "./panel";

const LIST = "/#/organizations?list=1";
const JOIN = "/api/organizations/join";
/**
 * Labels are looked up inside the dialog, while press searches the whole page. A press fails when
 * several buttons match, so a name has to be unique at that moment.
 */
const field = (page: Page, label: string) => page.getByRole("dialog").getByLabel(label);
const press = (page: Page, name: string) => page.getByRole("button", { name }).click();

/**
 * Opens the dialog and looks up a node. The keyboard types into whatever has the focus, so the
 * focus is checked first. The address gets a blank on either side, which the panel has to put up
 * with. Waiting for the heading ensures that the node has answered before fillIn looks for the
 * other fields.
 */
async function discover(page: Page, address = "https://choir.example.com"): Promise<void> {
  await press(page, "＋ 加入组织");
  await expect(field(page, "组织节点地址")).toBeFocused();
  await page.keyboard.type(` ${address} `);
  await page.keyboard.press("Enter");
  await expect(page.getByRole("heading", { name: "北岸合唱团" })).toBeVisible();
}

/**
 * The invitation ends in a blank on purpose: it is kept in the field but is gone from the request.
 * The agent's name isn't typed, since the panel is expected to have filled it in.
 */
async function fillIn(page: Page): Promise<void> {
  await field(page, "一次性邀请").fill("brav-2026 ");
  await expect(field(page, "个人 Agent 名称")).toHaveValue("小橙");
  await field(page, "责任人").fill("阿澄");
}

/**
 * The bodies of the join requests the daemon has recorded. Tests take them apart by position, so
 * first and second mean the order of sending.
 */
const joins = async (daemon: { requests(path: string): Promise<{ body: unknown }[]> }) =>
  (await daemon.requests(JOIN)).map(({ body }) => body as Record<string, string>);

// The same test runs twice, with the default layout and with that of a phone.
for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("the owner sees who is at an address, and joins with an invitation", async ({ page, daemon }) => {
      await page.goto(LIST);
      await discover(page);
      await expect(page.getByText("beianhechangtuan000003")).toBeVisible();
      await fillIn(page);
      // Blanks are no invitation.
      await field(page, "一次性邀请").fill("  ");
      await press(page, "确认加入组织");
      expect(await joins(daemon)).toEqual([]);

      await field(page, "一次性邀请").fill("brav-2026 ");
      await press(page, "确认加入组织");
      await expect(page.getByRole("status").filter({ hasText: "已加入 北岸合唱团" })).toBeVisible();
      await expect(page.getByText("管谱子")).toBeVisible();
      await expect(page.getByText("组织尚未向当前岗位共享文档")).toBeVisible();
      const [request] = await joins(daemon);
      // Comparing the list of keys allows no additional field and no missing one, and it fixes
      // their order too.
      expect(Object.keys(request!)).toEqual(
        "url organization_id public_key invite name owner_name request_id".split(" "),
      );
      expect(request).toMatchObject({ invite: "brav-2026", name: "小橙", owner_name: "阿澄" });
      // Once the join has succeeded, the invitation must not stay behind in the session's storage.
      expect(await page.evaluate(() => JSON.stringify(sessionStorage))).not.toContain("brav-2026");
    });
  });
}

test("joining and leaving count as done although their answers got lost", async ({ page, daemon }) => {
  const leave = `/api/organizations/${GARDEN}/leave`;
  // The daemon does what it is asked and then the connection is cut, so the panel hears nothing.
  // There is no limit in times, so asking the same path again wouldn't bring an answer either.
  for (const path of [JOIN, leave]) await daemon.overrule({ path, after: true, cut: true });
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await press(page, "确认加入组织");
  await expect(page.getByText("管谱子")).toBeVisible();
  await page.goto(`/#/organizations/${GARDEN}`);
  await press(page, "组织选项");
  await page.getByRole("menuitem", { name: "退出组织" }).click();
  await press(page, "确认退出组织");
  await expect(page.getByText("已退出组织")).toBeVisible();
  await expect(page.getByRole("region", { name: "已加入的组织" })).not.toContainText("青苗社区花园");
  // One request for each path: the panel has found out how it ended without sending the join or
  // the leave again.
  for (const path of [JOIN, leave]) expect(await daemon.requests(path)).toHaveLength(1);
});

test("a second invitation isn't called used when it never arrives", async ({ page, daemon }) => {
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await press(page, "确认加入组织");
  await expect(page.getByText("管谱子")).toBeVisible();

  // Without after, the request is lost before it has any effect. The owner is a member already
  // from the first join, so membership alone must not be taken as proof that this second
  // invitation was used.
  await daemon.overrule({ path: JOIN, cut: true });
  await page.goto("/#/changelog");
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await press(page, "确认加入组织");
  await expect(page.getByRole("alert")).toHaveText("结果尚未确认，请使用原请求重试。");
  // The field shows the invitation as it was sent, "brav-2026", without the blank that fillIn
  // typed after it.
  await expect(field(page, "一次性邀请")).toHaveValue("brav-2026");
});

test("a request whose outcome is open is repeated as it was, also after a reload", async ({
  page,
  daemon,
}) => {
  // The join is carried out, but its answer is a 504. With times at 1 the repeated request gets
  // the daemon's ordinary answer.
  await daemon.overrule({ path: JOIN, after: true, status: 504, times: 1 });
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await press(page, "确认加入组织");
  // The full stop in front shows that another sentence comes before this one. After a cut
  // connection the alert consists of this sentence alone.
  await expect(page.getByRole("alert")).toContainText("。结果尚未确认，请使用原请求重试。");
  // While the outcome is open the fields are locked, because a changed request could no longer
  // settle what became of the first.
  await expect(field(page, "一次性邀请")).not.toBeEditable();
  await expect(field(page, "组织节点地址")).not.toBeEditable();

  await page.goto("/#/organizations");
  // Going to an address that differs only after the # keeps the document and its memory. The
  // reload drops that memory, so what is offered next must have been stored.
  await page.reload();
  await expect(page.getByText("上次加入的结果还未确认")).toBeVisible();
  await press(page, "继续加入");
  await expect(field(page, "责任人")).toHaveValue("阿澄");
  await expect(page.getByRole("button", { name: "发现组织" })).toBeDisabled();
  await press(page, "重试并确认加入结果");
  await expect(page.getByText("管谱子")).toBeVisible();
  const [first, second, third] = await joins(daemon);
  // The undefined in third place proves that there were exactly two requests. The second equals
  // the first in every field, request_id included, which lets the daemon recognize it as the same
  // join.
  expect([second, third]).toEqual([first, undefined]);
});

test("whoever closes the dialog while it joins hears how that ended, and the list shows it", async ({
  page,
  daemon,
}) => {
  const joining = page.getByRole("dialog", { name: "加入一个组织" });
  // Sends the form, closes the dialog while the daemon holds the answer back, and lets the answer
  // go only when the dialog has disappeared. The outcome then has to be told by a toast.
  const closeBeforeTheAnswer = async (answer: object, says: string) => {
    await daemon.overrule({ path: JOIN, held: true, ...answer });
    // The button is found through the form, since its text differs between a first try and a
    // repeated one.
    await joining.locator("#org-join-form button").click();
    await joining.getByRole("button", { name: "关闭" }).click();
    await expect(joining).toHaveCount(0);
    await daemon.release();
    await expect(page.locator(".toast").filter({ hasText: says })).toBeVisible();
  };
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  // The first round ends in a 504 and leaves the join open, which is why the next step can
  // continue it. The second round has no status of its own and succeeds.
  await closeBeforeTheAnswer({ status: 504 }, "加入 北岸合唱团 的结果尚未确认");
  await press(page, "继续加入");
  await closeBeforeTheAnswer({}, "已加入 北岸合唱团");
  await expect(page.getByRole("link", { name: "北岸合唱团" })).toBeVisible();
});

test("a refused request can be corrected, and is a new one then", async ({ page, daemon }) => {
  // A 409 is a definite no, unlike the 502 and 504 in the other tests. Nothing is left open, so
  // the fields stay editable and the corrected form goes out under a new request_id.
  await daemon.overrule({ path: JOIN, status: 409, body: { message: "这份邀请已经用过了" }, times: 1 });
  // The dialog is longer than the window.
  await page.setViewportSize({ width: 1280, height: 420 });
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await press(page, "确认加入组织");
  await expect(page.getByRole("alert")).toHaveText("这份邀请已经用过了");
  // A ratio of 1 asks for the whole alert to be in view, so in a window 420 pixels high the dialog
  // has to scroll to it.
  await expect(page.getByRole("alert")).toBeInViewport({ ratio: 1 });
  await expect(field(page, "责任人")).toHaveValue("阿澄");
  await field(page, "一次性邀请").fill("brav-2027");
  await press(page, "确认加入组织");
  await expect(page.getByText("管谱子")).toBeVisible();
  const [first, second] = await joins(daemon);
  expect(second!.invite).toBe("brav-2027");
  expect(second!.request_id).not.toBe(first!.request_id);
});

test("an organization that doesn't answer keeps nobody from joining another one", async ({
  page,
  daemon,
}) => {
  // A 502 doesn't tell whether the join took place, even though it brings a message. It is treated
  // as open, like a 504.
  await daemon.overrule({ path: JOIN, status: 502, body: { message: "节点没有应答" }, times: 1 });
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await press(page, "确认加入组织");
  await expect(page.getByRole("alert")).toContainText("节点没有应答。结果尚未确认");
  await page.getByRole("dialog").getByRole("button", { name: "关闭" }).click();
  await expect(page.getByText("上次加入的结果还未确认")).toBeVisible();
  await discover(page, "https://another.example.com");
  // The open join belongs to the first address. At another one the form starts afresh, and the
  // request below gets its own request_id.
  await expect(field(page, "一次性邀请")).toBeEditable();
  await fillIn(page);
  await press(page, "确认加入组织");
  await expect(page.getByText("管谱子")).toBeVisible();
  const [first, second] = await joins(daemon);
  expect(second!.request_id).not.toBe(first!.request_id);
});

test("an invitation that is typed again isn't used up, however many joins are open", async ({
  page,
  daemon,
}) => {
  // fillIn always enters "brav-2026", so the invitation is replaced afterwards with the one that
  // is wanted.
  const submit = async (invite: string) => {
    await discover(page);
    await fillIn(page);
    await field(page, "一次性邀请").fill(invite);
    await press(page, "确认加入组织");
  };
  // Both of the first two joins take effect but are answered with a 504, so two of them are open
  // side by side. The third request is answered normally.
  await daemon.overrule({ path: JOIN, after: true, status: 504, times: 2 });
  await page.goto(LIST);
  for (const invite of ["brav-2026", "brav-2027"]) {
    await submit(invite);
    await expect(page.getByRole("alert")).toContainText("结果尚未确认");
    await page.getByRole("dialog").getByRole("button", { name: "关闭" }).click();
  }
  await expect(page.getByText("北岸合唱团 · 上次加入的结果还未确认")).toHaveCount(2);
  await submit("brav-2026");
  await expect(page.getByText("管谱子")).toBeVisible();
  const [first, second, third] = await joins(daemon);
  expect(second!.request_id).not.toBe(first!.request_id);
  // Typing "brav-2026" again finds the open join with that invitation and repeats it under its old
  // request_id. A new id would make it look like a second use of the same invitation.
  expect(third).toEqual(first);
  await page.goto(LIST);
  // The click would fail if two such buttons were left, so this also shows that just the join with
  // "brav-2027" is still open.
  await page.getByRole("button", { name: "继续加入" }).click();
  await expect(field(page, "一次性邀请")).toHaveValue("brav-2027");
});

test("a page that comes by itself doesn't cost what is typed in the dialog", async ({ page }) => {
  await page.goto(LIST);
  await discover(page);
  await fillIn(page);
  await follow(page, "#/changelog");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await follow(page, "#/organizations?list=1");
  await press(page, "＋ 加入组织");
  // A pattern, because the address was typed with blanks around it.
  await expect(field(page, "组织节点地址")).toHaveValue(/choir/);
  // The address is kept, but the node has to be asked again before the remaining fields come back
  // with what was typed in them.
  await press(page, "发现组织");
  // The blank at the end is still there: this was never sent, so the field holds exactly what was
  // typed.
  await expect(field(page, "一次性邀请")).toHaveValue("brav-2026 ");
  await expect(field(page, "责任人")).toHaveValue("阿澄");
});

test("an invitation goes only to the node whose address is in the field", async ({ page, daemon }) => {
  await page.goto(LIST);
  // Half a second leaves time to change the address while the first node is still being asked.
  await daemon.overrule({ path: "/api/organizations/discover", delay: 500, times: 1 });
  await press(page, "＋ 加入组织");
  const address = field(page, "组织节点地址");
  await address.fill("https://one.example.com");
  // The wait begins before the press, so that the answer can't slip by unnoticed.
  const answered = page.waitForResponse("**/discover");
  await press(page, "发现组织");
  await address.fill("https://other.example.com");
  await answered;
  // The button becoming usable again shows that the panel has dealt with the late answer. Only
  // then does the empty space for details mean that the answer was dropped, and not that it is
  // still to come.
  await expect(page.getByRole("button", { name: "发现组织" })).toBeEnabled();
  await expect(page.locator("#org-join-details")).toBeEmpty();

  // An organization with nothing but an id isn't enough to show whom one would be joining.
  await daemon.overrule({ path: "/api/organizations/discover", body: { organization: { id: "x" } } });
  await press(page, "发现组织");
  await expect(page.getByRole("alert")).toHaveText("节点没有提供有效的组织身份");
});

test("leaving closes the organization's page first, and is repeated until it is certain", async ({
  page,
  daemon,
}) => {
  const path = `/api/organizations/${READERS}/leave`;
  await page.goto(`/#/organizations/${READERS}`);
  await expect(page.locator(".org-node-frame")).toBeVisible();
  await press(page, "组织选项");
  await page.getByRole("menuitem", { name: "退出组织" }).click();
  // The locator is looked up anew at each use, so it serves for the question that is declined here
  // and for the one that is confirmed later.
  const question = page.getByRole("alertdialog", { name: "退出 云上读书会？" });
  await question.getByRole("button", { name: "继续留在组织" }).click();
  await expect(question).toHaveCount(0);

  // The leave takes effect, its answer is a 504, and that answer is held back. In between, the
  // frame must already be gone although nothing is certain yet.
  await daemon.overrule({ path, after: true, status: 504, held: true, times: 1 });
  await press(page, "组织选项");
  await page.getByRole("menuitem", { name: "退出组织" }).click();
  await question.getByRole("button", { name: "确认退出组织" }).click();
  await expect(page.getByText("正在确认退出结果…")).toBeVisible();
  await expect(page.locator(".org-node-frame")).toHaveCount(0);
  await daemon.release();
  await expect(page.getByRole("heading", { name: "尚未确认退出结果" })).toBeVisible();

  await page.goto("/#/organizations");
  await expect(page.getByText("云上读书会 · 退出结果待确认")).toBeVisible();
  await daemon.overrule({ path, status: 502, body: { message: "节点没有应答" }, times: 1 });
  await press(page, "继续退出");
  await expect(page.getByRole("alert")).toHaveText("退出结果尚未确认：节点没有应答");
  // The third try is held so that the join dialog can be opened before it ends. The news of having
  // left has to appear with that dialog in front.
  await daemon.overrule({ path, held: true });
  await press(page, "继续退出");
  await press(page, "＋ 加入组织");
  await daemon.clear();
  await expect(page.getByText("已退出组织")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(page.getByRole("region", { name: "已加入的组织" }).getByRole("link")).toHaveText([
    "青苗社区花园",
  ]);
  await expect(page.getByRole("navigation", { name: "会话" }).getByText("云上读书会")).toHaveCount(0);
  const ids = (await daemon.requests(path)).map(({ body }) => (body as { request_id: string }).request_id);
  // Three tries, one request_id: the first ended in a 504, the second in a 502 and the third went
  // through. The comparison fixes their number as well.
  expect(ids).toEqual([ids[0], ids[0], ids[0]]);
});

test("whoever joins again isn't on the way out any more", async ({ page, daemon }) => {
  const join = async (invite: string) => {
    await discover(page);
    await fillIn(page);
    await field(page, "一次性邀请").fill(invite);
    await press(page, "确认加入组织");
    await expect(page.getByText("管谱子")).toBeVisible();
  };
  await page.goto(LIST);
  await join("brav-2026");
  const { organization_id } = (await joins(daemon))[0]!;
  // On another device it was left already.
  const elsewhere = { data: { request_id: "elsewhere" } };
  // This goes to the daemon without passing through the panel, which therefore still believes that
  // the owner is a member.
  await page.request.post(`/api/organizations/${organization_id}/leave`, elsewhere);
  daemon.troubled = true;
  await press(page, "组织选项");
  await page.getByRole("menuitem", { name: "退出组织" }).click();
  await press(page, "确认退出组织");
  await expect(page.getByRole("heading", { name: "尚未确认退出结果" })).toBeVisible();
  await page.getByRole("link", { name: "返回组织列表" }).click();
  await expect(page.getByText("退出结果待确认")).toBeVisible();
  // Joining anew has to do away with the leave that is still open. Otherwise the list would go on
  // showing the organization as one that is being left.
  await join("brav-2027");
  await page.goto(LIST);
  await expect(page.getByRole("link", { name: "北岸合唱团" })).toBeVisible();
  await expect(page.getByText("退出结果待确认")).toHaveCount(0);
});

test("the list shows that one is out, also to whoever went on before that was certain", async ({
  page,
  daemon,
}) => {
  await page.goto(`/#/organizations/${GARDEN}`);
  await daemon.overrule({ path: `/api/organizations/${GARDEN}/leave`, held: true });
  await press(page, "组织选项");
  await page.getByRole("menuitem", { name: "退出组织" }).click();
  await press(page, "确认退出组织");
  await expect(page.getByText("正在确认退出结果…")).toBeVisible();
  await follow(page, "#/organizations?list=1");
  // One locator for both checks: the entry has to be seen before the release, so that its absence
  // afterwards means something.
  const open = page.getByText("青苗社区花园 · 退出结果待确认");
  await expect(open).toBeVisible();
  await daemon.release();
  await expect(page.getByText("已退出组织")).toBeVisible();
  await expect(open).toHaveCount(0);
});

test("while leaving isn't certain, nothing of the organization opens", async ({ page, daemon }) => {
  // A 404 with an empty body isn't taken as proof of being out, so the leave stays open. With
  // times at 1 the later try gets through.
  await daemon.overrule({ path: `/api/organizations/${GARDEN}/leave`, status: 404, body: {}, times: 1 });
  await page.goto(`/#/organizations/${GARDEN}`);
  await press(page, "组织选项");
  await page.getByRole("menuitem", { name: "退出组织" }).click();
  await press(page, "确认退出组织");
  await expect(page.getByRole("button", { name: "重试退出" })).toBeVisible();
  await page.reload();
  await expect(page.getByRole("heading", { name: "正在等待退出结果" })).toBeVisible();
  // After the reload, neither the organization's page nor its work area may be drawn while the
  // leave is open. The heading is awaited first, so this isn't checked on a page that is still
  // empty.
  await expect(page.locator("#org-node-page, #org-work")).toHaveCount(0);
  await press(page, "继续确认退出");
  await expect(page).toHaveURL(/list=1$/);
  await expect(page.getByText("退出结果待确认")).toHaveCount(0);
});
