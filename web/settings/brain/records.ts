// What the daemon tells of the models that each program thinks with.

import { anything, type Shaped } from "../../core/shape";

export const MODELS_VIEW = {
  runner: "",
  /** Empty for the program's own choice. */
  default: "",
  chat_effective: "",
  stages: [{ key: "", label: "", override: "", effective: "" }],
};
export type ModelsView = Shaped<typeof MODELS_VIEW>;

export const MODEL_OPTIONS = {
  /** Null when the program can't say. */
  models: anything<readonly { id: string; label?: string }[] | null>(),
  error: "",
};
export type ModelOptions = Shaped<typeof MODEL_OPTIONS>;
