// What the search palette finds: for each kind of thing its tab, what a row of it shows, and where the row leads.

import { byName } from "../by-name";
import { hlMark } from "../drawing/highlight";
import { type IconName, icon } from "../drawing/icons";
import { html, type Markup, nothing } from "../markup";
import { goTo } from "../redraw";
import { optional, type Shaped } from "../shape";

/** Something that was found; which fields it has depends on its kind. */
export const SEARCH_ITEM = {
  id: "",
  /** `__vozud__`, `ag_<name>` or a friend's fingerprint. */
  agent: "",
  name: "",
  title: "",
  sub: "",
  icon: "",
  media_kind: "",
  updated_at: "",
  /** The message or passage that matches: its place in the Vozud's conversation, its time in a named agent's. */
  hit: optional({ dir: "", snippet: "", index: 0, ts: 0 }),
  hit_count: 0,
};
export type SearchItem = Shaped<typeof SEARCH_ITEM>;

export interface RowLook {
  readonly mark: Markup;
  readonly title: Markup;
  readonly line?: Markup | false;
}

export interface SearchKind {
  readonly label: string;
  /** It has no time, so the date filter leaves it out. */
  readonly timeless?: boolean;
  readonly look: (item: SearchItem, query: string) => RowLook;
  readonly open: (item: SearchItem) => void;
}

export const VOZUD = "__vozud__";

/** Somebody's words, with what was searched for marked in them. */
const words = (text: string, query: string) => html`<span data-no-i18n>${hlMark(text, query)}</span>`;
const passage = ({ hit }: SearchItem, query: string) => !!hit?.snippet && words(hit.snippet, query);
const source = ({ sub }: SearchItem) => !!sub && html`<span data-no-i18n>${sub}</span>`;

const tile = (drawing: IconName) => html`<span class="gs-tile">${icon(drawing)}</span>`;
const face = ({ agent, name, title }: SearchItem) => byName.sessAvaHTML?.(agent, name || title) ?? nothing;
const who = ({ agent, name }: SearchItem) =>
  agent === VOZUD ? html`分身` : html`<span data-no-i18n>${name}</span>`;

function sessionLook(item: SearchItem, query: string): RowLook {
  const { title, hit, hit_count } = item;
  const speaker = hit?.dir === "in" ? "我" : who(item);
  return {
    mark: face(item),
    title: html`${title ? words(title, query) : html`<span>新会话</span>`}<span class="chip plain">${who(item)}</span>`,
    line:
      hit &&
      html`<span class="cut">${speaker}：${words(hit.snippet, query)}</span>${hit_count > 1 && html`<span>等 ${hit_count} 处</span>`}`,
  };
}

const mediaIcon = ({ media_kind: kind }: SearchItem): IconName =>
  kind === "image" || kind === "video" ? kind : "doc";

const gsAttachRow = (item: SearchItem, query: string): RowLook => ({
  mark: tile(mediaIcon(item)),
  title: words(item.title, query),
  line: source(item),
});

/** Opens a segment at the message that was found in it. */
function gsAttachOpen({ id, agent, hit }: SearchItem): void {
  byName.sessOpen?.(id, hit && (agent === VOZUD ? `${VOZUD}-${hit.index}` : `ag-${hit.ts}`));
}

function connectorMark({ icon, title }: SearchItem): Markup {
  if (icon) return html`<img class="gs-tile" src="${icon}" alt="">`;
  return html`<span class="gs-tile" data-no-i18n>${[...title][0]?.toUpperCase() ?? "?"}</span>`;
}

const CONNECTION_STATES = new Map([
  ["connected", "已连接"],
  ["connecting", "连接中"],
  ["pending", "待确认"],
  ["error", "连接异常"],
  ["catalog", "可添加"],
]);

const pageOf =
  (page: string) =>
  ({ id }: SearchItem) =>
    goTo(`#/${page}/${encodeURIComponent(id)}`);

/** In the order of their tabs. */
export const GS_KINDS: Readonly<Record<string, SearchKind>> = {
  session: { label: "会话", look: sessionLook, open: gsAttachOpen },
  matter: {
    label: "事项",
    look: (item, query) => ({
      mark: tile("task"),
      title: item.title ? words(item.title, query) : html`未命名事项`,
      line: passage(item, query),
    }),
    open: pageOf("matters"),
  },
  wiki: {
    label: "Wiki",
    look: (item, query) => ({
      mark: tile("wiki"),
      title: words(item.title || item.id, query),
      line: passage(item, query),
    }),
    open: pageOf("wiki"),
  },
  vozud: {
    label: "分身",
    timeless: true,
    look: (item, query) => ({
      mark: face(item),
      title: words(item.name || item.title, query),
      line: html`${item.agent === VOZUD ? "我的分身" : item.agent.startsWith("ag_") ? "Agent" : "好友"}`,
    }),
    open: ({ agent }) => byName.sessOpenWith?.(agent),
  },
  file: { label: "文件", look: gsAttachRow, open: gsAttachOpen },
  media: { label: "图片与视频", look: gsAttachRow, open: gsAttachOpen },
  connector: {
    label: "连接",
    timeless: true,
    look: (item, query) => ({
      mark: connectorMark(item),
      title: words(item.title, query),
      line: html`${CONNECTION_STATES.get(item.sub) ?? item.sub}`,
    }),
    open: () => goTo("#/collectors/connectors"),
  },
};
