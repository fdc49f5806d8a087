// The apps that friends share with the owner, below the owner's own. Without any there is nothing to see.

import { type Exposed, expose } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { drawChanged, html, type Markup, nothing } from "../../core/markup";
import { tile } from "../../core/page-parts/app-icon";
import { pressable } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow, rowList, statusPill } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { on as friendApp } from "./friend-app";
import { INCOMING_SHARE, type IncomingShare } from "./records";

/** Fills the place that the apps page keeps for them, in either layout. */
async function fillFriendShareIncoming(): Promise<void> {
  // Each layout has its own element for this, and a page without it asks nothing of the daemon.
  const place = document.getElementById(isPhonePage() ? "mh-fs-incoming" : "fs-incoming-wrap");
  if (!place) return;
  // A failed request leaves the place as it was. That differs from an empty list, which clears it
  // further down.
  const reply = await api("/api/friendshare/incoming").catch(() => null);
  if (!reply) return;
  const { shares } = fit({ shares: [INCOMING_SHARE] }, reply);
  const draw = isPhonePage() ? phoneHTML : desktopHTML;
  // `nothing` takes away the whole section, heading included, once the last share is gone.
  drawChanged(place, shares.length > 0 ? draw(shares) : nothing);
}

const TAG = statusPill("over", "👥 好友共享");

/**
 * An empty title falls back to `app`, so a tile or row has a name to show.
 */
const titleOf = ({ app_title, app }: IncomingShare): string => app_title || app;

const desktopHTML = (shares: readonly IncomingShare[]): Markup =>
  section("👥 好友共享给我的", html`<div class="apps-offers">${shares.map(tileHTML)}</div>`, {
    soft: "好友把他的应用开放给你 · 实时数据 · 只你可见",
  });

function tileHTML(share: IncomingShare): Markup {
  const { fingerprint, app, from_note } = share;
  const title = titleOf(share);
  // Each part is encoded by itself, so a title "a/b" goes in as "a%2Fb" and doesn't add a part to
  // the address. The title comes last, which lets an address leave it out.
  const address = `#/friendapp/${[fingerprint, app, title].map(encodeURIComponent).join("/")}`;
  const content = html`${tile("violet", "👥")}
    <div><div class="apps-name"><b data-no-i18n>${title}</b>${TAG}</div><small>来自 <span data-no-i18n>${from_note}</span> · 实时数据 · 只你可见</small></div>`;
  // The desktop tile leads to an address within the panel, whereas the phone's row calls a
  // function.
  return pressable(address, "apps-offer fs-incoming", content, html`title="打开 ${from_note} 共享的应用"`);
}

const phoneHTML = (shares: readonly IncomingShare[]): Markup =>
  section("好友共享给我的", rowList(shares.map(rowHTML)));

/**
 * The row acts through `mOpenFriendApp`, which decides at the tap between a new window and a page
 * of the panel. No title is passed along, so that page names the app by `app`, even where this row
 * shows `app_title`.
 */
function rowHTML(share: IncomingShare): Markup {
  return listRow({
    name: titleOf(share),
    own: true,
    face: mChip("apps", "teal"),
    pills: TAG,
    soft: html`来自 <span data-no-i18n>${share.from_note}</span> · 实时数据`,
    act: friendApp.mOpenFriendApp(share.fingerprint, share.app),
    opens: true,
  });
}

/**
 * `fillFriendShareIncoming` isn't exported; callers elsewhere reach it through what is exposed
 * here.
 */
const on = expose({ fillFriendShareIncoming });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
