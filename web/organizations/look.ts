// What the pages about organizations are made of, in both layouts.

import { mIcon } from "../core/drawing/icons";
import { drawChanged, html, type Markup, type Part } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { pageFrame } from "../core/page-parts/pages";
import { ORGANIZATION_LIST } from "./addresses";
import { on as joining } from "./join";
import type { OrgConnection } from "./records";

export const organizationIcon = (): Markup => mIcon("organization");

const pageHTML = (frame: Markup): Markup => html`<div class="page org-page">${frame}</div>`;

export const ABOUT = "同一个个人 Agent，连接不同组织。每份任职都有独立的岗位与上下文。";

/** The page about all organizations. Only one of its buttons is filled: `joins` says whether that is the one in the head. */
export const listPage = (soft: string, body: Part, joins = true): Markup =>
  pageHTML(
    pageFrame(
      {
        title: "我的组织",
        soft,
        above: html`<small>QUAZEL · 组织</small>`,
        actions: btn("＋ 加入组织", joining.organizationOpenJoin(), joins ? "main" : "plain"),
      },
      body,
    ),
  );

/**
 * The page of one organization. Its content changes with how the organization can be reached; the rest stays. It has no
 * name of its own until its `connection` is known.
 */
export const detailPage = (connection: OrgConnection | undefined, content: Markup): Markup =>
  pageHTML(
    pageFrame(
      {
        title: connection?.organization.name ?? "组织",
        own: connection !== undefined,
        soft: html`<span data-no-i18n>${connection?.endpoint}</span>`,
        above: html`<a href="${ORGANIZATION_LIST}">← 我的组织</a>`,
      },
      html`<div id="org-content">${content}</div><div id="org-leave-slot"></div>`,
    ),
  );

/** Shows something else there. An organization that is open has the whole height, and a toolbar in place of the page's head. */
export function showInPage(place: Element, markup: Markup, isOpen = false): void {
  place.closest(".org-page")!.classList.toggle("opened", isOpen);
  drawChanged(place, markup);
}

interface StateOptions {
  /** In a word or two, what kind of state it is. */
  readonly label: string;
  readonly title: Part;
  readonly text: Part;
  readonly note?: Part;
  readonly actions?: Part;
  /** Something went wrong: it is read out at once. */
  readonly failed?: boolean;
}

/** Stands in the place of an organization that can't be shown now. */
export const stateHTML = ({ label, title, text, note, actions, failed }: StateOptions): Markup =>
  html`<div class="org-state ${failed && "failed"}" ${failed && html`role="alert"`}><small>${label}</small><h2>${title}</h2><p>${text}</p>${!!note && html`<p>${note}</p>`}${!!actions && html`<div class="btns">${actions}</div>`}</div>`;

/** Something is open that the owner can go on with. */
export const noticeHTML = (title: Part, text: Part, control: Markup): Markup =>
  html`<section class="org-notice"><div><b>${title}</b><p>${text}</p></div>${control}</section>`;

export const workingHTML = (word: string): Markup => html`<p class="spin" role="status">${word}</p>`;
