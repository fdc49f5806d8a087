// The Vozud at work on a publication: a dialog with what it writes down while it goes on, and how it ended. Closing it
// leaves the work alone.

import { btn, cross, leaves } from "../../core/buttons";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { drawLog, LOG, logRows } from "../../core/inspect/log-drawer";
import { t } from "../../core/labels";
import { draw, html, type Markup } from "../../core/markup";
import { every } from "../../core/page";
import { fit } from "../../core/shape";
import { openBox } from "../../core/surfaces/dialogs";
import type { ShareOutcome } from "./records";

const LOG_EVERY_MS = 1200;

export interface Progress {
  isOpen(): boolean;
  /** Shows how it ended, with the log up to its last line. */
  end(outcome: ShareOutcome): Promise<void>;
}

let shareProgressClose = (): void => {};

/** `withMock` is false when no sample data and no new pictures are made. Only one of these dialogs is open. */
export function shareProgressOpen(name: string, withMock?: boolean): Progress {
  shareProgressClose();
  const says =
    withMock === false
      ? "分身自助中：体检个人数据 → 补全详情 → 上架广场…（跳过造数据与截图，会快很多）"
      : "分身自助中：体检个人数据 → 造示例数据 → 给界面截图 → 上架广场…（约需一到三分钟，可以关掉这个窗口，上架会在后台继续）";
  const content = html`<h2 class="ui-modal-head"><span class="share-prog-title">↑ 正在上架「<span data-no-i18n>${name}</span>」</span>${cross(on.shareClose())}</h2>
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
  const refresh = async () => {
    if (!log.isConnected) return stop();
    const reply = await api(`/api/logs?channel=${encodeURIComponent(`share-${name}`)}`).catch(() => null);
    if (reply) drawLog(log, logRows(fit(LOG, reply), "分身启动中…"));
  };
  const stop = every(LOG_EVERY_MS, refresh);
  refresh();

  return {
    isOpen: () => box.isConnected,
    async end(outcome) {
      stop();
      await refresh();
      const done = isDone(outcome);
      box.classList.add("ended", done ? "fine" : "failed");
      draw(part(".share-prog-title"), html`${done ? "✅ 已上架到应用广场" : "❌ 上架失败"}`);
      draw(part(".share-prog-says"), done ? successHTML(outcome) : failureHTML(outcome));
      const market = done && btn("去应用广场看看", "#/discover", "main");
      draw(
        part(".ui-modal-foot"),
        html`${btn("关闭", on.shareClose(), "plain", undefined, leaves)}${market}`,
      );
    },
  };
}

const successHTML = ({ warning }: ShareOutcome): Markup =>
  html`${warning || "封面是分身用示例数据给你应用界面截的真图。别人现在能在「发现 → 应用广场」看到并安装它。"}`;

const failureHTML = (outcome: ShareOutcome): Markup => html`<b>${whyNot(outcome)}</b>`;

export const isDone = ({ ok, published }: ShareOutcome): boolean => ok || published;
export const whyNot = ({ error }: ShareOutcome): string => error || t("分身未能完成分享");

const shareClose = (): void => shareProgressClose();

const on = expose({ shareClose });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
