// The period that the activity log shows. It lives as long as the page is loaded.

import { fmtDay, two } from "../core/format";

const today = fmtDay(new Date());

/** As the two fields have them: local times, to the minute. */
export const period = { from: `${today}T00:00`, to: `${today}T23:59` };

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
  const from = localTime(period.from);
  const to = localTime(period.to);
  const bounds = {
    ...(from && { since: withZone(from) }),
    ...(to && { until: withZone(new Date(to.getTime() + 60_000)) }),
  };
  return new URLSearchParams(bounds).toString();
}
