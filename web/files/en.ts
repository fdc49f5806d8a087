// English of files: the viewer and its previews.

import type { Rule } from "../core/dictionary-types";

/**
 * The Chinese text is the key, so a text reworded where it is shown needs the same change here,
 * down to full-width brackets and the minus sign in “缩小（⌘/Ctrl −）”. “载入失败：” ends in a space in
 * English because the reason follows and a plain colon, unlike the full-width one, brings no gap.
 * Entries in lower case, such as the one for 画不出来, read as the rest of a sentence and not as one
 * of their own.
 */
export const en: Record<string, string> = {
  文件: "File",
  下载: "Download",
  分享长图: "Share picture",
  最大化: "Maximize",
  还原: "Restore",
  全屏: "Full screen",
  退出全屏: "Leave full screen",
  上一张: "Previous picture",
  下一张: "Next picture",
  "缩小（⌘/Ctrl −）": "Zoom out (⌘/Ctrl −)",
  "回到原大（⌘/Ctrl 0）": "Back to 100% (⌘/Ctrl 0)",
  "放大（⌘/Ctrl +）": "Zoom in (⌘/Ctrl +)",
  网页: "Web page",
  "要打印整份文件，请先下载": "Download the file to print all of it",

  文件中心: "Files",
  "📂 文件中心": "📂 Files",
  数据目录: "Data",
  常用文件夹: "Places",
  知识库: "Wiki",
  "AI 工作区": "AI workspace",
  文件夹: "Folder",
  空文件夹: "This folder is empty",
  "载入失败：": "Couldn't load: ",

  分享: "Share",
  署名: "Signature",
  "还没设置名字，长图上署不了名": "Set your name first to sign the picture",
  "没能读到你的名字，这次署不了名": "Your name couldn't be read, so this picture stays unsigned",
  点一下在长图顶部署上你的名字: "Put your name at the top of the picture",
  这份内容由澄枢分身整理: "Put together by a Quazel Vozud",
  扫码下载澄枢: "Scan to get Quazel",
  样式取不到: "the panel's look couldn't be read",
  画不出来: "the browser can't draw this document",
  导出失败: "this document is too long for a picture",
  没截成: "The app couldn't take the picture",

  打不开: "Can't be opened",
  "有密码，下载后打开": "It has a password: download it to open it",
  这里有图表: "There is a chart here",
  这里有图片: "There is a picture here",
  这里有视频: "There is a video here",
  批注: "Comment",
  "〔图片，见原文件〕": "[Picture: see the file itself]",
  "〔图表，见原文件〕": "[Chart: see the file itself]",
  "〔表格，见原文件〕": "[Table: see the file itself]",
  "〔公式，见原文件〕": "[Formula: see the file itself]",
  "这个格式这里放不了，下载后用播放器打开":
    "This format can't be played here; download it and open it in a player",
  "这里只有声音；如果有画面，下载后用播放器看":
    "Only the sound is here; if there is a picture, download it and open it in a player",
  "老版 Word（.doc）暂不能预览，下载后用 Word / WPS 打开；另存为 .docx 就能在这里直接看":
    "Files of older Word versions (.doc) can't be shown here. Download it and open it in Word, or save it as .docx to see it here.",
  这一页是空的: "This sheet is empty",
  图表和图片不在这里: "Charts and pictures aren't shown here",
  没有幻灯片: "No slides",

  播放: "Play",
  暂停: "Pause",
  播放控制: "Player",
  静音: "Mute",
  取消静音: "Unmute",
  "后退 15 秒": "Back 15 seconds",
  "前进 15 秒": "Forward 15 seconds",
  进度: "Progress",
};

/**
 * For texts with a name, a size or a number in them; $1 and $2 carry these over as they are.
 * “文件较大（20.0 MB），下载后查看” becomes “This file is large (20.0 MB): download it to see it”. The
 * patterns for 行 with 列 and for 行 alone can't both match, since each has to reach the end of the
 * text, so their order doesn't matter. 页 are slides here.
 */
export const rules: readonly Rule[] = [
  [
    /^长图顶部写着「(.+)的澄枢分身」，点一下去掉$/,
    "The picture says “$1's Quazel Vozud” at the top; click to take it off",
  ],
  [/^(.*)的澄枢分身$/, "$1's Quazel Vozud"],
  [/^没生成出来：(.+)$/, "The picture couldn't be made: $1"],
  [/^已下载 (.+)$/, "Downloaded $1"],
  [/^中间 (.+) 未显示$/, "$1 in between left out"],
  [/^文件较大（(.+)），下载后查看$/, "This file is large ($1): download it to see it"],
  [/^只显示前 (\d+) 行、(\d+) 列$/, "Only the first $1 rows and $2 columns are shown"],
  [/^只显示前 (\d+) 行$/, "Only the first $1 rows are shown"],
  [/^只显示前 (\d+) 页$/, "Only the first $1 slides are shown"],
];
