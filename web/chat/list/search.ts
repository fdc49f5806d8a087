// The search box of the list column: it hides the rows that don't match at once, and a moment after typing stops asks
// the daemon for messages that do. The text and what was found outlive the page, until the owner empties the box.

import { byName, type Exposed, expose } from "../../core/by-name";
import { chatEnterSends, soughtIn } from "../../core/input/typing";
import { whenLineIsBack } from "../../core/line";
import { drawChanged, html, type Markup, nothing } from "../../core/markup";
import { pageAfter, type Stop } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { CHAT_HITS } from "../records";
import { chat } from "../state";
import { chatHitsHTML } from "./hits";
import { NAMES, oneTabStop } from "./one-tab-stop";

const ASK_AFTER_MS = 300;

let _a2aListFilter = "";
/** What was found, or why nothing could be. */
let _a2aSearchRes = nothing;
/** What was asked for last, unless that failed. */
let sought = "";
/** What the messages on the page were found for. */
let answered = "";
let asking: Stop = () => {};

export const searchText = (): string => _a2aListFilter;

export function a2aFilterList(text: string): void {
  _a2aListFilter = text;
  const query = soughtIn(text);
  for (const row of document.querySelectorAll("#wx-rows > .wx-ci")) {
    row.toggleAttribute("hidden", !row.textContent!.toLowerCase().includes(query.toLowerCase()));
  }
  const list = document.getElementById("wx-rows");
  if (list) oneTabStop(list, NAMES);
  asking();
  if (!query) {
    sought = "";
    showFound(nothing);
  }
  // Lists call this whenever they are drawn again.
  else if (query !== sought) asking = pageAfter(ASK_AFTER_MS, () => searchContents(query));
}

// What a tunnel has cost comes by itself.
whenLineIsBack(() => a2aFilterList(_a2aListFilter));

async function searchContents(query: string): Promise<void> {
  sought = query;
  // The owner may have gone on typing.
  const show = (markup: Markup) => {
    if (soughtIn(_a2aListFilter) !== query) return;
    answered = query;
    showFound(markup);
  };
  // What was found for the word before doesn't stay for long.
  const isQuick = pageAfter(ASK_AFTER_MS, () => show(html`<p class="hits-none">正在搜索…</p>`));
  try {
    const reply = await api(`/api/a2a/search?q=${encodeURIComponent(query)}`);
    show(chatHitsHTML(fit(CHAT_HITS, reply).results, query, on.a2aGotoHit));
  } catch (failure) {
    show(failedHTML(failure));
    if (sought === query) sought = "";
  }
  isQuick();
}

function showFound(markup: Markup): void {
  _a2aSearchRes = markup;
  a2aRenderSearchResults();
}

const failedHTML = (failure: unknown): Markup =>
  html`<p class="hits-none">没能搜索聊天记录：<span>${messageOf(failure)}</span> ${btn("重试", on.a2aSearchAgain(), "quiet")}</p>`;

const a2aSearchAgain = (): Promise<void> => searchContents(soughtIn(_a2aListFilter));

/** Shows what was found last. */
export function a2aRenderSearchResults(): void {
  const box = document.getElementById("wx-srch-box");
  if (box) drawChanged(box, _a2aSearchRes);
}

/** Opens the conversation, whose drawing then scrolls to the message. */
function a2aGotoHit(key: string, messageId: string): void {
  chat._flashMsgId = messageId;
  byName.a2aOpenConv?.(key);
}

/** Enter opens the first one that was found. Nobody means a message that was found for the word before. */
function a2aSearchKey(event: KeyboardEvent): void {
  const query = soughtIn(_a2aListFilter);
  if (!query || !chatEnterSends(event)) return;
  // The composer gets the cursor at once, and would begin a new line.
  event.preventDefault();
  const person = `#wx-rows > .wx-ci:not([hidden]) ${NAMES}`;
  const first = answered === query ? `${person}, #wx-srch-box .hits > button` : person;
  const found = document.querySelector<HTMLElement>(first);
  // What is typed next is for the conversation.
  found?.focus();
  found?.click();
}

export const on = expose({ a2aFilterList, a2aSearchKey, a2aSearchAgain, a2aGotoHit });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
