// The second screen: what the owner could let their Vozud read, as cards, and the button that does it.

import { PANEL_PAGE } from "../../core/address";
import { type CallWriter, expose } from "../../core/by-name";
import { locationState } from "../../core/device/host-answers";
import { type IconName, icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { statusDot, type Tone } from "../../core/page-parts/pieces";
import { messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { Refused } from "../request";
import { on as computer, readChosen } from "./computer";
import { askForChosen, askForOne } from "./phone";
import type { DeviceCard, WizardCard } from "./records";
import { tellStep } from "./requests";
import { $, go, isShowing, onScreen, say } from "./screens";
import {
  beginWithSources,
  changed,
  chosenCards,
  connectedCount,
  drawnBy,
  followWhatIsRead,
  isAccountConnected,
  isLocalConnected,
  isPhoneConnected,
  marks,
  selected,
  wizard,
} from "./sources";
import { accountTile, emptyText, localTile, phoneTile } from "./tiles";

/**
 * Undefined means that the card gets no status line at all; cardHTML() spreads the pair into
 * statusDot() only when there is one.
 */
type Status = readonly [tone: Tone, text: string] | undefined;

const READING = "已连接，正在读";

/** How a card stands, as far as the daemon knows. */
function statusOf({ id, state, count, need }: WizardCard, empty = emptyText(id)): Status {
  // The mark "wait" bridges the time between a finished connection and the daemon's first report
  // of it. As soon as the daemon gives another state, that state decides, even if the mark is
  // still there.
  if (marks.get(id) === "wait" && state === "unconnected") return ["going", READING];
  if (state === "reading") return ["going", count > 0 ? `正在读 · 已 ${count} 条` : READING];
  if (state === "ready") return ["fine", count > 0 ? `已读到 ${count} 条` : empty];
  // The card's own text for what is needed comes first, the general one only when that is empty.
  // An unconnected card without a mark ends up here as well and shows nothing.
  return state === "need" ? ["soon", need || "要你处理"] : undefined;
}

const ASKING: Status = ["going", "授权中"];
const REFUSED: Status = ["failed", "没给权限 · 点这里去设置"];

/**
 * A request under way outranks everything else. After that, a card with app_state goes by
 * locationState() instead of by the daemon's counts: granted reads as allowed, allowed without
 * granted as refused, and neither leaves the line out. Other cards show a refusal only while their
 * mark is "deny".
 */
function phoneStatus(card: DeviceCard): Status {
  const mark = marks.get(card.id);
  if (mark === "run") return ASKING;
  if (!card.app_state) return mark === "deny" ? REFUSED : statusOf(card);
  const { allowed, granted } = locationState();
  return granted ? ["fine", "已允许"] : allowed ? REFUSED : undefined;
}

function localStatus(card: DeviceCard): Status {
  if (marks.get(card.id) !== "run") return statusOf(card);
  return ["going", card.action === "connector" ? "正在连" : "正在启用"];
}

/**
 * Differs from the other cards in two ways: no count is shown while reading, and a finished read
 * that found nothing says 0 instead of the usual text for an empty source.
 */
function accountStatus(card: WizardCard): Status {
  if (marks.get(card.id) === "run") return ASKING;
  return card.state === "reading" ? ["going", READING] : statusOf(card, "已读到 0 条");
}

interface Look {
  readonly face: Markup;
  readonly status: Status;
  readonly on: boolean;
  /** The name as a control, which then takes a tap anywhere on the card. */
  readonly control?: Markup;
  readonly controls?: Part;
  readonly below?: Part;
}

/**
 * Here say and on are the card's line of text and whether it is lit; they hide the module's say()
 * and on. Without a control the name is plain text, already put through t() and therefore marked
 * data-no-i18n.
 */
function cardHTML({ name, say }: WizardCard, { face, status, on, control, controls, below }: Look): Markup {
  return html`<li class="source ${on && "on"}">${face}<div>${control ?? html`<b data-no-i18n>${t(name)}</b>`}<small>${say}</small>${status && statusDot(...status)}${below}</div>${controls}</li>`;
}

/**
 * The id has to stay "check-" and the card's id, because the label that localCard() draws points
 * to it by that name.
 */
const check = ({ id, name }: WizardCard, isOn: boolean): Markup =>
  html`<input type="checkbox" class="check" id="check-${id}" aria-label="${name}" ${isOn && "checked"} onchange="${on.tog(id)}">`;

const isPicking = (): boolean => wizard.phase === "pick";

function phoneCard(card: DeviceCard): Markup {
  const isThere = isPhoneConnected(card);
  const isChosen = isPicking() && selected.has(card.id);
  // A connected card and one being asked for both lose the pressable name, so a second tap can't
  // start another request for the same permission.
  const isBusy = isThere || marks.get(card.id) === "run";
  return cardHTML(card, {
    face: phoneTile(card),
    status: phoneStatus(card),
    on: isThere || isChosen,
    control: isBusy ? undefined : pressable(on.authorizeOne(card.id), "source-name", card.name),
    controls: isPicking() && !isThere && check(card, isChosen),
  });
}

function localCard(card: DeviceCard): Markup {
  const { id, state, fix, action } = card;
  const isThere = isLocalConnected(card);
  const isChosen = isPicking() && selected.has(id);
  const look = { face: localTile(card), status: localStatus(card), on: isThere || isChosen };
  // Once the chosen ones are connected, the others go one by one.
  if (action === "connector" || wizard.phase === "done") {
    const controls =
      marks.get(id) === "run"
        ? html`<button type="button" class="btn ghost small" disabled>连接中</button>`
        : connectBtn(card, isThere, computer.connLocal);
    // The way to the system settings is offered only when the daemon needs something, no attempt
    // is running and the card names the pane to open. The retry button beside it stays, for when
    // the owner comes back.
    const settles = state === "need" && marks.get(id) !== "run" && !!fix;
    const below = settles && btn("去打开权限", computer.openFix(fix), "plain");
    return cardHTML(card, { ...look, controls, below });
  }
  const isOpen = isPicking() && !isThere;
  return cardHTML(card, {
    ...look,
    control: isOpen ? html`<label class="source-name" for="check-${id}">${card.name}</label>` : undefined,
    controls: isOpen && check(card, isChosen),
  });
}

function accountCard(card: WizardCard, place: number): Markup {
  const isThere = isAccountConnected(card);
  return cardHTML(card, {
    face: accountTile(card, place),
    status: accountStatus(card),
    on: isThere,
    controls: marks.get(card.id) !== "run" && connectBtn(card, isThere, computer.conn),
  });
}

/**
 * Takes the writer of a call and not the function itself: connect(id) gives what the button's
 * markup needs. This lets files and accounts share the button while each keeps its own way of
 * connecting.
 */
function connectBtn(
  { id, state }: WizardCard,
  isThere: boolean,
  connect: CallWriter<(id: string) => unknown>,
): Markup {
  if (isThere) return html`<span class="there">已连接</span>`;
  return pressable(connect(id), "btn ghost small", state === "need" ? "重试" : "+ 连接");
}

/**
 * The "# " keeps this key apart from the row under it, since elsewhere() uses the bare title as
 * the key of its list.
 */
const heading = (title: string, more?: Part): Row => ({
  key: `# ${title}`,
  markup: html`<li class="sources-head"><h2>${title}</h2>${more}</li>`,
});

const rowsOf = <Card extends WizardCard>(
  cards: readonly Card[],
  draw: (card: Card, i: number) => Markup,
): Row[] => cards.map((card, i) => ({ key: card.id, markup: draw(card, i) }));

/** What another device would add. */
const elsewhere = (title: string, sign: IconName, names: readonly string[]): Row[] =>
  names.length === 0
    ? []
    : [
        heading(title),
        {
          key: title,
          markup: html`<li class="elsewhere">${icon(sign)}<p>${names.map((name, i) => html`${i > 0 && " · "}<span>${name}</span>`)}</p></li>`,
        },
      ];

function drawSources(): void {
  // Changes can come in while another screen shows. They are not drawn then, but entering this
  // screen calls the function again, so nothing is lost.
  if (!isShowing("s1")) return;
  const { android, phone, local, account, pc } = wizard.sources;
  const all = isPicking() && pressable(on.selAll(), "link-btn", "全选");
  const phoneNames = phone.map(({ name }) => name).filter(Boolean);
  const rows = [
    ...(android
      ? [heading("这台手机上的", all), ...rowsOf(phone, phoneCard)]
      : [heading("这台电脑上的"), ...rowsOf(local, localCard)]),
    ...(account.length > 0 ? [heading("你的账号"), ...rowsOf(account, accountCard)] : []),
    ...(android ? elsewhere("加电脑后可连", "monitor", pc) : elsewhere("加手机后可连", "phone", phoneNames)),
  ];
  drawRows($("sources"), rows, keepFocus);
  const [text, isReady] = mainButton();
  const button = $<HTMLButtonElement>("s1-go");
  drawChanged(button, html`${text}`);
  button.disabled = !isReady;
}

/** What the screen's button says, and whether it can be pressed. */
function mainButton(): [text: string, isReady: boolean] {
  // The phase is settled first, then ticks count before connections. While picking on a phone, two
  // ticked cards give "授权 2 项并继续" even if others are connected already. With no ticks, one
  // connection is enough for "继续"; with neither, the button is disabled.
  const { phase } = wizard;
  const { android } = wizard.sources;
  const connected = connectedCount();
  if (phase === "auth") return [android ? "正在授权…" : "正在连接…", false];
  if (phase === "done") return connected > 0 ? ["继续", true] : ["至少连上一项", false];
  const chosen = chosenCards().length;
  if (chosen > 0) return [`${android ? "授权" : "连接"} ${chosen} 项并继续`, true];
  return connected > 0 ? ["继续", true] : ["至少留一项", false];
}

function authorize(): void {
  if (wizard.phase === "done") go("s2");
  else if (wizard.sources.android) askForChosen();
  else readChosen();
}

function tog(id: string): void {
  // Set.delete() tells whether the id was there, so one call both removes a ticked card and shows
  // that an unticked one has to be added.
  if (!selected.delete(id)) selected.add(id);
  changed();
}

function selAll(): void {
  // Connected cards are left out, so they don't count among those still to be asked for. The
  // redraw comes once, after the loop.
  for (const card of wizard.sources.phone) if (!isPhoneConnected(card)) selected.add(card.id);
  changed();
}

/** Puts the first run off. Whatever the daemon says to that, the owner wants to leave. */
async function dismiss(): Promise<void> {
  await tellStep("dismiss").catch(() => {});
  location.replace(PANEL_PAGE);
}

function dataNote(isOpen: boolean): void {
  const note = $<HTMLDialogElement>("data-note");
  if (isOpen) note.showModal();
  else note.close();
}

const on = expose({ authorize, authorizeOne: askForOne, tog, selAll, dismiss, dataNote });

const AGAIN_MS = 2000;

/** Reads the sources, whichever screen shows. While that fails the screen says why, and it is tried again. */
export async function startSources(): Promise<void> {
  drawnBy(drawSources);
  onScreen("s1", { enter: drawSources });
  // A click beside the sheet is one on the dialog itself.
  const note = $("data-note");
  note.addEventListener("click", ({ target }) => target === note && dataNote(false));

  const line = $("s1-fine");
  // childNodes is a live list, so the nodes are copied into an array. They can then be put back
  // after an error has taken their place.
  const usual = [...line.childNodes];
  // Left in two ways only: the sources were read, or a 401 sent the owner to the sign-in page.
  // After any other failure the message is shown and the next try follows two seconds later.
  for (;;) {
    try {
      await beginWithSources();
      break;
    } catch (failure) {
      // The first run is over, and nobody is signed in.
      if (failure instanceof Refused && failure.status === 401) return location.replace("/login.html");
      say("s1", `读不到连接列表：${messageOf(failure)}`, true);
      await new Promise((next) => setTimeout(next, AGAIN_MS));
    }
  }
  line.replaceChildren(...usual);
  line.classList.remove("err");
  // Comes after the loop because there is nothing to follow until the first read has succeeded.
  followWhatIsRead();
}
