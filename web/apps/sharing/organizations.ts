// An app on the nodes of organizations: its interface with the data of the moment, for every member, also while this
// computer is off.

import { attempt } from "../../core/asking";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { qzCopy } from "../../core/copy";
import { api } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { fmtTimeSec } from "../../core/format";
import { t } from "../../core/labels";
import { html, type Markup } from "../../core/markup";
import { section } from "../../core/pages";
import { listRow, rowList } from "../../core/pieces";
import { fit } from "../../core/shape";
import { changeBlock, fillBlock } from "./blocks";
import { ORG_SHARES, type OrgShareRow, type OrgShareState } from "./records";

export async function fsRenderOrg(name: string): Promise<void> {
  const block = document.getElementById("fs-org-block");
  if (!block) return;
  const read = async () => fit(ORG_SHARES, await api(`/api/orgapps/${encodeURIComponent(name)}`));
  await fillBlock(block, read, (state) => fsOrgBlockHTML(name, state));
}

function fsOrgBlockHTML(name: string, state: OrgShareState): Markup {
  const remark = html`<p class="fs-remark">应用每跑完一轮，会自动把最新数据再推一次</p>`;
  return section("🏢 发布到组织", html`${bodyHTML(name, state)}${remark}`, {
    soft: "界面 + 当前数据托管在组织节点 · 电脑关了链接照样开 · 组织里所有人可见",
  });
}

function bodyHTML(name: string, { supported, reason, organizations }: OrgShareState): Markup {
  if (!supported) return reason ? html`<p data-no-i18n>${reason}</p>` : html`<p>这个应用暂不能发布到组织</p>`;
  if (organizations.length === 0)
    return html`<p>你还没加入任何组织 · <a href="#/organizations?list=1">去加入</a></p>`;
  return rowList(organizations.map((organization) => rowHTML(name, organization)));
}

function rowHTML(app: string, { id, name, published, updated_at, last_error, url }: OrgShareRow): Markup {
  const publish = on.fsOrgPublish(app, id, theElement);
  if (!published)
    return listRow({ name, own: true, icon: "group", soft: "未发布", controls: btn("发布", publish) });
  const trouble = !!last_error && html` · <span class="err" title="${last_error}">上次自动更新失败</span>`;
  return listRow({
    name,
    own: true,
    icon: "group",
    soft: html`<span>已发布 · 更新于 ${!!updated_at && fmtTimeSec(updated_at)}</span>${trouble}<code class="fs-url" data-no-i18n>${url}</code>`,
    controls: html`${btn("复制链接", on.fsOrgCopy(url), "quiet")}${btn("更新", publish, "quiet")}${btn("取消发布", on.fsOrgUnpublish(app, id, theElement), "danger")}`,
  });
}

const pathOf = (organization: string, app: string, what: string): string =>
  `/api/organizations/${encodeURIComponent(organization)}/apps/${encodeURIComponent(app)}/${what}`;

const fsOrgPublish = (app: string, organization: string, button: Element): Promise<void> =>
  changeBlock(
    button,
    () =>
      attempt("发布失败：{message}", async () => {
        toast("正在打包并发布到组织…");
        const { url } = fit({ url: "" }, await api(pathOf(organization, app, "publish"), "POST", {}));
        toast(t("已发布到组织：{url}", { url }));
      }),
    () => fsRenderOrg(app),
  );

const fsOrgUnpublish = (app: string, organization: string, button: Element): Promise<void> =>
  changeBlock(
    button,
    () =>
      attempt("取消失败：{message}", async () => {
        await api(pathOf(organization, app, "unpublish"), "POST", {});
        toast("已从组织取消发布");
      }),
    () => fsRenderOrg(app),
  );

async function fsOrgCopy(url: string): Promise<void> {
  if (await qzCopy(url)) toast("已复制链接", "success");
  else toast(t("复制失败，请手动复制：{url}", { url }), "error");
}

const on = expose({ fsOrgPublish, fsOrgUnpublish, fsOrgCopy });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
