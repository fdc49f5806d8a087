// The stand-in Vozud keeps the promises that the chat pages are built on: what a read may find at any moment of a turn,
// and that the push stream tells the same story.

import type { APIRequestContext } from "@playwright/test";
import type { A2aData, GroupSummary, MainChatState, NamedAgent, SessionRow } from "../web/chat/records";
import { test as base, expect } from "./panel";

/**
 * Talks to the daemon with the cookies of the browser context it was given, so its requests and
 * the pages opened from that context belong to one session. It adds no checks of its own; each
 * test judges what comes back.
 */
class Panel {
  constructor(private readonly requests: APIRequestContext) {}

  /**
   * The status isn't looked at: an error that comes as JSON is handed back as if it were a `T`,
   * and shows up when a test compares the fields.
   */
  async get<T>(path: string): Promise<T> {
    return (await this.requests.get(path)).json();
  }

  /**
   * A refusal doesn't throw, since Playwright resolves for 4xx answers too; the status is returned
   * for the test to compare. The answer has to be JSON, or `json()` rejects.
   */
  async post(path: string, data: object = {}): Promise<{ status: number; body: Record<string, unknown> }> {
    const answer = await this.requests.post(path, { data });
    return { status: answer.status(), body: await answer.json() };
  }

  /**
   * `more` is spread beside `body`, which is how a test adds a `conv_id`, a `question_id` or
   * `images` to a sentence.
   */
  say = (body: string, more: object = {}) => this.post("/api/autonomy/chat", { body, ...more });
  read = (query = "") => this.get<MainChatState>(`/api/autonomy/chat${query}`);

  /** Reads until the Vozud has nothing left to do. */
  async settled(): Promise<MainChatState> {
    // While a test holds a turn this stays true until the poll times out, so `chat.release` has to
    // come before `settled()`.
    await expect.poll(async () => (await this.read()).processing).toBe(false);
    // `expect.poll` doesn't hand back the value it accepted, so the state is read once more.
    return this.read();
  }
}

const test = base.extend<{ panel: Panel }>({
  panel: async ({ context, daemon }, use) => {
    // Asking for the start page as a browser would puts the session cookie into the context. It
    // has to happen before any other call of the fixture or the test.
    await context.request.get("/", { headers: { Accept: "text/html" } });
    await daemon.play("chat.pace", { factor: 0 });
    await use(new Panel(context.request));
  },
});

/** Who spoke, and how it began. */
const latest = ({ messages }: MainChatState, count: number) =>
  messages.slice(-count).map(({ dir, body }) => `${dir}: ${body.slice(0, 6)}`);

test("both channels tell the whole turn in order", async ({ panel, context }) => {
  const page = await context.newPage();
  // The icon gives the page the daemon's origin, so the relative stream address and
  // `location.host` work, without the panel's own page running beside the test.
  await page.goto("/icon.svg");
  await page.evaluate(async () => {
    const told = { sse: [] as object[], ws: [] as object[] };
    // The arrays are hung on `window` because they go on filling after this `evaluate` has
    // returned, and are fetched by later ones.
    Object.assign(window, { told });
    const source = new EventSource("/api/chat/stream");
    // An `EventSource` hands named events to listeners for that name and not to `onmessage`, so
    // each type needs its own.
    for (const type of ["state", "text", "delta", "history"])
      source.addEventListener(type, ({ data }) => told.sse.push(JSON.parse(data)));
    const socket = new WebSocket(`ws://${location.host}/api/chat/ws?conv=today`);
    // Both channels must be open before the sentence is said, or one of them could miss the start
    // of the turn and the two lists would differ.
    const open = [source, socket].map((channel) => new Promise((done) => (channel.onopen = done)));
    await Promise.all(open);
    socket.onmessage = ({ data }) => told.ws.push(JSON.parse(data));
  });

  expect((await panel.say("帮我看看今天的安排")).status).toBe(202);
  const after = await panel.settled();

  type Told = { type: string; text?: string; offset: number; append: string }[];
  const told = () => page.evaluate(() => (window as unknown as { told: { sse: Told; ws: Told } }).told);
  // Each channel may lag behind the reads, so the end of the turn is awaited on both. Here the
  // pattern is open at its beginning; the full order is checked once, below.
  for (const channel of ["sse", "ws"] as const)
    await expect
      .poll(async () => (await told())[channel].map(({ type }) => type).join(" "))
      .toMatch(/text( delta)+ history state$/);
  const { sse, ws } = await told();
  // `hello` has no listener on the stream above, so it is taken out of the socket's list. The rest
  // must agree event for event, contents included.
  expect(ws.filter(({ type }) => type !== "hello")).toEqual(sse);
  const order = sse.map(({ type }) => type).join(" ");
  expect(order).toMatch(/^state history( state)+ text( delta)+ history state$/);
  // Rebuilds the answer as a page would: `text` replaces what is there, `delta` adds to it. An
  // offset counts the characters already held, so after a `text` of 2 characters the next delta
  // must say 2, and if that one appends 3, the following must say 5. A gap or an overlap fails at
  // once.
  let words = "";
  for (const { type, text, offset, append } of sse) {
    if (type === "text") words = text!;
    if (type !== "delta") continue;
    expect(offset).toBe(words.length);
    words += append;
  }
  // The pieces put together must equal the message that a plain read finds afterwards.
  expect(after.messages.at(-1)).toMatchObject({ dir: "out", body: words, runner: "velagent" });
});

test("what is said during a turn waits, and is answered next", async ({ panel, daemon }) => {
  // The hold is set before anything is said. With the pace at factor 0 the turn could otherwise be
  // over before the second sentence arrives.
  await daemon.play("chat.hold", { at: "thinking" });
  await panel.say("写一段代码");
  await panel.say("谢谢");
  const during = await panel.read();
  // Waiting sentences are named by their time in milliseconds. The list has one entry, the second
  // sentence; the first is being worked on and isn't in it.
  expect(during).toMatchObject({ processing: true, queued_ts: [Date.parse(during.messages.at(-1)!.ts)] });
  expect(latest(during, 2)).toEqual(["in: 写一段代码", "in: 谢谢"]);

  await daemon.play("chat.release");
  // The order changes once the first answer exists: during the turn both sentences stood next to
  // each other, now the answer comes between them. `latest` cuts each text to six characters.
  expect(latest(await panel.settled(), 4)).toEqual([
    "in: 写一段代码",
    "out: 可以，照片按",
    "in: 谢谢",
    "out: 不客气，有事",
  ]);
});

test("a stopped turn leaves what it had got to, and the next sentence its turn", async ({
  panel,
  daemon,
}) => {
  await daemon.play("chat.hold", { at: "writing" });
  await panel.say("写一篇长文");
  // Enough text must have been written for the stop to have something to keep. The turn is held at
  // `writing`, so it can't finish while this polls.
  await expect.poll(async () => (await panel.read()).streaming_text.length).toBeGreaterThan(100);
  const { streaming_text } = await panel.read();
  await panel.say("谢谢");
  expect((await panel.post("/api/autonomy/chat/stop?conv=today")).body).toEqual({ stopped: true });
  // The waiting sentence is the last message, so what the stopped turn left is the one before it.
  // It must contain the text seen earlier, but may hold more.
  expect((await panel.read()).messages.at(-2)!.body).toContain(streaming_text);

  await daemon.play("chat.release");
  expect(latest(await panel.settled(), 2)).toEqual(["in: 谢谢", "out: 不客气，有事"]);
  // With nothing running, a stop answers `false` in the usual form and isn't an error.
  expect((await panel.post("/api/autonomy/chat/stop")).body).toEqual({ stopped: false });
});

test("a turn that breaks off says so, and how it went can be looked at", async ({ panel, daemon }) => {
  // Decides the fate of the turn that follows, so it has to be sent before the sentence.
  await daemon.play("chat.next", { id: "dies" });
  await panel.say("跑一下脚本");
  const last = (await panel.settled()).messages.at(-1)!;
  // A broken turn still ends: `processing` goes back to false, and an ordinary outgoing message
  // says how far it got. Its `session_id` leads to the trace.
  expect(last).toMatchObject({ dir: "out", body: "中途断了，做到这里：终端 › ./run.sh" });
  const trace = await panel.get(`/api/autonomy/sessions/trace?id=${last.session_id}`);
  expect(trace).toMatchObject({ partial: true, prompt: "跑一下脚本" });
});

test("a page that names its conversation keeps it when another opens elsewhere", async ({
  panel,
  daemon,
  context,
}) => {
  const page = await context.newPage();
  await page.goto("/icon.svg");
  await page.evaluate(async () => {
    const told: string[] = [];
    // Both channels name `today`, and only `history` events are counted. The count must be exactly
    // one below, so one caused by the switch to `weekly` would be noticed.
    const source = new EventSource("/api/chat/stream?conv=today");
    source.addEventListener("history", ({ type }) => told.push(type));
    const socket = new WebSocket(`ws://${location.host}/api/chat/ws?conv=today`);
    await Promise.all([source, socket].map((channel) => new Promise((done) => (channel.onopen = done))));
    Object.assign(window, { told, socket });
  });
  await panel.post("/api/chat/sessions/vozud:weekly/switch");
  const elsewhere = await panel.read();
  expect(elsewhere.conv_id).toBe("weekly");

  await daemon.play("chat.hold", { at: "thinking" });
  // `weekly` is current by now, so it is the `conv_id` in the body that sends the sentence to
  // `today`. The read then tells the two apart: `conv_id` is the one asked for, `current_conv_id`
  // the one open elsewhere.
  await panel.say("写一段代码", { conv_id: "today" });
  const here = await panel.read("?conv=today");
  expect(here).toMatchObject({ conv_id: "today", current_conv_id: "weekly", processing: true });
  expect(latest(here, 1)).toEqual(["in: 写一段代码"]);
  await expect
    .poll(() => page.evaluate(() => (window as unknown as { told: string[] }).told))
    .toHaveLength(1);

  // A stop that names no conversation means the current one. `weekly` is idle, hence `false`,
  // while the held turn in `today` goes on.
  expect((await panel.post("/api/autonomy/chat/stop")).body).toEqual({ stopped: false });
  // The same wish sent down the socket reaches the conversation that the socket was opened for,
  // although another is current.
  await page.evaluate(() =>
    (window as unknown as { socket: WebSocket }).socket.send('{"type":"cancel","conv":""}'),
  );
  await expect.poll(async () => latest(await panel.read("?conv=today"), 1)).toEqual(["out: 已停止。"]);
  // Compares the whole state with the one taken before the turn, so nothing of what happened in
  // `today` may have leaked into `weekly`.
  expect(await panel.read()).toEqual(elsewhere);
});

test("a question that is answered in the conversation is closed", async ({ panel }) => {
  const open = async () => {
    const reply = await panel.get<{ questions: { id: string; status: string }[] }>("/api/matters/questions");
    return reply.questions.filter(({ status }) => status === "open").map(({ id }) => id);
  };
  const before = await open();
  await panel.say("38 元的", { question_id: "q2", matter_id: "m6" });
  // The other questions must still be open and in the same order.
  expect(await open()).toEqual(before.filter((id) => id !== "q2"));
});

test("work that was handed on joins the message that announced it", async ({ panel, daemon }) => {
  await daemon.play("chat.hold", { at: "working" });
  await panel.say("帮我查一家能带狗的餐厅");
  await expect.poll(async () => (await panel.read()).processing_lines.length).toBeGreaterThan(10);
  const during = await panel.read();
  const announced = during.messages.at(-1)!;
  // The quick message that announces the handoff is already in the history while the work goes on;
  // `handoff_done` may be absent or false until then.
  expect(announced).toMatchObject({ fast: true, handoff: true });
  expect(announced.handoff_done).toBeFalsy();

  await daemon.play("chat.release");
  const after = await panel.settled();
  // The total stays the same because the result is written into the announcing message: same `ts`,
  // and a body made of the announcement, a blank line and what was found.
  expect(after.total).toBe(during.total);
  const done = after.messages.at(-1)!;
  expect(done).toMatchObject({ ts: announced.ts, handoff_done: true });
  expect(done.body.startsWith(`${announced.body}\n\n`)).toBe(true);
});

test("a read shows the end of a conversation, whatever its length", async ({ panel }) => {
  // Each case gives the query, the offset and the number of messages. `moving` has 5000: without a
  // limit the last 100 are shown, from 4900 on; a limit of 340 starts at 4660; 9000 is more than
  // there is and gives everything from 0.
  const cases = [
    ["?conv=moving", 4900, 100],
    ["?conv=moving&limit=340", 4660, 340],
    ["?conv=moving&limit=9000", 0, 5000],
    ["?conv=today&limit=4", 2, 4],
  ] as const;
  for (const [query, offset, length] of cases) {
    const read = await panel.read(query);
    // The query is part of both sides so that a failure names its case.
    expect([query, read.offset, read.messages.length]).toEqual([query, offset, length]);
    expect(read.total).toBe(offset + length);
  }
});

test("a sentence that is refused leaves no trace", async ({ panel, daemon }) => {
  const before = await panel.read();
  const picture = { images: [{ name: "a.png", data: "aGk=" }] };
  await daemon.play("chat.next", { id: "chat_no_image" });
  expect(await panel.say("看看这个", picture)).toMatchObject({
    status: 400,
    body: { code: "chat_no_image" },
  });
  expect(await panel.read()).toEqual(before);
  // The very same sentence now goes through, so the refusal was for one time and not caused by the
  // picture.
  expect((await panel.say("看看这个", picture)).status).toBe(202);
});

test("the unread total is the sum of all lists, and read marks take it down", async ({ panel, daemon }) => {
  // Gives the Vozud's own count a 1, so that leaving it out of the total would be noticed.
  await daemon.play("chat.say", { body: "对了，快递到了。", proactive: true });
  const total = async () => (await panel.get<{ total: number }>("/api/a2a/unread")).total;
  const friends = await panel.get<A2aData & { unread_total: number; vozud_unread: number }>(
    "/api/a2a/friends",
  );
  const { groups } = await panel.get<{ groups: GroupSummary[] }>("/api/a2a/groups");
  const { agents } = await panel.get<{ agents: NamedAgent[] }>("/api/a2a/agents");
  // Muted groups don't count towards the total, whatever they have unread.
  const counted = [...friends.friends, ...groups.filter(({ muted }) => !muted), ...agents];
  expect(friends.vozud_unread).toBe(1);
  expect(await total()).toBe(counted.reduce((sum, { unread }) => sum + unread, friends.vozud_unread));

  await panel.post("/api/autonomy/chat/read?all=1");
  for (const { fingerprint } of friends.friends)
    await panel.post(`/api/a2a/conversations/${fingerprint}/read`);
  for (const { name } of agents) await panel.post(`/api/a2a/agents/${encodeURIComponent(name)}/read`);
  expect(await total()).toBe(0);
});

test("a new conversation is current at once, and listed with its first message", async ({ panel }) => {
  const list = async () => (await panel.get<{ sessions: SessionRow[] }>("/api/chat/sessions")).sessions;
  const { body } = await panel.post("/api/chat/sessions/new", { agent: "__vozud__" });
  const address = `/api/chat/sessions/${encodeURIComponent(String(body.id))}`;
  // The session's id is `vozud:` and the conversation's id, as with `vozud:weekly` and `weekly`;
  // the prefix is cut off to compare the two.
  expect(await panel.read()).toMatchObject({ conv_id: String(body.id).slice("vozud:".length), total: 0 });
  // While it is empty the conversation can't be switched to, though it is already the current one,
  // and the list doesn't show it.
  expect((await panel.post(`${address}/switch`)).status).toBe(404);
  expect((await list()).map(({ id }) => id)).not.toContain(body.id);

  await panel.say("你好");
  expect((await list())[0]).toMatchObject({ id: body.id, title: "你好", current: true });

  // The answer to a deletion names the conversation that is current from then on, and a read must
  // agree.
  const { current_id } = (await panel.post(`${address}/delete`)).body;
  expect(`vozud:${(await panel.read()).conv_id}`).toBe(current_id);
  expect((await list()).map(({ id }) => id)).not.toContain(body.id);
});

test("an owner who has just begun has nobody yet", async ({ panel, daemon }) => {
  await daemon.play("blank");
  expect(await panel.get("/api/a2a/friends")).toMatchObject({ friends: [], requests_in: [] });
  expect(await panel.get("/api/a2a/groups")).toEqual({ groups: [] });
  expect(await panel.get("/api/chat/sessions")).toMatchObject({ sessions: [] });
});

test.describe("in the longest life", () => {
  test.use({ daemonOptions: ["--many"] });

  test("there are thousands of friends", async ({ panel }) => {
    const { friends } = await panel.get<A2aData>("/api/a2a/friends");
    // Counted by distinct fingerprints, since a repeated one would make two friends look like one
    // to a page.
    expect(new Set(friends.map(({ fingerprint }) => fingerprint)).size).toBe(2000);
  });
});

test("nobody answers a friend whom the owner answers themselves, nor one who is new", async ({
  panel,
  daemon,
}) => {
  const { requests_in } = await panel.get<A2aData>("/api/a2a/friends");
  // One friend known by a fixed fingerprint, and one whose request is still open: its `from` is
  // the address to write to, its `id` is what gets accepted.
  const [LIN, NEW] = ["linwan0000000000000000", requests_in[0]!.from];
  const answers = async (fingerprint: string) => {
    const { messages } = await panel.get<{ messages: { by?: string }[] }>(
      `/api/a2a/conversations/${fingerprint}`,
    );
    return messages.filter(({ by }) => by === "vozud").length;
  };
  const before = await answers(LIN);
  // The friend writes before `vozud_on` is set to false, so an answer that is already due has to
  // be dropped as well.
  await daemon.play("friends.write", { fingerprint: LIN, body: "在吗" });
  await panel.post("/api/a2a/friends/local", { fingerprint: LIN, vozud_on: false });
  await panel.post("/api/a2a/friends/accept", { id: requests_in[0]!.id });
  await panel.post(`/api/a2a/conversations/${NEW}/send`, { body: "你好" });
  await daemon.wait(60_000);
  expect(await answers(LIN)).toBe(before);

  // Their owner's silence hands only those back who were the Vozud's before.
  await daemon.wait(3 * 3_600_000);
  for (const fingerprint of [LIN, NEW]) await daemon.play("friends.write", { fingerprint, body: "还在吗" });
  await daemon.wait(60_000);
  // One answer more for the first friend, not one for each of the two messages, and none for the
  // new one, who wrote at the same moment.
  expect([await answers(LIN), await answers(NEW)]).toEqual([before + 1, 0]);
});
