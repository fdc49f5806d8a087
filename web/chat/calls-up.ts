// Functions that conversations call by name and that higher folders will own: cards, reminders, scenes, notices,
// billing. Whoever builds one exposes it from its own folder and deletes its line here.

import type { Markup } from "../core/markup";
import type { BrainConfig, OwnerMsg } from "./records";

declare module "../core/by-name" {
  interface Named {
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
    /** The address of the owner's conversation about an organization. */
    organizationChatURL(id: string): string;
    scnEmptyHTML(): Markup;
    scnOwnerHTML(m: OwnerMsg, cls: string): Markup;
    scnRunBubbleHTML(m: OwnerMsg): Markup;
  }
}
