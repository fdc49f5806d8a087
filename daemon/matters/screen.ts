// The Vozud uses a screen of the owner's, once it may.
//
//   screen.ask   {device?, title?, what?, step?}   it asks; device is "computer" or "phone"

import { after, now } from "../clock";
import { onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { newId } from "../lists";

interface Use {
  readonly id: string;
  state: "asking" | "operating" | "snoozed" | "done";
  readonly title: string;
  readonly what: string;
  step: string;
  until: string;
  since: string;
  /**
   * Set by `shown` or `continue`. It spares the use from the six-second check in `screen.ask`, and
   * a second `shown` then does nothing, so it can't lengthen the deadline.
   */
  shown: boolean;
}

const uses: Record<string, Use | undefined> = {};

const SECOND = 1000;
const SEEN_WITHIN_MS = 6 * SECOND;
const ANSWERED_WITHIN_MS = 60 * SECOND;
const WORKS_MS = 40 * SECOND;
const SNOOZED_MS = 10 * 60 * SECOND;

/** What stands is over when nothing has changed by then. */
function endsIn(use: Use, ms: number): void {
  const { state } = use;
  use.until = new Date(now() + ms).toISOString();
  const { until } = use;
  // Timers aren't cancelled; one acts only if state and deadline are both as it left them.
  // Allowing after 10 s changes the state, so the 60 s timer passes by. `continue` keeps "asking"
  // but sets a later `until`, which stops the older timer too.
  after(ms, () => {
    if (use.state === state && use.until === until) use.state = state === "snoozed" ? "asking" : "done";
  });
}

interface Asked {
  device?: "computer" | "phone";
  title?: string;
  what?: string;
  step?: string;
}

onPlay("screen.ask", ({ device = "computer", title = "", what = "", step = "" }: Asked) => {
  const use: Use = {
    id: newId("screen"),
    state: "asking",
    title,
    what,
    step,
    until: "",
    since: "",
    shown: false,
  };
  // One use per device: a new request takes the place of the old one, whose id `decide` then no
  // longer finds.
  uses[device] = use;
  // Whoever isn't there can't answer.
  after(SEEN_WITHIN_MS, () => {
    if (!use.shown) use.state = "done";
  });
  return use.id;
});

const openUse = (device: string): Use | null => {
  const use = uses[device];
  return use && use.state !== "done" ? use : null;
};

get("/api/screen/state", () => ({ computer: openUse("computer"), phone: openUse("phone") }));

/** The computer's, as the floating window shows it. */
export const screenNow = (): Use | null => openUse("computer");

function decide(body: unknown): void {
  const { id, choice } = fields(body, { id: "", choice: "" });
  const use = Object.values(uses).find((one) => one?.id === id);
  if (!use || use.state === "done") {
    // Only `allow` is refused when the use is over or replaced; the other choices are dropped
    // without an error.
    if (choice === "allow") throw refuse(409, "这个请求已经过时了，没有动你的屏幕");
    return;
  }
  if ((choice === "shown" && !use.shown) || choice === "continue") {
    Object.assign(use, { state: "asking", shown: true });
    endsIn(use, ANSWERED_WITHIN_MS);
  } else if (choice === "allow") {
    // `since` is when the work began, so it is set here and not when the request came in.
    Object.assign(use, { state: "operating", since: new Date(now()).toISOString() });
    endsIn(use, WORKS_MS);
  } else if (choice === "later") {
    use.state = "snoozed";
    endsIn(use, SNOOZED_MS);
  } else if (["terminate", "stop"].includes(choice)) use.state = "done";
}

post("/api/screen/decide", ({ body }) => decide(body));
post("/api/float/screen", ({ body }) => decide(body));
