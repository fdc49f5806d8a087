// How the viewer shows a file: its extension decides, except for old Word files, which are looked into.

import { byExtension, fvExt } from "../names";

const KINDS = byExtension({
  md: "md markdown",
  pdf: "pdf",
  image: "png jpg jpeg gif webp bmp",
  svg: "svg",
  html: "html htm",
  json: "json",
  csv: "csv tsv",
  docx: "docx",
  video: "mp4 m4v mov webm mkv",
  audio: "mp3 m4a wav aac flac ogg oga opus",
  doc: "doc",
  sheet: "xlsx xlsm xls ods",
  pptx: "pptx",
  text: "txt log yaml yml xml ini conf toml js ts go py sh css sql",
});

export type FileKind = NonNullable<ReturnType<typeof KINDS.get>> | "other";

export const fileViewKind = (name = ""): FileKind => KINDS.get(fvExt(name)) ?? "other";

/** Pictures and pages can be looked at more closely. */
export const canZoom = (kind: FileKind): boolean => kind === "image" || kind === "svg" || kind === "pdf";
