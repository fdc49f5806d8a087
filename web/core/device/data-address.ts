// A file as an address that holds it, for pictures and for requests that carry a file in their JSON.

/** Fails when the file can't be read. */
export function dataAddressOf(file: Blob): Promise<string> {
  return new Promise((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => done(reader.result as string);
    reader.onerror = () => failed(reader.error);
    reader.readAsDataURL(file);
  });
}
