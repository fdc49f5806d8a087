// Word documents as their reader needs them. It leaves out what it doesn't know, with all the words in it, and gives up
// on a picture without data. So what covers the words is taken off before it reads, and what nobody can draw here says so.

import type Zip from "jszip";
import { t } from "../../core/words/labels";
import { attribute, children, pictureType, targetsOf, within, xmlOf } from "../office/parts";
import { reader } from "../viewer/vendor";
import { Lists, type Point } from "./lists";
import { joinSections } from "./sections";
import { raised } from "./signs";

const TEXTS = /^word\/(?:document|header|footer|footnotes|endnotes|styles)\d*\.xml$/;

/** Form fields, simple fields, tracked changes, names for parts of a text. */
const COVERS = "sdt, sdtContent, fldSimple, ins, moveTo, customXml, smartTag, dir, bdo";

const CHARACTERS = { noBreakHyphen: "\u2011", cr: "\n", ptab: "\u2003" };

/** The style of a phonetic guide until it stands above its words again. */
export const GUIDE = "phonetic-guide";

/** A line of a Chinese font is this much higher than its letters. */
const FONT_LINE = 1.3;

/** How documents write a single line, and the size of most letters in half points. */
const LINE = 240;
const USUAL_SIZE = 21;

/** Packs the document anew only if something had to change. */
export async function readable(bytes: ArrayBuffer): Promise<ArrayBuffer> {
  const parts = await (await reader("JSZip")).loadAsync(bytes);
  const write = (name: string, xml: Document) =>
    parts.file(name, new XMLSerializer().serializeToString(xml), { compression: "STORE" });
  const texts = new Map<string, Document | null>();
  for (const { name } of parts.file(TEXTS)) texts.set(name, await xmlOf(parts, name));
  const styles = texts.get("word/styles.xml") ?? null;
  const numbering = await xmlOf(parts, "word/numbering.xml");
  const lists = new Lists(numbering, styles);
  if (numbering) write("word/numbering.xml", numbering);
  const comments = await xmlOf(parts, "word/comments.xml");
  let changed = false;
  for (const [name, xml] of texts) {
    if (!xml) continue;
    const changes = new MutationObserver(() => {});
    changes.observe(xml, { attributes: true, childList: true, subtree: true });
    const source = new Source(xml, parts, await targetsOf(parts, name));
    if (comments) source.addComments(within(comments, "comment"));
    source.uncover(lists);
    joinSections(xml);
    if (changes.takeRecords().length === 0) continue;
    write(name, xml);
    changed = true;
  }
  // What is packed like this already, such as the pictures, is only copied.
  return changed ? parts.generateAsync({ type: "arraybuffer", compression: "DEFLATE" }) : bytes;
}

/** One text of the document: its body, a header, its notes. The reader goes by local names, and so do the new elements. */
class Source {
  constructor(
    private readonly xml: Document,
    private readonly parts: Zip,
    private readonly targets: ReadonlyMap<string, string>,
  ) {}

  uncover(lists: Lists): void {
    for (const row of this.all("trPr > del")) row.closest("tr")!.remove();
    for (const gone of this.all("p > del, p > moveFrom")) gone.remove();
    // Without its end a paragraph goes on in the next one. One that was taken out whole takes its number with it.
    for (const end of this.all("pPr > rPr > del, pPr > rPr > moveFrom").reverse()) {
      const paragraph = end.closest("p")!;
      const next = paragraph.nextElementSibling;
      if (!paragraph.querySelector("r, sectPr")) paragraph.remove();
      else if (next?.localName === "p" && !next.querySelector("sectPr")) {
        paragraph.append(...[...next.children].filter(({ localName }) => localName !== "pPr"));
        next.remove();
      }
    }
    for (const cover of this.all(COVERS)) cover.replaceWith(...cover.childNodes);
    // An empty line is as high as its end is large.
    for (const size of this.all("p > pPr > rPr > sz")) {
      const look = size.parentElement!.parentElement!;
      if (!look.parentElement!.querySelector(":scope > r > t"))
        look.append(this.value("sz", attribute(size)));
    }
    this.spaceLines();
    // The reader raises the number of a note by itself, and counts twice what is raised already.
    for (const note of this.all("footnoteReference, endnoteReference"))
      note.parentElement!.querySelector("vertAlign")?.remove();
    for (const [name, character] of Object.entries(CHARACTERS))
      for (const sign of this.all(name)) sign.replaceWith(this.text(character));
    this.uncoverForms();
    this.uncoverEquations();
    this.uncoverGuides();
    this.uncoverDrawings();
    this.uncoverFormulas();
    for (const point of lists.pointsOf(this.xml)) this.number(point);
  }

  /** Where Word shows them beside the page, they stand in the text. */
  addComments(comments: readonly Element[]): void {
    for (const place of this.all("commentReference")) {
      const comment = comments.find((comment) => attribute(comment, "id") === attribute(place, "id"));
      const words = comment ? within(comment, "t").map(({ textContent }) => textContent) : [];
      if (words.length === 0) continue;
      place.replaceWith(this.text(`〔${t("批注")} ${attribute(comment, "author")}：${words.join("")}〕`));
    }
  }

  private all(selector: string): Element[] {
    return [...this.xml.querySelectorAll(selector)];
  }

  private make(name: string, ...content: (Node | string)[]): Element {
    const element = this.xml.createElement(name);
    element.append(...content);
    return element;
  }

  private value(name: string, value: string): Element {
    const element = this.make(name);
    element.setAttribute("val", value);
    return element;
  }

  /** Words in a style by which they are found again in the drawing. */
  private marked(style: string, ...words: Element[]): Element {
    return this.make("r", this.make("rPr", this.value("rStyle", style)), ...words);
  }

  private text(words: string): Element {
    const text = this.make("t", words);
    text.setAttribute("xml:space", "preserve");
    return text;
  }

  /** The same element under another name. */
  private change(old: Element, name: string): Element {
    const element = this.make(name, ...old.childNodes);
    for (const { localName, name, value } of old.attributes)
      if (!name.startsWith("xmlns")) element.setAttribute(localName, value);
    old.replaceWith(element);
    return element;
  }

  private number({ paragraph, look, list, number }: Point): void {
    const own = children(paragraph, "pPr")[0]!;
    const said = (speaker: Element, name: string) =>
      children(speaker, name).flatMap((part) => [...(part.cloneNode(true) as Element).children]);
    // A number looks like the end of its paragraph, but is neither hidden nor underlined with that, as behind a link.
    const end = said(own, "rPr").filter(({ localName }) => localName !== "vanish");
    const letters = this.make("rPr", ...end, this.value("u", "none"), ...said(look, "rPr"));
    own.prepend(...said(look, "pPr"));
    // Of a bullet that is a picture the reader has to hear by the point itself, with its list and level.
    if (!number) {
      const place = this.xml.createElementNS(own.namespaceURI, "numPr");
      place.append(this.value("numId", list), this.value("ilvl", attribute(look, "ilvl")));
      own.append(place);
    }
    // On the page that ends here there is no point yet.
    const [first, ...others] = paragraph.querySelectorAll("t, br");
    if (others.length > 0 && attribute(first, "type") === "page")
      paragraph.before(this.make("p", this.make("r", first!)));
    own.after(this.make("r", letters, this.text(number)));
  }

  /** Word measures lines by their font, the reader by the size of the letters, and it takes a least height for an
   *  addition. */
  private spaceLines(): void {
    for (const spacing of this.all("spacing[*|line]")) {
      const rule = attribute(spacing, "lineRule");
      if (rule === "exact") continue;
      const height = Number(attribute(spacing, "line"));
      let lines = FONT_LINE * (height / LINE || 1);
      if (rule === "atLeast") {
        const sizes = within(spacing.closest("p, style") ?? spacing, "sz").map((size) =>
          Number(attribute(size)),
        );
        // In twentieths of a point.
        lines = Math.max(FONT_LINE, height / (10 * Math.max(USUAL_SIZE, ...sizes)));
      }
      const plain = this.change(spacing, "spacing");
      plain.setAttribute("line", String(Math.round(lines * LINE)));
      plain.setAttribute("lineRule", "auto");
    }
  }

  /** What older forms hold is a setting of their field. */
  private uncoverForms(): void {
    for (const box of this.all("ffData > checkBox")) {
      const state = children(box, "checked")[0] ?? children(box, "default")[0];
      const isTicked = state && !/^(?:0|false|off)$/.test(attribute(state));
      box.closest("r")!.before(this.make("r", this.text(isTicked ? "☑" : "☐")));
    }
    for (const list of this.all("ffData > ddList")) {
      const chosen = children(list, "listEntry")[Number(attribute(children(list, "result")[0]))];
      list.closest("r")!.before(this.make("r", this.text(attribute(chosen))));
    }
  }

  /** Fractions, roots and words in circles may be fields that Word works out whenever it draws them. */
  private uncoverEquations(): void {
    let code = "";
    for (const part of this.all("fldChar, instrText")) {
      if (part.localName === "instrText") code += part.textContent;
      else if (attribute(part, "fldCharType") === "begin") code = "";
      else if (attribute(part, "fldCharType") === "end" && /^\s*eq\b/i.test(code))
        part.closest("r")!.after(this.make("r", this.text(equation(code))));
    }
  }

  private uncoverGuides(): void {
    for (const ruby of this.all("ruby")) {
      const guide = this.marked(GUIDE, this.text(children(ruby, "rt")[0]?.textContent ?? ""));
      const words = children(ruby, "rubyBase").flatMap((base) => [...base.childNodes]);
      ruby.parentElement!.replaceWith(this.make("smartTag", ...words, guide));
    }
  }

  private uncoverDrawings(): void {
    // Of a drawing in two forms the reader knows the older one, and only the first element of that.
    for (const both of this.all("AlternateContent")) {
      const [older] = children(both, "Fallback");
      const known = older?.firstElementChild ? older : both.firstElementChild;
      both.replaceWith(...(known?.childNodes ?? []));
    }
    for (const drawing of this.all("drawing")) {
      const words = within(drawing, "txbxContent").flatMap((box) => [...box.childNodes]);
      const [picture] = within(drawing, "pic");
      if (words.length > 0) {
        drawing.closest("p")!.before(...words);
        drawing.remove();
      } else if (picture && !this.canDraw(within(picture, "blip")[0], "embed")) {
        // What lies behind the words is ornament.
        if (drawing.querySelector("[behindDoc='1']")) drawing.remove();
        else drawing.replaceWith(this.text(t("〔图片，见原文件〕")));
      } else if (!picture && drawing.querySelector("chart, relIds")) {
        drawing.replaceWith(this.text(t("〔图表，见原文件〕")));
      }
    }
    this.placePictures();
    for (const picture of this.all("imagedata")) {
      if (this.canDraw(picture, "id")) continue;
      // WPS gives one without a picture to every line and shape.
      if (!attribute(picture, "id")) {
        picture.remove();
        continue;
      }
      const object = picture.closest("object, pict");
      const kind = attribute(object?.querySelector("OLEObject"), "ProgID");
      const what = /^Equation/.test(kind)
        ? "〔公式，见原文件〕"
        : /^Excel/.test(kind)
          ? "〔表格，见原文件〕"
          : "〔图片，见原文件〕";
      if (object?.querySelector("txbxContent")) picture.remove();
      else object?.replaceWith(this.text(t(what)));
    }
    for (const object of this.all("object")) this.change(object, "pict");
    for (const shape of this.all("pict > [style]")) this.place(shape);
    for (const group of this.all("pict group")) this.ungroup(group);
    for (const shape of this.all("pict > [style]")) this.dress(shape);
  }

  /** Whether the data of a picture is there, in a format that browsers know. */
  private canDraw(picture: Element | undefined, name: string): boolean {
    const path = this.targets.get(attribute(picture, name)) ?? "";
    return pictureType(path) !== undefined && this.parts.file(path) !== null;
  }

  /** The reader counts from where the words begin, also what the document counts from the edge of the paper. And it knows
   *  only by its name at which side a picture stands that has words around it. */
  private placePictures(): void {
    const measure = (part: string, name: string) =>
      EMU * Number(attribute(this.xml.querySelector(part), name));
    const middle = (measure("pgSz", "w") || EMU * A4_WIDE) / 2;
    const edges = { positionH: measure("pgMar", "left"), positionV: measure("pgMar", "top") };
    for (const place of this.all("anchor > * > posOffset")) {
      const from = place.parentElement!;
      const axis = from.localName as keyof typeof edges;
      const distance =
        Number(place.textContent) - (attribute(from, "relativeFrom") === "page" ? edges[axis] : 0);
      const picture = place.closest("anchor")!;
      const width = Number(attribute(children(picture, "extent")[0], "cx"));
      place.textContent = String(distance);
      if (axis === "positionH" && children(picture, "wrapNone").length === 0)
        if (edges.positionH + distance + width / 2 > middle) place.replaceWith(this.make("align", "right"));
    }
  }

  /** Each part of a group gets its own place on the page. */
  private ungroup(group: Element): void {
    const [x = 0, y = 0] = attribute(group, "coordorigin").split(",").map(Number);
    const [width = 1000, height = 1000] = attribute(group, "coordsize").split(",").map(Number);
    const across = points(group, "width") / width;
    const down = points(group, "height") / height;
    const left = points(group, "margin-left") - x * across;
    const top = points(group, "margin-top") - y * down;
    const style = attribute(group, "style");
    const origin = /(?:;(?:left|top):calc.*)?$/.exec(style)![0];
    for (const part of group.children) {
      const place = {
        "margin-left": left + points(part, "left") * across,
        "margin-top": top + points(part, "top") * down,
        width: points(part, "width") * across,
        height: points(part, "height") * down,
      };
      const measures = Object.entries(place).map(([name, value]) => `${name}:${value.toFixed(1)}pt`);
      const kept = `${style};${attribute(part, "style")}`.match(/(?:z-index|v-text-anchor):[^;]*/g) ?? [];
      part.setAttribute("style", `position:absolute;${[...measures, ...kept].join(";")}${origin}`);
    }
    // Within a line the group needs its room, behind the parts that begin there, and so it does if words go on below it.
    if (!/position:\s*absolute/.test(style) || /--wrap:topAndBottom/.test(style))
      group.after(this.change(group.cloneNode() as Element, "shape"));
    group.replaceWith(...group.childNodes);
  }

  /** Shapes count their distance from where the words begin, or from the edge of the paper where they say so. */
  private place(shape: Element): void {
    let style = attribute(shape, "style");
    // Of a line WPS writes how long it is, instead of its ends.
    const [width, height] = [points(shape, "width"), points(shape, "height")];
    if (shape.localName === "line" && !attribute(shape, "to") && (width === 0 || height === 0))
      shape.setAttribute("to", `${width}pt,${height}pt`);
    if (!/position:\s*absolute/.test(style)) return;
    // For a group, its parts may say it.
    const all = `${style};${attribute(shape.firstElementChild, "style")}`;
    const said = (what: string) => new RegExp(`mso-${what}:\\s*(\\w+)`).exec(all)?.[1] ?? "";
    for (const { axis, start, end, size, paper } of AXES) {
      const from = said(`position-${axis}-relative`);
      // Beside its paragraph.
      if (axis === "vertical" && !/page|margin/.test(from)) continue;
      const [before, after] = from === "page" ? ["0px", "0px"] : [`var(--${start})`, `var(--${end})`];
      const room = `${paper} - ${before} - ${after}`;
      const percent = said(`${start}-percent`);
      const share = SHARES[said(`position-${axis}`)];
      let distance = `${points(shape, `margin-${start}`)}pt`;
      if (percent) distance = `(${room}) * ${Number(percent) / 1000}`;
      else if (share !== undefined) distance = `(${room} - ${points(shape, size)}pt) * ${share}`;
      style = `${style.replace(new RegExp(`margin-${start}:[^;]*`), "")};${start}:calc(${before} + ${distance})`;
    }
    shape.setAttribute("style", `--wrap:${attribute(children(shape, "wrap")[0], "type") || "none"};${style}`);
  }

  /** Words in a shape, which may be white, keep their ground and their distance from its edges. Colours alone cover no
   *  words. */
  private dress(shape: Element): void {
    const isOff = (name: string) => /^(?:f|0)/.test(attribute(shape, name));
    // Behind a colour may stand its number in the theme of the document.
    const colour = (name: string) => /^#?\w+/.exec(attribute(shape, name))?.[0] ?? "";
    const density = densityOf(attribute(children(shape, "fill")[0], "opacity"));
    // Behind a name such as "white" it would make no colour.
    const ground = isOff("filled") ? "" : colour("fillcolor").replace(/^#\w{6}$/, `$&${density}`);
    shape.setAttribute("fillcolor", ground);

    const box = within(shape, "txbxContent")[0]?.parentElement;
    let look = attribute(shape, "style");
    if ((box || shape.localName === "rect") && !isOff("stroked"))
      look += `;outline:1px solid ${colour("strokecolor")}`;
    if (box) {
      const inset = attribute(box, "inset").split(",");
      const [left, top, right, bottom] = INSET.map((usual, i) => inset[i]?.trim() || usual);
      look += `;padding:${top} ${right} ${bottom} ${left}`;
      if (/v-text-anchor:\s*middle/.test(look)) look += ";align-content:center";
      if (/v-text-anchor:\s*bottom/.test(look)) look += ";align-content:end";
      if (ground) look += `;background:${ground}`;
    } else if (!shape.querySelector("imagedata")) {
      look = look.replace(/z-index:(-?\d+)/, "z-index:calc($1 - 999999999)");
    }
    shape.setAttribute("style", look);
    // The reader draws words in no other shape.
    if (box && shape.localName !== "shape") this.change(shape, "shape");
  }

  private uncoverFormulas(): void {
    for (const both of this.all("sSubSup")) {
      const [base, below, above] = ["e", "sub", "sup"].map((name) => children(both, name)[0] ?? "");
      both.replaceWith(this.make("sSup", this.make("e", this.make("sSub", base!, below!)), above!));
    }
    for (const covered of this.all("acc, limUpp")) {
      const sign = children(children(covered, "accPr")[0], "chr");
      this.change(covered, "groupChr").prepend(this.make("groupChrPr", this.value("vertJc", "bot"), ...sign));
    }
    for (const framed of this.all("borderBox, phant")) this.change(framed, "box");
  }
}

/** `eq \f(1,2)` is 1/2. The innermost form is read first. */
function equation(code: string): string {
  let text = code.replace(/^\s*eq\b|\\\*\s*(?:"[^"]*"|\w+)/gi, "");
  for (let before = ""; before !== text; ) {
    before = text;
    text = text.replace(/\\(\w)[\\\w\s]*\(([^()]*)\)/g, (_, form: string, content: string) => {
      const parts = content.split(/[,;]/).map((part) => part.trim());
      const last = parts.pop()!;
      if (/f/i.test(form)) return `${parts}/${last}`;
      if (/r/i.test(form)) return `${raised(parts.join(""))}√${last}`;
      // One over the other: a word in a shape, or under its sound.
      if (/o/i.test(form) && parts.length > 0)
        return /^[○□△◇]$/.test(parts[0]!) ? `（${last}）` : `${last}（${parts}）`;
      return [...parts, last].join(" ");
    });
  }
  return text.trim();
}

/** Paper is measured in twentieths of a point, and a drawing in parts of them. */
const A4_WIDE = 11906;
const EMU = 635;

/** What stands behind the digits of a colour: "3853f" are so many of 65536 parts, and ".5" is half of it. */
function densityOf(opacity: string): string {
  const share = Number.parseFloat(opacity) / (opacity.endsWith("f") ? 65536 : 1);
  return share < 1
    ? Math.round(255 * share)
        .toString(16)
        .padStart(2, "0")
    : "";
}

/** How wide its edges are, each page says in variables. */
const AXES = [
  { axis: "horizontal", start: "left", end: "right", size: "width", paper: "100%" },
  { axis: "vertical", start: "top", end: "bottom", size: "height", paper: "var(--height)" },
];
const SHARES: Readonly<Record<string, number>> = { left: 0, top: 0, center: 0.5, right: 1, bottom: 1 };

/** From the edges of a text box to its words: left, top, right, bottom. */
const INSET = ["7.2pt", "3.6pt", "7.2pt", "3.6pt"];

const POINTS: Readonly<Record<string, number>> = { in: 72, cm: 28.35, mm: 2.835, px: 0.75 };

/** A measure from the style of an older drawing; within a group it has no unit. */
function points(shape: Element, name: string): number {
  const found = new RegExp(`(?:^|;)\\s*${name}:\\s*(-?[\\d.]+)([a-z]*)`).exec(attribute(shape, "style"));
  return found ? Number(found[1]) * (POINTS[found[2]!] ?? 1) : 0;
}
