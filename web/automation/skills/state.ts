// What the skills pages know and what the owner has chosen there. It lives as long as the panel is loaded, so that leaving
// and coming back loses neither a search nor the place in a catalogue.

import { api } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import type { SkillCatalogItem, SkillSource, SkillsData } from "./records";

export const SHARED = "quazel";

export const _sk = {
  tab: "installed",
  /** The library that is shown alone, or "all". */
  lib: "all",
  q: "",
  data: undefined as SkillsData | undefined,
  sources: [] as readonly SkillSource[],
  /** The catalogue that is open. */
  src: "",
  dq: "",
  cat: undefined as readonly SkillCatalogItem[] | undefined,
  catMore: "",
  catErr: "",
  /** What is being done to a skill, and why it failed last, by the key of its row. */
  busy: new Map<string, string>(),
  err: new Map<string, string>(),
  /** Libraries that show every row. */
  expandLib: new Set<string>(),
};

/** What pages and actions ask of each other. */
export const pages = {
  /** Draws what has changed. */
  skRender: () => {},
  /** Reads skills and sources again. */
  skLoad: async () => {},
};

/** Does something to a skill; how it stands shows at its row. */
export async function skAct(
  key: string,
  label: string,
  work: () => Promise<unknown>,
  done: string,
): Promise<void> {
  if (_sk.busy.has(key)) return;
  _sk.busy.set(key, label);
  _sk.err.delete(key);
  pages.skRender();
  try {
    await work();
  } catch (failure) {
    _sk.err.set(key, messageOf(failure));
    _sk.busy.delete(key);
    return pages.skRender();
  }
  _sk.busy.delete(key);
  toast(done);
  // The catalogue that is open keeps its place, and what was done there stands in it already.
  if (_sk.tab !== "discover") _sk.cat = undefined;
  await pages.skLoad();
}

export const skPost = (action: string, body: object): Promise<unknown> =>
  api(`/api/skills/${action}`, "POST", body);

export const skSrcName = (id: string): string => _sk.sources.find((source) => source.id === id)?.name ?? id;
export const skHostName = (id: string): string => _sk.data?.hosts.find((host) => host.id === id)?.name ?? id;
