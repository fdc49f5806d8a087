// What the Vozud does by the clock or at one tap: scheduled tasks, scenes, skills and terminal sessions.

import "./automation/scenes";
import "./automation/scheduled";
import "./automation/skills";
import "./automation/terminals";
