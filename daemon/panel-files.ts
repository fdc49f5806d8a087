// The panel as it was built: everything in the folder dist beside this program, compressed once and kept.

import { readFile, stat } from "node:fs/promises";
import { join, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import { Answer, caching, refuse, typeOf } from "./answers";
import { decoded } from "./http";

const dist = resolve(import.meta.dirname, "../dist");

/** Most of the gain for a tenth of the time: somebody waits for the first page. */
const QUICKLY = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } };
const compressors = {
  br: (data: Buffer) => promisify(brotliCompress)(data, QUICKLY),
  gzip: promisify<Buffer, Buffer>(gzip),
};
const COMPRESSIBLE = /^text|json|javascript|svg/;

interface Kept {
  version: string;
  data: Buffer;
}
const kept = new Map<string, Kept>();

/** Answers a path with its file; none leads out of the panel's folder. A page may begin with something more. */
export async function panelFile(path: string, acceptedEncodings = "", begins = ""): Promise<Answer> {
  const file = join(dist, decoded(path));
  const type = typeOf(file);
  const encoding = COMPRESSIBLE.test(type)
    ? (["br", "gzip"] as const).find((name) => acceptedEncodings.includes(name))
    : undefined;
  const found = file.startsWith(dist + sep) ? await read(file, encoding, begins) : null;
  if (!found) throw refuse(404, "没有这一页");
  const { data, version } = found;
  return new Answer((request, response) => {
    const page = type.startsWith("text/html");
    response.setHeader("Cache-Control", page ? "no-store" : caching(request.url));
    response.setHeader("Vary", "Accept-Encoding");
    if (!page) response.setHeader("ETag", version);
    if (!page && request.headers["if-none-match"] === version) return response.writeHead(304).end();
    if (encoding) response.setHeader("Content-Encoding", encoding);
    response.writeHead(200, { "Content-Type": type, "Content-Length": data.length }).end(data);
  });
}

/** The file as it is now; a new build is noticed without a restart. */
async function read(
  file: string,
  encoding: keyof typeof compressors | undefined,
  begins: string,
): Promise<Kept | null> {
  const info = await stat(file).catch(() => null);
  if (!info?.isFile()) return null;
  const version = `"${info.mtimeMs}-${info.size}"`;
  const key = `${encoding}:${file}:${begins}`;
  const known = kept.get(key);
  if (known?.version === version) return known;
  const plain = await readFile(file);
  const data = begins ? Buffer.from(plain.toString().replace("<head>", () => `<head>${begins}`)) : plain;
  const fresh = { version, data: encoding ? await compressors[encoding](data) : data };
  kept.set(key, fresh);
  return fresh;
}
