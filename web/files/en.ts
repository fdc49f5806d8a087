// English of files: the viewer and its previews.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  文件: "File",
  下载: "Download",
  分享长图: "Share as picture",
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

  打不开: "This file can't be opened",
  "这个格式这里放不了，下载后用播放器打开":
    "This format can't be played here; download it and open it in a player",
  "老版 Word（.doc）暂不能预览，下载后用 Word / WPS 打开；另存为 .docx 就能在这里直接看":
    "Files of older Word versions (.doc) can't be shown here. Download it and open it in Word, or save it as .docx to see it here.",
  这一页是空的: "This sheet is empty",
  没有幻灯片: "No slides",

  播放: "Play",
  暂停: "Pause",
  播放控制: "Player",
  静音: "Mute",
  取消静音: "Unmute",
  "后退 15 秒": "Back 15 seconds",
  "前进 15 秒": "Forward 15 seconds",
  进度: "Position",
};

export const rules: readonly Rule[] = [
  [/^中间 (.+) 未显示$/, "$1 in between left out"],
  [/^文件较大（(.+)），下载后查看$/, "This file is large ($1): download it to see it"],
  [/^只显示前 (\d+) 行、(\d+) 列$/, "Only the first $1 rows and $2 columns are shown"],
  [/^只显示前 (\d+) 页$/, "Only the first $1 slides are shown"],
];
