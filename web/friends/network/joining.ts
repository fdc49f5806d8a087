// Joining the network on which Vozuds meet. Until the owner has an identity there, this stands in place of the contacts.

import { A2A_STATUS, type A2aStatus } from "../../chat/records";
import { type Exposed, expose } from "../../core/by-name";
import { draw, html } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { openPage } from "../../core/page-parts/pages";
import { redrawPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";

/**
 * Draws a form that asks for a nickname and posts it to the daemon, which then makes the owner's
 * identity. The submit event of the form and its button both lead to a2aRegister, which finds the
 * field again by its id, since the drawn markup keeps no reference to it. The page is redrawn once
 * the daemon has accepted the name.
 */
const FIELD = "a2a-join-name";
const nameField = () => document.getElementById(FIELD) as HTMLInputElement | null;

function a2aOnboard({ name, name_placeholder, default_proxy }: A2aStatus): void {
  // The refresh of the contacts comes by as well, and what the owner is typing stays.
  if (nameField()) return;
  // A name that is only a placeholder isn't put into the field, so the owner starts with an empty
  // one and sees the example text.
  const chosen = name_placeholder ? "" : name;
  draw(
    openPage({ title: "启用澄枢互联（A2A）" }),
    html`<form class="friend-form join" onsubmit="${on.a2aRegister()};return false">
      <p>给你的分身起一个昵称。启用时会在本机生成一对密钥作为你的身份（<b>不是注册账号</b>——身份就是这对密钥，不存在任何服务器上）。</p>
      <p>之后你会得到一张<b>名片</b>，把它发给朋友、或扫朋友的名片来加好友。</p>
      <input class="inp" id="${FIELD}" maxlength="32" value="${chosen}" placeholder="例如 小舟" aria-label="分身的昵称" aria-describedby="a2a-join-hint" autocomplete="off">
      <p class="err" id="a2a-join-hint" role="alert"></p>
      ${btn("生成身份并启用", on.a2aRegister(), "main", undefined, "data-for-good")}
      <p><small>默认邮局（中转）：<span data-no-i18n>${default_proxy}</span>${!default_proxy && "(未配置 a2a_relay)"}</small></p>
      <p class="warns">启用后请备份 <code>~/.quazel/a2a/identity.json</code> —— 丢了私钥就丢了身份，无法找回。</p></form>`,
  );
}

async function a2aRegister(): Promise<void> {
  const field = nameField();
  if (!field) return;
  // Trimmed first, so a name of three blanks becomes "" and is treated as missing: the hint is
  // shown, the field gets the focus, and nothing is sent.
  const name = field.value.trim();
  const hint = document.getElementById("a2a-join-hint")!;
  // The same assignment clears the hint of an earlier attempt once there is a name.
  hint.textContent = name ? "" : "先给分身起个名字——名片上要写它，别人加你好友时看到的就是这个名字。";
  if (!name) return field.focus();
  // Asks the daemon each time it is called, because the status that the form was drawn from was
  // read before the registration.
  const isThere = async () => fit(A2A_STATUS, await api("/api/a2a/status")).enabled;
  const done = await deed<unknown>("澄枢互联没启用", (send) => send("/api/a2a/register", "POST", { name }), {
    at: hint,
    look: hasBecome(false, isThere, (is) => is),
  });
  // If the owner has left the form while the request ran, the field is out of the document and the
  // page they are on now isn't redrawn.
  if (done && field.isConnected) redrawPage();
}

const on = expose({ a2aOnboard, a2aRegister });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
