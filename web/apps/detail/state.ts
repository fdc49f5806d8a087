// The app whose page is open. Both layouts read it here, draw it, and read it again after whatever has changed it. An
// answer that comes when the owner has gone on to another app, or after a newer one, is dropped.

import { latest } from "../../core/asking";
import { onReread, viewGuard } from "../../core/page";
import { isOver, showFailure } from "../../core/page-parts/show";
import { redrawPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { learnTitle } from "../state";
import { APP_DETAIL, type AppDetail, type Flow } from "./records";

export const app = {
  /** As last read; nothing until the first answer. */
  _appDetail: undefined as AppDetail | undefined,
  /** The name of the chosen workflow. It stays for the next app, which may have one of the same name. */
  _appFlow: "",
};

/** Where the daemon answers for an app. */
export const pathOf = (name: string): string => `/api/apps/${encodeURIComponent(name)}`;

/** How an app stands now, whatever page is open. */
export const readDetail = async (name: string): Promise<AppDetail> =>
  fit(APP_DETAIL, await api(pathOf(name)));

const ask = latest();
let newest: Promise<unknown> = Promise.resolve();

/** Reads the open app; nothing when the answer came too late to count. */
export async function readApp(name: string): Promise<AppDetail | undefined> {
  const alive = viewGuard();
  const isLatest = ask();
  const reply = readDetail(name);
  newest = reply.catch(() => {});
  const detail = await reply;
  learnTitle(name, detail.config.display_name);
  if (alive() && isLatest()) return detail;
  // Whoever has changed something goes on when the page shows it.
  await newest;
  return undefined;
}

let paint: (detail: AppDetail) => void = () => {};

/** Draws the page of an app into `host`, now and whenever something has changed. Resolves after the first answer. */
export async function showApp(
  name: string,
  host: HTMLElement,
  drawing: (detail: AppDetail) => void,
): Promise<void> {
  const alive = viewGuard();
  app._appDetail = undefined;
  paint = drawing;
  const read = async () => {
    try {
      const detail = await readApp(name);
      if (detail) paintApp(detail);
    } catch (failure) {
      if (!alive()) return;
      if (!app._appDetail) showFailure(host, failure, read);
      else if (isOver(host, failure)) redrawPage();
    }
  };
  onReread(read);
  await read();
}

/** Draws the open app again, with what is known of it or with what was just read. */
export function paintApp(detail = app._appDetail): void {
  if (!detail) return;
  const { flows } = detail;
  if (!flows.some(({ name }) => name === app._appFlow)) app._appFlow = flows[0]?.name ?? "";
  app._appDetail = detail;
  paint(detail);
}

export const chosenFlow = ({ flows }: AppDetail): Flow | undefined =>
  flows.find(({ name }) => name === app._appFlow);

/** What people call the app. */
export const titleOf = (name: string, { config }: AppDetail): string => config.display_name || name;
