// A keyboard on the screen of a phone or a tablet. It composes every word, also in English, isn't done with the last one until
// its owner goes on, and names none of its keys.
//
//   const keyboard = await onScreenKeyboard(page);
//   await keyboard.type("see you tomorrow");

import type { Page } from "@playwright/test";

declare const heard: { end: boolean };

interface OnScreenKeyboard {
  type(text: string): Promise<void>;
  /** Ends the word, and right behind it comes the key. */
  enter(): Promise<void>;
}

export async function onScreenKeyboard(page: Page): Promise<OnScreenKeyboard> {
  const devtools = await page.context().newCDPSession(page);
  const key = { key: "Unidentified", windowsVirtualKeyCode: 229 };
  const enter = { key: "Enter", windowsVirtualKeyCode: 13 };
  let word = "";
  // It begins anew with each field that gets the focus. Code that changes a field doesn't tell it.
  await page.evaluate(() => {
    Object.assign(window, { heard: { end: false } });
    addEventListener("focusin", () => Object.assign(heard, { end: true }));
  });
  const isOver = () =>
    page.evaluate(() => {
      const { end } = heard;
      heard.end = false;
      return end;
    });
  const finish = async (more = "") => {
    if (await isOver()) word = "";
    if (word + more) await devtools.send("Input.insertText", { text: word + more });
    word = "";
    await isOver();
  };
  return {
    async type(text) {
      for (const letter of text) {
        await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key });
        if (letter === " ") await finish(letter);
        else {
          if (await isOver()) word = "";
          word += letter;
          const { length } = word;
          await devtools.send("Input.imeSetComposition", {
            text: word,
            selectionStart: length,
            selectionEnd: length,
          });
        }
        await devtools.send("Input.dispatchKeyEvent", { type: "keyUp", ...key });
      }
    },
    async enter() {
      await finish();
      await devtools.send("Input.dispatchKeyEvent", { type: "keyDown", ...enter, text: "\r" });
      await devtools.send("Input.dispatchKeyEvent", { type: "keyUp", ...enter });
    },
  };
}
