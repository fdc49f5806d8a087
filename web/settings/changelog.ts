// What has changed in the panel, release by release, as the daemon tells it.

import { html, type Markup } from "../core/markup";
import { openPage } from "../core/page-parts/pages";
import { statusPill } from "../core/page-parts/pieces";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { fit, type Shaped } from "../core/shape";

/**
 * Sample of one release: Changelog takes its type from it, and read hands it to fit inside
 * CHANGELOG. A field that the templates are to use has to be added here first.
 */
const RELEASE = { version: "", date: "", groups: [{ kind: "", label: "", items: [""] }] };
const CHANGELOG = { current: "", releases: [RELEASE] };
type Changelog = Shaped<typeof CHANGELOG>;

/**
 * Kinds that may become the class of a group's heading. For another kind releaseHTML passes false
 * instead, and the label still shows.
 */
const KINDS = ["feature", "fix", "perf"];

const read = async (): Promise<Changelog> => fit(CHANGELOG, await api("/api/changelog"));

function releasesHTML({ current, releases }: Changelog, phone: boolean): Markup {
  if (releases.length === 0) return html`<p class="empty">还没有发布记录。</p>`;
  // The daemon's current version may come with or without its "v": a release "1.4.0" is marked for
  // "1.4.0" and for "v1.4.0". An empty current marks nothing, not even a release whose version is
  // empty too.
  return html`${releases.map((release) => {
    const isCurrent = current !== "" && [release.version, `v${release.version}`].includes(current);
    return releaseHTML(release, isCurrent && (phone ? "当前" : "当前版本"));
  })}`;
}

/**
 * Expects the version without a "v", since the heading adds one. With false for current the pill
 * is left out.
 */
function releaseHTML({ version, date, groups }: Shaped<typeof RELEASE>, current: string | false): Markup {
  return html`<article class="release"><header><h2>v${version}</h2>${current && statusPill("fine", current)}<time data-no-i18n>${date}</time></header>
    ${groups.map(
      ({ kind, label, items }) =>
        html`<h3 class="${KINDS.includes(kind) && kind}">${label}</h3><ul data-no-i18n>${items.map((item) => html`<li>${item}</li>`)}</ul>`,
    )}${groups.length === 0 && html`<p class="release-remark">（本版无条目）</p>`}</article>`;
}

export function viewChangelog(): Promise<void> {
  const body = openPage({ title: "📣 更新日志" });
  return show(body, read, (changes) => {
    // Drops one leading "v" because the sentence below writes its own: "v1.4.0" becomes "1.4.0",
    // and an empty version reads "v—".
    const version = changes.current.replace(/^v/, "") || "—";
    return html`<p class="release-remark">每个版本的新功能、Bug 修复与优化。当前版本 v${version}。</p>${releasesHTML(changes, false)}`;
  });
}

export const mChangelog = (): Promise<void> =>
  show(openPage({ title: "更新日志", back: "#/me" }), read, (changes) => releasesHTML(changes, true), {
    picture: true,
  });
