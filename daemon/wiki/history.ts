// How each document came to be what it is. What was written before the daemon started is worked out when somebody asks:
// the documents grew paragraph by paragraph.

import { pages, runs } from "../cast";
import { ago } from "../clock";

interface Text {
  readonly path: string;
  readonly content: string;
  readonly modified: string;
}

interface Revision {
  readonly time: string;
  readonly message: string;
  readonly text: string;
}

const RUN = `run ${runs.agenda.id}`;

/** Where a run of an app has written, or the owner: the oldest first. */
const PAST: Readonly<Record<string, readonly Revision[]>> = {
  [pages.figures.path]: [
    { time: ago({ days: 210 }), message: "新建", text: "# 口径\n\n销售额含退货。" },
    {
      time: ago({ days: 40 }),
      message: "手动修改：写上更新时间",
      text: "# 口径\n\n销售额含退货。\n\n每周一早上更新。",
    },
    {
      time: ago({ days: 1 }),
      message: RUN,
      text: `# 口径\n\n${pages.figures.about}。\n\n每周一早上更新。`,
    },
  ],
  [pages.lin.path]: [
    { time: ago({ days: 90 }), message: "新建", text: "# 林晚\n\n喜欢看展。" },
    { time: ago({ days: 1 }), message: RUN, text: "# 林晚\n\n喜欢看展。\n周末下午有空，不吃香菜。" },
  ],
};

const histories = new Map<string, Revision[]>();

const textOf = ({ content }: Text) => content.replace(/^---\n.*?\n---\n/s, "").trim();
const STEP_MS = 6 * 24 * 3_600_000;

/** The oldest first. */
export function revisionsOf(document: Text): readonly Revision[] {
  const { path, modified } = document;
  const known = histories.get(path);
  if (known) return known;
  const text = textOf(document);
  const past = PAST[path] ?? grown(text, modified);
  const history =
    past.at(-1)?.text === text ? [...past] : [...past, { time: modified, message: "整理", text }];
  histories.set(path, history);
  return history;
}

function grown(text: string, modified: string): Revision[] {
  const paragraphs = text.split(/\n\n(?!-{3})/);
  const timeOf = (i: number) => new Date(Date.parse(modified) - (paragraphs.length - 1 - i) * STEP_MS);
  return paragraphs.map((paragraph, i) => ({
    time: timeOf(i).toISOString(),
    message: i === 0 ? "新建" : `补上：${paragraph.split("\n")[0]!.replace(/^[#>\-| ]+/, "")}`,
    text: paragraphs.slice(0, i + 1).join("\n\n"),
  }));
}

/** The document has just been written. */
export function remember(document: Text): void {
  histories.get(document.path)?.push({ time: ago({}), message: "蒸馏", text: textOf(document) });
}

export const forgetHistory = ({ path }: Text): void => void histories.delete(path);

/** What has changed between two texts, with the whole of them around it. */
export function linesBetween(before: readonly string[], after: readonly string[]): string[] {
  const common = Array.from({ length: before.length + 1 }, () => new Uint16Array(after.length + 1));
  for (let i = before.length - 1; i >= 0; i--)
    for (let j = after.length - 1; j >= 0; j--)
      common[i]![j] =
        before[i] === after[j]
          ? common[i + 1]![j + 1]! + 1
          : Math.max(common[i + 1]![j]!, common[i]![j + 1]!);
  const lines: string[] = [];
  let i = 0;
  let j = 0;
  while (i < before.length || j < after.length) {
    if (i < before.length && before[i] === after[j]) {
      lines.push(` ${before[i++]}`);
      j++;
    } else if (j === after.length || (i < before.length && common[i + 1]![j]! >= common[i]![j + 1]!))
      lines.push(`-${before[i++]}`);
    else lines.push(`+${after[j++]}`);
  }
  return lines;
}

export function diffOf(path: string, history: readonly Revision[], at: number): string {
  const linesAt = (i: number) => history[i]?.text.split("\n") ?? [];
  const lines = linesBetween(linesAt(at - 1), linesAt(at));
  return [`diff --git a/${path} b/${path}`, "index 3b18e51..9c41e7a 100644", `--- a/${path}`, `+++ b/${path}`]
    .concat(`@@ -1,${lines.length} +1,${lines.length} @@`, lines, "")
    .join("\n");
}

/** Everything that a run of an app has written into the wiki. */
export const writtenBy = (run: string): string =>
  Object.entries(PAST)
    .flatMap(([path, past]) =>
      past.flatMap(({ message }, i) => (message === `run ${run}` ? diffOf(path, past, i) : [])),
    )
    .join("");
