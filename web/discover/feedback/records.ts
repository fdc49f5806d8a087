// What the daemon says of the feedback board: one line for each report, and a report with all that was written to it.
// Strangers write these texts.

import { anything, type Shaped } from "../../core/shape";

export const FEEDBACK_LIST = {
  entries: [
    {
      id: "",
      title: "",
      status: "",
      category: "",
      /** How bad it is, by whoever reported it, `s1` to `s4`. */
      severity: "",
      /** And by the makers; empty until they have looked at it. */
      grade: "",
      grade_code: "",
      author_fp: "",
      author_handle: "",
      created_at: "",
      updated_at: "",
      fixed_in: "",
      reply_count: 0,
      close_reason: "",
    },
  ],
  /** The owner's own Vozud. */
  mine_fp: "",
  /** The board is out of reach, and the daemon tells what it remembers. */
  offline: false,
};
export type FeedbackList = Shaped<typeof FEEDBACK_LIST>;
export type FeedbackEntry = FeedbackList["entries"][number];

export const FEEDBACK_REPORT = {
  status: "",
  report: {
    id: "",
    title: "",
    category: "",
    severity: "",
    created_at: "",
    author: { handle: "", name: "" },
    env: { version: "", os: "", arch: "", runner: "", commit: "" },
    current: "",
    repro: "",
    expected: "",
    /** Files, or the mere base64 of a screenshot. */
    attachments: [anything()],
    /** Only older reports have one. */
    log_excerpt: "",
  },
  /** `from` is "official" for the makers. */
  replies: [{ from: "", at: "", text: "" }],
  grade: { level: "", code: "", reason: "" },
  fixed_in: "",
  close_reason: "",
  dup_of: "",
  mine: false,
};
export type FeedbackReport = Shaped<typeof FEEDBACK_REPORT>;

export const reportAddress = (id: string): string => `#/discover/fb/${encodeURIComponent(id)}`;
