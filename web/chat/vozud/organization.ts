// The owner's conversation inside an organization: the Vozud then also knows what the owner may read there.

import { on as nav } from "../../core/back-stack";
import { html, type Markup, nothing } from "../../core/markup";
import { face } from "../people/avatars";
import type { MainChatState } from "../records";
import { VOZUD } from "../state";
import { starterChips } from "./distillation";

type Organization = MainChatState["organization"];

/** Says which organization the conversation stands in, with the ways back. */
export function vozudOrganizationBar(organization: Organization, phone: boolean): Markup {
  if (!organization) return nothing;
  const own = phone
    ? html`href="#/chat/__vozud__" onclick="${nav.mLeave("#/chat/__vozud__")}"`
    : html`href="#/chat"`;
  return html`<div class="org-bar"><b>组织上下文 · <span data-no-i18n>${organization.name}</span></b><span>与你的个人知识一起使用 · 此处对话仅保存在个人侧</span>
    <a href="#/organizations/${encodeURIComponent(organization.id)}">返回组织</a><a ${own}>切回个人对话</a></div>`;
}

const QUESTIONS = ["我在这个组织的岗位职责是什么？", "这个组织有哪些协作制度？", "概览我能读取的共享 Wiki。"];

export function vozudOrganizationEmptyHTML(organization: Organization): Markup {
  return html`<div class="welcome">${face(VOZUD, "", { size: "big" })}
    <h2>一起了解${organization?.name ? html`<span data-no-i18n>「${organization.name}」</span>` : html`<span>这个组织</span>`}</h2>
    <p>可以询问组织制度、岗位职责和共享 Wiki。我会结合你的个人知识与当前岗位可读的资料回答。</p>
    ${starterChips(QUESTIONS)}</div>`;
}
