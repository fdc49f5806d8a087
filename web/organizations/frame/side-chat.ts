// The owner's own conversation about an organization, beside the organization's page: the panel once more, in a frame at
// the right edge. Nothing here ever moves or reloads the organization's page, which would lose what is being edited there.

import { PANEL_PAGE } from "../../core/address";
import { type Exposed, expose } from "../../core/by-name";
import { keepTyping } from "../../core/input/typing-beside";
import { isMobileMode, organizationChatURL, organizationPopoutID } from "../../core/layout";
import { element, html } from "../../core/markup";
import { $view } from "../../core/page";
import { mTabbar } from "../../core/page-parts/phone-frame";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { LANG } from "../../core/words/labels";
import { type OrgView, organizationIsActive, organizations } from "../state";

/** At the panel's width the page has the phone's layout. */
const organizationChatPanelURL = (id: string): string => `${PANEL_PAGE}${organizationChatURL(id, true)}`;

/** On the phone it covers the page, and a step back leads to that. */
let cover: Layer | undefined;

/** Opens the conversation beside the page, or shows it again; false when the view is gone. */
export function organizationOpenChat(view: OrgView): boolean {
  if (!organizationIsActive(view)) return false;
  if (view.chatPanel?.isConnected) {
    view.chatPanel.hidden = false;
    return true;
  }
  const name = view.connection?.organization.name;
  // In an office window there is no other page to go to.
  const whole =
    !view.popout &&
    html`<a class="btn quiet" href="${organizationChatURL(view.id)}" title="在完整的对话页打开（会离开组织页面）" data-organization-chat>${LANG === "en" ? "Full page" : "展开"}</a>`;
  const panel = element(html`<aside id="org-chat-panel" class="org-chat-panel" aria-label="询问我的 Agent">
    <header><b>询问我的 Agent</b><small><span data-no-i18n>${name}</span><span> · 对话只保存在个人侧</span></small>${whole}
      <button type="button" class="icon-btn" aria-label="关闭对话，回到组织页面" onclick="${on.organizationCloseChat()}">×</button></header>
    <iframe class="org-chat-frame" title="询问我的 Agent · ${name}" src="${organizationChatPanelURL(view.id)}"></iframe></aside>`);
  const frame = panel.querySelector("iframe")!;
  frame.addEventListener("load", () => settleIn(frame));
  panel.addEventListener("keydown", closeByEscape);
  view.host.append(panel);
  view.chatPanel = panel;
  if (isMobileMode())
    cover = openLayer({ element: panel, close: organizationCloseChat, modal: false, history: true });
  return true;
}

/** The conversation's own ways back would open the organization in here. */
function settleIn(frame: HTMLIFrameElement): void {
  const page = frame.contentDocument;
  if (!page || page.getElementById("org-chat-panel-style")) return;
  const style = page.createElement("style");
  style.id = "org-chat-panel-style";
  style.textContent = ".m-top, .org-bar a { display: none !important }";
  page.head.append(style);
  page.addEventListener("keydown", closeByEscape);
  keepTyping(page);
  if (!isMobileMode()) awaitComposer(frame, page);
}

/** Whoever has asked for the conversation writes in it next. On the phone that takes a tap, which brings the keyboard. */
function awaitComposer(frame: HTMLIFrameElement, page: Document): void {
  const appears = new MutationObserver(() => {
    const composer = page.querySelector("textarea");
    if (!composer) return;
    appears.disconnect();
    if (document.activeElement === frame && page.activeElement === page.body) composer.focus();
  });
  appears.observe(page.body, { childList: true, subtree: true });
}

/** Unless it closes something in the conversation. */
function closeByEscape(event: KeyboardEvent): void {
  // Some input methods report their keys only by the code 229.
  const isComposing = event.isComposing || event.keyCode === 229;
  if (event.key === "Escape" && !event.defaultPrevented && !isComposing) organizationCloseChat();
}

export function organizationCloseChat(): void {
  const view = organizations._organizationView;
  if (!view?.chatPanel) return;
  view.chatPanel.remove();
  view.chatPanel = null;
  cover?.close();
  cover = undefined;
  view.frame?.focus();
}

/** For links to the conversation: opens it at the side, unless the owner wants it in another tab or there is no page. */
export function organizationChatClick(event: MouseEvent): boolean {
  const view = organizations._organizationView;
  const elsewhere = event.metaKey || event.ctrlKey || event.shiftKey || event.button === 1;
  if (elsewhere || !view || !organizationOpenChat(view)) return true;
  event.preventDefault();
  view.chatPanel?.querySelector("iframe")?.focus();
  return false;
}

/** The window has become narrow or wide: the shell around the page follows, the page stays. */
function organizationResizeShell(): void {
  const view = organizations._organizationView;
  if (organizationPopoutID() || !view || !organizationIsActive(view)) return;
  const shell = $view();
  const phone = isMobileMode();
  document.documentElement.classList.toggle("m", phone);
  shell.classList.add("org-responsive-shell");
  view.responsiveShell = shell;
  // A view that began on the phone has the phone's frame around it.
  if (phone && view.host === shell && !view.responsiveTabs) {
    view.responsiveTabs = element(html`<div id="org-responsive-tabs">${mTabbar("organizations")}</div>`);
    shell.after(view.responsiveTabs);
  }
  for (const link of view.host.querySelectorAll<HTMLAnchorElement>("a[data-organization-chat]"))
    link.href = organizationChatURL(view.id);
}

export const on = expose({
  organizationChatClick,
  organizationCloseChat,
  organizationResizeShell,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
