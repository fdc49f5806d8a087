// The daemon's side of a WebSocket: the handshake, text and binary messages either way, ping and close.
//
//   get("/api/agent/term", ({ query }) => socket((peer) => {
//     peer.onMessage = (keys) => type(query.get("id"), keys);
//     peer.onClose = follow((text) => peer.send(text));
//   }));

import { createHash } from "node:crypto";
import { type IncomingMessage, type Server, ServerResponse } from "node:http";
import type { Socket } from "node:net";
import { Answer, type Emit, refuse } from "./answers";
import { record } from "./controls";
import { disguised, undisguised } from "./disguise";

const TEXT = 1;
const BINARY = 2;
const CLOSE = 8;
const PING = 9;
const PONG = 10;

const NORMAL = 1000;
const PROTOCOL_ERROR = 1002;
const TOO_BIG = 1009;
const FAILED = 1011;
const LONGEST = 16 * 1024 * 1024;

/** The panel's end of the line. */
export class Peer {
  /** Gets text as a string and binary messages as bytes. */
  onMessage: (message: string | Buffer) => void = () => {};
  /** Runs once, whoever hangs up. */
  onClose: () => void = () => {};

  private received: Buffer = Buffer.alloc(0);
  private parts: Buffer[] = [];
  private kind = TEXT;
  private closing = false;

  constructor(
    private readonly line: Socket,
    private readonly address: string,
  ) {
    line.on("data", (data: Buffer) => {
      this.received = Buffer.concat([this.received, data]);
      while (!this.closing && this.readFrame());
    });
    line.on("end", () => line.end());
    line.on("close", () => this.onClose());
  }

  send(message: string | Uint8Array): void {
    this.write(typeof message === "string" ? TEXT : BINARY, Buffer.from(message));
  }

  /** Sends an event as JSON, the way `events` does over HTTP. */
  readonly emit: Emit = (type, fields) => this.send(JSON.stringify(disguised({ type, ...fields })));

  close(code = NORMAL): void {
    if (this.closing) return;
    const reason = Buffer.alloc(2);
    reason.writeUInt16BE(code);
    this.write(CLOSE, reason);
    this.closing = true;
    this.line.end();
  }

  private write(kind: number, data: Buffer): void {
    if (this.closing || !this.line.writable) return;
    const head = Buffer.alloc(data.length < 126 ? 2 : data.length < 0x10000 ? 4 : 10);
    head[0] = 0x80 | kind;
    head[1] = head.length === 2 ? data.length : head.length === 4 ? 126 : 127;
    if (head.length === 4) head.writeUInt16BE(data.length, 2);
    if (head.length === 10) head.writeBigUInt64BE(BigInt(data.length), 2);
    this.line.write(Buffer.concat([head, data]));
  }

  /** Takes one whole frame from what has arrived; false when there is none yet. */
  private readFrame(): boolean {
    const data = this.received;
    if (data.length < 2) return false;
    const short = data[1]! & 0x7f;
    const masked = (data[1]! & 0x80) !== 0;
    const maskAt = short < 126 ? 2 : short === 126 ? 4 : 10;
    if (data.length < maskAt + 4) return false;
    const length =
      short < 126 ? short : short === 126 ? data.readUInt16BE(2) : Number(data.readBigUInt64BE(2));
    if (!masked || length > LONGEST) {
      this.close(masked ? TOO_BIG : PROTOCOL_ERROR);
      return false;
    }
    const from = maskAt + 4;
    if (data.length < from + length) return false;
    const payload = Buffer.from(data.subarray(from, from + length));
    for (let i = 0; i < length; i++) payload[i]! ^= data[maskAt + (i & 3)]!;
    this.received = data.subarray(from + length);
    this.take(data[0]! & 0x0f, (data[0]! & 0x80) !== 0, payload);
    return true;
  }

  private take(kind: number, last: boolean, payload: Buffer): void {
    if (kind === CLOSE) return this.close();
    if (kind === PING) return this.write(PONG, payload);
    if (kind === PONG) return;
    if (kind !== 0) this.kind = kind;
    this.parts.push(payload);
    if (!last) return;
    const whole = Buffer.concat(this.parts);
    this.parts = [];
    const message = this.kind === TEXT ? undisguised(whole.toString()) : whole;
    record("SOCKET", this.address, message);
    this.attempt(() => this.onMessage(message));
  }

  /** Whatever goes wrong with one line ends that line, not the daemon. */
  attempt(run: () => void): void {
    try {
      run();
    } catch (failure) {
      console.error(`${this.address}:`, failure);
      this.close(FAILED);
    }
  }
}

/** Opens the line when the panel asked for a WebSocket. */
export function socket(use: (peer: Peer) => void): Answer {
  return new Answer((request, response) => {
    const key = request.headers["sec-websocket-key"];
    const line = response.socket;
    if (!key || !line || request.headers.upgrade?.toLowerCase() !== "websocket") {
      throw refuse(426, "这个地址只接 WebSocket");
    }
    response.detachSocket(line);
    const accept = createHash("sha1").update(`${key}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`).digest("base64");
    line.write(
      `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
    );
    const peer = new Peer(line, request.url!);
    peer.attempt(() => use(peer));
  });
}

/** Hands requests for a WebSocket to the same function as all others, so that it can refuse them like all others. */
export function acceptSockets(
  server: Server,
  serve: (request: IncomingMessage, response: ServerResponse) => void,
): void {
  server.on("upgrade", (request, line: Socket, head) => {
    line.on("error", () => line.destroy());
    line.unshift(head);
    const response = new ServerResponse(request);
    response.assignSocket(line);
    response.on("finish", () => line.end());
    serve(request, response);
  });
}
