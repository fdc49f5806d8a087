// What the skills pages know and what the owner has chosen there. It lives as long as the panel is loaded, so that leaving
// and coming back loses neither a search nor the place in a catalogue.

import { api } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { viewGuard } from "../../core/page";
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

/** What can be done to a skill, by the name of its endpoint: what its row says meanwhile, and how it ended. */
const DEEDS = {
  install: ["安装中", "「{name}」装好了", "「{name}」没装上：{message}"],
  update: ["更新中", "「{name}」已更新", "「{name}」没更新：{message}"],
  link: ["接入中", "「{name}」已接到各家 Agent", "「{name}」没接到各家 Agent：{message}"],
  adopt: ["加入中", "「{name}」已加到澄枢技能库", "「{name}」没加到澄枢技能库：{message}"],
  uninstall: ["卸载中", "「{name}」已卸载", "「{name}」没卸载：{message}"],
} as const;
export type Deed = keyof typeof DEEDS;

/** Does something to a skill. How it stands shows at its row, and in a toast where that isn't on screen. */
export async function skAct(
  key: string,
  name: string,
  deed: Deed,
  body: object,
  done?: () => void,
): Promise<void> {
  if (_sk.busy.has(key)) return;
  const alive = viewGuard();
  const [underWay, worked, failed] = DEEDS[deed];
  _sk.busy.set(key, underWay);
  _sk.err.delete(key);
  pages.skRender();
  try {
    await api(`/api/skills/${deed}`, "POST", body);
  } catch (failure) {
    const message = messageOf(failure);
    _sk.err.set(key, message);
    _sk.busy.delete(key);
    pages.skRender();
    const isSeen = alive() && document.querySelector(`.sk-err[data-key="${CSS.escape(key)}"]`);
    if (!isSeen) toast(t(failed, { name, message }), "error");
    return;
  }
  _sk.busy.delete(key);
  done?.();
  toast(t(worked, { name }));
  // The catalogue that is open keeps its place, and what was done there stands in it already.
  if (_sk.tab !== "discover") _sk.cat = undefined;
  await pages.skLoad();
}

export const skSrcName = (id: string): string => _sk.sources.find((source) => source.id === id)?.name ?? id;
export const skHostName = (id: string): string => _sk.data?.hosts.find((host) => host.id === id)?.name ?? id;
