// Copying: one way to the clipboard for every copy button, and the text of a message as it is seen, with the numbers
// and bullets of its lists, which the page only draws.

import { type Exposed, expose } from "./by-name";
import { toast } from "./feedback";
import { host } from "./host";

/**
 * Puts a text on the clipboard and says whether that worked; it never fails otherwise. Each way works where the ones
 * before it don't: the Android app, old browsers and pages without a secure connection, and at last the daemon, for
 * a panel on its own machine.
 */
export async function qzCopy(text: string): Promise<boolean> {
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

/** Writes the numbers and bullets of lists into a copy of some markup. */
function chatListPrefix(root: ParentNode): void {
  for (const list of root.querySelectorAll<HTMLElement>("ol, ul")) {
    const first = Number(list.dataset.copyStart ?? list.getAttribute("start")) || 1;
    itemsOf(list).forEach((item, i) => {
      item.prepend(list.matches("ol") ? `${first + i}. ` : "- ");
    });
  }
}

const itemsOf = (list: Element) => [...list.querySelectorAll(":scope > li")];

/** The text of detached elements as it would be shown, with its line breaks. */
function chatOffscreenText(content: Node): string {
  const box = document.createElement("div");
  box.style.cssText = "position:fixed;left:-9999px;top:0;width:600px;white-space:normal";
  box.append(content);
  document.body.append(box);
  // biome-ignore lint/performance/useDomNodeTextContent: only rendered text has the line breaks that were seen
  const text = box.innerText;
  box.remove();
  return text.trim();
}

/** Faces, and the steps of an answer under way: nobody said them. */
const UNSAID = "[data-unsaid]";

function remove(from: ParentNode, parts: string): void {
  for (const part of from.querySelectorAll(parts)) part.remove();
}

/** What copying a whole element gives, without the parts that match `drop`. */
export function chatCopyTextOf(el: Element, drop: string): string {
  const copy = el.cloneNode(true) as Element;
  remove(copy, `${UNSAID}, ${drop}`);
  chatListPrefix(copy);
  return chatOffscreenText(copy);
}

/** What copying a selection gives. One that begins inside a numbered list goes on with its number. */
export function chatSelectionText(selection: Selection | null): string {
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return "";
  const range = selection.getRangeAt(0);
  const copy = document.createElement("div");
  copy.append(range.cloneContents());
  if (!copy.querySelector(REWRITTEN)) return selection.toString().trim();
  remove(copy, UNSAID);
  // A selection within one list holds its items without the list.
  const around = elementAt(range.commonAncestorContainer);
  if (around?.matches("ol, ul")) {
    const list = around.cloneNode() as Element;
    list.append(...copy.childNodes);
    copy.append(list);
  }
  const item = elementAt(range.startContainer)?.closest("ol > li");
  const list = copy.querySelector("ol");
  if (item && list) {
    const source = item.parentElement as HTMLOListElement;
    list.dataset.copyStart = String(source.start + itemsOf(source).indexOf(item));
  }
  chatListPrefix(copy);
  return chatOffscreenText(copy);
}

/** What the browser itself would copy otherwise than it is read. */
const REWRITTEN = `li, ${UNSAID}`;

const elementAt = (node: Node | null) => (node instanceof Element ? node : node?.parentElement);

document.addEventListener("copy", (event) => {
  const selection = getSelection();
  if (!event.clipboardData || !selection || selection.isCollapsed) return;
  const range = selection.getRangeAt(0);
  // Elsewhere the browser's own way is right.
  if (!elementAt(range.commonAncestorContainer)?.closest("[data-follows]")) return;
  if (!range.cloneContents().querySelector(REWRITTEN)) return;
  event.clipboardData.setData("text/plain", chatSelectionText(selection));
  event.preventDefault();
});

export const on = expose({ qzCopy });
declare module "./by-name" {
  interface Named extends Exposed<typeof on> {}
}
