// A page that only the tests have: a diary, written the way any page is, without a thought of owners in a hurry.

import { route } from "../web/core/address";
import { type Exposed, expose } from "../web/core/by-name";
import { boot } from "../web/core/frame/boot";
import { isMobileMode } from "../web/core/layout";
import { html, type Markup } from "../web/core/markup";
import { btn } from "../web/core/page-parts/buttons";
import { formLine } from "../web/core/page-parts/forms";
import { openPage } from "../web/core/page-parts/pages";
import { listRow, rowList } from "../web/core/page-parts/pieces";
import { show } from "../web/core/page-parts/show";
import { refreshPage } from "../web/core/redraw";
import { deed } from "../web/core/requests/deed";
import { openBox } from "../web/core/surfaces/dialogs";
import { closeDrawer, openDrawer } from "../web/core/surfaces/drawer";
import { mCloseSheet, mSheet } from "../web/core/surfaces/phone-sheets";
import { rail, routes } from "../web/routes";

const DAYS = Array.from({ length: 60 }, (_, i) => `第 ${i + 1} 天`);
/**
 * tearOut puts a new array here and leaves DAYS whole. readDays hands over whichever array stands
 * here when a read begins, and a reload of the document starts with 60 days again.
 */
let days = DAYS;

/** Its days come a little later, as lists do. */
const readDays = (): Promise<readonly string[]> => new Promise((done) => setTimeout(done, 50, days));

function viewDiary(): void {
  show(openPage({ title: "日记", back: "#/discover" }), readDays, diaryHTML);
}

function diaryHTML(days: readonly string[]): Markup {
  const rows = days.map((day) =>
    listRow({
      name: day,
      act: `#/diary/${encodeURIComponent(day)}`,
      controls: btn("撕掉", on.tearOut(day), "quiet"),
    }),
  );
  // Drawn with 晴 each time, whatever was sent before: a word that was saved doesn't come back from
  // here.
  const field = formLine(
    "今天",
    { id: "today", value: "晴" },
    { beside: btn("记下", on.writeDown("today")) },
  );
  return html`${field}${btn("写信", on.writeLetter())}${btn("留言", on.leaveNote())}${rowList(rows)}`;
}

const letterForm = (): Markup =>
  html`${formLine("信", { id: "letter", kind: "area" })}${btn("寄出", on.writeDown("letter"), "main")}${btn("取消", on.closeLetter())}`;

function writeLetter(): void {
  if (isMobileMode()) mSheet(html`<h2>写信</h2>${letterForm()}`);
  else openDrawer("写信", "", letterForm(), undefined, true);
}
/**
 * Has to choose by the same question as writeLetter, or it would try to close a surface that was
 * never opened.
 */
const closeLetter = () => (isMobileMode() ? mCloseSheet() : closeDrawer());

async function writeDown(id: string): Promise<void> {
  // Read before the request goes out: by the time of the answer the form may be closed and its
  // field gone.
  const { value: text } = document.getElementById(id) as HTMLInputElement;
  const answer = await deed("没记下", (send) => send("/api/diary", "POST", { text }));
  if (answer && id === "letter") closeLetter();
}

const leaveNote = (): void => void openBox("留言", html`<input id="note" aria-label="留言">`);

async function tearOut(day: string): Promise<void> {
  const path = `/api/diary/${encodeURIComponent(day)}`;
  // The random number makes the bodies of two presses differ, so they can't be recognised as one
  // by what they send. Without an answer the day stays in the list.
  if (!(await deed("没撕掉", (send) => send(path, "DELETE", { at: Math.random() })))) return;
  days = days.filter((one) => one !== day);
  await refreshPage();
}

/**
 * Has to stand below closeLetter and leaveNote, which are constants and can't be read earlier. The
 * functions above may name `on` because they read it only when they are called.
 */
const on = expose({ writeLetter, closeLetter, writeDown, leaveNote, tearOut });
declare module "../web/core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

const pages = [
  route("diary", { title: "日记", visit: [], desktop: viewDiary, phone: viewDiary }),
  route("diary/:day", {
    title: "一天",
    visit: [],
    desktop: ({ day }) => openPage({ title: day, back: "#/diary" }),
    phone: ({ day }) => openPage({ title: day, back: "#/diary" }),
  }),
];

boot([...pages, ...routes], rail);
