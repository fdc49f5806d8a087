// The period that the activity log shows. It lives as long as the page is loaded.

import { fmtDay, two } from "../core/words/format";

interface Period {
  readonly from: string;
  readonly to: string;
}

const chosen: Partial<Record<keyof Period, string>> = {};

export function choose(bound: keyof Period, value: string): void {
  chosen[bound] = value;
}

/** As the two fields have it: local times, to the minute. What the owner hasn't chosen follows the day. */
export function period(): Period {
  const today = fmtDay(new Date());
  return { from: `${today}T00:00`, to: `${today}T23:59`, ...chosen };
}

/** A local time with the zone that it is meant in; the daemon may live in another one. */
export function withZone(date: Date): string {
  const offset = -date.getTimezoneOffset();
  const zone = `${offset < 0 ? "-" : "+"}${two(Math.floor(Math.abs(offset) / 60))}:${two(Math.abs(offset) % 60)}`;
  return `${fmtDay(date)}T${date.toTimeString().slice(0, 8)}${zone}`;
}

function localTime(value: string): Date | null {
  const date = new Date(value.slice(0, 16));
  return /^\d{4,}-\d\d-\d\dT\d\d:\d\d/.test(value) && !Number.isNaN(date.getTime()) ? date : null;
}

/** The period as the daemon takes it: its end is the first moment outside. */
export function periodQuery(): string {
  const { from, to } = period();
  const [since, until] = [from, to].map(localTime);
  const bounds = {
    ...(since && { since: withZone(since) }),
    ...(until && { until: withZone(new Date(until.getTime() + 60_000)) }),
  };
  return new URLSearchParams(bounds).toString();
}
