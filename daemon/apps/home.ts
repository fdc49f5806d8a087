// The home app: while there is one, the address of this machine leads into it, and the panel stays at its own page.

import type { HomeAppState } from "../../web/apps/home-entry";
import { onBlank } from "../controls";
import { fields, get, post, refuse } from "../http";
import { type InstalledApp, installed, installedApp } from "./store";

let name = "";

onBlank(() => {
  name = "";
});

export const homeApp = (): InstalledApp | undefined => installed.find((app) => app.name === name);

/** Where "/" leads instead of to the panel. */
export function homeAddress(): string | undefined {
  const app = homeApp();
  return app && `/apps/${encodeURIComponent(app.name)}/ui/`;
}

get("/api/home-app", (): HomeAppState => {
  const app = homeApp();
  return { name, active: app !== undefined, title: app?.display_name ?? "" };
});

post("/api/home-app", ({ body }) => {
  const wanted = fields(body, { name: "" }).name;
  if (wanted && !installedApp(wanted).has_ui) throw refuse(409, "这个应用没有自己的界面");
  name = wanted;
});
