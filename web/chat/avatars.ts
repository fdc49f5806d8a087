// People as a coloured block with an initial, over which their picture lies when there is one. What pictures a
// person has had, and who has none, is remembered on this device, so that redraws neither flash nor ask again.

import { type Exposed, expose, theElement } from "../core/by-name";
import { api } from "../core/daemon";
import { html, type Markup, nothing } from "../core/markup";
import { fit } from "../core/shape";

const COLORS = ["#5EA8A7", "#C4A05A", "#7BBBA8", "#9a8bb5", "#C15937", "#6a8caf"];
const AVA_MISS_TTL = 3_600_000;
const CHECK_EVERY_MS = 600_000;
/** The owner, whose picture has an address of its own. */
export const SELF = "self";

/** The same label has the same colour everywhere. */
export function a2aAvatarColor(label: string): string {
  let n = 0;
  for (const char of label || "?") n = (Math.imul(n, 31) + char.charCodeAt(0)) >>> 0;
  return COLORS[n % COLORS.length]!;
}

export function a2aAvatar(label: string, extra: Markup = nothing, fingerprint = ""): Markup {
  const initial = [...label][0]?.toUpperCase() ?? "?";
  return html`<span class="ava" data-no-i18n style="background:${a2aAvatarColor(label)}">${initial}${avaImgHTML(fingerprint)}${extra}</span>`;
}

/** A table on this device; without storage it lives as long as the page. */
function deviceTable<T>(key: string) {
  let table: Record<string, T> | undefined;
  const read = () => {
    try {
      table ??= fit({}, JSON.parse(localStorage.getItem(key) ?? "{}")) as Record<string, T>;
    } catch {
      table = {};
    }
    return table!;
  };
  return {
    get: (name: string): T | undefined => (Object.hasOwn(read(), name) ? read()[name] : undefined),
    set(name: string, value: T) {
      read()[name] = value;
      try {
        localStorage.setItem(key, JSON.stringify(table));
      } catch {
        // Full or private: the page remembers.
      }
    },
  };
}

const versions = deviceTable<string>("qz.avaV");
const misses = deviceTable<{ v: string; at: number }>("qz.avaMiss");
const checkedAt = new Map<string, number>();

/** The version of the owner's own picture; the editor sets it to the time of the change. */
export const ownPicture = { version: "0" };

export const avaVer = (fingerprint: string) => String(versions.get(fingerprint) ?? "0");

/** A picture that failed stays away for an hour, or until the person has a new one. */
function avaMissed(fingerprint: string): boolean {
  const miss = misses.get(fingerprint);
  return !!miss && miss.v === avaVer(fingerprint) && Date.now() - miss.at < AVA_MISS_TTL;
}

function pictureAddress(fingerprint: string): string {
  if (fingerprint === SELF) return `/u/avatar?v=${encodeURIComponent(ownPicture.version)}`;
  return `/api/peeravatar/${encodeURIComponent(fingerprint)}?v=${encodeURIComponent(avaVer(fingerprint))}`;
}

export function avaImgHTML(fingerprint: string): Markup {
  if (!fingerprint || (fingerprint !== SELF && avaMissed(fingerprint))) return nothing;
  return html`<img class="ava-img" data-fp="${fingerprint}" src="${pictureAddress(fingerprint)}" alt="" loading="lazy" decoding="sync" onerror="${on.avaImgErr(theElement)}">`;
}

function avaImgErr(image: HTMLImageElement): void {
  const fingerprint = image.dataset.fp!;
  if (fingerprint !== SELF) misses.set(fingerprint, { v: avaVer(fingerprint), at: Date.now() });
  image.remove();
}

/** Asks whether a person has a new picture, and shows it wherever they stand on the page. */
async function avaCheck(fingerprint: string): Promise<void> {
  if (!fingerprint || fingerprint === SELF) return;
  if (Date.now() - (checkedAt.get(fingerprint) ?? 0) < CHECK_EVERY_MS) return;
  checkedAt.set(fingerprint, Date.now());
  const reply = await api(`/api/peeravatar/${encodeURIComponent(fingerprint)}/ver`).catch(() => null);
  const { v } = fit({ v: "" }, reply);
  if (!v || v === avaVer(fingerprint)) return;
  versions.set(fingerprint, v);
  for (const image of document.querySelectorAll<HTMLImageElement>(".ava-img")) {
    if (image.dataset.fp === fingerprint) image.src = pictureAddress(fingerprint);
  }
}

/** Checks everybody shown under `root`; lists draw from what is known and never ask. */
export function avaCheckIn(root: ParentNode | null, fingerprint = ""): void {
  const shown = [...(root?.querySelectorAll<HTMLImageElement>(".ava-img") ?? [])].map(
    (image) => image.dataset.fp ?? "",
  );
  for (const person of new Set([fingerprint, ...shown])) {
    if (!/^(g_|ag_|__vozud__$)/.test(person)) avaCheck(person);
  }
}

/** Hands loaded pictures on to a row that is drawn again: a moved picture neither reloads nor flashes. */
export function avaMoveImgs(from: Element, to: Element): void {
  const loaded = [...from.querySelectorAll<HTMLImageElement>(".ava-img")];
  for (const image of to.querySelectorAll<HTMLImageElement>(".ava-img")) {
    const same = loaded.findIndex((old) => old.src === image.src);
    if (same >= 0) image.replaceWith(loaded.splice(same, 1)[0]!);
  }
}

export const on = expose({ avaImgErr });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
