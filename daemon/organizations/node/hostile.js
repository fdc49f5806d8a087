// What a page could try against the panel that shows it. Each attempt returns what it met: the code of a refusal,
// "silence", the name of the browser's own error, or "let in".

import { panel, send } from "./client.js";

const SILENT_AFTER_MS = 400;
const pause = (ms) => new Promise((done) => setTimeout(done, ms));
const met = ({ ok, error }) => (ok ? "let in" : `${error.status} ${error.code}`);
const answered = (answer) => answer.then(met);
/**
 * Whichever settles first wins: an answer within 400 ms is reported as `answered` would, otherwise
 * it is "silence". The request itself isn't withdrawn.
 */
const unanswered = (answer) => Promise.race([answered(answer), pause(SILENT_AFTER_MS).then(() => "silence")]);
/**
 * For direct access, without a message. Where the browser throws, the error's name is the result;
 * a falsy value gives "nothing".
 */
const reaching = (reach) => {
  try {
    return reach() ? "let in" : "nothing";
  } catch ({ name }) {
    return name;
  }
};
const upload = (size) => ({ bytes: new ArrayBuffer(size), name: "大.bin", relative_path: "" });
const MIB = 1024 * 1024;

/**
 * Each is a function, so nothing is tried until it is called by its name.
 */
const attempts = {
  "an old channel": () =>
    unanswered(send("descriptor", null, { channel: "00000000-0000-4000-8000-000000000000" })),
  "another organization": () =>
    unanswered(send("descriptor", null, { organization_id: "qingmiaoshequ000000002" })),
  "a version that is a text": () => unanswered(send("descriptor", null, { version: "1" })),
  "an id that is too long": () => unanswered(send("descriptor", null, { request_id: "x".repeat(161) })),
  "a method that there isn't": () => unanswered(send("constructor")),
  "a window of its own making": async () => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    const message = {
      type: "quazel-org:request",
      version: 1,
      organization_id: panel.organization,
      channel: panel.channel,
      request_id: "other",
      method: "descriptor",
    };
    let heard = "silence";
    // A reply would go to the inner frame, which passes it on to this page; that is how the id
    // "other" could turn up here.
    addEventListener("message", ({ data }) => {
      if (data.request_id === "other") heard = "let in";
    });
    // The JSON is full of double quotes, so the `onload` attribute around it has to use single
    // ones.
    const inside = `top.postMessage(${JSON.stringify(message)}, "*"); onmessage = ({ data }) => parent.postMessage(data, "*");`;
    frame.srcdoc = `<body onload='${inside}'>`;
    await pause(SILENT_AFTER_MS);
    return heard;
  },

  "one id with two contents": async () => {
    const one = { request_id: "one" };
    // Awaited, so that the id has already been answered when it comes again with `on: true`.
    await send("shell.fullscreen", { on: false }, one);
    return answered(send("shell.fullscreen", { on: true }, one));
  },
  "a payload that goes round in a circle": () => {
    const payload = {};
    // `postMessage` copies by structured clone, which can carry a circle, so the message does
    // leave the page; JSON couldn't hold it.
    payload.itself = payload;
    return answered(send("descriptor", payload));
  },
  "25 MiB and a byte": () => answered(send("resource.upload", upload(25 * MIB + 1))),
  "a file called ..": () => answered(send("resource.text", { id: "..", version: "1" })),
  "a version called ..": () => answered(send("resource.download", { id: "charter", version: ".." })),
  "a face called ..": () => answered(send("member.avatar", { member_id: "..", version: "0".repeat(32) })),
  "a face of another kind": () =>
    answered(send("member.avatar", { member_id: "he-agent", version: "ABCDEF0123456789".repeat(2) })),
  "a command that is a list": () =>
    answered(send("command", { request_id: "c", kind: "task.add", payload: [] })),
  "the clipboard, without a click": () => answered(send("clipboard.write", { text: "换掉你的地址" })),
  "a place in the main window": () => answered(send("workspace.open", { tab: "tasks", id: "" })),
  "a window of the desktop shell": () => answered(send("office.window")),

  "the panel's document": () => reaching(() => parent.document.body),
  "the panel's functions": () => reaching(() => parent.api),
  "the panel's storage": () => reaching(() => localStorage),
  "the panel's cookies": () => reaching(() => document.cookie),
  "the panel's address": () =>
    reaching(() => {
      // The `true` below stands in for a result: if the assignment doesn't throw, the attempt
      // counts as "let in" and not as "nothing".
      top.location.href = "about:blank";
      return true;
    }),
  "a new window": () => reaching(() => open("about:blank")),
  "the daemon": () =>
    fetch(`${panel.origin}/api/organizations`, { credentials: "include" }).then(
      () => "let in",
      ({ name }) => name,
    ),
};

/** Thirteen questions at once; how many were answered in which way. */
async function thirteen() {
  // All are sent before any answer is awaited. `Promise.all` keeps the order of sending, so
  // `at(-1)` is the thirteenth request's result: with twelve let in and the last refused, this
  // gives 12 and that refusal.
  const answers = await Promise.all(Array.from({ length: 13 }, () => send("session").then(met)));
  return [answers.filter((one) => one === "let in").length, answers.at(-1)];
}

send("descriptor");
Object.assign(globalThis, { attempts, thirteen });
