// What the daemon has picked for the owner, and the cards of it. Without any, there are those that everybody has.

import { daysAgo, fmtHM, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { SCENE_KINDS } from "./kinds";
import type { ScenePick, ScenePool } from "./records";
import { SCENES_COMMON, type SceneCard, type SceneUse } from "./templates";

export const scenes = {
  _scn: undefined as ScenePool | undefined,
  /** Names of the scheduled tasks that are on. */
  _scnCron: new Set<string>(),
  _scnCat: "all",
};

const KNOWN = Object.keys(SCENE_KINDS);

function scnFromPick(pick: ScenePick): SceneCard {
  const kinds = scenes._scn?.rules?.kinds ?? KNOWN;
  const uses = pick.uses
    .filter(({ kind }) => KNOWN.includes(kind) && kinds.includes(kind))
    .map(({ kind, text, optional }): SceneUse => [kind, text, optional]);
  return {
    id: pick.id,
    pick: true,
    pinned: pick.pinned,
    watching: pick.watching,
    t: pick.title,
    freq: pick.freq || "一次",
    cat: pick.cat,
    why: pick.why,
    how: pick.how,
    from: pick.from_kind ? [pick.from_kind, pick.from_label] : undefined,
    exp: pick.expire_at,
    pb: pick.playbook,
    fix: pick.fix,
    app: pick.app ? pick.app_name : "",
    made: pick.made_app,
    uses,
  };
}

export const scnPicks = (): SceneCard[] => scenes._scn?.picks.map(scnFromPick) ?? [];

export function scnBase(): readonly SceneCard[] {
  const picks = scnPicks();
  return picks.length > 0 ? picks : SCENES_COMMON;
}

export const scnFind = (id: string): SceneCard | undefined =>
  [...scnPicks(), ...SCENES_COMMON].find((card) => card.id === id);

/** A card's own text in the owner's language; the daemon writes in it already. */
export const scnTr = (card: SceneCard, text: string): string => (card.pick ? text : t(text));

export function scnConnected(kind: string): boolean {
  const conn = SCENE_KINDS[kind]?.conn;
  return !conn || !!scenes._scn?.conns[conn];
}

/** The first source that has to be connected before it can start; of the optional ones those that are ticked count. */
export function scnMissing({ uses, needOne }: SceneCard, ticked?: ReadonlySet<number>): string {
  const needed = uses.find(([kind, , optional], i) => (!optional || ticked?.has(i)) && !scnConnected(kind));
  if (needed) return needed[0];
  const others = uses.filter(([, , optional]) => optional);
  return needOne && others.length > 0 && !others.some(([kind]) => scnConnected(kind)) ? others[0]![0] : "";
}

/** What to do about a source that is missing. */
export function scnConnText(kind: string, first = false): string {
  const text = kind === "wechat" ? "接上微信聊天记录" : `连接${SCENE_KINDS[kind]?.name}`;
  return first ? `先${text}` : text;
}

/** The scheduled task that it sets up. */
export function scnCronName({ uses }: SceneCard): string {
  const [, text = ""] = uses.find(([kind]) => kind === "cron") ?? [];
  return text.split(" · ").at(-1)!.trim();
}

export function scnRunning(card: SceneCard): boolean {
  const name = scnCronName(card);
  return name !== "" && (scenes._scnCron.has(name) || scenes._scnCron.has(scnTr(card, name)));
}

export const scnPbStat = ({ pb }: SceneCard) => (pb ? scenes._scn?.playbooks[pb] : undefined);

/** Shown in the last week before it is too late. */
export function scnExpLabel({ exp }: SceneCard): string {
  const date = timeOf(exp);
  if (!date || date.getTime() <= Date.now()) return "";
  const days = -daysAgo(date);
  if (days >= 7) return "";
  if (days === 0) return fmtHM(date) >= "23:59" ? "今天" : `今天 ${fmtHM(date)} 前`;
  return days === 1 ? "明天" : `${days} 天内`;
}
