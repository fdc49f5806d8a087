// Looking for a new version before anybody has signed in: an old one may be what keeps the owner out.

import { draw, html, type Markup } from "../../core/markup";
import { fit } from "../../core/shape";
import { DOWNLOAD_PAGE } from "../../core/site";
import { ask, Refused } from "../request";
import { updShell, updShellActionHTML, updShellShow } from "../update-host";
import { UPDATE, type UpdateCheckResult, updTarget } from "../update-records";
import { $ } from "./page";

const LIMIT_MS = 20_000;
let isChecking = false;

export async function checkForUpdate(): Promise<void> {
  if (isChecking) return;
  isChecking = true;
  const box = $("updBox");
  draw(box, html`<p>正在检查更新…</p>`);
  try {
    const result = fit(UPDATE, await ask("/api/update/check?force=1", { ms: LIMIT_MS }));
    updShellShow(result, true);
    draw(box, result.has_update ? updateHTML(result) : upToDateHTML(result));
  } catch (failure) {
    draw(box, html`<p class="err">${failure instanceof Refused ? failure.message : "网络不通"}</p>`);
  } finally {
    isChecking = false;
  }
}

const upToDateHTML = ({ dev_build, current, latest }: UpdateCheckResult): Markup =>
  dev_build
    ? html`<p>开发构建（${current || "dev"}），不参与升级 · 线上最新 <b>v${latest || "?"}</b></p>`
    : html`<p>已是最新版本 <b>v${current}</b></p>`;

const updateHTML = (result: UpdateCheckResult): Markup =>
  html`<h2>发现新版本 v${updTarget(result)}${result.channel === "beta" && " · 尝鲜"}</h2>${howHTML(result)}`;

/** What to do depends on how this installation came to be; a host that can update does it itself. */
function howHTML(result: UpdateCheckResult): Markup {
  if (updShell()) return html`<div class="upd-shell">${updShellActionHTML(result, true)}</div>`;
  if (result.form === "desktop")
    return html`<p>桌面版会在后台把新版下载好；想马上装：点系统托盘（Windows）或菜单栏（macOS）的澄枢图标 →「检查更新…」。</p>`;
  if (result.form === "skill")
    return html`<p>跟你的 AI 助手说一句「帮我升级澄枢」就行；也可以自己跑：<code>python3 ~/.agents/skills/quazel/self-update.py</code>（Windows 上把 python3 换成 python）。</p>`;
  return html`<p>到官网 <b>${new URL(DOWNLOAD_PAGE).host}</b> 下载新版，下完覆盖原来那份可执行文件，再重启澄枢。</p>`;
}
