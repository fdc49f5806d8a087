// What an endpoint can answer besides plain JSON: another status, a refusal, the bytes of a file, a stream of
// events. An endpoint returns one of these, and the server writes it when it is time.

import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import { pipeline } from "node:stream";
import { disguised } from "./disguise";

/** An answer that knows how to write itself. */
export class Answer {
  constructor(readonly write: (request: IncomingMessage, response: ServerResponse) => void) {}
}

/** JSON with a status or headers of its own; an endpoint that needs neither simply returns its value. */
export function reply(status: number, value: unknown = {}, headers: OutgoingHttpHeaders = {}): Answer {
  return new Answer((_request, response) => {
    const body = JSON.stringify(disguised(value) ?? {});
    response.writeHead(status, {
      "Content-Type": "application/json",
      "Cache-Control": "no-store",
      ...headers,
    });
    response.end(body);
  });
}

/** Whatever an endpoint returned, as an answer. */
export const answerOf = (result: unknown): Answer => (result instanceof Answer ? result : reply(200, result));

/** The daemon has taken the work on and goes on with it. */
export const accepted = (value: unknown = {}): Answer => reply(202, value);

export class Refusal extends Error {
  constructor(
    readonly status: number,
    text: string,
    readonly more: object = {},
  ) {
    super(text);
  }
}

/** To be thrown: `throw refuse(409, "对方还没通过", { code: "not_accepted" })`. The owner reads the text. */
export const refuse = (status: number, text: string, more?: object): Refusal =>
  new Refusal(status, text, more);

/** A page that may run script: one of the panel's own, or an app's. */
export function page(markup: string): Answer {
  return new Answer((_request, response) => {
    response.writeHead(200, { "Content-Type": TYPES.html, "Cache-Control": "no-store" }).end(markup);
  });
}

const TYPES: Record<string, string> = {
  css: "text/css; charset=utf-8",
  csv: "text/csv; charset=utf-8",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  gif: "image/gif",
  html: "text/html; charset=utf-8",
  jpg: "image/jpeg",
  js: "text/javascript; charset=utf-8",
  json: "application/json",
  map: "application/json",
  md: "text/markdown; charset=utf-8",
  mjs: "text/javascript; charset=utf-8",
  mp3: "audio/mpeg",
  mp4: "video/mp4",
  pdf: "application/pdf",
  png: "image/png",
  svg: "image/svg+xml; charset=utf-8",
  txt: "text/plain; charset=utf-8",
  wasm: "application/wasm",
  wav: "audio/wav",
  webm: "video/webm",
  webmanifest: "application/manifest+json",
  webp: "image/webp",
  woff2: "font/woff2",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
};

export function typeOf(name: string): string {
  return TYPES[name.slice(name.lastIndexOf(".") + 1).toLowerCase()] ?? "application/octet-stream";
}

/** An address that carries a version always answers the same; any other is asked for again each time. */
export function caching(address = ""): string {
  return /[?&]v=[^&]|^\/chunks\//.test(address) ? "public, max-age=31536000, immutable" : "no-cache";
}

/** Bytes, or something that makes up any part of them when it is read. */
export interface Stored {
  readonly length: number;
  subarray(from: number, to: number): Uint8Array;
}

/**
 * The bytes of a file or picture. `dl=1` in the address asks for a download under the file's name (`attached` always is
 * one), and players ask for ranges.
 */
export function bytes(
  data: string | Stored,
  { name = "", type = typeOf(name), attached = false } = {},
): Answer {
  return new Answer((request, response) => {
    const whole = typeof data === "string" ? Buffer.from(data) : data;
    const address = request.url ?? "";
    response.setHeader("Content-Type", type);
    response.setHeader("Cache-Control", caching(address));
    response.setHeader("Accept-Ranges", "bytes");
    response.setHeader("X-Content-Type-Options", "nosniff");
    // A document that somebody sent must not run as a part of the panel when it is opened by its address.
    if (/html|xml/.test(type)) response.setHeader("Content-Security-Policy", "sandbox");
    if (attached || /[?&]dl=1(&|$)/.test(address))
      response.setHeader("Content-Disposition", attachment(name));

    const range = rangeOf(request.headers.range, whole.length);
    if (range === "none") {
      response.writeHead(416, { "Content-Range": `bytes */${whole.length}` }).end();
    } else if (range) {
      const [from, to] = range;
      response.setHeader("Content-Range", `bytes ${from}-${to}/${whole.length}`);
      response.writeHead(206, { "Content-Length": to - from + 1 });
      send(response, whole, from, to + 1);
    } else {
      response.writeHead(200, { "Content-Length": whole.length });
      send(response, whole, 0, whole.length);
    }
  });
}

const PIECE = 256 * 1024;

/** Piece by piece, as fast as they are taken. */
function send(response: ServerResponse, data: Stored, from: number, to: number): void {
  function* pieces() {
    for (let at = from; at < to; at += PIECE) yield data.subarray(at, Math.min(to, at + PIECE));
  }
  // Whoever asked may lose interest in the middle.
  pipeline(pieces, response, () => {});
}

function attachment(name: string): string {
  const encoded = encodeURIComponent(name).replace(
    /['()*]/g,
    (char) => `%${char.charCodeAt(0).toString(16)}`,
  );
  return `attachment; filename*=UTF-8''${encoded}`;
}

/** First and last byte of the range asked for; nothing when the whole file will do, "none" when it has none. */
function rangeOf(header: string | undefined, length: number): [number, number] | "none" | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (first === undefined || last === undefined || first + last === "") return undefined;
  const from = first === "" ? Math.max(0, length - Number(last)) : Number(first);
  const to = first === "" || last === "" ? length - 1 : Math.min(Number(last), length - 1);
  if (first !== "" && last !== "" && Number(last) < from) return undefined;
  return from > to ? "none" : [from, to];
}

/** Tells a follower what happened: a type and the fields that belong to it. */
export type Emit = (type: string, fields?: object) => void;
/** Begins to tell a follower what happens, and returns what ends it. */
export type Follow = (emit: Emit) => () => void;

/** Server-sent events, for as long as the panel listens. */
export function events(follow: Follow): Answer {
  return new Answer((_request, response) => {
    response.writeHead(200, { "Content-Type": "text/event-stream", "Cache-Control": "no-store" });
    response.flushHeaders();
    const end = follow((type, fields) => {
      response.write(`event: ${type}\ndata: ${JSON.stringify(disguised({ type, ...fields }))}\n\n`);
    });
    response.on("close", end);
  });
}
