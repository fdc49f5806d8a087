// Which stretches of time a collector has covered, and the period that the owner is choosing to fill in. All of it is held
// as months before now, so that another span of the axis changes nothing but the scale. On the bar, 0 is its left end and
// 1 is now.

import { fmtDay, timeOf } from "../../core/words/format";
import type { CollectorDetail } from "./records";

const COV_MS_MO = (365.25 / 12) * 86_400_000;
/** A period that ends this close to now ends now, and goes on. */
const COV_NOW_MO = 0.15;
const SPAN = 12;
const CHOSEN: Selection = [9.8, 0];
/** The two ends of a period can't come closer than this part of the span. */
const MIN_GAP = 0.02;
const MIN_SPAN_OF_ALL = 60;

/** Months before now: the older end, then the newer one. */
type Selection = readonly [older: number, newer: number];
/** A stretch on the bar. */
export type Stretch = readonly [from: number, to: number];

interface Interval {
  readonly sMo: number;
  readonly eMo: number;
  readonly live: boolean;
}

export const spanOptions = [3, 6, 12, 24, 36] as const;

export const cov = {
  spanMonths: SPAN,
  /** The axis begins where the data does, wherever that is. */
  spanAll: false,
  intervals: [] as readonly Interval[],
  hasOldest: false,
  oldestSeenMo: 0,
  selMo: CHOSEN,
  desOpen: false,
  /** It collects by itself. */
  armed: true,
  collecting: false,
  collectingKind: "",
};

const monthsAgo = (time: Date): number => (Date.now() - time.getTime()) / COV_MS_MO;

/** What the owner was choosing stays, unless the page has just been opened. */
export function covLoadState(
  { config, coverage, collecting, collecting_kind }: CollectorDetail,
  isFirst: boolean,
): void {
  const oldest = timeOf(coverage.oldest_seen);
  if (isFirst) Object.assign(cov, { spanMonths: SPAN, spanAll: false, selMo: CHOSEN, desOpen: false });
  Object.assign(cov, {
    armed: config.armed,
    collecting,
    collectingKind: collecting_kind,
    hasOldest: oldest !== null,
    oldestSeenMo: oldest ? monthsAgo(oldest) : 0,
    intervals: coverage.intervals.flatMap(({ start, end, live }) => {
      const [from, to] = [timeOf(start), timeOf(end)];
      return from && to ? [{ sMo: monthsAgo(from), eMo: Math.max(0, monthsAgo(to)), live }] : [];
    }),
  });
}

export const placeOf = (months: number): number => Math.min(1, Math.max(0, 1 - months / cov.spanMonths));
export const monthsAt = (place: number): number => (1 - place) * cov.spanMonths;

const dateOf = (months: number): Date => new Date(Date.now() - months * COV_MS_MO);

/** The day of a time on the axis, which lies within its ends. */
export const dayOf = (months: number): string => fmtDay(dateOf(monthsAt(placeOf(months))));

/** "现在", "10月前", "1.5年前". */
export function agoText(months: number): string {
  if (months <= COV_NOW_MO) return "现在";
  return months < 12 ? `${Math.round(months)}月前` : `${Math.round((months / 12) * 10) / 10}年前`;
}

export const reachesNow = (): boolean => cov.selMo[1] <= COV_NOW_MO;
export const reachesAll = (): boolean => cov.spanAll && cov.selMo[0] >= cov.spanMonths - 0.5;

const WIDE_ENOUGH = 0.001;
/** A gap of a day or so on the usual axis isn't worth a run. */
const GAP_WORTH = 0.004;

function covCoveredForGaps(): Stretch[] {
  return cov.intervals
    .map(({ sMo, eMo, live }): Stretch => [placeOf(sMo), live ? 1 : placeOf(eMo)])
    .filter(([from, to]) => to - from > WIDE_ENOUGH);
}

/** What remains of a stretch beside those that are covered. */
export function covSubtract(chosen: Stretch, covered: readonly Stretch[]): Stretch[] {
  let gaps: Stretch[] = [chosen];
  for (const [from, to] of covered) {
    gaps = gaps
      .flatMap((gap): Stretch[] => {
        const apart = to <= gap[0] || from >= gap[1];
        return apart
          ? [gap]
          : [
              [gap[0], from],
              [to, gap[1]],
            ];
      })
      .filter(([start, end]) => end - start > GAP_WORTH);
  }
  return gaps;
}

export const chosenStretch = (): Stretch => [placeOf(cov.selMo[0]), placeOf(cov.selMo[1])];
export const chosenGaps = (): Stretch[] => covSubtract(chosenStretch(), covCoveredForGaps());

/** Moves one end of the period, as far as the other one lets it. */
export function moveEnd(end: "left" | "right", months: number): void {
  const [older, newer] = cov.selMo;
  const apart = cov.spanMonths * MIN_GAP;
  cov.selMo =
    end === "left"
      ? [Math.min(cov.spanMonths, Math.max(months, newer + apart)), newer]
      : [older, Math.max(0, Math.min(months, older - apart))];
}

/** A number of months, or "all". What was chosen keeps its dates as far as they are on the axis. */
export function chooseSpan(span: string): void {
  cov.spanAll = span === "all";
  if (cov.spanAll) {
    cov.spanMonths = Math.max(MIN_SPAN_OF_ALL, Math.ceil(cov.oldestSeenMo * 1.3));
    cov.selMo = [cov.spanMonths, 0];
    return;
  }
  cov.spanMonths = Number(span);
  const older = Math.min(cov.selMo[0], cov.spanMonths);
  cov.selMo = [older, Math.max(0, Math.min(cov.selMo[1], older - cov.spanMonths * MIN_GAP))];
}

/** The chosen period as the daemon wants it: from the very beginning, where that was chosen, and up to this moment. */
export function chosenPeriod(): { start: string; end: string } {
  const [older, newer] = cov.selMo;
  const start = reachesAll() ? new Date(0) : dateOf(older);
  const end = reachesNow() ? new Date() : dateOf(newer);
  return { start: start.toISOString(), end: end.toISOString() };
}
