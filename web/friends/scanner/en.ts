// English of the scanner and of what scanned codes lead to.

import type { Rule } from "../../core/dictionary-types";

/**
 * Each key is the Chinese wording itself, just as scanner.ts and codes.ts write it, punctuation
 * included. Whoever rewords a text there changes its key here too: NO_CAMERA in scanner.ts, for
 * one, stands below letter for letter, and a single different mark would make it another key.
 */
export const en: Record<string, string> = {
  把二维码放进框里: "Hold the code in the frame",
  "前后挪一挪，拿稳一点": "Move a little nearer or further, and hold still",
  手电筒: "Light",
  从相册选: "From album",
  "正在识别…": "Reading…",
  "这张图里没认出二维码，换一张试试": "No code found in this picture. Try another one",
  澄枢不认识这个二维码: "Quazel doesn't know this kind of code",
  "打不开摄像头（没给相机权限？）——可以点「从相册选」认截图里的二维码":
    "The camera doesn't open (is it allowed?). You can read a code in a picture: “From album”",

  扫到一个网页: "A web page",
  不打开: "Don't open",
  扫到一个交给分身办的码: "Something for your Vozud to do",
  "分身会照这个地址上的说明去办。只交给它你信得过的。":
    "Your Vozud will follow the instructions at this address. Hand over only what you trust.",
  不交给它: "Don't",
  交给分身: "Hand it over",
  "没能打开和分身的对话，再扫一次试试": "Couldn't open the conversation with your Vozud. Scan it again",
};

export const rules: Rule[] = [];
