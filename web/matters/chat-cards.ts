// What the matters say in the owner's conversation: the Vozud's words, now and then with answers to tap. There from the
// start, since the conversation is. What has become of a question is marked on its message in place, and an action that
// belongs to no matter is decided on a card below the words, which is loaded when there is one.

import { aside, send, take } from "../chat/message/outbox";
import { a2aSendVozud } from "../chat/pages/desktop-vozud";
import { mSendVozud } from "../chat/pages/phone-vozud";
import type { OwnerMsg } from "../chat/records";
import { mGo } from "../core/back-stack";
import { byName, type Exposed, expose, theElement } from "../core/by-name";
import { mdActivity } from "../core/drawing/markdown";
import { isMobileMode, isPhonePage } from "../core/layout";
import { drawChanged, html, type Markup, nothing } from "../core/markup";
import { pageAfter } from "../core/page";
import { api } from "../core/requests/daemon";
import { dict, fit } from "../core/shape";
import { fmtSize } from "../core/words/format";
import { fileLink } from "../files/links";
import { fileTypeIcon } from "../files/names";

const FILE = { name: "", url: "", size: 0 };
const CARD = {
  say: "",
  title: "",
  question_id: "",
  covers: [""],
  decision: false,
  type: "",
  matter_id: "",
  role: "",
  quick: [""],
  files: [FILE],
};

const STATE = {
  questions: [{ id: "", status: "", role: "" }],
  deleted_matters: [""],
  kid_parents: dict({ id: "", title: "" }),
};

interface Known {
  readonly questions: ReadonlyMap<string, { readonly status: string; readonly role: string }>;
  readonly deleted: ReadonlySet<string>;
  readonly parents: Readonly<Record<string, { id: string; title: string }>>;
}

/** The state of all questions; null until it was read. */
let known: Known | null = null;

/** What a message is about. */
interface About {
  readonly qid: string;
  readonly qids: readonly string[];
  readonly mid: string;
  readonly role: string;
  readonly opened: boolean;
  readonly decision: boolean;
}

const isUnanswered = (status: string) => status === "open" || status === "clarifying";

const isDeleted = ({ qid, mid }: About): boolean =>
  known?.questions.get(qid)?.status === "deleted" || (known?.deleted.has(mid) ?? false);

/** A question that the list doesn't name counts as open. */
export function isOpenQuestion(id: string): boolean {
  const question = known?.questions.get(id);
  return !question || isUnanswered(question.status);
}

const isOpen = (about: About): boolean => !!about.qid && !isDeleted(about) && isOpenQuestion(about.qid);

/** Whether the owner is waited for; what the Vozud has done already waits for nobody. */
function isWaiting({ qids }: About): boolean {
  if (!known) return qids.length > 0;
  return qids.some((id) => {
    const question = known!.questions.get(id);
    return question && isUnanswered(question.status) && question.role !== "undo";
  });
}

/** The bubble; nothing for any other message. */
function matterCardOf(m: OwnerMsg): Markup {
  if (m.kind !== "matter-card" || !m.card) return nothing;
  const card = fit(CARD, m.card);
  const about: About = {
    qid: card.question_id,
    qids: [...new Set([card.question_id, ...card.covers].filter(Boolean))],
    mid: card.matter_id,
    role: card.role,
    opened: card.type === "opened",
    decision: card.decision || card.type === "decision",
  };
  isDrawn = true;
  readSoon();
  const text = (card.say || m.body || card.title)
    .replace(/\r\n?/g, "\n")
    .replace(/\n([ \t]*\n)+/g, "\n\n")
    .trim();
  const rows = card.files.map(
    ({ name, url, size }) =>
      html`<p class="catt-line">${fileTypeIcon(name)}${fileLink(url, name)}<small>${fmtSize(size)}</small></p>`,
  );
  const slot =
    about.decision &&
    !!about.qid &&
    !about.mid &&
    html`<div data-ask-slot="${about.qid}" data-said="${text}"></div>`;
  return html`<div class="ma-bubble matter-say ${lookOf(about)}" data-no-i18n data-fold="0" data-qid="${about.qid}" data-mid="${about.mid}" data-about="${JSON.stringify(about)}">${mdActivity(text)}${rows}${quickRow(card.quick, !isOpen(about))}${slot}<p class="matter-foot" data-i18n data-unsaid>${footHTML(about)}</p></div>`;
}

const lookOf = (about: About): string =>
  isDeleted(about) ? "deleted" : about.decision ? "decision" : isWaiting(about) ? "waiting" : "";

const quickRow = (quick: readonly string[], hidden = false): Markup =>
  quick.length > 0
    ? html`<div class="quick-row" data-for-good ${hidden && "hidden"}>${quick.map((text) => html`<button type="button" class="btn ghost" data-text="${text}" data-no-i18n onclick="${on.matterQuickReply(theElement)}">${text}</button>`)}</div>`
    : nothing;

/** Where it belongs, and whether that is still there. */
function footHTML(about: About): Markup {
  const { mid, opened, decision, qid } = about;
  if (isDeleted(about)) return html`这件事已删除`;
  const look = html`<a href="${addressOf(mid)}">查看事项 ›</a>`;
  if (opened && mid) return look;
  const parent = known?.parents[mid];
  const from =
    !!parent &&
    html`<span>来自：<button type="button" class="link-btn" data-no-i18n onclick="${on.matterFromGo(parent.id)}">${parent.title || parent.id}</button></span> `;
  return html`${from}${decision && !!qid && !!mid && isOpen(about) && look}`;
}

const addressOf = (id: string): string => `#/matters/${encodeURIComponent(id)}`;

/** To the matter that this one is a part of; on the phone that is a row of the list. */
function matterFromGo(parent: string): void {
  byName.matterFocusParent?.(parent);
  if (isMobileMode()) mGo("#/matters");
  else location.hash = addressOf(parent);
}

/** Messages were drawn since the last read. */
let isDrawn = false;
let willRead = false;
let reading = Promise.resolve();

/** After the drawing that is under way, and once at a time: whoever wants to know meanwhile shares the next answer. */
function readSoon(): void {
  if (willRead) return;
  willRead = true;
  const read = () => {
    willRead = false;
    return readQuestions();
  };
  // One that fails ends no other.
  reading = reading.then(read, read);
}

/** Something may have been answered, here or on another device. */
function matterCardsHydrate(): void {
  if (document.querySelector(".matter-say")) readSoon();
}
document.addEventListener("visibilitychange", () => document.hidden || matterCardsHydrate());

/** Reads how the questions stand, and marks every message that is on the page. */
async function readQuestions(): Promise<void> {
  const drawn = isDrawn;
  isDrawn = false;
  const reply = await api("/api/matters/questions").catch(() => null);
  if (reply) {
    const { questions, deleted_matters, kid_parents } = fit(STATE, reply);
    known = {
      questions: new Map(questions.map((question) => [question.id, question])),
      deleted: new Set(deleted_matters),
      parents: kid_parents,
    };
    for (const bubble of document.querySelectorAll<HTMLElement>(".matter-say")) mark(bubble);
  }
  if (document.querySelector("[data-ask-slot]")) fillSlots(drawn);
}

const AGAIN_MS = 5000;

/** The cards are loaded now, which may fail. Nobody could decide without them, so they are asked for until they are there. */
async function fillSlots(drawn: boolean): Promise<void> {
  await byName.matterChatAsksHydrate?.(drawn);
  const isEmpty = () => document.querySelector("[data-ask-slot]:not([data-read])");
  if (isEmpty()) pageAfter(AGAIN_MS, () => isEmpty() && readSoon());
}

function mark(bubble: HTMLElement): void {
  const about = JSON.parse(bubble.dataset.about!) as About;
  const look = lookOf(about);
  for (const name of ["deleted", "decision", "waiting"]) bubble.classList.toggle(name, name === look);
  drawChanged(bubble.querySelector(".matter-foot")!, footHTML(about));
  for (const row of bubble.querySelectorAll<HTMLElement>(".quick-row")) row.hidden = !isOpen(about);
  if (look !== "deleted") return;
  for (const link of bubble.querySelectorAll(".catt-line > a")) {
    const name = document.createElement("s");
    name.textContent = link.textContent;
    link.replaceWith(name);
  }
}

/** The question that the sentence under way answers. */
let _matterQuickRef: { qid: string; mid: string; prefix: string; raw: null } | null = null;

function matterQuickTake() {
  const reference = _matterQuickRef;
  _matterQuickRef = null;
  return reference;
}

/** A tap says it, unless the owner has begun to write, chosen a quote or attached something. */
function matterQuickReply(button: HTMLElement): void {
  const phone = isPhonePage();
  const input = document.querySelector<HTMLTextAreaElement>(phone ? "#m-vozud-input" : "#vozud-input");
  // A browser may have translated what stands on it.
  const text = button.dataset.text?.trim();
  if (!input || !text) return;
  const answers = button.parentElement!.querySelectorAll("button");
  const enable = (enabled: boolean) => {
    for (const answer of answers) answer.disabled = !enabled;
  };
  const { qid = "", mid = "" } = button.closest<HTMLElement>("[data-qid]")?.dataset ?? {};
  let said: Promise<unknown>;
  if (input.disabled) {
    // In an earlier conversation nobody writes any more, but what it asks can still be answered.
    const about = qid ? { question_id: qid, matter_id: mid } : undefined;
    said = send(take(aside(input.dataset.draftKey!, text), { before: "", about })!);
  } else {
    const composer = input.closest(".composer, .mc")!;
    // The same words have come back if they couldn't be sent.
    const words = input.value.trim() === text ? "" : input.value.trimEnd();
    const begun = words || composer.querySelector(".pc-quote, .cimg-item");
    input.value = words ? `${words} ${text}` : text;
    input.dispatchEvent(new Event("input", { bubbles: true }));
    if (begun) return input.focus();
    if (qid) _matterQuickRef = { qid, mid, prefix: "", raw: null };
    said = phone ? mSendVozud() : a2aSendVozud();
    _matterQuickRef = null;
  }
  enable(false);
  said.then((answer) => answer || enable(true));
}

/** Answers to tap under the newest of the Vozud's own messages, until the owner has said something. */
function chatQuickHTML(messages: readonly OwnerMsg[], index: number): Markup {
  const m = messages[index]!;
  if (m.dir !== "out" || m.kind === "matter-card" || !m.quick?.length) return nothing;
  const later = messages.slice(index + 1);
  const over = later.some(
    ({ dir, kind, quick }) => (dir === "in" && kind !== "system") || (quick?.length ?? 0) > 0,
  );
  return over ? nothing : quickRow(m.quick);
}

const on = expose({
  matterCardOf,
  chatQuickHTML,
  matterQuickTake,
  matterQuickReply,
  matterCardsHydrate,
  matterFromGo,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
