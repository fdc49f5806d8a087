// Files that were chosen on this page can be shown from here, before they are sent and after: a photo needn't come back from the
// daemon. A file stays in the page's memory for as long as anybody has it: a tray, a message on its way, a picture on the page, or
// else the list of what was sent last.

const files = new Map<string, WeakRef<File>>();
const unused = new FinalizationRegistry<string>((address) => {
  files.delete(address);
  URL.revokeObjectURL(address);
});

/** Where the page finds a file for as long as anybody has it. */
export function addressHere(file: File): string {
  const address = URL.createObjectURL(file);
  files.set(address, new WeakRef(file));
  unused.register(file, address);
  return address;
}

const shown = new WeakMap<Element, File>();

/** A picture on the page has its file. */
export function holdFile(picture: HTMLImageElement): void {
  const file = files.get(picture.src)?.deref();
  if (file) shown.set(picture, file);
}

const KEPT = 30;
/** What was sent last, by the daemon's address for it. */
const sent = new Map<string, { readonly file: File; readonly here: string }>();

/** The daemon has what this picture shows, under an address of its own. */
export function hasArrivedAs(address: string, picture: HTMLImageElement): void {
  const file = shown.get(picture);
  if (!file) return;
  sent.set(address, { file, here: picture.src });
  if (sent.size > KEPT) sent.delete(sent.keys().next().value!);
}

/** Where a picture is nearest: on this page, or at the daemon. */
export const nearest = (address: string): string => sent.get(address)?.here ?? address;

/** Where others find it as well, such as the app that carries the panel. */
export const forAll = (address: string): string =>
  [...sent].find(([, { here }]) => here === address)?.[0] ?? address;
