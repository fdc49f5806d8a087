// PDF files, written from lines of text. Their Chinese font isn't part of them: the reader has to find one, and needs
// the tables that tell it which character is which.

/** A line at its place on the page, from the upper left corner in points, in a size. */
export type Line = readonly [x: number, y: number, text: string, size?: number];

const A4 = { width: 595, height: 842 };

export function pdf(pages: readonly (readonly Line[])[]): Buffer {
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, i) => `${6 + 2 * i} 0 R`).join(" ")}]>>`,
    "<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UTF16-H/DescendantFonts[4 0 R]>>",
    "<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>/FontDescriptor 5 0 R/DW 1000/W[1 95 500 814 939 500]>>",
    "<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[-25 -254 1000 880]/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 880/StemV 93>>",
  ];
  for (const lines of pages) {
    const text = lines
      .map(([x, y, words, size = 11]) => `BT/F1 ${size} Tf ${x} ${A4.height - y} Td<${utf16(words)}>Tj ET`)
      .join("\n");
    const content = objects.length + 2;
    objects.push(
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${A4.width} ${A4.height}]/Resources<</Font<</F1 3 0 R>>>>/Contents ${content} 0 R>>`,
      `<</Length ${text.length}>>stream\n${text}\nendstream`,
    );
  }
  let file = "%PDF-1.5\n";
  const places = objects.map((object, i) => {
    const place = file.length;
    file += `${i + 1} 0 obj${object}endobj\n`;
    return `${String(place).padStart(10, "0")} 00000 n \n`;
  });
  const size = objects.length + 1;
  return Buffer.from(
    `${file}xref\n0 ${size}\n0000000000 65535 f \n${places.join("")}trailer<</Size ${size}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF`,
    "latin1",
  );
}

const utf16 = (text: string): string => Buffer.from(text, "utf16le").swap16().toString("hex");
