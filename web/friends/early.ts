// What the chat page asks of friends and agents while it draws. It is there from the start, and small for that reason;
// everything else of this folder loads with its pages.

import "./reminders/card";
import { agentRows } from "../chat/list/rows";
import { chat } from "../chat/state";
import { type Exposed, expose } from "../core/by-name";
import { html, type Markup } from "../core/markup";

const rows = (): Markup =>
  html`${agentRows().map(({ markup }) => (typeof markup === "function" ? markup() : markup))}`;
const myAgentRows = rows;
const mMyAgentRows = rows;

/** Changes whenever the agents' rows do. */
const mAgentsSig = (): string =>
  chat._myAgents
    .map(({ name, busy, unread, last_ts }) => [name, busy ? 1 : 0, unread, last_ts].join("|"))
    .join("~");

export const on = expose({ myAgentRows, mMyAgentRows, mAgentsSig });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
