// Word takes bullets, ticked boxes and Greek letters from fonts that phones and Linux don't have. There they would be
// empty boxes or other letters, so they are written with the signs that every font has.

/** What these fonts show for each letter. */
const SIGNS: Readonly<Record<string, ReadonlyMap<string, string>>> = {
  Symbol: new Map([
    ...pairs(
      "\"$'*-@ABCDEFGHIJKLMNOPQRSTUVWXYZ\\^`abcdefghijklmnopqrstuvwxyz~",
      "∀∃∋∗−≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ∴⊥‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ∼",
    ),
    ...pairs(
      "¡¢£¤¥¦§¨©ª«¬­®¯°±²³´µ¶·¸¹º»¼¿ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖ×ØÙÚÛÜÝÞßàáâãäåñò",
      "ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑〉∫",
    ),
  ]),
  Wingdings: new Map(
    pairs('!"(*FJLlmnoqrtuvwx{|§¨«¶Øßàáâèïðñòûüýþ\x9f¡¤¥²', "✏✂☎✉☞☺☹●❍■☐❑❒⧫◆❖⬥☒✿✾▪☐★✰➢←→↑↓➔⇦⇨⇧⇩✗✓☒☑•○◉◎◇"),
  ),
  "Wingdings 2": new Map(pairs("OPQRSTU£", "✗✓☒☑☒☒☒☐")),
  "Wingdings 3": new Map(pairs("pqrstuvw|}", "▲▼△▽◀▶◁▷◂▸")),
  Webdings: new Map(pairs("acgnr3456", "✔☐■●✗◀▶▲▼")),
};

function pairs(letters: string, signs: string): [string, string][] {
  const all = [...signs];
  return [...letters].map((letter, i) => [letter, all[i]!]);
}

/** A text in one of these fonts. Documents write the letters as they are, or moved to where Unicode has none. */
export function signs(font: string, text: string): string {
  const known = SIGNS[/[^"',]+/.exec(font)?.[0].trim() ?? ""];
  if (!known) return text;
  return text.replace(/[!-\xff\uf020-\uf0ff]/g, (written) => {
    const letter = String.fromCharCode(written.charCodeAt(0) & 0xff);
    return known.get(letter) ?? letter;
  });
}

/** The degree of a root, which would read as a factor. */
export const raised = (text: string): string => text.replace(/\d/g, (digit) => "⁰¹²³⁴⁵⁶⁷⁸⁹"[Number(digit)]!);
