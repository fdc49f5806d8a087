// What the owner does about a person: friend requests, home pages, their document in the wiki, and the protocol by
// which the Vozud deals with everybody.

import { onceEach } from "../../core/asking";
import { mGo } from "../../core/back-stack";
import { byName, type Exposed, expose } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";
import { html, type Markup, nothing } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { show } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { type Fields, saveTouched } from "../../core/requests/saving";
import { fit, type Shaped } from "../../core/shape";
import { closeDrawer, openDrawer } from "../../core/surfaces/drawer";
import { closeSaved } from "../../core/surfaces/layers";
import { toast } from "../../core/toasts/toast";
import { FRIENDS } from "../records";
import { chat } from "../state";

const a2aAccept = (requestId: string): Promise<void> => answer(requestId, "accept");
const a2aRejectFriendReq = (requestId: string): Promise<void> => answer(requestId, "reject");

export const readFriends = async () => fit(FRIENDS, await api("/api/a2a/friends"));
export const readRequests = async () => (await readFriends()).requests_in;

/** Lets somebody in who wants to be the owner's friend, or doesn't. */
export const answerRequest = (action: "accept" | "reject", answer: { id: string; note?: string }) =>
  deed(
    action === "accept" ? "没能通过好友申请" : "没能拒绝好友申请",
    (send) => send(`/api/a2a/friends/${action}`, "POST", answer),
    { look: isAnswered(action, answer.id) },
  );

/** Another device may have answered otherwise. */
const isAnswered = (action: "accept" | "reject", id: string) =>
  hasBecome<Shaped<typeof FRIENDS>, boolean>(chat._a2aData ?? undefined, readFriends, (now, before) => {
    if (now.requests_in.some((request) => request.id === id)) return false;
    const asker = before.requests_in.find((request) => request.id === id)?.from;
    const isFriend = now.friends.some(({ fingerprint }) => fingerprint === asker);
    return isFriend === (action === "accept") || undefined;
  });

/** One answer to each request, whichever button was pressed first. */
const answer = onceEach(async (id: string, action: "accept" | "reject"): Promise<void> => {
  const alive = viewGuard();
  const answered = await answerRequest(action, { id });
  const data = chat._a2aData;
  if (answered !== undefined && data) {
    chat._a2aData = { ...data, requests_in: data.requests_in.filter((request) => request.id !== id) };
    if (alive()) byName.a2aRenderContactMain?.();
  }
  // What is refused may have been answered on another device.
  if (alive()) await byName.viewFriends?.();
});

/** The drawer with the rules that the Vozud follows towards other people. */
function a2aEditProtocol(): void {
  const save = html`外交准则 · 改完保存<button type="button" class="btn small" disabled onclick="${on.a2aSaveProtocol()}">保存</button>`;
  const body = openDrawer("外交准则", "对外处世原则", nothing, save, true);
  const button = body.parentElement!.querySelector<HTMLButtonElement>(".drawer-tools > button")!;
  const fill = () => {
    button.disabled = false;
  };
  show(body, readProtocol, protocolHTML, { fill, givesLeave: true });
}

export const readProtocol = async () => fit({ protocol: "" }, await api("/api/a2a/protocol"));

/** Saves what stands in the field; `at` is the button that was pressed. */
export function saveProtocol({ id }: Element, at?: Element): Promise<boolean> {
  const fields: Fields<{ protocol: string }> = { protocol: ({ text }) => text(id) };
  return saveTouched("保存失败：{message}", fields, {
    at,
    sets: "/api/a2a/protocol",
    read: readProtocol,
    save: (send, { protocol }) => send("/api/a2a/protocol", "POST", { protocol }),
  });
}

const protocolHTML = ({ protocol }: { protocol: string }): Markup =>
  html`<textarea id="a2a-proto" class="inp" aria-label="外交准则" spellcheck="false">${protocol}</textarea>
    <p>这是你分身对外说话/办事的处世原则（能说什么、不能说什么、什么需你确认）。对每个人的分寸由它 + 那个人的 wiki 档案共同决定。</p>`;

async function a2aSaveProtocol(): Promise<void> {
  const field = document.getElementById("a2a-proto")!;
  if (await saveProtocol(field)) closeSaved(field.parentElement!, closeDrawer);
}

/** Goes to a person's home page; the owner's own is a public page outside the panel. */
function peerHomeGo(fingerprint: string, _name: string, self: boolean): void {
  const phone = isMobileMode();
  const address = `#/peerhome/${encodeURIComponent(fingerprint)}`;
  if (self && phone) location.href = "/u";
  else if (self) open("/u", "_blank", "noopener");
  else if (fingerprint && phone) mGo(address);
  else if (fingerprint) location.hash = address;
}

/** Opens the wiki's document about a person. `isThere` is what the list of friends says. */
async function a2aViewPeopleDoc(note: string, isThere: boolean): Promise<void> {
  const alive = viewGuard();
  const path = isThere ? await documentAbout(note) : undefined;
  if (!alive()) return;
  if (path) location.hash = `#/wiki/${encodeURIComponent(path)}`;
  else toast("还没有 TA 的档案");
}

const WIKI_PATHS = { tree: { external: [{ path: "" }] } };

/** It bears the whole note, or only the name in it. */
async function documentAbout(note: string): Promise<string | undefined> {
  const [whole, name] = [note.trim(), personNameJs(note)].map((title) => `external/people/${title}.md`);
  const tree = await api("/api/wiki/tree").catch(() => null);
  // The wiki says itself why it can't be read.
  if (!tree) return name;
  const paths = fit(WIKI_PATHS, tree).tree.external.map(({ path }) => path);
  return [whole, name].find((path) => paths.includes(path!));
}

const REMARK_BEGINS = ["（", "(", " ", "·", "，", ",", "、", "；", ";", "：", ":"];

/** The name in a contact's note, without the remarks behind it: people's documents are found by it. */
export function personNameJs(note: string): string {
  let name = note.trim();
  for (const mark of REMARK_BEGINS) {
    const at = name.indexOf(mark);
    if (at > 0) name = name.slice(0, at);
  }
  return name.trim();
}

/** Says why the owner can't write to a friend in person just now. */
export const A2A_DIRECT_LOCK_MSG = "分身正在替你接话 · 要自己说，先关掉上方的「分身参与」";

function a2aDirectLockedHint(): void {
  toast(A2A_DIRECT_LOCK_MSG);
}

export const on = expose({
  a2aAccept,
  a2aRejectFriendReq,
  a2aEditProtocol,
  a2aSaveProtocol,
  peerHomeGo,
  a2aViewPeopleDoc,
  a2aDirectLockedHint,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
