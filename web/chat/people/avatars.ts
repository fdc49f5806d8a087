// How everybody looks, in lists, conversations, the rail and searches: a coloured block with a letter, over which their
// picture lies when there is one. What pictures a person has had, and who has none, is remembered on this device, so
// that redraws neither flash nor ask again.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { dict, fit, type Shaped } from "../../core/shape";
import { stored } from "../../core/stored";
import { t } from "../../core/words/labels";
import { VOZUD } from "../state";
import { unreadMark } from "./badges";
import { agentOf, groupOf, isFriend, namelessName, sessAgentName } from "./conversations";
import { type PeerStatus, peerStatusAvaClass, peerStatusBadge } from "./peer-status";

const COLORS = ["#5EA8A7", "#C4A05A", "#7BBBA8", "#9a8bb5", "#C15937", "#6a8caf"];
const AVA_MISS_TTL = 3_600_000;
const CHECK_EVERY_MS = 600_000;
/** The owner, whose picture has an address of its own. */
export const SELF = "self";
/** The owner beside their own words, without a picture: it would be asked for with every message. */
export const ME = "me";

/** The same label has the same colour everywhere. */
export function a2aAvatarColor(label: string): string {
  let n = 0;
  for (const char of label || "?") n = (Math.imul(n, 31) + char.charCodeAt(0)) >>> 0;
  return COLORS[n % COLORS.length]!;
}

/** Those in messages as well: half loaded, a new row would begin with nothing. */
const picturesIn = (root: ParentNode) => [
  ...root.querySelectorAll<HTMLImageElement>(".ava-img, .cimg-cell > img"),
];

interface Look {
  readonly colour: string;
  readonly sign: Part;
  /** Whose picture lies over it. */
  readonly picture?: string;
}

const initialOf = (name: string): string | undefined => [...name.trim()][0]?.toUpperCase();

/** The mark of an organization. */
// stays Chinese: a sign rather than a word
const sessOrgMark = (name: string): string => initialOf(name) ?? "组";

/** People have colours of their own, all others that of their kind. */
// stays Chinese: the sign of the Vozud
function lookOf(key: string, name: string): Look {
  if (key === VOZUD) return { colour: "var(--cf-teal)", sign: "枢" };
  if (key === ME) return { colour: "var(--cf-gold)", sign: t("我") };
  if (agentOf(key)) return { colour: "var(--blue)", sign: initialOf(name || agentOf(key)) ?? "?" };
  if (groupOf(key)) return { colour: "var(--group)", sign: icon("groupava") };
  if (key.startsWith("org_")) return { colour: "#b07a3b", sign: sessOrgMark(name) };
  const known = name || (key === SELF ? "" : namelessName(key));
  return { colour: a2aAvatarColor(known), sign: initialOf(known) ?? "?", picture: key };
}

function block(cls: string, { colour, sign, picture = "" }: Look, marks = nothing, title = ""): Markup {
  // A letter alone says nothing that the name beside it doesn't.
  const says = title ? html`title="${title}"` : marks === nothing && html`aria-hidden="true"`;
  return html`<span class="${cls}" data-no-i18n data-unsaid ${sign === "枢" && html`lang="zh"`} ${says} style="background:${colour}">${sign}${avaImgHTML(picture)}${marks}</span>`;
}

interface FaceOptions {
  /** "small" stands before a line of text, "big" over an empty conversation. */
  readonly size?: "small" | "big";
  /** In a list, unread messages and whether a person can be reached stand at the corners. */
  readonly count?: number;
  readonly status?: PeerStatus;
}

/**
 * A face. `key` is that of the conversation (`__vozud__`, a friend's fingerprint, `g_<gid>`, `ag_<name>`), `SELF` or `ME` for
 * the owner, or `org_<id>` for an organization.
 */
export function face(key: string, name: string, { size, count, status }: FaceOptions = {}): Markup {
  const look = lookOf(key, name);
  if (size === "small") {
    // The daemon names the Vozud in Chinese only.
    const who = (key !== VOZUD && name.trim()) || sessAgentName(key);
    return block("sess-ava", look, unreadMark(count ?? 0), who);
  }
  const large = block(size ? `ava ${size}` : "ava", look);
  if (count === undefined) return large;
  const answers = agentOf(key) ? agentBadge : status && peerStatusBadge(status);
  return html`<span class="wx-face${status && peerStatusAvaClass(status)}">${large}${answers}${unreadMark(count)}</span>`;
}

const agentBadge = html`<span class="ps-badge" style="--ps:var(--blue-ink)">${icon("bot")}</span>`;

/** A person by their name alone, or with the picture of a fingerprint. */
export const a2aAvatar = (label: string, extra: Markup = nothing, fingerprint = ""): Markup =>
  block("ava", { ...lookOf("", label), picture: fingerprint }, extra);

/** The small mark of the Vozud, a named agent or a friend. */
const sessAvaHTML = (key: string, name: string): Markup => face(key, name, { size: "small" });

/** A table on this device, read once: lists ask it for each of their rows. */
function deviceTable<S>(key: string, shape: S) {
  const table = stored(key, dict(shape));
  let known: Record<string, Shaped<S>> | undefined;
  return {
    get(name: string): Shaped<S> | undefined {
      known ??= table.get();
      return Object.hasOwn(known, name) ? known[name] : undefined;
    },
    set(name: string, value: Shaped<S>) {
      // Another tab may have learnt something as well.
      known = { ...table.get(), [name]: value };
      table.set(known as ReturnType<typeof table.get>);
    },
  };
}

const versions = deviceTable("qz.avaV", "");
const misses = deviceTable("qz.avaMiss", { v: "", at: 0 });
const checkedAt = new Map<string, number>();

/** The version of the owner's own picture: the time of its last change on this page. */
let ownPicture = "0";

export const avaVer = (fingerprint: string) => versions.get(fingerprint) ?? "0";

/** A picture that failed stays away for an hour, or until the person has a new one. */
function avaMissed(fingerprint: string): boolean {
  const miss = misses.get(fingerprint);
  return !!miss && miss.v === avaVer(fingerprint) && Date.now() - miss.at < AVA_MISS_TTL;
}

function pictureAddress(fingerprint: string): string {
  if (fingerprint === SELF) return `/u/avatar?v=${ownPicture}`;
  return `/api/peeravatar/${encodeURIComponent(fingerprint)}?v=${encodeURIComponent(avaVer(fingerprint))}`;
}

function avaImgHTML(fingerprint: string): Markup {
  if (!fingerprint || (fingerprint !== SELF && avaMissed(fingerprint))) return nothing;
  return html`<img class="ava-img" draggable="false" data-fp="${fingerprint}" src="${pictureAddress(fingerprint)}" alt="" loading="lazy" decoding="sync" onerror="${on.avaImgErr(theElement)}">`;
}

function avaImgErr(image: HTMLImageElement): void {
  const fingerprint = image.dataset.fp!;
  // The owner may give themselves a picture at any time. And in a tunnel nobody knows who has one: it comes again (put-off.ts).
  if (fingerprint === SELF || !navigator.onLine) {
    image.hidden = true;
    return;
  }
  misses.set(fingerprint, { v: avaVer(fingerprint), at: Date.now() });
  image.remove();
}

/** The owner has another picture: it shows wherever they stand on the page. */
export function ownPictureChanged(): void {
  ownPicture = String(Date.now());
  for (const image of picturesIn(document)) {
    if (image.dataset.fp !== SELF) continue;
    image.hidden = false;
    image.src = pictureAddress(SELF);
  }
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
  for (const image of picturesIn(document)) {
    if (image.dataset.fp === fingerprint) image.src = pictureAddress(fingerprint);
  }
}

/** Checks everybody shown under `root`; lists draw from what is known and never ask. */
export function avaCheckIn(root: ParentNode | null, fingerprint = ""): void {
  const shown = root ? picturesIn(root).map((image) => image.dataset.fp ?? "") : [];
  for (const person of new Set([fingerprint, ...shown])) {
    if (isFriend(person)) avaCheck(person);
  }
}

/** Hands loaded pictures on to a row that is drawn again: a moved picture neither reloads nor flashes. */
export function avaMoveImgs(from: Element, to: Element): void {
  handOn(picturesIn(from), to);
}

function handOn(loaded: HTMLImageElement[], root: Element): void {
  for (const image of picturesIn(root)) {
    const same = loaded.findIndex((old) => old.src === image.src);
    if (same >= 0) image.replaceWith(loaded.splice(same, 1)[0]!);
  }
}

export const on = expose({ avaImgErr, sessAvaHTML });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
