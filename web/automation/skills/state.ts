// What the skills pages know and what the owner has chosen there. It lives as long as the panel is loaded, so that leaving
// and coming back loses neither a search nor the place in a catalogue.

import { viewGuard } from "../../core/page";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome, whenOver } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import {
  SKILL_SOURCES,
  SKILLS,
  type Skill,
  type SkillCatalogItem,
  type SkillSource,
  type SkillsData,
} from "./records";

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

export const readSkills = async (): Promise<SkillsData> => fit(SKILLS, await api("/api/skills?check=1"));
export const readSources = async (): Promise<readonly SkillSource[]> =>
  fit(SKILL_SOURCES, await api("/api/skills/sources")).sources;

/** What can be done to a skill, by the name of its endpoint: what its row says meanwhile, and how it ended. */
const DEEDS = {
  install: ["安装中", "「{name}」装好了", "「{name}」没装上"],
  update: ["更新中", "「{name}」已更新", "「{name}」没更新"],
  link: ["接入中", "「{name}」已接到各家 Agent", "「{name}」没接到各家 Agent"],
  adopt: ["加入中", "「{name}」已加到澄枢技能库", "「{name}」没加到澄枢技能库"],
  uninstall: ["卸载中", "「{name}」已卸载", "「{name}」没卸载"],
} as const;

export interface SkillDeed {
  /** Of its row. */
  readonly key: string;
  readonly name: string;
  readonly what: keyof typeof DEEDS;
  readonly body: object;
  /** Whether the skills, as they are, show that it is done. */
  readonly isDone: (skills: readonly Skill[]) => boolean;
}

/** Does something to a skill. How it stands shows at its row, and in a toast where that isn't on screen. True when done. */
export async function skAct({ key, name, what, body, isDone }: SkillDeed): Promise<boolean> {
  if (_sk.busy.has(key)) return false;
  const alive = viewGuard();
  const [underWay, worked, failed] = DEEDS[what];
  _sk.busy.set(key, underWay);
  _sk.err.delete(key);
  pages.skRender();
  const at = (why: string): boolean => {
    _sk.busy.delete(key);
    _sk.err.set(key, why);
    pages.skRender();
    return alive() && !!document.querySelector(`.sk-err[data-key="${CSS.escape(key)}"]`);
  };
  const atItsEnd = () =>
    whenOver(async () => {
      const { skills } = await readSkills();
      return isDone(skills) ? skills : undefined;
    });
  const done = await deed(
    failed.replace("{name}", () => name),
    (send) => send(`/api/skills/${what}`, "POST", body),
    { at, look: hasBecome(_sk.data?.skills, atItsEnd, isDone) },
  );
  _sk.busy.delete(key);
  if (done) toast(t(worked, { name }));
  else pages.skRender();
  return !!done;
}

export const skSrcName = (id: string): string => _sk.sources.find((source) => source.id === id)?.name ?? id;
export const skHostName = (id: string): string => _sk.data?.hosts.find((host) => host.id === id)?.name ?? id;
