// What the panel's English consists of. Each folder keeps its own in `en.ts`: a table `en` from Chinese interface
// texts to English, and a list `rules` for texts that carry numbers or names. Words that every folder uses stand in
// the core's.
//
// A key is the text of one text node or attribute, whole, without blanks around it and with single blanks inside.

/**
 * A pattern over a whole text, from `^` to `$`, and its English: a template in which `$1`, `$2` … stand for the
 * captures, or a function of the match and its captures. Only one rule may match a text, and none that has an entry.
 */
export type Rule = readonly [pattern: RegExp, english: string | ((...match: string[]) => string)];

declare global {
  /** Both tables are missing where the dictionary script didn't run. */
  var QZ_I18N_EN: Readonly<Record<string, string>> | undefined;
  var QZ_I18N_EN_RULES: readonly Rule[] | undefined;
}
