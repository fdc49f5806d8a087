// The stand-in daemon's own machinery. If it slipped, tests of pages would pass or fail for the wrong reason.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { createServer, type IncomingHttpHeaders, request, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { type Answer, bytes } from "../daemon/answers";
import { advance, after } from "../daemon/clock";
import { disguised, undisguised, wear } from "../daemon/disguise";
import { findEndpoint, get } from "../daemon/http";
import { Job } from "../daemon/jobs";
import { pageOf } from "../daemon/lists";
import { acceptSockets, socket } from "../daemon/websocket";
import { expect, test } from "./panel";

/**
 * Without a `body` neither a content type nor any content is sent; an empty object counts as a
 * body.
 */
interface Question {
  method?: string;
  headers?: Record<string, string>;
  body?: unknown;
}

/** Asks exactly what it is told to, which `fetch` doesn't: it tidies paths and has its own mind about hosts. */
function ask(
  url: string,
  path: string,
  { method, headers, body }: Question = {},
): Promise<{ status: number; headers: IncomingHttpHeaders; text: string }> {
  return new Promise((resolve, reject) => {
    // The caller's headers are spread after this one and so win, which lets a test send a `Host`
    // or `Origin` of its choice.
    const json = body === undefined ? {} : { "Content-Type": "application/json" };
    // The path is given apart from the address so that it goes out as written. Resolved as part of
    // a URL, `/../build/daemon.mjs` would have become `/build/daemon.mjs` before leaving.
    const asked = request(url, { path, method, headers: { ...json, ...headers } }, async (answer) => {
      let text = "";
      for await (const part of answer) text += part;
      resolve({ status: answer.statusCode!, headers: answer.headers, text });
    });
    asked.on("error", reject);
    asked.end(body === undefined ? undefined : JSON.stringify(body));
  });
}

/** A server that gives one answer, whatever it is asked. */
async function serving(answer: () => Answer) {
  // `answer` is called anew for each request, so no `Answer` is used twice.
  const serve = (question: Parameters<Answer["write"]>[0], response: ServerResponse) =>
    answer().write(question, response);
  const server = createServer(serve);
  // Node reports upgrade requests in an event of their own and not to the handler above, so the
  // sockets are given the same one separately.
  acceptSockets(server, serve);
  // Port 0 lets the system choose a free one. It is known only once the server listens, so
  // `address()` has to wait for that.
  await once(server.listen(0, "127.0.0.1"), "listening");
  return { port: (server.address() as AddressInfo).port, close: () => server.close() };
}

/**
 * Gets a session as a browser's first visit does. Of the `Set-Cookie` line just the part before
 * the first semicolon is sent back: `a=b; Path=/` becomes `a=b`. Without a cookie in the answer
 * this throws.
 */
const signedIn = async (url: string) => {
  const { headers } = await ask(url, "/", { headers: { Accept: "text/html" } });
  return { Cookie: headers["set-cookie"]![0]!.split(";")[0]! };
};

test("answers are overruled as a test asks", async ({ daemon }) => {
  const headers = await signedIn(daemon.url);
  const inbox = async () => {
    const { status, text } = await ask(daemon.url, "/api/inbox", { headers });
    return [status, text];
  };
  const own = await inbox();

  // Used up after one answer: the next request must get the daemon's own answer again, word for
  // word.
  await daemon.overrule({ path: "/api/inbox", status: 500, body: { error: "坏了" }, times: 1 });
  expect(await inbox()).toEqual([500, '{"error":"坏了"}']);
  expect(await inbox()).toEqual(own);

  // The star stands for the rest of the path, and `text` is sent as it is, without being turned
  // into JSON. With no `times` the rule holds until `clear()`.
  await daemon.overrule({ path: "/api/in*", text: "<html>" });
  // Matches the same path but another method, so the GET below must still get the page from the
  // rule before.
  await daemon.overrule({ method: "POST", path: "/api/inbox", status: 500 });
  expect(await inbox()).toEqual([200, "<html>"]);

  await daemon.clear();
  await daemon.offline(true);
  // Sent without a cookie: being offline comes before any question of who is asking.
  const offline = await ask(daemon.url, "/api/health");
  expect([offline.status, offline.headers["x-quazel-tunnel"]]).toEqual([503, "offline"]);
  await daemon.offline(false);
  expect(await inbox()).toEqual(own);
});

// Inside this loop `after` is the flag and hides the clock's function of the same name.
for (const after of [false, true]) {
  test(`a connection breaks once, ${after ? "after" : "before"} the request took effect`, async ({
    page,
    daemon,
  }) => {
    await page.goto("/");
    await daemon.overrule({ method: "POST", path: "/api/config/ui", cut: true, after });
    const [failure, shown] = await page.evaluate(async () => {
      const headers = { "Content-Type": "application/json" };
      const body = '{"show_organizations":false}';
      const answer = fetch("/api/config/ui", { method: "POST", headers, body });
      // Both outcomes become plain strings, because a rejection would end the `evaluate` before
      // the setting could be read. `fetch` reports a broken connection as a `TypeError`.
      const failed = await answer.then(
        () => "answered",
        (reason) => reason.name,
      );
      return [failed, (await (await fetch("/api/config/ui")).json()).show_organizations];
    });
    expect(failure).toBe("TypeError");
    // The setting starts out true and the request turns it off. Cut before it took effect, it is
    // still true; cut after, it is false although the page saw a failure.
    expect(shown).toBe(!after);
    const sent = await daemon.requests("/api/config/ui");
    // Exactly one POST must have arrived, so neither the page nor the browser quietly sent it
    // again.
    expect(sent.filter(({ method }) => method === "POST")).toHaveLength(1);
  });
}

test("only the panel's own files are served", async ({ daemon }) => {
  for (const path of [
    "/../build/daemon.mjs",
    "/..%2fbuild%2fdaemon.mjs",
    "/%2e%2e/build/daemon.mjs",
    "//etc/passwd",
    "/%00",
    "/%",
    "/chunks",
  ]) {
    const { status, text } = await ask(daemon.url, path);
    // Dividing by 100 accepts any 4xx status: 400 and 404 both give 4. The body must be JSON with
    // `error` as its sole key, so nothing else about the file system is told. Broken encodings
    // such as `/%` belong here too, as decoding them throws.
    expect([path, Math.floor(status / 100), Object.keys(JSON.parse(text))]).toEqual([path, 4, ["error"]]);
  }
  // Brotli is chosen although gzip is named first, and a script asked for with a version may be
  // kept by the browser for good.
  const script = await ask(daemon.url, "/panel.js?v=1", { headers: { "Accept-Encoding": "gzip, br" } });
  expect(script.headers).toMatchObject({
    "content-encoding": "br",
    "cache-control": expect.stringContaining("immutable"),
  });
});

test.describe("other sites", () => {
  // Allows one more host name besides the daemon's own address. The port in the `Host` header may
  // differ from the real one, as the second check shows.
  test.use({ daemonOptions: ["--host", "panel.test"] });

  test("can neither read nor change anything", async ({ daemon }) => {
    // Every request below carries a valid session, so a 403 is due to the host or origin and not
    // to a missing login.
    const session = await signedIn(daemon.url);
    const own = new URL(daemon.url).host;
    const status = async (method: string, headers: Record<string, string>) =>
      (await ask(daemon.url, "/api/config/ui", { method, headers: { ...session, ...headers } })).status;
    const upgrade = { Connection: "Upgrade", Upgrade: "websocket" };

    expect(await status("GET", {})).toBe(200);
    expect(await status("GET", { Host: "panel.test:8420" })).toBe(200);
    expect(await status("GET", { Host: "evil.test" })).toBe(403);
    // No body is sent, so 400 is the expected end for a request that got past the origin check;
    // those turned away by it get 403.
    expect(await status("POST", { Origin: `http://${own}` })).toBe(400);
    expect(await status("POST", { Origin: "http://evil.test" })).toBe(403);
    // Browsers send the word `null` for pages without an origin of their own, such as sandboxed
    // frames.
    expect(await status("POST", { Origin: "null" })).toBe(403);
    // An upgrade is a GET, but browsers let any page open a WebSocket to any host, so the origin
    // has to be checked here as it is for changes.
    expect(await status("GET", { ...upgrade, Origin: "http://evil.test" })).toBe(403);
  });
});

test("the first browser is let in, the next one needs the password", async ({ browser }) => {
  const build = `${process.env.QZ_OUT ?? process.cwd()}/build/daemon.mjs`;
  // A daemon of its own, because the rule concerns the very first visitor and needs a program that
  // nobody has called yet. It runs the built file, so a build has to exist.
  const program = spawn(process.execPath, [build, "--port", "0"]);
  try {
    const [said] = await once(program.stdout, "data");
    // The address and the password must both be in the first piece of output. The `s` flag lets
    // the match run across lines; without a match, taking the result apart throws.
    const [, url, password] = /(http:\S+).*password: (\S+)/s.exec(String(said))!;

    const first = await (await browser.newContext()).newPage();
    await first.goto(url!);
    await expect(first.locator("#view")).toBeVisible();

    // A new context has no cookies in common with the first, which makes it another browser to the
    // daemon.
    const next = await (await browser.newContext()).newPage();
    await next.goto(`${url}#/matters`);
    await next.getByLabel("密码").fill("guess");
    await next.keyboard.press("Enter");
    await expect(next.getByRole("alert")).toHaveText("密码不对");
    await next.getByLabel("密码").fill(password!);
    await next.keyboard.press("Enter");
    await expect(next.locator("#view")).toBeVisible();

    // With its cookies, but not from the page, which may be on its way out after the first one.
    const { request } = next.context();
    await request.post(new URL("/api/auth/logout", url).href);
    expect((await request.get(new URL("/api/inbox", url).href)).status()).toBe(401);
    // The same context, so whatever cookies the logout left are sent, and the password must be
    // asked for all the same.
    const later = await next.context().newPage();
    await later.goto(url!);
    await expect(later.getByLabel("密码")).toBeVisible();

    // Whoever knew the old password is out, and whoever has set the new one isn't.
    const inbox = new URL("/api/inbox", url).href;
    await request.post(new URL("/api/auth/login", url).href, { data: { password } });
    expect((await request.get(inbox)).status()).toBe(200);
    const own = first.context().request;
    // Changed from the first browser's session. The second had just logged in with the old
    // password, and its session must end without any action of its own.
    await own.post(new URL("/api/auth/password", url).href, { data: { old: password, new: "月亮湖边12" } });
    expect((await request.get(inbox)).status()).toBe(401);
    expect((await own.get(inbox)).status()).toBe(200);
  } finally {
    // Runs after a failure as well; otherwise the program would outlive the test.
    program.kill();
  }
});

test("parts of a file are served as asked", async () => {
  const ten = await serving(() => bytes("0123456789", { name: "报告 (1).txt" }));
  const none = await serving(() => bytes(""));
  // Both ends of a range count, so `2-4` of ten bytes are three. An end past the last byte is cut
  // to 9, and `-3` means the last three, from 10 - 3 = 7. A start at 10 lies behind the last byte,
  // hence 416 with the size. Ranges that run backwards or use another unit are ignored and give
  // the whole file.
  const cases = [
    [ten, undefined, 200, undefined, "0123456789"],
    [ten, "bytes=2-4", 206, "bytes 2-4/10", "234"],
    [ten, "bytes=7-", 206, "bytes 7-9/10", "789"],
    [ten, "bytes=7-99", 206, "bytes 7-9/10", "789"],
    [ten, "bytes=-3", 206, "bytes 7-9/10", "789"],
    [ten, "bytes=-99", 206, "bytes 0-9/10", "0123456789"],
    [ten, "bytes=10-", 416, "bytes */10", ""],
    [ten, "bytes=4-2", 200, undefined, "0123456789"],
    [ten, "lines=1-2", 200, undefined, "0123456789"],
    [none, "bytes=0-", 416, "bytes */0", ""],
    [none, undefined, 200, undefined, ""],
  ] as const;
  // The first two entries are what is asked, the others what must come back: status,
  // `Content-Range` and text.
  for (const [{ port }, range, ...expected] of cases) {
    const headers: Record<string, string> = range ? { Range: range } : {};
    const { status, headers: got, text } = await ask(`http://127.0.0.1:${port}`, "/", { headers });
    expect([range, status, got["content-range"], text]).toEqual([range, ...expected]);
  }
  // The name has characters that a plain header can't carry, so it is percent-encoded as UTF-8.
  // The parentheses are encoded too, which `encodeURIComponent` alone wouldn't do.
  const download = await ask(`http://127.0.0.1:${ten.port}`, "/?dl=1");
  expect(download.headers["content-disposition"]).toBe(
    "attachment; filename*=UTF-8''%E6%8A%A5%E5%91%8A%20%281%29.txt",
  );
  ten.close();
  none.close();
});

test("a WebSocket carries messages of any length both ways", async ({ page }) => {
  let closed = 0;
  const echo = await serving(() =>
    socket((peer) => {
      // `bye` makes the server end the connection, with a code from the range that applications
      // may use for themselves. Everything else goes back as it came, text as text and bytes as
      // bytes.
      peer.onMessage = (message) => (message === "bye" ? peer.close(4000) : peer.send(message));
      peer.onClose = () => closed++;
    }),
  );
  await page.goto("/");
  const result = await page.evaluate(async (port) => {
    const line = new WebSocket(`ws://127.0.0.1:${port}`);
    // Without this the browser would deliver binary messages as a `Blob`, from which the bytes
    // can't be read directly.
    line.binaryType = "arraybuffer";
    // A close settles the same promise as a message. The loop would otherwise wait forever if the
    // server dropped the connection midway.
    const next = () => new Promise<Event>((resolve) => (line.onmessage = line.onclose = resolve));
    await new Promise((resolve) => (line.onopen = resolve));
    const lengths: number[] = [];
    // The lengths sit on the limits of the protocol: up to 125 bytes fit the short length field,
    // 126 to 65535 need two more bytes, and from 65536 on eight. The last is long enough to arrive
    // in several pieces.
    for (const length of [0, 125, 126, 65535, 65536, 3_000_000]) {
      // The character takes three bytes in UTF-8, so the text has exactly `length` bytes: for 125
      // that is 41 of them, 123 bytes, and two `x`. `repeat` drops the fraction.
      const text = "水".repeat(length / 3) + "x".repeat(length % 3);
      line.send(text);
      const { data } = (await next()) as MessageEvent;
      lengths.push(data === text ? length : -1);
    }
    // These bytes aren't valid UTF-8, so they come back unharmed only if they are treated as
    // binary.
    line.send(new Uint8Array([0, 255, 7]));
    const binary = [...new Uint8Array(((await next()) as MessageEvent).data)];
    line.send("bye");
    return { lengths, binary, code: ((await next()) as CloseEvent).code };
  }, echo.port);
  expect(result).toEqual({
    lengths: [0, 125, 126, 65535, 65536, 3_000_000],
    binary: [0, 255, 7],
    code: 4000,
  });
  // The browser may notice the end before the server does, so this is polled. The count has to be
  // one even though the server closed first.
  await expect.poll(() => closed).toBe(1);
  echo.close();
});

test("an endpoint is found by the most exact path", () => {
  // The most general pattern is registered first, so `/t/wechat/refresh`, which fits two of them,
  // shows that the fixed part decides and not the order of registration.
  get("/t/:id/refresh", () => "any");
  get("/t/wechat/:what", () => "wechat");
  get("/t/files/*path", () => "file");
  const found = (path: string) => {
    const endpoint = findEndpoint("GET", path);
    return endpoint && [endpoint.answer({} as never), endpoint.params];
  };
  // The path is split before it is decoded, so an encoded slash stays within its parameter,
  // whereas `*path` takes all remaining segments.
  expect(found("/t/a%2Fb/refresh")).toEqual(["any", { id: "a/b" }]);
  expect(found("/t/wechat/refresh")).toEqual(["wechat", { what: "refresh" }]);
  expect(found("/t/files/%E6%96%87/1.md")).toEqual(["file", { path: "文/1.md" }]);
  // An empty segment doesn't fill a parameter.
  expect(found("/t//refresh")).toBeUndefined();
  // Two patterns that differ just in a parameter's name would match the same paths, so the second
  // one is refused.
  expect(() => get("/t/:other/refresh", () => 0)).toThrow("registered twice");
});

test("texts are disguised, identifiers aren't, and what comes back is understood", () => {
  // Has one of each kind: an identifier, a time and a state that pages compare by value, a text
  // that is shown, and an object whose key is itself a text.
  const reply = {
    id: "c1",
    at: "2026-03-01T08:00:00Z",
    state: "running",
    title: "和林晚吃饭，周五",
    names: { 小明: 1 },
  };
  for (const disguise of ["hostile", "latin"] as const) {
    wear(disguise);
    const shown = disguised(reply) as typeof reply;
    expect(shown).toMatchObject({ id: "c1", at: reply.at, state: "running" });
    // Searches the whole reply, so keys must have been disguised as well as values.
    expect(JSON.stringify(shown)).not.toMatch(/\p{Script=Han}/u);
    // The same text has to look the same each time, or a page couldn't match two answers with each
    // other.
    expect(disguised(reply)).toEqual(shown);
    const [name] = Object.keys(shown.names);
    // The disguised name is recognised inside a longer string too, as when a page builds an id
    // from it.
    expect(undisguised({ agent: `ag_${name}` })).toEqual({ agent: "ag_小明" });
  }
  // The disguise is kept by the module and not by the reply, so it is taken off for whatever runs
  // next in this process.
  wear(undefined);
});

test("a hostile text runs wherever a page forgets to escape it", async ({ page, errors }) => {
  // Worn for this one call; the daemon that serves the page isn't affected by it.
  wear("hostile");
  const { title, url } = disguised({ title: "林晚", url: "https://example.test/" }) as Record<string, string>;
  wear(undefined);
  await page.goto("/");
  const careless = {
    text: `<p>${title}</p>`,
    "double quotes": `<p title="${title}"></p>`,
    "single quotes": `<p title='${title}'></p>`,
    // The apostrophe survives the escaping of markup.
    handler: `<b onclick="String('${title!.replaceAll('"', "&quot;")}')"></b>`,
    link: `<a href="${url}"></a>`,
  };
  for (const [place, markup] of Object.entries(careless)) {
    await page.evaluate((text) => {
      // Cleared for every place, so that a text which ran in the place before can't make this one
      // pass.
      Object.assign(window, { __ran: "" });
      document.body.innerHTML = text;
      // Handlers and links need a click to run anything. The other places have neither, and there
      // the text must run by itself.
      document.body.querySelector<HTMLElement>("[onclick], a")?.click();
    }, markup);
    const ran = () => page.evaluate(() => (window as unknown as { __ran: string }).__ran);
    // What ran leaves the name of its field, so a failure of one place can be told from the next
    // by the label given to the poll.
    await expect.poll(ran, place).toMatch(/^(title|url)/);
  }
  // The pictures in those texts don't exist.
  errors.length = 0;
});

test("time can pass at once", async () => {
  const seen: string[] = [];
  // Due at 60 seconds, and sets the next for 60 later. Both 60 and 120 lie within the 150 that
  // pass below, so timers set on the way must be run in the same go; the one at 200 must not.
  after(60_000, () => {
    seen.push("first");
    after(60_000, () => seen.push("then"));
  });
  after(200_000, () => seen.push("too late"));
  const callOff = after(1000, () => seen.push("called off"));
  callOff();
  await advance(150_000);
  expect(seen).toEqual(["first", "then"]);
});

test("a job gets on with the clock, and ends once or not at all", async () => {
  const ended: string[] = [];
  const steps = ["读", "比", "写", "存"];
  const done = new Job(40_000, () => ended.push("done"));
  const stopped = new Job(40_000, () => ended.push("stopped"));
  await advance(15_000);
  // 15 of 40 seconds are 0.375. The tolerance of 0.05 leaves room for the real time that passes
  // meanwhile.
  expect(done.progress).toBeCloseTo(0.375, 1);
  // 0.375 of four steps is 1.5, and two are given: the step under way counts.
  expect(done.soFar(steps)).toEqual(["读", "比"]);
  // The first stop ends the job, the second finds nothing left to end.
  expect([stopped.stop(), stopped.stop()]).toEqual([true, false]);

  // 75 seconds have passed by now, well beyond the 40, yet the stopped job must not report its
  // end.
  await advance(60_000);
  expect(done).toMatchObject({ running: false, progress: 1 });
  expect(done.soFar(steps)).toEqual(steps);
  expect(ended).toEqual(["done"]);
});

test("a list answers with the part that is asked for", () => {
  const list = [0, 1, 2, 3, 4, 5, 6];
  // The page size is 3 where no limit is given. `limit=0` means everything, an offset past the end
  // gives an empty part, and a negative one counts as 0. `total` stays 7 throughout.
  const cases = {
    "": [0, 1, 2],
    "offset=5": [5, 6],
    "offset=1&limit=2": [1, 2],
    "limit=0": list,
    "offset=9": [],
    "offset=-4&limit=1": [0],
  };
  for (const [query, items] of Object.entries(cases))
    expect([query, pageOf(list, new URLSearchParams(query), 3)]).toMatchObject([query, { items, total: 7 }]);
});

test("figures that follow from one another agree, whatever runs and whichever day begins", async ({
  page,
  daemon,
}) => {
  await page.goto("/");
  const read = async (path: string) => (await page.request.get(`/api/${path}`)).json();
  const sum = (all: { used: number }[]) => all.reduce((total, { used }) => total + used, 0);
  // Reads the figures from each place that shows them, checks that they agree, and returns what
  // `promises` has used today so that the test can follow it.
  const used = async () => {
    const [budget, app] = [await read("token-budget"), await read("apps/promises")];
    const [usage, bill] = [await read("usage?range=today"), await read("brivora/bill")];
    // A day on which nothing was spent may have no entry for this source, which then counts as 0
    // below.
    const account = usage.summary.by_source.find(({ source }: { source: string }) => source === "brivora");
    const ofApps = budget.modules.find(({ key }: { key: string }) => key === "app").used;
    const promises = budget.apps.find(({ name }: { name: string }) => name === "promises").used;
    // Compared as one object with named entries, so a failure shows every figure that disagrees
    // and not just the first.
    expect({
      "all apps": sum(budget.apps),
      "all modules": sum(budget.modules),
      "an app on its own page": app.today_tokens,
      "what was paid": bill.summary.today.spend_cny,
      "and is estimated": account?.est_cost_cny ?? 0,
    }).toEqual({
      "all apps": ofApps,
      "all modules": budget.usage.total,
      "an app on its own page": promises,
      "what was paid": usage.brivora.today_spent_cny,
      "and is estimated": expect.closeTo(bill.today.spent_cny, 1),
    });
    return promises;
  };
  // An hour past midnight, so that no day ends meanwhile.
  await daemon.wait(new Date().setHours(25, 0, 0, 0) - Date.now());
  const before = await used();
  await page.request.post("/api/apps/promises/run");
  await daemon.wait(30_000);
  // The call compares all the figures again, this time after the run has added to them.
  expect(await used()).toBeGreaterThan(before);
  const { available_cny } = await read("brivora/balance");
  await page.request.delete("/api/apps/ledger");
  // Removing an app must not give back the money it has spent.
  expect(await read("brivora/balance"), "what is gone was paid for").toMatchObject({ available_cny });
  await daemon.wait(24 * 3_600_000);
  // A day later the count starts again from 0, and the other figures must have followed it.
  expect(await used()).toBe(0);
});

test.describe("a new owner", () => {
  test.use({ daemonOptions: ["--new"] });

  test("finds what the first run has connected, and their own name, everywhere", async ({ page }) => {
    await page.goto("/");
    const post = async (path: string, data: object) =>
      (await page.request.post(`/api/${path}`, { data })).json();
    // Goes through the first run by its requests and not its pages; the steps are sent one after
    // the other, ending with the one that marks the run as done.
    await post("connectors/add", { id: "wechat", fields: {} });
    await post("onboarding/source-folders", { collector: "filesystem", extra_roots: [] });
    await post("onboarding", { action: "name", name: "小北" });
    await post("onboarding", { action: "first_run_done" });

    await page.goto("/#/collectors");
    // An array demands exactly these cards in this order, so a collector that wasn't connected
    // would fail the test.
    await expect(page.locator(".collector-card a")).toHaveText(["微信", "电脑里的文件"]);
    await page.goto("/#/scenes");
    await page.getByText("帮我回复微信消息").click();
    await expect(page.getByRole("button", { name: "马上开始" })).toBeEnabled();

    // No members are named, so the single one found below is the owner, under the name given
    // during the first run.
    const { group } = await post("a2a/groups/create", { name: "读书", members: [], profile: {} });
    const { members } = await (await page.request.get(`/api/a2a/groups/${group.gid}/members`)).json();
    expect(members).toMatchObject([{ name: "小北" }]);
  });
});
