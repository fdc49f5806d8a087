// The connectors tab while it is on screen: what the daemon last said, what is folded open, and how to ask again. It
// stands apart from the drawing, so that every row and dialog of the tab can reach it.

import { latest } from "../../core/asking";
import { api } from "../../core/requests/daemon";
import { holdStill } from "../../core/scrolling/hold-still";
import { fit } from "../../core/shape";
import {
  CONNECTORS,
  type ConnectorCatalogEntry,
  type ConnectorConn,
  type ConnectorsData,
  type DeviceGroup,
  type SourceCard,
} from "./records";

/** What belongs to one mount. Late answers are held against it: another mount has another one. */
export interface TabState {
  readonly root: HTMLElement;
  readonly mobile: boolean;
  /** Draws the tab, or why there is nothing to draw. */
  readonly draw: () => void;
  /** Reads what the page says beside the tab. */
  readonly readBeside?: () => unknown;
  data?: ConnectorsData;
  failure?: unknown;
  /** Somebody was led here for this source of a device. */
  readonly source?: string | null;
  /** What its owner has chosen: the device whose sources show, or the accounts. */
  dev?: string;
  /** The connection that is unfolded, with its tools and details. */
  open?: string;
  toolsOpen?: boolean;
  detailOpen?: boolean;
  /** What is searched for among those that can be added. */
  q: string;
  /** Connections that are being added or tried again from their row. */
  readonly busy: Set<string>;
  dataOpen?: boolean;
  adbOpen?: boolean;
  adbAdv?: boolean;
}

/** `_cxFlash` is the collector that the collectors page marks for a moment. */
export const connectors: { _cx?: TabState; _cxFlash: string } = { _cxFlash: "" };

export const cxRead = async (refresh = false): Promise<ConnectorsData> =>
  fit(CONNECTORS, await api(`/api/connectors${refresh ? "?refresh=1" : ""}`));

const ask = latest();

/** Asks the daemon and draws the tab again; `refresh` makes it fetch the catalogue anew. */
export async function cxLoad(refresh = false): Promise<void> {
  const state = connectors._cx;
  if (!state) return;
  state.readBeside?.();
  const isLatest = ask();
  const data = await cxRead(refresh).catch((failure: unknown) => {
    state.failure = failure;
  });
  if (!isLatest() || connectors._cx !== state) return;
  if (data) state.data = data;
  holdStill(cxRender);
}

/** Takes over what a poll has read. Answers to earlier questions no longer count. */
export function cxTake(data: ConnectorsData): void {
  ask();
  if (connectors._cx) connectors._cx.data = data;
}

/** Draws the tab again, while it is on the page. */
export function cxRender(): void {
  const state = connectors._cx;
  if (state?.root.isConnected) state.draw();
}

type Fold = "toolsOpen" | "detailOpen" | "dataOpen" | "adbOpen" | "adbAdv";

/** Folds a part of the tab in or out. */
export function cxFold(part: Fold): void {
  const tab = connectors._cx!;
  tab[part] = !tab[part];
  cxRender();
}

export const cxConns = (): ConnectorConn[] => connectors._cx?.data?.connections ?? [];
const cxCatalog = (): ConnectorCatalogEntry[] => connectors._cx?.data?.catalog.connectors ?? [];

/** The accounts follow the Vozud and belong to no device. */
export const CX_GENERAL = { id: "general", name: "通用" } as const;

/** The device whose sources show; nothing while the accounts do. */
export function cxGroup(): DeviceGroup | undefined {
  const { data, dev, source } = connectors._cx ?? {};
  if (dev) return data?.devices.find(({ id }) => id === dev);
  const having = data?.devices.filter(({ cards }) => cards.some(({ id }) => id === source));
  return having?.find(({ self }) => self) ?? having?.[0];
}

/** The sources of the device that the panel runs on. */
export const cxPhone = (): SourceCard[] =>
  connectors._cx?.data?.devices.find(({ self }) => self)?.cards ?? [];

export const cxConn = (id: string): ConnectorConn | undefined => cxConns().find((one) => one.id === id);

const inCatalog = (id: string) => cxCatalog().find((one) => one.id === id);

/** What is known of a connector: to be added, or to be authorised again (`re`). */
export const cxEntry = (id: string, re = false): ConnectorCatalogEntry | undefined =>
  re ? (cxConn(id) ?? inCatalog(id)) : (inCatalog(id) ?? cxConn(id));

/** Whether it lives on one computer, and so among the sources of that one. */
export const cxIsPC = (connection: ConnectorConn): boolean =>
  (connection.kind ?? connection.entry?.kind ?? inCatalog(connection.id)?.kind) === "pc";
