// The page of the book club: what is to be done, who is in it, its papers and its office. All of it comes and goes
// through the panel that shows the page.

import { ask, panel } from "./client.js";

const find = (selector) => document.querySelector(selector);

/** An element: `make("li", { className: "done" }, "text", child)`. */
const make = (tag, properties = {}, ...content) => {
  // These are properties, not attributes, hence `className` and `onclick`. Strings in `content`
  // become text, never markup, and falsy parts are left out, which lets callers write `condition
  // && element`.
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...content.filter(Boolean));
  return element;
};

const say = (text) => {
  find("#word").textContent = text;
};
/** A button whose refusals are shown. */
const press = (text, act) =>
  make(
    "button",
    { type: "button", onclick: () => Promise.resolve(act()).catch((why) => say(why.message)) },
    text,
  );

const TABS = { tasks: "事务", members: "成员", files: "资料", office: "办公室" };
let place = { tab: panel.isOffice ? "office" : "tasks", id: "" };
/**
 * The latest snapshot. The views and `nameOf` read it, so `refresh` must have filled it before
 * anything is drawn.
 */
let club;

/**
 * An empty `who` and the id of somebody no longer among the members both end in the same words for
 * "nobody yet".
 */
const nameOf = (id) => club.members.find((member) => member.id === id)?.name ?? "还没有人接";

let asked = 0;
async function refresh() {
  // With requests 1 and 2 under way `asked` is 2, so answer 1 is dropped whether it comes first or
  // last.
  const turn = ++asked;
  const latest = await ask("snapshot");
  // Answers overtake each other.
  if (turn !== asked) return;
  club = latest;
  draw();
}

/**
 * Holds promises, not addresses, so drawing a member again before the picture has arrived doesn't
 * ask twice.
 */
const faces = new Map();
function face({ id, avatar }) {
  const picture = make("img", { alt: "" });
  if (!faces.has(id))
    faces.set(
      id,
      ask("member.avatar", { member_id: id, version: avatar }).then(({ type, bytes }) =>
        URL.createObjectURL(new Blob([bytes], { type })),
      ),
    );
  // The image is returned at once and gets its address later; after a refusal it stays empty.
  faces.get(id).then(
    (address) => {
      picture.src = address;
    },
    () => {},
  );
  return picture;
}

/**
 * Each call has a new request id, so ticking the same box twice counts as two commands. The view
 * changes through the snapshot fetched afterwards, not by hand.
 */
const command = async (kind, payload) => {
  await ask("command", { request_id: `${Date.now()}-${Math.random()}`, kind, payload });
  await refresh();
};

/**
 * The draft for a new task. It lives outside the input because changing tabs throws the form away;
 * `value: typed` puts it back.
 */
let typed = "";

/** What each tab shows. The first part is drawn anew with every answer; in the others somebody may be writing. */
const VIEWS = {
  tasks: () => [
    make(
      "ul",
      {},
      ...club.tasks.map((task) =>
        make(
          "li",
          { className: task.id === place.id ? "here" : "" },
          make("input", {
            type: "checkbox",
            checked: task.done,
            ariaLabel: task.title,
            onchange: ({ target }) => command("task.done", { id: task.id, done: target.checked }),
          }),
          make(
            "div",
            { className: task.done ? "done" : "" },
            task.title,
            make("small", {}, nameOf(task.who)),
          ),
        ),
      ),
    ),
    make(
      "form",
      {
        onsubmit: (event) => {
          event.preventDefault();
          const title = typed.trim();
          // Resetting the form fires no input event, so the draft has to be cleared separately,
          // after the title has been taken from it.
          typed = "";
          event.target.reset();
          if (title) command("task.add", { title });
        },
      },
      make("input", {
        placeholder: "再加一件",
        ariaLabel: "再加一件",
        value: typed,
        oninput: ({ target }) => {
          typed = target.value;
        },
      }),
      make("button", {}, "加上"),
    ),
  ],
  members: () => [
    make(
      "ul",
      {},
      ...club.members.map((member) =>
        make(
          "li",
          { className: member.id === place.id ? "here" : "" },
          face(member),
          make("div", {}, member.name, make("small", {}, `责任人 ${member.owner_name}`)),
        ),
      ),
    ),
    panel.can.includes("clipboard") &&
      press("复制邀请", async () => {
        await ask("clipboard.write", { text: `来云上读书会坐坐：${location.origin}/readers` });
        say("邀请已复制");
      }),
  ],
  // The empty `div` at the end is the place for reading: "阅读" replaces the last child of `main`
  // with the text, and the next paper replaces that. Whatever is added here must go before it.
  files: () => [
    make(
      "ul",
      {},
      ...club.resources.map(({ id, version, name, path, size }) =>
        make(
          "li",
          {},
          make("i"),
          make("div", {}, name, make("small", {}, `${path || "没有归类"} · ${size} 字节`)),
          press("阅读", async () =>
            find("main > :last-child").replaceWith(
              make("pre", {}, (await ask("resource.text", { id, version })).text),
            ),
          ),
          press("下载", () => ask("resource.download", { id, version })),
        ),
      ),
    ),
    make(
      "label",
      {},
      "放一份进来 ",
      make("input", {
        type: "file",
        onchange: async ({ target }) => {
          const [file] = target.files;
          try {
            await ask("resource.upload", {
              bytes: await file.arrayBuffer(),
              name: file.name,
              relative_path: "",
            });
            // Draws the list anew with the new file; a paper that is open below stays.
            await refresh();
          } catch (why) {
            say(why.message);
          }
        },
      }),
    ),
    make("div"),
  ],
  office: () => [
    make(
      "div",
      { className: "floor" },
      ...club.members.map((member) => {
        // The first unfinished task is the desk's title. Somebody whose tasks are all done gets
        // the words for having nothing to do.
        const task = club.tasks.find(({ who, done }) => who === member.id && !done);
        // In the office view the tabs are hidden, so the panel is asked to open the member;
        // elsewhere this page changes its own tab.
        const go = panel.isOffice
          ? () => ask("workspace.open", { tab: "members", id: member.id })
          : () => show("members", member.id);
        const desk = press("", go);
        desk.className = "desk";
        desk.title = task?.title ?? "这会儿没有事";
        desk.append(make("span", {}, face(member), member.name));
        return desk;
      }),
    ),
  ],
};

/** Whoever presses a button just as it is drawn anew would miss it, so those that stay aren't. */
function drawButtons(host, buttons) {
  // Buttons are compared by their words alone, and if these agree the old ones stay with their old
  // handlers. A handler must therefore read what can change when it is pressed, as `full` does
  // with `isFull`.
  const words = (all) => [...all].map((button) => button.textContent).join();
  if (words(host.children) !== words(buttons)) host.replaceChildren(...buttons);
}

let shown = "";
function draw() {
  drawButtons(
    find("nav"),
    Object.entries(TABS).map(([tab, name]) => press(name, () => show(tab))),
  );
  // Set on what stands in `nav`, since the buttons just made may have been discarded.
  for (const [i, tab] of Object.keys(TABS).entries())
    find("nav").children[i].ariaCurrent = tab === place.tab ? "page" : null;
  find("nav").hidden = panel.isOffice;
  // A stylesheet's own `display` would win over `hidden`; an inline style doesn't lose to it.
  find("nav").style.display = panel.isOffice ? "none" : "";
  const parts = VIEWS[place.tab]().filter(Boolean);
  // On the same tab only the first part is replaced, which keeps a half-written task or an open
  // paper. `shown` is updated after this comparison, so a change of tab draws all parts.
  if (shown === place.tab) find("main > :first-child").replaceWith(parts[0]);
  else find("main").replaceChildren(...parts);
  find("main").className = shown = place.tab;
  const tools = [
    panel.can.includes("chat") && press("问我的 Agent", () => ask("chat.open")),
    place.tab === "office" &&
      panel.can.includes("fullscreen") &&
      innerWidth < 600 &&
      press(isFull ? "退出全屏" : "全屏", full),
    place.tab === "office" &&
      panel.can.includes("office_window") &&
      press("独立窗口", () => ask("office.window")),
    press(panel.isOffice ? "重新载入" : "关上", () => ask("close")),
  ];
  drawButtons(find("#tools"), tools.filter(Boolean));
}

function show(tab, id = "") {
  // Names come from the panel too, by way of the "place" event; one that isn't a tab leaves the
  // page as it is.
  if (!Object.hasOwn(TABS, tab)) return;
  place = { tab, id };
  say("");
  draw();
}

let isFull = false;
async function full() {
  // Takes the state that the panel answers with, not the one asked for, so the button's words
  // follow what really happened.
  ({ fullscreen: isFull } = await ask("shell.fullscreen", { on: !isFull }));
  draw();
}

addEventListener("place", ({ detail }) => show(detail.tab, detail.id));

(async () => {
  const { name } = await ask("descriptor");
  find("h1").textContent = document.title = name;
  await ask("session");
  // Chosen before the first `refresh`, so the first drawing already shows the place asked for;
  // with no tab given the default stays.
  if (panel.place.tab in TABS) place = panel.place;
  await refresh();
  const { viewer, members, roles } = club;
  const me = members.find(({ id }) => id === viewer.id);
  // The names follow the order of `roles`: a viewer with "editor" and "host" gets "小橙 ·
  // 书目编辑、轮值主持".
  find("header small").textContent = `${me.name} · ${roles
    .filter(({ id }) => viewer.role_ids.includes(id))
    .map((role) => role.name)
    .join("、")}`;
})().catch((why) => say(why.message));
