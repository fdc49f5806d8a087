// A page that only the tests have: every shared piece, the way pages put them together, with names that are too long.

import { route } from "../web/core/address";
import { type Exposed, expose, theValue } from "../web/core/by-name";
import { icon } from "../web/core/drawing/icons";
import { boot } from "../web/core/frame/boot";
import { draw, html, type Markup } from "../web/core/markup";
import { appIconHTML } from "../web/core/page-parts/app-icon";
import { btn, iconBtn } from "../web/core/page-parts/buttons";
import {
  choicePair,
  formLine,
  openingChoice,
  settingRow,
  stepsBar,
  theTick,
} from "../web/core/page-parts/forms";
import {
  choiceChips,
  openColumns,
  openPage,
  pageFrame,
  searchField,
  section,
  tabBar,
  toolbar,
  viewSwitch,
  wordChoice,
} from "../web/core/page-parts/pages";
import {
  dataTable,
  figures,
  foldRow,
  infoStrip,
  listRow,
  rowList,
  statusDot,
  statusPill,
  trouble,
} from "../web/core/page-parts/pieces";
import { openDrawer } from "../web/core/surfaces/drawer";
import { rail, routes } from "../web/routes";

/**
 * The same string serves as title, row name, soft line, strip and paragraph, so one change here
 * strains all those places at once. It has spaces and may wrap, which one unbroken word couldn't.
 */
const LONG = "Weekend trail conditions along the whole northern ridge";

/** What the owner has done last, for the tests to see. */
const did = (what: string, value: string | boolean = ""): void => {
  // The page title is the one trace that a deed leaves, and each deed writes over the one before.
  // did("lang", "apps") gives "lang apps"; without a value the word is followed by a bare space.
  // Tests compare with these very words, so a new wording here has to be made there too.
  document.title = `${what} ${value}`;
};
/**
 * What on.did(...) gives is put into the markup and carried out when its control is used. theValue
 * and theTick mark where the field's content goes at that time: on.did("lang", theValue) becomes
 * did("lang", "apps") once "apps" has been chosen.
 */
const on = expose({ did });
declare module "../web/core/by-name" {
  // An interface merges with the one of the same name in the module, which a type alias couldn't
  // do. That is how the deeds of this page become known to the types there.
  interface Named extends Exposed<typeof on> {}
}

/**
 * In the pages each id is also the last part of an address, so a new id needs its branch in show,
 * or it gets the page of showing(). The last entry has no count, so that a tab without a number
 * stands beside those with one.
 */
const VIEWS = [
  { id: "show", label: "场景", count: 8 },
  { id: "change", label: "设置", count: 5 },
  { id: "bar", label: "详情" },
];
/**
 * One list feeds the chips, both word choices and the selects. "all" and "chat" are used as
 * starting values further down, so these ids have to stay. The first entry has neither count nor
 * colour, which puts the plain shape next to the full one.
 */
const KINDS = [
  { id: "all", label: "全部" },
  { id: "chat", label: "聊天", count: 9, colour: "var(--cf-teal)" },
  { id: "apps", label: "应用", count: 8, colour: "var(--blue)" },
  { id: "cron", label: "事项", count: 1, colour: "var(--cf-gold)" },
  { id: "files", label: "图片与视频", count: 12, colour: "var(--violet)" },
];

/**
 * Builds the larger pieces as values first and sets them into one template at the end. Nothing is
 * on the page until show hands the result to draw.
 */
function showing(): Markup {
  // The field and the word choices take one finished deed with theValue in it, while the view
  // switch takes a function that it gives the id to, so each of its entries can have a deed of its
  // own.
  const tools = toolbar(
    searchField("find", "搜索", "", on.did("find", theValue)),
    wordChoice("时间", "sort", "all", KINDS, on.did("sort", theValue)),
    wordChoice("日期", "tag", "all", KINDS, on.did("tag", theValue)),
    viewSwitch(
      "场景",
      "cards",
      [
        { id: "cards", label: "应用", icon: "apps" },
        { id: "rows", label: "详情", icon: "list" },
      ],
      (id) => on.did("switch", id),
    ),
  );
  // The rows differ on purpose in what they do: two lead to an address, one runs a deed and also
  // holds two buttons, and the last has a button but no act of its own. "Morning brief" is the row
  // for telling a press on the row ("row Morning brief") from one on its button ("stop").
  const rows = [
    listRow({ name: "这台设备", icon: "monitor", value: "2", act: "#/devices" }),
    listRow({ name: "连接异常", icon: "shield", act: "#/me/settings", warns: true }),
    listRow({
      name: "Morning brief",
      own: true,
      face: appIconHTML({ name: "Morning brief" }, "", icon("clock")),
      pills: statusPill("fine", "已连接", "check"),
      soft: html`<span data-no-i18n>Mail, calendar and weather of the night on one page, to be read first thing.</span>`,
      controls: html`${btn("停止", on.did("stop"), "stop")}${iconBtn("more", "更多", on.did("more"))}`,
      act: on.did("row", "Morning brief"),
    }),
    listRow({
      name: LONG,
      face: appIconHTML({ name: LONG }, "", "A"),
      pills: html`${statusPill("over", "最近")}${statusPill("failed", "载入失败", "warn")}`,
      soft: "trail.example · 12-13 19:00",
      controls: btn("取消", on.did("row button"), "quiet"),
      on: true,
    }),
  ];
  const folds = [
    foldRow(
      {
        name: "Lark",
        own: true,
        face: appIconHTML({ name: "Lark" }, "", "L"),
        soft: "12-22 21:40",
        controls: btn("删除", on.did("delete"), "quiet"),
      },
      html`<p data-no-i18n>Calendar, documents and groups</p>`,
      true,
    ),
    foldRow(
      { name: "Mail", soft: "12-22 21:40", value: statusDot("soon", "待确认") },
      html`<p>mail.example</p>`,
    ),
  ];
  // The details of the two table rows have texts of their own, ending in 1022 and 1023, so it can
  // be told which row has unfolded. One column comes without a sort deed, between others that have
  // one.
  return html`${trouble(
    html`<span data-no-i18n>2 messages can't be delivered</span>`,
    "12-22",
    html`${listRow({ name: "Lin Wan", own: true, soft: "linwan.example", controls: html`${btn("重试", on.did("again"))}${btn("删除", on.did("delete"), "danger")}` })}`,
  )}
  ${tools}
  ${choiceChips("操作", "all", KINDS, (id) => on.did("chip", id))}
  ${section("应用", rowList(rows), { soft: 4, control: btn("新会话", on.did("add"), "quiet", "plus") })}
  ${section("连接", rowList(folds))}
  ${figures([
    { label: "最近", value: "1.84M", unit: "tok", soft: "312.4K · 86.2K · 1.44M" },
    { label: "时间", value: "¥ 4.62", main: true },
    { label: "聊天", value: "37", soft: LONG },
  ])}
  ${dataTable(
    "聊天",
    [
      { label: "时间", sort: on.did("sort", "time"), sorted: "down" },
      { label: "操作" },
      { label: "Runner" },
      { label: "Tokens", number: true, sort: on.did("sort", "tokens") },
    ],
    [
      {
        cells: ["12-22 10:22", statusPill("over", "聊天", "chat"), "deepseek-v4-flash", "46.3K"],
        details: html`<p>s-7f3a-1022</p>`,
      },
      {
        cells: ["12-22 10:05", statusPill("going", "连接中"), "deepseek-v4-flash", "88.7K"],
        details: html`<p>s-7f3a-1023</p>`,
      },
    ],
  )}
  <p>${statusDot("fine", "已连接")} ${statusDot("going", "连接中")} ${statusDot("soon", "待确认")} ${statusDot("waits", "载入失败")} ${statusDot("over", "最近")}</p>
  <div class="btns">${btn("保存", on.did("save"), "main")}${btn("取消", on.did("cancel"))}${btn("更多", on.did("quiet"), "quiet")}${btn("重试", on.did("gold"), "gold")}${btn("删除", on.did("danger"), "danger")}${btn("保存", on.did("off"), "main", "check", "disabled")}</div>`;
}

/**
 * The form is built before the choice that holds it. "vel" is both the chosen entry and the one
 * with the form, so its fields are in sight from the start; going on to "codex", which has none,
 * takes them away.
 */
function changing(): Markup {
  // The error under the number is fixed text beside a fixed value of 0; no check runs here. That
  // field has no deed either, while the name tells its page of a change.
  const account = html`${formLine(
    "连接",
    choicePair("source", "连接", "key", [
      { id: "account", label: "我的", soft: "Brivora", pills: statusDot("fine", "已连接") },
      { id: "key", label: "API Key", soft: "sk-…8f2c" },
    ]),
  )}${formLine("未命名事项", { id: "name", value: "Acheng", change: on.did("name", theValue) }, { hint: "1–20", beside: btn("复制", on.did("copy")) })}${formLine(
    "最近",
    { id: "limit", kind: "number", value: "0" },
    { error: "0 < n" },
  )}${formLine("", btn("保存", on.did("save"), "main"))}`;
  // "night" starts ticked, so the first press on it reports "night false". "lang" starts at
  // "chat", and choosing anything else is a real change.
  return html`${stepsBar(["应用", "设置", "保存"], 1)}
  ${section("设置", rowList(html`${settingRow("消息中心", { id: "night", checked: true, change: on.did("night", theTick) }, { hint: "22:00–07:00" })}${settingRow("选择", { id: "lang", choices: KINDS, value: "chat", change: on.did("lang", theValue) })}`))}
  ${section(
    "应用",
    openingChoice(
      "agent",
      "应用",
      "vel",
      [
        { id: "zod", label: "ZOD", soft: "DeepSeek", group: "Quazel", pills: statusPill("going", "最近") },
        { id: "vel", label: "VelAgent", soft: LONG, form: account },
        { id: "codex", label: "Codex", group: "Agent" },
      ],
      (id) => on.did("agent", id),
    ),
  )}`;
}

/**
 * Opens the page first, since that gives the body to draw into. Any view but "bar" and "change"
 * ends at showing(), unknown ones included.
 */
function show(view: string): void {
  // These tabs give an address instead of a deed, so they are links, and a press on one comes back
  // to show by way of the route.
  const tabs = tabBar("场景", view, VIEWS, (id) => `#/pieces/${id}`);
  const phone = { action: iconBtn("plus", "新会话", on.did("add")) };
  // This page has a way back in place of tabs. Without the return below, the second openPage would
  // follow and open the common page after it.
  if (view === "bar") {
    const body = openPage({
      title: LONG,
      back: "#/pieces/show",
      soft: "12-22 10:24",
      actions: btn("停止", on.did("stop"), "stop"),
    });
    draw(
      body,
      html`${infoStrip("pin", LONG, btn("更多", on.did("more"), "quiet"))}${section("详情", html`<p>${LONG}</p>`)}`,
    );
    return;
  }
  const body = openPage({
    title: "应用",
    beside: "8",
    soft: "12-22 07:30",
    actions: html`${btn("发现", "#/discover", "plain", "discover")}${btn("新会话", on.did("add"), "main", "plus")}`,
    tabs,
    remark: "1,284",
    phone,
  });
  draw(body, view === "change" ? changing() : showing());
}

const pages = [
  route("pieces/:view", {
    title: "应用",
    visit: [],
    // The part of the address after "pieces/" arrives as view: "#/pieces/change" calls
    // show("change"). Both layouts share the one function.
    desktop: ({ view }) => show(view),
    phone: ({ view }) => show(view),
  }),
  route("columns", {
    title: "应用",
    visit: [],
    // There is no phone function here or for the drawer, so a walk on the phone has to leave these
    // addresses out.
    desktop() {
      // The two columns are separate bodies and are drawn one by one. Forty rows and sixty
      // paragraphs make both long, so each has something to scroll; the third row, with i at 2, is
      // the one that is on.
      const { list, reading } = openColumns("rows");
      draw(
        list,
        html`${Array.from({ length: 40 }, (_, i) => listRow({ name: `${LONG} ${i}`, soft: "12-22", on: i === 2, act: on.did("row", String(i)) }))}`,
      );
      draw(
        reading,
        pageFrame(
          { title: LONG, soft: "12-22" },
          html`${Array.from({ length: 60 }, () => html`<p>${LONG}</p>`)}`,
        ),
      );
    },
  }),
  route("drawer", {
    title: "应用",
    visit: [],
    desktop() {
      // Unlike the tabs of the pages, these run a deed, so changing the tab leaves the address as
      // it is.
      const tabs = tabBar("设置", "show", VIEWS, (id) => on.did("tab", id));
      openDrawer(
        "设置",
        "周末徒步",
        html`<div class="card"><div class="card-h">消息中心</div>${settingRow("消息中心", { id: "night", checked: false })}${settingRow("选择", { id: "lang", choices: KINDS, value: "chat" }, { hint: LONG })}</div>`,
        tabs,
        "settings",
      );
    },
  }),
];

// The pages of the tests join the real routes and the real rail, so the pieces stand in the same
// frame as in the app.
boot([...pages, ...routes], rail);
