// The owner's homepage as visitors see it, at /u: the card, the apps and the posts that are public, or that it isn't
// public yet. The owner always sees it.

import type { Homepage } from "../../web/settings/homepage";
import type { StrangerChat } from "../../web/settings/stranger-chat";
import { signedIn } from "../account/session";
import { apps, owner } from "../cast";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { xml } from "../files/office";
import { fields, get, page, post } from "../http";
import { openItems, skillCard } from "./skill-card";

/**
 * Serves the owner's homepage and its settings out of module state: the visibility setting, the
 * posts and the rules for chats with strangers. The JSON routes read or change that state in
 * place, and /u builds its HTML anew from it on each request, adding the skill card and two apps.
 * A visitor thus sees a change on the next load, with no separate step to bring the page up to
 * date.
 */
const home: Omit<Homepage, "moments" | "public_count"> = { settings: { homepage_visible_to: "public" } };

let posts = [
  { id: "p1", ts: ago({ hours: 20 }), text: "周日走了一段没走过的山路，下来时正好看见日落。", open: true },
  { id: "p2", ts: ago({ days: 4 }), text: "《山中杂记》读完了，最喜欢讲猫的那一篇。", open: true },
  { id: "p3", ts: ago({ days: 9 }), text: "搬家的箱子打了二十一个，书占了九个。", open: false },
];
onBlank(() => {
  posts = [];
});
const openPosts = () => posts.filter(({ open }) => open);

get("/api/moments", (): Homepage => ({ ...home, moments: posts, public_count: openPosts().length }));
post("/api/moments/settings", ({ body }) => {
  const { homepage_visible_to } = fields(body, { homepage_visible_to: "" });
  // Only two values are ever stored: whatever isn't "off" becomes "public", which is the word that
  // /u compares with.
  home.settings.homepage_visible_to = homepage_visible_to === "off" ? "off" : "public";
});

const strangers: StrangerChat = {
  max_turns: 10,
  rule: "",
  default_rule: "先问来意。只说主页上公开的事；问到家人、住址和钱，就说要问过主人。不替主人答应任何事。",
};
get("/api/userhome/chat/settings", () => strangers);
post("/api/userhome/chat/settings", ({ body }) =>
  Object.assign(strangers, fields(body, { max_turns: 0, rule: "" })),
);

get("/u", ({ request }) => {
  // The setting decides for strangers. A signed-in request gets the page even when it is off, and
  // content(false) then adds the line saying that nobody else sees it.
  const isOpen = home.settings.homepage_visible_to === "public";
  return page(wholePage(isOpen || signedIn(request) ? content(isOpen) : "<h1>主页还没公开</h1>"));
});

function content(isOpen: boolean): string {
  const { profile, published } = skillCard;
  // Needs both a card and its publication; otherwise the list is empty, and list() leaves out the
  // heading with it.
  const items = profile && published ? openItems(profile) : [];
  const shared = [apps.agenda, apps.album].map(({ title, about }) => ({ name: title, desc: about }));
  const list = (title: string, rows: readonly { name: string; desc: string }[]) =>
    rows.length > 0
      ? `<h2>${title}</h2><dl>${rows.map(({ name, desc }) => `<dt>${xml(name)}</dt><dd>${xml(desc)}</dd>`).join("")}</dl>`
      : "";
  // The day takes the place of a name, so that list() can set posts the way it sets skills and
  // apps.
  const said = openPosts().map(({ ts, text }) => ({ name: ts.slice(0, 10), desc: text }));
  return `${isOpen ? "" : "<p>现在只有你看得到这一页。</p>"}<h1>${xml(owner.name)}</h1>
<p>${xml(published ? (profile?.summary ?? "") : "")}</p>${list("能做的事", items)}${list("公开的应用", shared)}${list("动态", said)}`;
}

const wholePage = (body: string) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>主页 · 澄枢</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="/icon.svg">
<style>
body { max-width: 640px; margin: 0 auto; padding: 48px 24px; background: #f4f3ee; color: #333;
  font: 16px/1.6 -apple-system, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; }
h1, h2 { color: #2a6464; }
h2 { margin-top: 32px; font-size: 16px; }
dt { font-weight: 600; }
dd { margin: 0 0 12px; color: #66645b; }
</style>
${body}
</html>
`;
