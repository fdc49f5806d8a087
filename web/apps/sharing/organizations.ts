// An app on the nodes of organizations: its interface with the data of the moment, for every member, also while this
// computer is off.

import { type Exposed, expose } from "../../core/by-name";
import { qzCopy } from "../../core/input/copy";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded, whenOver } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { fmtTimeSec } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { blockOf, fillBlock } from "./blocks";
import { ORG_SHARES, type OrgShareRow, type OrgShareState } from "./records";

/**
 * Shows, for one app, the organizations it can be published to, and publishes, updates or
 * withdraws it there. `fsRenderOrg` reads the state and draws a row for each organization, whose
 * buttons carry the app, the organization and the time of the last update. Publishing and
 * withdrawing send their request, check the outcome by reading the same state, and then call
 * `fsRenderOrg` again. That last step matters, because a later update is recognized by comparing
 * with the time the row was drawn with.
 */
const BLOCK = "fs-org-block";

const readShares = async (app: string): Promise<OrgShareState> =>
  fit(ORG_SHARES, await api(`/api/orgapps/${encodeURIComponent(app)}`));

export async function fsRenderOrg(name: string): Promise<void> {
  const block = blockOf(BLOCK, name);
  if (block)
    await fillBlock(
      block,
      () => readShares(name),
      (state) => fsOrgBlockHTML(name, state),
    );
}

function fsOrgBlockHTML(name: string, state: OrgShareState): Markup {
  const remark = html`<p class="fs-remark">应用每跑完一轮，会自动把最新数据再推一次</p>`;
  return section("🏢 发布到组织", html`${bodyHTML(name, state)}${remark}`, {
    soft: "界面 + 当前数据托管在组织节点 · 电脑关了链接照样开 · 组织里所有人可见",
  });
}

function bodyHTML(name: string, { supported, reason, organizations }: OrgShareState): Markup {
  // This comes before the look at the organizations, so an app that can't be published doesn't ask
  // the owner to join one. A `reason` from the daemon takes the place of the general sentence.
  if (!supported) return reason ? html`<p data-no-i18n>${reason}</p>` : html`<p>这个应用暂不能发布到组织</p>`;
  if (organizations.length === 0)
    return html`<p>你还没加入任何组织 · <a href="#/organizations?list=1">去加入</a></p>`;
  return rowList(organizations.map((organization) => rowHTML(name, organization)));
}

function rowHTML(app: string, { id, name, published, updated_at, last_error, url }: OrgShareRow): Markup {
  // First publication and update are the same request. `updated_at` goes along as it was at
  // drawing, to tell the new copy from the one before.
  const publish = on.fsOrgPublish(app, id, updated_at);
  if (!published)
    return listRow({
      name,
      own: true,
      icon: "group",
      soft: "未发布",
      controls: btn("发布", publish, "plain", undefined, "data-for-good"),
    });
  // A failed automatic update doesn't make the row unpublished: the link and the buttons stay,
  // with the error itself in the tooltip.
  const trouble =
    !!last_error &&
    html` · <span class="err" title="${t(last_error)}" data-no-i18n>${t("上次自动更新失败")}</span>`;
  return listRow({
    name,
    own: true,
    icon: "group",
    soft: html`<span>已发布 · 更新于 ${!!updated_at && fmtTimeSec(updated_at)}</span>${trouble}<code class="fs-url" data-no-i18n>${url}</code>`,
    controls: html`${btn("复制链接", on.fsOrgCopy(url), "quiet")}${btn("更新", publish, "quiet", undefined, "data-for-good")}${btn("取消发布", on.fsOrgUnpublish(app, id), "danger")}`,
  });
}

/**
 * The two ids are encoded because they stand in the path; `what` is a fixed word from the callers,
 * "publish" or "unpublish".
 */
const pathOf = (organization: string, app: string, what: string): string =>
  `/api/organizations/${encodeURIComponent(organization)}/apps/${encodeURIComponent(app)}/${what}`;

/** Whoever takes it back while an update is on its way has the last word. */
const copyOf = (app: string, organization: string): string => `${app} at ${organization}`;

/** `before` is when its data got there last. */
async function fsOrgPublish(app: string, organization: string, before: string): Promise<void> {
  toast("正在打包并发布到组织…");
  // Gives the organization's row once its time differs from `before`. With `before` "T1", a state
  // that still says "T1" gives undefined, and one that says "T2" gives the row. Being published
  // isn't enough as a sign, since before an update that is true already.
  const find = async () => {
    const { organizations } = await readShares(app);
    return organizations.find(({ id, updated_at }) => id === organization && updated_at !== before);
  };
  // The check hands on the row itself and not just true, because the row has the `url` that the
  // message below needs.
  const look = hasBecome(
    { updated_at: before },
    () => whenOver(find),
    (now) => now.updated_at !== before && now,
  );
  const reply = await deed<unknown>(
    "发布失败：{message}",
    (send) => send(pathOf(organization, app, "publish"), "POST", {}),
    { look, sets: copyOf(app, organization) },
  );
  if (reply) toast(t("已发布到组织：{url}", fit({ url: "" }, reply)));
  // Drawn again after a failure too. The new buttons carry the new `updated_at`; with the old one,
  // the next update would take the copy already there for its own.
  await fsRenderOrg(app);
}

async function fsOrgUnpublish(app: string, organization: string): Promise<void> {
  // An organization that is no longer in the list counts as withdrawn, just like one listed as not
  // published.
  const isThere = async () =>
    (await readShares(app)).organizations.some(({ id, published }) => id === organization && published);
  const done = await deed(
    "取消失败：{message}",
    (send) => send(pathOf(organization, app, "unpublish"), "POST", {}),
    { look: hasEnded(isThere), sets: copyOf(app, organization) },
  );
  // The message depends on the outcome, the new drawing doesn't: after a failure the row shows
  // what the daemon holds.
  if (done) toast("已从组织取消发布");
  await fsRenderOrg(app);
}

async function fsOrgCopy(url: string): Promise<void> {
  // The failure message contains the link, so that it can still be copied by hand.
  if (await qzCopy(url)) toast("已复制链接", "success");
  else toast(t("复制失败，请手动复制：{url}", { url }), "error");
}

const on = expose({ fsOrgPublish, fsOrgUnpublish, fsOrgCopy });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
