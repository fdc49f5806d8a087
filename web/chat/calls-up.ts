// Functions that conversations call by name and that higher folders will own: cards, reminders, scenes, notices,
// billing. Whoever builds one exposes it from its own folder and deletes its line here.

import type { Markup } from "../core/markup";
import type { A2aStatus, BrainConfig, OwnerMsg } from "./records";

/** What a sentence answers: a matter's question, with the words that go in front of it. */
export interface MatterReply {
  qid: string;
  mid: string;
  prefix: string;
  raw: unknown;
}

declare module "../core/by-name" {
  interface Named {
    /** The network's sign-up page. */
    a2aOnboard(status: A2aStatus): void;
    /** Opens the menu for new friends, groups and agents below the pressed button, or closes it. */
    a2aPlusMenu(button: HTMLElement): void;
    /** What the contacts view shows of the selected contact. */
    a2aRenderContactMain(): void;
    agentOpenInMain(id: string): void;
    /** The host agent's terminal sessions, in the list column. */
    agentRenderList(): Promise<void>;
    bvFmtCny(cny?: number, grains?: number): string;
    bvOpenRecharge(): void;
    bvQuotaCardsFill(): void;
    /** Whether the account or the owner's key pays for this program's models. */
    bvRunnerUsesSource(runner: string): boolean;
    /** "brivora" or "own_key"; without a status the last known counts. */
    bvSourceOf(status: unknown, config: BrainConfig): string;
    /** Closes the panel with a conversation's history. */
    chClose(): void;
    chatQuickHTML(messages: readonly OwnerMsg[], index: number): Markup;
    /** The name that a mention of this member uses. */
    grpAtName(fingerprint: string, shown: string): string;
    /** Mentions a member at the caret of the desktop's group composer. */
    grpMentionInsert(name: string): void;
    groupRenderConv(gid: string, soft: boolean): Promise<void>;
    matterCardOf(m: OwnerMsg): Markup;
    /** The question that a quick reply answers, once. */
    matterQuickTake(): MatterReply | null;
    /** The phone's pages of a group and of a named agent. */
    mGroupConv(gid: string): Promise<void>;
    mMyAgentConv(name: string): Promise<void>;
    /** The phone's sheet for new friends, groups and agents. */
    mPlusSheet(): void;
    mRenderGroupConv(gid: string, soft: boolean): Promise<void>;
    /** The phone's sheet about a friend. */
    mShowFriendInfo(fingerprint: string): void;
    myAgentCreateDrawer(): void;
    myAgentRenderConv(name: string, soft: boolean): Promise<void>;
    /** The address of the owner's conversation about an organization. */
    organizationChatURL(id: string): string;
    scnEmptyHTML(): Markup;
    scnOwnerHTML(m: OwnerMsg, cls: string): Markup;
    scnRunBubbleHTML(m: OwnerMsg): Markup;
  }
}
