// Joining an organization: the owner types in where its node is, sees who answers there, and accepts with a one-time
// invitation. A request whose answer got lost may have been granted. It is kept, and only ever repeated as it was.

import { latest } from "../core/asking";
import { type Exposed, expose, theEvent } from "../core/by-name";
import { draw, html, type Markup } from "../core/markup";
import { onPageEnd } from "../core/page";
import { cross } from "../core/page-parts/buttons";
import { SECRET } from "../core/page-parts/forms";
import { redrawPage } from "../core/redraw";
import { isDefinite, query } from "../core/requests/daemon";
import { deed, Look, type Send } from "../core/requests/deed";
import { forgetWords, setAside } from "../core/requests/unsaved";
import { fit } from "../core/shape";
import { openBox } from "../core/surfaces/dialogs";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { organizationNavigate } from "./addresses";
import {
  connectionTo,
  ORG_CONNECTION,
  type OrgConnection,
  organizationError,
  organizationRequestID,
  worded,
} from "./records";
import {
  forgetJoin,
  forgetLeave,
  organizationPending,
  organizationPendingJoin,
  type PendingJoin,
  rememberJoin,
} from "./remembered";
import { organizationIsActive, organizations } from "./state";

interface Joining {
  readonly box: Element;
  readonly close: () => void;
  /** Who answered at the address that stands in the field. */
  discovery?: OrgConnection;
  /** What was sent and isn't settled. */
  pending?: PendingJoin;
  /** It was sent before this dialog opened, perhaps before a reload. */
  readonly isResumed: boolean;
}

let _organizationJoin: Joining | undefined;
const ask = latest();

/**
 * The dialog belongs to the list; from anywhere else the owner is led there first. It goes on with the request of that number,
 * which isn't settled; without one, another organization can be joined although that one doesn't answer.
 */
export function organizationOpenJoin(request = ""): void {
  const view = organizations._organizationView;
  const slot = view && organizationIsActive(view) && view.host.querySelector("#org-join-slot");
  if (!slot) return organizationNavigate("");
  if (!organizations._organizationIdentity)
    return toast("个人 Agent 身份尚未就绪，请先完成个人身份设置。", "error");
  const pending = organizationPending().joins[request];
  organizationCloseJoin();
  const { box, close } = openBox("加入一个组织", dialogHTML(pending), {
    into: slot,
    dismissed: organizationDismissJoin,
  });
  _organizationJoin = {
    box,
    close: onPageEnd(close),
    pending,
    discovery: pending && discoveryOf(pending),
    isResumed: pending !== undefined,
  };
  holdAddress(pending !== undefined);
  organizationRenderJoinDetails();
  $("org-join-url").focus();
}

/** The list then offers to go on with what isn't settled. */
function organizationDismissJoin(): void {
  const dialog = _organizationJoin;
  organizationCloseJoin();
  if (dialog?.pending) refreshList();
}

export function organizationCloseJoin(): void {
  const dialog = _organizationJoin;
  _organizationJoin = undefined;
  dialog?.close();
}

const $ = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;

const discoveryOf = ({
  url,
  organization_id,
  organization_name,
  public_key,
}: PendingJoin): OrgConnection => ({
  endpoint: url,
  organization: { id: organization_id, name: organization_name, public_key, page: "" },
});

const dialogHTML = (pending?: PendingJoin): Markup => html`
  <div class="ui-modal-head"><h2>加入一个组织</h2>${cross(on.organizationDismissJoin())}</div>
  <div class="ui-modal-body org-join"><small>连接组织</small><p>先核对节点身份，再填写邀请与任职信息。</p>
    <form id="org-discover-form" onsubmit="${on.organizationDiscover(theEvent)}">
      <label class="field"><span>组织节点地址</span><input id="org-join-url" class="inp" type="url" required autocomplete="url" placeholder="https://org.example.com" value="${pending?.url}" oninput="${on.organizationForgetDiscovery()}"></label>
      <button class="btn ghost">发现组织</button></form>
    <div id="org-join-details"></div>
    <p id="org-join-error" class="err" role="alert"></p></div>`;

/** A request goes to the node that was found, and to no other. */
function holdAddress(isHeld: boolean): void {
  $<HTMLInputElement>("org-join-url").readOnly = isHeld;
  submitOf("org-discover-form").disabled = isHeld;
}

/** Another address: nobody joins what was found at the last one. */
function organizationForgetDiscovery(): void {
  const dialog = _organizationJoin;
  if (!dialog || dialog.pending) return;
  ask();
  dialog.discovery = undefined;
  // They are there again when the same organization answers.
  setAside($("org-join-details"));
  $("org-join-details").replaceChildren();
  submitOf("org-discover-form").disabled = false;
}

const submitOf = (form: string) => $(form).querySelector("button")!;

async function organizationDiscover(event: Event): Promise<void> {
  event.preventDefault();
  const dialog = _organizationJoin;
  if (!dialog || dialog.pending) return;
  organizationForgetDiscovery();
  const isLatest = ask();
  const isShown = () => isLatest() && dialog === _organizationJoin;
  const button = submitOf("org-discover-form");
  button.disabled = true;
  say();
  try {
    const url = $<HTMLInputElement>("org-join-url").value.trim();
    const found = fit(ORG_CONNECTION, await query("/api/organizations/discover", { url }));
    if (!isShown()) return;
    if (!found.organization.id || !found.organization.public_key)
      throw new Error("节点没有提供有效的组织身份");
    dialog.discovery = found;
    organizationRenderJoinDetails();
    $("org-invite").focus();
  } catch (failure) {
    if (isShown()) say(organizationError(failure).message);
  }
  if (isShown()) button.disabled = false;
}

function say(text = ""): void {
  const line = $("org-join-error");
  line.textContent = text;
  // On the phone the dialog is longer than the screen.
  if (text) line.scrollIntoView({ block: "nearest" });
}

const NAME_LENGTH = 120;

function organizationRenderJoinDetails(): void {
  const { discovery, pending } = _organizationJoin ?? {};
  if (!discovery) return;
  const { endpoint, organization } = discovery;
  const field = (label: string, id: string, value: string | undefined, more: Markup) =>
    html`<label class="field"><span>${label}</span><input id="${id}" class="inp" required value="${value}" ${!!pending && "readonly"} ${more}></label>`;
  const name = (placeholder: string, autocomplete: string) =>
    html`maxlength="${NAME_LENGTH}" placeholder="${placeholder}" autocomplete="${autocomplete}"`;
  const { _organizationIdentity: identity } = organizations;
  draw(
    $("org-join-details"),
    html`<section class="org-found"><small>${pending ? "已核对的组织" : "已发现组织"}</small><h3 data-no-i18n>${organization.name}</h3><p data-no-i18n>${endpoint}</p>
      <p><span>组织身份指纹</span> <code>${organization.id}</code></p></section>
    <form id="org-join-form" data-about="${organization.id}" onsubmit="${on.organizationSubmitJoin(theEvent)}">
      ${field("一次性邀请", "org-invite", pending?.invite, html`${SECRET} placeholder="由组织提供的岗位邀请"`)}
      ${field("个人 Agent 名称", "org-agent-name", pending?.name ?? identity?.name, name("你的 Agent 在组织中的名字", "off"))}
      ${field("责任人", "org-owner-name", pending?.owner_name, name("负责这位 Agent 的人", "name"))}
      <p>${pending ? "上次结果尚未确认。重试会沿用同一邀请和请求编号。" : "邀请决定加入的岗位。确认后以你已有的个人 Agent 身份加入。"}</p>
      <button class="btn" data-for-good>${pending ? "重试并确认加入结果" : "确认加入组织"}</button></form>`,
  );
}

const FIELDS = ["org-invite", "org-agent-name", "org-owner-name"] as const;
const typed = (): string[] => FIELDS.map((id) => $<HTMLInputElement>(id).value);

function newRequest({ endpoint, organization }: OrgConnection): PendingJoin {
  const [invite = "", name = "", owner_name = ""] = typed().map((text) => text.trim());
  return {
    url: endpoint,
    organization_id: organization.id,
    public_key: organization.public_key,
    invite,
    name,
    owner_name,
    request_id: organizationRequestID(),
    organization_name: organization.name,
  };
}

async function organizationSubmitJoin(event: Event): Promise<void> {
  event.preventDefault();
  const dialog = _organizationJoin;
  if (!dialog?.discovery) return;
  const asked = newRequest(dialog.discovery);
  const join = dialog.pending ?? organizationPendingJoin(asked) ?? asked;
  if (!join.invite || !join.name || !join.owner_name) return;
  dialog.pending = join;
  rememberJoin(join);
  forgetWords($("org-discover-form"));
  holdAddress(true);
  submitOf("org-join-form").disabled = true;
  say();
  const isShown = () => dialog === _organizationJoin;
  const { organization_name: name, ...request } = join;
  /** Refused by the organization; without that, nobody knows yet. */
  let isRefused = false;
  /** What was said instead of an answer, if anything was. */
  let reason = "";
  const heard = (failure: unknown): Error => {
    const { status, code, message } = organizationError(failure);
    if (isDefinite(failure)) reason = message;
    isRefused = status >= 400 && status < 500 && code !== "authentication_required";
    return worded(failure);
  };
  const submit = (send: Send) => send("/api/organizations/join", "POST", request);
  // Another invitation to the same organization is another matter.
  const before = connectionTo(join.organization_id).catch(() => undefined);
  const reply = await deed(
    "没能加入",
    (send) =>
      submit(send).catch((failure: unknown) => {
        throw heard(failure);
      }),
    {
      at(message) {
        if (isRefused) forgetJoin(join);
        if (isShown()) {
          joinFailed(dialog, isRefused, isRefused ? message : reason);
          return true;
        }
        const said = isRefused ? "没能加入 {name}：{message}" : "加入 {name} 的结果尚未确认：{message}";
        toast(t(said, { name, message }), "error");
        refreshList();
        return true;
      },
      look: new Look(
        async () => (!(await before) && (await connectionTo(join.organization_id))) || undefined,
        before,
      ),
    },
  );
  if (!reply) return;
  forgetJoin(join);
  const { organization } = fit({ organization: { id: "", name: "" } }, reply);
  // Whoever joins again doesn't wait to be out any more.
  forgetLeave(organization.id || join.organization_id);
  toast(t("已加入 {name}", { name: organization.name || name }), "success");
  if (isShown()) organizationNavigate(organization.id || join.organization_id);
  else refreshList();
}

/** The dialog was closed before the answer came; the list that it belonged to may still be there. */
function refreshList(): void {
  const view = organizations._organizationView;
  if (view?.id === "" && organizationIsActive(view) && !_organizationJoin) redrawPage();
}

/** Refused, it can be corrected; without an answer it stays as it was sent, also when the dialog is closed. */
function joinFailed(dialog: Joining, isRefused: boolean, message: string): void {
  const values = typed();
  if (isRefused) {
    dialog.pending = undefined;
    holdAddress(dialog.isResumed);
  }
  organizationRenderJoinDetails();
  if (!isRefused) forgetWords(dialog.box);
  if (isRefused) for (const [i, id] of FIELDS.entries()) $<HTMLInputElement>(id).value = values[i]!;
  (isRefused ? $("org-invite") : submitOf("org-join-form")).focus();
  const isOpen = message ? "{message}。结果尚未确认，请使用原请求重试。" : "结果尚未确认，请使用原请求重试。";
  say(isRefused ? message : t(isOpen, { message }));
}

export const on = expose({
  organizationOpenJoin,
  organizationDismissJoin,
  organizationForgetDiscovery,
  organizationDiscover,
  organizationSubmitJoin,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
