// The numbers of the lists in a Word document. Word counts through all lists of one kind until one begins again, and a
// point may leave it to its style to which list and level it belongs. The reader counts each list for itself, and gives
// numbers only to points that name both.

import { attribute, children, within } from "./office-parts";

interface List {
  readonly levels: readonly Element[];
  /** The one list that counts for all of its kind. */
  readonly counter: string;
  /** The numbers with which its levels begin again, until they have. */
  readonly starts: Map<string, string>;
}

/** Where a point stands, and the number with which its list begins again there. */
interface Place {
  readonly list: string;
  readonly level: string;
  readonly start: string | undefined;
}

const all = (xml: Document | null, name: string): Element[] => (xml ? within(xml, name) : []);
const valueIn = (parent: Element | undefined, name: string): string => attribute(children(parent, name)[0]);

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
    const lists = all(numbering, "num");
    const counters = new Map(
      [...lists].reverse().map((list) => [valueIn(list, "abstractNumId"), attribute(list, "numId")]),
    );
    for (const list of lists) {
      const own = byId.get(valueIn(list, "abstractNumId"));
      // Some kinds have no levels, but name the style of the one that has them.
      const style = valueIn(own, "numStyleLink");
      const kind = (style && byStyle.get(style)) || own;
      const id = attribute(list, "numId");
      this.lists.set(id, {
        levels: children(kind, "lvl"),
        counter: counters.get(attribute(kind, "abstractNumId")) ?? id,
        starts: new Map(
          children(list, "lvlOverride").map((level) => [
            attribute(level, "ilvl"),
            valueIn(level, "startOverride"),
          ]),
        ),
      });
    }
  }

  /** Where the next paragraph stands, if it is a point. */
  next(paragraph: Element): Place | undefined {
    // It speaks for itself, then its style does, and then what that is based on.
    const speakers = [paragraph];
    let style = this.styles.get(valueIn(children(paragraph, "pPr")[0], "pStyle"));
    while (style && !speakers.includes(style)) {
      speakers.push(style);
      style = this.styles.get(valueIn(style, "basedOn"));
    }
    const first = (said: (speaker: Element) => string) => speakers.map(said).find(Boolean);

    const id = first((speaker) => valueIn(numbersOf(speaker), "numId"));
    if (!id) return undefined;
    const list = this.lists.get(id);
    const levelOf = (speaker: Element) => {
      const name = attribute(speaker, "styleId");
      const linked = list?.levels.find((level) => name && valueIn(level, "pStyle") === name);
      return linked ? attribute(linked, "ilvl") : valueIn(numbersOf(speaker), "ilvl");
    };
    const level = first(levelOf) ?? "0";
    const start = list?.starts.get(level);
    list?.starts.delete(level);
    return { list: list?.counter ?? id, level, start };
  }
}
