// The activity log as a table for spreadsheet programs: the whole period, however long.

import { host } from "../core/device/host";
import { api } from "../core/requests/daemon";
import { deed } from "../core/requests/deed";
import { fit } from "../core/shape";
import { timeOf } from "../core/words/format";
import { saveAs } from "../files/names";
import { period, periodQuery, withZone } from "./period";
import { ACTIVITY, type ActivityEntry } from "./records";

const PAGE = 500;
const HEAD = ["id", "时间", "类别", "群名", "摘要", "result"];

/** Summaries hold other people's words: none may run as a formula where the file is opened. */
const harmless = (text: string): string => (/^[=+\-@\t\r]/.test(text) ? `'${text}` : text);

const cell = (text: string): string => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);

function row({ id, ts, kind, group, summary, result }: ActivityEntry): string[] {
  const time = timeOf(ts);
  return [id, time ? withZone(time) : "", kind, harmless(group), harmless(summary), harmless(result)];
}

async function wholePeriod(): Promise<ActivityEntry[]> {
  const all: ActivityEntry[] = [];
  // The owner may choose another one meanwhile.
  const bounds = periodQuery();
  for (;;) {
    const query = `limit=${PAGE}&offset=${all.length}&${bounds}`;
    const { entries } = fit(ACTIVITY, await api(`/api/a2a/activity?${query}`));
    all.push(...entries);
    if (entries.length < PAGE) return all;
  }
}

/** The Android app saves what the daemon writes; a browser gets the same from here. */
export async function exportActivity(button: HTMLButtonElement): Promise<void> {
  const { from, to } = period();
  // stays Chinese: a file's name
  const name = `活动日志_${`${from}-${to}`.replace(/[:T]/g, "")}.csv`;
  try {
    const path = `/api/a2a/activity/export?${periodQuery()}&name=${encodeURIComponent(name)}`;
    if (host.QuazelLocal?.download) return void host.QuazelLocal.download(path, name);
  } catch {
    // Then as in a browser.
  }
  const entries = await deed("导出失败：{message}", wholePeriod, { at: button });
  if (!entries) return;
  const rows = [HEAD, ...entries.map(row)];
  // The mark at the beginning tells spreadsheet programs how the Chinese is written.
  const text = `\ufeff${rows.map((cells) => `${cells.map(cell).join(",")}\r\n`).join("")}`;
  saveAs(new Blob([text], { type: "text/csv;charset=utf-8" }), name);
}
