// What the daemon answers is written down once, as an example: `const FRIEND = { note: "", unread: 0 }`. The
// example is the record's type (`type Friend = Shaped<typeof FRIEND>`) and, at run time, what a reply is held
// against: a field that is missing or of another type gets the example's value. So pages read any answer
// without a test for every field, and a daemon that answers nonsense can't break them.

const KIND = Symbol("kind");

interface Optional<S> {
  readonly [KIND]: "optional";
  readonly of: S;
}
interface Dict<S> {
  readonly [KIND]: "dict";
  readonly of: S;
}
interface Anything<T> {
  readonly [KIND]: "anything";
  readonly of?: T;
}

/** A field that may be missing; also one that counts as missing when it has another type. */
export const optional = <const S>(of: S): Optional<S> => ({ [KIND]: "optional", of });
/** An object used as a table: every value has the shape `of`. */
export const dict = <S>(of: S): Dict<S> => ({ [KIND]: "dict", of });
/** A field that is taken as it comes. */
export const anything = <T = unknown>(): Anything<T> => ({ [KIND]: "anything" });
/** One of a few texts; the first stands for everything else. */
export const oneOf = <const T extends string>(...texts: readonly T[]): OneOf<T> => ({
  [KIND]: "oneOf",
  texts,
});
interface OneOf<T extends string> {
  readonly [KIND]: "oneOf";
  readonly texts: readonly T[];
}

type Fields<S> = { [K in keyof S as S[K] extends Optional<unknown> ? never : K]: Shaped<S[K]> } & {
  [K in keyof S as S[K] extends Optional<unknown> ? K : never]?: Shaped<S[K]>;
};

/** The type of the values that fit an example. */
export type Shaped<S> =
  S extends Optional<infer O>
    ? Shaped<O> | undefined
    : S extends Dict<infer O>
      ? Record<string, Shaped<O>>
      : S extends Anything<infer T>
        ? T
        : S extends OneOf<infer T>
          ? T
          : S extends readonly (infer I)[]
            ? Shaped<I>[]
            : S extends string
              ? string
              : S extends number
                ? number
                : S extends boolean
                  ? boolean
                  : { [K in keyof Fields<S>]: Fields<S>[K] };

/** Holds a value against an example: what doesn't fit is replaced, fields that the example lacks stay. */
export function fit<S>(shape: S, value: unknown): Shaped<S> {
  return fitted(shape, value) as Shaped<S>;
}

function fitted(shape: unknown, value: unknown): unknown {
  if (Array.isArray(shape))
    return Array.isArray(value) ? value.filter((v) => fits(shape[0], v)).map((v) => fitted(shape[0], v)) : [];
  if (typeof shape !== "object" || shape === null) return fits(shape, value) ? value : shape;
  const special = shape as { [KIND]?: string; of?: unknown; texts?: readonly unknown[] };
  switch (special[KIND]) {
    case "anything":
      return value;
    case "optional":
      return fits(special.of, value) ? fitted(special.of, value) : undefined;
    case "oneOf":
      return special.texts!.includes(value) ? value : special.texts![0];
    case "dict":
      return Object.fromEntries(
        Object.entries(record(value)).map(([key, v]) => [key, fitted(special.of, v)]),
      );
    default: {
      const result: Record<string, unknown> = { ...record(value) };
      for (const key of Object.keys(shape))
        result[key] = fitted((shape as Record<string, unknown>)[key], result[key]);
      return result;
    }
  }
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

const record = (value: unknown) => (isRecord(value) ? value : {});

function fits(shape: unknown, value: unknown): boolean {
  if (Array.isArray(shape)) return Array.isArray(value);
  if (typeof shape !== "object" || shape === null)
    return typeof value === typeof shape && !Number.isNaN(value);
  const special = shape as { [KIND]?: string; texts?: readonly unknown[] };
  if (special[KIND] === "oneOf") return special.texts!.includes(value);
  if (special[KIND] === "anything" || special[KIND] === "optional") return value !== undefined;
  return isRecord(value);
}
