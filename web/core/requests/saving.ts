// How a form saves settings that may have been changed elsewhere since it was drawn: what its owner has touched is put on top
// of what holds by then, and counts as stored afterwards. A form names its fields once, by what they set:
//
//   const FIELDS: Fields<Pick<Friend, "note">> = { note: ({ text }) => text("friend-note") };
//   const saved = await saveTouched("备注没存上", FIELDS, {
//     sets: `note of ${id}`,                            // the very thing: two friends are two of them
//     read: () => readFriend(id),
//     save: (send, { note }) => send(PATH, "POST", { id, note }),
//   });

import { attempt, type DeedOptions, Look, type Send } from "./deed";
import {
  contentOf,
  type Field,
  fill,
  isBeingSaved,
  isChanged,
  sent,
  standingFor,
  store,
  storedIn,
} from "./fields";
import { askBeforeReload, wordsRefused, wordsSaved } from "./unsaved";

/** What stands in the fields, by their ids. */
export interface Standing {
  readonly text: (id: string) => string;
  readonly ticked: (id: string) => boolean;
}

/** How each setting is read. It counts as touched as soon as one of the fields is that it is read from. */
export type Fields<T> = { readonly [K in keyof T]-?: (standing: Standing) => T[K] };

/** Shows what is stored by now, unless the owner has changed the field since. */
export function showStored(id: string, stored: string | boolean): void {
  const field = document.getElementById(id) as Field | null;
  if (!field) return;
  const content = String(stored);
  const isKept = isChanged(field);
  // What this panel doesn't know yet shows as it is, and goes back so.
  if (field instanceof HTMLSelectElement && ![...field.options].some(({ value }) => value === content))
    field.add(new Option(content));
  // Where the very same stands already, the cursor stays.
  if (isKept || contentOf(field) !== content) {
    store(field, content);
    if (!isKept) fill(field, content);
  }
  // Another device may have set the very same.
  if (contentOf(field) === content) wordsSaved(field);
}

function read<T extends object>(fields: Fields<T>) {
  const all = {} as T;
  const changes: Partial<T> = {};
  const used = new Set<Field>();
  for (const key of Object.keys(fields) as (keyof T)[]) {
    const from: Field[] = [];
    const fieldOf = <F extends Field>(id: string) => {
      const field = document.getElementById(id) as F | null;
      if (field) from.push(field);
      return field;
    };
    all[key] = fields[key]({
      text: (id) => fieldOf(id)?.value ?? "",
      ticked: (id) => fieldOf<HTMLInputElement>(id)?.checked === true,
    });
    if (from.some(isChanged)) changes[key] = all[key];
    for (const field of from) used.add(field);
  }
  return { all, changes, used: [...used], touched: [...used].filter(isChanged) };
}

/** All that stands in the form: for what is new, or what has to be seen to before it is saved. */
export const standingIn = <T extends object>(fields: Fields<T>): T => read(fields).all;

export const isTouched = <T extends object>(fields: Fields<T>): boolean => read(fields).touched.length > 0;

/** For a form that is drawn anew: puts back what was touched there, or all of it if nothing is stored yet. */
export function remember<T extends object>(fields: Fields<T>, isNew = false): () => void {
  const { used, touched } = read(fields);
  const contents = (isNew ? used : touched).map((field) => [field.id, contentOf(field)] as const);
  return () => {
    for (const [id, content] of contents) fill(document.getElementById(id) as Field, content);
  };
}

/** The fields show again what is stored. */
export function takeBack<T extends object>(fields: Fields<T>): void {
  for (const field of read(fields).touched) {
    sent.delete(field);
    fill(field, storedIn(field));
  }
}

/** Whether something stands there that is neither stored nor on its way. */
export const isUnsent = <T extends object>(fields: Fields<T>): boolean =>
  read(fields).touched.some((field) => !isBeingSaved(field));

const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

interface Saving<T, S> extends Pick<DeedOptions<unknown>, "at"> {
  readonly sets?: string | undefined;
  /** What holds now, by the names of the fields. What the daemon shows to nobody, as a key, isn't in it. */
  readonly read: () => Promise<S>;
  /** Sends it with what was touched on top; or only that, where the daemon keeps what isn't sent. */
  readonly save: (send: Send, now: S & Partial<T>, touched: Partial<T>) => Promise<unknown>;
  /** The daemon keeps what isn't sent, so that it leaves also when what holds can't be read. */
  readonly alone?: boolean;
  /** For what `read` can't tell. */
  readonly look?: Look<unknown> | undefined;
}

/** How many saves are under way: what isn't read yet can't leave with a page that is closed, so its owner is asked. */
let saves = 0;
askBeforeReload(() => saves > 0);

/** Sends what the owner has touched, as a deed (deed.ts), and says whether it is stored. */
export async function saveTouched<T extends object, S extends object>(
  failed: string,
  fields: Fields<T>,
  { at, sets, read: readNow, save, alone, look }: Saving<T, S>,
): Promise<boolean> {
  const { changes, touched } = read(fields);
  const tries = touched.map((field) => {
    const content = contentOf(field);
    const mine: { content?: string } = { content };
    sent.set(field, (sent.get(field) ?? new Set()).add(mine));
    return { field, content, mine };
  });
  const keys = (Object.keys(changes) as (keyof T)[]).filter((key) => changes[key] !== undefined);
  // Whoever writes a form may forget to send one of its fields. Then the console says so.
  const unread = new Set<PropertyKey>(keys);
  const noted = <O extends object>(all: O): O =>
    new Proxy(all, {
      get(_, key) {
        unread.delete(key);
        return Reflect.get(all, key);
      },
    });
  let before: Partial<T> = {};
  const work = async (send: Send) => {
    const now = await readNow().catch((failure) => {
      if (!alone) throw failure;
      return {} as S;
    });
    before = now;
    await save(send, noted({ ...now, ...changes }), noted(changes));
    if (unread.size > 0) console.error(`Touched, but not sent: ${[...unread].join()}`);
  };
  const findOut = async () => {
    const now: Partial<T> = await readNow();
    const shows = (wanted: Partial<T>) => keys.every((key) => key in now && isSame(now[key], wanted[key]));
    return shows(changes) || (shows(before) ? false : undefined);
  };
  saves++;
  const { done, arrived } = await attempt<unknown>(failed, work, {
    at,
    sets,
    look: look ?? new Look(findOut),
  });
  saves--;
  for (const { field: before, content, mine } of tries) {
    const field = standingFor(before);
    // The page may have taken back what it was refused.
    const all = sent.get(field) ?? new Set();
    if (done !== undefined) {
      // Whatever left before it is overtaken.
      for (const one of [...all].slice(0, [...all].indexOf(mine) + 1)) all.delete(one);
      store(field, content);
      if (contentOf(field) === content) wordsSaved(field);
      continue;
    }
    if (arrived) delete mine.content;
    else all.delete(mine);
    wordsRefused(field);
  }
  return done !== undefined;
}
