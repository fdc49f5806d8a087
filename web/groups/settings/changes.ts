// How the settings change a group: a toast says how it went, and what is on screen is read again. Whatever the owner has
// written and not saved stays.

import { refreshConversation } from "../../chat/conversation/view";
import { byName } from "../../core/by-name";
import { api } from "../../core/requests/daemon";
import { deed, type Look } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { groupNamesMerge } from "../names";
import { GROUP_REPLY, type GroupView, pathOf } from "../records";
import { GROUP_APPLICATIONS, GROUP_MEMBERS, type JoinApplication } from "./records";

export const settings = {
  /** The group whose settings are open, as it was read last. */
  view: null as GroupView | null,
  /** Counts what is sent and saved: a read that began before that is older than the page. */
  saves: 0,
};

export async function readGroup(gid: string): Promise<GroupView> {
  const { group, names } = fit(GROUP_REPLY, await api(pathOf(gid)));
  groupNamesMerge(gid, names);
  return { ...group, gid };
}

export const readApplications = async (gid: string): Promise<readonly JoinApplication[]> =>
  fit(GROUP_APPLICATIONS, await api(`${pathOf(gid)}/applications`)).applications;

export async function isMember(gid: string, fp: string): Promise<boolean> {
  const reply = await api(`${pathOf(gid)}/members?q=${encodeURIComponent(fp)}`);
  return fit(GROUP_MEMBERS, reply).members.some((member) => member.fp === fp);
}

interface Change {
  readonly gid: string;
  /** The end of its address. */
  readonly what: string;
  readonly body?: object;
  readonly done: string;
  readonly failed: string;
  readonly look: Look<boolean>;
}

export async function change({ gid, what, body, done, failed, look }: Change): Promise<void> {
  const path = `${pathOf(gid)}/${what}`;
  if (await deed<unknown>(failed, (send) => send(path, "POST", body), { look })) toast(done, "success");
  // What was refused may have been handled elsewhere.
  await changed(gid);
}

/** Shows how the group stands now, in its settings, if they are still open, and in the conversation below them. */
export async function changed(gid: string): Promise<void> {
  refreshConversation();
  await byName.groupSettingsReread?.(gid);
}

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export const fieldOf = <F extends Field>(id: string): F | null => document.getElementById(id) as F | null;
