// The friends who may open an app and see its live data. Granting needs remote access, taking back doesn't.

import { face } from "../../chat/people/avatars";
import { type Exposed, expose } from "../../core/by-name";
import { drawLong } from "../../core/drawing/long-list";
import { isPhonePage } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { deed, hasBegun } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { titleKnownOf } from "../state";
import { blockOf, fillBlock } from "./blocks";
import { FRIEND_SHARES, type FriendGrant, type FriendShareState } from "./records";

/**
 * Shows the friends for one app, each with a button that grants or takes back access, and carries
 * out those presses. `fsRenderList` reads the state from the daemon, puts up a frame and then
 * fills the rows into it. A press goes through `change`, which sends the request and calls
 * `fsRenderList` again, so what is shown comes from a fresh read and not from a guess at the
 * outcome.
 */
const BLOCK = "fs-list";

const readGrants = async (app: string): Promise<FriendShareState> =>
  fit(FRIEND_SHARES, await api(`/api/friendshare/app/${encodeURIComponent(app)}`));

/**
 * A fingerprint that the reply doesn't list counts as not granted, the same as one listed with
 * `granted` false.
 */
const isGranted = async (app: string, fp: string): Promise<boolean> =>
  (await readGrants(app)).friends.some(({ fingerprint, granted }) => fingerprint === fp && granted);

export async function fsRenderList(name: string): Promise<void> {
  const list = blockOf(BLOCK, name);
  if (!list) return;
  // Some have thousands of friends.
  const fill = ({ tunnel_ready, friends }: FriendShareState) => {
    // `tunnel_ready` holds for the whole reply, but a row is drawn from its friend alone, so each
    // one gets a copy as `reachable`.
    const rows = friends.map((friend) => ({ ...friend, reachable: tunnel_ready }));
    // With no friends the frame holds the words of `nobodyHTML` in place of a list, so there may
    // be nothing to fill.
    const host = list.querySelector(".row-list");
    if (host) drawLong(host, rows, (friend) => rowHTML(name, friend));
  };
  await fillBlock(list, () => readGrants(name), frameHTML, fill);
}

/**
 * The list goes in empty, and `fill` draws its rows afterwards. The warning about remote access
 * stands above either outcome, with friends or without.
 */
const frameHTML = ({ tunnel_ready, friends }: FriendShareState): Markup =>
  html`${!tunnel_ready && unreachableHTML()}${friends.length > 0 ? rowList("") : nobodyHTML()}`;

/**
 * The link sits between the two halves, and each layout words them differently: the phone reads
 * 请先到「我的 · 远程访问」开启。
 */
export const unreachableHTML = (): Markup => {
  const [before, after] = isPhonePage() ? ["请先到", "开启。"] : ["请先在", "里开启。"];
  return html`<p class="fs-warning">⚠ 还没开启远程访问（反向隧道），对方无法访问共享应用。${before}<a href="#/me">「我的 · 远程访问」</a>${after}</p>`;
};

const nobodyHTML = (): Markup =>
  isPhonePage()
    ? html`<p>你还没有 A2A 好友。<br>先去「通讯录」加个好友，再把应用分享给他。</p>`
    : html`<p>你还没有 A2A 好友。先去「通讯录」加个好友，再分享应用给他。</p>`;

const SHORT_FINGERPRINT = 8;

function rowHTML(app: string, friend: FriendGrant & { reachable: boolean }): Markup {
  const { fingerprint, note, granted, access_count: count, reachable } = friend;
  // Without a note, a fingerprint "a1b2c3d4e5f6" gives the name "a1b2c3d4". The pill is then left
  // out, since it would repeat the name.
  const name = note || fingerprint.slice(0, SHORT_FINGERPRINT);
  const visits = count > 0 ? `已分享 · 访问 ${count} 次` : "已分享 · 尚未访问";
  const why = !isPhonePage() && html`title="先开启远程访问"`;
  // This goes on the share button alone: a grant can be taken back while remote access is off.
  const off = !reachable && html`disabled ${why}`;
  return listRow({
    name,
    own: true,
    face: face(fingerprint, name),
    // Friends may have the same name, and one press shares.
    pills: !!note && html`<code>${fingerprint.slice(0, SHORT_FINGERPRINT)}</code>`,
    soft: granted ? visits : "未分享",
    controls: granted
      ? btn("撤销", on.fsRevoke(app, fingerprint), "danger")
      : btn("分享", on.fsGrant(app, fingerprint), "plain", undefined, html`data-for-good ${off}`),
  });
}

/**
 * Makes the handler for one direction. `look` reads the grants back and compares them with the
 * direction: a grant has happened once `isGranted` is true, a revocation once it is false. Both
 * directions give the same `sets` for an app and a friend, because they change the same grant.
 */
const change = (what: "grant" | "revoke") => async (app: string, fp: string) => {
  await deed(
    `「${titleKnownOf(app)}」${what === "grant" ? "没分享出去" : "的分享没撤销"}`,
    (send) => send(`/api/friendshare/${what}`, "POST", { app, fp }),
    {
      sets: `/api/friendshare ${app} ${fp}`,
      look: hasBegun(async () => (await isGranted(app, fp)) === (what === "grant")),
    },
  );
  await fsRenderList(app);
};

const on = expose({ fsGrant: change("grant"), fsRevoke: change("revoke") });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
