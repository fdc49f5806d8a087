// Why a message wasn't sent. Every conversation says it the same way: a line under the message with the reason, a way
// to try again, and a short list of what the owner can check.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { element, html, type Markup } from "../../core/markup";
import type { ApiError } from "../../core/requests/daemon";
import { isRecord } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { trunc } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { chatAttOpts } from "./limits";

type FailKind = "offline" | "pc-offline" | "network" | "too-big" | "no-perm" | "other";

const CHAT_FAIL_REASON: Record<FailKind, string> = {
  offline: "网络断开了",
  "pc-offline": "澄枢所在的电脑不在线",
  network: "连不上澄枢",
  "too-big": "附件太大",
  "no-perm": "现在不能在这里发言",
  other: "",
};

const NO_ANSWER = /failed to fetch|load failed|network/i;
const TOO_BIG = /过大|太大|超过.*MB/;

/** What kind of failure a send ended with. */
export function chatFailKind(failure?: unknown): FailKind {
  const { status, tunnelOffline } = (isRecord(failure) ? failure : {}) as Partial<ApiError>;
  const message = failure ? messageOf(failure) : "";
  if (!navigator.onLine) return "offline";
  if (tunnelOffline) return "pc-offline";
  if (!status && (failure instanceof TypeError || NO_ANSWER.test(message))) return "network";
  if (status === 413 || TOO_BIG.test(message)) return "too-big";
  if (status === 403 || status === 404) return "no-perm";
  return "other";
}

/** The reason in words; "" for a failure of no known kind. */
export const reasonOf = (kind: string): string =>
  Object.hasOwn(CHAT_FAIL_REASON, kind) ? t(CHAT_FAIL_REASON[kind as FailKind]) : "";

const SHOWN_MESSAGE = 40;

interface FailRow {
  /** It is being sent again right now. */
  readonly busy?: boolean;
  /** Stands after the buttons. */
  readonly more?: Markup;
  /** Stands in place of the reason. */
  readonly hint?: Markup;
}

/** The line under a message that failed. `retry` is what its "重试" runs, with the button as `this`. */
export function chatFailHTML(
  kind: string,
  retry: Markup | null,
  message = "",
  { busy, more, hint }: FailRow = {},
): Markup {
  const reason = reasonOf(kind) || trunc(message, SHOWN_MESSAGE);
  const failed = reason ? t("发送失败：{message}", { message: reason }) : t("发送失败");
  const words = kind === "unread" ? t("不知道送到没有") : failed;
  return html`<div class="chat-fail" data-kind="${kind}" onclick="event.stopPropagation()">${hint ?? html`${icon("warn")}<span data-no-i18n>${words}</span>`}<div>${
    retry &&
    html`<button type="button" class="chat-fail-retry" onclick="${retry}"${busy && html` disabled`}>${retryLabel(!!busy)}</button>`
  }<button type="button" aria-expanded="false" onclick="${on.chatFailHelp(theElement)}">查原因</button>${more}</div></div>`;
}

/** Unfolds what the owner can check, or folds it again. */
function chatFailHelp(button: HTMLElement): void {
  const row = button.closest<HTMLElement>(".chat-fail");
  if (!row) return;
  const open = row.nextElementSibling?.matches(".chat-fail-help") ? row.nextElementSibling : null;
  button.textContent = open ? "查原因" : "收起";
  button.ariaExpanded = String(!open);
  if (open) open.remove();
  else row.after(element(chatFailHelpHTML(navigator.onLine ? row.dataset.kind! : "offline")));
}

function chatFailHelpHTML(kind: string): Markup {
  const limit = chatAttOpts("g:").maxBytes / 1024 / 1024;
  const checks: [title: string, explanation: string, ...kinds: string[]][] = [
    [
      "网络是否正常",
      kind === "offline"
        ? "这台设备现在没联网：检查 Wi-Fi 或手机流量，恢复后点「重试」"
        : "打开别的网页试试；在用 VPN 或公司网络的，换个网络再试",
      "offline",
      "network",
    ],
    ["澄枢程序是否开着", "手机连的是电脑上的澄枢时，那台电脑要开机、澄枢在运行", "pc-offline"],
    [
      "附件是不是太大",
      t("群聊和好友单聊每个附件最大 {limit}MB，大文件可以压缩或分开发", { limit }),
      "too-big",
    ],
    ["还能不能在这里发言", "可能已被移出群，或群已解散", "no-perm"],
  ];
  const items = checks.map(([title, explanation, ...kinds]) => {
    const likely = kinds.includes(kind);
    return html`<li><b class="${likely && "probable"}">${title}</b>${likely && html`<b class="probable">（很可能是这个）</b>`}<p>${explanation}</p></li>`;
  });
  return html`<div class="chat-fail-help"><p>可以按这几步自查</p><ol>${items}</ol><p>都没问题还发不出去，点「重试」；一直不行就到「发现 → 系统反馈」说一声</p></div>`;
}

const retryLabel = (busy: boolean) => (busy ? "重发中…" : "重试");

/** Shows on a "重试" button that the message is being sent again. */
export function chatFailBusy(button: HTMLButtonElement | null | undefined, busy: boolean): void {
  if (!button) return;
  button.disabled = busy;
  button.textContent = retryLabel(busy);
}

export const on = expose({ chatFailHelp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
