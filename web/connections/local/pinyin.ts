// The initials of a Chinese text in pinyin, so that "ts" finds 同事. The browser knows the order of pinyin, and the
// letter of a character follows from between which others it stands; no dictionary is needed.
// stays Chinese: nobody sees these characters

/** The first character of each letter in that order; no syllable begins with i, u or v. */
const FIRST = "吖八嚓咑妸发旮哈丌咔垃呣拏噢妑七呥仨他屲夕丫帀";
const LETTERS = "abcdefghjklmnopqrstwxyz";
const IDEOGRAPH = /[\u4e00-\u9fff]/;

let collator: Intl.Collator | null | undefined;

/** Compares in the order of pinyin; null where the browser has only another order. */
export function wxiPyColl(): Intl.Collator | null {
  if (collator !== undefined) return collator;
  try {
    const made = new Intl.Collator("zh-Hans-u-co-pinyin");
    const isChinese = /^zh/i.test(made.resolvedOptions().locale);
    const isPinyin = made.compare("啊", "芭") < 0 && made.compare("匝", "啊") > 0;
    collator = isChinese && isPinyin ? made : null;
  } catch {
    collator = null;
  }
  return collator;
}

function initialOf(char: string): string {
  if (/[a-z0-9]/i.test(char)) return char.toLowerCase();
  const order = IDEOGRAPH.test(char) && wxiPyColl();
  if (!order) return "";
  let at = -1;
  for (let end = FIRST.length; end - at > 1; ) {
    const middle = (at + end) >> 1;
    if (order.compare(FIRST[middle]!, char) <= 0) at = middle;
    else end = middle;
  }
  return LETTERS[at] ?? "";
}

const known = new Map<string, string>();

export function wxiPyInitials(text: string): string {
  let initials = known.get(text);
  if (initials === undefined) {
    initials = [...text].map(initialOf).join("");
    known.set(text, initials);
  }
  return initials;
}
