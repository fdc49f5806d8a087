// What the Android app answers as text, read into records.

import { fit, type Shaped } from "../shape";
import { host } from "./host";

/** Nothing when the app can't answer, or when its answer makes no sense. */
export function answerOf<S>(shape: S, ask: () => string): Shaped<S> | undefined {
  try {
    return fit(shape, JSON.parse(ask()));
  } catch {
    return undefined;
  }
}

const LOCATION = { allowed: false, fine: false, coarse: false };

/** Whether the owner lets the app say where the phone is, and the system lets it know. */
export function locationState(): { allowed: boolean; granted: boolean } {
  const { allowed, fine, coarse } = answerOf(LOCATION, () => host.QuazelLocal!.locationState!()) ?? LOCATION;
  return { allowed, granted: allowed && (fine || coarse) };
}
