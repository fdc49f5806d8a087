// Where addresses inside a file lead: what they say is relative to the file.

import { decoded } from "./names";

/** A relative path as seen from a folder, without a way out of the top. */
export function pathFrom(folder: string, target: string): string {
  const path: string[] = [];
  for (const segment of (target.startsWith("/") ? target : `${folder}/${target}`).split("/")) {
    if (segment === "..") path.pop();
    else if (segment !== "" && segment !== ".") path.push(segment);
  }
  return path.join("/");
}

/** A link or picture in a markdown file. */
export function fvResolveURL(fileURL: string, address: string): string {
  if (address === "" || /^(?:[/#]|[a-z][a-z0-9+.-]*:)/i.test(address)) return address;
  return fileURL.startsWith("/api/files/dl?") ? inData(fileURL, address) : onServer(fileURL, address);
}

/** In the data directory the path of a file is a parameter. */
function inData(fileURL: string, address: string): string {
  const query = new URLSearchParams(fileURL.replace(/^[^?]*\?|#.*/gs, ""));
  const folder = (query.get("path") ?? "").replace(/[^/]*$/, "");
  query.set("path", pathFrom(folder, decoded(address.replace(/[?#].*/s, ""))));
  query.delete("dl");
  return `/api/files/dl?${query}`;
}

function onServer(fileURL: string, address: string): string {
  try {
    const { pathname, search } = new URL(address, location.origin + fileURL);
    return pathname + search;
  } catch {
    return address;
  }
}
