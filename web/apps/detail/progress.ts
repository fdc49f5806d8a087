// How far the run of an app has come, in one sentence.

import { t } from "../../core/words/labels";
import type { BatchProgress } from "./records";

/** Names the batch under way. */
export function procText(progress: BatchProgress | undefined): string {
  if (!progress?.events) return t("准备中…");
  const { events, total, done, stage, percent } = progress;
  const all = t("共 {events} 条", { events });
  if (!total) return all;
  return [
    t("第 {batch}/{total} 批", { batch: Math.min(done + 1, total), total }),
    stage && t("{stage}中", { stage }),
    percent !== undefined && t("约 {percent}%", { percent }),
    all,
  ]
    .filter(Boolean)
    .join(" · ");
}
