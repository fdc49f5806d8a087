// The libraries that read office documents and PDF files. The daemon serves them under /vendor/, and each is loaded
// with the first file that needs it.

import type * as Spreadsheets from "@e965/xlsx";
import type * as Word from "docx-preview";
import type Zip from "jszip";
import type * as Pdf from "pdfjs-dist";
import { version } from "pdfjs-dist/package.json";
import { inTime } from "../../core/asking";

/** Browsers keep the readers for ever: another version of them needs another number. */
const FV_OFFICE_V = "20261113";
const READERS = { JSZip: "zip", docx: "word", XLSX: "sheets" };

/** What the readers' scripts put on the window. */
interface Readers {
  JSZip: typeof Zip;
  docx: typeof Word;
  XLSX: typeof Spreadsheets;
}
const published = globalThis as unknown as Readers;

/** Browsers remember what couldn't be loaded, or still wait for it, so it is asked for by another address. */
let failures = 0;
const addressOf = (path: string, version: string): string =>
  `${path}?v=${version}${failures ? `&again=${failures}` : ""}`;

const scripts = new Map<string, Promise<void>>();

function runScript(path: string): Promise<void> {
  const known = scripts.get(path);
  if (known) return known;
  const script = document.createElement("script");
  script.src = addressOf(path, FV_OFFICE_V);
  const loading = new Promise<void>((done, failed) => {
    script.onload = () => done();
    script.onerror = () => failed(new Error(`load ${path}`));
  });
  const running = inTime(loading).catch((failure) => {
    // The next file asks again.
    scripts.delete(path);
    script.remove();
    failures++;
    throw failure;
  });
  scripts.set(path, running);
  document.head.append(script);
  return running;
}

/** A reader of office documents. */
export async function reader<N extends keyof Readers>(name: N): Promise<Readers[N]> {
  // Word documents are ZIP archives.
  if (name === "docx") await reader("JSZip");
  await runScript(`/vendor/office/${READERS[name]}.js`);
  return published[name];
}

/** Where the PDF library finds what single documents need: character maps, fonts, decoders of pictures. */
export const PDF_FOLDER = "/vendor/pdf/";

let pdf: Promise<typeof Pdf> | undefined;

export function pdfLibrary(): Promise<typeof Pdf> {
  pdf ??= inTime(loadPdfLibrary()).catch((failure) => {
    pdf = undefined;
    failures++;
    throw failure;
  });
  return pdf;
}

async function loadPdfLibrary(): Promise<typeof Pdf> {
  const library: typeof Pdf = await import(addressOf(`${PDF_FOLDER}pdf.mjs`, version));
  // The library never asks again for a worker that didn't come.
  const worker = addressOf(`${PDF_FOLDER}pdf.worker.mjs`, version);
  const answer = await fetch(worker);
  if (!answer.ok) throw new Error(`load ${worker}`);
  await answer.blob();
  library.GlobalWorkerOptions.workerSrc = worker;
  return library;
}
