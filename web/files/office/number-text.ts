// What a number in a sheet looks like: as in the Excel of a Chinese Windows. The library knows the American ways, and gives
// up where a format isn't written as Excel itself writes it, such as yyyy年m月d日 without quotes, which scripts do.
// stays Chinese: a sheet does, whatever the panel speaks.

import type { CellObject } from "@e965/xlsx";

/** What the library offers for formats. */
interface Formats {
  load(format: string, number: number): void;
  format(format: string, value: number, dates: Dates): string;
  parse_date_code(value: number, dates: Dates): { readonly q: number } | null;
}

/** Old files of a Mac count the days from 1904. */
interface Dates {
  readonly date1904?: boolean;
}

/** Formats that have no text in a file, only one of these numbers. */
const NUMBERED: Readonly<Record<string, readonly number[]>> = {
  "yyyy/m/d": [14],
  "yyyy/m/d h:mm": [22],
  'yyyy"年"m"月"d"日"': [31],
  'yyyy"年"m"月"': [27, 36, 50, 52, 57],
  'm"月"d"日"': [28, 29, 51, 53, 54, 58],
  'h"时"mm"分"': [32],
  'h"时"mm"分"ss"秒"': [33],
  '上午/下午h"时"mm"分"': [34, 55],
  '上午/下午h"时"mm"分"ss"秒"': [35, 56],
};

export function loadFormats(formats: Formats): void {
  for (const [format, numbers] of Object.entries(NUMBERED))
    for (const number of numbers) formats.load(format, number);
}

/** What the library reads wrongly in a format. The first group is right, and the second is one letter that stands for itself. */
const PARTS =
  /("[^"]*"|[\\_*].|\[(?!DBNum|\$-)[^\]]*\]|上午\/下午)|!(.)|\[[^\]]*\]|a{3,4}|General|G\/通用格式|\.(?=[ymdh])|[^\0-\x7f]+/gi;

/** What Windows itself calls the long date and the time, for which a file has only a code. */
const OF_THE_SYSTEM: Readonly<Record<string, string>> = { F800: 'yyyy"年"m"月"d"日"', F400: "h:mm:ss" };

export function numberText({ v, w = "", z = "" }: CellObject, formats: Formats, dates: Dates): string {
  let value = v as number;
  let written = OF_THE_SYSTEM[/\[\$-(F\d00)\]/.exec(String(z))?.[1] ?? ""] ?? String(z);
  // Excel makes 2.02412E+11 of an order's number, but shows all of it to whoever clicks on it.
  const general = () =>
    Number.isSafeInteger(value) ? String(value) : formats.format("General", value, dates);
  if (written === "General") return general();
  // 0!.0,"万" counts in tens of thousands: it takes off three digits, and puts the point before one more.
  written = written.replace(/[!\\]\.(0+),/, (_, places: string) => {
    value /= 10 ** (3 + places.length);
    return `.${places}`;
  });
  const format = written.replace(PARTS, (part: string, right?: string, letter?: string) => {
    if (right) return right;
    if (letter) return `\\${letter}`;
    if (part.startsWith("[")) return "";
    if (/^a/i.test(part)) return `"${part.length > 3 ? "星期" : ""}${weekday(value, formats, dates)}"`;
    return `"${/^G/i.test(part) ? general() : part}"`;
  });
  if (format === z && w) return w.trim();
  try {
    const text = formats.format(format, value, dates).trim();
    const figures = /\[DBNum([12])\]/i.exec(written);
    return figures ? inChinese(text, format, figures[1] === "2") : text;
  } catch {
    return general();
  }
}

const weekday = (value: number, formats: Formats, dates: Dates) =>
  "日一二三四五六"[formats.parse_date_code(value, dates)?.q ?? 0];

const FIGURES = "〇一二三四五六七八九十百千";
const FORMAL = "零壹贰叁肆伍陆柒捌玖拾佰仟";

/** 10805.6 as 一万〇八百〇五.六, 2026年3月14日 as 二〇二六年三月十四日; the formal figures are those of a cheque. */
export function inChinese(text: string, format: string, isFormal: boolean): string {
  const signs = format.replace(/"[^"]*"/g, "");
  const isDate = /[ymdh]/i.test(signs);
  const said = text.replace(/\.?\d+/g, (run) => {
    const isRow = run.startsWith(".") || (isDate ? run.length > 2 : /[0#]/.test(signs));
    if (isRow) return run.replace(/\d/g, (digit) => FIGURES[Number(digit)]!);
    return isDate ? inWords(run).replace(/^一十/, "十") : inWords(run);
  });
  return isFormal
    ? said.replace(/[〇一二三四五六七八九十百千]/g, (sign) => FORMAL[FIGURES.indexOf(sign)]!)
    : said;
}

function inWords(digits: string): string {
  const said = [...digits].map((digit, i) => {
    const place = digits.length - 1 - i;
    const tens = place % 4 && digit !== "0" ? FIGURES[9 + (place % 4)] : "";
    return `${FIGURES[Number(digit)]}${tens}${place % 4 ? "" : ["", "万", "亿", "万亿"][place / 4]}`;
  });
  const short = said
    .join("")
    .replace(/〇+/g, "〇")
    .replace(/〇(?=[万亿]|$)/g, "")
    .replace("亿万", "亿");
  return short || "〇";
}

/** A negative number in red may have lost its minus to that colour. */
export const isRed = ({ v, z }: CellObject): boolean =>
  Number(v) < 0 && /^[^;]*;[^;]*\[(?:red|红色)\]/i.test(String(z));
