// Markup is a type of its own: text becomes markup only through `html`, which escapes whatever is put into
// it, and only this file writes markup into the document. So nothing that the daemon, a friend or a document
// says can ever turn into an element or a script.

export class Markup {
  constructor(readonly text: string) {}
  toString(): string {
    return this.text;
  }
}

/** Everything that can stand in a template: nothing shows for a missing value or `false`. */
export type Part = Markup | string | number | false | null | undefined | readonly Part[];

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/** Escapes text for markup and for attributes in double quotes. The apostrophe stays. */
export function esc(value: unknown): string {
  return value == null ? "" : String(value).replace(/[&<>"]/g, (char) => ENTITIES[char]!);
}

/** One text as an argument of a call inside a double-quoted handler attribute. */
export function jsArg(value: unknown): string {
  return quoted(JSON.stringify(String(value ?? "")));
}

/** A piece of script, written so that it survives a double-quoted attribute. */
export function quoted(script: string): string {
  return script.replace(/&/g, "&amp;").replace(/"/g, "&quot;").replace(/</g, "\\u003c");
}

function textOf(part: Part): string {
  if (part instanceof Markup) return part.text;
  if (Array.isArray(part)) return part.map(textOf).join("");
  return part === false ? "" : esc(part);
}

/** Builds markup; every value is escaped unless it is markup already, and needs quotes within a tag. Lists are joined. */
export function html(strings: TemplateStringsArray, ...parts: Part[]): Markup {
  let text = strings[0]!;
  for (let i = 0; i < parts.length; i++) text += textOf(parts[i]) + strings[i + 1];
  return new Markup(text);
}

/** Marks a hand-built string as markup. Each use says in a comment why the string is safe. */
export function trusted(text: string): Markup {
  return new Markup(text);
}

export const nothing = new Markup("");

/** Replaces what an element holds. */
export function draw(host: Element, markup: Markup): void {
  host.innerHTML = markup.text;
  drawn.delete(host);
}

const drawn = new WeakMap<Element, string>();

/** The element holds something else by now than what `drawChanged` has put there. */
export function drawnOver(host: Element): void {
  drawn.delete(host);
}

/**
 * Replaces what an element holds, unless the same markup was drawn into it last time: for polls, which mostly
 * bring nothing new and must then write nothing. Says whether it wrote.
 */
export function drawChanged(host: Element, markup: Markup): boolean {
  if (drawn.get(host) === markup.text) return false;
  draw(host, markup);
  drawn.set(host, markup.text);
  return true;
}

/**
 * As `drawChanged`, for a text that grows at its end: what stands there already keeps its elements, so that a word costs as
 * much at the end of a long text as at its beginning.
 */
export function drawGrown(host: Element, markup: Markup): void {
  if (drawn.get(host) === markup.text) return;
  grow(host, fragment(markup));
  drawn.set(host, markup.text);
}

/** Makes what `old` holds into what `fresh` does, from the first difference on. */
function grow(old: Node, fresh: Node): void {
  let from = 0;
  while (old.childNodes[from]?.isEqualNode(fresh.childNodes[from] ?? null)) from++;
  const [last, next] = [old.childNodes[from], fresh.childNodes[from]];
  if (last instanceof Text && next instanceof Text && next.data.startsWith(last.data)) {
    last.appendData(next.data.slice(last.data.length));
    from++;
  } else if (last?.hasChildNodes() && next && last.cloneNode().isEqualNode(next.cloneNode())) {
    grow(last, next);
    from++;
  }
  while (old.childNodes[from]) old.lastChild!.remove();
  (old as Element).append(...[...fresh.childNodes].slice(from));
}

/** Builds the elements of some markup outside the document. */
function fragment(markup: Markup): DocumentFragment {
  const template = document.createElement("template");
  template.innerHTML = markup.text;
  return template.content;
}

/** Builds one element outside the document. */
export function element<E extends Element = HTMLElement>(markup: Markup): E {
  return fragment(markup).firstElementChild as E;
}

/** Puts a new element in the place of an old one and returns the new one. */
export function replace<E extends Element = HTMLElement>(old: Element, markup: Markup): E {
  const fresh = element<E>(markup);
  old.replaceWith(fresh);
  return fresh;
}

/** Lets the browser load a script before it goes on with the page; only while the page's own head is read. */
export function writeScript(address: string): void {
  document.write(html`<script src="${address}"></script>`.text);
}
