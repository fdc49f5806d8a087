// What a composer takes: how many attachments, how large, and which of them count as pictures. The daemon holds every
// message to the same limits; the panel checks them first, so that the owner hears of it before sending.

const MIB = 1024 * 1024;

export interface AttLimits {
  /** Only what every model can look at counts as a picture; all else is sent as files. */
  readonly visionImg: boolean;
  readonly maxCount: number;
  /** The largest single attachment, and all of them together. */
  readonly maxBytes: number;
  readonly maxTotal: number;
  /** The largest single picture that a model looks at, and all of them together. */
  readonly maxImgBytes?: number;
  readonly maxImgTotal?: number;
}

const TO_VOZUD: AttLimits = {
  visionImg: true,
  maxCount: 6,
  maxBytes: 50 * MIB,
  maxTotal: 100 * MIB,
  maxImgBytes: 10 * MIB,
  maxImgTotal: 30 * MIB,
};
const TO_PEOPLE: AttLimits = { visionImg: false, maxCount: 6, maxBytes: 10 * MIB, maxTotal: 30 * MIB };

/** The limits of a composer: friends and groups have keys such as `p:<fingerprint>` and, on the phone, `mg:<gid>`. */
export const chatAttOpts = (key: string): AttLimits => (/^m?[pg]:/.test(key) ? TO_PEOPLE : TO_VOZUD);

export const CHAT_IMG_MIMES = ["image/png", "image/jpeg", "image/webp", "image/gif"];
const CHAT_VISION_IMAGE_EXTS = /\.(png|jpe?g|gif|webp)$/i;
const CHAT_ATT_IMAGE_EXTS = /\.(png|jpe?g|gif|webp|bmp)$/i;

/** Whether friends and groups see this file as a picture; the daemon labels attachments by the same rule. */
export const chatAttIsImageName = (name: string): boolean => CHAT_ATT_IMAGE_EXTS.test(name);

export function countsAsPicture(limits: AttLimits, type: string, name: string): boolean {
  return isModelPicture(type) || (limits.visionImg ? CHAT_VISION_IMAGE_EXTS : CHAT_ATT_IMAGE_EXTS).test(name);
}

const isModelPicture = (type: string) => CHAT_IMG_MIMES.includes(type.toLowerCase());

interface Sized {
  readonly size: number;
  readonly image: boolean;
}

const sizeOf = (items: readonly Sized[]) => items.reduce((sum, { size }) => sum + size, 0);

export interface Refusal {
  /** The sentence for the owner, with its `{placeholders}` beside it. */
  readonly why: string;
  readonly vars?: Record<string, string | number>;
  /** No further file can join either. */
  readonly full?: boolean;
}

/** Why a file can't join the ones that wait already. */
export function refusalOf(file: File, waiting: readonly Sized[], limits: AttLimits): Refusal | null {
  const { maxCount, maxBytes, maxTotal } = limits;
  const maxImgBytes = isModelPicture(file.type) ? limits.maxImgBytes : undefined;
  const maxImgTotal = isModelPicture(file.type) ? limits.maxImgTotal : undefined;
  const cap = maxImgBytes ?? maxBytes;
  const pictures = waiting.filter(({ image }) => image);

  if (file.size === 0) return { why: "{name}是空的" };
  if (waiting.length >= maxCount)
    return { why: "一次最多 {count} 个", vars: { count: maxCount }, full: true };
  if (file.size > cap) {
    const vars = { size: chatImgFmtSize(file.size), cap: chatImgFmtSize(cap) };
    return { why: maxImgBytes ? "{name} {size}，超过单张 {cap}" : "{name} {size}，超过单个 {cap}", vars };
  }
  if (sizeOf(waiting) + file.size > maxTotal)
    return { why: "加起来超过 {total} 了", vars: { total: chatImgFmtSize(maxTotal) }, full: true };
  if (maxImgTotal && sizeOf(pictures) + file.size > maxImgTotal)
    return { why: "图片加起来超过 {total} 了", vars: { total: chatImgFmtSize(maxImgTotal) }, full: true };
  return null;
}

/** "3.4MB", below that "12KB". */
export function chatImgFmtSize(bytes: number): string {
  return bytes >= MIB ? `${(bytes / MIB).toFixed(1)}MB` : `${Math.max(1, Math.round(bytes / 1024))}KB`;
}
