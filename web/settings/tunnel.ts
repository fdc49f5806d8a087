// Remote access: the owner's panel at a public address, through a relay and behind the panel password. A card on the
// owner's page turns it on and claims the name in the address.

import { isWebAddress } from "../core/address";
import { lastWish, latest } from "../core/asking";
import { callUp, type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { hasDefaultPwd, refreshDefaultPwdMark } from "../core/frame/password-mark";
import { COPIED_MS, sayFor } from "../core/input/button-words";
import { qzCopy } from "../core/input/copy";
import { isMobileMode, isPhonePage } from "../core/layout";
import { draw, element, html, type Markup, nothing } from "../core/markup";
import { onPageEnd } from "../core/page";
import { btn, pressable } from "../core/page-parts/buttons";
import { formLine, settingRow } from "../core/page-parts/forms";
import { statusPill, type Tone } from "../core/page-parts/pieces";
import { onSeenAgain } from "../core/page-parts/seen-again";
import { api, query, whenMissing } from "../core/requests/daemon";
import {
  type Fields,
  isUnsent,
  saveTouched,
  showStored,
  standingIn,
  takeBack,
} from "../core/requests/saving";
import { wordsSaved } from "../core/requests/unsaved";
import { holdStill } from "../core/scrolling/hold-still";
import { fit, oneOf, type Shaped } from "../core/shape";
import { confirmed } from "../core/surfaces/confirmed";
import { messageOf, toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";

/** `error` is the relay's explanation of a conflict. */
const TUNNEL = {
  identity_ready: false,
  enabled: false,
  state: oneOf("off", "online", "connecting", "conflict", "error"),
  url: "",
  handle: "",
  domain: "",
  error: "",
};
export type TunnelStatus = Shaped<typeof TUNNEL>;

const STATES: Record<TunnelStatus["state"], [word: string, tone: Tone]> = {
  online: ["已连接", "fine"],
  connecting: ["连接中…", "soon"],
  conflict: ["名称冲突", "failed"],
  error: ["连接异常", "failed"],
  off: ["未连接", "over"],
};

/** An older daemon doesn't know of it. After any other failure remote access may well be on. */
export const readTunnel = async (): Promise<TunnelStatus> =>
  fit(TUNNEL, await api("/api/tunnel").catch(whenMissing({})));

/** How it stood when the daemon last said so. */
let known: TunnelStatus | undefined;
const ask = latest();

/** Reads how remote access stands and shows it where the card is on the page. */
export async function tunnelRead(): Promise<void> {
  onSeenAgain(readAgain);
  const isLatest = ask();
  let whyNot = nothing;
  const password = refreshDefaultPwdMark();
  try {
    const status = await readTunnel();
    if (isLatest()) known = status;
  } catch (failure) {
    const why = t("现在的状态没读到：{message}", { message: messageOf(failure) });
    whyNot = html`<span class="err">${why}</span> ${pressable(on.tunnelRead(), "link-btn", "重试")}`;
  }
  await password;
  if (isLatest()) tunnelRender(whyNot);
}

/** Where others reach what the owner shows them; "" while there is no such place, or it is somebody else's. */
export const publicAddress = ({ enabled, state, url }: TunnelStatus): string =>
  enabled && state !== "conflict" && isWebAddress(url) ? url.replace(/\/+$/, "") : "";

const cardOnPage = () => document.getElementById(isPhonePage() ? "m-tunnel" : "tunnel-body");

/** Shows what is known, with a word on how reading or saving went. What the owner has changed since stays in the form. */
export function tunnelRender(word: Markup = nothing): void {
  const card = cardOnPage();
  if (!card) return;
  if (!known)
    return word === nothing ? undefined : draw(card, html`<div class="tunnel"><p>${word}</p></div>`);
  if (!known.identity_ready || !$("tunnel-on")) return draw(card, cardHTML(known, word));
  draw($("tunnel-intro"), introHTML());
  draw($("tunnel-address"), addressHTML(known));
  draw($("tunnel-saved"), word);
  showStored("tunnel-on", known.enabled);
  const named = handleTyped();
  showStored("tunnel-handle", known.handle);
  if (handleTyped() !== named) forgetCheck();
  tunnelSwitch();
}

function cardHTML(status: TunnelStatus, word: Markup): Markup {
  const phone = isMobileMode();
  const { identity_ready, enabled, handle, domain } = status;
  if (!identity_ready)
    return html`<div class="tunnel"><p>${word}</p>${phone ? NO_IDENTITY_PHONE : NO_IDENTITY}</div>`;
  const check = btn("检查可用", on.tunnelCheck());
  const field = html`<span class="tunnel-handle">https://<input id="tunnel-handle" class="inp" value="${handle}" maxlength="40" placeholder="如 xiaolin" aria-label="你的网址名称（handle）" autocomplete="off" autocapitalize="none" spellcheck="false" data-whole-words oninput="${on.tunnelTyped(theElement)}"><span data-no-i18n>.${domain}</span></span>`;
  return html`<div class="tunnel">
    <p id="tunnel-intro">${introHTML()}</p>
    ${settingRow("开启远程访问", { id: "tunnel-on", checked: enabled, input: on.tunnelSwitch() })}
    <div id="tunnel-address">${addressHTML(status)}</div>
    <div id="tunnel-area" ${!enabled && "inert"}>
      ${formLine("你的网址名称（handle）", field, { hint: phone ? HINT_PHONE : HINT, beside: !phone && check })}
      <p id="tunnel-check" role="status"></p>
    </div>
    <div class="btns">${phone && check}${btn("保存", on.tunnelSave(), "main")}<span id="tunnel-saved" role="status">${word}</span></div></div>`;
}

const OFF_WITH_COMPUTER = html`<b>关机即不可访问</b>。`;
const INTRO = html`开启后，别处的浏览器输入下面的网址、过面板密码就能访问这台电脑的澄枢。<br>只有这台电脑开机且澄枢在运行时才可达——${OFF_WITH_COMPUTER}`;
const INTRO_PHONE = html`开启后，别处的浏览器输入网址、过面板密码即可访问这台电脑的澄枢。${OFF_WITH_COMPUTER}`;

/** Nobody gets in from outside with a password that everybody knows. */
function introHTML(): Markup {
  const phone = isMobileMode();
  if (!hasDefaultPwd()) return phone ? INTRO_PHONE : INTRO;
  const way = phone ? callUp("mChangePwd") : callUp("openChangePwd");
  return html`设一个自己的面板密码，才能从别处登录。 ${pressable(way, "link-btn", "现在就设")}`;
}

const HINT = "只能用小写字母、数字、连字符。首次保存即认领并绑定到你的身份，别人就无法再用同一个名字。";
const HINT_PHONE = "只能用小写字母、数字、连字符。首次保存即认领并绑定到你的身份。";
const NO_IDENTITY = html`<p>${icon("link")} 远程访问复用「澄枢互联」的密钥身份。<br>请先到 <a href="#/friends">好友页</a> 启用互联，再回来开启。</p>`;
const NO_IDENTITY_PHONE = html`<p>远程访问需先在电脑端启用「澄枢互联」获得身份密钥。</p>`;

/** Where the panel can be reached, and whether it can. */
function addressHTML({ enabled, state, url, error }: TunnelStatus): Markup {
  if (!enabled || !url) return nothing;
  const [word, colour] = STATES[state];
  // Nothing is fine as long as nobody gets in.
  const tone = colour === "fine" && hasDefaultPwd() ? "over" : colour;
  // It leads to somebody else then.
  const isTheirs = state === "conflict";
  const link = (text: string, look = ""): Markup =>
    html`<a class="${look}" href="${url}" target="_blank" rel="noopener">${text}</a>`;
  const leads = isWebAddress(url) && !isTheirs;
  return html`<section class="tunnel-address ${tone}"><header>你的公网地址${statusPill(tone, `● ${word}`)}</header>
    <p data-no-i18n>${leads ? link(url) : url}</p>
    ${isTheirs && !!error && html`<p class="err" data-no-i18n>${error}</p>`}
    ${!isTheirs && html`<div class="btns">${btn("复制", on.tunnelCopy(url, theElement))}${leads && link("打开 ↗", "btn ghost")}</div>`}</section>`;
}

const $ = (id: string) => document.getElementById(id)!;

type Wish = Pick<TunnelStatus, "enabled" | "handle">;

const SWITCH: Fields<Pick<Wish, "enabled">> = { enabled: ({ ticked }) => ticked("tunnel-on") };
const FIELDS: Fields<Wish> = { ...SWITCH, handle: ({ text }) => text("tunnel-handle").trim() };
const handleTyped = (): string => standingIn(FIELDS).handle;

let isWatched = false;

/** Flipping the switch saves nothing yet, and it says so. */
function tunnelSwitch(): void {
  $("tunnel-area").inert = !standingIn(SWITCH).enabled;
  const row = $("tunnel-on").closest(".setting-row")!;
  row.querySelector(".unsaved")?.remove();
  if (isUnsent(SWITCH)) row.append(element(html`<small class="unsaved">还没保存</small>`));
  if (!isWatched) onPageEnd(sayHowItStands);
  isWatched = true;
}

/** Nobody is to believe that others are shut out, or that they can get in: the switch doesn't stay flipped. */
function sayHowItStands(): void {
  isWatched = false;
  if (!isUnsent(SWITCH)) return;
  toast(known?.enabled ? "远程访问还开着：关了没保存" : "远程访问还没开启：开了没保存");
  wordsSaved($("tunnel-on"));
}

/** What the relay said holds for the name it was asked about. */
function forgetCheck(): void {
  askHandle();
  $("tunnel-check").replaceChildren();
}

/** Names in addresses know only small letters, digits and hyphens. */
function tunnelTyped(field: HTMLInputElement): void {
  forgetCheck();
  const allowed = (text: string) => text.toLowerCase().replace(/[^a-z0-9-]/g, "");
  const { value, selectionStart } = field;
  if (allowed(value) === value) return;
  const caret = allowed(value.slice(0, selectionStart ?? value.length)).length;
  field.value = allowed(value);
  field.setSelectionRange(caret, caret);
}

type Verdict = readonly [text: string, look?: string];
const verdicts = (): Record<string, Verdict> => ({
  free: ["✓ 可用", "ok"],
  mine: ["✓ 这个已经是你的", "ok"],
  taken: [isMobileMode() ? "✗ 已被别人占用，换一个" : "✗ 已被别人占用，换一个吧", "err"],
  invalid: ["✗ 名称格式不对", "err"],
});
const askHandle = latest();

async function tunnelCheck(): Promise<void> {
  const isLatest = askHandle();
  const slot = $("tunnel-check");
  const say = (...[text, look]: Verdict) => {
    if (isLatest()) draw(slot, html`<span class="${look}">${text}</span>`);
  };
  const handle = handleTyped();
  if (!handle) return say("请先填名称", "err");
  say("检查中…");
  try {
    const { state } = fit({ state: "" }, await query("/api/tunnel/check", { handle }));
    say(...(verdicts()[state] ?? (["未知"] as const)));
  } catch (failure) {
    say(t("检查失败: {message}", { message: messageOf(failure) }), "err");
  }
}

/** By then a tunnel that was switched on has mostly found its relay. */
const CONNECTED_MS = 2500;
let rereads: ReturnType<typeof setTimeout> | undefined;

const save = lastWish(async (wish: Wish, isLast) => {
  clearTimeout(rereads);
  let stored = known;
  const isStored = await saveTouched("保存失败：{message}", FIELDS, {
    at: (why) => sayUnsaved(why, wish),
    sets: "/api/tunnel",
    async read() {
      stored = await readTunnel();
      return stored;
    },
    async save(send, { enabled, handle }) {
      stored = fit(TUNNEL, await send("/api/tunnel", "POST", { enabled, handle }));
    },
  });
  // Reads that are still out don't know of it.
  ask();
  if (!isStored || !stored) return;
  known = stored;
  if (!isLast()) return;
  const word = stored.enabled ? "已保存，正在连接…" : "已保存（已关闭）";
  holdStill(() => tunnelRender(html`<span class="ok">${word}</span>`));
  if (stored.enabled) rereads = setTimeout(readAgain, CONNECTED_MS);
});

/**
 * Says why the wish isn't stored; false when the card is gone. The switch shows how it stands, unless it was flipped since. The
 * name stays for another try.
 */
function sayUnsaved(why: string, { enabled }: Wish): boolean {
  if (!cardOnPage()) return false;
  if ($("tunnel-on") && standingIn(SWITCH).enabled === enabled) takeBack(SWITCH);
  tunnelRender(html`<span class="err">${why}</span>`);
  return true;
}

/**
 * An address that goes takes with it every link that was given away. The panel itself may be open there, and nobody could
 * undo it from there.
 */
async function mayLose({ enabled, handle }: Wish): Promise<boolean> {
  const address = known ? publicAddress(known) : "";
  if (!address || (enabled && handle === known!.handle)) return true;
  const links = html`<p>已经发给别人的链接会一起失效：分享的应用、你的主页。</p>`;
  const isOpenHere = address === location.origin;
  if (enabled) {
    const here = html`<p>你正在用这个网址打开面板。保存后它就失效了，要用新网址重新登录。</p>`;
    return confirmed("换掉这个网址？", html`${links}${isOpenHere && here}`, { okText: "换掉" });
  }
  const here = html`<p>你正在用这个公网地址打开面板。关闭后这里马上连不上，只能回到那台电脑上重新开启。</p>`;
  return confirmed("关闭远程访问？", html`${links}${isOpenHere && here}`, {
    okText: t("turnOff"),
    danger: true,
  });
}

async function tunnelSave(): Promise<void> {
  const wish = standingIn(FIELDS);
  if (!(await mayLose(wish))) return;
  // A name that is claimed is no longer free.
  forgetCheck();
  draw($("tunnel-saved"), html`保存中…`);
  const saved = save(wish);
  tunnelSwitch();
  await saved;
}

/** What was known stays when this fails. */
async function readAgain(): Promise<void> {
  const isLatest = ask();
  const status = await readTunnel().catch(() => undefined);
  if (!status || !isLatest()) return;
  known = status;
  holdStill(tunnelRender);
}

async function tunnelCopy(url: string, button: HTMLElement): Promise<void> {
  if (await qzCopy(url)) sayFor(COPIED_MS, button, "已复制");
  else toast("复制失败，请手动复制", "error");
}

const on = expose({ tunnelRead, tunnelSwitch, tunnelTyped, tunnelCheck, tunnelSave, tunnelCopy });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
