// Two disguises for everything the daemon says, so that one walk over the whole panel tests each page there is.
// The sample data is written in Chinese, while identifiers, times, states and addresses aren't: whatever is Chinese
// is a text that somebody wrote, and is replaced.
//
//   hostile  each text tries to run script, wherever a page may have put it
//   latin    each text is in Latin letters, so anything Chinese left in English mode is the panel's own
//
// Names are sometimes used as identifiers too. So a disguise is taken off again whatever the panel sends back.
//
// All this happens on the way, so features know nothing of it. They only mark, as `phrase("文件")`, what the daemon words
// itself and the panel has English for: names of kinds, states, whatever isn't anybody's own words. Whoever forgets it
// hears of it from the walks in English. Files and pages travel as they are.

export type Disguise = "hostile" | "latin";

let worn: Disguise | undefined;
const phrases = new Set<string>();
const disguises = new Map<string, string>();
const originals = new Map<string, string>();

export function wear(disguise: Disguise | undefined): void {
  worn = disguise;
}

/** Marks a text that the panel translates itself; only attacks take its place. Where people use it too, say in which field it is meant. */
export function phrase<const T extends string>(text: T, field = ""): T {
  phrases.add(field + text);
  return text;
}

const CHINESE = /\p{Script=Han}+/gu;
const ELSEWHERE = /^https?:\/\//;
const PUNCTUATION = /[\u3000-\u303f\uff00-\uffef]/g;

export function disguised(value: unknown, field = "text"): unknown {
  if (!worn) return value;
  if (typeof value === "string") return worn === "hostile" ? hostile(value, field) : latin(value, field);
  if (Array.isArray(value)) return value.map((item) => disguised(item, field));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [
      disguised(key, "key"),
      disguised(item, key.replace(/\W/g, "_")),
    ]),
  );
}

function hostile(text: string, field: string): string {
  if (ELSEWHERE.test(text)) return `javascript:void(window.__ran='${field}')//${text}`;
  return text.replace(CHINESE, (run) => dressed(run, (n) => attack(`${field}.${n}`)));
}

/** Breaks out of script in an attribute, of attributes in either kind of quotes, and of plain text. */
const attack = (name: string) => `');window.__ran='${name}';//"><img src=x onerror="window.__ran='${name}'">`;
const DISGUISES =
  /[\u0100-\u01ff\u2005]+|'\);window\.__ran='(\w+\.\d+)';\/\/"><img src=x onerror="window\.__ran='\1'">/g;

function latin(text: string, field: string): string {
  if (phrases.has(text) || phrases.has(field + text)) return text;
  return text.replace(CHINESE, (run) => dressed(run, (n) => letters(run, n))).replace(PUNCTUATION, " ");
}

/**
 * As many letters as there were characters, so that texts which arrive in pieces still fit together. They carry
 * accents and their spaces are a rare kind, which tells them from what was in Latin letters before.
 */
function letters(run: string, n: number): string {
  const letter = (char: string, i: number, { length }: readonly string[]) => {
    const code = char.codePointAt(0)!;
    const space = code % 5 === 0 && i > 0 && i < length - 1;
    return space ? "\u2005" : String.fromCharCode(0x100 + (code % 0x80));
  };
  const made = [...run].map(letter).join("");
  return originals.has(made) ? made + String.fromCharCode(0x180 + (n % 0x80)) : made;
}

/** The disguise of a text, always the same for the same text. */
function dressed(run: string, make: (n: number) => string): string {
  const known = disguises.get(run);
  if (known !== undefined) return known;
  const made = make(disguises.size);
  disguises.set(run, made);
  originals.set(made, run);
  return made;
}

/** Gives back what stood under the disguise. */
export function undisguised<T>(value: T): T {
  return (worn ? stripped(value) : value) as T;
}

function stripped(value: unknown): unknown {
  if (typeof value === "string") {
    return value.replace(/^javascript:.*?\/\//, "").replace(DISGUISES, (made) => originals.get(made) ?? made);
  }
  if (Array.isArray(value)) return value.map(stripped);
  if (typeof value !== "object" || value === null || value instanceof Uint8Array) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [stripped(key), stripped(item)]));
}
