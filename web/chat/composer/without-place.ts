// Phones write into each photo where it was taken, often at home. Friends and groups get it without that.

/** What a photo (JPEG) begins with. */
const PHOTO = "255,216";
/** Where the notes in it begin, with the order of their bytes. A smaller picture inside it may have notes of its own. */
const NOTES = /Exif\0\0(?:(II\*\0)|MM\0\*)/g;
const MARK = "Exif\0\0".length;
const PLACE = 0x8825;
/** How long a value is, by its type. */
const LENGTHS = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];

/** All else stays as it is, also how the photo is turned. */
export async function withoutPlace(file: Blob): Promise<Blob> {
  // A film may be too large to be read twice.
  if (String(new Uint8Array(await file.slice(0, 2).arrayBuffer())) !== PHOTO) return file;
  const photo = await file.arrayBuffer();
  for (const { index, 1: isLittle } of new TextDecoder("latin1").decode(photo).matchAll(NOTES)) {
    try {
      erasePlace(new DataView(photo, index! + MARK), isLittle !== undefined);
    } catch {
      // They lead out of the photo, where nobody else can follow them either.
    }
  }
  return new Blob([photo]);
}

function erasePlace(notes: DataView, isLittle: boolean): void {
  const short = (at: number) => notes.getUint16(at, isLittle);
  const long = (at: number) => notes.getUint32(at, isLittle);
  const bytes = new Uint8Array(notes.buffer, notes.byteOffset);
  const entriesOf = (list: number) => Array.from({ length: short(list) }, (_, i) => list + 2 + 12 * i);

  const place = entriesOf(long(4)).find((entry) => short(entry) === PLACE);
  if (!place) return;
  const list = long(place + 8);
  const entries = entriesOf(list);
  for (const entry of entries) {
    const length = LENGTHS[short(entry + 2)]! * long(entry + 4);
    // What is longer than four bytes lies elsewhere.
    if (length > 4) bytes.fill(0, long(entry + 8), long(entry + 8) + length);
  }
  bytes.fill(0, list, list + 2 + 12 * entries.length);
}
