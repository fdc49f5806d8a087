// Every address of the panel, once: what it shows on the desktop and on the phone, and which entry of the rail
// it lights. The first route that matches and has a page for the layout draws.

import { viewFriends } from "./chat/pages/desktop";
import { mChatConv } from "./chat/pages/phone-dispatch";
import { mChat } from "./chat/pages/phone-home";
import { mSession, viewSession } from "./chat/sidebar/session-window";
import { chat, VOZUD } from "./chat/state";
import { route } from "./core/address";
import { byName } from "./core/by-name";
import type { RailEntries } from "./core/frame/rail";
import { folder, theseLoadFirst } from "./core/page-parts/folders";

export const rail: RailEntries = {
  main: [
    { route: "chat", address: "#/chat", label: "聊天", icon: "chat", badge: "chat-badge" },
    { route: "scenes", address: "#/scenes", label: "场景", icon: "star" },
    { route: "wiki", address: "#/wiki", label: "Wiki", icon: "wiki" },
    { route: "matters", address: "#/matters", label: "事项", icon: "task", badge: "matters-badge" },
    { route: "apps", address: "#/apps", label: "应用", icon: "apps" },
  ],
  more: [
    { route: "contacts", address: "#/contacts", label: "通讯录", icon: "user", badge: "a2a-badge" },
    { route: "discover", address: "#/discover", label: "发现", icon: "discover" },
    { route: "collectors", address: "#/collectors", label: "连接", icon: "link" },
    { route: "organizations", address: "#/organizations", label: "组织", icon: "group", hidden: true },
  ],
  me: { route: "me", address: "#/me", label: "我的", icon: "user" },
  notices: { route: "proposals", address: "#/proposals", label: "消息中心", icon: "bell" },
};

// The `import()` sits inside an arrow function, so passing it here fetches nothing; the fetch
// starts when the arrow is called. The strings are names by which functions of the module are
// reached without importing it: the contacts route calls `mFriendRequests` through `byName`. The
// return value is dropped, as no route below draws a page straight from this module.
folder(
  () => import("./friends/pages"),
  "a2aRenderConv",
  "mRenderConv",
  "a2aOnboard",
  "a2aRenderContactMain",
  "chOpen",
  "a2aPlusMenu",
  "a2aAddFriendDrawer",
  "a2aShowMyCard",
  "mPlusSheet",
  "mAddFriendSheet",
  "mFriendRequests",
  "mShowFriendInfo",
  "mMyQRSheet",
  "mEditProtocol",
  "myAgentRenderConv",
  "mMyAgentConv",
  "myAgentCreateDrawer",
  "mMyAgentCreateSheet",
  "dmRemindReply",
);
// The table has no route of its own for groups. An address such as
// `#/chat/g_hike0000000000000000000000000000` is an ordinary `chat/:key?` address, so its key goes
// into `chat._a2aPeer`, and on the phone to `mChatConv` as well.
folder(
  () => import("./groups/pages"),
  "groupRenderConv",
  "mRenderGroupConv",
  "mGroupConv",
  "groupCreateDrawer",
  "groupJoinDrawer",
  "mCreateGroupSheet",
  "mGroupJoinSheet",
);
/**
 * Here the result of `folder` is kept, because routes make their pages with it: the callback gets
 * the loaded module and then the parameters of the address. Three routes draw from this one,
 * `matters/:id`, `matters` and `data-matters/:id?`.
 */
const matters = folder(() => import("./matters/pages"), "matterChatAsksHydrate");
const apps = folder(() => import("./apps/list/pages"));
const wiki = folder(() => import("./wiki/pages"));
/**
 * Six routes draw from this module. `me`, `settings` and `me/settings/=group?` all end in `viewMe`
 * on the desktop, the last with the group from the address, so a change to `viewMe` shows at each
 * of those addresses.
 */
const settings = folder(() => import("./settings/pages"));
// The call has no argument, so its place is what tells it which folders are meant: the six above
// are registered by now, those below are not. Moving a `folder` call across this line changes that
// set.
theseLoadFirst();

folder(() => import("./core/search/palette"), "gsOpen", "gsToggle");
folder(() => import("./connections/local/picker"), "wxiOpen", "wxiImpOpen");
folder(() => import("./files/viewer/viewer"), "openFile");
folder(() => import("./files/share/share"), "mdShareOpen", "fileViewerShare");
const files = folder(() => import("./files/centre"));
folder(
  () => import("./core/inspect/drawers"),
  "openLogDrawer",
  "openLake",
  "showWikiDiff",
  "openWikiHistoryDrawer",
  "loadWikiHistory",
);

folder(() => import("./friends/scanner/scanner"), "mScanQR");
folder(() => import("./groups/settings/settings"), "groupSettingsDrawer", "mGroupInfoSheet");
folder(() => import("./connections/bot/dialog"), "wxOpen");
const homes = folder(() => import("./friends/homes/pages"), "myAvatarOpen");
/**
 * `mGoTaskDetailById` is used in two ways, by its name and as the phone page of
 * `tasks/detail/:id`. Renaming it in the module means changing both the string here and the route.
 */
const missions = folder(() => import("./friends/missions/pages"), "mGoTaskDetailById", "a2aGoChat");
/**
 * Both debug routes have a `phone` page and no `desktop` one. On the desktop the search therefore
 * passes them by and goes on to later routes.
 */
const debug = folder(() => import("./matters/debug/pages"));
const agency = folder(() => import("./matters/agency/settings"));
const organizations = folder(() => import("./organizations/pages"), "organizationPopoutBoot");
/**
 * `collectors/=tab?` and `mcollectors/=tab?` draw the same pages with the same `tab` and differ
 * just in title and address. A single collector has its own pattern, `collector/:id`, without the
 * final s.
 */
const connections = folder(() => import("./connections/pages"));
const app = folder(() => import("./apps/detail/pages"));
/**
 * Shared by `apps` and `dashboard`, which spread it and add their own `visit`. `as const` is
 * needed because the object stands apart from the `route` call: a plain `true` would widen to
 * `boolean` here, and the literal type would be lost before `route` sees it.
 */
const appsPages = {
  title: "应用",
  notices: true as const,
  lights: "apps",
  desktop: apps((pages) => pages.viewApps()),
  phone: apps((pages) => pages.mHome()),
};
const brain = folder(() => import("./settings/brain/pages"));
const scheduled = folder(() => import("./automation/scheduled/pages"));
const scenes = folder(
  () => import("./automation/scenes/pages"),
  "scnOpen",
  "scnGoCard",
  "scnRunWatch",
  "scnFillEmpty",
);
const skills = folder(() => import("./automation/skills/pages"));
const terminals = folder(() => import("./automation/terminals/pages"), "agentRenderList", "agentOpenInMain");
folder(() => import("./account/capsule/beats"), "syncIndicatorTick");
/**
 * `nodes` and `devices` are two addresses for the same pair of pages, so a change to one route
 * usually belongs in the other too.
 */
const devices = folder(() => import("./account/devices/pages"));
/**
 * Three routes draw from this module. `usage/=range?` hands its range to `viewUsage`, while
 * `me/settings/usage` passes an empty string because its pattern has no range. The phone page
 * takes none in either case, so `#/usage/7d` and `#/usage` look alike there.
 */
const billing = folder(() => import("./billing/pages"), "bvOpenRecharge", "bvQuotaCardsFill");
const discover = folder(() => import("./discover/pages"));
/**
 * Most of these pages are one function for both layouts, as with `viewNotificationCenter`. The
 * exception is `viewMobileNotificationApp`, which serves just the phone side of
 * `friendapp/:fp/:app/:title?`.
 */
const inbox = folder(() => import("./inbox/pages"), "viewNotificationRun");
const appHost = folder(() => import("./apps/host/pages"), "setHomeApp");
/**
 * The route for an app shared by a friend takes its two layouts from different modules: the
 * desktop page comes from here and gets the title as well, the phone page comes from `inbox` and
 * gets only `fp` and `app`.
 */
const sharing = folder(
  () => import("./apps/sharing/pages"),
  "openFriendShare",
  "fillFriendShareIncoming",
  "shareApp",
  "unpublishApp",
  "transferApp",
  "acceptAppTransfer",
);

/** The groups of the owner's page, whose table loads with it. */
const ME_GROUPS = ["vozud", "model", "connect", "tools", "ui", "account", "about"];

/**
 * A function and not a plain value, because `chat._a2aView` changes as the owner moves about;
 * reading it once here would freeze the lit entry. After `#/contacts` it gives "contacts", after
 * `#/chat` it gives "chat". The `friends/:key?` route has no `enter`, so there it gives whatever
 * the last view left behind.
 */
const chatLights = () => chat._a2aView;
/**
 * Shared by `agent` and `agents`, which add their own title and `visit`. On the desktop they use
 * the same `viewFriends` as the chat routes, so `enter` has to mark the view; the phone has a page
 * of its own for this.
 */
const terminalPages = {
  lights: chatLights,
  // Only the view is changed. `_a2aPeer` keeps its value, so the conversation chosen earlier is
  // still recorded while the terminals are shown.
  enter: () => Object.assign(chat, { _a2aView: "agent" }),
  desktop: viewFriends,
  phone: terminals((pages) => pages.mAgents()),
};
/**
 * An address without a key, such as `#/chat`, gives the phone its chat home;
 * `#/chat/linwan0000000000000000` hands that key to `mChatConv`. This differs from the desktop,
 * where a missing key selects the owner's own conversation.
 */
const phoneChat = ({ key }: { key: string }) => (key ? mChatConv(key) : mChat());

/**
 * Order matters, since the first fitting route wins. `tasks/detail/:id` must precede
 * `tasks/=sub?/:id?`, which would take `#/tasks/detail/t1` as sub "detail" and on the phone draw
 * the summary. `me/settings/usage` must likewise precede `me/settings/=group?`. `me/card` has no
 * desktop page, so on the desktop the search goes on, and `me` lists `#/me/card` among its visits.
 * Where `notices` is a pattern it picks out some addresses: `/\/fb\//` fits `#/discover/fb/f1` but
 * not `#/discover/cap`.
 */
export const routes = [
  route("s/:id", {
    title: "会话",
    visit: ["#/s/vozud:today"],
    // The session and chat pages are imported at the top of the file and passed directly, without
    // a `folder`, so drawing them waits for no module to load.
    desktop: ({ id }) => viewSession(id),
    phone: ({ id }) => mSession(id),
  }),
  route("organizations/:id?", {
    title: "组织",
    notices: true,
    lights: "organizations",
    visit: [
      "#/organizations?list=1",
      "#/organizations/yunshangdushuhui000001",
      "#/organizations/qingmiaoshequ000000002",
    ],
    desktop: organizations((pages, { id }) => pages.viewOrganizations(id)),
    phone: organizations((pages, { id }) => pages.viewOrganizations(id)),
  }),
  route("appui/:name", {
    title: "应用",
    notices: true,
    lights: "apps",
    visit: ["#/appui/morning-brief"],
    desktop: appHost((pages, { name }) => pages.viewAppUI(name)),
    phone: appHost((pages, { name }) => pages.mAppUI(name)),
  }),
  route("peerhome/:fp", {
    title: "TA 的主页",
    visit: ["linwan0000000000000000", "qiaoyi0000000000000000", "laoxu00000000000000000"].map(
      (fingerprint) => `#/peerhome/${fingerprint}`,
    ),
    desktop: homes((pages, { fp }) => pages.viewPeerHome(fp)),
    phone: homes((pages, { fp }) => pages.mPeerHome(fp)),
  }),
  route("following", {
    title: "关注的动态",
    visit: ["#/following"],
    desktop: homes((pages) => pages.viewFollowing()),
    phone: homes((pages) => pages.mFollowing()),
  }),
  route("app/:name", {
    title: "应用详情",
    notices: true,
    lights: "apps",
    visit: ["#/app/agenda", "#/app/morning-brief"],
    desktop: app((pages, { name }) => pages.viewApp(name)),
    phone: app((pages, { name }) => pages.mAppDetail(name)),
  }),
  route("friendapp/:fp/:app/:title?", {
    title: "好友共享应用",
    notices: /./,
    lights: "apps",
    visit: ["#/friendapp/linwan0000000000000000/agenda"],
    desktop: sharing((pages, { fp, app, title }) => pages.viewFriendApp(fp, app, title)),
    phone: inbox((pages, { fp, app }) => pages.viewMobileNotificationApp(fp, app)),
  }),
  route("collector/:id", {
    title: "采集器",
    lights: "collectors",
    visit: ["#/collector/calendar", "#/collector/filesystem"],
    desktop: connections((pages, { id }) => pages.viewCollector(id)),
    phone: connections((pages, { id }) => pages.mCollectorDetail(id)),
  }),
  route("wiki/*path", {
    title: "Wiki 文档",
    notices: true,
    lights: "wiki",
    visit: ["#/wiki/internal/worldview.md"],
    desktop: wiki((pages, { path }) => pages.viewWikiDoc(path)),
    phone: wiki((pages, { path }) => pages.mWikiDoc(path)),
  }),
  route("wiki", {
    title: "知识库 Wiki",
    notices: true,
    lights: "wiki",
    visit: ["#/wiki"],
    desktop: wiki((pages) => pages.viewWiki()),
    phone: wiki((pages) => pages.mWiki()),
  }),
  route("notifications/=id", {
    title: "通知详情",
    notices: true,
    visit: ["#/notifications/n1"],
    desktop: inbox((pages, { id }) => pages.viewNotificationDetail(id)),
    phone: inbox((pages, { id }) => pages.viewNotificationDetail(id)),
  }),
  route("comments/=app/=id", {
    title: "应用留言",
    notices: /./,
    visit: ["#/comments/agenda/c1"],
    desktop: inbox((pages, { app, id }) => pages.viewNotificationComments(app, id)),
    phone: inbox((pages, { app, id }) => pages.viewNotificationComments(app, id)),
  }),
  route("proposals", {
    title: "消息中心",
    notices: true,
    lights: "proposals",
    visit: ["#/proposals"],
    desktop: inbox((pages) => pages.viewNotificationCenter()),
    phone: inbox((pages) => pages.viewNotificationCenter()),
  }),
  route("tasks/detail/:id", {
    title: "任务",
    notices: true,
    visit: ["#/tasks/detail/t1", "#/tasks/detail/t4"],
    desktop: missions((pages, { id }) => pages.viewTasks("detail", id)),
    phone: missions((pages, { id }) => pages.mGoTaskDetailById(id)),
  }),
  route("tasks/=sub?/:id?", {
    title: "任务汇总",
    notices: true,
    visit: ["#/tasks"],
    desktop: missions((pages, { sub, id }) => pages.viewTasks(sub, id)),
    phone: missions((pages) => pages.mViewTasks()),
  }),
  route("dozuvada", {
    title: "zu钱包",
    visit: ["#/dozuvada"],
    desktop: missions((pages) => pages.viewDozuvada()),
    phone: missions((pages) => pages.mViewDozuvada()),
  }),
  route("activity", {
    title: "活动日志",
    visit: ["#/activity"],
    desktop: inbox((pages) => pages.viewActivity()),
    phone: inbox((pages) => pages.viewActivity()),
  }),
  route("friends/:key?", {
    title: "聊天",
    notices: true,
    lights: chatLights,
    visit: ["#/friends"],
    desktop: viewFriends,
    phone: phoneChat,
  }),
  route("chat/:key?", {
    title: "聊天",
    notices: true,
    lights: chatLights,
    visit: [
      "#/chat",
      "#/chat/__vozud__",
      "#/chat/linwan0000000000000000",
      "#/chat/chenyu0000000000000000",
      "#/chat/laoxu00000000000000000",
      "#/chat/g_hike0000000000000000000000000000",
      "#/chat/g_notices0000000000000000000000000",
    ],
    // `viewFriends` serves several routes, and this shared state is how they tell it what to show,
    // so it has to be set before the page draws. `#/chat` leaves the key empty and `||` falls back
    // to `VOZUD`; `#/chat/chenyu0000000000000000` selects that key instead.
    enter: ({ key }) => Object.assign(chat, { _a2aView: "chat", _a2aPeer: key || VOZUD }),
    desktop: viewFriends,
    phone: phoneChat,
  }),
  route("agent", { ...terminalPages, title: "终端会话", visit: ["#/agent"] }),
  route("agents", { ...terminalPages, title: "分身会话", visit: ["#/agents"] }),
  route("contacts/:sub?", {
    title: "通讯录",
    notices: true,
    lights: chatLights,
    visit: ["#/contacts", "#/contacts/new"],
    // `Object.assign` ignores a source that is `false`, so the selection is written just for
    // `#/contacts/new`. At `#/contacts` the view changes and an earlier `_a2aContactSel` stays as
    // it was.
    enter: ({ sub }) =>
      Object.assign(chat, { _a2aView: "contacts" }, sub === "new" && { _a2aContactSel: "new" }),
    desktop: viewFriends,
    // `mChat()` runs first in both cases, and `#/contacts/new` then asks for the friend requests
    // on top of that. The function is looked up by name because its module isn't imported here;
    // with nothing under that name, `?.()` does nothing and the chat home remains.
    phone: ({ sub }) => {
      mChat();
      if (sub === "new") byName.mFriendRequests?.();
    },
  }),
  route("discover/=sub?/:id?", {
    title: "发现",
    notices: /\/fb\//,
    lights: "discover",
    visit: [
      "#/discover",
      "#/discover/cap",
      "#/discover/req",
      "#/discover/bug",
      "#/discover/fb/f1",
      "#/discover/app/promises",
    ],
    desktop: discover((pages, { sub, id }) => pages.viewDiscover(sub, id)),
    phone: discover((pages, { sub, id }) => pages.viewDiscover(sub, id)),
  }),
  route("matters/:id", {
    title: "事项",
    lights: "matters",
    visit: ["#/matters/m2"],
    desktop: matters((pages, { id }) => pages.viewMatters(id)),
    phone: matters((pages, { id }) => pages.mMatter(id)),
  }),
  route("matters", {
    title: "事项",
    lights: "matters",
    visit: ["#/matters"],
    desktop: matters((pages) => pages.viewMatters()),
    phone: matters((pages) => pages.mMatters()),
  }),
  route("data-matters/:id?", {
    title: "事项文件",
    visit: ["#/data-matters", "#/data-matters/m2"],
    desktop: matters((pages, { id }) => pages.viewMatterFolders(id)),
    phone: matters((pages, { id }) => pages.viewMatterFolders(id)),
  }),
  route("internal-debug/purge", {
    title: "清理调试数据",
    visit: ["#/internal-debug/purge"],
    phone: debug((pages) => pages.mDebugPurgeSelect()),
  }),
  route("internal-debug", {
    title: "内部调试",
    visit: ["#/internal-debug"],
    phone: debug((pages) => pages.mInternalDebug()),
  }),
  route("me/agency", {
    title: "办事方式",
    notices: true,
    visit: ["#/me/agency"],
    phone: agency((pages) => pages.abMobilePage()),
  }),
  route("me/settings/usage", {
    title: "成本中心",
    notices: true,
    lights: "me",
    visit: ["#/me/settings/usage"],
    desktop: billing((pages) => pages.viewUsage("")),
    phone: billing((pages) => pages.mMeDetailUsage()),
  }),
  route("me/settings/=group?", {
    title: "设置",
    notices: true,
    lights: "me",
    visit: ["#/me/settings", ...ME_GROUPS.map((id) => `#/me/settings/${id}`)],
    desktop: settings((pages, { group }) => pages.viewMe(group)),
    phone: settings((pages, { group }) => pages.mMeSettings(group)),
  }),
  route("me/card", {
    title: "能力名片",
    notices: true,
    visit: ["#/me/card"],
    phone: settings((pages) => pages.mMeDetailCard()),
  }),
  route("me", {
    title: "我的",
    notices: true,
    lights: "me",
    visit: ["#/me", "#/me/card"],
    desktop: settings((pages) => pages.viewMe()),
    phone: settings((pages) => pages.mMe()),
  }),
  route("settings", {
    title: "设置",
    lights: "me",
    visit: ["#/settings"],
    desktop: settings((pages) => pages.viewMe()),
    phone: settings((pages) => pages.mMe()),
  }),
  route("portrait", {
    title: "分身眼里的你",
    visit: ["#/portrait"],
    desktop: settings((pages) => pages.viewPortrait()),
    phone: settings((pages) => pages.mPortraitView()),
  }),
  route("brain", {
    title: "分身的大脑",
    visit: ["#/brain"],
    desktop: brain((pages) => pages.viewBrain()),
    phone: brain((pages) => pages.viewBrain()),
  }),
  route("nodes", {
    title: "设备与节点",
    visit: ["#/nodes"],
    desktop: devices((pages) => pages.viewAccountDevices()),
    phone: devices((pages) => pages.mAccountDevices()),
  }),
  route("devices", {
    title: "设备与节点",
    visit: ["#/devices"],
    desktop: devices((pages) => pages.viewAccountDevices()),
    phone: devices((pages) => pages.mAccountDevices()),
  }),
  route("usage/=range?", {
    title: "成本中心",
    visit: ["#/usage", "#/usage/7d"],
    desktop: billing((pages, { range }) => pages.viewUsage(range)),
    phone: billing((pages) => pages.mMeDetailUsage()),
  }),
  route("brivora-bill", {
    title: "账单",
    visit: ["#/brivora-bill"],
    desktop: billing((pages) => pages.viewBvBill()),
    phone: billing((pages) => pages.viewBvBill()),
  }),
  route("changelog", {
    title: "更新日志",
    visit: ["#/changelog"],
    desktop: settings((pages) => pages.viewChangelog()),
    phone: settings((pages) => pages.mChangelog()),
  }),
  route("data/*path?", {
    title: "文件中心",
    visit: ["#/data", "#/data/agent-workspace"],
    desktop: files((pages, { path }) => pages.viewFiles(path)),
    phone: files((pages, { path }) => pages.viewFiles(path)),
  }),
  route("files/*path?", {
    title: "文件中心",
    notices: true,
    visit: ["#/files"],
    desktop: files((pages, { path }) => pages.viewFiles(path, "workspace")),
    phone: files((pages, { path }) => pages.viewFiles(path, "workspace")),
  }),
  route("apps", { ...appsPages, visit: ["#/apps"] }),
  route("dashboard", { ...appsPages, visit: ["#/dashboard"] }),
  route("collectors/=tab?", {
    title: "连接",
    lights: "collectors",
    visit: ["#/collectors", "#/collectors/connectors"],
    desktop: connections((pages, { tab }) => pages.viewCollectors(tab)),
    phone: connections((pages, { tab }) => pages.mCollectorsList(tab)),
  }),
  route("mcollectors/=tab?", {
    title: "连接 · 数据源",
    lights: "collectors",
    visit: ["#/mcollectors", "#/mcollectors/connectors"],
    desktop: connections((pages, { tab }) => pages.viewCollectors(tab)),
    phone: connections((pages, { tab }) => pages.mCollectorsList(tab)),
  }),
  route("scenes", {
    title: "场景",
    lights: "scenes",
    visit: ["#/scenes"],
    desktop: scenes((pages) => pages.viewScenes()),
    phone: scenes((pages) => pages.viewScenes()),
  }),
  route("cron/=id?", {
    title: "定时任务",
    notices: /\?run=/,
    lights: "me",
    visit: ["#/cron", "#/cron/s1", "#/cron/s1?run=r-20261222-2140"],
    desktop: scheduled((pages, { id }) => pages.viewCron(id)),
    phone: scheduled((pages, { id }) => pages.mCron(id)),
  }),
  route("skills/=tab?", {
    title: "技能",
    visit: ["#/skills", "#/skills/discover", "#/skills/sources"],
    desktop: skills((pages, { tab }) => pages.viewSkills(tab)),
    phone: skills((pages, { tab }) => pages.viewSkills(tab)),
  }),
  route("mskills/=tab?", {
    title: "技能",
    visit: ["#/mskills"],
    desktop: skills((pages, { tab }) => pages.viewSkills(tab)),
    phone: skills((pages, { tab }) => pages.viewSkills(tab)),
  }),
  route("", {
    title: "聊天",
    lights: chatLights,
    visit: ["#/"],
    // Leaves the same state as `#/chat` without a key, but the pattern has no parameter, so the
    // peer is fixed. A conversation opened earlier is therefore not restored at the bare address.
    enter: () => Object.assign(chat, { _a2aView: "chat", _a2aPeer: VOZUD }),
    desktop: viewFriends,
    phone: mChat,
  }),
  // Any other address opens the owner's own conversation and lights nothing.
  route("*any?", {
    title: "聊天",
    visit: ["#/nowhere"],
    // This route must stay last. Its pattern takes whatever is left and it has a page for both
    // layouts, so a route placed after it would never be reached. The state is reset in full,
    // because the address before may have left the view at "contacts" or "agent".
    enter: () => Object.assign(chat, { _a2aView: "chat", _a2aPeer: VOZUD }),
    desktop: viewFriends,
    phone: mChat,
  }),
];
