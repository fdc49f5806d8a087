// The states of a mission, the work that one Vozud does for another: the same words and colours wherever one is shown.

import type { Tone } from "../../core/page-parts/pieces";

/** Whether the owner's Vozud has given it to somebody, or has taken it on. */
export type Direction = "sent" | "received";

interface MissionStatus {
  readonly label: string;
  readonly tone: Tone;
  /** The section of the list that holds it; without one "进行中". */
  readonly group?: "待验收" | "已结算";
}

const STATUSES = new Map<string, MissionStatus>([
  ["draft", { label: "草稿", tone: "fine" }],
  ["open", { label: "开放中", tone: "fine" }],
  ["bidding", { label: "竞标中", tone: "fine" }],
  ["assigned", { label: "已指派", tone: "fine" }],
  ["in_progress", { label: "进行中", tone: "going" }],
  ["delivered", { label: "已交付", tone: "soon", group: "待验收" }],
  ["accepted", { label: "已验收", tone: "soon", group: "待验收" }],
  ["settled", { label: "已结算", tone: "over", group: "已结算" }],
  ["cancelled", { label: "已取消", tone: "over" }],
  ["rejected", { label: "已婉拒", tone: "failed" }],
  ["rework", { label: "打回重做", tone: "waits" }],
]);

/** A status that isn't known yet shows as the daemon names it. */
export const _missionStatusLabel = (status: string): string => STATUSES.get(status)?.label ?? status;

export const missionTone = (status: string): Tone => STATUSES.get(status)?.tone ?? "fine";

export const missionGroup = (status: string) => STATUSES.get(status)?.group ?? "进行中";

export const missionAddress = (id: string): string => `#/tasks/detail/${encodeURIComponent(id)}`;
