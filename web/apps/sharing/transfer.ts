// Handing the authorship of a published app to a friend, and taking over one that was offered.

import { face } from "../../chat/people/avatars";
import { type Exposed, expose } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { deed, type Send } from "../../core/requests/deed";
import { fit, type Shaped } from "../../core/shape";
import { confirmed } from "../../core/surfaces/confirmed";
import { openBox, uiPrompt } from "../../core/surfaces/dialogs";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { refreshApp } from "../open-app";
import { titleKnownOf } from "../state";
import { stillWaits } from "../still-waits";
import { TRANSFERRED } from "./records";

const FRIEND = { fingerprint: "", note: "", not_mutual: false };
type Friend = Shaped<typeof FRIEND>;

/**
 * The key for sorting. Without a note the whole fingerprint stands in, so such friends are ordered
 * among the noted ones.
 */
const labelOf = ({ fingerprint, note }: Friend): string => note || fingerprint;

/**
 * Entries without a fingerprint or marked `not_mutual` are dropped, so "" can mean "nobody" in the
 * picker. A failed request rejects, and the caller deals with that.
 */
async function readFriends(): Promise<Friend[]> {
  const { friends } = fit({ friends: [FRIEND] }, await api("/api/a2a/friends"));
  return friends
    .filter(({ fingerprint, not_mutual }) => fingerprint && !not_mutual)
    .sort((a, b) => labelOf(a).localeCompare(labelOf(b)));
}

/** The full fingerprint of the new author; "" when there is none. */
async function pickAppTransferTarget(name: string): Promise<string> {
  // Taken before the request, because it compares what is on screen then with what is there after
  // the answer.
  const waits = stillWaits();
  // Undefined means that the read failed, an empty list that there is nobody to pick. Both lead to
  // the prompt, with different words.
  const friends = await readFriends().catch(() => undefined);
  if (!waits()) return "";
  if (friends && friends.length > 0) return pickFriend(name, friends);
  const typed = await uiPrompt({
    title: "转交作者",
    about: name,
    body: friends
      ? html`你还没有可选择的 A2A 好友。可以先去通讯录添加好友，或在下面输入对方的完整身份指纹。`
      : html`好友名单没读到。可以在下面输入对方的完整身份指纹，或稍后再选。`,
    placeholder: "对方的 A2A 身份指纹",
    okText: "继续转交",
  });
  // A prompt that gives no text ends as "", on which `transferApp` stops without a request.
  return typed?.trim() ?? "";
}

/**
 * A shortened fingerprint has 10 + 1 + 6 = 17 characters, so cutting starts only where it saves
 * some: 18 stay whole, 40 become 17.
 */
const LONGEST = 18;
const short = (fingerprint: string): string =>
  fingerprint.length > LONGEST ? `${fingerprint.slice(0, 10)}…${fingerprint.slice(-6)}` : fingerprint;

const nameOf = ({ note }: Friend): string => note.trim() || t("未备注好友");

/**
 * The row shows a shortened fingerprint but carries the full one in `data-fingerprint`, which the
 * click on the list reads back.
 */
function friendHTML(friend: Friend, chosen: boolean): Markup {
  const { fingerprint } = friend;
  const label = nameOf(friend);
  return html`<button type="button" class="pick-friend" role="option" aria-selected="${String(chosen)}" data-fingerprint="${fingerprint}" data-no-i18n>
    ${face(fingerprint, label)}<span><b>${label}</b><small>${short(fingerprint)}</small></span>${chosen && html`<i>✓</i>`}</button>`;
}

const NO_MATCH = html`<p class="empty">没有匹配的好友</p>`;

function pickFriend(name: string, friends: readonly Friend[]): Promise<string> {
  return new Promise((resolve) => {
    const content = html`<h2 class="ui-modal-head"><span>转交「<span data-no-i18n>${titleKnownOf(name)}</span>」的作者</span></h2>
      <div class="ui-modal-body pick-author" data-about="${name}"><p>从 A2A 好友中选择新作者。系统会在后台使用完整身份指纹验签。</p>
      <input type="search" class="inp" placeholder="搜索好友姓名" aria-label="搜索好友姓名" autocomplete="off">
      <div role="listbox" aria-label="好友" class="pick-friends" tabindex="-1"></div>
      <button type="button" class="link-btn">找不到？输入其他身份指纹</button>
      <input type="text" class="inp" placeholder="对方的完整 A2A 身份指纹" aria-label="对方的完整 A2A 身份指纹" autocomplete="off" autocapitalize="none" spellcheck="false" hidden></div>
      <div class="ui-modal-foot"><button type="button" class="btn ghost">取消</button><button type="button" class="btn" disabled data-for-good>发起转交</button></div>`;
    // Dismissing the box has to resolve as well, or `transferApp` would wait for good.
    const { box, close } = openBox(t("转交作者"), content, { dismissed: () => resolve("") });
    // The selectors must match the markup above, as a missing part isn't checked for. Both foot
    // buttons have `btn`, hence the `:not(.ghost)` for the one that sends.
    const part = <E extends HTMLElement>(selector: string) => box.querySelector<E>(selector)!;
    const search = part<HTMLInputElement>('[type="search"]');
    const list = part(".pick-friends");
    const field = part<HTMLInputElement>('[type="text"]');
    const go = part<HTMLButtonElement>(".btn:not(.ghost)");
    // A full fingerprint, or "" for nobody. Together with `field.hidden` it decides what `target`
    // returns, so `paint` has to run after either changes.
    let chosen = "";

    const paint = () => {
      const wanted = search.value.trim().toLowerCase();
      // The fingerprint is searched along with the note. An empty search is included in any text
      // and so shows all friends.
      const isFound = ({ note, fingerprint }: Friend) =>
        `${note} ${fingerprint}`.toLowerCase().includes(wanted);
      // While the text field shows, no row counts as chosen, since the typed fingerprint is what
      // would be sent.
      const who = friends.find(({ fingerprint }) => field.hidden && fingerprint === chosen);
      const found = friends.filter(isFound);
      // Whoever is chosen stays in sight, whatever is looked for next.
      const shown = !who || found.includes(who) ? found : [who, ...found];
      const rows = shown.map((friend) => friendHTML(friend, friend === who));
      // This goes by `found`, not `shown`: a chosen friend kept in sight can stand above the words
      // that nothing matches.
      draw(list, html`${rows}${found.length === 0 && NO_MATCH}`);
      draw(
        go,
        who ? html`发起转交给<span class="cut pick-who" data-no-i18n>${nameOf(who)}</span>` : html`发起转交`,
      );
      go.disabled = !target();
    };
    /** What was typed counts while its field shows. */
    const target = () => (field.hidden ? chosen : field.value.trim());
    const answer = (fingerprint: string) => {
      close();
      resolve(fingerprint);
    };

    search.oninput = paint;
    // With nobody chosen, text that arrives here opens the field and counts. With a friend chosen
    // the field stays hidden and the choice stands.
    field.oninput = () => {
      // What couldn't be sent the last time comes back into it, perhaps after a friend was chosen.
      field.hidden = chosen !== "";
      paint();
    };
    // One handler on the list serves the rows of each later `paint`. `closest` finds the row when
    // the press lands on something inside it.
    list.onclick = ({ target: clicked }) => {
      const row = (clicked as Element).closest<HTMLElement>("[data-fingerprint]");
      if (!row) return;
      chosen = row.dataset.fingerprint!;
      field.hidden = true;
      paint();
      // The row is looked up after the drawing, so that the focus lands on the one now in the
      // list.
      list.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
    };
    // `chosen` must be emptied first: otherwise the first letter typed would hide the field again
    // through `field.oninput`. The focus comes last because a hidden field can't take it.
    part(".link-btn").onclick = () => {
      chosen = "";
      field.hidden = false;
      paint();
      field.focus();
    };
    part(".btn.ghost").onclick = () => answer("");
    go.onclick = () => answer(target());
    // The first drawing has to wait until `target` is defined, as `paint` calls it for the state
    // of the button.
    paint();
    search.focus();
  });
}

/**
 * Encoding keeps the name one segment of the path: "a/b" becomes "a%2Fb". `what` goes in as it is.
 */
const pathOf = (name: string, what: string): string =>
  `/api/apps/${encodeURIComponent(name)}/transfer/${what}`;

async function transferApp(name: string): Promise<void> {
  const target_fp = await pickAppTransferTarget(name);
  if (!target_fp) return;
  const offer = (send: Send) => send(pathOf(name, "initiate"), "POST", { target_fp });
  // The success message depends on a truthy result. The request itself is built from the target
  // picked above, which is not empty here.
  const done = await deed("发起转交失败: {message}", offer);
  if (!done) return;
  const more = "转交邀请已发起，请目标作者在其应用详情中点击“接受作者转交”";
  toast(isPhonePage() ? "转交邀请已发起" : more, "success");
}

async function acceptAppTransfer(name: string): Promise<void> {
  const app = html`「<b data-no-i18n>${titleKnownOf(name)}</b>」`;
  const question = isPhonePage()
    ? html`<p>接受后你将成为${app}的新作者，旧安装用户仍能继续更新。</p>`
    : html`<p>接受后，你将成为${app}的新作者。旧应用 ID 会安全迁移，原有安装用户仍能继续更新。</p>`;
  if (!(await confirmed("接受作者转交", question, { okText: "确认接受" }))) return;
  const reply = await deed("接受转交失败: {message}", (send) => send(pathOf(name, "accept"), "POST"));
  if (!reply) return;
  const { version, new_id } = fit(TRANSFERRED, reply);
  // An empty `version` adds nothing to the message; "1.2" adds the part about the upgrade.
  const upgraded = version && t(" · 版本已升级为 {version}", { version });
  const id = isPhonePage() ? "" : t("，新应用 ID：{new_id}", { new_id });
  toast(t("作者转交已完成") + upgraded + id, "success");
  await refreshApp(name);
}

export const on = expose({ transferApp, acceptAppTransfer });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
