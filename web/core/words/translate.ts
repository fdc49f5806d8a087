// The panel in English. Pages are written in Chinese and know nothing of this: the Chinese text is the key. In
// English mode the whole document is watched, and each interface text that enters it is replaced by its English
// before it is shown. What the owner and others wrote stays as it is.
//
// This runs in the head, as a script of its own. Panel code never imports it but calls it by name: `byName.qzT`.

import { writeScript } from "../markup";
import type { Language } from "./labels";

const STORED_LANGUAGE = "quazel-lang";

/** Ideographs, Chinese punctuation and full-width forms. */
const CJK = /[\u3000-\u303f\u3400-\u9fff\uff01-\uff5e]/;

const ATTRS = ["title", "placeholder", "aria-label", "alt"];

/** Containers of content that isn't the interface's: code, what the owner writes, and whatever is marked so. */
const I18N_SKIP = "script, style, code, pre, [contenteditable=''], [contenteditable=true], [data-no-i18n]";

/** What the panel itself says inside such a container: the buttons of a card that stands in a message. */
const OWN_WORDS = "[data-i18n]";

const isSkipped = (element: Element | null): boolean =>
  !!element?.closest(`${I18N_SKIP}, ${OWN_WORDS}`)?.matches(`:not(${OWN_WORDS})`);

let language: Language = "zh";

/** The English of a text as the tables write it. */
function lookup(text: string): string | null {
  const dictionary = globalThis.QZ_I18N_EN ?? {};
  if (Object.hasOwn(dictionary, text)) return dictionary[text]!;
  for (const [pattern, english] of globalThis.QZ_I18N_EN_RULES ?? []) {
    const match = pattern.exec(text);
    if (match) return typeof english === "string" ? text.replace(pattern, english) : english(...match);
  }
  return null;
}

/** The English of a text as the page shows it, with the same blanks around it; null when there is none. */
function translateString(text: string): string | null {
  if (!CJK.test(text)) return null;
  const core = text.trim();
  const english = core === "" ? null : lookup(core.replace(/\s+/g, " "));
  if (english === null) return null;
  const start = text.indexOf(core);
  return text.slice(0, start) + english + text.slice(start + core.length);
}

/** Hands over each text and attribute of the interface, from a node downwards. What is typed isn't among them. */
function eachInterfaceText(node: Node, use: (carrier: Text | Attr) => void): void {
  if (node instanceof Text) {
    if (!(node.parentNode instanceof HTMLTextAreaElement)) use(node);
  } else if (node instanceof Element && node.matches(I18N_SKIP) && !node.matches(OWN_WORDS)) {
    for (const part of node.querySelectorAll(OWN_WORDS)) eachInterfaceText(part, use);
  } else if (node instanceof Element) {
    for (const name of ATTRS) {
      const attribute = node.getAttributeNode(name);
      if (attribute) use(attribute);
    }
    for (let child = node.firstChild; child; child = child.nextSibling) eachInterfaceText(child, use);
  }
}

function translate(carrier: Text | Attr): void {
  const text = carrier.nodeValue!;
  const english = translateString(text);
  if (english !== null && english !== text) carrier.nodeValue = english;
}

function walk(node: Node): void {
  // A node that has left the page again no longer tells whose content it is; should it return, it is walked then.
  if (!node.isConnected) return;
  if (!isSkipped(node.parentElement)) return eachInterfaceText(node, translate);
  if (!(node instanceof Element)) return;
  for (const part of node.matches(OWN_WORDS) ? [node] : node.querySelectorAll(OWN_WORDS))
    eachInterfaceText(part, translate);
}

function onChanges(records: readonly MutationRecord[]): void {
  for (const { type, target, addedNodes, attributeName } of records) {
    if (type === "childList") addedNodes.forEach(walk);
    else if (type === "characterData") walk(target);
    else {
      const attribute = (target as Element).getAttributeNode(attributeName!);
      if (attribute && !isSkipped(target as Element)) translate(attribute);
    }
  }
}

function translateDialogText(message: string): string {
  return message
    .split("\n")
    .map((line) => translateString(line) ?? line)
    .join("\n");
}

function wrapDialogs(): void {
  for (const name of ["alert", "confirm", "prompt"] as const) {
    const dialog: unknown = window[name];
    if (typeof dialog !== "function") continue;
    const translated = (...args: unknown[]) => {
      if (args[0] != null) args[0] = translateDialogText(String(args[0]));
      return dialog.apply(window, args);
    };
    Object.assign(window, { [name]: translated });
  }
}

/** The address decides and is remembered; without it, what was remembered. */
function chooseLanguage(): Language {
  const asked = new URLSearchParams(location.search).get("lang");
  const inAddress = asked === "en" || asked === "zh" ? asked : null;
  try {
    if (inAddress) localStorage.setItem(STORED_LANGUAGE, inAddress);
    else if (localStorage.getItem(STORED_LANGUAGE) === "en") return "en";
  } catch {
    // Without storage only the address can ask for English.
  }
  return inAddress ?? "zh";
}

function qzLang(): Language {
  return language;
}

// stays Chinese: each language by its own name
function qzLangLabel(): string {
  return language === "en" ? "English" : "中文";
}

/** Remembers the language and loads the page again, without the parameter that would overrule the choice. */
function qzSetLang(wanted: string): void {
  try {
    localStorage.setItem(STORED_LANGUAGE, wanted === "en" ? "en" : "zh");
  } catch {
    // The page comes back in the language it had.
  }
  const address = new URL(location.href);
  // Parameter by parameter: URLSearchParams would write the others anew.
  const parameters = address.search.slice(1).split("&");
  address.search = parameters.filter((parameter) => !new URLSearchParams(parameter).has("lang")).join("&");
  if (address.href === location.href) location.reload();
  else location.replace(address);
}

/** A text with its `{name}` placeholders filled, in the panel's language. The key holds the placeholders. */
function qzT(text: unknown, vars?: Readonly<Record<string, unknown>>): string {
  const chinese = String(text ?? "");
  const found = (language === "en" ? lookup(chinese) : null) ?? chinese;
  return vars ? found.replace(/\{(\w+)\}/g, (placeholder, name) => String(vars[name] ?? placeholder)) : found;
}

/** For the console and for tests: the interface's texts that are still Chinese, the most frequent first. */
function qzI18nMissing(): string[] {
  const counts = new Map<string, number>();
  const note = (text: string) => {
    const core = text.trim();
    if (CJK.test(core)) counts.set(core, (counts.get(core) ?? 0) + 1);
  };
  eachInterfaceText(document.body ?? document.documentElement, (carrier) => note(carrier.nodeValue!));
  note(document.title);
  return [...counts].sort(([, a], [, b]) => b - a).map(([text]) => text);
}

const names = {
  qzLang,
  qzLangLabel,
  qzSetLang,
  qzT,
  qzI18nMissing,
  qzI18nTranslate: translateString,
  qzI18nStart,
};
type Names = typeof names;

declare module "../by-name" {
  interface Named extends Names {}
}

/** Fixes the language of this page load. Only English needs the dictionary, which then begins to translate. */
export function startLanguage(dictionary: string): void {
  language = chooseLanguage();
  Object.assign(globalThis, names, { QZ_LANG: language });
  if (language === "zh") return;
  const root = document.documentElement;
  root.lang = "en";
  root.classList.add("lang-en");
  wrapDialogs();
  writeScript(dictionary);
}

/** Translates what is there and whatever comes; the dictionary calls it as soon as it is there. */
function qzI18nStart(): void {
  const root = document.documentElement;
  walk(root);
  new MutationObserver(onChanges).observe(root, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ATTRS,
  });
}
