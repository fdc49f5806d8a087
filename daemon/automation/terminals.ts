// The terminal sessions of an agent on this machine, with a made-up shell behind each: it knows a few commands, colours and
// wide characters, and runs nothing.
//
// Tests play
//   terminals.drop   {id}   the line breaks, the session goes on

import type { AgentSession } from "../../web/automation/terminals/records";
import { many } from "../cast";
import { ago, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post, refuse, socket } from "../http";
import { known, newId } from "../lists";
import type { Peer } from "../websocket";

/**
 * Keeps two lists of sessions in memory; HTTP routes list, start and close them, and a socket
 * route connects to a live one. What arrives on the socket goes letter by letter to key, which
 * edits the unfinished line and, on Enter, gets the output from answer. What the shell prints goes
 * through say, which both stores it and sends it to the connected peers, so a later connection can
 * be shown the same screen. Ending a session closes its connections, and from then on the socket
 * route refuses it.
 */
interface Session extends AgentSession {
  /** All that stood on the screen. */
  said: string;
  /**
   * The line being edited, not yet entered; what is shown of it is already part of said.
   */
  typed: string;
  /**
   * Empty until a client reports its window, then columns before rows, such as 80×24.
   */
  size: string;
  readonly peers: Set<Peer>;
}

const session = (
  id: string,
  title: string,
  cwd: string,
  days: number,
  live = false,
  kind = "other",
): Session => ({
  ...{ id, title, live, cwd, project: cwd.slice(cwd.lastIndexOf("/") + 1), kind },
  updated_at: ago({ days, minutes: 5 }),
  said: "",
  typed: "",
  size: "",
  peers: new Set(),
});

let mine = [
  session("t-trails", "给周五看路况的脚本加上积雪", "/home/acheng/trails", 0, true),
  session("t-ledger", "账本的月末小结为什么少一行", "/home/acheng/ledger", 1),
  session("t-photos", "把海边的照片按日期改名", "/home/acheng/photos", 6),
];
let others = [
  session("t-back-1", "整理昨天的记录", "/home/acheng/.quazel", 0, true, "agent"),
  session("t-back-2", "核对十二月的口径", "/home/acheng/.quazel", 2, false, "agent"),
];
// Ages run from 7 to 306 days, following the 0, 1 and 6 above, so the list stays newest first.
if (many())
  for (let i = 0; i < 300; i++)
    mine.push(session(`t-${i}`, `第 ${i + 1} 次会话`, "/home/acheng/notes", i + 7));

onBlank(() => {
  mine = [];
  others = [];
});
// The session stays live and keeps its text, so a client that connects again gets its screen back.
onPlay("terminals.drop", ({ id }: { id: string }) => {
  for (const peer of sessionOf(id).peers) peer.close();
});

const sessionOf = (id: string): Session =>
  known(
    [...mine, ...others].find((one) => one.id === id),
    "没有这个会话",
  );
/**
 * Takes off what only the daemon needs. A field added to Session goes out to clients unless it is
 * also dropped here.
 */
const told = ({ said: _said, typed: _typed, size: _size, peers: _peers, ...rest }: Session): AgentSession =>
  rest;

get("/api/agent/sessions", () => ({
  mine: mine.map(told),
  others: others.map(told),
  runner: "claude-code",
  builtin: false,
}));
get("/api/agent/dirs", () => ({
  dirs: [
    { path: "/home/acheng/notes", name: "notes", default: true, count: 4 },
    { path: "/home/acheng/trails", name: "trails", default: false, count: 2 },
    { path: "/home/acheng/ledger", name: "ledger", default: false, count: 0 },
  ],
}));

post("/api/agent/sessions/new", ({ body }) => {
  const { cwd, resume } = fields(body, {}, { cwd: "", resume: "" });
  const old = resume ? sessionOf(resume) : undefined;
  // A resumed session keeps its old title and directory, whatever cwd the request gives. The
  // brackets matter: an absent cwd is an empty string, which only || replaces.
  const fresh = session(newId("t"), old?.title ?? "", old?.cwd ?? (cwd || "/home/acheng/notes"), 0, true);
  fresh.updated_at = stamp();
  fresh.said = old?.said ?? "";
  // The new session takes the old one's place at the head of the list, so the old id is no longer
  // found there. Without a resume, old is undefined and the filter keeps everything.
  mine = [fresh, ...mine.filter((one) => one !== old)];
  return { id: fresh.id };
});
post("/api/agent/sessions/:id/close", ({ params }) => {
  const one = sessionOf(params.id);
  if (!one.live) throw refuse(409, "它已经结束了");
  // Set before the connections close, so that a client which reconnects at once is refused rather
  // than let in again.
  one.live = false;
  for (const peer of one.peers) peer.close();
});

const HELLO = "\x1b[1;36m澄枢\x1b[0m 分身在这里干活。\x1b[2m试试 help\x1b[0m\r\n";
const LINE = 100;

/** What a command says; none of them does anything. */
function answer(one: Session, command: string): string {
  const [name = "", ...rest] = command.split(" ");
  const commands: Record<string, () => string> = {
    "": () => "",
    help: () => "help  ls  echo …  colors  size  flood\r\n",
    ls: () => "\x1b[34m数据\x1b[0m  notes.md  路况.py\r\n",
    echo: () => `${rest.join(" ")}\r\n`,
    size: () => `${one.size}\r\n`,
    colors: () =>
      `${[31, 32, 33, 34, 35, 36].map((colour) => `\x1b[${colour}m■■ 颜色 ${colour}\x1b[0m`).join(" ")}\r\n`,
    // Ten megabytes, as from a build that went wrong.
    flood: () => {
      // Each line has 7 digits, a space, 90 signs and a line break of two, which makes 100. The
      // division gives 104857.6, and Array.from drops the fraction.
      const lines = (10 * 1024 * 1024) / LINE;
      return Array.from(
        { length: lines },
        (_, i) => `${String(i).padStart(7)} ${"=".repeat(LINE - 10)}\r\n`,
      ).join("");
    },
  };
  // An empty command answers with an empty string, which ?? lets through, so a bare Enter shows
  // just a new prompt.
  return commands[name]?.() ?? `\x1b[31m不认识 ${name}\x1b[0m\r\n`;
}

const prompt = ({ project }: Session): string => `\x1b[32m${project}\x1b[0m $ `;

function say(one: Session, text: string): void {
  // Only the last 200,000 characters are kept for later connections, while those open now get the
  // whole text. After a flood, that is about its last 2,000 lines.
  one.said = (one.said + text).slice(-200_000);
  for (const peer of one.peers) peer.send(Buffer.from(text));
}

function key(one: Session, letter: string): void {
  if (letter === "\r") {
    const command = one.typed.trim();
    one.typed = "";
    say(one, `\r\n${answer(one, command)}${prompt(one)}`);
  } else if (letter === "\x7f") {
    if (!one.typed) return;
    // A wide character fills two columns, so two must be stepped back over, blanked and stepped
    // back over again. For "ls路" this sends the longer sequence and leaves "ls". Spreading the
    // string splits it by code point, so a surrogate pair goes as a whole.
    const wide = /[\u1100-\uffdc]$/.test(one.typed);
    one.typed = [...one.typed].slice(0, -1).join("");
    say(one, wide ? "\b\b  \b\b" : "\b \b");
  } else if (letter === "\x03") {
    one.typed = "";
    say(one, `^C\r\n${prompt(one)}`);
  } else if (letter >= " ") {
    one.typed += letter;
    say(one, letter);
  }
}

get("/api/agent/term", ({ query }) => {
  const one = sessionOf(query.get("id") ?? "");
  if (!one.live) throw refuse(410, "会话已经结束");
  return socket((peer) => {
    // The peer has to be in the set before the greeting below, because say reaches only those in
    // it.
    one.peers.add(peer);
    peer.onClose = () => one.peers.delete(peer);
    // A connection to a session with text gets the stored screen for itself alone; the first one
    // gets the greeting, which is stored for those to come.
    if (one.said) peer.send(one.said);
    else say(one, HELLO + prompt(one));
    peer.onMessage = (message) => {
      // Keys come as binary messages and the window size as JSON text. A pasted "ls\r" is taken
      // letter by letter and so runs ls.
      if (typeof message !== "string") {
        const text = message.toString();
        // Keys such as the arrows come as one sequence, which this shell has no use for.
        if (!text.startsWith("\x1b")) for (const letter of text) key(one, letter);
        return;
      }
      const { rows, cols } = fields(JSON.parse(message), { t: "", rows: 0, cols: 0 });
      one.size = `${cols}×${rows}`;
    };
  });
});
