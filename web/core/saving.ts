// How a form saves settings that may have been changed elsewhere since it was drawn: what its owner has touched is put on top
// of what holds by then, and counts as stored afterwards. A form names its fields once, by what they set:
//
//   const FIELDS: Fields<Pick<Friend, "note">> = { note: ({ text }) => text("friend-note") };
//   const saved = await saveTouched("备注没存上", FIELDS, async (send, onTopOf) =>
//     send(PATH, "POST", onTopOf(await readFriend())), { sets: PATH });
//
// Where the daemon keeps what isn't sent, nothing is read first: `onTopOf({})`.

import { isDefinite } from "./daemon";
import { type DeedOptions, deed, type Send } from "./deed";
import { sent, standingFor } from "./keyed";
import { wordsSaved } from "./unsaved";

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** What stands in the fields, by their ids. */
export interface Standing {
  readonly text: (id: string) => string;
  readonly ticked: (id: string) => boolean;
}

/** How each setting is read. It counts as touched as soon as one of the fields is that it is read from. */
export type Fields<T> = { readonly [K in keyof T]-?: (standing: Standing) => T[K] };

const isTick = (field: Field): field is HTMLInputElement => field.type === "checkbox";
const contentOf = (field: Field): string => (isTick(field) ? String(field.checked) : field.value);

function fill(field: Field, content: string): void {
  if (isTick(field)) field.checked = content === "true";
  else field.value = content;
}

/** What was stored when the field was drawn, or since. */
function storedIn(field: Field): string {
  if (isTick(field)) return String(field.defaultChecked);
  if (!(field instanceof HTMLSelectElement)) return field.defaultValue;
  const all = [...field.options];
  return (all.find(({ defaultSelected }) => defaultSelected) ?? all[0])?.value ?? "";
}

function store(field: Field, content: string): void {
  const standing = contentOf(field);
  if (isTick(field)) field.defaultChecked = content === "true";
  else if (field instanceof HTMLSelectElement)
    for (const option of field.options) option.defaultSelected = option.value === content;
  else field.defaultValue = content;
  fill(field, standing);
}

/** Back to what it was, a field is a change as well while something else is on its way. */
const isChanged = (field: Field): boolean => sent.has(field) || contentOf(field) !== storedIn(field);

/** Shows what is stored by now, unless the owner has changed the field since. */
export function showStored(id: string, stored: string | boolean): void {
  const field = document.getElementById(id) as Field | null;
  if (!field) return;
  const content = String(stored);
  const isKept = isChanged(field);
  // What this panel doesn't know yet shows as it is, and goes back so.
  if (field instanceof HTMLSelectElement && ![...field.options].some(({ value }) => value === content))
    field.add(new Option(content));
  store(field, content);
  if (!isKept) fill(field, content);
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
  read(fields).touched.some(
    (field) => contentOf(field) !== (sent.has(field) ? sent.get(field) : storedIn(field)),
  );

/** Puts what the owner has touched on top of what holds now. */
export type OnTopOf<T> = <S extends object>(now: S) => S & Partial<T>;

const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

/** Sends what the owner has touched, as a deed (deed.ts); `work` reads itself what holds now. */
export async function saveTouched<T extends object, R>(
  failed: string,
  fields: Fields<T>,
  work: (send: Send, onTopOf: OnTopOf<T>) => Promise<R>,
  options: DeedOptions<R>,
) {
  const { changes, touched } = read(fields);
  const contents = touched.map((field) => [field, contentOf(field)] as const);
  const unsent = touched.filter((field) => !sent.has(field));
  for (const [field, content] of contents) sent.set(field, content);
  let before: Partial<T> = {};
  const onTopOf = <S extends object>(stored: S, isAgain: boolean) => {
    const now: Partial<T> = stored;
    const isNews = (key: keyof T) => ![before[key], changes[key]].some((one) => isSame(one, now[key]));
    // Another device has changed the same since, so nobody knows what its owner wants.
    if (isAgain && (Object.keys(changes) as (keyof T)[]).some(isNews)) throw new TypeError();
    before = now;
    return { ...stored, ...changes };
  };
  const carryOut = (send: Send, isAgain: boolean) =>
    work(send, (now) => onTopOf(now, isAgain)).catch((failure) => {
      // Refused, the daemon has what it had.
      if (isDefinite(failure)) for (const field of unsent) sent.delete(standingFor(field));
      throw failure;
    });
  const done = await deed(failed, carryOut, options);
  for (const [before, content] of contents) {
    const field = standingFor(before);
    if (done !== undefined) {
      sent.delete(field);
      store(field, content);
      if (contentOf(field) === content) wordsSaved(field);
    } else if (sent.get(field) === content) sent.set(field, undefined);
  }
  return done;
}
