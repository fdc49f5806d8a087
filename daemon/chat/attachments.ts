// Pictures and files of conversations: those that the panel sends are kept in memory, those of the sample data
// are drawn when somebody looks at them.

import { type Answer, bytes, refuse, typeOf } from "../answers";
import { likeness } from "../files/data";

/** A picture or file as the panel sends it: its name and its bytes in base64. */
export interface Sent {
  name: string;
  data: string;
}

const kept = new Map<string, { name: string; data: Buffer }>();

export const isPicture = (name: string): boolean => typeOf(name).startsWith("image/");

export function keep({ name, data }: Sent): { id: string; name: string; size: number } {
  const id = `a${kept.size + 1}`;
  const content = Buffer.from(data, "base64");
  kept.set(id, { name, data: content });
  return { id, name, size: content.length };
}

export function keepPicture(sent: Sent): ReturnType<typeof keep> & { w?: number; h?: number } {
  const picture = keep(sent);
  return { ...picture, ...measure(kept.get(picture.id)!.data) };
}

/** What an attachment's address answers; a file of the sample data is written from its name. */
export function attachment(id: string, name = ""): Answer {
  const sample = /^photo-(\d+)x(\d+)-(\d+)$/.exec(id);
  if (sample) {
    const [, w = 0, h = 0, scene = 0] = sample.map(Number);
    return bytes(photo(w, h, scene), { name: samplePhoto(w, h, scene).name.replace("jpg", "svg") });
  }
  const file = kept.get(id);
  if (file) return bytes(file.data, { name: file.name });
  if (id.startsWith("file-")) return bytes(likeness(name) ?? `${name}\n\n这是一份示例文件。\n`, { name });
  throw refuse(404, "没有这个附件");
}

/** Width and height from the picture's first bytes; nothing for a format that hides them deeper. */
function measure(data: Buffer): { w: number; h: number } | undefined {
  if (data.length > 24 && data.toString("latin1", 1, 4) === "PNG")
    return { w: data.readUInt32BE(16), h: data.readUInt32BE(20) };
  if (data.length > 10 && data.toString("latin1", 0, 3) === "GIF")
    return { w: data.readUInt16LE(6), h: data.readUInt16LE(8) };
  if (data.length > 4 && data.readUInt16BE(0) === 0xffd8) return measureJpeg(data);
  return undefined;
}

function measureJpeg(data: Buffer): { w: number; h: number } | undefined {
  let lies = false;
  for (let at = 2; at + 9 < data.length; at += 2 + data.readUInt16BE(at + 2)) {
    const marker = data[at + 1]!;
    if (marker === 0xe1) lies ||= liesOnItsSide(data.subarray(at + 10, at + 2 + data.readUInt16BE(at + 2)));
    const beginsFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (!beginsFrame) continue;
    const [h, w] = [data.readUInt16BE(at + 5), data.readUInt16BE(at + 7)];
    return lies ? { w: h, h: w } : { w, h };
  }
  return undefined;
}

const ORIENTATION = 0x112;

/** Phones save each photo as their sensor lies, and note how to turn it. */
function liesOnItsSide(notes: Buffer): boolean {
  const order = notes.toString("latin1", 0, 2);
  if (notes.length < 10 || !/^(?:II|MM)$/.test(order)) return false;
  const number = (at: number) => (order === "II" ? notes.readUInt16LE(at) : notes.readUInt16BE(at));
  // The notes begin where their head says; phones put them right behind it.
  for (let i = 0, at = 10; i < number(8) && at + 12 <= notes.length; i++, at += 12)
    if (number(at) === ORIENTATION) return number(at + 8) >= 5;
  return false;
}

/** An `images` entry of the sample data: a landscape of any shape, the same for the same number. */
export function samplePhoto(w: number, h: number, scene: number, name = `IMG_${4100 + scene}.jpg`) {
  return { id: `photo-${w}x${h}-${scene}`, name, w, h };
}

const SKIES = [
  ["#bfd9d2", "#5f8d84", "#3f6b66"],
  ["#f3dfae", "#c49a5a", "#8a6431"],
  ["#d9d3ea", "#8b7bab", "#55486f"],
  ["#f2c9b4", "#c15937", "#7c3a24"],
  ["#cfe0ee", "#6a8caf", "#3d587a"],
] as const;

/** A sky, a sun and two hills. */
function photo(w: number, h: number, scene: number): string {
  const [light, middle, dark] = SKIES[scene % SKIES.length]!;
  const hill = (height: number, lean: number) =>
    `M0 ${h} V${h * height} C${w * 0.3} ${h * (height - lean)} ${w * 0.6} ${h * (height + lean)} ${w} ${h * (height - lean / 2)} V${h} Z`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}">
<linearGradient id="sky" x2="0" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${middle}"/></linearGradient>
<rect width="${w}" height="${h}" fill="url(#sky)"/>
<circle cx="${w * (0.2 + ((scene * 7) % 6) / 10)}" cy="${h * 0.3}" r="${Math.min(w, h) * 0.1}" fill="#fff" opacity=".75"/>
<path d="${hill(0.6, 0.12)}" fill="${dark}" opacity=".45"/><path d="${hill(0.78, -0.08)}" fill="${dark}" opacity=".8"/>
</svg>`;
}
