// How a collector works: it brings whole pictures of its source, or what has come since the last time.

interface Mode {
  readonly sign: string;
  readonly word: string;
  readonly tone: string;
  /** What that means, in the list and on the collector's own page. */
  readonly means: string;
  readonly briefly: string;
}

const MODES: Readonly<Record<string, Mode>> = {
  snapshot: {
    sign: "📷",
    word: "状态型",
    tone: "soon",
    means: "状态型：每次交付完整全量快照，平台机械比对出新增/变更/消失",
    briefly: "每次交付完整全量快照，平台比对出新增/变更/消失",
  },
  incremental: {
    sign: "🌊",
    word: "流式",
    tone: "going",
    means: "流式：按游标只采上次之后的新事实（如聊天消息）",
    briefly: "按游标只采上次之后的新事实",
  },
};

/** Nothing for a way that the panel doesn't know. */
export const modeOf = (mode: string): Mode | undefined =>
  Object.hasOwn(MODES, mode) ? MODES[mode] : undefined;
