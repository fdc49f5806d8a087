// Office documents, written from a few words each.

import { zip } from "./zip";

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
/**
 * The start of the namespace names below. Readers compare them as strings and don't fetch them, so
 * each has to be exact to the letter.
 */
const OFFICE = "http://schemas.openxmlformats.org";
/**
 * Needed in two roles: as the namespace behind the `r:` prefix, and as the beginning of each
 * relationship's type, to which `relations` adds the kind.
 */
const RELATIONS = `${OFFICE}/officeDocument/2006/relationships`;
/**
 * Prefixes have to be declared in each XML part that uses them, so this goes into the root element
 * of documents, workbooks, sheets, presentations and slides.
 */
const NAMES = `xmlns:r="${RELATIONS}" xmlns:a="${OFFICE}/drawingml/2006/main" xmlns:pic="${OFFICE}/drawingml/2006/picture"`;

/**
 * Makes text fit for element content and for attributes in double quotes: "R&D" becomes "R&#38;D".
 * It is a single pass, so the ampersands it puts in are not replaced again. Apostrophes stay, so
 * the result doesn't belong in single quotes.
 */
export const xml = (text: string): string => text.replace(/[&<>"]/g, (char) => `&#${char.charCodeAt(0)};`);

/**
 * The id is what `r:id` or `r:embed` in the XML refers to, and has to be unique within one list.
 * `outside` marks a target that is an address and not a part of the package.
 */
type Relation = readonly [id: string, kind: string, target: string, outside?: boolean];

/**
 * Targets are relative to the folder of the part that the list belongs to: "media/1.jpg" in the
 * list of word/document.xml means word/media/1.jpg.
 */
const relations = (...all: Relation[]): string =>
  `${HEAD}<Relationships xmlns="${OFFICE}/package/2006/relationships">${all
    .map(
      ([id, kind, target, outside]) =>
        `<Relationship Id="${id}" Type="${RELATIONS}/${kind}" Target="${xml(target)}"${outside ? ' TargetMode="External"' : ""}/>`,
    )
    .join("")}</Relationships>`;

/** The parts that every document has, for one whose main part is of this type. */
const frame = (main: string, type: string) => ({
  "[Content_Types].xml": `${HEAD}<Types xmlns="${OFFICE}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Default Extension="jpg" ContentType="image/jpeg"/><Default Extension="html" ContentType="text/html"/><Override PartName="/${main}" ContentType="application/vnd.openxmlformats-officedocument.${type}.main+xml"/></Types>`,
  "_rels/.rels": relations(["rId1", "officeDocument", main]),
});

/**
 * Rows of cells. Only `xlsx` keeps the difference between numbers and text; `docx` and `pptx` turn
 * each cell into a string.
 */
export type Table = readonly (readonly (string | number)[])[];

/** A part of a Word document: a paragraph with a style, a link, a table, a picture, a new page, or XML as it is. */
export type WordPart =
  | string
  | { readonly title: string; readonly level?: number; readonly bookmark?: string }
  | { readonly link: string; readonly to: string }
  | { readonly table: Table }
  | { readonly picture: Uint8Array }
  | { readonly page: true }
  | { readonly raw: string };

/** In twentieths of a point: A4. */
const PAPER =
  '<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720"/></w:sectPr>';

/**
 * Parts become XML in their order, and links and pictures register their relationships on the way.
 * `more` holds extra files by name, which are put under word/ and related as chunks. Their
 * extension has to be one that `frame` declares a content type for, such as html.
 */
export function docx(parts: readonly WordPart[], more: Readonly<Record<string, string>> = {}): Buffer {
  const related: Relation[] = [];
  const pictures: Record<string, Uint8Array> = {};
  // Hands out ids in order of use. The rental contract shows it: its link to "#seven" takes none,
  // the picture gets rId1 and the outside link rId2.
  const relate = (kind: string, target: string, outside = false) => {
    related.push([`rId${related.length + 1}`, kind, target, outside]);
    return `rId${related.length}`;
  };
  // `look` is put in as XML, unescaped, while the text is escaped. Without `xml:space`, Word would
  // drop blanks at either end of the text.
  const run = (text: string, look = "") =>
    `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${xml(text)}</w:t></w:r>`;
  const written = (part: WordPart): string => {
    // Has to come first: `in` throws on a string. The checks after it each rule out one kind,
    // until only a picture is left.
    if (typeof part === "string") return `<w:p><w:pPr><w:spacing w:after="160"/></w:pPr>${run(part)}</w:p>`;
    if ("raw" in part) return part.raw;
    if ("page" in part) return '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
    if ("title" in part) {
      // The mark is an empty range just before the title. A link reaches it when its `to` is "#"
      // plus the same name, as "#seven" does for "seven".
      const mark = part.bookmark
        ? `<w:bookmarkStart w:id="1" w:name="${part.bookmark}"/><w:bookmarkEnd w:id="1"/>`
        : "";
      // Sizes are in half points: a title without a level gets 40, which is 20 points, and level 1
      // gets 30, which is 15.
      const look = `<w:b/><w:color w:val="2A6464"/><w:sz w:val="${40 - 10 * (part.level ?? 0)}"/>`;
      return `<w:p><w:pPr><w:spacing w:before="240" w:after="160"/></w:pPr>${mark}${run(part.title, look)}</w:p>`;
    }
    if ("link" in part) {
      // A target with "#" is a bookmark in the same document and needs only its name. Anything
      // else must go through a relationship, since the XML can't hold the address itself.
      const to = part.to.startsWith("#")
        ? `w:anchor="${xml(part.to.slice(1))}"`
        : `r:id="${relate("hyperlink", part.to, true)}"`;
      return `<w:p><w:hyperlink ${to}>${run(part.link, '<w:u w:val="single"/>')}</w:hyperlink></w:p>`;
    }
    if ("table" in part) {
      const border = ["top", "left", "bottom", "right", "insideH", "insideV"]
        .map((side) => `<w:${side} w:val="single" w:sz="4" w:color="BFB9A6"/>`)
        .join("");
      const rows = part.table.map(
        (row) => `<w:tr>${row.map((cell) => `<w:tc><w:p>${run(String(cell))}</w:p></w:tc>`).join("")}</w:tr>`,
      );
      // A width in `pct` counts fiftieths of a percent, so 5000 is the full width of the text.
      return `<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${border}</w:tblBorders></w:tblPr>${rows.join("")}</w:tbl>`;
    }
    // The number comes from the pictures so far, so it has to be taken before this one is added.
    // The relationship uses the name without "word/", the archive the name with it.
    const name = `media/${Object.keys(pictures).length + 1}.jpg`;
    pictures[`word/${name}`] = part.picture;
    // In units of 360,000 to the centimetre, about 13.3 by 8.9 cm. The frame is 3:2 whatever the
    // picture's own shape.
    const extent = 'cx="4800000" cy="3200000"';
    return `<w:p><w:r><w:drawing><wp:inline><wp:extent ${extent}/><a:graphic><a:graphicData uri="${OFFICE}/drawingml/2006/picture"><pic:pic><pic:blipFill><a:blip r:embed="${relate("image", name)}"/></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extent}/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`;
  };
  // Must run before the archive is put together, because writing the parts is what fills `related`
  // and `pictures`.
  const body = parts.map(written).join("");
  // Comes after the body, so these ids follow those of links and pictures. XML in a `raw` part
  // that refers to one has to count on that: with no links or pictures before it, the first file
  // is rId1.
  for (const name of Object.keys(more)) relate("aFChunk", name);
  return zip({
    ...frame("word/document.xml", "wordprocessingml.document"),
    "word/document.xml": `${HEAD}<w:document xmlns:w="${OFFICE}/wordprocessingml/2006/main" xmlns:wp="${OFFICE}/drawingml/2006/wordprocessingDrawing" xmlns:v="urn:schemas-microsoft-com:vml" ${NAMES}><w:body>${body}${PAPER}</w:body></w:document>`,
    "word/_rels/document.xml.rels": relations(...related),
    ...pictures,
    ...Object.fromEntries(Object.entries(more).map(([name, text]) => [`word/${name}`, text])),
  });
}

/**
 * A sheet's position ties everything together: the second name gets sheetId 2 and rId2, and its
 * rows are in xl/2.xml. A table without rows still makes a valid, empty sheet.
 */
export function xlsx(sheets: Readonly<Record<string, Table>>): Buffer {
  // Text is written inside its cell, which spares the workbook a separate part for shared strings.
  // Cells carry no address, so they are placed by their order in the row.
  const cell = (value: string | number) =>
    typeof value === "number"
      ? `<c><v>${value}</v></c>`
      : `<c t="inlineStr"><is><t xml:space="preserve">${xml(value)}</t></is></c>`;
  const main = `xmlns="${OFFICE}/spreadsheetml/2006/main" ${NAMES}`;
  const names = Object.keys(sheets);
  const pages = Object.values(sheets).map((rows, i) => {
    const data = rows.map((row) => `<row>${row.map(cell).join("")}</row>`).join("");
    return [`xl/${i + 1}.xml`, `${HEAD}<worksheet ${main}><sheetData>${data}</sheetData></worksheet>`];
  });
  const list = names.map((name, i) => `<sheet name="${xml(name)}" sheetId="${i + 1}" r:id="rId${i + 1}"/>`);
  return zip({
    ...frame("xl/workbook.xml", "spreadsheetml.sheet"),
    "xl/workbook.xml": `${HEAD}<workbook ${main}><sheets>${list.join("")}</sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relations(
      ...names.map((_, i): Relation => [`rId${i + 1}`, "worksheet", `${i + 1}.xml`]),
    ),
    ...Object.fromEntries(pages),
  });
}

export interface Slide {
  readonly title: string;
  /** Each blank in front of a line puts it one level deeper. */
  readonly lines?: readonly string[];
  readonly table?: Table;
  readonly picture?: Uint8Array;
  /** XML as it is. */
  readonly raw?: string;
}

export function pptx(slides: readonly Slide[]): Buffer {
  const paragraph = (text: string, level = 0) =>
    `<a:p><a:pPr lvl="${level}"/><a:r><a:t>${xml(text)}</a:t></a:r></a:p>`;
  // `kind` follows the tag's name directly, so it is either empty or starts with a blank, as '
  // type="title"' does.
  const shape = (kind: string, text: string) =>
    `<p:sp><p:nvSpPr><p:nvPr><p:ph${kind}/></p:nvPr></p:nvSpPr><p:txBody>${text}</p:txBody></p:sp>`;
  const written = ({ title, lines = [], table, picture, raw = "" }: Slide) => {
    // Leading blanks are counted and then removed: " 为什么" has 4 characters, 3 without the blank,
    // so it goes to level 1.
    const texts = lines.map((line) => paragraph(line.trim(), line.length - line.trimStart().length));
    const cells = table?.map(
      (row) =>
        `<a:tr>${row.map((cell) => `<a:tc><a:txBody>${paragraph(String(cell))}</a:txBody></a:tc>`).join("")}</a:tr>`,
    );
    // The picture is always rId1, because it is the only relationship a slide can have. The list
    // written for the slide further down has to use the same id.
    return `${HEAD}<p:sld xmlns:p="${OFFICE}/presentationml/2006/main" ${NAMES}><p:cSld><p:spTree>${shape(' type="title"', paragraph(title))}${
      texts.length > 0 ? `<p:grpSp>${shape("", texts.join(""))}</p:grpSp>` : ""
    }${cells ? `<p:graphicFrame><a:graphic><a:graphicData><a:tbl>${cells.join("")}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>` : ""}${
      picture ? '<p:pic><p:blipFill><a:blip r:embed="rId1"/></p:blipFill></p:pic>' : ""
    }${raw}</p:spTree></p:cSld></p:sld>`;
  };
  // Programs number the parts as slides were made, not as they are shown: here backwards.
  const part = (i: number) => `slides/slide${slides.length - i}.xml`;
  // Slide ids may not be below 256. The order of this list is the order in which slides are shown,
  // whatever their files are called.
  const ids = slides.map((_, i) => `<p:sldId id="${256 + i}" r:id="rId${i + 1}"/>`).join("");
  // Two countings meet here. With three slides, the last one shown has i = 2: its XML is
  // slide1.xml and so is its list of relationships, but its picture is media/2.jpg. Slides without
  // a picture get neither list nor picture.
  return zip({
    ...frame("ppt/presentation.xml", "presentationml.presentation"),
    "ppt/presentation.xml": `${HEAD}<p:presentation xmlns:p="${OFFICE}/presentationml/2006/main" ${NAMES}><p:sldIdLst>${ids}</p:sldIdLst></p:presentation>`,
    "ppt/_rels/presentation.xml.rels": relations(
      ...slides.map((_, i): Relation => [`rId${i + 1}`, "slide", part(i)]),
    ),
    ...Object.fromEntries(slides.map((slide, i) => [`ppt/${part(i)}`, written(slide)])),
    ...Object.fromEntries(
      slides.flatMap(({ picture }, i) =>
        picture
          ? [
              [
                `ppt/slides/_rels/slide${slides.length - i}.xml.rels`,
                relations(["rId1", "image", `../media/${i}.jpg`]),
              ],
              [`ppt/media/${i}.jpg`, picture],
            ]
          : [],
      ),
    ),
  });
}
