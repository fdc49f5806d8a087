// The parts of an office document: a ZIP archive of XML files and pictures that refer to each other.

import type Zip from "jszip";
import { pathFrom } from "../addresses";
import { byExtension, fvExt } from "../names";

const RELATIONSHIPS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

/** The pictures that browsers draw. */
const PICTURES = byExtension({
  "image/png": "png",
  "image/jpeg": "jpg jpeg",
  "image/gif": "gif",
  "image/bmp": "bmp",
  "image/webp": "webp",
  "image/svg+xml": "svg",
});

export const pictureType = (path: string): string | undefined => PICTURES.get(fvExt(path));

/** One part of the file; nothing when it is missing or broken. */
export async function xmlOf(parts: Zip, path: string): Promise<Document | null> {
  const text = await parts.file(path)?.async("text");
  if (text === undefined) return null;
  const xml = new DOMParser().parseFromString(text, "application/xml");
  return within(xml, "parsererror").length > 0 ? null : xml;
}

/** The parts that another one refers to, by the names it uses for them. What lies outside the file is never fetched. */
export async function targetsOf(parts: Zip, path: string): Promise<Map<string, string>> {
  const [, folder = "", name = ""] = /^(.*?)([^/]*)$/s.exec(path)!;
  const relations = await xmlOf(parts, `${folder}_rels/${name}.rels`);
  const inside = relations
    ? within(relations, "Relationship").filter(
        (relation) => relation.getAttribute("TargetMode") !== "External",
      )
    : [];
  return new Map(
    inside.map((relation) => [
      relation.getAttribute("Id") ?? "",
      pathFrom(folder, relation.getAttribute("Target") ?? ""),
    ]),
  );
}

/** Names in these files carry prefixes that every program chooses for itself. */
export const children = (parent: Element | undefined, name: string): Element[] =>
  [...(parent?.children ?? [])].filter(({ localName }) => localName === name);
export const within = (tree: Element | Document, name: string): Element[] => [
  ...tree.getElementsByTagNameNS("*", name),
];
/** An attribute, whatever prefix the document gives it. */
export const attribute = (element: Element | null | undefined, name = "val"): string =>
  [...(element?.attributes ?? [])].find(({ localName }) => localName === name)?.value ?? "";
export const reference = (element: Element | undefined, name: string): string =>
  element?.getAttributeNS(RELATIONSHIPS, name) ?? "";
