// A page that only the tests have: a post office, which does everything by `deed`.

import { route } from "../web/core/address";
import { type Exposed, expose, theElement } from "../web/core/by-name";
import { boot } from "../web/core/frame/boot";
import { html, type Markup } from "../web/core/markup";
import { btn } from "../web/core/page-parts/buttons";
import { openPage } from "../web/core/page-parts/pages";
import { show } from "../web/core/page-parts/show";
import { api } from "../web/core/requests/daemon";
import { deed, hasBecome, type Send } from "../web/core/requests/deed";
import { fit } from "../web/core/shape";
import { uiPrompt } from "../web/core/surfaces/dialogs";
import { toast } from "../web/core/toasts/toast";
import { rail, routes } from "../web/routes";

/**
 * Serves twice: `fit` is given it along with the daemon's answer, and its type is the type of what
 * the page shows.
 */
const LETTERS = { sent: 0 };
const readLetters = async () => fit(LETTERS, await api("/api/post"));
/** What the page shows. */
let shown: typeof LETTERS | undefined;

const postHTML = ({ sent }: typeof LETTERS): Markup =>
  html`<p>寄出过 ${sent} 封</p><p id="why"></p><input aria-label="收信人">
  ${btn("寄信", on.sendLetter(theElement, "page"))}${btn("寄挂号", on.sendLetter(theElement, "line"))}
  ${btn("寄快递", on.sendLetter(theElement, "button"), "plain", undefined, html`data-busy="在寄…"`)}
  ${btn("寄包裹", on.sendParcel())}${btn("改地址", on.setAddress(theElement), "plain", undefined, html`data-busy="在改…"`)}${btn("改名", on.rename())}${btn("停运", on.stopAll(), "stop")}`;

function viewPost(): void {
  // Keeps what was last read for the page, so that `sendParcel` can compare a later reading with
  // it.
  const fill = (letters: typeof LETTERS) => {
    shown = letters;
  };
  show(openPage({ title: "邮局", back: "#/discover" }), readLetters, postHTML, { fill });
}

async function sendLetter(button: Element, where: "page" | "line" | "button"): Promise<void> {
  // Where a failure is told: undefined leaves it to a toast, the line is looked up at the press
  // because a redraw replaces it, and the button can carry the words itself.
  const at = { page: undefined, line: document.getElementById("why"), button }[where];
  // A failure gives something falsy and `deed` has told it by then, so all that is left to do here
  // is to announce success.
  const done = await deed("信没寄出", (send) => send("/api/post/letter", "POST", {}), { at });
  if (done) toast("寄出了");
}

/** A parcel that was counted is on its way. */
async function sendParcel(): Promise<void> {
  // Made before the request goes out, with the count the page shows. If that was 0 and the new
  // reading is 1, the parcel has gone. If it was 1 already, the condition held before and proves
  // nothing.
  const look = hasBecome(shown, readLetters, ({ sent }) => sent > 0 && { ok: true });
  const done = await deed("包裹没寄出", (send) => send("/api/post/parcel", "POST", {}), { look });
  if (done) toast("寄出了");
}

async function setAddress(at: Element): Promise<void> {
  // Read once, at the press. If the save has to wait for an earlier one, it still carries this
  // value and not what was typed since.
  const to = document.querySelector<HTMLInputElement>("#view input")!.value;
  const send = (send: Send) => send("/api/post/address", "POST", { to });
  // `sets` names what is being set. Saves under one name wait for each other, and one that is
  // still waiting gives way to a newer one.
  if (await deed("地址没改成", send, { at, sets: "address" })) toast(`寄到${to}`);
}

async function rename(): Promise<void> {
  const name = await uiPrompt({ title: "邮局的名字", value: "" });
  // An empty or cancelled prompt sends nothing.
  if (name) await deed("没改名", (send) => send("/api/post/name", "POST", { name }), { sets: "name" });
}

async function stopAll(): Promise<void> {
  // `stops` lets a second press through while the first request still hangs.
  await deed("没停下", (send) => send("/api/post/stop", "POST"), { stops: true });
}

const on = expose({ sendLetter, sendParcel, setAddress, rename, stopAll });
declare module "../web/core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

// Has to come last: drawing the page uses `on`, a constant that doesn't exist before the line that
// declares it has run.
boot([route("post", { title: "邮局", visit: [], desktop: viewPost, phone: viewPost }), ...routes], rail);
