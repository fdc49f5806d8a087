// What the daemon tells of scenes: the ones that it has picked for the owner, what it finds before a start, and their runs.

import { anything, dict, optional, type Shaped } from "../../core/shape";

const SCENE_PICK = {
  id: "",
  title: "",
  freq: "",
  cat: "",
  why: "",
  how: "",
  from_kind: "",
  from_label: "",
  expire_at: "",
  /** The name of the recorded method that it follows. */
  playbook: "",
  /** What must be put right first. */
  fix: "",
  /** It would make a good app, of this name; `made_app` is the one that came of it. */
  app: false,
  app_name: "",
  made_app: "",
  pinned: false,
  watching: false,
  uses: [{ kind: "", text: "", optional: false }],
};
export type ScenePick = Shaped<typeof SCENE_PICK>;

export const SCENE_POOL = {
  /** The best first. */
  picks: [SCENE_PICK],
  generated_at: "",
  generating: false,
  /** Which sources are connected. */
  conns: dict(false),
  playbooks: dict({ name: "", n: 0, ok: 0 }),
  rules: optional({ kinds: optional([""]) }),
};
export type ScenePool = Shaped<typeof SCENE_POOL>;

const PREFLIGHT = [{ ok: false, label: "", fix: "" }];
const AUTH = [{ label: "", note: "" }];

export const SCENE_CHECK = {
  /** Missing when the card follows no recorded method. */
  auth: optional(AUTH),
  preflight: PREFLIGHT,
  runs: [{ started: "", status: "", reason: "", title: "" }],
  busy: false,
};
export type SceneCheck = Shaped<typeof SCENE_CHECK>;

export const SCENE_RUN = {
  id: "",
  /** "running", "scoping", "asking", "ok", "fail" or "stopped". */
  status: "",
  steps: [{ say: "", status: "", note: "" }],
  preflight: PREFLIGHT,
  auth: AUTH,
  asking: "",
  live: [""],
  output: "",
  app: "",
  app_label: "",
  /** It wrote down how it did it, and may say so in a few words; the owner says whether to keep that. */
  draft: anything<boolean | string>(),
  draft_state: "",
  drafting: false,
  reason: "",
  shot: false,
  scope: {
    auto_n: 0,
    clusters: [{ id: "", who: "", title: "", n: 0, whys: [""], eg: "", on: false }],
  },
};
export type SceneRun = Shaped<typeof SCENE_RUN>;

export const CRON_NAMES = { tasks: [{ name: "", enabled: false }] };
