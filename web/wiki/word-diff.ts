// Which words of a line have changed. Two lines that have too little in common are different lines, not a changed one.

/** A text that stayed, or what was there and what is there now; either may be empty. */
type Segment = { readonly same: string } | { readonly del: string; readonly add: string };

const MOST_PAIRS = 250_000;
const LONGER_SHARE = 0.35;
const SHORTER_SHARE = 0.8;
/** Between two changes these don't hold a word apart: 10-12 became 11-13. */
const SEPARATORS = "-:：/.·";

/** Words, blanks, and every other character by itself. */
const wudTok = (text: string): string[] => text.match(/[A-Za-z0-9_.]+|\s+|[\s\S]/gu) ?? [];

type Step = readonly ["same" | "del" | "add", string];

export function wudWordDiff(before: string, after: string): Segment[] | null {
  const a = wudTok(before);
  const b = wudTok(after);
  if (a.length === 0 || b.length === 0 || a.length * b.length > MOST_PAIRS) return null;
  const steps = walk(a, b);
  const shared = steps.reduce((sum, [kind, token]) => sum + (kind === "same" ? token.length : 0), 0);
  const [shorter, longer] = [before.length, after.length].sort((x, y) => x - y) as [number, number];
  if (shared < LONGER_SHARE * longer && shared < SHORTER_SHARE * shorter) return null;
  return grouped(steps);
}

/** From the longest common subsequence; where both ways are as good, what was there goes first. */
function walk(a: readonly string[], b: readonly string[]): Step[] {
  const width = b.length + 1;
  const common = new Int32Array((a.length + 1) * width);
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--)
      common[i * width + j] =
        a[i] === b[j]
          ? common[(i + 1) * width + j + 1]! + 1
          : Math.max(common[(i + 1) * width + j]!, common[i * width + j + 1]!);
  const steps: Step[] = [];
  let i = 0;
  let j = 0;
  while (i < a.length || j < b.length) {
    if (i < a.length && j < b.length && a[i] === b[j]) {
      steps.push(["same", a[i++]!]);
      j++;
    } else if (j === b.length || (i < a.length && common[(i + 1) * width + j]! >= common[i * width + j + 1]!))
      steps.push(["del", a[i++]!]);
    else steps.push(["add", b[j++]!]);
  }
  return steps;
}

function grouped(steps: readonly Step[]): Segment[] {
  const changed = (step: Step | undefined) => step !== undefined && step[0] !== "same";
  const segments: Segment[] = [];
  let run: { del: string; add: string } | null = null;
  for (const [i, [kind, token]] of steps.entries()) {
    const joins =
      token.length === 1 && SEPARATORS.includes(token) && changed(steps[i - 1]) && changed(steps[i + 1]);
    if (kind === "same" && !joins) {
      segments.push({ same: token });
      run = null;
      continue;
    }
    if (!run) segments.push((run = { del: "", add: "" }));
    if (kind !== "add") run.del += token;
    if (kind !== "del") run.add += token;
  }
  return segments;
}
