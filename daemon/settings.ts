// What the owner has set: how the panel looks, and who thinks for the Vozud (settings/brain.ts).

import { fields, get, post } from "./http";
import "./settings/brain";
import "./settings/device";
import "./settings/homepage";
import "./settings/portrait";
import "./settings/sign-in-means";
import "./settings/skill-card";
import "./settings/tunnel";
import "./settings/updates";

const preferences = { show_organizations: true };

get("/api/config/ui", () => preferences);
post("/api/config/ui", ({ body }) => Object.assign(preferences, fields(body, { show_organizations: true })));
