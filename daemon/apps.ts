// The apps that the Vozud has built or the owner installed, and what their runs did.

import "./apps/detail";
import "./apps/friends";
import "./apps/home";
import "./apps/list";
import "./apps/pages";
import "./apps/publishing";
import "./apps/sharing";
