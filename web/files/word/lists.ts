// The numbers of the lists in a Word document. Word counts through all lists of one kind until one begins again, and a
// point may leave it to its style to which list and level it belongs. The reader gives numbers only to points that name
// both, and counts in its own way. So the counting is done here, and the reader only writes the numbers.

import { attribute, children, within } from "../office/parts";

interface List {
  /** Its levels count on wherever another list of the same kind has ended. */
  readonly kind: Element;
  readonly levels: ReadonlyMap<string, Element>;
  /** The numbers with which its levels begin again, once. */
  readonly starts: ReadonlyMap<string, string>;
}

export interface Point {
  readonly paragraph: Element;
  readonly list: string;
  readonly level: string;
  /** How the reader's counters stand before it. */
  readonly counters: string;
}

const all = (xml: Document | null, name: string): Element[] => (xml ? within(xml, name) : []);
const valueIn = (parent: Element | undefined, name: string): string => attribute(children(parent, name)[0]);
const levelOf = (element: Element): string => attribute(element, "ilvl");

/** What a paragraph or a style says of its list. */
const numbersOf = (speaker: Element) => children(children(speaker, "pPr")[0], "numPr")[0];

export class Lists {
  private readonly lists = new Map<string, List>();
  private readonly styles: ReadonlyMap<string, Element>;

  constructor(numbering: Document | null, styles: Document | null) {
    this.styles = new Map(all(styles, "style").map((style) => [attribute(style, "styleId"), style]));
    const kinds = all(numbering, "abstractNum");
    const byId = new Map(kinds.map((kind) => [attribute(kind, "abstractNumId"), kind]));
    const byStyle = new Map(kinds.map((kind) => [valueIn(kind, "styleLink"), kind]));
    for (const list of all(numbering, "num")) {
      const named = byId.get(valueIn(list, "abstractNumId"));
      // Some kinds have no levels, but name the style of the one that has them.
      const style = valueIn(named, "numStyleLink");
      const kind = (style && byStyle.get(style)) || named;
      if (!kind) continue;
      const changes = children(list, "lvlOverride");
      const own = changes.flatMap((change) => children(change, "lvl"));
      const levels = new Map([...children(kind, "lvl"), ...own].map((level) => [levelOf(level), level]));
      const starts = new Map(changes.map((change) => [levelOf(change), valueIn(change, "startOverride")]));
      this.lists.set(attribute(list, "numId"), { kind, levels, starts });
      if (kind !== named || own.length > 0) spellOut(list, levels);
    }
  }

  /** The points of one text. Headers and notes count for themselves. */
  pointsOf(text: Document): Point[] {
    const counts = new Map<Element, Map<string, number>>();
    const begun = new Set<string>();
    return within(text, "p").flatMap((paragraph) => {
      const [id, level] = this.placeOf(paragraph);
      // An empty one that ends a section isn't a point.
      const isEnd = paragraph.querySelector("sectPr") && !paragraph.querySelector("r");
      if (!id || isEnd) return [];
      const point = { paragraph, list: id, level };
      const list = this.lists.get(id);
      if (!list) return [{ ...point, counters: "" }];

      const counted = counts.get(list.kind) ?? new Map<string, number>();
      counts.set(list.kind, counted);
      const place = `${id} ${level}`;
      const start = begun.has(place) ? "" : list.starts.get(level);
      begun.add(place);
      if (start) counted.set(level, Number(start) - 1);
      const counters = [...list.levels].map(([name, look]) => {
        // Levels above it have begun with it, even if they had no point yet.
        const isAbove = Number(name) < Number(level);
        const count = counted.get(name) ?? Number(valueIn(look, "start")) - (isAbove ? 0 : 1);
        if (isAbove) counted.set(name, count);
        if (name === level) counted.set(name, count + 1);
        // A level begins again behind those above it, unless it says otherwise.
        if (Number(level) < Number(valueIn(look, "lvlRestart") || name)) counted.delete(name);
        return `docx-num-${id}-${name} ${count}`;
      });
      return [{ ...point, counters: counters.join(" ") }];
    });
  }

  /** The list and the level of a paragraph, if it is a point. */
  private placeOf(paragraph: Element): [list: string | undefined, level: string] {
    // It speaks for itself, then its style does, and then what that is based on.
    const speakers = [paragraph];
    let style = this.styles.get(valueIn(children(paragraph, "pPr")[0], "pStyle"));
    while (style && !speakers.includes(style)) {
      speakers.push(style);
      style = this.styles.get(valueIn(style, "basedOn"));
    }
    const first = (said: (speaker: Element) => string) => speakers.map(said).find(Boolean);

    const id = first((speaker) => valueIn(numbersOf(speaker), "numId"));
    const levels = [...(this.lists.get(id ?? "")?.levels.values() ?? [])];
    const level = first((speaker) => {
      const name = attribute(speaker, "styleId");
      const linked = levels.find((level) => name && valueIn(level, "pStyle") === name);
      return linked ? levelOf(linked) : valueIn(numbersOf(speaker), "ilvl");
    });
    return [id, level ?? "0"];
  }
}

/** Gives a list a kind to itself, since the reader takes the levels only from there. */
function spellOut(list: Element, levels: ReadonlyMap<string, Element>): void {
  const xml = list.ownerDocument;
  const id = `of-${attribute(list, "numId")}`;
  const kind = xml.createElement("abstractNum");
  kind.setAttribute("abstractNumId", id);
  for (const level of levels.values()) kind.append(level.cloneNode(true));
  const name = xml.createElement("abstractNumId");
  name.setAttribute("val", id);
  list.before(kind);
  children(list, "abstractNumId")[0]!.replaceWith(name);
}
