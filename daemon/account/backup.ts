// The backup of the Vozud in the cloud, which takes a while to upload and belongs to all devices.
//
// Tests play
//   backup   {state?, conflicts?, uploading?, progress?, …}   what has become of it

import type { VaultStatus } from "../../web/account/records";
import { ago, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, post, refuse } from "../http";
import { Job } from "../jobs";

const UPLOADS_MS = 10_000;
/** Until then its size isn't known. */
const COUNTS_UNTIL = 0.15;

const OFF: VaultStatus = { opt_in: false, state: "off", uploading: false, at: "", conflicts: 0 };
let vault: VaultStatus = { ...OFF, opt_in: true, state: "on", at: ago({ hours: 5 }) };
let upload: Job | undefined;

export function vaultNow(): VaultStatus {
  const progress = upload && upload.progress > COUNTS_UNTIL ? 100 * upload.progress : undefined;
  return upload ? { ...vault, uploading: true, progress } : vault;
}

function stop(): void {
  upload?.stop();
  upload = undefined;
}

post("/api/account/cloud-backup", ({ body }) => {
  const { on, agree } = fields(body, { on: false, agree: false });
  if (on !== agree) throw refuse(400, "开启云端备份前要先同意协议");
  stop();
  vault = { ...vault, opt_in: on, state: on ? "pending" : "off" };
  if (!on) return;
  upload = new Job(UPLOADS_MS, () => {
    upload = undefined;
    vault = { ...vault, state: "on", at: stamp() };
  });
});

onPlay("backup", ({ name: _, ...news }: Partial<VaultStatus> & { name?: string }) => {
  stop();
  vault = { ...vault, ...news };
});
onBlank(() => {
  stop();
  vault = OFF;
});
