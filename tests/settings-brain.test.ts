// The brain page in a hurry: keys that are typed and not saved yet. What it saves, and where models come from, is tested with the
// account (billing-account.test.ts).

import type { Page } from "@playwright/test";
import { desktop, expect, follow, phone, test } from "./panel";

const body = (page: Page) => page.locator("#velagent-body");
const key = (page: Page) => body(page).getByLabel("DeepSeek API Key");
const save = (page: Page) => page.locator(".brain-save button");

/** What takes the fields of the key off the page and brings them back, by what the owner has a look at. */
const WAYS_ROUND = {
  "the other source": [/^澄枢账户/, /^自带/],
  "another card": [/^选择一个/, /^VelAgent/],
} as const;

/**
 * Switches to the owner's own key behind the panel's back, then opens the brain page. The wiki
 * comes first, so the source is changed before the brain page is drawn, and goBack() has a page to
 * return to. Moving between the two changes just the hash, so the panel isn't loaded anew and
 * keeps what it remembers.
 */
async function openWithOwnKey(page: Page): Promise<void> {
  await page.goto("/#/wiki");
  await page.request.post("/api/brivora/source", { data: { source: "own_key" } });
  await page.goto("/#/brain");
  await expect(key(page)).toBeVisible();
}

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a key whose save fails after the owner has left is told, and is there again", async ({
      page,
      daemon,
    }) => {
      await openWithOwnKey(page);
      await key(page).fill("sk-secret-5678");
      const path = "/api/config/velagent";
      // The answer is held until release(), which leaves time to go elsewhere while the save is
      // under way, and is a failure when it comes.
      await daemon.overrule({ path, method: "POST", held: true, status: 500, body: { error: "磁盘满了" } });
      await save(page).click();
      // The page reads from the same path, so it takes a POST as the latest request to show that
      // the save has reached the daemon. Leaving earlier could mean leaving before it was sent.
      await expect.poll(async () => (await daemon.requests(path)).at(-1)!.method).toBe("POST");
      await page.goBack();
      // With the page gone, the failure can't be told beside the button any more. That is why the
      // message expected below names the page it belongs to.
      await expect(body(page)).toHaveCount(0);
      await daemon.release();
      await expect(page.getByText("分身的大脑 · 保存失败：磁盘满了")).toBeVisible();
      await page.goto("/#/brain");
      await expect(key(page)).toHaveValue("sk-secret-5678");
      await expect(page.getByText("还没保存")).toBeVisible();
    });

    test("a chosen model is there again with the key beside it, and isn't offered to another program", async ({
      page,
    }) => {
      const path = "/api/config/velagent";
      await openWithOwnKey(page);
      await page.request.post(path, { data: { api_key: "sk-first-1234" } });
      // Leaves the page before the program is changed and returns afterwards, so that the page is
      // drawn for the new program and what was typed has to come from the panel's memory.
      const thinks = async (runner: string) => {
        await follow(page, "#/wiki");
        await page.request.post(`${path}/runner`, { data: { runner } });
        await follow(page, "#/brain");
      };
      await thinks("zod");
      const model = body(page).locator("#va-mdl-default");
      // A key is stored already, so its field shows up when the owner asks to replace it.
      await body(page).getByRole("button", { name: "更换" }).click();
      await key(page).fill("sk-secret-5678");
      await model.selectOption("deepseek-reasoner");
      await follow(page, "#/wiki");
      await follow(page, "#/brain");
      await expect(key(page)).toHaveValue("sk-secret-5678");
      await expect(model).toHaveValue("deepseek-reasoner");

      // The unsaved choice was made among the models of ZOD. For another program the field has to
      // start at its empty value, not at deepseek-reasoner.
      await thinks("claude-code");
      await body(page)
        .getByRole("radio", { name: /Claude/ })
        .check();
      await expect(model).toBeVisible();
      await expect(model).toHaveValue("");
    });

    // Both ways go through radios: the first pattern leads away from the fields, the second one
    // back to them.
    for (const [what, [away, back]] of Object.entries(WAYS_ROUND))
      test(`a look at ${what} doesn't cost the key, and what is done with stays away`, async ({ page }) => {
        await openWithOwnKey(page);
        const address = body(page).getByLabel("接口地址");
        const press = (button: string) => body(page).getByRole("button", { name: button }).click();
        // Waits until the address field is really gone before going back. Otherwise the values
        // could simply have stayed in the same elements, and nothing would be shown about their
        // being remembered.
        const goRound = async () => {
          await body(page).getByRole("radio", { name: away }).check();
          await expect(address).toHaveCount(0);
          await body(page).getByRole("radio", { name: back }).check();
          await expect(address).toBeVisible();
        };
        await key(page).fill("sk-secret-5678");
        await address.fill("https://relay.example/v1");
        await goRound();
        await expect(key(page)).toHaveValue("sk-secret-5678");
        await expect(address).toHaveValue("https://relay.example/v1");

        await save(page).click();
        await expect(page.getByText("已保存，即时生效")).toBeVisible();
        await expect(address).toHaveValue("https://relay.example/v1");
        // Once saved, the key is no longer a draft, so the field for a new one opens empty, while
        // the address goes on being shown.
        await press("更换");
        await expect(key(page)).toHaveValue("");
        await key(page).fill("sk-slip");
        // A cancelled key has to be forgotten as well: neither the way round nor opening the field
        // again may bring it back.
        await press("取消");
        await goRound();
        await press("更换");
        await expect(key(page)).toHaveValue("");
      });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("a failure is told where the owner is by then", async ({ page, daemon }) => {
    await openWithOwnKey(page);
    await key(page).fill("sk-secret-5678");
    const path = "/api/config/velagent";
    await daemon.overrule({ path, method: "POST", held: true, status: 500, body: { error: "磁盘满了" } });
    await save(page).tap();
    // Chooses another card while the save is still held, so the owner is at a different place on
    // the page when the failure arrives.
    await body(page).getByText("ZOD", { exact: true }).tap();
    await daemon.release();
    // Stricter than visible, which an element that is scrolled out of sight is as well. The last
    // match is taken because the message may stand in more than one place.
    await expect(page.getByText("保存失败：磁盘满了").last()).toBeInViewport();
  });
});

test("what is saved for a program that was replaced elsewhere isn't said to be in effect", async ({
  page,
  daemon,
}) => {
  const path = "/api/config/velagent";
  await openWithOwnKey(page);
  await key(page).fill("sk-secret-5678");
  // Holds one POST, the save itself. The change of program below has its own path and goes through
  // meanwhile.
  await daemon.overrule({ path, method: "POST", held: true, times: 1 });
  await save(page).click();
  await expect.poll(async () => (await daemon.requests(path)).at(-1)!.method).toBe("POST");
  await page.request.post(`${path}/runner`, { data: { runner: "zod" } });
  await daemon.release();
  // A string has to match the whole text, so "已保存，即时生效" would fail here. The key is stored, but
  // the program it was meant for is no longer the one in use.
  await expect(page.locator(".brain-saved")).toHaveText("已保存");
  await expect(body(page).getByRole("radio", { name: "ZOD" })).toBeChecked();
});

test("after a dearer model was saved, the stages that follow it name it", async ({ page }) => {
  await page.goto("/#/wiki");
  await page.request.post("/api/config/velagent/runner", { data: { runner: "zod" } });
  await page.goto("/#/brain");
  const model = body(page).locator("#va-mdl-default");
  await expect(model).toBeEnabled();
  // Read from the page, so the test needn't know what the model is called. It has to differ from
  // the one in effect, or the stages would name it without a save.
  const dearer = (await model.locator("option").last().getAttribute("value"))!;
  await model.selectOption(dearer);
  await save(page).click();
  await expect(page.getByText("已保存，即时生效")).toBeVisible();
  await expect(body(page).locator(".brain-stages")).toContainText(`生效：${dearer}`);
});

test("a model that isn't saved says so whatever changes beside it, and nobody is asked about it elsewhere", async ({
  page,
  daemon,
}) => {
  // Stands for the whole test, so it also catches a question the browser would ask at the reload
  // in the last line.
  page.on("dialog", () => expect(false, "asked").toBe(true));
  await page.goto("/#/brain");
  const model = body(page).getByLabel("模型");
  await expect(model).toBeEnabled();
  const other = (await model.locator("option").last().getAttribute("value"))!;
  await model.selectOption(other);
  await follow(page, "#/wiki");
  const path = "/api/brivora/balance";
  const balance = await (await page.request.get(path)).json();
  // The daemon's own answer with one number changed: 5.5 has to appear as ¥5.50, which shows that
  // the late answer was drawn. Being held, it arrives after the page has brought back the unsaved
  // model.
  await daemon.overrule({ path, held: true, body: { ...balance, available_cny: 5.5 } });
  await follow(page, "#/brain");
  await expect(page.getByText("还没保存")).toBeVisible();
  await daemon.release();
  await expect(body(page)).toContainText("¥5.50");
  await expect(model).toHaveValue(other);
  // The same check as before the balance came, since drawing the page again is what could lose the
  // note.
  await expect(page.getByText("还没保存")).toBeVisible();
  await follow(page, "#/wiki");
  await page.reload();
});

test("what takes effect with a restart is saved all the same", async ({ page, daemon }) => {
  const path = "/api/config/velagent";
  await page.goto("/#/brain");
  await expect(body(page).getByLabel("模型")).toBeEnabled();
  // The current settings with just the restart added. Reading and saving both answer with it, so
  // the page is told the same whichever it goes by.
  const due = { ...(await (await page.request.get(path)).json()), restart_required: true };
  await daemon.overrule({ path, method: "GET", body: due });
  await daemon.overrule({ path, method: "POST", body: { velagent: due } });
  await save(page).click();
  // The message about the save and the one about the restart stand side by side; neither replaces
  // the other.
  await expect(page.locator(".brain-saved")).toHaveText("已保存，即时生效");
  await expect(body(page)).toContainText("重启澄枢后生效");
});

test("models that couldn't be read say so, and can be asked for again", async ({ page, daemon }) => {
  await daemon.overrule({
    path: "/api/config/models",
    method: "GET",
    status: 500,
    body: { error: "磁盘忙" },
  });
  await page.goto("/#/brain");
  await body(page).getByText("ZOD", { exact: true }).click();
  await expect(body(page)).toContainText("模型配置没读到：磁盘忙");
  // Takes the failure back, so the retry gets the daemon's own answer. Until then each attempt
  // would fail the same way.
  await daemon.clear();
  await body(page).getByRole("button", { name: "重试" }).click();
  await expect(save(page)).toBeVisible();
});

test("a card that is chosen while another one is being saved stays chosen", async ({ page, daemon }) => {
  await page.goto("/#/brain");
  const cards = page.locator("#velagent-body").getByRole("radio");
  await expect(cards.last()).toBeVisible();
  await daemon.overrule({ path: "/api/config/velagent", method: "POST", held: true });
  await page.getByRole("button", { name: "保存配置" }).click();
  await expect.poll(() => daemon.requests("/api/config/velagent")).not.toHaveLength(0);
  // Made while the save of the former card is held, so the answer that follows is about a card
  // that is no longer chosen.
  await cards.last().check();
  await daemon.release();
  // Waits until nothing on the page is busy. The two checks below would otherwise pass before the
  // answer had been dealt with.
  await expect(page.locator("[aria-busy]")).toHaveCount(0);
  await expect(cards.last()).toBeChecked();
  // Beside the new card the message would claim that this one had been saved.
  await expect(page.getByText("已保存，即时生效")).toHaveCount(0);
});

test("after a save the page says who pays by now, also when another window has changed that", async ({
  page,
  daemon,
}) => {
  await openWithOwnKey(page);
  await key(page).fill("sk-secret-5678");
  // Goes to the daemon directly, as from another window: the page still believes that the owner's
  // key pays.
  await page.request.post("/api/brivora/source", { data: { source: "brivora" } });
  // With the status held, the message about the save has to appear without waiting for it. After
  // clear() the page has to learn who pays and move to the account's card without dropping the
  // message.
  await daemon.overrule({ path: "/api/brivora/status", held: true });
  await save(page).click();
  const saved = page.getByText("已保存，即时生效");
  await expect(saved).toBeVisible();
  await daemon.clear();
  await expect(page.locator(".bv-current")).toContainText("澄枢账户");
  await expect(body(page).getByRole("radio", { name: /^澄枢账户/ })).toBeChecked();
  await expect(body(page).getByLabel("模型")).toBeEnabled();
  // The second argument is what a failure is reported with; this one and the next make up one
  // sentence.
  await expect(saved, "for its owner to read").toBeVisible();
  await body(page).getByRole("radio", { name: /^自带/ }).check();
  await expect(saved, "until they choose something else").toBeHidden();
});

test("who pays by now is said to whoever looks again, also with a half-typed key", async ({
  page,
  daemon,
}) => {
  await openWithOwnKey(page);
  await key(page).fill("sk-sec");
  const account = body(page).getByRole("radio", { name: /^澄枢账户/ });
  // Changes the source past the panel, then dispatches the event a browser sends when a window is
  // looked at again. The page gets no other hint that something has changed.
  const changeElsewhere = async (source: string) => {
    await page.request.post("/api/brivora/source", { data: { source } });
    await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
  };
  await changeElsewhere("brivora");
  await expect(account).toBeChecked();
  await changeElsewhere("own_key");
  // The field was gone while the account was paying. The half-typed key has to be back although it
  // was never saved.
  await expect(key(page)).toHaveValue("sk-sec");
  await account.check();
  // The last source posted by the test itself was own_key, so brivora can come here just by the
  // click on the card.
  await expect
    .poll(async () => (await daemon.requests("/api/brivora/source")).at(-1)?.body)
    .toEqual({ source: "brivora" });
});

test("the models come also when another device has switched to the account", async ({ page }) => {
  await openWithOwnKey(page);
  // Away from the brain page during the switch, so it is the next visit that has to fetch the
  // account's models, not a page that is already open.
  await page.goto("/#/changelog");
  await page.request.post("/api/brivora/source", { data: { source: "brivora" } });
  await page.goto("/#/brain");
  await expect(body(page).getByLabel("模型")).toContainText("均衡 4");
});

test("a model that is gone is complained about until another one is chosen", async ({ page, daemon }) => {
  await daemon.play("brain", { brivora_model: "even-2" });
  await page.goto("/#/brain");
  const hint = body(page).getByText("所选模型 even-2 已下架，请改选其他模型或「默认」");
  await expect(hint).toBeVisible();
  // The empty value is the default, which the hint offers as a way out.
  await body(page).getByLabel("模型").selectOption("");
  await expect(hint).toBeHidden();
  // The missing model can still be chosen, and the hint returns with it: it follows what is
  // selected, not what was found at loading.
  await body(page).getByLabel("模型").selectOption("even-2");
  await expect(hint).toBeVisible();
});

test("a program's own model isn't gone because the account doesn't have it", async ({ page }) => {
  await page.goto("/#/wiki");
  // Neither codex-mini nor codex-tiny is taken from the account's list. One is set as the default
  // and one for a single stage, because both fields could wrongly call their model gone.
  const stages = { collect: "codex-tiny", distill: "", reply: "", review: "" };
  await page.request.post("/api/config/velagent/runner", { data: { runner: "codex" } });
  await page.request.post("/api/config/models", { data: { runner: "codex", default: "codex-mini", stages } });
  // Here the panel learns which models the account has.
  await page.goto("/#/brain");
  await body(page)
    .getByRole("radio", { name: /^VelAgent/ })
    .check();
  // Proof that the account's models have arrived. Going back to Codex earlier wouldn't test the
  // mix-up.
  await expect(body(page).getByLabel("模型")).toContainText("均衡 4");
  await body(page)
    .getByRole("radio", { name: /^Codex/ })
    .check();
  await body(page).getByText("分阶段高级配置").click();
  for (const [id, model] of Object.entries({ default: "codex-mini", collect: "codex-tiny" }))
    await expect(body(page).locator(`#va-mdl-${id} :checked`)).toHaveText(model);
});

test("a field for another model is no loss as long as nothing is typed there", async ({ page }) => {
  await page.goto("/#/wiki");
  const stages = { collect: "", distill: "", reply: "", review: "" };
  await page.request.post("/api/config/velagent/runner", { data: { runner: "codex" } });
  await page.request.post("/api/config/models", { data: { runner: "codex", default: "codex-mini", stages } });
  await page.goto("/#/brain");
  const model = body(page).locator("#va-mdl-default");
  const asked: string[] = [];
  // As soon as there is a listener, Playwright leaves dialogs to it, and one that isn't answered
  // holds up the page. Accepting lets the reload go on, and the type is kept for the comparison.
  page.on("dialog", (dialog) => {
    asked.push(dialog.type());
    dialog.accept();
  });
  await model.selectOption("自定义模型 ID…");
  await page.reload();
  expect(asked).toEqual([]);
  // Choosing this entry puts a text field in place of the list under the same id, which is why the
  // same locator can be filled in the next line.
  await model.selectOption("自定义模型 ID…");
  await model.fill("codex-9");
  await page.reload();
  // The list was empty after the first reload, so this one question comes from the typed codex-9.
  expect(asked).toEqual(["beforeunload"]);
});

test("a program that isn't there any more doesn't stand in the way of the only other one", async ({
  page,
  daemon,
  errors,
}) => {
  // The chosen program is missing from the hosts on purpose, and a single other one is left. The
  // page has to show the missing one as chosen and still let the owner move on.
  const hosts = [{ name: "codex", product: "Codex", available: true }];
  await daemon.play("brain", { builtin: false, runner: "gone", product: "Gone", hosts });
  await page.goto("/#/brain");
  const host = body(page).getByLabel("选择宿主");
  await expect(host.locator(":checked")).toHaveText("Gone（未安装）");
  await host.selectOption("codex");
  await save(page).click();
  await expect(page.getByText("已保存，即时生效")).toBeVisible();
  expect((await daemon.requests("/api/config/velagent/runner")).at(-1)?.body).toEqual({ runner: "codex" });
  // Nobody knows the models of the one that is gone, which browsers report.
  errors.splice(0);
});

test("both pages call the same programs built in", async ({ page, daemon }) => {
  const hosts = [{ name: "zod", product: "ZOD", available: true }];
  // One state of the daemon for both pages, so a difference between them can come from the panel
  // alone.
  await daemon.play("brain", { builtin: false, runner: "zod", product: "ZOD", hosts });
  await page.goto("/#/brain");
  await expect(body(page).getByRole("radio", { name: /^ZOD/ })).toBeChecked();
  await page.goto("/#/me/settings/model");
  await expect(page.locator("#me-brain-sub")).toContainText("内置 · ZOD");
});

test("models that were chosen on another device meanwhile stay", async ({ page }) => {
  await page.goto("/#/wiki");
  await page.request.post("/api/config/velagent/runner", { data: { runner: "zod" } });
  await page.goto("/#/brain");
  await body(page).getByText("分阶段高级配置").click();
  // From here to the stages below, another device writes while this page stays open with the older
  // values. Saving everything the page shows would overwrite both changes.
  await page.request.post("/api/config/velagent", { data: { brivora_model: "deep-4" } });
  const stages = { collect: "", distill: "fast-4", reply: "", review: "" };
  await page.request.post("/api/config/models", { data: { runner: "zod", stages } });
  await body(page).locator("#va-mdl-reply").selectOption("even-4");
  await save(page).click();
  await expect(body(page)).toContainText("已保存，即时生效");
  const { models } = await (await page.request.get("/api/config/models?runner=zod")).json();
  // The default deep-4 and fast-4 for the second stage come from the other device, even-4 for the
  // third from this page. The stages come in the order collect, distill, reply, review, and an
  // empty override means that nothing was chosen for that stage.
  expect(models).toMatchObject({
    default: "deep-4",
    stages: [{ override: "" }, { override: "fast-4" }, { override: "even-4" }, { override: "" }],
  });
});

test("what another device has chosen shows at the next visit, and to whoever looks again", async ({
  page,
}) => {
  await page.goto("/#/wiki");
  const use = (runner: string) => page.request.post("/api/config/velagent/runner", { data: { runner } });
  // Sets the default for Codex with no word on its stages, past the panel like use().
  const choose = (model: string) =>
    page.request.post("/api/config/models", { data: { runner: "codex", default: model, stages: {} } });
  await use("codex");
  await choose("codex-mini");
  await page.goto("/#/brain");
  const model = body(page).locator("#va-mdl-default :checked");
  await expect(model).toHaveText("codex-mini");
  await page.goto("/#/changelog");
  // Changed while the owner is on another page, so the visit below has to read again and not show
  // the codex-mini it had before.
  await choose("codex-tiny");
  await page.goto("/#/brain");
  await expect(model).toHaveText("codex-tiny");
  await use("zod");
  // This time the page stays open, and looking at the window again is what has to bring the
  // change.
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
  await expect(body(page).getByRole("radio", { name: /^ZOD/ })).toBeChecked();
  await expect(model).toBeAttached();
});

// The fields that are changed for each program: VelAgent has a single one for its model, while ZOD
// is tried with the default and one stage, which are to be saved together.
for (const [runner, ids] of Object.entries({
  velagent: ["va-model"],
  zod: ["va-mdl-default", "va-mdl-reply"],
}))
  test(`models of ${runner} that are chosen back during a slow save hold`, async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    await page.request.post("/api/config/velagent/runner", { data: { runner } });
    await page.goto("/#/brain");
    if (runner === "zod") await body(page).getByText("分阶段高级配置").click();
    const choose = async (model: string) => {
      for (const id of ids) await body(page).locator(`#${id}`).selectOption(model);
      await save(page).click();
    };
    const path = "/api/config/velagent";
    // Just the first save is held, so the second choice is made and saved while the answer to the
    // first is outstanding.
    await daemon.overrule({ method: "POST", path, after: true, held: true, times: 1 });
    await choose("even-4");
    // Back to the empty value. The late answer to the first save still speaks of even-4 and
    // mustn't bring it back.
    await choose("");
    await daemon.release();
    await expect(page.getByText("已保存，即时生效")).toBeVisible();
    for (const id of ids) await expect(body(page).locator(`#${id}`)).toHaveValue("");
    // The fields could look right while the daemon kept the older choice, so what is stored is
    // compared too: the model here, the four stages below.
    expect((await (await page.request.get(path)).json()).brivora_model).toBe("");
    const { models } = await (await page.request.get("/api/config/models?runner=zod")).json();
    expect(models.stages.map(({ override }: { override: string }) => override)).toEqual(["", "", "", ""]);
  });

test("nobody knows of a key whose answer gets lost, so it stays where it was typed", async ({
  page,
  daemon,
}) => {
  await openWithOwnKey(page);
  await key(page).fill("sk-secret-5678");
  // The connection is cut in place of an answer, so the page can't tell whether the key was
  // stored. It has to say so and not call the save either done or failed.
  await daemon.overrule({ path: "/api/config/velagent", method: "POST", after: true, cut: true, times: 1 });
  await save(page).click();
  await expect(page.getByText("不知道办成没有")).toBeVisible();
  await expect(key(page)).toHaveValue("sk-secret-5678");
});

test("a model that only looks chosen says so, and the next save stores it", async ({ page, daemon }) => {
  const path = "/api/config/velagent";
  await openWithOwnKey(page);
  await key(page).fill("sk-secret-5678");
  await save(page).click();
  const model = body(page).getByLabel("模型");
  // Saving the key makes the list show a model that nobody has chosen or stored, and the page has
  // to call it unsaved.
  await expect(model).toHaveValue("deepseek-chat");
  await expect(page.getByText("还没保存")).toBeVisible();
  // Fails a single time. The save after it gets through and has to send the model, although the
  // owner hasn't touched the list.
  await daemon.overrule({ path, method: "POST", cut: true, times: 1 });
  await save(page).click();
  await expect(page.getByText("保存失败：连不上澄枢")).toBeVisible();
  await save(page).click();
  await expect(page.getByText("已保存，即时生效")).toBeVisible();
  await expect(page.getByText("还没保存")).toBeHidden();
  // Asks the daemon, because the field showed deepseek-chat before it was stored and so proves
  // nothing.
  expect((await (await page.request.get(path)).json()).model).toBe("deepseek-chat");
});
