// Codes that phones read: drawn for whatever page shows one, and read for a phone that can't do it by itself.

import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { encodeQR } from "qr";
import { prepareZXingModule, readBarcodes } from "zxing-wasm/reader";
import wasm from "zxing-wasm/reader/zxing_reader.wasm";
import { bytes, fields, get, post, refuse } from "./http";

/** A text as a drawing. Pages put it on white, which is a part of the code. */
export const qrCode = (text: string): string => encodeQR(text, "svg", { ecc: "medium", border: 2 });

get("/api/qr.svg", ({ query }) => bytes(qrCode(query.get("text") ?? ""), { name: "qr.svg" }));

let ready: Promise<unknown> | undefined;

async function prepareReader(): Promise<void> {
  const { buffer } = new Uint8Array(await readFile(join(import.meta.dirname, wasm)));
  await prepareZXingModule({ overrides: { wasmBinary: buffer }, fireImmediately: true });
}

post("/api/qr/decode", async ({ body }) => {
  const { image } = fields(body, { image: "" });
  const [, data] = /^data:image\/[\w.+-]+;base64,(.+)$/.exec(image) ?? [];
  if (!data) throw refuse(400, "这不是图片");
  await (ready ??= prepareReader());
  const [code] = await readBarcodes(Buffer.from(data, "base64"), { formats: ["QRCode"] });
  return { text: code?.text ?? "" };
});
