// The numbers of the lists in a Word document. Word counts through all lists of one kind until one begins again, and a
// point may leave it to its style to which list and level it belongs. The reader gives numbers only to points that name
// both, counts in its own way, and draws what nobody can copy or find. So the numbers are counted here, and written into the
// text.

import { attribute, children, within } from "../office/parts";
import { figure } from "./numbers";
import { signs } from "./signs";

interface List {
  /** Its levels count on wherever another list of the same kind has ended. */
  readonly kind: Element;
  readonly levels: ReadonlyMap<string, Element>;
  /** The numbers with which its levels begin again, once. */
  readonly starts: ReadonlyMap<string, string>;
}

export interface Point {
  readonly paragraph: Element;
  /** Its level, which says how it looks. */
  readonly look: Element;
  readonly list: string;
  readonly number: string;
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
    }
    // Only bullets that are pictures are left to the reader.
    for (const level of all(numbering, "lvl")) if (!hasPicture(level)) level.remove();
  }

  /** The points of one text. Headers and notes count for themselves. */
  pointsOf(text: Document): Point[] {
    const counts = new Map<Element, Map<string, number>>();
    const begun = new Set<string>();
    return within(text, "p").flatMap((paragraph) => {
      const [id = "", level] = this.placeOf(paragraph);
      const list = this.lists.get(id);
      const look = list?.levels.get(level);
      // An empty one that ends a section isn't a point.
      const isEnd = paragraph.querySelector("sectPr") && !paragraph.querySelector("r");
      if (!list || !look || isEnd) return [];

      const counted = counts.get(list.kind) ?? new Map<string, number>();
      counts.set(list.kind, counted);
      const place = `${id} ${level}`;
      const start = begun.has(place) ? "" : list.starts.get(level);
      begun.add(place);
      if (start) counted.set(level, Number(start) - 1);
      for (const [name, said] of list.levels) {
        const first = Number(valueIn(said, "start"));
        // Levels above it have begun with it, even if they had no point yet.
        if (Number(name) < Number(level)) counted.set(name, counted.get(name) ?? first);
        if (name === level) counted.set(name, (counted.get(name) ?? first - 1) + 1);
        // A level begins again behind those above it, unless it says otherwise.
        if (Number(level) < Number(valueIn(said, "lvlRestart") || name)) counted.delete(name);
      }
      return [{ paragraph, look, list: id, number: numberOf(look, list, counted) }];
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

const hasPicture = (level: Element): boolean => children(level, "lvlPicBulletId").length > 0;

function numberOf(look: Element, { levels }: List, counted: ReadonlyMap<string, number>): string {
  if (hasPicture(look)) return "";
  const isInDigits = children(look, "isLgl").length > 0;
  const number = valueIn(look, "lvlText").replace(/%(\d)/g, (_, place) => {
    const name = String(place - 1);
    return figure(counted.get(name) ?? 0, isInDigits ? "decimal" : valueIn(levels.get(name), "numFmt"));
  });
  // Bullets of a font without signs would be empty boxes.
  const font = attribute(within(look, "rFonts")[0], "ascii");
  const written = signs(font, number)
    .replace(/[\uf020-\uf0ff]/g, "•")
    .trimEnd();
  return written && valueIn(look, "suff") !== "nothing" ? `${written} ` : written;
}
