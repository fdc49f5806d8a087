// Which devices may sign in with a finger or a face, and whether this one does: a dialog on the desktop, a sheet on the
// phone, and the subtitle of the row that opens them.

import { type Exposed, expose } from "../core/by-name";
import { host } from "../core/device/host";
import { icon } from "../core/drawing/icons";
import { draw, html, type Markup } from "../core/markup";
import { btn, leaves } from "../core/page-parts/buttons";
import { listRow, rowList, statusPill } from "../core/page-parts/pieces";
import { deed, hasBecome, hasEnded } from "../core/requests/deed";
import { openBox } from "../core/surfaces/dialogs";
import { mSheet } from "../core/surfaces/phone-sheets";
import { messageOf, toast } from "../core/toasts/toast";
import { daysAgo, fmtHM, fmtTime, timeOf } from "../core/words/format";
import { type MeansKind, QZBio, type SignInMeans } from "./biometrics";

export const bioSubHTML = (): Markup => html`<span id="me-bio-sub">${QZBio.quickStatus()}</span>`;

/**
 * Looks for all elements with this id, not just the first, since the row can be on the page more
 * than once, and finding none is fine. `quickStatus` reads local marks, so no request is made.
 */
function refreshBioMark(): void {
  for (const row of document.querySelectorAll("#me-bio-sub")) row.textContent = QZBio.quickStatus();
}

const TITLE = html`${icon("fingerprint")} <span>指纹 / 面容登录</span>`;
const BODY = html`<div class="over-page"><p id="bio-message" class="err" role="alert"></p><div id="bio-means"><div class="spin">载入中…</div></div></div>`;

/**
 * Does nothing until a box has been opened; afterwards it holds the `close` of the latest one.
 */
let closeBox = (): void => {};

function bioOpen(): void {
  // An earlier box goes first, because `bio-message` and `bio-means` are found by id and a second
  // copy would leave the new box unfilled.
  closeBox();
  const foot = html`<button type="button" class="btn ghost" ${leaves}>关闭</button>`;
  const content = html`<div class="ui-modal-head">${TITLE}</div><div class="ui-modal-body">${BODY}</div><div class="ui-modal-foot">${foot}</div>`;
  const { box, close } = openBox("指纹 / 面容登录", content);
  closeBox = close;
  box.querySelector(".ui-modal-foot > .btn")!.addEventListener("click", close);
  bioFill();
}

function mBioOpen(): void {
  mSheet(html`<h2>${TITLE}</h2>${BODY}`);
  bioFill();
}

const line = () => document.getElementById("bio-message");

/**
 * Returns whether the message found a place. It is false once the screen is closed, which tells
 * `deed` in `bioRemoveRow` that the owner hasn't seen the words.
 */
function say(why: string): boolean {
  const place = line();
  if (place) place.textContent = why;
  return place !== null;
}

/**
 * Clears the old message before reading. After a successful change `fill` is called directly.
 */
function bioFill(): Promise<void> {
  say("");
  return fill();
}

/** Reads everything afresh. The owner may have closed the screen meanwhile. */
async function fill(): Promise<void> {
  // A failed list becomes its message, a string, so `Promise.all` still resolves and the upper
  // part can be drawn. Below, `typeof means === "string"` therefore means failure.
  const [available, means] = await Promise.all([
    QZBio.platformAvailable(),
    QZBio.list().catch((failure: unknown) => messageOf(failure)),
  ]);
  // Comes after `list`, which may have dropped this device's mark, and before the check for a
  // closed screen, so the row's subtitle is right either way.
  refreshBioMark();
  const place = document.getElementById("bio-means");
  if (!place) return;
  const action = available ? !QZBio.enrolledHere() && enableHTML() : html`<p>${whyNotHere()}</p>`;
  if (typeof means === "string") say(means);
  draw(place, html`${action}${typeof means === "string" ? btn("重试", on.bioFill()) : listHTML(means)}`);
}

const enableHTML = (): Markup =>
  btn("在此设备启用", on.bioEnableHere(), "main", "fingerprint", html`data-busy="等待系统验证…"`);

/**
 * The Mac window is tested first, as its advice is more useful than the general answers. The last
 * text is for a browser that has the interface but reports no usable sensor.
 */
function whyNotHere(): Markup {
  if (host.qzDesktop && /Macintosh|Mac OS X/.test(navigator.userAgent))
    return html`这个 Mac 桌面窗口用的是系统 WebView，暂时用不了 Touch ID 登录。用密码就行；想用 Touch ID 可以在浏览器里打开面板。<br>${btn("在浏览器打开面板", on.bioOpenBrowser())}`;
  if (QZBio.mode() === "none") return html`这台设备 / 浏览器不支持指纹、面容或 Windows Hello`;
  return html`系统里还没录指纹 / 面容，或此浏览器不支持`;
}

function listHTML({ credentials, device_tokens }: SignInMeans): Markup {
  const rows = [
    ...credentials.map((one) => rowHTML("cred", one, one.origin.replace(/^https?:\/\//, ""))),
    ...device_tokens.map((one) => rowHTML("token", one, "澄枢 App（本机）")),
  ];
  return rows.length > 0 ? rowList(rows) : html`<p>还没有设备登记过</p>`;
}

type Means = SignInMeans["device_tokens"][number];

function rowHTML(kind: MeansKind, { id, name, created, last_used }: Means, where: string): Markup {
  const isHere = QZBio.isHere(kind, id);
  // A device that has never signed in shows when it was added; with neither time the part is left
  // out.
  const used = timeOf(last_used) ?? timeOf(created);
  return listRow({
    name: name || "未命名设备",
    own: name !== "",
    icon: "fingerprint",
    on: isHere,
    pills: isHere && statusPill("fine", "本设备"),
    soft: html`<span>${where}</span>${used && html` · ${whenHTML(used)}`}`,
    controls: btn(isHere ? "停用" : "删除", on.bioRemoveRow(kind, id), "quiet", undefined, "data-for-good"),
  });
}

const whenHTML = (used: Date): Markup =>
  daysAgo(used) === 0 ? html`今天 ${fmtHM(used)}` : html`${fmtTime(used.toISOString())}`;

async function bioEnableHere(): Promise<void> {
  // `list` runs before `enrolledHere` because it drops a mark that the daemon doesn't know. After
  // a lost answer the check thus reflects what the daemon holds, not merely what was noted here.
  const done = await deed("指纹 / 面容登录没启用", (send) => QZBio.enableHere(send), {
    at: line(),
    look: hasBecome(
      false,
      () => QZBio.list().then(QZBio.enrolledHere),
      (is) => is || undefined,
    ),
  });
  if (!done) return;
  toast("指纹 / 面容登录已启用", "success");
  await fill();
}

async function bioRemoveRow(kind: MeansKind, id: string): Promise<void> {
  say("");
  // When the outcome is unclear, the removal is judged by whether the id is still in either list.
  const done = await deed("这台设备没删掉", (send) => QZBio.remove(send, kind, id), {
    at: say,
    look: hasEnded(async () => {
      const { credentials, device_tokens } = await QZBio.list();
      return [...credentials, ...device_tokens].some((one) => one.id === id);
    }),
  });
  if (done) await fill();
}

function bioOpenBrowser(): void {
  try {
    host.qzDesktop?.("open-browser");
  } catch {
    // An older shell doesn't know the way; the password works everywhere.
  }
}

/**
 * Functions above use `on` although it is defined here; that works because they read it when
 * called, after the module has run. Using it in a top-level constant such as `BODY` would throw.
 */
export const on = expose({ bioOpen, mBioOpen, bioFill, bioEnableHere, bioRemoveRow, bioOpenBrowser });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
