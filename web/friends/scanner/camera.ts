// Phones have several cameras at the back, and the browser's first choice is often one that can't focus near by. So the
// scanner finds the main one, by the names that cameras go by, and remembers it on this device.

import { stored } from "../../core/stored";

/** The name, since browsers give cameras new ids. */
export const mainCamera = stored("qz-scan-cam", "");

const OPENS_WITHIN_MS = 3000;
const LISTS_WITHIN_MS = 1000;
const SIZE = { width: { ideal: 1920 }, height: { ideal: 1080 } };
const REFUSED = ["NotAllowedError", "SecurityError"];

/** Opens one camera, or else whichever the browser takes for the one at the back. */
export async function mScanGetStream(deviceId?: string): Promise<MediaStream> {
  const open = (video: MediaTrackConstraints) => navigator.mediaDevices.getUserMedia({ audio: false, video });
  if (deviceId) return open({ deviceId: { exact: deviceId }, ...SIZE });
  const back = { facingMode: { ideal: "environment" } };
  try {
    return await open({ ...back, ...SIZE });
  } catch (failure) {
    if (REFUSED.includes((failure as Error).name)) throw failure;
    return open(back);
  }
}

export function letGo(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

function mScanWithin<T>(promise: Promise<T>, ms: number): Promise<T> {
  return new Promise((resolve, reject) => {
    setTimeout(() => reject(new Error("timeout")), ms);
    promise.then(resolve, reject);
  });
}

/** Opens a camera that may hang; nothing when it does, or can't be opened. */
export async function openInTime(deviceId: string): Promise<MediaStream | undefined> {
  const opening = mScanGetStream(deviceId);
  try {
    return await mScanWithin(opening, OPENS_WITHIN_MS);
  } catch {
    opening.then(letGo, () => {});
    return undefined;
  }
}

/** The camera that was the main one last time, if this device still has it. */
export async function openMainCamera(): Promise<MediaStream | undefined> {
  const label = mainCamera.get();
  if (!label) return undefined;
  const cameras = await mScanWithin(listCameras(), LISTS_WITHIN_MS).catch(() => []);
  const camera = cameras.find((one) => one.label === label);
  const stream = camera && (await openInTime(camera.deviceId));
  if (!stream) mainCamera.clear();
  return stream;
}

export const listCameras = async (): Promise<MediaDeviceInfo[]> =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === "videoinput");

const AT_THE_BACK = /back|rear|environment|后置|背面/i;
const AT_THE_FRONT = /front|前置/i;
const SPECIAL = /ultra|tele|macro|depth|infrared|\bir\b|超广角|长焦|微距|景深|红外/i;
/** Android numbers its cameras, the main one first. */
const numberOf = ({ label }: MediaDeviceInfo) =>
  Number(/camera2 (\d+)/i.exec(label)?.[1] ?? Number.POSITIVE_INFINITY);

/** The main camera at the back; nothing when that is the current one, or when there is no choice. */
export function mScanPickCamera(
  cameras: readonly MediaDeviceInfo[],
  current: string | undefined,
): MediaDeviceInfo | undefined {
  const atTheBack = cameras.filter(
    ({ deviceId, label }) => deviceId && AT_THE_BACK.test(label) && !AT_THE_FRONT.test(label),
  );
  if (atTheBack.length < 2) return undefined;
  const plain = atTheBack.filter(({ label }) => !SPECIAL.test(label));
  const numbered = plain.filter((camera) => Number.isFinite(numberOf(camera)));
  const [first] = numbered.sort((a, b) => numberOf(a) - numberOf(b));
  const pick = first ?? plain.find(({ deviceId }) => deviceId === current) ?? plain[0];
  return pick?.deviceId === current ? undefined : pick;
}
