// Copying: one way to the clipboard for every copy button, and a message or a part of it as it is seen: as text, with the
// numbers and bullets of its lists, which the page only draws, and with lists and tables as such for Word and mail.

import { isWebAddress } from "../address";
import { type Exposed, expose } from "../by-name";
import { host } from "../device/host";
import { toast } from "../toasts/toast";

/**
 * Puts a text on the clipboard and says whether that worked; it never fails otherwise. Each way works where the ones
 * before it don't: the Android app, old browsers and pages without a secure connection, and at last the daemon, for
 * a panel on its own machine.
 */
export async function qzCopy(text: string): Promise<boolean> {
  // Whatever was on the clipboard stays there, and nobody is told otherwise.
  if (text.trim() === "") return false;
  try {
    if (host.QuazelLocal?.copyText?.(text)) return true;
  } catch {
    // The browser's own ways follow.
  }
  // Before anything is awaited: this command only works while the owner's click is being handled.
  if (qzCopyExec(text)) return true;
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return qzCopyViaApp(text);
  }
}

/** Copies a text and tells how it went. */
export async function copyAndSay(text: string, done: string): Promise<void> {
  if (await qzCopy(text)) toast(done, "success");
  else toast("复制失败，请手动复制", "error");
}

function qzCopyExec(text: string): boolean {
  const focused = document.activeElement as HTMLElement | null;
  const field = document.createElement("textarea");
  field.value = text;
  field.readOnly = true;
  // With a smaller font phones zoom in on a field that gets the focus.
  field.style.cssText = "position:fixed;top:0;left:0;width:1px;height:1px;opacity:0;font-size:16px";
  document.body.append(field);
  field.focus({ preventScroll: true });
  field.select();
  field.setSelectionRange(0, text.length);
  const fill = (event: ClipboardEvent) => text === taken.text && put(event, taken);
  field.addEventListener("copy", fill);
  let copied = false;
  try {
    copied = document.execCommand("copy");
  } catch {
    // Browsers without the command have the next way.
  }
  field.remove();
  if (focused !== document.body) focused?.focus({ preventScroll: true });
  return copied;
}

/** The daemon writes its machine's clipboard, and only for a page on that machine. */
async function qzCopyViaApp(text: string): Promise<boolean> {
  try {
    const answer = await fetch("/api/system/clipboard", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ text }),
    });
    return answer.ok;
  } catch {
    return false;
  }
}

interface Copied {
  readonly text: string;
  readonly html: string;
}

/** What was last taken from the page. When that very text is copied, its lists and tables go along. */
let taken: Copied = { text: "", html: "" };

function put(event: ClipboardEvent, { text, html }: Copied): void {
  event.clipboardData?.setData("text/plain", text);
  event.clipboardData?.setData("text/html", html);
  event.preventDefault();
}

/** Faces, buttons with what stands among them, and the steps of an answer under way: nobody said them. */
const UNSAID = "[data-unsaid], button, .btn, .btns";

/** Elements that show the line breaks of their text. */
const isLaidOut = (element: Element) => getComputedStyle(element).whiteSpace.startsWith("pre");

/** Reads detached elements on the page, since only what is drawn there has its lines. */
function take(content: Node): string {
  const box = document.createElement("div");
  box.style.cssText = "position:fixed;left:-9999px;top:0;width:600px;white-space:normal";
  box.append(content);
  remove(box, UNSAID);
  // The parts of a file's name would be lines of their own.
  for (const part of box.querySelectorAll("[data-one-line]")) part.replaceChildren(part.textContent!);
  // A part of a long conversation is only drawn in sight otherwise.
  for (const part of box.querySelectorAll("div")) part.style.contentVisibility = "visible";
  document.body.append(box);
  // What is folded up or hidden here would show in a letter, which has other styles.
  const hidden = [...box.querySelectorAll("*")].filter((part) => getComputedStyle(part).display === "none");
  for (const part of hidden) part.remove();
  const html = htmlOf(box);
  chatListPrefix(box);
  // biome-ignore lint/performance/useDomNodeTextContent: only rendered text has the line breaks that were seen
  const text = box.innerText.replace(/^\s*\n/, "").trimEnd();
  box.remove();
  // A word goes into the middle of a sentence, where a block would begin a line of its own.
  taken = {
    text,
    html: text.includes("\n") ? html : html.replace(/<(?:br|\/?(?:div|p|pre|h\d))>/g, "").trim(),
  };
  return text;
}

function remove(from: ParentNode, parts: string): void {
  for (const part of from.querySelectorAll(parts)) part.remove();
}

/** Lists, tables and emphasis, without anything of the panel's own: it may go into other people's mail. */
function htmlOf(box: Element): string {
  for (const element of box.querySelectorAll("*")) {
    if (!isLaidOut(element) || element.closest("pre")) continue;
    for (const part of [...element.childNodes]) {
      const lines = part instanceof Text ? part.data.split("\n") : [];
      if (lines.length > 1)
        part.replaceWith(...lines.flatMap((line) => [line, document.createElement("br")]).slice(0, -1));
    }
  }
  const copy = box.cloneNode(true) as Element;
  remove(copy, "img, svg, input, textarea");
  // A list within another is one by its elements elsewhere.
  for (const item of copy.querySelectorAll(":is(ol > li:first-of-type, ul > li)[aria-level]")) {
    const part = item.matches("ol > li") ? item.parentElement! : item;
    for (let depth = levelOf(item); depth > 1; depth--) {
      const around = document.createElement("ul");
      part.replaceWith(around);
      around.append(part);
    }
  }
  for (const element of copy.querySelectorAll("*")) {
    for (const { name, value } of [...element.attributes])
      if (name !== "start" && !(name === "href" && isWebAddress(value))) element.removeAttribute(name);
    if (element.matches("table")) element.setAttribute("border", "1");
  }
  return copy.innerHTML;
}

const levelOf = (item: Element) => Number(item.getAttribute("aria-level")) || 1;

/** Writes the numbers and bullets of lists into a copy of some markup. */
function chatListPrefix(root: ParentNode): void {
  for (const list of root.querySelectorAll<HTMLOListElement>("ol, ul")) {
    itemsOf(list).forEach((item, i) => {
      const mark = document.createElement("span");
      mark.style.whiteSpace = "pre";
      mark.textContent =
        "   ".repeat(levelOf(item) - 1) + (list.matches("ol") ? `${list.start + i}. ` : "- ");
      item.prepend(mark);
    });
  }
}

const itemsOf = (list: Element) => [...list.querySelectorAll(":scope > li")];

/** What copying a whole element gives, without the parts that match `drop`. */
export function chatCopyTextOf(el: Element, drop: string): string {
  const copy = el.cloneNode(true) as Element;
  remove(copy, drop);
  return take(copy);
}

/** What copying a selection gives. One that begins inside a numbered list goes on with its number. */
export function chatSelectionText(selection: Selection | null): string {
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return "";
  const range = withoutNextLine(withinConversation(selection.getRangeAt(0)));
  let copy: Node = range.cloneContents();
  // Parts of a list, of a table and of code are such only within it.
  for (let around = elementAt(range.commonAncestorContainer); around; around = around.parentElement) {
    if (!around.matches("ol, ul, table, thead, tbody, tr, strong, em") && !isLaidOut(around)) break;
    const shell = around.cloneNode();
    shell.appendChild(copy);
    copy = shell;
  }
  const content = document.createElement("div");
  content.append(copy);
  const item = elementAt(range.startContainer)?.closest("ol > li");
  const list = content.querySelector("ol");
  if (item && list) {
    const source = item.parentElement as HTMLOListElement;
    list.start = source.start + itemsOf(source).indexOf(item);
  }
  return take(content);
}

const conversationAt = (node: Node) => elementAt(node)?.closest("[data-follows]");

/** Who drags beyond a conversation means what was said in it, and so does who clicks three times on its last line. */
function withinConversation(selected: Range): Range {
  const range = selected.cloneRange();
  const [first, last] = [conversationAt(range.startContainer), conversationAt(range.endContainer)];
  if (first && !last) range.setEnd(first, first.childNodes.length);
  if (last && !first) range.setStart(last, 0);
  return range;
}

/** Three clicks on a line select up to the beginning of the next one, which would come along as an empty line. */
function withoutNextLine(range: Range): Range {
  if (range.endOffset > 0) return range;
  const texts = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  texts.currentNode = range.endContainer;
  const before = texts.previousNode() as Text | null;
  if (before) range.setEnd(before, before.length);
  return range;
}

const elementAt = (node: Node | null) => (node instanceof Element ? node : node?.parentElement);

document.addEventListener("copy", (event) => {
  const selection = getSelection();
  if (!event.clipboardData || !selection || selection.isCollapsed) return;
  // Elsewhere the browser's own way is right.
  const { startContainer, endContainer } = selection.getRangeAt(0);
  if (!conversationAt(startContainer) && !conversationAt(endContainer)) return;
  if (chatSelectionText(selection)) put(event, taken);
});

// Of a secret (page-parts/forms.ts) a browser takes only the dots, and whoever cuts or drags them away has lost it.
for (const taking of ["copy", "cut", "dragstart"])
  document.addEventListener(taking, (event) => {
    if (elementAt(event.target as Node)?.matches("[data-secret]")) event.preventDefault();
  });

export const on = expose({ qzCopy });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
