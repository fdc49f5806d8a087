// How the daemon's features register what they answer:
//
//   get("/api/collectors/:id/events", ({ params, query }) => ({ events: lake(params.id), total, offset }));
//   post("/api/matters/:id/change", ({ params, body }) => {
//     const { intent, note } = fields(body, { intent: "" }, { note: "" });
//     if (!matters.has(params.id)) throw refuse(404, "没有这件事");
//     …
//   });
//
// What an endpoint returns travels as JSON (nothing as `{}`); answers.ts has the other kinds of answers. It may take
// its time: endpoints can be asynchronous. Give them a return type from the records of their page
// (`(): Schema => …`), so that an answer that drifts from its page doesn't compile.

import type { IncomingMessage } from "node:http";
import { refuse } from "./answers";

export { accepted, bytes, type Emit, events, type Follow, page, refuse, reply } from "./answers";
export { phrase } from "./disguise";
export { socket } from "./websocket";

type Name<S extends string> = S extends `${":" | "*"}${infer N}` ? N : never;
type Names<P extends string> = P extends `${infer S}/${infer Rest}` ? Name<S> | Names<Rest> : Name<P>;

/** A request as its endpoint sees it. */
export interface Call<Param extends string = string> {
  /** The named segments of the path, decoded. */
  readonly params: Readonly<Record<Param, string>>;
  readonly query: URLSearchParams;
  /** Parsed when it came as JSON, else the bytes; nothing when the request had none. */
  readonly body: unknown;
  readonly request: IncomingMessage;
}

type Endpoint = (call: Call) => unknown;

/** The endpoints, by the segments of their paths. */
class Branch {
  readonly fixed = new Map<string, Branch>();
  any?: Branch;
  rest?: Branch;
  readonly endpoints = new Map<string, { path: string; answer: Endpoint }>();

  branchFor(segment: string): Branch {
    if (segment[0] === ":") return (this.any ??= new Branch());
    if (segment[0] === "*") return (this.rest ??= new Branch());
    const known = this.fixed.get(segment) ?? new Branch();
    this.fixed.set(segment, known);
    return known;
  }

  /** A segment that is spelled out goes before one with a name, whatever was registered first. */
  find(
    method: string,
    [segment, ...rest]: readonly string[],
  ): { path: string; answer: Endpoint } | undefined {
    if (segment === undefined) return this.endpoints.get(method);
    return (
      this.fixed.get(segment)?.find(method, rest) ??
      (segment === "" ? undefined : this.any?.find(method, rest)) ??
      this.rest?.endpoints.get(method)
    );
  }
}

const root = new Branch();

/**
 * Registers an endpoint. `:id` in the path stands for one segment, `*path` at its end for all that follow; a segment
 * may hold an encoded "/".
 */
const register =
  (method: string) =>
  <const P extends string>(path: P, answer: (call: Call<Names<P>>) => unknown): void => {
    let branch = root;
    for (const segment of path.split("/")) branch = branch.branchFor(segment);
    const other = branch.endpoints.get(method);
    if (other) throw new Error(`${method} ${path} is registered twice (also as ${other.path})`);
    branch.endpoints.set(method, { path, answer: answer as Endpoint });
  };

export const get = register("GET");
export const post = register("POST");
export const put = register("PUT");
export const patch = register("PATCH");
export const remove = register("DELETE");

/** The endpoint for a path as it came, with the segments that it names. */
export function findEndpoint(
  method: string,
  path: string,
): { answer: Endpoint; params: Record<string, string> } | undefined {
  const segments = path.split("/");
  const found = root.find(method === "HEAD" ? "GET" : method, segments);
  if (!found) return undefined;
  const params: Record<string, string> = {};
  for (const [i, segment] of found.path.split("/").entries()) {
    if (segment[0] === ":") params[segment.slice(1)] = decoded(segments[i]!);
    if (segment[0] === "*") params[segment.slice(1)] = segments.slice(i).map(decoded).join("/");
  }
  return { answer: found.answer, params };
}

export function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw refuse(400, "地址写错了");
  }
}

/**
 * The fields of a JSON body: those in `needed` must be there, those in `others` have the value given there when they
 * aren't. A field of another type is refused, so that a page which sends nonsense is found out.
 */
export function fields<N extends object, O extends object = object>(
  body: unknown,
  needed: N,
  others: O = {} as O,
): N & O {
  const sent = kindOf(body) === "object" ? (body as Record<string, unknown>) : {};
  const given = { ...others, ...sent } as Record<string, unknown>;
  for (const [name, example] of Object.entries({ ...others, ...needed })) {
    if (kindOf(given[name]) !== kindOf(example))
      throw refuse(400, `“${name}”不对：要的是 ${kindOf(example)}`);
  }
  return given as N & O;
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? "list" : value === null ? "null" : typeof value;
}

/** A whole number from the query, such as an offset or a limit. */
export function numberIn(query: URLSearchParams, name: string, otherwise: number): number {
  const value = Number.parseInt(query.get(name) ?? "", 10);
  return Number.isNaN(value) ? otherwise : value;
}
