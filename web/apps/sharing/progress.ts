// The Vozud at work on a publication: a dialog with what it writes down while it goes on, and how it ended. Closing it
// leaves the work alone.

import { type Exposed, expose } from "../../core/by-name";
import { drawLog, LOG, logRows } from "../../core/inspect/log-drawer";
import { draw, html } from "../../core/markup";
import { every } from "../../core/page";
import { btn, cross, leaves } from "../../core/page-parts/buttons";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { openBox } from "../../core/surfaces/dialogs";
import { t } from "../../core/words/labels";
import { titleKnownOf } from "../state";

const LOG_EVERY_MS = 1200;

export interface Progress {
  /** Shows how it ended, with the log up to its last line; false when the dialog is closed. */
  end(isDone: boolean, says: string): boolean;
}

let shareProgressClose = (): void => {};

/** `withMock` is false when no sample data and no new pictures are made. Only one of these dialogs is open. */
export function shareProgressOpen(name: string, withMock?: boolean): Progress {
  shareProgressClose();
  const says =
    withMock === false
      ? "分身自助中：体检个人数据 → 补全详情 → 上架广场…（跳过造数据与截图，会快很多）"
      : "分身自助中：体检个人数据 → 造示例数据 → 给界面截图 → 上架广场…（约需一到三分钟，可以关掉这个窗口，上架会在后台继续）";
  const content = html`<h2 class="ui-modal-head"><span class="share-prog-title">↑ 正在上架「<span data-no-i18n>${titleKnownOf(name)}</span>」</span>${cross(on.shareClose())}</h2>
    <div class="share-prog-bar"></div><p class="share-prog-says" role="status">${says}</p>
    <div id="share-prog-log" tabindex="0"><p>连接分身输出…</p></div><div class="ui-modal-foot"></div>`;
  const { box, close } = openBox(t("上架到应用广场"), content, {
    look: "wide share-prog",
    marks: html`id="share-prog-mask"`,
    stays: true,
  });
  shareProgressClose = close;

  const part = (selector: string) => box.querySelector(selector)!;
  const log = part("#share-prog-log");
  let isOver = false;
  const refresh = async () => {
    if (!log.isConnected) return stop();
    const reply = await api(`/api/logs?channel=${encodeURIComponent(`share-${name}`)}`).catch(() => null);
    if (reply) drawLog(log, logRows(fit(LOG, reply), isOver ? undefined : "分身启动中…"));
  };
  const stop = every(LOG_EVERY_MS, refresh);
  refresh();

  const finish = (isDone: boolean, says: string) => {
    stop();
    isOver = true;
    refresh();
    box.classList.add("ended", isDone ? "fine" : "failed");
    draw(part(".share-prog-title"), html`${isDone ? "✅ 已上架到应用广场" : "❌ 上架失败"}`);
    draw(part(".share-prog-says"), isDone ? html`${says || PUBLISHED}` : html`<b>${says}</b>`);
    const market = isDone && btn("去应用广场看看", "#/discover", "main");
    draw(part(".ui-modal-foot"), html`${btn("关闭", on.shareClose(), "plain", undefined, leaves)}${market}`);
  };
  return {
    end(isDone, says) {
      if (box.isConnected) finish(isDone, says);
      return box.isConnected;
    },
  };
}

const PUBLISHED = "封面是分身用示例数据给你应用界面截的真图。别人现在能在「发现 → 应用广场」看到并安装它。";

const shareClose = (): void => shareProgressClose();

const on = expose({ shareClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
