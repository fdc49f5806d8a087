// Everything that changes a connection: adding an account, authorising it again, trying once more after a failure, and
// taking it back.

import { isWebAddress } from "../../core/address";
import { type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { isMobileMode } from "../../core/layout";
import { html } from "../../core/markup";
import { onPageEnd, viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { toastWithWay } from "../../core/toasts/way-there";
import { t } from "../../core/words/labels";
import { cxWeChatConsentGate } from "./agreement";
import { type OpenForm, openForm } from "./form";
import { cxClose, type Dialog, on as frame, openDialog, openNow } from "./frame";
import { cxLogo } from "./logo";
import { spinner } from "./look";
import {
  CONNECTOR_ADD_RESULT,
  type ConnectorAddResult,
  type ConnectorCatalogEntry,
  type ConnectorConn,
} from "./records";
import { connectors, cxConn, cxConns, cxEntry, cxLoad, cxPhone, cxRead, cxRender } from "./state";
import { cxWaitAuth, openBeside } from "./waiting";

/** Adds an account; with `re` it authorises a connection again, or changes what it signs in with. */
function cxAdd(id: string, re = false): Promise<void> {
  // The agreement stands only before a new WeChat connection. Authorising again goes straight on.
  if (id !== "wechat" || re) return cxAddGo(id, re);
  return cxWeChatConsentGate(cxLogo(described(id)), () => cxAddGo(id, re));
}

/**
 * Looks in the catalogue, then among the phone's cards, and at last makes do with the id: an
 * unknown "x" becomes `{ id: "x", name: "x" }`. Dialogs and messages thus always have a name to
 * show.
 */
const described = (id: string) =>
  cxEntry(id, true) ?? cxPhone().find((card) => card.id === id) ?? { id, name: id };

async function cxAddGo(id: string, re: boolean): Promise<void> {
  const entry = cxEntry(id, re);
  if (!entry) return;
  // A scanned code fills the fields by itself.
  if (entry.fields.length === 0 || entry.auth === "qrcode") return cxSubmit(entry, re, {});
  openForm({
    entry,
    title: formTitle(entry, re),
    face: cxLogo(entry),
    // The form hands itself over with the typed values, so that `cxSubmit` can show progress and
    // failure inside it.
    submit: (typed, form) => cxSubmit(entry, re, typed, form),
  });
}

const signsInBrowser = ({ auth }: ConnectorCatalogEntry) => auth === "oauth" || auth === "device";

/** Well-known names are in the owner's language there, as they are in the list. */
const say = (text: string, name: string): string => t(text, { name: t(name) });

const signInTitle = ({ name }: ConnectorCatalogEntry, re: boolean) =>
  say(re ? "重新授权 {name}" : "连接 {name}", name);

/**
 * Authorising again is called an update of credentials unless the sign-in happens on the
 * provider's page. A new account is called a further one only if the entry allows several and one
 * is already there.
 */
function formTitle(entry: ConnectorCatalogEntry, re: boolean): string {
  const { id, name, multi } = entry;
  if (re && !signsInBrowser(entry)) return say("更新凭据 · {name}", name);
  // An account may have an id of its own and name its catalogue entry in `entry_id`. A connection
  // `{ id: "mail-2", entry_id: "mail" }` counts for the entry "mail"; without `entry_id` its own
  // id is compared.
  const isFurther = !re && multi && cxConns().some((one) => (one.entry_id || one.id) === id);
  return isFurther ? say("再加一个账号 · {name}", name) : signInTitle(entry, re);
}

async function cxSubmit(
  entry: ConnectorCatalogEntry,
  re: boolean,
  fields: Record<string, string>,
  form?: OpenForm,
): Promise<void> {
  const { id } = entry;
  // Both are taken before the request and compared after it, to tell whether the owner is still
  // waiting for this answer.
  const alive = viewGuard();
  const before = openNow();
  // Must stay ahead of the first `await`, while the owner's press still lets a window open. Where
  // the host brings its own `openUrl` none is reserved, and `authorise` uses `openBeside`.
  const page = signsInBrowser(entry) && !host.QuazelLocal?.openUrl ? reservePage() : null;
  if (form) form.busy();
  else markBusy(id, true);
  // `settled` runs inside the deed, so an answer that arrives but reports no connection is handled
  // like a failed request.
  const reply = await deed(
    `${t(entry.name)} 没连上`,
    async (send) => settled(await send("/api/connectors/add", "POST", { id, fields, update: re })),
    {
      // True only if the form was still open to show the reason.
      at(why) {
        if (form?.isOpen()) form.failed(why);
        return form?.isOpen() === true;
      },
      look: lookFor(id, re),
    },
  );
  if (!form) markBusy(id, false);
  // The owner may be filling in another one by now. A form outlives its page; without one, they may be elsewhere.
  const isAwaited = openNow() === before && (!!before || alive());
  const waits = reply && (reply.auth_qr || reply.authorize_url);
  if (isAwaited && waits) return authorise(entry, re, reply, page);
  // No page is needed on the remaining paths, failure included, and the blank window would
  // otherwise stay behind.
  page?.close();
  // Authorisation is still due but the owner has left the page, so a message leads back. If they
  // are still on the page with another dialog open, nothing interrupts them and only the list is
  // read again.
  if (waits && !alive()) {
    toastWithWay(
      say("{name} 还等你授权", entry.name),
      isMobileMode() ? "#/mcollectors/connectors" : "#/collectors/connectors",
    );
  } else if (reply && !waits) {
    // The connection is certain here: without a code or an address to visit, `settled` lets an
    // answer pass only if its connection is "connected".
    const name = reply.connection!.name || entry.name;
    if (isAwaited && before) cxClose();
    if (isAwaited) connected(reply.connection!.id || id, name);
    else toast(say("{name} 已连接", name), "success");
  }
  await cxLoad();
}

/** It is connected, or the owner has to authorise it. Whatever else the answer says is a failure. */
function settled(answer: unknown): ConnectorAddResult {
  const reply = fit(CONNECTOR_ADD_RESULT, answer);
  const { connection, auth_qr, authorize_url } = reply;
  // A connection that isn't connected yet passes as long as it brings a code or an address. With
  // neither, its own error is thrown, or a general one if it has none.
  if (connection?.status !== "connected" && !auth_qr && !authorize_url)
    throw new Error(connection?.error || t("连接失败"));
  return reply;
}

const readConnections = async () => (await cxRead()).connections;

/** What has become of an account whose answer got lost. */
const lookFor = (id: string, re: boolean) =>
  hasBecome(cxConns(), readConnections, (now, before) => {
    // An account is known if it was there before with the same status. A new id or a changed
    // status both make it a candidate for what the lost answer was about.
    const isKnown = (one: ConnectorConn) =>
      before.some((other) => other.id === one.id && other.status === one.status);
    // Authorising again concerns one connection, found by its own id. An added account is found by
    // its catalogue entry, since its id may be new.
    const account = now.find((one) => (re ? one.id : one.entry_id || one.id) === id && !isKnown(one));
    // A new account that can't be found wasn't added, hence false. An existing one with an
    // unchanged status proves nothing either way, hence `undefined`.
    if (!account) return re ? undefined : false;
    // The account found is judged by the same rule as a direct answer, so one that ended in an
    // error throws here too.
    return settled({ ...account, connection: account });
  });

/** A window that opens only after the answer would be blocked. Its page must not reach back into the panel. */
function reservePage(): Window | null {
  const page = open("", "_blank");
  // The browser returns null when it refuses the window; `authorise` then falls back on
  // `openBeside`.
  if (page) page.opener = null;
  return page;
}

function authorise(
  entry: ConnectorCatalogEntry,
  re: boolean,
  { auth_qr: qr, auth_code: code, authorize_url: url, authorize_app_url, connection }: ConnectorAddResult,
  page: Window | null,
): void {
  // A code to scan takes precedence and closes the reserved page. Otherwise the page goes on only
  // to a web address, and `replace` keeps the blank page out of its history.
  if (page && !qr && isWebAddress(url)) page.location.replace(url);
  else page?.close();
  if (!page && !qr) openBeside(url, authorize_app_url);
  // The waiting follows the new connection, whose id can differ from that of the entry; trying
  // again starts from the entry.
  const id = connection?.id || entry.id;
  cxWaitAuth({
    id,
    title: signInTitle(entry, re),
    face: cxLogo(entry),
    entry,
    url,
    qr,
    code,
    step: connection?.auth_step || (qr && "scan"),
    again: on.cxAdd(entry.id, re),
    connected: (name) => connected(id, name || entry.name),
  });
}

/** The owner sees what they have connected. */
function connected(id: string, name: string): void {
  openRow(id);
  toast(say("{name} 已连接", name), "success");
}

function openRow(id: string | undefined): void {
  // Answers may arrive when the tab is gone, so its state is optional here. `undefined` as the id
  // folds whatever is open, as after a disconnection.
  const tab = connectors._cx;
  if (tab) Object.assign(tab, { open: id, toolsOpen: false, detailOpen: false });
  cxRender();
}

/** Its buttons show that something is under way. */
function markBusy(id: string, isBusy: boolean): void {
  if (isBusy) connectors._cx?.busy.add(id);
  else connectors._cx?.busy.delete(id);
  cxRender();
}

/**
 * The id becomes one segment of the path: "a/b" is sent as "a%2Fb" and can't address something
 * else.
 */
const addressOf = (id: string) => `/api/connectors/${encodeURIComponent(id)}`;

const REFRESHED = { error: "", connection: { name: "" } };

async function cxRetry(id: string): Promise<void> {
  markBusy(id, true);
  const connection = await deed(
    `${t(described(id).name)} 没恢复`,
    async (send) => {
      const { error, connection } = fit(REFRESHED, await send(`${addressOf(id)}/refresh`, "POST"));
      // The daemon can answer normally and still name an error. Throwing makes the deed treat it
      // as a failure.
      if (error) throw new Error(error);
      return connection;
    },
    {
      look: hasBecome(
        cxConns(),
        readConnections,
        (all) => all.find((one) => one.id === id && one.status === "connected") ?? false,
      ),
    },
  );
  markBusy(id, false);
  if (connection) toast(say("{name} 已恢复", connection.name || id), "success");
  // The next press doesn't wait until everything was read again.
  cxLoad();
}

let farewell: { readonly dialog: Dialog; readonly id: string } | undefined;

function cxAskDisc(id: string): void {
  const dialog = openDialog();
  // Set before drawing, so that `cxDisc` finds it when the button is pressed.
  farewell = { dialog, id };
  drawFarewell(farewell);
  // The question doesn't outlive the page it was asked on.
  onPageEnd(dialog.close);
}

function drawFarewell({ dialog, id }: NonNullable<typeof farewell>, busy = false): void {
  const one = described(id);
  // A connection missing from the list has no known users, and the line about them is left out.
  const users = cxConn(id)?.used_by ?? [];
  const names = html`<span data-no-i18n>${users.map(({ name }) => name).join("、")}</span>`;
  const go = btn(html`${busy && spinner}断开`, on.cxDisc(id), "danger", undefined, busy && "disabled");
  dialog.draw({
    title: say("断开 {name}？", one.name),
    face: cxLogo(one),
    body: html`<p>分身以后不再读它。要用时可以重新连接。</p>${users.length > 0 && html`<p class="cx-kv"><span class="k">在用</span> ${names}</p>`}`,
    foot: html`${btn("取消", frame.cxClose())}${go}`,
  });
}

async function cxDisc(id: string): Promise<void> {
  // Only the button in this dialog leads here, so the record exists. The local keeps it in case
  // another question replaces it during the request.
  const asked = farewell!;
  // Taken before the deletion, because `described` falls back on the bare id when it finds
  // nothing.
  const { name } = described(id);
  drawFarewell(asked, true);
  const done = await deed(`${t(name)} 没断开`, (send) => send(addressOf(id), "DELETE"), {
    look: hasEnded(async () => (await readConnections()).some((one) => one.id === id)),
  });
  // Draws the question again without the busy state, so the owner can retry or cancel.
  if (!done) return drawFarewell(asked);
  openRow(undefined);
  toast(say("已断开 {name}", name), "success");
  // If the owner closed the dialog while the request ran, there is nothing left to close and the
  // list is read again from here.
  if (asked.dialog.isOpen()) asked.dialog.close();
  else await cxLoad();
}

/**
 * Buttons elsewhere use this too: the catalogue calls `cxAdd` with the id alone, which leaves `re`
 * false and so adds a new account.
 */
export const on = expose({ cxAdd, cxRetry, cxAskDisc, cxDisc });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
