// What the home pages read at once: the version, the installed apps and the sources of data. The features that keep
// them say what they have.

import { get } from "./http";
import { VERSION } from "./version";

export const overviewParts = {
  apps: (): unknown[] => [],
  collectors: (): unknown[] => [],
};

get("/api/overview", () => ({
  version: VERSION,
  apps: overviewParts.apps(),
  collectors: overviewParts.collectors(),
}));
