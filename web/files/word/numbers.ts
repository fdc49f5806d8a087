// The figures in which a Word document counts its points.
// stays Chinese: a document does, whatever the panel speaks.

import { inChinese } from "../office/number-text";

/** Signs for the first numbers; behind them a list goes on in words or digits. */
const ROWS = Object.entries({
  decimalEnclosedCircle: "①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳",
  ideographTraditional: "甲乙丙丁戊己庚辛壬癸",
  ideographZodiac: "子丑寅卯辰巳午未申酉戌亥",
  aiueo: "アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン",
  ganada: "가나다라마바사아자차카타파하",
});

const ROMAN = Object.entries({ c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4 });

export function figure(count: number, format: string): string {
  if (format === "none") return "";
  const sign = ROWS.find(([name]) => format.startsWith(name))?.[1][count - 1];
  if (sign) return sign;
  const digits = String(count);
  if (/^(?:chinese|japanese|taiwanese|ideograph)/.test(format)) {
    const said = inChinese(digits, /Digital/.test(format) ? "0" : "", /Legal/.test(format));
    return said.replace(/^一十/, "十").replaceAll("〇", "零");
  }
  if (format === "decimalZero") return digits.padStart(2, "0");
  // A list may begin with any number, and letters would fill pages.
  if (!/(?:Letter|Roman)$/.test(format) || count < 1 || count > 999) return digits;
  let letters = "i".repeat(count);
  for (const [sign, worth] of ROMAN) letters = letters.replaceAll("i".repeat(worth), sign);
  if (format.endsWith("Letter"))
    letters = String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26));
  return format.startsWith("upper") ? letters.toUpperCase() : letters;
}
