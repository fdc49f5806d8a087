// One terminal session of an agent on the owner's machine, in a page of its own: on the desktop in a frame beside the list
// of sessions, on the phone in the whole window. Of the panel it loads only the language.

import { FitAddon } from "@xterm/addon-fit";
import { Terminal } from "@xterm/xterm";
import { AGENT_SESSIONS } from "./automation/terminals/records";
import { PANEL_PAGE } from "./core/address";
import { leaveWhenSignedOut } from "./core/requests/signed-out";
import { fit } from "./core/shape";

const AGAIN_MS = 1200;
/** A line that held longer than this was a good one. */
const HELD_MS = 4000;
/** Lines that break at once, one after another, until it gives up. */
const TRIES = 8;
/** So long it waits for an answer. */
const PATIENCE_MS = 10_000;
const QUIET_MS = 120;

const RESET = "\x1bc";
const KEYS = [
  ["Esc", "\x1b"],
  ["Tab", "\t"],
  ["Ctrl", ""],
  ["↑", "\x1b[A"],
  ["↓", "\x1b[B"],
  ["←", "\x1b[D"],
  ["→", "\x1b[C"],
  ["⏎", "\r"],
] as const;

const $ = (id: string) => document.getElementById(id)!;
const session = new URLSearchParams(location.search).get("id") ?? "";
const id = encodeURIComponent(session);
const framed = parent !== window;
const colour = (token: string) => getComputedStyle(document.documentElement).getPropertyValue(token).trim();

const terminal = new Terminal({
  fontSize: 13,
  fontFamily: 'Menlo, Consolas, "PingFang SC", monospace',
  theme: { background: colour("--terminal"), foreground: colour("--terminal-ink") },
  cursorBlink: true,
  scrollback: 8000,
});
const fitting = new FitAddon();

let ws: WebSocket | undefined;
let closedByUser = false;
let tries = 0;
let openedAt = 0;
let ctrlArmed = false;

const hint = $("hint");
const again = $("again");

function say(text: string): void {
  hint.querySelector("p")!.textContent = text;
  hint.classList.toggle("gone", text === "");
  again.hidden = true;
}

/** What is typed while there is no line is dropped: it would reach a program that has gone on since. */
function send(data: string | Uint8Array<ArrayBuffer>): boolean {
  if (ws?.readyState !== WebSocket.OPEN) return false;
  ws.send(data);
  return true;
}

const bytes = new TextEncoder();

function type(text: string): void {
  const code = text.length === 1 ? text.toUpperCase().charCodeAt(0) : 0;
  const controls = ctrlArmed && code >= 64 && code <= 95;
  if (send(bytes.encode(controls ? String.fromCharCode(code & 31) : text)) && text.length === 1) arm(false);
}

function arm(on: boolean): void {
  ctrlArmed = on;
  $("k-ctrl").classList.toggle("on", on);
  $("k-ctrl").setAttribute("aria-pressed", String(on));
}

/** One column less than fits, so that wide characters and frames stay inside. */
function sendResize(): void {
  try {
    fitting.fit();
    if (terminal.cols > 20) terminal.resize(terminal.cols - 1, terminal.rows);
    terminal.refresh(0, terminal.rows - 1);
  } catch {
    // It isn't on screen yet.
  }
  send(JSON.stringify({ t: "resize", rows: terminal.rows, cols: terminal.cols }));
}

function connect(): void {
  const line = new WebSocket(
    `${location.protocol === "https:" ? "wss" : "ws"}://${location.host}/api/agent/term?id=${id}`,
  );
  ws = line;
  ws.binaryType = "arraybuffer";
  // The daemon begins with all that was said, which takes the place of what stands there.
  let isFirst = true;
  ws.onopen = () => {
    openedAt = Date.now();
    say("");
    sendResize();
    terminal.focus();
  };
  ws.onmessage = ({ data }) => {
    if (isFirst) terminal.write(RESET);
    isFirst = false;
    terminal.write(typeof data === "string" ? data : new Uint8Array(data));
  };
  ws.onclose = async () => {
    if (closedByUser) return;
    if (Date.now() - openedAt > HELD_MS) tries = 0;
    if (++tries > TRIES) return giveUp();
    say(`重连中…(${tries})`);
    const waited = new Promise((done) => setTimeout(done, AGAIN_MS));
    const runs = await lookUp();
    if (closedByUser) return;
    if (runs === false) return sayEnded();
    await waited;
    // Whoever has tried to end the session meanwhile has another line, or has left.
    if (ws === line && !closedByUser) connect();
  };
}

/** Finds out whether the session still runs, and what it is called; undefined when the daemon doesn't say. */
async function lookUp(): Promise<boolean | undefined> {
  try {
    const answer = await fetch("/api/agent/sessions", { signal: AbortSignal.timeout(PATIENCE_MS) });
    if (!answer.ok) return undefined;
    const { mine, others } = fit(AGENT_SESSIONS, await answer.json());
    const found = [...mine, ...others].find((one) => one.id === session);
    $("t-name").textContent = found?.title || found?.project || "";
    return found?.live === true;
  } catch {
    return undefined;
  }
}

function giveUp(): void {
  say("会话已结束或不可达");
  again.hidden = false;
}

function sayEnded(): void {
  say("会话已结束");
  ($("t-end") as HTMLButtonElement).disabled = true;
  if (framed) (parent as Window & { agentRenderList?: () => void }).agentRenderList?.();
}

let resizing: ReturnType<typeof setTimeout> | undefined;
function resizeSoon(): void {
  clearTimeout(resizing);
  resizing = setTimeout(sendResize, QUIET_MS);
}

/** The soft keyboard makes the page lower instead of covering it. */
function applyVH(): void {
  if (!visualViewport) return;
  // iPhones push the page up to show the cursor.
  const { height, offsetTop } = visualViewport;
  Object.assign(document.body.style, { height: `${height}px`, translate: `0 ${offsetTop}px` });
}

/** A finger scrolls through what was said; a tap stays with the terminal, which opens the keyboard. */
function scrollByTouch(element: HTMLElement): void {
  let last: number | undefined;
  let rest = 0;
  element.addEventListener("touchstart", ({ touches }) => {
    last = touches.length === 1 ? touches[0]!.clientY : undefined;
    rest = 0;
  });
  element.addEventListener(
    "touchmove",
    (event) => {
      if (event.touches.length !== 1 || last === undefined) return;
      const { clientY } = event.touches[0]!;
      const moved = last - clientY;
      last = clientY;
      rest += moved / (element.clientHeight / (terminal.rows || 24));
      const lines = Math.trunc(rest);
      rest -= lines;
      if (lines) terminal.scrollLines(lines);
      if (Math.abs(moved) > 0.5) event.preventDefault();
    },
    { passive: false },
  );
  const end = () => {
    last = undefined;
  };
  element.addEventListener("touchend", end);
  element.addEventListener("touchcancel", end);
}

let left = false;

function leave(): void {
  // A second tap would lead one page further back.
  if (left) return;
  left = closedByUser = true;
  ws?.close();
  // In the panel's frame a step back would be the panel's.
  if (framed) sayEnded();
  else if (history.length > 1) history.back();
  else location.assign(`${PANEL_PAGE}#/chat`);
}

async function end(): Promise<void> {
  closedByUser = true;
  ask(false);
  say("正在结束…");
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const answer = await fetch(`/api/agent/sessions/${id}/close`, { method: "POST", signal }).catch(() => null);
  const runs = !answer?.ok && (await lookUp());
  if (runs === false || left) return leave();
  say(runs ? "没结束成，会话还在运行" : "连不上澄枢，不知道会话结束了没有");
  closedByUser = false;
  if (ws?.readyState !== WebSocket.OPEN) connect();
}

function ask(open: boolean): void {
  $("end-modal").classList.toggle("show", open);
  if (open) $("end-no").focus();
  else terminal.focus();
}

for (const [name, sequence] of KEYS) {
  const key = Object.assign(document.createElement("button"), { type: "button", textContent: name });
  if (name === "Ctrl") key.id = "k-ctrl";
  key.addEventListener("click", () => {
    if (sequence) send(bytes.encode(sequence));
    else arm(!ctrlArmed);
    terminal.focus();
  });
  $("keys").append(key);
}
document.body.classList.toggle("framed", framed);
// In the panel's frame the panel sees to it.
if (!framed) leaveWhenSignedOut();
again.addEventListener("click", () => {
  tries = 0;
  say("连接中…");
  connect();
});
$("t-back").addEventListener("click", leave);
$("t-end").addEventListener("click", () => ask(true));
$("end-no").addEventListener("click", () => ask(false));
$("end-yes").addEventListener("click", end);
$("end-modal").addEventListener("keydown", ({ key }) => key === "Escape" && ask(false));

/**
 * Whoever copies from an answer doesn't mean to interrupt the work. So the browser gets Ctrl+C while something is selected, and
 * Ctrl+V. On a Mac it has other keys for both.
 */
if (!/^(Mac|iP)/.test(navigator.platform)) {
  const copied = () => {
    terminal.clearSelection();
    // On Linux the selected words stand in there, and the next Chinese one would be taken for a part of them.
    terminal.textarea!.value = "";
  };
  const pasted = (event: ClipboardEvent) => {
    if (event.clipboardData?.getData("text/plain")) return;
    // By the key itself some programs take a picture from the clipboard.
    event.stopPropagation();
    terminal.input("\x16");
  };
  terminal.attachCustomKeyEventHandler((event) => {
    if (event.type !== "keydown" || !event.ctrlKey || event.shiftKey || event.altKey) return true;
    const letter = event.key.toLowerCase();
    // A double click beside the words selects blanks.
    const copies = letter === "c" && terminal.getSelection().trim() !== "";
    const pastes = letter === "v";
    // The next Ctrl+C interrupts again; this one doesn't, however long it is held.
    if (copies) addEventListener("keyup", copied, { once: true });
    if (pastes) addEventListener("paste", pasted, { capture: true, once: true });
    return !copies && !pastes;
  });
}

terminal.loadAddon(fitting);
terminal.open($("term"));
terminal.onData(type);
scrollByTouch(terminal.element!);
applyVH();
addEventListener("resize", resizeSoon);
// A browser may keep this page and show it again, but not its line.
addEventListener("pageshow", ({ persisted }) => persisted && location.reload());
visualViewport?.addEventListener("scroll", applyVH);
visualViewport?.addEventListener("resize", () => {
  applyVH();
  resizeSoon();
});
connect();
lookUp();
