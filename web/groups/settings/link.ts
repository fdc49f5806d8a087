// How others find the way into a group: its link, also as a code to scan, and the applications that wait for its owner.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { copyAndSay } from "../../core/input/copy";
import { draw, drawChanged, html, type Markup, nothing } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { listRow } from "../../core/page-parts/pieces";
import { hasBecome } from "../../core/requests/deed";
import { t } from "../../core/words/labels";
import type { GroupView } from "../records";
import { change, fieldOf, isMember, readApplications } from "./changes";
import { named } from "./members";
import type { JoinApplication } from "./records";
import { block, words } from "./words";

/**
 * The same text stands in the first drawing and comes back through `groupLinkHintRefresh` when the
 * owner chooses plain invitation again.
 */
const GRP_LINK_EMPTY_HINT = "本群仅限受邀，没有链接；改成『可申请』或『公开』后这里出现群链接";
const GRP_LINK_PENDING_HINT = "点「保存」后这里出现群链接";

/**
 * Keyed by the values of `profile.join`. The sentence chosen here closes the line under the link
 * and its code.
 */
const HOW: Readonly<Record<string, string>> = {
  open: "对方凭链接申请即自动进群",
  apply: "对方凭链接申请，你在下方「进群申请」里通过",
  paid: "对方付费后凭链接申请，你在下方「进群申请」里核验通过",
  invite: "公开群卡可被搜到 / 凭链接解析",
};

/**
 * Looked up at each call, so the answer is null while the section isn't on the page.
 */
const place = () => document.getElementById("grp-link-sec");

/** It follows what is saved, not what is chosen in the form. */
export function linkDrawn({ uri, profile = {} }: GroupView): void {
  // `||` lets an empty string count as "invite" too, the same default as in the form.
  const join = profile.join || "invite";
  // A link needs an address and a way in. With join "invite" and `public` unset there is none;
  // with "invite" and `public` true there is one, and so with "apply" whatever `public` says. An
  // empty `uri` rules it out in each case.
  const isShared = uri !== "" && (join !== "invite" || profile.public === true);
  // `hasOwn` keeps a value such as "constructor" from finding something inherited; a way to join
  // that isn't listed gets an empty sentence.
  const how = Object.hasOwn(HOW, join) ? HOW[join] : "";
  const title = html`<h2 class="card-h">${icon("link")}<span>群链接</span></h2>`;
  const body = isShared
    ? html`<code>${uri}</code><div class="btns">${btn("复制群链接", on.groupCopyURI(uri), "plain", "clip")}${btn("群二维码", on.groupQRToggle(theElement, uri), "plain", "apps", html`aria-expanded="false"`)}</div><div class="grp-qr" hidden></div><p><span>把链接或二维码发给想拉的人：</span><span>${how}</span></p>`
    : html`<p class="grp-link-hint">${GRP_LINK_EMPTY_HINT}</p>`;
  drawChanged(place()!, html`${title}<div class="card-b">${body}</div>`);
  // This class is the record of whether a link is shown: `groupLinkPresent` reads it before and
  // after a save, so it has to change together with the body.
  place()!.classList.toggle("no-link", !isShared);
}

/**
 * Comparing with `false` makes a missing section, which gives undefined, count as having no link.
 */
export const groupLinkPresent = (): boolean => place()?.classList.contains("no-link") === false;

/** Says that saving will bring a link. */
export function groupLinkHintRefresh(joinId: string, publicId: string): void {
  // The hint is in the section only while no link is drawn; with a link there is nothing to
  // rewrite.
  const hint = place()?.querySelector(".grp-link-hint");
  // Looks at the form, not at what is saved: "invite" with the public box ticked already promises
  // a link. Both fields must be on the page, as they are read even when there is no hint.
  const comes = fieldOf(joinId)!.value !== "invite" || fieldOf<HTMLInputElement>(publicId)!.checked;
  if (hint) hint.textContent = t(comes ? GRP_LINK_PENDING_HINT : GRP_LINK_EMPTY_HINT);
}

/** Lights up for a moment. */
export function groupLinkShow(): void {
  // Removing the class when the animation ends lets the next call start it again; `once` keeps
  // listeners from piling up.
  const link = place()!;
  link.classList.add("fresh");
  link.addEventListener("animationend", () => link.classList.remove("fresh"), { once: true });
  link.scrollIntoView({ behavior: "smooth", block: "center" });
}

/**
 * The image is asked for at the first opening and then kept, so later presses just hide or show
 * it. Encoding keeps a "&" or "#" in the address from ending the query value early.
 */
function groupQRToggle(button: HTMLElement, uri: string): void {
  const box = place()!.querySelector<HTMLElement>(".grp-qr")!;
  if (!box.firstElementChild)
    draw(box, html`<img src="/api/qr.svg?text=${encodeURIComponent(uri)}" alt="群二维码">`);
  box.hidden = !box.hidden;
  button.setAttribute("aria-expanded", String(!box.hidden));
}

const groupCopyURI = (uri: string): Promise<void> => copyAndSay(uri, words().copied);

const HASH_LENGTH = 10;

/**
 * The place for applications is made for the owner alone, so for others this returns at once. An
 * empty list clears the block instead of leaving a heading that counts 0.
 */
export function applicationsDrawn(gid: string, applications: readonly JoinApplication[]): void {
  const host = document.getElementById("grp-applications");
  if (!host) return;
  const title = t("进群申请（{n}）", { n: applications.length });
  const rows = applications.map((one) => applicationRow(gid, one));
  drawChanged(host, rows.length > 0 ? block("addc", title, html`${rows}`) : nothing);
}

function applicationRow(gid: string, { fp, name, note, payment }: JoinApplication): Markup {
  const hash = payment?.tx_hash;
  // False without a hash, also for an empty one. The text shows the first ten characters; the
  // whole hash is in the title.
  const paid =
    !!hash &&
    html`<span title="${hash}">${icon("coin")} tx ${hash.slice(0, HASH_LENGTH)}…（自行链上核验）</span>`;
  return listRow({
    name: named(name, fp),
    own: true,
    soft: (note || hash) && html`<span data-no-i18n>${note}</span> ${paid}`,
    controls: html`${btn("拒绝", on.groupRejectApp(gid, fp), "quiet", undefined, "data-for-good")}${btn("通过", on.groupApproveApp(gid, fp), "plain", undefined, "data-for-good")}`,
  });
}

/** Another device may have decided otherwise. */
const isDecided = (gid: string, fp: string, letsIn: boolean) =>
  hasBecome(
    { asks: true, isIn: false },
    async () => ({
      asks: (await readApplications(gid)).some((one) => one.fp === fp),
      isIn: await isMember(gid, fp),
    }),
    ({ asks, isIn }) => !asks && (isIn === letsIn || undefined),
  );

/**
 * The look in `isDecided` gives true once the application is gone and the person is a member,
 * false while it still waits, and undefined if it is gone without membership.
 */
const groupApproveApp = (gid: string, fp: string): Promise<void> =>
  change({
    gid,
    what: "applications/approve",
    body: { fp },
    done: words().approved,
    failed: "没能批准入群申请",
    look: isDecided(gid, fp, true),
  });

/**
 * The same look with the sign turned: gone and not a member is true, gone but a member is
 * undefined, since the application was then settled the other way.
 */
const groupRejectApp = (gid: string, fp: string): Promise<void> =>
  change({
    gid,
    what: "applications/reject",
    body: { fp },
    done: "已拒绝（不通知对方）",
    failed: "没能拒绝入群申请",
    look: isDecided(gid, fp, false),
  });

/**
 * Calling a function through `on` gives the markup of a handler and doesn't run it. The drawing
 * functions above use `on` only when they are called, so it can be set last.
 */
const on = expose({ groupQRToggle, groupCopyURI, groupApproveApp, groupRejectApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
