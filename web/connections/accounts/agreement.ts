// The agreement on reading the WeChat of this computer. The owner accepts it once, before the first connection.

import { type Exposed, expose } from "../../core/by-name";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { theTick } from "../../core/page-parts/forms";
import { api } from "../../core/requests/daemon";
import { deed, hasBegun } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { type Dialog, openDialog, openNow } from "./frame";
import { errorLine, spinner } from "./look";

/**
 * One address serves both ways: `hasAgreed` reads from it whether the owner has agreed, and
 * `cxConsentGo` posts an empty object to it to record that they do.
 */
const ADDRESS = "/api/connectors/wechat/consent";

// stays Chinese: a contract
const WX_CONSENT_TITLE = "《微信本地辅助工具使用授权及免责协议》";

interface Clauses {
  /**
   * An empty heading turns the clause into plain paragraphs, without a section or numbering; the
   * introduction is shown that way.
   */
  readonly heading: string;
  /** What the owner must not miss. */
  readonly core?: boolean;
  readonly items: readonly string[];
}

// stays Chinese: a contract
const WX_CONSENT: readonly Clauses[] = [
  {
    heading: "",
    items: [
      "欢迎使用澄枢的微信本地连接。开启之前，请仔细阅读下面的条款；只有在你全部理解并同意之后，才能开启这项功能。",
    ],
  },
  {
    heading: "第一条 工具性质与技术原理",
    items: [
      "本工具是在你自己的电脑上运行的非官方辅助工具，与腾讯公司、微信没有任何隶属、合作或授权关系。",
      "数据只在你自己的电脑上处理。澄枢不会把微信里的任何内容上传到自己的服务器，也不收集、存储或留存你的个人信息。",
      "本工具的目的，是用本地的方式让 AI 辅助回复和消息整理更方便。",
    ],
  },
  {
    heading: "第二条 你的权利与义务",
    items: [
      "你是当前登录的微信账号的合法持有人，有权授权在该账号内进行的操作。",
      "为了辅助回复，本工具需要读取本机的微信数据，包括联系人、群聊、聊天记录等。",
      "本工具仅限个人日常使用，不得用于群控、批量营销、发送垃圾信息、自动添加好友，或其他商业及违规用途。",
    ],
  },
  {
    heading: "第三条 风险提示与免责",
    core: true,
    items: [
      "使用非腾讯官方提供的辅助工具，可能违反《微信软件许可及服务协议》。腾讯有权对账号作出警告、限制功能直至永久封禁等处理。",
      "由此产生的一切后果，包括账号受限、封禁、数据丢失、服务中断，均由你自行承担，澄枢的开发者不承担任何责任。",
      "因你自己的电脑存在安全问题而造成的信息泄露，与澄枢的开发者无关。",
    ],
  },
  {
    heading: "第四条 协议生效",
    items: [
      "点击「同意并连接」，即表示你已完整阅读、理解并接受本协议的全部内容。",
      "如果不同意，请点击「拒绝」。你将无法使用这项功能，但澄枢的其他基本功能不受影响。",
    ],
  },
];

function cxConsentHTML(): Markup {
  const section = ({ heading, core, items }: Clauses) =>
    heading
      ? html`<section class="${core && "core"}"><h3>${heading}</h3><ol>${items.map((item) => html`<li>${item}</li>`)}</ol></section>`
      : html`${items.map((item) => html`<p>${item}</p>`)}`;
  return html`<div class="cx-agreement" tabindex="0" role="region" aria-label="${WX_CONSENT_TITLE}" data-no-i18n>${WX_CONSENT.map(section)}</div>`;
}

/**
 * Failures are left to the caller. The gate turns a rejection into false, while `cxConsentGo`
 * hands this function to `hasBegun` to find out whether a consent was recorded after all.
 */
const hasAgreed = async (): Promise<boolean> => fit({ agreed: false }, await api(ADDRESS)).agreed;

/**
 * The agreement now on the screen, if there is one. The object also serves as a token: after
 * waiting, `cxConsentGo` compares it with the one it started from.
 */
let asked:
  | { readonly dialog: Dialog; readonly face: Markup; readonly agreed: () => Promise<void> }
  | undefined;

/** Goes on at once when the owner has agreed before, and otherwise when they do. */
export async function cxWeChatConsentGate(face: Markup, agreed: () => Promise<void>): Promise<void> {
  // The page and the open dialog are noted before the request. If either has changed when the
  // answer arrives, the gate neither asks nor goes on, so a late answer can't cover what the owner
  // has turned to since.
  const alive = viewGuard();
  const before = openNow();
  // A reading that fails counts as not agreed: the owner is asked once more rather than let
  // through.
  const isAgreed = await hasAgreed().catch(() => false);
  if (openNow() !== before || !alive()) return;
  if (isAgreed) return agreed();
  const dialog = openDialog({
    ended() {
      asked = undefined;
    },
  });
  // Has to be set before drawing, because `drawAgreement` takes the dialog and the face from it.
  asked = { dialog, face, agreed };
  drawAgreement();
}

const box = () => document.getElementById("cx-agreed") as HTMLInputElement;
const button = () => document.getElementById("cx-agree") as HTMLButtonElement;

function drawAgreement(busy = false): void {
  const { dialog, face } = asked!;
  dialog.draw({
    title: WX_CONSENT_TITLE,
    face,
    wide: true,
    body: html`<p>请务必仔细阅读，勾选同意后方可继续连接</p>${cxConsentHTML()}
      <label class="cx-agreed"><input type="checkbox" id="cx-agreed" onchange="${on.cxConsentCheck(theTick)}"><span>我已仔细阅读并同意${WX_CONSENT_TITLE}</span></label><div id="cx-agree-error"></div>`,
    foot: html`${btn("拒绝", on.cxConsentRefuse())}${btn(html`${busy && spinner}同意并连接`, on.cxConsentGo(), "main", undefined, html`id="cx-agree" data-for-good`)}`,
  });
  // The markup doesn't say whether the box is ticked, so the button follows the box as it stands
  // after drawing. At first it is unticked and the button is off; while the request runs both are
  // off, ticked or not.
  box().disabled = busy;
  button().disabled = busy || !box().checked;
}

function cxConsentCheck(isTicked: boolean): void {
  button().disabled = !isTicked;
}

async function cxConsentGo(): Promise<void> {
  // Held in a local, because the end of the dialog clears `asked` and `agreed` is still needed
  // after that.
  const mine = asked;
  if (!mine || !box().checked) return;
  // The error is drawn into its own place, apart from the dialog's markup, so the one from the
  // last try is taken away here.
  draw(document.getElementById("cx-agree-error")!, nothing);
  drawAgreement(true);
  const done = await deed("没记上", (send) => send(ADDRESS, "POST", {}), {
    at(why) {
      // False says that nothing was shown here, because this dialog has ended or another has taken
      // its place.
      if (asked !== mine) return false;
      // Lifts the busy state first and writes the reason afterwards, into the dialog as it was
      // just drawn.
      drawAgreement();
      draw(document.getElementById("cx-agree-error")!, errorLine(why));
      return true;
    },
    look: hasBegun(hasAgreed),
  });
  // A recorded consent alone isn't enough to go on: whoever closed the dialog in the meantime
  // doesn't get a connection they turned away from.
  if (!done || asked !== mine) return;
  // Closed before going on, so that whatever `agreed` opens, or remembers as the open dialog,
  // isn't this one.
  mine.dialog.close();
  await mine.agreed();
}

function cxConsentRefuse(): void {
  asked?.dialog.close();
  toast(t("未连接微信"));
}

/**
 * The markup above uses `on` only when it is drawn, which is after this line has run.
 */
const on = expose({ cxConsentCheck, cxConsentGo, cxConsentRefuse });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
