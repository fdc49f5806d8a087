// Whether there is a newer version; there always is one, so that its page has something to say.
//
// Tests play
//   update   {has_update?, form?, channel?, …}   what the next look finds

import type { UpdateCheckResult } from "../../web/account/update-records";
import { onPlay } from "../controls";
import { get, phrase } from "../http";
import { VERSION } from "../version";

const found: UpdateCheckResult = {
  current: VERSION,
  latest: "1.1.0",
  candidate: "1.1.0",
  channel: "stable",
  has_update: true,
  form: "binary",
  form_label: phrase("独立程序"),
  dev_build: false,
};

onPlay("update", (news: Partial<UpdateCheckResult>) => void Object.assign(found, news));

get("/api/update/check", () => found);
