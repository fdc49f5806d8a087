// What a file of an organization is called on the owner's machine. The node proposes a name; it never becomes a path.

/** Reads the value of a `Content-Disposition` header. */
export function organizationResourceFilename(disposition: string | null): string {
  const header = disposition ?? "";
  const name = (extendedName(header) ?? plainName(header)).replace(/[\\/\0-\x1f\x7f]/g, "_").trim();
  return ["", ".", ".."].includes(name) ? "resource" : name;
}

/** The form for names with letters beyond ASCII: `filename*=UTF-8''%E6%8A%A5%E5%91%8A.pdf`. */
function extendedName(header: string): string | undefined {
  const [, encoded] = /(?:^|;)\s*filename\*\s*=\s*utf-8''([^;]*)/i.exec(header) ?? [];
  try {
    return encoded === undefined ? undefined : decodeURIComponent(encoded.trim());
  } catch {
    return undefined;
  }
}

function plainName(header: string): string {
  const [, quoted, bare] = /(?:^|;)\s*filename\s*=\s*(?:"((?:\\.|[^"\\])*)"|([^;]*))/i.exec(header) ?? [];
  return quoted?.replace(/\\(.)/g, "$1") ?? bare ?? "";
}
