// What the Vozud does by the clock or at one tap: scheduled tasks, scenes, skills and terminal sessions.

import { scheduled } from "./cast";
import { get } from "./http";

get("/api/cron/tasks", () => ({
  tasks: [],
  summary: { total: Object.keys(scheduled).length, running: 1, today_output: 2 },
}));
