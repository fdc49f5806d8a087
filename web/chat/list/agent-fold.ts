// The owner's named agents stand below their Vozud in the conversation list. Folded, only those show that have news,
// are at work or are open; the chip on the Vozud's row folds and unfolds them. Desktop and phone share the choice.

import { byName, type Exposed, expose, theEvent } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { html, type Markup, nothing } from "../../core/markup";
import { api, whenMissing } from "../../core/requests/daemon";
import { fit, oneOf } from "../../core/shape";
import { stored } from "../../core/stored";
import { agentKey } from "../people/conversations";
import { AGENTS, type NamedAgent } from "../records";
import { chat } from "../state";

/** An older daemon doesn't know of them. */
export const readAgents = async (): Promise<NamedAgent[]> =>
  fit(AGENTS, await api("/api/a2a/agents").catch(whenMissing({}))).agents;

/** Reads the agents again; if that fails the known ones stay, and it is false. */
export async function myAgentsRefresh(): Promise<boolean> {
  const askedAt = Date.now();
  const agents = await readAgents().catch(() => null);
  if (agents) {
    chat._myAgents = agents;
    chat._askedAt.agents = askedAt;
  }
  return agents !== null;
}

const folded = stored("chat.agents.folded", oneOf("1", "0"));

const agFolded = (): boolean => folded.get() === "1";

function agFoldToggle(event: Event): void {
  // The chip stands in a row that opens a conversation.
  event.stopPropagation();
  event.preventDefault();
  folded.set(agFolded() ? "0" : "1");
  if (isPhonePage()) byName.mRenderChat?.();
  else byName.a2aRenderList?.();
}

/** The agents to list; `openKey` is the conversation on screen. */
export function agVisible<A extends NamedAgent>(agents: readonly A[], openKey: string): readonly A[] {
  if (!agFolded()) return agents;
  return agents.filter(({ name, unread, busy }) => unread > 0 || busy || agentKey(name) === openKey);
}

/** Newest first; those never talked to stay last, in their own order. */
export const agByRecent = <A extends NamedAgent>(agents: readonly A[]): A[] =>
  [...agents].sort((a, b) => b.last_ts - a.last_ts);

export function agFoldChipHTML(agents: readonly NamedAgent[]): Markup {
  if (agents.length === 0) return nothing;
  const open = !agFolded();
  return html`<button type="button" class="ag-fold ${open && "open"}" aria-expanded="${String(open)}" title="${
    open ? "收起" : "展开"
  }自建 Agent" onclick="${on.agFoldToggle(theEvent)}"><span>${agents.length} 个 Agent</span><i aria-hidden="true">›</i></button>`;
}

export const on = expose({ agFoldToggle });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
