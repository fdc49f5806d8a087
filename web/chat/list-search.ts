// The search box of the list column: it hides the rows that don't match at once, and a moment after typing stops asks
// the daemon for messages that do. The text and what was found outlive the page, until the owner empties the box.

import { byName, type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { drawChanged, nothing } from "../core/markup";
import { pageAfter, type Stop } from "../core/page";
import { fit } from "../core/shape";
import { chatHitsHTML } from "./hits";
import { CHAT_HITS, type ChatHits } from "./records";
import { chat } from "./state";

const ASK_AFTER_MS = 300;

let _a2aListFilter = "";
let _a2aSearchRes: ChatHits | null = null;
let asking: Stop = () => {};

export const searchText = (): string => _a2aListFilter;

export function a2aFilterList(text: string): void {
  _a2aListFilter = text;
  const query = text.trim();
  for (const row of document.querySelectorAll("#wx-rows > .wx-ci")) {
    row.toggleAttribute("hidden", !row.textContent!.toLowerCase().includes(query.toLowerCase()));
  }
  asking();
  if (query) {
    asking = pageAfter(ASK_AFTER_MS, () => searchContents(query));
    return;
  }
  _a2aSearchRes = null;
  a2aRenderSearchResults();
}

async function searchContents(query: string): Promise<void> {
  const reply = await api(`/api/a2a/search?q=${encodeURIComponent(query)}`).catch(() => null);
  if (_a2aListFilter.trim() !== query) return;
  _a2aSearchRes = fit(CHAT_HITS, reply).results;
  a2aRenderSearchResults();
}

/** Shows what was found last. */
export function a2aRenderSearchResults(): void {
  const box = document.getElementById("wx-srch-box");
  if (!box) return;
  const found = _a2aSearchRes && chatHitsHTML(_a2aSearchRes, _a2aListFilter.trim(), on.a2aGotoHit);
  drawChanged(box, found ?? nothing);
}

/** Opens the conversation, whose drawing then scrolls to the message. */
function a2aGotoHit(key: string, messageId: string): void {
  chat._flashMsgId = messageId;
  byName.a2aOpenConv?.(key);
}

export const on = expose({ a2aFilterList, a2aGotoHit });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
