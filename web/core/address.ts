// Hash addresses: `#/<page>/<segments>?<query>`. Routes name the addresses they answer as patterns, from which
// the arguments of their pages get their types:
//
//   "app/:name"        a segment, decoded; the route doesn't match without it
//   "cron/=id?"        as it stands in the address, still encoded; "" when missing
//   "wiki/*path"       all further segments but empty ones, each decoded, joined with "/"
//
// Segments after the pattern's last are ignored, and the query belongs to the page.

/** The panel's own page: "/" leads into an app while one is set as the home app. */
export const PANEL_PAGE = "/index.html";

/** Only such addresses of others become links, or are opened. */
export const isWebAddress = (address: string): boolean => /^https?:\/\//i.test(address);

/** From the first of these on, unless more of this very link follows: names in it may hold some, and a comma parts its relays. */
const BEHIND_LINK =
  /(?:,(?![\w:/-]+\.\w)|[;<>"()，。；：！？、…（）「」『』【】《》“”‘’])(?!((?!:\/\/).)*&\w+=).*$/;

/** A link to a person or a group, without the words that were copied with it from a chat. They may follow without a blank. */
export const linkIn = (text: string): string =>
  /quazel:\/\/\S+/i.exec(text)?.[0].replace(BEHIND_LINK, "") ?? text.trim();

/** Null for what is no address. */
export function parsed(address: string, base?: string): URL | null {
  try {
    return new URL(address, base);
  } catch {
    return null;
  }
}

type Name<S extends string> = S extends `${":" | "=" | "*"}${infer N}`
  ? N extends `${infer M}?`
    ? M
    : N
  : never;
type Names<P extends string> = P extends `${infer S}/${infer Rest}` ? Name<S> | Names<Rest> : Name<P>;
type Segments<P extends string> = Readonly<Record<Names<P>, string>>;

export interface Route<P extends string = string> {
  readonly at: P;
  /** What the page is called. */
  readonly title: string;
  /**
   * Notices may lead here; on any other page their own text is shown instead. At addresses that fit the pattern, what has
   * led there is read even if the address doesn't name it.
   */
  readonly notices?: true | RegExp;
  /** The `route` of the rail entry that is lit on this page. */
  readonly lights?: string | (() => string);
  /** Runs before the rail is lit, for pages that share one view. */
  readonly enter?: (segments: Segments<P>) => void;
  readonly desktop?: (segments: Segments<P>, route: Route) => unknown;
  readonly phone?: (segments: Segments<P>, route: Route) => unknown;
  /** Addresses that a walk through the whole panel visits. */
  readonly visit: readonly string[];
}

export function route<const P extends string>(at: P, rest: Omit<Route<P>, "at">): Route {
  return { at, ...rest } as unknown as Route;
}

/** Decodes a segment; one that isn't valid percent-encoding stays as it is. */
export function safeDecode(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

/** The hash as the routers read it: an empty one counts as "#/". */
export function currentAddress(): string {
  return location.hash.length > 1 ? location.hash : "#/";
}

let shown = "";

/** The address of the page on screen: while another one begins, the browser's bar already shows that one's. */
export const shownAddress = (): string => shown;

/** The page on screen belongs to the current address from now on. */
export function setShownAddress(): void {
  shown = currentAddress();
}

/** The query part of the current hash address. */
export function addressQuery(): URLSearchParams {
  return new URLSearchParams(currentAddress().split("?")[1] ?? "");
}

/** Finds the first route that answers an address and has a page for the layout. */
export function findRoute(
  routes: readonly Route[],
  layout: "desktop" | "phone",
  address: string,
): { route: Route; segments: Record<string, string> } | null {
  const parts = address.slice(2).split("?")[0]!.split("/");
  for (const candidate of routes) {
    const segments = candidate[layout] ? matched(candidate.at, parts) : null;
    if (segments) return { route: candidate, segments };
  }
  return null;
}

function matched(pattern: string, parts: readonly string[]): Record<string, string> | null {
  const segments: Record<string, string> = {};
  for (const [i, wanted] of pattern.split("/").entries()) {
    const kind = wanted[0] ?? "";
    const part = parts[i] ?? "";
    if (!":=*".includes(kind) || wanted === "") {
      if (part !== wanted) return null;
      continue;
    }
    const name = wanted.slice(1).replace("?", "");
    const value =
      kind === "*"
        ? parts.slice(i).filter(Boolean).map(safeDecode).join("/")
        : kind === ":"
          ? safeDecode(part)
          : part;
    if (value === "" && !wanted.endsWith("?")) return null;
    segments[name] = value;
  }
  return segments;
}
