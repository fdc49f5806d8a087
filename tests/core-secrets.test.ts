// Keys, codes and invitations. In a password field a browser would offer to keep them as the panel's own password, or fill that in.

import type { Locator, Page } from "@playwright/test";
import { expect, test } from "./panel";

const press = (page: Page, name: string) => page.getByRole("button", { name }).last().click();

const PLACES: Record<string, (page: Page) => Promise<Locator>> = {
  async "the key in the settings"(page) {
    await page.goto("/#/wiki");
    await page.request.post("/api/brivora/source", { data: { source: "own_key" } });
    await page.goto("/#/brain");
    return page.getByLabel("DeepSeek API Key");
  },
  async "a mailbox's code"(page) {
    await page.goto("/#/collectors/connectors");
    await page.locator("#cx-avail-body > *").filter({ hasText: "邮箱" }).getByRole("button").click();
    return page.getByLabel("授权码");
  },
  async "an invitation"(page) {
    await page.goto("/#/organizations?list=1");
    await press(page, "加入组织");
    await page.getByLabel("组织节点地址").fill("https://choir.example.com");
    await press(page, "发现组织");
    return page.getByLabel("一次性邀请");
  },
};

/** Chromium asks about no password field that says this. */
const isLeftAlone = (field: Locator) => expect(field).toHaveAttribute("autocomplete", "one-time-code");

for (const [name, open] of Object.entries(PLACES))
  test(`${name} isn't offered as the panel's password`, async ({ page }) => {
    await isLeftAlone(await open(page));
  });

test("nor is the key in a conversation", async ({ page, daemon }) => {
  await daemon.play("chat.say", { body: "连不上", error_kind: "brivora_unreachable", error_data: {} });
  await page.goto("/#/chat");
  await isLeftAlone(page.locator(".account-card").last().locator("input"));
});
