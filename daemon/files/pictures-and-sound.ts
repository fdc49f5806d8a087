// Pictures and sound that a few lines can make. Photos and videos can't be made up: they lie in samples/.

import { deflateSync } from "node:zlib";
import { crc32 } from "./zip";

/**
 * Values should lie between 0 and 255. Fractions are cut off when stored, and anything outside
 * wraps round instead of stopping at the limit.
 */
type Colour = readonly [red: number, green: number, blue: number];

/** A PNG, its colour given for each point. */
export function png(width: number, height: number, colour: (x: number, y: number) => Colour): Buffer {
  // Each row starts with one byte for its filter, then three for each point. The buffer is zeroed,
  // and zero means no filter, so the loop only steps over that byte.
  const rows = Buffer.alloc(height * (1 + 3 * width));
  for (let y = 0, at = 0; y < height; y++) {
    at++;
    for (let x = 0; x < width; x++, at += 3) rows.set(colour(x, y), at);
  }
  const size = Buffer.alloc(8);
  size.writeUInt32BE(width, 0);
  size.writeUInt32BE(height, 4);
  const parts = [
    ["IHDR", Buffer.concat([size, Buffer.from([8, 2, 0, 0, 0])])],
    ["IDAT", deflateSync(rows)],
    ["IEND", Buffer.alloc(0)],
  ] as const;
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    ...parts.map(([kind, data]) => chunk(kind, data)),
  ]);
}

/**
 * The length counts the data alone, but the checksum covers the kind as well.
 */
function chunk(kind: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(kind), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

/**
 * Samples per second. With one channel of one byte each, it is also the number of bytes per
 * second.
 */
const RATE = 8000;

/** A soft tone. */
export function wav(seconds: number): Buffer {
  // 44 bytes, with dots holding the places for the numbers written below.
  const head = Buffer.from(`RIFF....WAVEfmt ${".".repeat(20)}data....`);
  const length = RATE * seconds;
  // The size of what follows this field: six seconds are 48,000 samples, so 48,036.
  head.writeUInt32LE(36 + length, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(RATE, 28);
  head.writeUInt16LE(1, 32);
  head.writeUInt16LE(8, 34);
  head.writeUInt32LE(length, 40);
  // Samples of 8 bits are unsigned with silence at 128, so the tone swings between 98 and 158.
  const tone = Uint8Array.from({ length }, (_, i) => 128 + 30 * Math.sin((i / RATE) * 2 * Math.PI * 330));
  return Buffer.concat([head, tone]);
}

/** Silence: frames of 36 ms that hold nothing. */
export function mp3(seconds: number): Buffer {
  const frame = Buffer.alloc(144);
  frame.set([0xff, 0xfb, 0x18, 0xc0]);
  // Rounded to whole frames: 30 seconds make 833. The array repeats one buffer, which `concat`
  // copies.
  return Buffer.concat(Array<Buffer>(Math.round(seconds / 0.036)).fill(frame));
}
