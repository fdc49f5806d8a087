// Which program is to think for the Vozud: what there is on this machine, and what the owner has chosen on screen. Nothing
// changes until it is saved.

import { account } from "../../billing/early";
import { BRAIN_CONFIG, type BrainConfig, type RunnerChoice } from "../../billing/records";
import { type Markup, nothing } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import type { ModelOptions, ModelsView } from "./records";

export interface BrainSelection {
  /** The built-in runtime, another program that came with the panel, or one that the owner installed. */
  readonly mode: "vel" | "ready" | "host";
  /** Empty while none is chosen. */
  readonly host: string;
}

export const NOTHING_CHOSEN = {
  /** Nothing while the page follows what is saved. */
  sel: undefined as BrainSelection | undefined,
  /** A stored key is being replaced. */
  keyEditing: false,
  wbKeyEditing: false,
  /** How the last save went; it stays while lists arrive, until the owner chooses something else. */
  said: nothing as Markup,
};

export const brain = {
  ...NOTHING_CHOSEN,
  /** The models of the program that is chosen, or why they couldn't be read. */
  models: undefined as ModelsView | undefined,
  unread: "",
  /** Lists of models, by program and by who pays. */
  options: new Map<string, ModelOptions>(),
  stagesOpen: false,
};

export const config = (): BrainConfig => account.config!;
export const readConfig = async (): Promise<BrainConfig> =>
  fit(BRAIN_CONFIG, await api("/api/config/velagent"));

export const isBuiltIn = ({ bundled, name, available }: RunnerChoice): boolean =>
  bundled || (name === "zod" && available);

/** The built-in runtime has a card of its own. */
export const readyHosts = (): readonly RunnerChoice[] =>
  config().hosts.filter((host) => host.name !== "velagent" && isBuiltIn(host));
export const userHosts = (): readonly RunnerChoice[] =>
  config().hosts.filter(({ bundled, name }) => !bundled && name !== "zod" && name !== "velagent");
export const hostByName = (name: string): RunnerChoice | undefined =>
  config().hosts.find((host) => host.name === name);

/** What the page shows as chosen. */
export function selected(): BrainSelection {
  if (brain.sel) return brain.sel;
  const { builtin, runner } = config();
  if (builtin) return { mode: "vel", host: "" };
  const host = hostByName(runner);
  return { mode: host && isBuiltIn(host) ? "ready" : "host", host: runner };
}

/** The configured program, when the owner installed it. */
export function externalRunner(): string {
  const { builtin, runner } = config();
  const host = hostByName(runner);
  return builtin || (host && isBuiltIn(host)) ? "" : runner;
}
