// The organization that is on screen. There is one at a time, and whatever waits for an answer on its behalf asks afterwards
// whether it still is (`organizationIsActive`).

import type { Stop } from "../core/page";
import { fit } from "../core/shape";
import {
  ORG_SNAPSHOT,
  type OrgConnection,
  type OrgList,
  type OrgSnapshot,
  type OrgWorkState,
} from "./records";

export interface OrgView {
  /** "" on the list of all organizations. */
  readonly id: string;
  readonly host: HTMLElement;
  /** An organization's office, in a window of its own. */
  readonly popout: boolean;
  connection?: OrgConnection;
  /** What the agent may see; null until that is verified, and again when it has ended. */
  snapshot: OrgSnapshot | null;

  /** What the owner's agent does there. */
  work?: WorkPanel;

  /** The organization's own page, and the bridge to it. */
  frame?: HTMLIFrameElement;
  channel?: string;
  listener?: (event: MessageEvent) => void;
  bridgeTimer?: ReturnType<typeof setTimeout>;
  authTimer?: Stop;
  /** The page has spoken. */
  bridgeSeen: boolean;
  fullscreen: boolean;

  /** The owner's conversation at the side. */
  chatPanel: HTMLElement | null;
  /** What was changed around the page when the window became narrow. */
  responsiveShell: HTMLElement | null;
  responsiveTabs: HTMLElement | null;
}

/** What is known of the work of the view on screen. It outlives the organization's page when that has to close. */
export interface WorkPanel {
  readonly view: OrgView;
  /** Ends the poll; without one nothing is read or shown. */
  poll?: Stop;
  isReading: boolean;
  /** A change is under way. */
  isSaving: boolean;
  /** As last told. */
  work?: OrgWorkState;
  /** Why it couldn't be read the last time. */
  unread: string;
  /** Why it wasn't changed. That stays until the next change, however often it is read meanwhile. */
  refused: string;
  /** The run that the owner would take up again, and whether that part is unfolded. */
  run: string;
  isUnfolded: boolean;
}

/** Where the page of `org` opens the next time. */
interface OpenTarget {
  readonly org: string;
  readonly tab: string;
  readonly id: string;
}

export const organizations = {
  _organizationView: null as OrgView | null,
  _organizationOpenTarget: null as OpenTarget | null,
  /** The owner's own agent, without which nobody can join. */
  _organizationIdentity: undefined as OrgList["identity"],
};

/** Makes a new view the one on screen. The old one is to be disposed of first. */
export function newOrganizationView(id: string, host: HTMLElement, { popout = false } = {}): OrgView {
  const view: OrgView = {
    id,
    host,
    popout,
    snapshot: null,
    bridgeSeen: false,
    fullscreen: false,
    chatPanel: null,
    responsiveShell: null,
    responsiveTabs: null,
  };
  organizations._organizationView = view;
  return view;
}

export const organizationIsActive = (view: OrgView): boolean =>
  view === organizations._organizationView && view.host.isConnected;

/** Holds what the node says about its members against the saved connection, and returns it in a form that can be read. */
export function organizationValidateSnapshot(view: OrgView, reply: unknown): OrgSnapshot {
  const snapshot = fit(ORG_SNAPSHOT, reply);
  if (snapshot.organization.id !== view.id || !snapshot.viewer.id)
    throw new Error("组织返回了无效的成员上下文");
  if (snapshot.organization.public_key !== view.connection?.organization.public_key)
    throw new Error("组织身份指纹发生变化，请联系组织确认");
  return snapshot;
}

/** The first good answer: from now on the organization's name and page are those that it gives itself. */
export function organizationTakeSnapshot(view: OrgView, reply: unknown): void {
  view.snapshot = organizationValidateSnapshot(view, reply);
  view.connection = { ...view.connection!, organization: view.snapshot.organization };
}
