// The panel in English: who chooses the language, what is translated, and what stays as it was written.

import type { Page } from "@playwright/test";
import type { Named } from "../web/core/by-name";
import { withModules } from "./modules";
import { expect, test } from "./panel";

/**
 * Known to the type checker only: the name is read inside a callback of page.evaluate, which runs
 * in the browser. The test about months calls withModules with the same module path before it
 * opens a page, and whatever it takes out of the object has to be exported there.
 */
declare const modules: typeof import("../web/core/words/format");

/** Calls one of the language layer's functions on the page. */
function call<K extends keyof Named>(page: Page, name: K, ...args: Parameters<Named[K]>) {
  // A string given to evaluate runs as an expression among the page's globals, so the function
  // must be reachable there by its name. The arguments travel as JSON: ("qzT", "保存") becomes
  // qzT(...["保存"]). An undefined argument would arrive as null.
  const code = `${name}(...${JSON.stringify(args)})`;
  return page.evaluate<ReturnType<Named[K]>>(code);
}

/** Puts some markup at the end of the page and returns what stands there once the page has settled. */
function shown(page: Page, markup: string): Promise<string> {
  // The callback is sent to the browser as source and can't see this function's variables, so the
  // markup goes along as an argument. What comes back is the browser's own serialization: a bare
  // attribute returns as data-no-i18n="", which is why expected markup is written that way.
  return page.evaluate(async (markup) => {
    const host = document.body.appendChild(document.createElement("div"));
    host.innerHTML = markup;
    // One frame is all the time that the translation gets. If it took longer, the markup would be
    // read back untranslated.
    await new Promise(requestAnimationFrame);
    return host.innerHTML;
  }, markup);
}

test("the address chooses the language and is remembered; else the stored choice decides", async ({
  page,
}) => {
  const chat = page.locator("#nav-chat");
  // The address wins if it names a known language, then the stored value, then Chinese. "fr" is no
  // known language, so the stored "en" decides; "EN" isn't taken for "en", so the page falls back
  // to Chinese.
  const loads = [
    { address: "/", stored: null, label: "聊天" },
    { address: "/?lang=en", stored: null, label: "Chat" },
    { address: "/", stored: "en", label: "Chat" },
    { address: "/?lang=fr", stored: "en", label: "Chat" },
    { address: "/?lang=zh", stored: "en", label: "聊天" },
    { address: "/", stored: "EN", label: "聊天" },
  ];
  // Storage belongs to an origin, so a page of the panel has to be open before the loop can write
  // the first stored value.
  await page.goto("/");
  for (const { address, stored, label } of loads) {
    await page.evaluate((stored) => {
      if (stored === null) localStorage.removeItem("quazel-lang");
      else localStorage.setItem("quazel-lang", stored);
    }, stored);
    await page.goto(address);
    await expect(chat, `${address} with "${stored}" stored`).toContainText(label);
    // Without the parameter only the memory can decide. After "/?lang=en" with nothing stored the
    // label must still be "Chat", and after "/?lang=fr" the stored "en" must have survived.
    await page.goto("/");
    await expect(chat, `the load after ${address} with "${stored}" stored`).toContainText(label);
  }
});

test("without storage the address still decides", async ({ page }) => {
  // The getter throws as soon as window.localStorage is touched, not just when an item is read. An
  // init script runs ahead of the page's own scripts on every navigation, so both loads below meet
  // it.
  await page.addInitScript(() =>
    Object.defineProperty(window, "localStorage", {
      get() {
        throw new DOMException("denied", "SecurityError");
      },
    }),
  );
  await page.goto("/?lang=en");
  await expect(page).toHaveTitle("Quazel");
  // Nothing could be remembered, so the choice lasts for one load and the Chinese title returns.
  await page.goto("/");
  await expect(page).toHaveTitle("澄枢 · Quazel");
});

test("switching keeps the page and the other parameters, and drops the one that would overrule it", async ({
  page,
}) => {
  // A parameter without a value and a blank written as %20 show whether the query is kept as it
  // was typed. Rebuilt through URLSearchParams, they would come back as "flag=" and "q=a+b".
  await page.goto("/?flag&lang=zh&q=a%20b#/matters");
  await expect(page.locator("#nav-matters")).toContainText("事项");
  expect(await call(page, "qzLangLabel")).toBe("中文");

  await call(page, "qzSetLang", "en");
  await expect(page.locator("#nav-matters")).toContainText("Matters");
  await expect(page).toHaveURL("/?flag&q=a%20b#/matters");
  expect(await call(page, "qzLangLabel")).toBe("English");

  await call(page, "qzSetLang", "zh");
  await expect(page.locator("#nav-matters")).toContainText("事项");
  await expect(page).toHaveURL("/?flag&q=a%20b#/matters");
});

test("interface texts become English, what people wrote stays", async ({ page }) => {
  await page.goto("/?lang=en");
  // Each key is markup as a page would insert it, each value the same markup afterwards. The text
  // of a textarea and the value of an input belong to whoever typed them, while their placeholders
  // are translated. Text is handled piece by piece: a sentence without an English version stays
  // Chinese beside translated neighbours.
  const cases = {
    // Blanks around a text stay; those that a template put inside it don't count.
    "<b>  保存\n</b>": "<b>  Save\n</b>",
    "<p>主人\n      ·\n      分身</p>": "<p>Owner · Vozud</p>",
    '<img alt="复制" title="搜索" aria-label="更多">': '<img alt="Copy" title="Search" aria-label="More">',
    '<textarea placeholder="搜索">保存</textarea>': '<textarea placeholder="Search">保存</textarea>',
    '<input placeholder="搜索" value="保存">': '<input placeholder="Search" value="保存">',
    "<p>保存 <i>取消</i>这是小林写的</p>": "<p>Save <i>Cancel</i>这是小林写的</p>",
  };
  for (const [markup, english] of Object.entries(cases)) expect(await shown(page, markup)).toBe(english);

  const content = '<p title="复制">保存</p>';
  // The title must stay as well as the text, since the exemption covers attributes too. An empty
  // contenteditable means the same as "true".
  const containers = [
    `<div data-no-i18n="">${content}</div>`,
    `<div contenteditable="true">${content}</div>`,
    `<div contenteditable="">${content}</div>`,
    `<code>${content}</code>`,
    `<pre>${content}</pre>`,
  ];
  for (const container of containers) expect(await shown(page, container)).toBe(container);

  // The buttons of a card that stands in a message are the panel's own.
  const card = (word: string) =>
    `<div data-no-i18n="">保存<p data-i18n="">${word}<i data-no-i18n="">保存</i></p></div>`;
  // The nearest mark decides: the outer data-no-i18n switches translation off, data-i18n switches
  // it on again for the paragraph, and the inner one switches it off once more. Only the word
  // handed to card may differ, so both other 保存 have to survive.
  expect(await shown(page, card("保存"))).toBe(card("Save"));
});

test("a name that runs from right to left turns nothing beside it", async ({ page }) => {
  await page.goto("/");
  await shown(page, '<p id="line"><span data-no-i18n>ئۇيغۇر</span> · 12-30 07:04</p>');
  const [day, hour] = await page.locator("#line").evaluate(({ lastChild: time }) =>
    ["12-30", "07:04"].map((part) => {
      // A range over a few characters of the text node gives the place where just these are drawn.
      // Digits that follow right-to-left letters are otherwise laid out in that direction too,
      // which would put 07:04 to the left of 12-30.
      const range = document.createRange();
      range.setStart(time!, time!.textContent!.indexOf(part));
      range.setEnd(time!, range.startOffset + part.length);
      return range.getBoundingClientRect().x;
    }),
  );
  expect(day).toBeLessThan(hour!);
});

test("what changes later is translated too, unless it belongs to somebody's content", async ({ page }) => {
  await page.goto("/?lang=en");
  const texts = await page.evaluate(async () => {
    const host = document.body.appendChild(document.createElement("div"));
    // Both buttons start with a text that needs no translation and get a frame to settle, so the
    // result can only come from the changes made afterwards.
    host.innerHTML = '<button title="x">x</button><div data-no-i18n><button title="x">x</button></div>';
    const buttons = [...host.querySelectorAll("button")];
    await new Promise(requestAnimationFrame);
    for (const button of buttons) {
      button.title = "复制";
      // Writing nodeValue changes the text node in place. No element is added, so watching for new
      // nodes alone would miss it.
      button.firstChild!.nodeValue = "保存";
    }
    // A message that passes through the open page on its way into its bubble.
    const message = document.createElement("p");
    message.textContent = "删除";
    host.append(message);
    // Added and removed without a pause between: observers of the document hear of the paragraph
    // only when it is already detached. Translating it at that moment would carry English into the
    // message, where it has to read 删除.
    message.remove();
    await new Promise(requestAnimationFrame);
    buttons[1]!.after(message);
    await new Promise(requestAnimationFrame);
    return [...buttons.map((button) => `${button.title} ${button.textContent}`), message.textContent];
  });
  expect(texts).toEqual(["Copy Save", "复制 保存", "删除"]);
});

test("the browser's own dialogs speak English line by line and answer as before", async ({ page }) => {
  await page.goto("/?lang=en");
  const asked: string[] = [];
  page.on("dialog", (dialog) => {
    asked.push(`${dialog.type()}: ${dialog.message()}|${dialog.defaultValue()}`);
    // The page stands still until its dialog is answered, so the handler must settle each one.
    // Dismissing makes confirm return false; the accepted text is what prompt returns, and an
    // alert ignores it.
    return dialog.type() === "confirm" ? dialog.dismiss() : dialog.accept("小林");
  });
  const answers = await page.evaluate(() => [
    confirm("解绑微信？\n\n小林的电脑"),
    prompt("编辑", "保存"),
    alert(),
  ]);
  expect(asked).toEqual(["confirm: Unlink WeChat?\n\n小林的电脑|", "prompt: Edit|保存", "alert: |"]);
  expect(answers).toEqual([false, "小林", undefined]);
});

test("code that builds texts gets them in the panel's language, placeholders filled", async ({ page }) => {
  await page.goto("/?lang=zh");
  // A placeholder without a value stays visible as {who} instead of becoming empty.
  expect(await call(page, "qzT", "共 {n} 条，{who}", { n: 3 })).toBe("共 3 条，{who}");
  expect(await call(page, "qzT", "保存")).toBe("保存");
  expect(await call(page, "qzT", null)).toBe("");

  await page.goto("/?lang=en");
  expect(await call(page, "qzT", "保存")).toBe("Save");
  // Here the text must match exactly, blank included. In the page's markup, blanks around a text
  // are set aside first.
  expect(await call(page, "qzT", " 保存")).toBe(" 保存");
  // The rule translates the sentence before the name is in it.
  expect(await call(page, "qzT", "发送失败：{why}", { why: "网络不通" })).toBe("Send failed: 网络不通");
});

test("texts that lack their English can be listed, the most frequent first", async ({ page }) => {
  await page.goto("/?lang=en");
  // 样本乙 counts twice, once as a title and once as text without its blanks, so it comes before 样本甲.
  // Exempt text and what stands in a textarea aren't counted.
  await shown(
    page,
    '<p>样本甲</p><p title="样本乙"> 样本乙 </p><p data-no-i18n>样本丙</p><textarea>样本丁</textarea>',
  );
  const missing = await call(page, "qzI18nMissing");
  expect(missing.filter((text) => text.startsWith("样本"))).toEqual(["样本乙", "样本甲"]);
});

test("in English a month is a word: some read 3-07 as the third of July", async ({ page }) => {
  await withModules(page, "core/words/format");
  const written = () =>
    page.evaluate(() => {
      const { fmtTime, fmtRowTime, fmtDayHM, fmtTimeSec } = modules;
      // Months count from 0, so 2 is March. The date is made from local parts inside the browser,
      // so the expected hour doesn't depend on the time zone. One-digit values show which parts
      // are padded: in Chinese, fmtDayHM alone writes the month as 03.
      const at = new Date(2019, 2, 7, 9, 5).toISOString();
      return [fmtTime, fmtRowTime, fmtDayHM, fmtTimeSec].map((write) => write(at));
    });
  await page.goto("/?lang=en");
  expect(await written()).toEqual([
    ...["Mar 7, 2019 09:05", "Mar 7, 2019", "Mar 7, 2019 09:05", "Mar 7, 2019 09:05:00"],
  ]);
  await page.goto("/?lang=zh");
  expect(await written()).toEqual([
    ...["2019-3-07 09:05", "2019-3-07", "2019-03-07 09:05", "2019-3-07 09:05:00"],
  ]);
});

test("texts with numbers and names find their rule", async ({ page }) => {
  await page.goto("/?lang=en");
  // Null means that no rule may answer. The near misses fix the limits: months run from 1 to 12
  // without a leading zero, days end at 31, and 名字最多32字符 without its blanks is another text.
  const english: Record<string, string | null> = {
    "共 3 条": "3 items",
    "3 条": "3 messages",
    "3 个": "3",
    "（连续 3 次）": " (3 times in a row)",
    "（连续 1 次）": " (1 time in a row)",
    "1 条记录": "1 entry",
    "3 匹": null,
    "1.5 次/件": "1.5 per matter",
    "5 分钟前": "5 min ago",
    "今天 18:30 前": "Before 18:30 today",
    "2026年": "2026",
    "12月": "Dec",
    "13月": null,
    "01月": null,
    "31日": "31",
    "12 月 21 日": "Dec 21",
    "2025 年 3 月 7 日": "Mar 7, 2025",
    "Dec 7 你说的": "Dec 7 you said",
    "32日": null,
    "名字最多 32 字符": "Name can be at most 32 characters",
    名字最多32字符: null,
    连接微信: "Connect WeChat",
    先连接邮箱: "Connect Mail first",
    连接冰箱: null,
    先在手机上登录微博: "Log in to 微博 on your phone first",
    "已停：事项已删除": "Stopped: matter deleted",
    "已停：没电了": "Stopped: 没电了",
    "出错了（网络不通），30 秒 后重试（连续第 2 次）":
      "Failed (网络不通) — retrying in 30 s (failure #2 in a row)",
    "按清单问 · 2 项问我 · 1 条例外": "Ask by list · 2 ask · 1 exceptions",
    "按清单问 · 2 项问我 · 4 项不许 · 1 条例外": "Ask by list · 2 ask · 4 never · 1 exceptions",
    "已记成例外：转账 · 继续问": "Saved as exception: 转账 · Keep asking",
    "照以前办成的做法办 · 5 次成了 3 次": "Same way as before · 3 of 5 runs done",
    "小林想操作这台电脑：想操作这台电脑：": "小林 wants to use this computer: 想操作这台电脑：",
    "主聊想操作你的手机：": "Your Vozud wants to use your phone",
    "每 30 分钟 · 09:00-22:00": "Every 30 minutes · 09:00–22:00",
    "每周日 20:00": "Sundays 20:00",
    "正在重新安装 v1.2.0，完成后自动重启…": "Reinstalling 1.2.0 — Quazel will restart when done…",
    "正在重新安装 1.2.0，完成后自动重启…": "Reinstalling 1.2.0 — Quazel will restart when done…",
  };
  // All answers are gathered before one comparison, so a failure shows every wrong text at once.
  const found: typeof english = {};
  for (const text of Object.keys(english)) found[text] = await call(page, "qzI18nTranslate", text);
  expect(found).toEqual(english);
});
