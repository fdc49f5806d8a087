// English of home pages, those whom the owner follows, and the owner's own picture.

import type { Rule } from "../../core/dictionary-types";

/**
 * The groups follow the screens: a homepage, the feed of those who are followed, the owner's
 * picture. Keys repeat the Chinese in the code exactly, down to "…" and full-width commas, so
 * wording changed there has to be changed here too. Only fixed text belongs here; sentences with a
 * name, a number or a reason in them are matched by the rules below.
 */
export const en: Record<string, string> = {
  "正在打开 TA 的主页…": "Opening their homepage…",
  "TA 的主页现在打不开": "Their homepage can't be opened just now",
  "TA 的电脑没开，主页要等它上线": "Their computer is off. The homepage opens once it is back",
  "TA 还没发过公开动态": "They have no public posts yet",
  人脉: "Contacts",
  关注者: "Followers",
  "＋ 关注": "+ Follow",
  已关注: "Following",
  "关注中…": "Following…",
  "取消中…": "Unfollowing…",
  "已关注，TA 的新动态会出现在「关注的动态」里": "You follow them. Their new posts appear under “Following”",
  已取消关注: "You no longer follow them",
  打招呼: "Say hello",
  发消息: "Message",
  分身代发: "Posted by their Vozud",
  "关注的动态 ›": "Following ›",
  在浏览器里打开: "Open in the browser",
  "已发出，TA 通过好友申请后就能聊了": "Sent. You can talk once they accept your request",
  "已发给 TA": "Sent",

  "正在取关注的人的动态…": "Getting the posts of those you follow…",
  刷新: "Refresh",
  关注的人还没有新动态: "Nothing new from those you follow",
  其他人还没有新动态: "Nothing new from the others",
  还没关注任何人: "You don't follow anybody yet",
  "在群聊或好友会话里点头像打开 TA 的主页，点「关注」":
    "Press a picture in a group or a friend's conversation to open their homepage, then “Follow”",

  好友和群里显示的头像: "What friends and groups see",
  "好友和群友点开你的头像、看你的主页时看到的就是它":
    "Friends and group members see it beside your words and on your homepage",
  "AI 正在画，约半分钟": "AI is drawing; about half a minute",
  "正在上传…": "Uploading…",
  "正在恢复…": "Bringing it back…",
  "✨ AI 生成": "✨ Draw with AI",
  "生成中…": "Drawing…",
  上传图片: "Upload a picture",
  恢复默认: "Use the default",
  "别人要看到，你这台中心得开着远程访问": "Others can see it only while remote access is on at your center",
  "头像已生成，不满意可以再点一次": "Here is your picture. Press again for another one",
  头像已更换: "Picture changed",
  已恢复默认头像: "The default picture is back",
};

/**
 * "Ann 的主页" becomes "Ann's homepage", while the lookahead keeps the first rule off "TA 的主页", where
 * TA is no name. In "回复" the lazy group ends at the first full-width colon, so one in the quoted
 * post stays in $2. Counts arrive as strings, hence the comparison with "1". Colons differ on
 * purpose: "上传失败: " has the plain one that avatar.ts writes, and a pattern with the other kind
 * wouldn't match.
 */
export const rules: Rule[] = [
  [/^(?!.*TA 的)(.+) 的主页$/, "$1's homepage"],
  [/^回复 (.+?)：(.+)$/, "Reply to $1: $2"],
  [/^给 (.+) 发一句$/, "Write a line to $1"],
  [/^跟 (.+) 打个招呼（TA 会在「新的朋友」里看到）$/, "Say hello to $1 (they see it under “New friends”)"],
  [/^关注了 (.+) 人$/, (_, n) => `You follow ${n} ${n === "1" ? "person" : "people"}`],
  [
    /^有 (.+) 个人的主页这会儿打不开，他们的动态没取到$/,
    (_, n) =>
      `${n} ${n === "1" ? "homepage" : "homepages"} can't be opened just now; their posts are missing`,
  ],
  [/^上传失败: (.+)$/, "Couldn't upload it: $1"],
  [/^恢复失败: (.+)$/, "Couldn't bring it back: $1"],
  [/^关注的动态没读到：(.+)$/, "Couldn't read the posts of those you follow: $1"],
  [/^TA 的主页没读到：(.+)$/, "Couldn't read their homepage: $1"],
  [/^没关注「(.+)」：(.+)$/, "Couldn't follow “$1”: $2"],
  [/^没取消关注「(.+)」：(.+)$/, "Couldn't unfollow “$1”: $2"],
];
