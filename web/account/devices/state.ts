// What the files of the devices page share.

import { byName } from "../../core/by-name";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { account, acctRead } from "../early";
import { ACCOUNT_DEVICE, type AccountDevice, type AccountOp, type AccountStatus } from "../records";

export const page = {
  /** Nothing until they were read; `unread` says why that has failed. */
  _acctDevices: undefined as AccountDevice[] | undefined,
  unread: "",
  /** The area with the pairing code, and the field for this device's name. */
  _acctAddOpen: false,
  _acctRenameOpen: false,
  /** What is being set: the switch stays where its owner has put it. */
  _acctPinWish: undefined as boolean | undefined,
  _acctVaultBusy: false,
};

export const nameField = () => document.getElementById("acct-rename-in") as HTMLInputElement | null;

/** What has been typed there stays. */
export function closeUntouchedName(): void {
  const field = nameField();
  if (field && field.value === field.defaultValue) page._acctRenameOpen = false;
}

/** Shows what is known now. */
export const redraw = (): void => byName.acctRefreshParts?.();

/** Reads how the account stands; what is known stays when that fails. */
export async function readAgain(): Promise<void> {
  await acctRead().catch(() => {});
  redraw();
}

export const askDevices = async (): Promise<AccountDevice[]> =>
  fit({ devices: [ACCOUNT_DEVICE] }, await api("/api/account/devices")).devices;

/** What is known stays when this fails. */
export async function readDevices(): Promise<void> {
  try {
    page._acctDevices = await askDevices();
  } catch (failure) {
    page.unread = messageOf(failure);
  }
}

export async function reloadDevices(): Promise<void> {
  await Promise.all([readDevices(), acctRead().catch(() => {})]);
  redraw();
}

export const runningOp = (status = account._acctStatus): AccountOp | undefined =>
  status?.op?.state === "running" ? status.op : undefined;

/** The pairing code that this device has given out, also when it is used up. */
export const pairing = (status = account._acctStatus): AccountOp | undefined =>
  status?.op?.kind === "add" ? status.op : undefined;

/** The device that the Vozud is to stay on. */
export const pinnedTo = ({ pinned_center, pinned_device }: AccountStatus) =>
  pinned_center ? pinned_device : undefined;

let wasRunning = false;

/** Says once that what was under way when the page last looked has come to a good end. */
export function hasJustEnded(): boolean {
  const before = wasRunning;
  wasRunning = runningOp() !== undefined;
  return before && account._acctStatus?.op?.state === "done";
}
