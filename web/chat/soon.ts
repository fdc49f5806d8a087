// Stands in the main pane where another folder will draw: conversations with friends, groups and named agents, and
// contacts. Once all of them are there, this file goes.

import { draw, html } from "../core/markup";
import { face } from "./avatars";
import { chat } from "./state";

/** Shows who it will be about; `key` is a conversation or a contact. */
export function paneSoon(key: string): void {
  const { friends = [], groups = [] } = chat._a2aData ?? {};
  const friend = friends.find(({ fingerprint }) => fingerprint === key);
  const group = groups.find(({ gid }) => `g_${gid}` === key);
  const agent = key.startsWith("ag_") ? key.slice(3) : "";
  const name = friend?.note ?? group?.name ?? agent;
  const pane = document.querySelector("#wx-main, #m-screen");
  const who = html`${face(key, name)}<h1 data-no-i18n>${name}</h1>`;
  if (pane) draw(pane, html`<div class="empty">${name !== "" && who}<p>这一页还没有建好。</p></div>`);
}
