// A page that only the tests have, with the faults that hasty owners find, each beside the same thing done well.

import "../web/core/input/presses";
import { route } from "../web/core/address";
import { type Exposed, expose } from "../web/core/by-name";
import { boot } from "../web/core/frame/boot";
import { draw, element, html, type Part } from "../web/core/markup";
import { $view, pageEvery, viewGuard } from "../web/core/page";
import { btn } from "../web/core/page-parts/buttons";
import { openPage } from "../web/core/page-parts/pages";
import { show } from "../web/core/page-parts/show";
import { api, quietly } from "../web/core/requests/daemon";
import { deed } from "../web/core/requests/deed";
import { openBox } from "../web/core/surfaces/dialogs";
import { toast } from "../web/core/toasts/toast";
import { rail, routes } from "../web/routes";

/**
 * Nothing holds back a second press while the first is under way. The random body tells two
 * requests apart, unless Math.random is held at 0.5 as walk-hurry.ts does: then a double click
 * sends "0.5" twice.
 */
const send = () => void fetch("/api/diary", { method: "POST", body: String(Math.random()) });
const wellSent = () => quietly("/api/diary", {});

/** Knows nothing of layers, as if it had been written past them. */
function openLoose(): void {
  const box = element(
    html`<div role="dialog" aria-modal="true" aria-label="随手记" style="position:fixed;inset:30%;background:#fff"><input id="loose"></div>`,
  );
  // It hangs on the body, outside the view, so drawing into the view doesn't take it away.
  document.body.append(box);
  addEventListener("keydown", ({ key }) => key === "Escape" && box.remove());
  // The click that opens the box has already passed the window's capture stage, so it doesn't
  // close it at once. A later click outside removes the box and still goes on to whatever lies
  // beneath.
  addEventListener("click", ({ target }) => !box.contains(target as Node) && box.remove(), { capture: true });
}
const openSafe = () => void openBox("日记", html`<input id="safe">`);

async function readLate(): Promise<void> {
  await api("/api/diary");
  // The view is looked up only after the answer, so this draws into whatever page stands there by
  // then.
  draw($view(), html`<p>晚到的日记</p>`);
}
async function readInTime(): Promise<void> {
  // The guard has to be taken before the wait, while this page is still the one in view; asked
  // afterwards, it decides whether the answer may be added.
  const alive = viewGuard();
  await api("/api/diary");
  if (alive()) document.getElementById("page-body")!.append("日记");
}

/**
 * Looked up anew at each call, so after a wait it finds the field that is in the view then. It
 * relies on there being one.
 */
const text = () => document.querySelector<HTMLInputElement>("#view input")!;

/** Says that it is written down, whether anybody has heard of it or not. */
async function boast(): Promise<void> {
  await quietly("/api/diary", { text: text().value });
  toast("已记下");
}
async function forget(): Promise<void> {
  await quietly("/api/diary", { text: text().value });
  // Runs whatever came of the request, as its result isn't looked at; the typed text is gone
  // either way.
  text().value = "";
}
async function noteDown(): Promise<void> {
  const done = await deed("没记下", (send) => send("/api/diary", "POST", { text: text().value }));
  // When the deed yields nothing, the text stays in the field for another try, and no toast claims
  // success.
  if (!done) return;
  text().value = "";
  toast("已记下");
}

/**
 * Calls such as on.send() below don't run the function; they give btn the act for its button.
 */
const on = expose({
  send,
  wellSent,
  openLoose,
  openSafe,
  readLate,
  readInTime,
  boast,
  forget,
  noteDown,
});
declare module "../web/core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

const days = html`<p>昨天晴</p><p>今天多云</p><p>明天有雨</p>`;

/** Calls its days empty when they couldn't be read. */
async function viewPretending(): Promise<void> {
  const body = openPage({ title: "日记" });
  // A refused read becomes null, which picks the sentence "还没有日记" below. In walk-failing.ts that
  // matches EMPTY through "还没有", and it is missing once the three days can be read.
  const answer = await api("/api/diary").catch(() => null);
  draw(body, answer ? days : html`<p>还没有日记</p>`);
}

const forGood = (word: string) => btn(word, on.send(), "main", undefined, "data-for-good");

/** Draws itself anew with every second. */
function tick(clock: HTMLElement, saying: (now: string) => Part): void {
  // Everything that saying returns is drawn again each time: for "restless" that includes the
  // button, whose label is the current time, for "ticking" only the text of the paragraph.
  const paint = () => draw(clock, html`${saying(String(Date.now()))}`);
  paint();
  pageEvery(1000, paint);
}

const diary = (act: ReturnType<typeof on.boast>) => () =>
  draw(openPage({ title: "日记" }), html`<input aria-label="今天">${btn("记下", act)}`);

const page = (at: string, desktop: () => unknown) => route(at, { title: "日记", visit: [], desktop });
const button = (name: string, act: ReturnType<typeof on.send>) => () =>
  draw(openPage({ title: "日记" }), btn(name, act));

boot(
  [
    page("twice", button("寄出", on.send())),
    page("once", button("寄出", on.wellSent())),
    page("loose", button("记", on.openLoose())),
    page("safe", button("记", on.openSafe())),
    page("late", button("读", on.readLate())),
    page("in-time", button("读", on.readInTime())),
    page("boasting", diary(on.boast())),
    page("careless", diary(on.forget())),
    page("modest", diary(on.noteDown())),
    page("pretending", viewPretending),
    page("honest", () =>
      show(
        openPage({ title: "日记" }),
        () => api("/api/diary"),
        () => days,
      ),
    ),
    page("restless", () => tick(openPage({ title: "日记" }), forGood)),
    page("ticking", () => {
      const body = openPage({ title: "日记" });
      draw(body, html`<p></p>${forGood("寄出")}`);
      // The paragraph exists only after the draw above. The button stands beside it, out of the
      // clock's reach.
      tick(body.querySelector("p")!, (now) => now);
    }),
    ...routes,
  ],
  rail,
);
